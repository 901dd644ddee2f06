/** The fights of one scene: who lives there, what flies, what lies about, and what follows from every blow. */

import type {
  Battlefield,
  DealtBlow,
  FightCollider,
  Fighter,
  Noticeable,
  WayFinder,
} from '../../combat/battlefield';
import { middleOf } from '../../combat/battlefield';
import { EnemyAI, openDoorsStep } from '../../combat/foes/enemyAI';
import { ARROW_SPEED } from '../../combat/foes/enemyAttack';
import { enemyBasics } from '../../combat/foes/enemyBasics';
import { settleBody } from '../../combat/foes/enemyMotor';
import { isBackFacing } from '../../combat/foes/enemySenses';
import { mayHarm, mobileTeamOf } from '../../combat/foes/enemyTargets';
import { type MissileHit, Missiles } from '../../combat/missiles';
import { hitSoundFor, parrySound, swingSoundFor } from '../../combat/weapon/weaponSounds';
import { foeVoice, SOUND } from '../../core/codes/sounds';
import { EFFECTS_ARCHIVE, foeArchive, LOOT_ARCHIVE, MISSILES_ARCHIVE } from '../../core/codes/textures';
import type { PositionHolder } from '../../core/floatingOrigin';
import type { RandomSource } from '../../core/random';
import type { Vec3 } from '../../core/units';
import type { SolidWorld } from '../../physics/solidWorld';
import type { FoeTelegraph } from '../../render/passes/foeTelegraph';
import { specialisationKillRestore } from '../../rules/character/specialisations';
import { hurt, isDead } from '../../rules/character/vitals';
import type { Blow } from '../../rules/combat/blow';
import { calculateAttackDamage } from '../../rules/combat/damageRules';
import { weaponKnockbackApplies, weaponKnockbackSpeed } from '../../rules/combat/knockback';
import { calculateEnemyPacification } from '../../rules/combat/pacify';
import { wound } from '../../rules/combat/wound';
import type { Entity, SpellRecord } from '../../rules/entity';
import type { ItemRecord } from '../../rules/items/item';
import { makeArrows } from '../../rules/items/makeItem';
import { lootOfFoe } from '../../rules/loot/lootTables';
import { passMinutes } from '../../rules/magic/activeEffects';
import { inflictPoison } from '../../rules/magic/poisons';
import { catchSoul } from '../../rules/magic/soulVessels';
import { t } from '../../text/textManager';
import type { Stage } from '../stage';
import { Bursts, EFFECT } from './bursts';
import { Foe } from './foe';
import { type ItemPile, ItemPiles } from './itemPiles';
import { Mercy, type MercyHost } from './mercy';
import { MissilePictures } from './missilePictures';
import { SpellWork } from './spellWork';
import { Stains } from './stains';
import { stuckMissilePile } from './stuckMissilePile';

/** What fights ask of whoever runs the world. */
export interface FightHost extends MercyHost {
  readonly player: Noticeable;
  readonly enhanced: boolean;
  readonly infighting: boolean;
  /** Blood stays where it falls. */
  readonly stains: boolean;
  /** Game minutes. */
  minutes(): number;
  say(line: string): void;
  foeName(foe: Entity): string;
  openPile(pile: ItemPile): void;
  pileName(pile: ItemPile): string;
  /** The player has lost health to somebody, or turned a blow away (0). */
  playerStruck(lost: number, attacker: Fighter | null): void;
  /** A foe has died by whoever it was. */
  foeDied(foe: Foe, killer: Fighter | null): void;
  /** What of a spell only the world can do: to open, to recall. */
  spellForWorld(spell: SpellRecord, caster: Fighter, target: Fighter | null): void;
}

/** Foes farther off than this sleep unless they have noticed somebody. */
const ASLEEP_BEYOND = 45;
const DOOR_AHEAD = 1.4;
/** Seconds between two voices from the dark, at least, and how near they are. */
const MURMUR = 9;
const HEARD_FROM = 28;

