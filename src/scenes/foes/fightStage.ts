/** The fights of a scene: foes, missiles, item piles, and the effects of every blow. */

import type { DealtBlow, FightCollider, Fighter, Noticeable, WayFinder } from '../../combat/battlefield';
import { frontOf, middleOf } from '../../combat/battlefield';
import { EnemyAI } from '../../combat/foes/enemyAI';
import { ARROW_SPEED } from '../../combat/foes/enemyAttack';
import { enemyBasics } from '../../combat/foes/enemyBasics';
import { isOpenable } from '../../combat/foes/enemyDoors';
import { settleBody } from '../../combat/foes/enemyMotor';
import { hasLineOfSight, isBackFacing } from '../../combat/foes/enemySenses';
import { mayHarm, mobileTeamOf } from '../../combat/foes/enemyTargets';
import { type MissileHit, Missiles } from '../../combat/missiles';
import { hitSoundFor, parrySound, swingSoundFor } from '../../combat/weapon/weaponSounds';
import { figureArchive, genderOfLook, WALKERS } from '../../core/codes/people';
import { foeVoice, SOUND } from '../../core/codes/sounds';
import {
  EFFECTS_ARCHIVE,
  FLYING_ARROW_ARCHIVE,
  foeArchive,
  LOOT_ARCHIVE,
  MISSILES_ARCHIVE,
} from '../../core/codes/textures';
import type { PositionHolder } from '../../core/floatingOrigin';
import { Lifetime } from '../../core/lifetime';
import { flatDistance } from '../../core/maths/points';
import { lwRng } from '../../core/maths/seed';
import { pick, type RandomSource } from '../../core/random';
import type { Vec3 } from '../../core/units';
import type { SolidWorld } from '../../physics/solidWorld';
import type { SoftBody } from '../../player/playerMotor';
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
import { addItemToList } from '../../rules/items/stacks';
import { lootOfFoe } from '../../rules/loot/lootTables';
import { passMinutes } from '../../rules/magic/activeEffects';
import { fallsAsleep } from '../../rules/magic/exhaustion';
import { inflictPoison } from '../../rules/magic/poisons';
import { catchSoul } from '../../rules/magic/soulVessels';
import { t } from '../../text/textManager';
import type { SceneMode } from '../scene';
import type { Stage } from '../stage';
import { Bursts, EFFECT } from './bursts';
import { Cover } from './cover';
import type { FightGround } from './fightGround';
import { Foe, type FoeEntry } from './foe';
import { openDoorBefore } from './foeDoors';
import { FoeSigns } from './foeSigns';
import { type ItemPile, ItemPiles, restingPlace } from './itemPiles';
import { Mercy, type MercyHost } from './mercy';
import { MissileSprites } from './missileSprites';
import { callHelpers, rally } from './rally';
import { type SpellHost, SpellWork } from './spellWork';
import { Stains } from './stains';
import { stuckMissilePile } from './stuckMissilePile';

const isWerebeast = ({ entity }: Foe): boolean => mobileTeamOf(entity.careerIndex) === 'werebeasts';
const MEN = WALKERS.filter((look) => genderOfLook(look) === 'male');

/** What fights need from the world. */
export interface FightHost extends MercyHost, SpellHost {
  readonly player: Noticeable;
  readonly enhanced: boolean;
  readonly infighting: boolean;
  /** Blood stains stay on the ground. */
  readonly stains: boolean;
  /** Foes have attack sounds. */
  readonly voices: boolean;
  /** Position of the sparks for a parried blow of the player; null for none. */
  sparksAt(middle: Vec3): Vec3 | null;
  say(line: string): void;
  foeName(foe: Entity): string;
  /** Adds the trees and rocks around the player. */
  addCover(to: SoftBody[]): void;
  /** Whether words may calm a foe. */
  mayParley(foe: Foe): boolean;
  openPile(pile: ItemPile): void;
  /** Text shown on the pile. */
  pileSign(pile: ItemPile): string;
  /** The player lost health, or blocked a blow (`lost` is 0). */
  playerStruck(lost: number, attacker: Fighter | null): void;
  /** The player attacked a foe with a weapon, missile or spell; `lost` is 0 for a miss. */
  foeStruck(foe: Fighter, lost: number): void;
  /** A foe has died, killed by the player or by anything else. */
  foeDied(foe: Foe, killer: Fighter | null): void;
}

