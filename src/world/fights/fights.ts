/** Joins the player, the foes of the scene that is on, and everything that follows from their blows. */

import { type Fighter, isDown } from '../../combat/battlefield';
import { PlayerFighter } from '../../combat/playerFighter';
import { hurtVoice } from '../../combat/weapon/voices';
import { MINUTES_PER_DAY } from '../../core/clock';
import { SOUND } from '../../core/codes/sounds';
import { HANDS_VIEW_ARCHIVE, WEAPON_VIEW_ARCHIVE } from '../../core/codes/textures';
import { Emitter } from '../../core/emitter';
import { clamp } from '../../core/maths/scalar';
import { seededRandom } from '../../core/random';
import type { Json, SaveSection } from '../../core/saveSection';
import { type MapPixel, type MutableVec3, TOWN_BLOCK_METRES } from '../../core/units';
import { hurt, isDead } from '../../rules/character/vitals';
import { enemyKnockbackApplies } from '../../rules/combat/knockback';
import type { Entity, SpellRecord } from '../../rules/entity';
import { createFoe } from '../../rules/foes/createFoe';
import { isArrow, keepsCondition } from '../../rules/items/condition';
import { takeOffBroken } from '../../rules/items/equip';
import { type FightHost, FightStage } from '../../scenes/foes/fightStage';
import type { Foe } from '../../scenes/foes/foe';
import type { ItemPile } from '../../scenes/foes/itemPiles';
import type { Judgement } from '../../scenes/foes/mercy';
import { populate } from '../../scenes/foes/populate';
import { loadFoes, readKept, writeFoes } from '../../scenes/foes/savedFoes';
import { sendGuard, TownWatch } from '../../scenes/foes/townWatch';
import { ambush, encounterPlace, openSpot, Wanderers, type Whereabouts } from '../../scenes/foes/wanderers';
import type { InnerScene } from '../../scenes/innerScene';
import type { Scene } from '../../scenes/scene';
import { readSetting, watchSetting } from '../../systems/settings/settings';
import { t } from '../../text/textManager';
import { hudText } from '../../ui/notify';
import { pickFromList } from '../../ui/parts/pickFromList';
import { Navigation } from '../navigation';
import type { WorldRuntime } from '../worldRuntime';
import { watchCombatRules } from './combatRules';
import { PlayerWeapon } from './playerWeapon';

/** Real seconds for which the HUD shows the foe that was struck last. */
const FOE_SHOWN = 5;
/** Scenes whose foes are remembered. */
const KEPT = 32;
/** Game days after which others have moved in. */
const FORGOTTEN_DAYS = 7;
/** Chance that an hour of sleep in the wild or in a dungeon is disturbed. */
const DISTURBED = 0.07;
/** Share of blows that make one cry out, and the speed at which a heavy one throws one back. */
const CRIES = 0.5;
const STAGGER = 5;
/** How hard the view shakes: at an execution, and for each share of one's health that a blow takes. */
const EXECUTION = 1.4;
const SHAKEN = 3;

export class Fights implements FightHost {
  readonly player: PlayerFighter;
  readonly weapon: PlayerWeapon;
  /** The player has fallen. */
  readonly fallen = new Emitter();
  readonly struck = new Emitter<[lost: number, from: Fighter | null]>();
  enhanced = true;
  infighting = false;
  stains = true;
  #watched = true;
  #stage: FightStage | null = null;
  #wanderers: Wanderers | null = null;
  #watch: TownWatch | null = null;
  #sceneKey = '';
  readonly #memory = new Map<string, Json>();
  #foe: Fighter | null = null;
  #foeLeft = 0;
  #down = false;
  #wounder: Fighter | null = null;
  readonly #navigation = new Navigation();
  readonly #undo: (() => void)[];