export class FightStage implements Battlefield, PositionHolder {
  readonly collider: FightCollider;
  readonly piles: ItemPiles;
  readonly bursts: Bursts;
  readonly missiles = new Missiles((owner, target) => mayHarm(owner, target, this));
  readonly mercy: Mercy;
  readonly foes: Foe[] = [];
  /** The living, as each other sees them. */
  readonly fighters: EnemyAI[] = [];
  seconds = 0;
  /** The scene is gone: whoever still waits for pictures stays away. */
  closed = false;
  ways: WayFinder | null = null;
  /** Game minute up to which everybody's spells and poisons have worked. */
  #lived: number;
  readonly #spells: SpellWork;
  readonly #pictures: MissilePictures;
  readonly #marks: FoeTelegraph[] = [];
  readonly #stains: Stains;
  #untilCry = MURMUR;
  readonly #solid: SolidWorld;

  constructor(
    readonly stage: Stage,
    private readonly scene: {
      waterAt(x: number, z: number): number | null;
      strike?(key: string): void;
    },
    private readonly host: FightHost,
    readonly random: RandomSource,
  ) {
    this.collider = stage.collider;
    this.#lived = host.minutes();
    this.#solid = stage.collider;
    this.bursts = new Bursts(stage.art.renderer);
    this.mercy = new Mercy(this, host);
    this.#spells = new SpellWork(this, host, (target, caster, lost) => this.#afterHarm(target, caster, lost));
    this.#stains = new Stains(stage.collider, random);
    this.#pictures = new MissilePictures(stage.art.renderer);
    this.piles = new ItemPiles(stage, {
      name: (pile) => host.pileName(pile),
      open: (pile) => host.openPile(pile),
    });
  }

  get player(): Noticeable {
    return this.host.player;
  }

  get enhanced(): boolean {
    return this.host.enhanced;
  }

  get infighting(): boolean {
    return this.host.infighting;
  }

  waterAt(x: number, z: number): number | null {
    return this.scene.waterAt(x, z);
  }

  /** Pictures that any fight may need. */
  prepare(foes: Iterable<number>): Promise<void> {
    const archives = [EFFECTS_ARCHIVE, MISSILES_ARCHIVE, LOOT_ARCHIVE];
    for (const foe of foes) archives.push(foeArchive(foe));
    return this.stage.art.showArchives(archives);
  }

  /** Puts a foe on stage; its pictures are known already. */
  add(
    entity: Entity,
    feet: Vec3,
    yaw: number,
    key: string,
    loot: ItemRecord[] = [],
    archive = foeArchive(entity.careerIndex),
  ): Foe {
    const ai = new EnemyAI(entity, feet, yaw, this.collider, key, this.random);
    settleBody(ai, this);
    const figure = this.stage.art.renderer.createFigure(archive);
    const foe = new Foe(ai, figure, loot);
    this.foes.push(foe);
    this.stage.creatures.add(foe);
    if (isDead(entity)) this.#layDown(foe);
    else this.fighters.push(ai);
    return foe;
  }

  remove(foe: Foe): void {
    const at = this.foes.indexOf(foe);
    if (at < 0) return;
    this.foes.splice(at, 1);
    this.#leaveFight(foe);
    this.stage.creatures.remove(foe);
    if (foe.figure) this.stage.art.renderer.releaseFigure(foe.figure);
    for (const pile of this.piles.ofOwner(foe.key)) this.piles.removePile(pile);
  }