/** Foes this many levels above the player count as elite. */
const ELITE_ABOVE = 3;
/** A last blow that takes more than this fraction of the maximum health is an overkill. */
const OVERKILL = 0.5;
/** Foes farther away than this are not updated, unless they have a target or are on their way. */
const UPDATE_WITHIN_M = 45;
/** Farther away no foe is updated, because the ground may be missing. */
const HUNT_WITHIN_M = 140;
/** Distance in metres beyond which foes can be removed in plain sight. */
const SEEN_WITHIN_M = 80;
/** Members of a camp see only this far until they have a target. */
const CAMP_SIGHT_M = 12;
/** Metres below the land at which a foe must have fallen through it. No cellar is so deep. */
const UNDER_LAND_M = 15;
/** Speed in metres per second at which a foe dodges. */
const DODGE_SPEED = 3.4;
/** Seconds after a fight in which the player's attacks still pass through allies. */
const AFTER_FIGHT_S = 3;
/** Number of keys from which that of a new foe is drawn. */
const KEYS = 2 ** 32;

export class FightStage implements FightGround, PositionHolder {
  readonly collider: FightCollider;
  readonly cover: Cover;
  readonly piles: ItemPiles;
  readonly bursts: Bursts;
  readonly missiles = new Missiles((owner, target) => this.mayHit(owner, target));
  readonly mercy: Mercy;
  readonly foes: Foe[] = [];
  /** AIs of all living foes. */
  readonly fighters: EnemyAI[] = [];
  /** Foes near them are updated as well. */
  otherPlayers: readonly Fighter[] = [];
  /** Who struck or shot last. In a duel this is another player, who is not one of the `fighters`. */
  striker: Fighter | null = null;
  seconds = 0;
  /** Ends when the player leaves the scene. Foes and items that are still loading are then dropped. */
  readonly life = new Lifetime();
  /** The place's danger, which improves the loot. */
  danger = 0;
  ways: WayFinder | null = null;
  /** Game minute up to which active effects were applied. */
  #effectsUntil: number;
  readonly #spells: SpellWork;
  readonly #pictures: MissileSprites;
  readonly #signs = new FoeSigns(this);
  readonly #stains: Stains;
  readonly #solid: SolidWorld;