  constructor(private readonly world: WorldRuntime) {
    const { control, controller, body, hooks } = world;
    this.player = new PlayerFighter(
      body,
      () => world.player,
      () => control.camera.yaw,
    );
    this.weapon = new PlayerWeapon(world, this);
    hooks.harmPlayer = (points) => this.harmPlayer(points);
    hooks.inBattle = () => this.enemiesNearby;
    const { art } = controller.scene.stage;
    void art.showArchives([WEAPON_VIEW_ARCHIVE, HANDS_VIEW_ARCHIVE]).then(() => {
      // Without pictures one fights all the same, and sees the fight instead of a grey board.
      this.weapon.shown = [WEAPON_VIEW_ARCHIVE, HANDS_VIEW_ARCHIVE].every((archive) =>
        art.renderer.knows(archive),
      );
    });
    this.#undo = [
      watchCombatRules(),
      watchSetting('Gameplay', 'EnhancedAi', (on) => {
        this.enhanced = on;
      }),
      watchSetting('Gameplay', 'EnemyInfighting', (on) => {
        this.infighting = on;
      }),
      watchSetting('Gameplay', 'Blood', (on) => {
        this.stains = on;
      }),
      watchSetting('Gameplay', 'TownWatch', (on) => {
        this.#watched = on;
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

  /** Whom the HUD names as the player's foe. */
  get foe(): { readonly name: string; readonly share: number } | null {
    const foe = this.#foe;
    if (!foe || this.#foeLeft <= 0) return null;
    return { name: this.foeName(foe.entity), share: foe.entity.health / foe.entity.maxHealth };
  }

  /** Who wounded the player last. */
  get lastStruckBy(): Foe | null {
    return this.#stage?.foes.find(({ ai }) => ai === this.#wounder) ?? null;
  }

  /** Somebody who has noticed the player is near: no time to rest. */
  get enemiesNearby(): boolean {
    return this.#stage?.fighters.some(({ detected, target }) => detected && target === this.player) ?? false;
  }

  // --- Scenes come and go

  #begin(scene: Scene): void {
    this.#leave();
    const { world } = this;
    const { inner } = world.controller;
    const seed = Math.floor(Math.random() * 0xffffffff);
    const stage = new FightStage(scene.stage, inner ?? scene, this, seededRandom(seed));
    this.#stage = stage;
    this.#wanderers = inner ? null : new Wanderers(stage);
    this.#watch = inner ? null : new TownWatch(stage);
    this.#sceneKey = inner?.plan.key ?? 'exterior';
    const forget = world.origin.register(stage);
    this.#closing = () => {
      forget();
      stage.release();
    };
    const kept = readKept(
      this.#memory.get(this.#sceneKey),
      world.hooks.keptForGood(this.#sceneKey) ? -Infinity : this.minutes() - FORGOTTEN_DAYS * MINUTES_PER_DAY,
    );
    const coming = kept
      ? loadFoes(stage, kept, world.sceneAnchor(pixelOf(kept)))
      : populate(stage, scene, world.player.level, this.minutes());
    void coming.catch((error: unknown) => console.warn('[foes] nobody came:', error));
    if (inner?.mode === 'dungeon') void this.#learnWays(stage, inner);
  }

  async #learnWays(stage: FightStage, inner: InnerScene): Promise<void> {
    try {
      const ways = await this.#navigation.waysOf(inner);
      if (!stage.closed) stage.ways = ways;
    } catch (error) {
      console.warn('[navmesh] the foes feel their way:', error);
    }
  }

  #closing: (() => void) | null = null;

  readonly #whereabouts = (): Whereabouts => {
    const { world } = this;
    return {
      inTown: isNearTown(world),
      hour: world.clock.hour,
      climate: world.climateHere(),
      swimming: world.body.isPlayerSwimming,
      level: world.player.level,
      groundHeight: (x, z) => world.controller.scene.stage.collider.groundHeight(x, z),
    };
  };

  /** An hour of sleep has passed: now and then somebody finds the sleeper. */
  async disturbSleep(): Promise<boolean> {
    const { world } = this;
    const { scene } = world.controller;
    if (!this.#stage || scene.mode === 'interior') return false;
    const type = scene.location?.mapTableData.dungeonType ?? null;
    const place = scene.mode === 'dungeon' && type !== null ? type : encounterPlace(this.#whereabouts());
    if (place === null || Math.random() >= DISTURBED) return false;
    return (await ambush(this.#stage, place, world.player.level)) !== null;
  }

  /** The watch comes for the player. */
  async hunt(guards: number): Promise<void> {
    for (let come = 0; come < guards; come++)
      if (this.#stage) await sendGuard(this.#stage, this.#whereabouts(), 'watchHunts');
  }

  /** Somewhere around a corner from which somebody can come to the player. */
  cornerNear(): MutableVec3 | null {
    return this.#stage && openSpot(this.#stage, this.#whereabouts(), 22, 42);
  }

  /** The watch stands by the player, whether or not anybody is at his throat. */
  async rally(guards: number): Promise<void> {
    await this.#watch?.rally(guards, this.#whereabouts());
  }

  /** Somebody comes for the player alone: over the open land, or out of the depth of a dungeon. */
  async challenge(id: number, level: number, inside: boolean): Promise<Foe | null> {
    const stage = this.#stage;
    if (!stage) return null;
    await stage.prepare([id]);
    const { inner } = this.world.controller;
    const spot = inside
      ? [...(inner?.markers() ?? [])].filter(({ what }) => what.kind === 'foe').at(-1)?.position
      : openSpot(stage, this.#whereabouts(), 24, 44);
    if (!spot || stage.closed) return null;
    const [x, , z] = this.player.feet;
    const yaw = Math.atan2(x - spot[0], z - spot[2]);
    const foe = stage.add(createFoe(id, level, stage.random), spot, yaw, `revenant${stage.foes.length}`);
    if (!inside) foe.ai.struckBy(this.player, 0, stage);
    return foe;
  }

  #keep(): void {
    if (!this.#stage) return;
    this.#memory.delete(this.#sceneKey);
    const { x, y } = this.world.streamer.current;
    const foes = writeFoes(this.#stage, this.world.sceneAnchor(), this.minutes());
    this.#memory.set(this.#sceneKey, { ...foes, pixel: [x, y] });
    const passing = [...this.#memory.keys()].filter((key) => !this.world.hooks.keptForGood(key));
    for (const oldest of passing.slice(0, Math.max(0, passing.length - KEPT))) this.#memory.delete(oldest);
  }

  #leave(): void {
    this.#keep();
    this.#closing?.();
    this.#closing = null;
    this.#stage = null;
    this.#wanderers = null;
    this.#watch = null;
    this.#foe = null;
  }

  /** Foes, wounds, spells in flight and what lies about, scene by scene. */
  get section(): SaveSection {
    return {
      key: 'foes',
      timeStamps: ['*.at', '*.foes.*.diedAt'],
      write: () => {
        this.#keep();
        return Object.fromEntries(this.#memory);
      },
      load: (raw) => {
        this.#memory.clear();
        this.#down = false;
        if (typeof raw !== 'object' || raw === null || Array.isArray(raw)) return;
        for (const [key, state] of Object.entries(raw)) this.#memory.set(key, state as Json);
      },
    };
  }

  // --- The frame

  #update(seconds: number): void {
    const { world } = this;
    if (this.#down) {
      // Whoever has killed him goes about their business.
      this.#stage?.update(seconds);
      return;
    }
    // The open land is there from the start, without anybody having entered it.
    if (!this.#stage) this.#begin(world.controller.scene);
    const { surroundings, mode } = world.controller.scene;
    const light = surroundings.kind === 'indoors' ? (mode === 'dungeon' ? 0.55 : 0.9) : world.daylight();
    this.player.notice(light);
    this.#foeLeft -= seconds;
    this.weapon.update(seconds);
    this.#stage?.update(seconds);
    this.#wanderers?.update(seconds, this.#whereabouts);
    if (this.#watched) this.#watch?.update(seconds, this.#whereabouts);
    if (isDead(world.player) && !world.hooks.savedFromDeath()) this.#fall();
  }

  #draw(): void {
    this.#stage?.draw();
    this.weapon.draw();
  }

  /** The player is struck, burnt, poisoned or falls. */
  harmPlayer(points: number): void {
    if (this.#down) return;
    hurt(this.world.player, points);
    this.playerStruck(points, null);
  }

  #fall(): void {
    this.#down = true;
    this.world.playAt(SOUND.BodyFall, this.player.feet);
    this.fallen.emit();
  }

  // --- What the fights ask

  minutes(): number {
    return this.world.clock.minutes;
  }

  say(line: string): void {
    hudText(line);
  }

  foeName(foe: Entity): string {
    return foe.name;
  }

  pileName(pile: ItemPile): string {
    const { label } = pile;
    const isBody = this.#stage?.foes.some(({ key }) => key === pile.key);
    if (label !== null && isBody) return t('combat.remains', { name: label });
    const name = label ?? t('combat.heap');
    return pile.items.length === 0 ? t('combat.emptied', { name }) : name;
  }

  openPile(pile: ItemPile): void {
    this.world.hooks.openPile(pile, () => this.#stage?.piles.refresh(pile));
  }

  playerStruck(lost: number, from: Fighter | null): void {
    if (lost > 0) {
      this.#wounder = from;
      const { world } = this;
      world.playAt(SOUND.PlayerHurt, this.player.feet);
      if (from && readSetting('Audio', 'CombatVoices') && Math.random() < CRIES) {
        world.playAt(hurtVoice(world.player, Math.random), this.player.feet, 0.7);
      }
      this.tellBroken();
      if (from) world.control.shake((lost / world.player.maxHealth) * SHAKEN);
      this.#shows(from);
      if (from && enemyKnockbackApplies(lost, world.player)) this.#stagger(from);
    }
    this.struck.emit(lost, from);
  }

  /** Blows wear down what one holds and wears: what breaks is of no more use. */
  tellBroken(): void {
    for (const { name } of takeOffBroken(this.world.player)) hudText(t('combat.broken', { name }));
  }

  /** A heavy blow throws the player back. */
  #stagger({ feet }: Fighter): void {
    const { pos, velocity } = this.world.body;
    const x = pos[0] - feet[0];
    const z = pos[2] - feet[2];
    const length = Math.hypot(x, z) || 1;
    velocity[0] += (x / length) * STAGGER;
    velocity[2] += (z / length) * STAGGER;
  }

  /** The HUD names whoever was struck last. */
  #shows(foe: Fighter | null): void {
    if (!foe || foe.entity.isPlayer) return;
    this.#foe = foe;
    this.#foeLeft = FOE_SHOWN;
  }

  struckFoe(foe: Fighter): void {
    this.world.hooks.foeStruck.emit(foe);
    this.#shows(foe);
    if (isDown(foe)) this.#foeLeft = Math.min(this.#foeLeft, 1.2);
  }

  foeDied(foe: Foe, killer: Fighter | null): void {
    const origin = { from: this.foeName(foe.entity), place: this.world.placeName() };
    for (const item of foe.loot) if (keepsCondition(item) && !isArrow(item)) item.provenance ??= origin;
    const slayer = this.#stage?.foes.find(({ ai }) => ai === killer) ?? null;
    this.world.hooks.foeDied.emit(foe, killer === this.player, slayer);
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

  /** Word gets around of how one treats whoever cannot fight any more. */
  foeJudged(foe: Foe, judgement: Judgement): void {
    const { player, control } = this.world;
    const by = judgement === 'spare' ? 1 : -1;
    player.reputation = {
      ...player.reputation,
      commoners: clamp((player.reputation?.commoners ?? 0) + by, -100, 100),
    };
    if (judgement === 'kill') control.shake(EXECUTION);
    else hudText(t('combat.spared', { name: this.foeName(foe.entity) }));
  }

  spellForWorld(spell: SpellRecord, caster: Fighter, target: Fighter | null): void {
    if (caster === this.player) this.world.hooks.spellCast.emit(spell, target?.entity ?? null);
  }

  end(): void {
    this.#navigation.close();
    for (const undo of this.#undo) undo();
    this.weapon.end();
    this.#leave();
  }
}

/** The map pixel that the places of a kept scene count from; the player may come back by another way. */
function pixelOf({ pixel }: { readonly [key: string]: Json }): MapPixel | undefined {
  const [x, y] = Array.isArray(pixel) ? (pixel as readonly Json[]) : [];
  return typeof x === 'number' && typeof y === 'number' ? { x, y } : undefined;
}

/** Metres around its houses that still belong to a place. */
const OUTSKIRTS = 25;

/** Whether the player is among the houses of a place, or just before them. */
export const isNearTown = (world: WorldRuntime): boolean =>
  isAmongHouses(world, world.body.pos[0], world.body.pos[2]);

/** The same for any point of the scene. */
export function isAmongHouses(world: WorldRuntime, x: number, z: number): boolean {
  const town = world.townOn(world.streamer.pixelAt(x, z));
  const corner = town?.corner;
  if (!corner) return false;
  const half = TOWN_BLOCK_METRES / 2;
  return town.plan.blocks.some(
    (block) =>
      Math.abs(x - corner[0] - block.x - half) < half + OUTSKIRTS &&
      Math.abs(z - corner[2] - block.z - half) < half + OUTSKIRTS,
  );
}
