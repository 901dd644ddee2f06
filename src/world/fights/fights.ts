/** Runs the fight in the current scene: the player, its foes, and the consequences of hits. */

import { type Fighter, isDown } from '../../combat/battlefield';
import { EnemyAI } from '../../combat/foes/enemyAI';
import { isInDeepWater } from '../../combat/foes/enemySteering';
import { PlayerFighter } from '../../combat/playerFighter';
import { hurtVoice } from '../../combat/weapon/voices';
import { missVfxPosition } from '../../combat/weapon/weaponRig';
import { isTown } from '../../core/codes/places';
import { SOUND } from '../../core/codes/sounds';
import { HANDS_VIEW_ARCHIVE, WEAPON_VIEW_ARCHIVE } from '../../core/codes/textures';
import { FIRST_ROCK } from '../../core/codes/trees';
import { Emitter } from '../../core/emitter';
import { seededRandom } from '../../core/random';
import { section } from '../../core/saveSection';
import { type MutableVec3, TOWN_BLOCK_METRES, type Vec3 } from '../../core/units';
import type { SoftBody } from '../../player/playerMotor';
import type { QuestRef } from '../../quests/questHost';
import { foesLevelFor } from '../../rules/character/masterSkills';
import { hurt, isDead } from '../../rules/character/vitals';
import { enemyKnockbackApplies } from '../../rules/combat/knockback';
import type { Entity, SpellRecord } from '../../rules/entity';
import { createFoe } from '../../rules/foes/createFoe';
import { encounterPlaceOf } from '../../rules/foes/encounters';
import { foeName } from '../../rules/foes/foeName';
import { foeRow, growthTo } from '../../rules/foes/foeTable';
import { changeSocialReputation } from '../../rules/guilds/factions';
import { isArrow, keepsCondition } from '../../rules/items/condition';
import { takeOffBroken } from '../../rules/items/equip';
import type { ItemRecord } from '../../rules/items/item';
import { isWanted } from '../../rules/law/law';
import { type FightHost, FightStage } from '../../scenes/foes/fightStage';
import type { Foe } from '../../scenes/foes/foe';
import { type ItemPile, OF_VICTIM } from '../../scenes/foes/itemPiles';
import type { Judgement } from '../../scenes/foes/mercy';
import { dangerIn, populate } from '../../scenes/foes/populate';
import { StreetHunt } from '../../scenes/foes/streetHunt';
import { armGuard, huntPlayer, TownWatch } from '../../scenes/foes/townWatch';
import { showDarts, showFlames } from '../../scenes/foes/traps';
import { ambush, encounterPlace, openSpot, Wanderers, type Whereabouts } from '../../scenes/foes/wanderers';
import type { InnerScene } from '../../scenes/innerScene';
import type { Creature } from '../../scenes/people/creatures';
import type { Scene } from '../../scenes/scene';
import { watchSetting } from '../../systems/settings/settings';
import { hasText, t } from '../../text/textManager';
import { itemName } from '../../ui/inventory/itemWords';
import { hudText } from '../../ui/notify';
import { pickFromList } from '../../ui/parts/pickFromList';
import { Navigation } from '../navigation';
import { Trunks } from '../streaming/trunks';
import type { FoeCall } from '../subjects/combat';
import type { Uses } from '../uses';
import type { WorldRuntime } from '../worldRuntime';
import { watchCombatRules } from './combatRules';
import { FoeMemory, SAVED_FOES, type SavedFoe } from './foeMemory';
import { shakeView } from './hurtShake';
import type { OwnFight } from './ownFight';
import { PlayerWeapon } from './playerWeapon';

/** Seconds for which the HUD shows the foe that was hit last. */
const FOE_SHOWN_S = 5;
/** Seconds between updates of the player's visibility. */
const VISIBILITY_INTERVAL_S = 0.1;
/** Chance per hour of sleep that foes appear, in the wild or in a dungeon. */
const AMBUSH_CHANCE = 0.07;
/** Fraction of hits with a cry of pain, and the speed in m/s of a knockback. */
const CRY_CHANCE = 0.5;
const KNOCKBACK_SPEED = 5;
/** Metres around the player within which trees and rocks hide fighters. */
const COVER_WITHIN_M = 60;
/** Strength of the camera shake at an execution. */
const EXECUTION_SHAKE = 1.4;

/** Gold per level that a spared foe leaves. */
const RANSOM = { min: 4, more: 9 };

/** Causes of damage without an attacker. */
export type Mishap = 'trap' | 'fall' | 'drowning' | 'sun' | 'poison';