  constructor(
    readonly stage: Stage,
    private readonly scene: {
      readonly mode?: SceneMode;
      waterAt(x: number, z: number): number | null;
      strike?(key: string): void;
    },
    private readonly host: FightHost,
    readonly random: RandomSource,
  ) {
    this.collider = stage.collider;
    this.#effectsUntil = host.minutes();
    this.#solid = stage.collider;
    this.cover = new Cover(stage.collider, (to) => host.enhanced && host.addCover(to));
    this.bursts = new Bursts(stage.art.renderer);
    this.mercy = new Mercy(this, host);
    this.#spells = new SpellWork(this, host, (target, caster, lost) =>
      this.#afterSpell(target, caster, lost),
    );
    this.#stains = new Stains(stage.collider, random);
    this.#pictures = new MissileSprites(stage.art.renderer);
    this.piles = new ItemPiles(stage, {
      name: (pile) => host.pileSign(pile),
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

  readonly isOpenDoor = (key: string | null): boolean =>
    key !== null && this.stage.doors.get(key)?.entry.state === 'end';

  isOpenable(key: string): boolean {
    const door = this.stage.doors.get(key);
    return door !== undefined && isOpenable(door.entry);
  }

  /** Loads textures that fights may need. */
  prepare(foes: Iterable<number>): Promise<void> {
    const archives = [EFFECTS_ARCHIVE, MISSILES_ARCHIVE, FLYING_ARROW_ARCHIVE, LOOT_ARCHIVE];
    for (const foe of foes) archives.push(foeArchive(foe));
    return this.stage.art.showArchives(archives);
  }

  /** Adds a foe. Its textures must be loaded. */
  add(entity: Entity, entry: FoeEntry): Foe {
    const { feet, yaw, owner, loot = [], archive = foeArchive(entity.careerIndex) } = entry;
    const ai = new EnemyAI(entity, feet, yaw, this.collider, entry.key ?? this.#newKey(owner), this.random);
    ai.elite = ai.rank > 0 || entity.level >= this.player.entity.level + ELITE_ABOVE;
    if (owner === 'camp') ai.sightRadius = CAMP_SIGHT_M;
    settleBody(ai, this);
    const figure = this.stage.art.renderer.createFigure(archive);
    const foe = new Foe(ai, figure, loot, entry);
    this.foes.push(foe);
    this.stage.creatures.add(foe);
    if (isDead(entity)) this.#showRemains(foe);
    else this.fighters.push(ai);
    return foe;
  }

  /** Differs from those of all earlier foes, too: other players remember by the key which remains were looted. */
  #newKey(owner: string): string {
    return `${owner}${Math.floor(this.random() * KEYS)}`;
  }

  remove(foe: Foe): void {
    const at = this.foes.indexOf(foe);
    if (at < 0) return;
    this.foes.splice(at, 1);
    this.#leaveFight(foe);
    this.stage.creatures.remove(foe);
    foe.figure?.release();
    for (const pile of this.piles.ofOwner(foe.key)) this.piles.removePile(pile);
  }

  #leaveFight(foe: Foe): void {
    this.mercy.forget(foe);
    const at = this.fighters.indexOf(foe.ai);
    if (at >= 0) this.fighters.splice(at, 1);
    this.endFight(foe.ai);
  }

  /**
   * Removes a fighter from every target, grudge and turn. Must be called whenever a foe is no longer updated
   * here, and when a player leaves: nothing else clears the references of the others.
   */
  endFight(fighter: Fighter): void {
    if (fighter instanceof EnemyAI) fighter.end();
    for (const other of this.fighters) other.dropFighter(fighter);
  }

  // --- Updates

  update(seconds: number): void {
    this.seconds += seconds;
    this.cover.update(seconds);
    const from = this.#effectsUntil;
    this.#effectsUntil = this.host.minutes();
    for (const foe of this.foes) {
      const { ai } = foe;
      if (!foe.dead) {
        // A quest may have killed it while it was not updated.
        if (!isDead(ai.entity)) {
          const away = this.#fromPlayers(ai.feet);
          const isUnderWay = ai.detected || ai.moving || ai.leaves || ai.isPuppet || foe.leader !== null;
          if (away > (isUnderWay ? HUNT_WITHIN_M : UPDATE_WITHIN_M)) {
            if (ai.detected && !ai.isPuppet) this.endFight(ai);
            // Otherwise it would walk on the spot.
            if (ai.moving) {
              ai.moving = false;
              foe.show(0);
            }
            continue;
          }
          if (this.scene.mode === 'exterior' && !ai.isPuppet && !this.#hasLand(ai)) continue;
          this.#passEffects(ai, from);
          ai.update(seconds, this, foe.leader, this.mercy.holds(foe), foe.stance !== 'free');
        }
        // Killed by an effect over time: the last attacker counts as the killer.
        if (isDead(ai.entity)) this.#die(foe, foe.hurtBy);
        else if ((ai.target || ai.companion) && !ai.isPuppet)
          openDoorBefore(ai, this.stage.doors, this.#solid);
      }
      foe.show(seconds);
    }
    this.mercy.update(seconds);
    this.#signs.update(seconds);
    this.missiles.step(seconds, this.#everybody, this.#surface, this.#missileHit);
    this.#pictures.show(this.missiles.flying);
    this.bursts.update(seconds);
  }

  /**
   * Outdoors, whether the land below a foe is loaded: while it is rebuilt, the foe would fall for ever. One that is
   * under the land comes back up.
   */
  #hasLand(ai: EnemyAI): boolean {
    const [x, y, z] = ai.feet;
    const land = this.#solid.groundHeight(x, z);
    if (y < land - UNDER_LAND_M) ai.place([x, land, z]);
    return !Number.isNaN(land);
  }

  /** What effects do to a puppet is calculated by the game that controls it. */
  #passEffects({ entity, isPuppet }: EnemyAI, from: number): void {
    const { health } = entity;
    passMinutes(entity, from, this.#effectsUntil);
    if (isPuppet) entity.health = health;
    fallsAsleep(entity);
  }

  /** Distance to the nearest player, as the sum of both axes. */
  #fromPlayers([x, , z]: Vec3): number {
    const { feet } = this.player;
    let away = Math.abs(x - feet[0]) + Math.abs(z - feet[2]);
    for (const other of this.otherPlayers)
      away = Math.min(away, Math.abs(x - other.feet[0]) + Math.abs(z - other.feet[2]));
    return away;
  }

  /** Draws blood stains, and marks where blows will hit. Called within the renderer's frame. */
  draw(): void {
    this.#stains.draw(this.stage.art.renderer);
    this.#signs.draw(this.stage.art.renderer);
  }

  readonly #everybody = (): Iterable<Fighter> => this.everybody();
  *everybody(): Generator<Fighter> {
    yield this.player;
    yield* this.fighters;
    yield* this.otherPlayers;
  }

  readonly #surface = (from: Vec3, direction: Vec3, distance: number) =>
    this.cover.raycastHit(from, direction, distance);

  isUnseen({ ai }: Foe): boolean {
    const away = flatDistance(ai.feet, this.player.feet);
    return away > SEEN_WITHIN_M || !hasLineOfSight(this.collider, this.player, ai);
  }

  // --- Blows

  mayHit(attacker: Fighter, target: Fighter): boolean {
    const isSpared = attacker === this.player && target.ourSide === true && this.#hasEnemies();
    return !isSpared && mayHarm(attacker, target, this);
  }

  /** Whether the player has enemies, or had some within AFTER_FIGHT_S: the last click may come after the last kill. */
  #hasEnemies(): boolean {
    if (this.fighters.some(({ ourSide, detected }) => !ourSide && detected))
      this.#hadEnemiesAt = this.seconds;
    return this.seconds - this.#hadEnemiesAt < AFTER_FIGHT_S;
  }
  #hadEnemiesAt = Number.NEGATIVE_INFINITY;

  /** Resolves a blow that has reached its target. Returns the health lost. */
  hit(attacker: Fighter, target: Fighter, blow: Blow, force = 1): number {
    // Others may be hit by accident.
    if (mayHarm(attacker, target, this)) this.mercy.rouse(target);
    return this.#reportHit(attacker, target, this.#resolveBlow(attacker, target, blow, force));
  }

  #reportHit(attacker: Fighter, target: Fighter, lost: number): number {
    if (attacker === this.player && !target.entity.isPlayer) this.host.foeStruck(target, lost);
    return lost;
  }