  #leaveFight(foe: Foe): void {
    this.mercy.forget(foe);
    foe.ai.end();
    const at = this.fighters.indexOf(foe.ai);
    if (at >= 0) this.fighters.splice(at, 1);
  }

  // --- A frame

  update(seconds: number): void {
    this.seconds += seconds;
    const from = this.#lived;
    this.#lived = this.host.minutes();
    const { feet } = this.player;
    for (const foe of this.foes) {
      const { ai } = foe;
      if (!foe.dead) {
        const away = Math.abs(ai.feet[0] - feet[0]) + Math.abs(ai.feet[2] - feet[2]);
        if (away > ASLEEP_BEYOND && !ai.detected && !foe.leader) continue;
        passMinutes(ai.entity, from, this.#lived);
        ai.update(seconds, this, foe.leader, this.mercy.isWaiting(foe), foe.yielded);
        // Burnt or poisoned to death: whoever hurt it last has killed it.
        if (isDead(ai.entity)) this.#die(foe, foe.hurtBy);
        else if (ai.target) this.#openDoorBefore(ai);
      }
      foe.show(seconds);
    }
    this.mercy.update(seconds);
    this.#murmur(seconds);
    this.missiles.step(seconds, this.#everybody, this.#surface, this.#missileHit);
    this.#pictures.show(this.missiles.flying);
    this.bursts.update(seconds);
  }

  /** Whoever runs into a door on the way to somebody opens it, given hands. */
  #openDoorBefore(ai: EnemyAI): void {
    const { canOpenDoors } = enemyBasics[ai.entity.careerIndex]!;
    if (!canOpenDoors || !ai.collidedSides || this.stage.doors.size === 0) return;
    const hit = this.#solid.raycastHit(middleOf(ai), [Math.sin(ai.yaw), 0, Math.cos(ai.yaw)], DOOR_AHEAD);
    const door = hit.key === null ? undefined : this.stage.doors.get(hit.key);
    ai.doorKey = door ? hit.key : null;
    if (!door) return;
    const { state, currentLockValue } = door.entry;
    openDoorsStep(ai.feet, true, { state, currentLockValue, center: door.position }, door.toggle);
  }

  /** Now and then one hears who lives here. */
  #murmur(seconds: number): void {
    this.#untilCry -= seconds;
    if (this.#untilCry > 0) return;
    this.#untilCry = MURMUR + this.random() * MURMUR;
    const [x, , z] = this.player.feet;
    const near = this.fighters.filter(
      ({ feet, detected }) => !detected && Math.hypot(feet[0] - x, feet[2] - z) < HEARD_FROM,
    );
    const one = near[Math.floor(this.random() * near.length)];
    if (one) this.cry(one, 0);
  }

  /** Blood, and marks on the ground where blows will fall; within the renderer's frame. */
  draw(): void {
    this.#stains.draw(this.stage.art.renderer);
    this.#marks.length = 0;
    for (const { publishedBlow, attack } of this.fighters) {
      if (!publishedBlow) continue;
      const { origin, yaw, params, guard } = publishedBlow;
      const sweep = params.sweep ?? Math.PI * 2;
      this.#marks.push({
        position: origin,
        yaw,
        reach: params.outer,
        sweep,
        progress: attack.progress,
        iron: guard === 'iron',
      });
    }
    if (this.#marks.length > 0) this.stage.art.renderer.drawFoeTelegraphs(this.#marks);
  }

  readonly #everybody = (): Iterable<Fighter> => this.everybody();
  /** Whoever lives here, the player first. */
  *everybody(): Generator<Fighter> {
    yield this.player;
    yield* this.fighters;
  }

  readonly #surface = (from: Vec3, direction: Vec3, distance: number) =>
    this.#solid.raycastHit(from, direction, distance);

  // --- Blows

  /** Settles a blow that has reached somebody; answers the health that it took. */
  hit(attacker: Fighter, target: Fighter, blow: Blow, force = 1): number {
    const { random } = this;
    const behind = isBackFacing(yawOf(target), target.feet, attacker.feet);
    const full: Blow = { ...blow, behind };
    const damage = calculateAttackDamage(attacker.entity, target.entity, {
      ...full,
      random,
      say: (line) => this.host.say(line),
      onInflictPoison: (_from, to, poison) => {
        inflictPoison(to, poison, random);
      },
    });
    const middle = middleOf(target);
    if (damage <= 0) {
      this.playAt(parrySound(random()), middle, 0.8);
      // Sparks tell a blow that was turned away from one that hit nothing.
      if (!target.entity.isPlayer) this.bursts.show(EFFECT.spark, middle, 0.35);
      if (target.entity.isPlayer) this.host.playerStruck(0, attacker);
      else (target as EnemyAI).struckBy(attacker, 0, this);
      return 0;
    }
    const { lost } = wound(
      attacker.entity,
      target.entity,
      Math.round(damage * force),
      full,
      this.host.minutes(),
      random,
    );
    if (lost > 0) {
      this.playAt(hitSoundFor(blow.weapon), middle);
      this.#bleed(target, middle, lost);
    }
    this.#afterHarm(target, attacker, lost);
    if (!target.entity.isPlayer && weaponKnockbackApplies(lost, target.entity)) {
      const x = target.feet[0] - attacker.feet[0];
      const z = target.feet[2] - attacker.feet[2];
      (target as EnemyAI).push(weaponKnockbackSpeed(lost, target.entity), x, z);
    }
    return lost;
  }

  #bleed({ entity }: Fighter, middle: Vec3, lost: number): void {
    const bleeds = entity.isPlayer || enemyBasics[entity.careerIndex]?.bleeds;
    if (!entity.isPlayer) {
      this.bursts.show(bleeds ? EFFECT.blood : EFFECT.dust, middle, 0.5 + Math.min(0.5, lost * 0.03));
    }
    if (bleeds && this.host.stains) this.#stains.spill(middle, lost);
  }

  /** Whatever took health from somebody: they answer it, or they die of it. */
  #afterHarm(target: Fighter, attacker: Fighter | null, lost: number): void {
    if (target.entity.isPlayer) {
      this.host.playerStruck(lost, attacker);
      return;
    }
    const foe = this.foes.find(({ ai }) => ai === target);
    if (!foe || foe.dead) return;
    foe.flash();
    foe.hurtBy = attacker ?? foe.hurtBy;
    if (isDead(foe.entity)) this.#die(foe, attacker);
    else if (attacker) foe.ai.struckBy(attacker, lost, this);
  }

  strike(attacker: Fighter, target: Fighter | null, { weapon, force }: DealtBlow): void {
    if (target) this.hit(attacker, target, { weapon }, force);
    else this.playAt(swingSoundFor(weapon), middleOf(attacker), 0.6);
  }

  parley(foe: Fighter): boolean {
    const calm = calculateEnemyPacification(this.player.entity, foe.entity, this.random);
    if (calm) this.host.say(t('combat.calmed', { name: this.host.foeName(foe.entity) }));
    return calm;
  }

  yields(fighter: Fighter): void {
    const foe = this.foes.find(({ ai }) => ai === fighter);
    if (foe) this.mercy.yield(foe);
  }

  cry(foe: Fighter, voice: 0 | 1 | 2): void {
    this.playAt(foeVoice(foe.entity.careerIndex, voice), middleOf(foe), voice === 2 ? 0.7 : 0.9);
  }

  playAt(sound: number, at: Vec3, volume = 1): void {
    this.stage.services.playAt(sound, at, volume, 24);
  }

  // --- What flies

  shoot(attacker: Fighter, from: Vec3, direction: Vec3, bow: ItemRecord, draw = 1): void {
    this.playAt(SOUND.ArrowShoot, from, 0.8);
    const speed = ARROW_SPEED * (0.55 + 0.45 * draw);
    this.missiles.add({
      position: [...from],
      velocity: [direction[0] * speed, direction[1] * speed, direction[2] * speed],
      owner: attacker,
      load: { kind: 'arrow', bow, arrow: makeArrows(1), draw },
      age: 0,
      spent: false,
    });
  }

  /** Casts for whoever pays: answers whether the spell came about. */
  cast(attacker: Fighter, target: Fighter | null, spell: SpellRecord, from: Vec3, direction: Vec3): boolean {
    return this.#spells.cast(attacker, target, spell, from, direction);
  }

  readonly #missileHit = ({ missile, target, key }: MissileHit): void => {
    const { load, owner, position, velocity } = missile;
    if (key !== null) this.scene.strike?.(key);
    if (load.kind === 'spell') {
      this.#spells.strike(owner, target, load.spell, position);
      return;
    }
    if (target) {
      this.hit(owner, target, { weapon: load.bow, draw: load.draw });
      return;
    }
    this.playAt(SOUND.ArrowHit, position, 0.6);
    stuckMissilePile(this.piles, position, velocity, load.arrow);
  };

  // --- Death

  /** Ends a life at one blow, for whoever has no say in it any more. */
  kill(foe: Foe, killer: Fighter): void {
    hurt(foe.entity, foe.entity.health);
    this.#die(foe, killer);
  }

  /** Brings a dead foe back as it was, or ends one that lives. */
  setDead(foe: Foe, dead: boolean): void {
    if (dead === foe.dead) return;
    if (dead) {
      this.kill(foe, foe.hurtBy ?? foe.ai);
      return;
    }
    foe.rise();
    for (const pile of this.piles.ofOwner(foe.key)) this.piles.removePile(pile);
    this.fighters.push(foe.ai);
  }

  /** What stands and whom it fights, for whoever tries fights out. */
  statusLine(): string {
    const armed = this.fighters.filter(({ _armedTargeting }) => _armedTargeting);
    const atFoes = armed.filter(({ target }) => target !== null && target !== this.player);
    const teams = [...new Set(this.fighters.map(({ entity }) => mobileTeamOf(entity.careerIndex)))];
    return `foes ${this.fighters.length}  armed ${armed.length}  vsFoe ${atFoes.length}  teams ${teams.join(',') || 'none'}`;
  }

  #die(foe: Foe, killer: Fighter | null): void {
    const { entity } = foe;
    const { player } = this;
    foe._diedAt = this.host.minutes();
    const soul = killer === player ? catchSoul(player.entity, entity) : null;
    if (killer === player) specialisationKillRestore(player.entity, entity);
    foe.loot.push(...lootOfFoe(entity, player.entity, this.random));
    this.#leaveFight(foe);
    this.#layDown(foe);
    this.playAt(foeVoice(entity.careerIndex, 1), middleOf(foe.ai), 0.7);
    this.playAt(SOUND.BodyFall, foe.feet, 0.8);
    if (soul) this.playAt(SOUND.SoulTrap, foe.feet);
    this.host.foeDied(foe, killer);
  }

  /** The body lies where it fell: whatever flew comes down. */
  #layDown(foe: Foe): void {
    foe.dead = true;
    const { feet, shown } = foe.ai;
    const ground = this.collider.raycast([feet[0], feet[1] + 0.1, feet[2]], [0, -1, 0], 40) - 0.1;
    if (Number.isFinite(ground) && ground > 0) feet[1] -= ground;
    for (const axis of [0, 1, 2] as const) shown[axis] = feet[axis];
    foe.show(0);
    const pile = this.piles.seedPile(foe.loot, feet, {
      key: foe.key,
      owner: foe.key,
      label: this.host.foeName(foe.entity),
      unsaved: true,
      radius: Math.max(0.5, foe.radius * 1.4),
      height: 0.7,
    });
    foe.pile = pile;
  }

  offsetOrigin(dx: number, dy: number, dz: number): void {
    this.missiles.offsetOrigin(dx, dy, dz);
    this.#stains.offsetOrigin(dx, dy, dz);
  }

  release(): void {
    this.closed = true;
    for (const foe of [...this.foes]) this.remove(foe);
    this.piles.release();
    this.bursts.clear();
    this.#pictures.clear();
  }
}

/** Where somebody looks. */
const yawOf = (fighter: Fighter): number => (fighter as Fighter & { readonly yaw?: number }).yaw ?? 0;