export class Fights implements FightHost, OwnFight {
  readonly player: PlayerFighter;
  readonly weapon: PlayerWeapon;
  /** The player has died. */
  readonly fallen = new Emitter();
  /** Somebody has helped the fallen player up. */
  readonly risen = new Emitter();
  readonly struck = new Emitter<[lost: number, from: Fighter | null]>();
  enhanced = true;
  infighting = false;
  stains = true;
  voices = true;
  #stage: FightStage | null = null;
  #wanderers: Wanderers | null = null;
  #watch: TownWatch | null = null;
  #hunt: StreetHunt | null = null;
  #sceneKey = '';
  readonly #memory: FoeMemory;
  readonly #plants: Trunks;
  #foe: Fighter | null = null;
  #foeLeft = 0;
  #sinceNotice = VISIBILITY_INTERVAL_S;
  #down = false;
  #lastAttacker: Fighter | null = null;
  /** Cause of the last damage, for the death screen. */
  #lastHarm: string | null = null;
  readonly navigation = new Navigation();
  readonly #undo: (() => void)[];

  constructor(private readonly world: WorldRuntime) {
    const { control, controller, body, combat } = world;
    this.player = new PlayerFighter(
      body,
      () => world.player,
      () => control.camera.yaw,
    );
    this.weapon = new PlayerWeapon(world, this);
    this.#memory = new FoeMemory(world);
    this.#plants = new Trunks(world.streamer, FIRST_ROCK);
    combat.harmPlayer.answer('fights', (points, by) => {
      if (this.#stage) (by === 'fire' ? showFlames : showDarts)(this.#stage, control.camera.yaw);
      this.harmPlayer(points, 'trap');
    });
    combat.isPlayerDown.answer('fights', () => this.#down);
    combat.battles.answer('fights', () =>
      this.enemiesNearby ? world.player.health / world.player.maxHealth : null,
    );
    const { art } = controller.scene.stage;
    void art.showArchives([WEAPON_VIEW_ARCHIVE, HANDS_VIEW_ARCHIVE]).then(() => {
      // Without the sprites, the hands stay hidden instead of showing a placeholder.
      this.weapon.shown = [WEAPON_VIEW_ARCHIVE, HANDS_VIEW_ARCHIVE].every((archive) =>
        art.renderer.hasArchive(archive),
      );
    });
    this.#undo = [
      watchCombatRules(() => world.player),
      watchSetting('Gameplay', 'EnhancedAi', (on) => {
        this.enhanced = on;
      }),
      watchSetting('Gameplay', 'EnemyInfighting', (on) => {
        this.infighting = on;
      }),
      watchSetting('Gameplay', 'Blood', (on) => {
        this.stains = on;
      }),
      watchSetting('Audio', 'CombatVoices', (on) => {
        this.voices = on;
      }),
      controller.entered.on((scene) => this.#begin(scene)),
      controller.left.on(() => this.#leave()),
      world.departing.on(() => this.#leave()),
      world.played.on((seconds) => this.#update(seconds)),
      world.drawing.on(() => this.#draw()),
    ];
  }

  get stage(): FightStage | null {
    return this.#stage;
  }

  /** The foe that the HUD shows. */
  get foe(): { readonly name: string; readonly about: string; readonly share: number } | null {
    const foe = this.#foe;
    if (!foe || this.#foeLeft <= 0) return null;
    const { entity } = foe;
    const { name, about } = this.#labelOf(entity);
    return { name, about, share: entity.health / entity.maxHealth };
  }

  /** The foe that hit the player last. */
  get lastStruckBy(): Foe | null {
    return this.#stage?.foes.find(({ ai }) => ai === this.#lastAttacker) ?? null;
  }

  /** Angle from the player's view to a fighter, in radians. Positive is right. */
  turnTo({ feet }: Fighter): number {
    const { body, control } = this.world;
    const yaw = Math.atan2(feet[0] - body.pos[0], feet[2] - body.pos[2]);
    return yaw - control.camera.yaw;
  }

  /** Foes that have yielded or wait: the use button talks to them and does not attack. */
  holdsStill(fighter: Fighter): boolean {
    return this.#stage?.foes.some((foe) => foe.ai === fighter && foe.stance !== 'free') ?? false;
  }

  /** A foe targets the player or a companion. This prevents resting. */
  get enemiesNearby(): boolean {
    const isOurs = (target: Fighter | null) =>
      target === this.player || (target instanceof EnemyAI && target.companion === 'armed');
    return this.#stage?.fighters.some(({ target }) => isOurs(target)) ?? false;
  }

  // --- Scenes

  /** Resolves once the inhabitants and saved foes of the scene are placed. */
  peopled: Promise<void> = Promise.resolve();
  #isPeopled = false;
  /** Whether they are placed now. Until then, a place that is empty may not stay so. */
  get isPeopled(): boolean {
    return this.#isPeopled;
  }

  #saveScene(): void {
    if (this.#stage) this.#memory.save(this.#sceneKey, this.#stage, this.#isPeopled);
  }

  #begin(scene: Scene): void {
    this.#leave();
    const { world } = this;
    const { inner } = world.controller;
    const seed = Math.floor(Math.random() * 0xffffffff);
    const stage = new FightStage(scene.stage, inner ?? scene, this, seededRandom(seed));
    stage.danger = dangerIn(scene);
    this.#stage = stage;
    this.#wanderers = inner ? null : new Wanderers(stage);
    this.#watch = inner ? null : new TownWatch(stage);
    this.#hunt = inner ? null : new StreetHunt(stage);
    this.#sceneKey = inner?.plan.key ?? 'exterior';
    stage.life.onEnd(world.origin.register(stage));
    // Foes that were on a ship wait until its deck exists, or they would fall to the sea bed.
    const footing = inner ? null : world.until(() => stage.life.over || world.sea.footing());
    const lives = async () => {
      await (this.#memory.restore(this.#sceneKey, stage, footing) ??
        populate(stage, scene, foesLevelFor(world.player, stage.danger), this.minutes()));
    };
    this.#isPeopled = false;
    this.peopled = lives()
      .catch((error: unknown) => console.warn('[foes] populating the scene failed:', error))
      .then(() => {
        if (!stage.life.over) this.#isPeopled = true;
      });
    if (inner && this.enhanced) void this.#learnWays(stage, inner);
  }

  async #learnWays(stage: FightStage, inner: InnerScene): Promise<void> {
    try {
      const ways = await this.navigation.waysOf(inner);
      if (!stage.life.over) stage.ways = ways;
    } catch (error) {
      console.warn('[navmesh] building failed, foes move without it:', error);
    }
  }

  readonly #whereabouts = (): Whereabouts => {
    const { world } = this;
    const { x, y } = world.streamer.current;
    const region = world.data.maps.getRegionIndex(x, y) ?? -1;
    return {
      inTown: isNearTown(world),
      hasWatch: isInTown(world),
      hour: world.clock.hour,
      climate: world.climateHere(),
      swimming: world.body.isPlayerSwimming,
      level: world.player.level,
      wanted: isWanted(world.player, region, world.clock.ownMinutes),
      packs: world.wildsAreHeld,
      isAmongHouses: (x, z) => isAmongHouses(world, x, z),
      hasShortWay: (x, z) => this.#hasShortWay(x, z),
      groundHeight: (x, z) => world.controller.scene.stage.collider.groundHeight(x, z),
    };
  };

  #hasShortWay(x: number, z: number): boolean {
    const { streets, corner } = this.world.townHere() ?? {};
    if (!streets || !corner) return true;
    const [px, , pz] = this.player.feet;
    return streets.hasShortWay([x - corner[0], z - corner[2]], [px - corner[0], pz - corner[2]]);
  }

  /** Called for each hour of sleep. Resolves to true if foes have appeared. */
  async disturbSleep(): Promise<boolean> {
    const { world } = this;
    const { scene } = world.controller;
    // Wolves and robbers do not come aboard a ship.
    if (!this.#stage || scene.mode === 'interior' || world.sea.afloat.first()) return false;
    const place =
      scene.mode === 'dungeon' && scene.location
        ? encounterPlaceOf(scene.location)
        : encounterPlace(this.#whereabouts());
    if (place === null || Math.random() >= AMBUSH_CHANCE) return false;
    return (await ambush(this.#stage, place, world.player.level)) !== null;
  }

  /** Guards hunt the player. */
  async hunt(guards: number): Promise<void> {
    if (this.#stage) await huntPlayer(this.#stage, this.#whereabouts(), guards);
  }

  /** The player has been arrested: guards who fought them leave, in the streets and in buildings. */
  dismissWatch(): void {
    this.removeAbsentFoes(({ owner }) => owner === 'watch');
    const guards = this.#stage?.foes.filter(({ owner, dead }) => owner === 'watch' && !dead) ?? [];
    for (const guard of guards) this.#stage?.remove(guard);
    this.#watch?.forgive();
  }

  /** A guard that the player has hit starts to fight. */
  async provoke(guard: Creature): Promise<void> {
    if (this.#stage) await armGuard(this.#stage, guard, this.world.player.level);
  }

  /** A place near the player, out of sight, from which somebody can come. Null if there is none. */
  findHiddenSpot(): MutableVec3 | null {
    return this.#stage && openSpot(this.#stage, this.#whereabouts(), 22, 42);
  }

  /** Guards come to help the player, whether or not there is a fight. */
  async rally(guards: number): Promise<void> {
    await this.#watch?.rally(guards, this.#whereabouts());
  }

  /** Where foes of the dungeon stand: in deep water if they swim, otherwise out of it. */
  foePosts(swims = false): readonly Vec3[] {
    const { inner } = this.world.controller;
    const stage = this.#stage;
    if (!inner || !stage) return [];
    const posts = [...inner.markers()].filter(({ what }) => what.kind === 'foe');
    return posts.map(({ position }) => position).filter((at) => isInDeepWater(stage, at) === swims);
  }

  /**
   * Spawns a foe for the player: outdoors at some distance, or at a dungeon's last foe marker. Null if there
   * is no place.
   */
  async spawnChallenger(id: number, level: number, inside: boolean): Promise<Foe | null> {
    const stage = this.#stage;
    if (!stage) return null;
    await stage.prepare([id]);
    const swims = foeRow(id).moves === 'swims';
    const spot = inside ? this.foePosts(swims).at(-1) : openSpot(stage, this.#whereabouts(), 24, 44, swims);
    if (!spot || stage.life.over) return null;
    const [x, , z] = this.player.feet;
    const yaw = Math.atan2(x - spot[0], z - spot[2]);
    const entity = createFoe(id, level, stage.random, growthTo(id, level));
    const foe = stage.add(entity, { feet: spot, yaw, owner: 'revenant' });
    if (!inside) foe.ai.struckBy(this.player, 0, stage);
    return foe;
  }

  #leave(): void {
    this.#saveScene();
    this.#stage?.release();
    this.#stage = null;
    this.#wanderers = null;
    this.#watch = null;
    this.#hunt = null;
    this.#foe = null;
  }

  /** Removes living foes from the scenes that the player has left. */
  removeAbsentFoes(isGone: (foe: SavedFoe) => boolean): void {
    this.#memory.removeFoes(isGone);
  }

  /** Removes a quest's item from the foes and bodies in the scenes that the player has left. */
  takeFromAbsentFoes(ref: QuestRef): void {
    this.#memory.removeItem(ref);
  }

  /** Removes and returns all items that the player has dropped in a scene that they are not in. */
  takeDropped(sceneKey: string): ItemRecord[] {
    return this.#memory.takeDropped(sceneKey);
  }

  /** All that the player has dropped or put into chests, in every scene. */
  everyDropped(): readonly ItemRecord[][] {
    this.#saveScene();
    return this.#memory.dropped;
  }

  /** Foes, their health, missiles and piles, by scene. */
  readonly section = section(SAVED_FOES, {
    write: () => {
      this.#saveScene();
      return this.#memory.write();
    },
    load: (scenes) => {
      this.#memory.load(scenes);
      this.#down = false;
      this.weapon.arm.resume();
    },
  });

  // --- Frame

  #update(seconds: number): void {
    const { world } = this;
    if (this.#down) {
      // After the player's death, the foes go on.
      this.#stage?.update(seconds);
      return;
    }
    // Outdoors there is no `entered` event at the start of the game.
    if (!this.#stage) this.#begin(world.controller.scene);
    const { surroundings, mode } = world.controller.scene;
    const light = surroundings.kind === 'indoors' ? (mode === 'dungeon' ? 0.55 : 0.9) : world.daylight();
    this.#sinceNotice += seconds;
    if (this.#sinceNotice >= VISIBILITY_INTERVAL_S) {
      this.player.notice(light, this.#sinceNotice);
      this.#sinceNotice = 0;
    }
    this.#foeLeft -= seconds;
    this.weapon.update(seconds);
    this.#stage?.update(seconds);
    this.#wanderers?.update(seconds, this.#whereabouts);
    this.#hunt?.update(seconds);
    this.#watch?.update(seconds, this.#whereabouts);
    if (isDead(world.player) && !world.combat.savedFromDeath.first()) this.#fall();
  }

  #draw(): void {
    this.#stage?.draw();
    this.weapon.draw();
  }

  /** Damage without an attacker. */
  harmPlayer(points: number, by: Mishap): void {
    if (this.#down) return;
    hurt(this.world.player, points);
    this.playerStruck(points, null, by);
  }

  /** Sets the cause of death, for damage that was not applied here. */
  setCauseOfDeath(by: Mishap): void {
    this.#lastHarm = t(`death.by.${by}`);
  }

  /** For the death screen. Null if unknown. */
  get causeOfDeath(): string | null {
    return this.#lastHarm;
  }

  #fall(): void {
    this.#down = true;
    this.world.playAt(SOUND.BodyFall, this.player.feet);
    this.fallen.emit();
  }

  /** The fallen player gets up again, with this share of their health. */
  getUp(share: number): void {
    if (!this.#down) return;
    const { player, control } = this.world;
    this.#down = false;
    player.health = Math.ceil(player.maxHealth * share);
    control.face(control.camera.yaw);
    this.risen.emit();
  }

  // --- Answers for the fight stage

  minutes(): number {
    return this.world.clock.ownMinutes;
  }

  say(line: string): void {
    hudText(line);
  }

  #labelOf(entity: Entity): FoeCall {
    const foe = this.#stage?.foes.find((one) => one.entity === entity);
    return (foe && this.world.combat.foeCall.first(foe)) ?? { name: foeName(entity), about: '' };
  }

  addCover(to: SoftBody[]): void {
    const { controller, body } = this.world;
    if (controller.mode === 'exterior') this.#plants.addNear(body.pos, COVER_WITHIN_M, to);
  }

  mayParley(foe: Foe): boolean {
    return this.world.combat.isResolute.first(foe) === null;
  }

  foeName(foe: Entity): string {
    return this.#labelOf(foe).name;
  }

  sparksAt(middle: Vec3): Vec3 | null {
    const { foes, alongLook } = this.weapon.rig.sparks;
    const { camera, look } = this.world.control;
    if (!foes) return null;
    return alongLook ? missVfxPosition(middle, camera.position, look) : middle;
  }

  /** Whether a pile is what a fallen foe or a murdered person carried. */
  isBody({ key, owner }: Pick<ItemPile, 'key' | 'owner'>): boolean {
    return owner === OF_VICTIM || (this.#stage?.foes.some((foe) => foe.key === key) ?? false);
  }

  pileName(pile: ItemPile): string {
    const { label } = pile;
    if (label === null) return t('combat.heap');
    const name = hasText(label) ? t(label) : label;
    return this.isBody(pile) ? t('combat.remains', { name }) : name;
  }

  /** Label for a player who looks at the pile. */
  pileSign(pile: ItemPile): string {
    const foe = this.#stage?.foes.find(({ key }) => key === pile.key);
    const name = this.pileName(pile);
    if (foe) return this.world.loot.remainsSign(foe, name);
    return pile.items.length === 0 ? t('combat.emptied', { name }) : name;
  }

  openPile(pile: ItemPile): void {
    const { loot } = this.world;
    const changed = () => this.#stage?.piles.refresh(pile);
    if (!loot.guarded.first(pile, changed)) loot.open(pile, changed);
  }

  playerStruck(lost: number, from: Fighter | null, by?: Mishap): void {
    // The fall of the body is not what has killed the player.
    if (this.#down) return;
    if (lost > 0) {
      this.#lastAttacker = from;
      if (by) this.setCauseOfDeath(by);
      else this.#lastHarm = from && t('death.by.foe', { name: this.foeName(from.entity) });
      const { world } = this;
      world.playAt(SOUND.PlayerHurt, this.player.feet);
      if (from && this.voices && Math.random() < CRY_CHANCE) {
        world.playAt(hurtVoice(world.player, Math.random), this.player.feet, 0.7);
      }
      this.#removeBroken();
      if (from) shakeView(world.control, lost / world.player.maxHealth);
      this.#showFoe(from);
      if (from && enemyKnockbackApplies(lost, world.player)) this.#knockBack(from);
    }
    this.struck.emit(lost, from);
  }

  /** Unequips items that have broken, and shows a message. */
  #removeBroken(): void {
    for (const item of takeOffBroken(this.world.player))
      hudText(t('combat.broken', { name: itemName(item) }));
  }

  /** Knocks the player back. */
  #knockBack({ feet }: Fighter): void {
    const { pos, velocity } = this.world.body;
    const x = pos[0] - feet[0];
    const z = pos[2] - feet[2];
    const length = Math.hypot(x, z) || 1;
    velocity[0] += (x / length) * KNOCKBACK_SPEED;
    velocity[2] += (z / length) * KNOCKBACK_SPEED;
  }

  /** Shows a foe in the HUD. */
  #showFoe(foe: Fighter | null): void {
    if (!foe || foe.entity.isPlayer) return;
    this.#foe = foe;
    this.#foeLeft = FOE_SHOWN_S;
  }

  foeStruck(foe: Fighter, lost: number): void {
    this.world.events.foeStruck.emit(foe, lost);
    // The weapon may have broken, also a bow that has hit from afar.
    this.#removeBroken();
    this.#showFoe(foe);
    if (isDown(foe)) this.#foeLeft = Math.min(this.#foeLeft, 1.2);
  }

  foeDied(foe: Foe, killer: Fighter | null): void {
    const origin = { from: this.foeName(foe.entity), place: this.world.placeName() };
    for (const item of foe.loot) if (keepsCondition(item) && !isArrow(item)) item.provenance ??= origin;
    const slayer = this.#stage?.foes.find(({ ai }) => ai === killer) ?? null;
    this.world.renderer.pressBody(foe.feet);
    this.world.events.foeDied.emit(foe, killer === this.player, slayer);
  }

  foeYielded(foe: Foe): void {
    hudText(t('combat.yields', { name: this.foeName(foe.entity) }));
  }

  askJudgement(foe: Foe): void {
    const answers = ['spare', 'kill'] as const;
    const labels = answers.map((answer) => t(`combat.judge.${answer}`));
    pickFromList(
      labels,
      (index) => this.#stage?.mercy.judge(foe, answers[index]!),
      t('combat.yielded', { name: this.foeName(foe.entity) }),
    );
  }

  /** Sparing or killing a foe that has yielded changes the player's reputation. */
  foeJudged(foe: Foe, judgement: Judgement): void {
    const { player, control } = this.world;
    changeSocialReputation(player, 'commoners', judgement === 'spare' ? 1 : -1);
    const name = this.foeName(foe.entity);
    if (judgement === 'kill') {
      control.shake(EXECUTION_SHAKE);
      hudText(t('combat.noMercy'));
      return;
    }
    // A spared foe leaves its gold.
    const purse = foe.entity.level * (RANSOM.min + Math.floor(Math.random() * RANSOM.more));
    player.gold += purse;
    hudText(t('combat.spared', { name }));
    hudText(t('combat.ransom', { gold: purse }));
    this.world.events.foeSpared.emit(foe);
  }

  speakTo(foe: Foe): void {
    const name = this.foeName(foe.entity);
    if (!this.world.combat.speakToFoe(foe)) hudText(t('combat.saysNothing', { name }));
  }

  spellForWorld(spell: SpellRecord, caster: Fighter, target: Fighter | null): void {
    if (caster === this.player) this.world.events.spellCast.emit(spell, target?.entity ?? null);
  }

  end(): void {
    this.navigation.close();
    for (const undo of this.#undo) undo();
    this.weapon.end();
    this.#leave();
  }
}

/** Metres around buildings that still belong to a town. */
const OUTSKIRTS_M = 25;

/** Whether the player is in a town or right next to it. Its map pixel is larger than most towns. */
export const isInTown = (
  world: Uses<'body' | 'location' | 'streamer' | 'townOn'>,
  outskirts = OUTSKIRTS_M,
): boolean => isTown(world.location()?.mapTableData.locationType) && isNearTown(world, outskirts);

/** The same for any place with buildings: farms, graveyards and the entrances of dungeons, too. */
export const isNearTown = (world: Uses<'body' | 'streamer' | 'townOn'>, outskirts = OUTSKIRTS_M): boolean =>
  isAmongHouses(world, world.body.pos[0], world.body.pos[2], outskirts);

/** The same for any point of the scene. */
export function isAmongHouses(
  world: Uses<'streamer' | 'townOn'>,
  x: number,
  z: number,
  outskirts = OUTSKIRTS_M,
): boolean {
  const town = world.townOn(world.streamer.pixelAt(x, z));
  const corner = town?.corner;
  if (!corner) return false;
  const half = TOWN_BLOCK_METRES / 2;
  return town.plan.blocks.some(
    (block) =>
      Math.abs(x - corner[0] - block.x - half) < half + outskirts &&
      Math.abs(z - corner[2] - block.z - half) < half + outskirts,
  );
}