  #resolveBlow(attacker: Fighter, target: Fighter, blow: Blow, force: number): number {
    this.striker = attacker;
    const { random } = this;
    const behind = isBackFacing(target.yaw ?? 0, target.feet, attacker.feet);
    const full: Blow = { ...blow, behind };
    const poisons: number[] = [];
    const damage = calculateAttackDamage(attacker.entity, target.entity, {
      ...full,
      random,
      say: (line) => this.host.say(line),
      onInflictPoison: (_from, _to, poison) => poisons.push(poison),
    });
    const middle = middleOf(target);
    const own = attacker.entity.health;
    if (damage <= 0) {
      this.playAt(parrySound(random()), middle, 0.8);
      // Sparks distinguish a parried blow from a miss.
      const sparks = attacker === this.player ? this.host.sparksAt(middle) : middle;
      if (!target.entity.isPlayer && sparks) this.bursts.show(EFFECT.spark, sparks, 0.35);
      if (target.entity.isPlayer) this.host.playerStruck(0, attacker);
      else {
        (target as EnemyAI).struckBy(attacker, 0, this);
        // Other players control their own movement.
        if (target instanceof EnemyAI) this.#dodge(target, attacker);
      }
      return 0;
    }
    const { lost, inflicted, spells } = wound(
      attacker.entity,
      target.entity,
      Math.round(damage * force),
      full,
      this.host.minutes(),
      random,
    );
    if (lost > 0) {
      this.playAt(hitSoundFor(blow.weapon, attacker.entity), middle);
      this.#bleed(target, middle, lost);
      // A shield that stops the blow stops the poison, too.
      for (const poison of isDead(target.entity) ? [] : poisons)
        this.#spells.tellPoison(attacker, target, inflictPoison(target.entity, poison, random));
    }
    for (const outcome of spells) if (!isDead(target.entity)) this.#spells.tell(outcome, attacker, target);
    // Diseases stay unnoticed until they break out.
    if (inflicted === 'paralysis') this.host.say(t('spell.onYou.paralyze'));
    if (inflicted === 'poison') this.#spells.tellPoison(attacker, target, true);
    this.#afterHarm(target, attacker, lost);
    // The target's magic has returned harm to the attacker.
    if (attacker.entity.health < own) this.#afterHarm(attacker, target, own - attacker.entity.health);
    if (!target.entity.isPlayer && weaponKnockbackApplies(lost, target.entity)) {
      const [x, z] = [target.feet[0] - attacker.feet[0], target.feet[2] - attacker.feet[2]];
      (target as EnemyAI).push(weaponKnockbackSpeed(lost, target.entity), x, z);
    }
    return lost;
  }

  /** A shield bash: does no damage, but interrupts the target's blow. */
  bash(attacker: Fighter, target: EnemyAI, speed: number): void {
    this.mercy.rouse(target);
    target.struckBy(attacker, 0, this);
    target.reel();
    target.push(speed, target.feet[0] - attacker.feet[0], target.feet[2] - attacker.feet[2]);
    this.playAt(SOUND.Parry3, middleOf(target));
    this.#reportHit(attacker, target, 0);
  }

  /** A foe that was missed sidesteps at random to the left or right. */
  #dodge(foe: EnemyAI, { feet }: Fighter): void {
    if (foe.attack.busy) return;
    const side = this.random() < 0.5 ? 1 : -1;
    foe.push(DODGE_SPEED, side * (foe.feet[2] - feet[2]), -side * (foe.feet[0] - feet[0]));
  }

  #bleed(target: Fighter, middle: Vec3, lost: number): void {
    const { entity } = target;
    const bleeds = entity.isPlayer || enemyBasics[entity.careerIndex]?.bleeds;
    if (!entity.isPlayer) {
      const size = 0.5 + Math.min(0.5, lost * 0.03);
      this.bursts.show(bleeds ? EFFECT.blood : EFFECT.dust, frontOf(target, this.player), size);
    }
    if (!bleeds || !this.host.stains) return;
    this.#stains.spill(middle, lost, isDead(entity) && lost > entity.maxHealth * OVERKILL);
  }

  /** A spell without damage does not count as an attack. */
  #afterSpell(target: Fighter, caster: Fighter, lost: number): void {
    if (lost > 0) this.mercy.rouse(target);
    this.#afterHarm(target, caster, lost);
    if (lost > 0) this.#reportHit(caster, target, lost);
  }

  /** After damage: the target reacts or dies. */
  #afterHarm(target: Fighter, attacker: Fighter | null, lost: number): void {
    if (target.entity.isPlayer) {
      this.host.playerStruck(lost, attacker);
      if (attacker && target === this.player) callHelpers(this, attacker);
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
    else this.playAt(swingSoundFor(weapon, attacker.entity), middleOf(attacker), 0.6);
  }

  parley(foe: Fighter): boolean {
    const body = this.foes.find(({ ai }) => ai === foe);
    if (body && !this.host.mayParley(body)) return false;
    const calm = calculateEnemyPacification(this.player.entity, foe.entity, this.random);
    if (calm) this.host.say(t('combat.calmed', { name: this.host.foeName(foe.entity) }));
    return calm;
  }

  yields(fighter: Fighter): boolean {
    const foe = this.foes.find(({ ai }) => ai === fighter);
    return foe !== undefined && !this.mercy.denied && this.mercy.yield(foe);
  }

  cry(foe: Fighter, voice: 0 | 1 | 2): void {
    const strikes = voice === 2;
    if (!strikes || this.host.voices)
      this.playAt(foeVoice(foe.entity.careerIndex, voice), middleOf(foe), strikes ? 0.7 : 0.9);
    if (voice === 1) rally(this, foe);
  }

  playAt(sound: number, at: Vec3, volume = 1): void {
    this.stage.services.playAt(sound, at, volume, 24);
  }

  // --- Missiles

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

  /** Takes the spell points and casts. Returns whether that was possible. */
  cast(attacker: Fighter, target: Fighter | null, spell: SpellRecord, from: Vec3, direction: Vec3): boolean {
    // The game that controls a puppet has already taken its spell points.
    if (attacker.isPuppet) {
      this.releaseSpell(attacker, target, spell, from, direction);
      return true;
    }
    return this.#spells.cast(attacker, target, spell, from, direction);
  }

  /** Applies a spell without a projectile: one from another player's game, or one that helps an ally. */
  strikeBySpell(caster: Fighter, target: Fighter, spell: SpellRecord): void {
    this.#spells.reach(caster, target, spell);
    this.playAt(SOUND.SpellBlast, middleOf(target), 0.7);
  }

  /** The same for a spell from an item, which costs no spell points. */
  readonly releaseSpell: SpellWork['release'] = (...spell) => this.#spells.release(...spell);

  readonly #missileHit = (hit: MissileHit): void => {
    const { target, key } = hit;
    const { load, owner, position, velocity } = hit.missile;
    if (key !== null) this.scene.strike?.(key);
    if (load.kind === 'thrown') {
      load.lands(hit);
      return;
    }
    if (load.kind === 'spell') {
      this.#spells.strike(owner, target, load.spell, position, velocity);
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

  kill(foe: Foe, killer: Fighter): void {
    hurt(foe.entity, foe.entity.health);
    this.#die(foe, killer);
  }

  /** Revives a dead foe with full health, or kills a living one. */
  setDead(foe: Foe, dead: boolean): void {
    if (dead === foe.dead) return;
    if (dead) {
      this.kill(foe, foe.hurtBy ?? foe.ai);
      return;
    }
    foe.rise();
    if (isWerebeast(foe)) void this.#changeShape(foe);
    for (const pile of this.piles.ofOwner(foe.key)) this.piles.removePile(pile);
    this.fighters.push(foe.ai);
  }

  /** A status line for testing fights. */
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
    const soul = catchSoul(player.entity, entity);
    if (killer === player) specialisationKillRestore(player.entity, entity);
    const found = lootOfFoe(entity, player.entity, this.random, this.danger);
    for (const item of found) addItemToList(foe.loot, item);
    this.#leaveFight(foe);
    this.#showRemains(foe);
    this.playAt(foeVoice(entity.careerIndex, 1), middleOf(foe.ai), 0.7);
    this.playAt(SOUND.BodyFall, foe.feet, 0.8);
    if (soul) {
      this.playAt(SOUND.SoulTrap, foe.feet);
      this.host.say(t('combat.soulCaught', { name: this.host.foeName(entity) }));
    }
    this.host.foeDied(foe, killer);
  }

  /** A dead werewolf or wereboar is a person again, and the same one after loading. */
  async #changeShape(foe: Foe): Promise<void> {
    const { art } = this.stage;
    const { dead, entity, key } = foe;
    const archive = dead ? figureArchive(pick(lwRng('beast', key), MEN)) : foeArchive(entity.careerIndex);
    await this.life.after(art.showArchives([archive]), () => {
      if (foe.dead !== dead || !this.foes.includes(foe)) return;
      foe.figure?.release();
      foe.figure = art.renderer.createFigure(archive);
      foe.figure.scale = entity.stature ?? 1;
      foe.show(0);
    });
  }

  /** The remains lie on the ground, also those of a flying foe. */
  #showRemains(foe: Foe): void {
    foe.dead = true;
    if (isWerebeast(foe)) void this.#changeShape(foe);
    const { feet, shown } = foe.ai;
    feet[1] = Math.min(feet[1], restingPlace(this.#solid, feet)[1]);
    for (const axis of [0, 1, 2] as const) shown[axis] = feet[axis];
    foe.show(0);
    const pile = this.piles.seedPile(foe.loot, feet, {
      key: foe.key,
      owner: foe.key,
      label: this.host.foeName(foe.entity),
      unsaved: true,
      // The remains disappear once the player is far away.
      noStore: true,
      radius: Math.max(0.5, foe.radius * 1.4),
      height: 0.7,
    });
    foe.pile = pile;
  }

  offsetOrigin(dx: number, dz: number): void {
    this.cover.offsetOrigin();
    this.missiles.offsetOrigin(dx, dz);
    this.#stains.offsetOrigin(dx, dz);
  }

  release(): void {
    this.life.end();
    for (const foe of [...this.foes]) this.remove(foe);
    this.piles.release();
    this.bursts.clear();
    this.#pictures.clear();
  }
}
