/**
 * Life and treasure in the open sea. A worker computes depth and distance to the shore for the map pixel that
 * the player swims in; creatures and sunken chests are placed by them.
 */

import lifeSource from '../../../data/tables/seaLife.csv?raw';
import type { SaveSection } from '../../core/saveSection';
import { number, readTable, whole } from '../../core/table';
import { directionOf, pixelKey, type Vec3 } from '../../core/units';
import type { WaterBakeResult } from '../../land/water/bakeWaterTile';
import { waterFloorHeightAt } from '../../land/water/waterFloor';
import { createFoe } from '../../rules/foes/createFoe';
import { watchMod } from '../../systems/settings/modSettings';
import { DeepWaters } from '../../systems/workers/deepWaters';
import { t } from '../../text/textManager';
import { hudText } from '../../ui/notify';
import type { Fights } from '../fights/fights';
import type { LoadedPixel } from '../streaming/loadedPixel';
import type { Uses } from '../uses';
import { isSeaSettingOn, SEA_MOD, seaSetting } from './seaMod';
import { Sunken } from './sunken';

const LIFE = readTable('seaLife', lifeSource, { foe: whole, depth: number, shore: number });
/** Seconds between checks, and the chance of a creature at each check. */
const CHECK_INTERVAL_S = 8;
const SPAWN_CHANCE = 0.22;
const MAX_CREATURES = 3;
/** Nearest and farthest distance from the player, in metres, at which a creature appears. */
const [NEAR, FAR] = [18, 70];
/** Depth in metres of the water over sunken chests. */
const [SHALLOWEST, DEEPEST] = [5, 45];

interface Water {
  readonly pixel: LoadedPixel;
  readonly baked: WaterBakeResult;
}

export class Diving {
  #waters: Promise<DeepWaters> | null = null;
  #here: Water | null = null;
  #baking = false;
  #sinceLook = 0;
  readonly #sunken: Sunken;
  readonly #undo: (() => void)[];

  constructor(
    private readonly world: Uses<
      | 'body'
      | 'combat'
      | 'controller'
      | 'data'
      | 'drawing'
      | 'events'
      | 'played'
      | 'player'
      | 'sea'
      | 'streamer'
    >,
    private readonly fights: Fights,
  ) {
    this.#sunken = new Sunken(world, fights);
    this.#undo = [
      world.played.on((seconds) => this.#update(seconds)),
      // Chests are removed when the player leaves, and placed again at the next visit.
      world.controller.left.on(() => this.#clear()),
      watchMod(SEA_MOD, () => this.#clear()),
    ];
  }

  #update(seconds: number): void {
    const { world } = this;
    this.#sinceLook += seconds;
    if (this.#sinceLook < CHECK_INTERVAL_S) return;
    this.#sinceLook = 0;
    const swims = world.body.isPlayerSwimming;
    // From a boat, the masts of wrecks can be seen.
    if (world.controller.mode !== 'exterior' || !(swims || world.sea.isAtOwnBoat())) return;
    const { here } = world.streamer;
    if (here && here !== this.#here?.pixel) void this.#bakeWater(here);
    else if (this.#here && swims && !world.combat.isPlayerDown()) void this.#maybeSpawn(this.#here);
  }

  async #bakeWater(pixel: LoadedPixel): Promise<void> {
    if (this.#baking || !pixel.ground) return;
    this.#baking = true;
    const { visit } = this.world.controller;
    try {
      this.#waters ??= DeepWaters.start(this.world.data.heights).catch((error: unknown) => {
        this.#waters = null;
        throw error;
      });
      const { loaded } = this.world.streamer;
      const groundOn = (px: number, py: number) => loaded.get(pixelKey(px, py))?.ground;
      const baked = await (await this.#waters).bake(pixel.ground, groundOn, true);
      if (visit.over || this.world.streamer.here !== pixel) return;
      this.#clear();
      this.#here = { pixel, baked };
      this.#placeSunken(baked);
    } catch (error) {
      if (!visit.over) console.warn('[sea] the water could not be calculated:', error);
    } finally {
      this.#baking = false;
    }
  }

  /** Converts metres of the map pixel to a point of the scene. */
  #scenePoint({ px, py }: WaterBakeResult, x: number, y: number, z: number): Vec3 {
    const corner = this.world.streamer.pixelTranslation(px, py);
    return [corner[0] + x, y, corner[2] + z];
  }

  *#spots({ surface }: WaterBakeResult): Generator<Vec3> {
    const spots = surface?.spots ?? [];
    for (let at = 0; at + 2 < spots.length; at += 3) yield [spots[at]!, spots[at + 1]!, spots[at + 2]!];
  }

  /** Places sunken chests where a diver can reach them. */
  #placeSunken(baked: WaterBakeResult): void {
    const reached = [...this.#spots(baked)].filter(([, y]) => -y > SHALLOWEST && -y < DEEPEST);
    const { px, py, floor } = baked;
    const spots = reached.map(([x, bed, z]) =>
      this.#scenePoint(baked, x, waterFloorHeightAt(floor, x, z) ?? bed, z),
    );
    this.#sunken.lay(px, py, spots);
  }

  /** May spawn a creature that lives at this depth and distance from the shore. It attacks the player. */
  async #maybeSpawn({ baked }: Water): Promise<void> {
    const { fights, world } = this;
    const { stage } = fights;
    if (!stage || !this.#waters || !isSeaSettingOn('General.SpawnUnderwaterEnemies')) return;
    if (stage.random() > SPAWN_CHANCE * seaSetting('General.EnemyFrequency', 1)) return;
    const living = stage.foes.filter(({ dead, owner }) => !dead && owner === 'wanderer').length;
    if (living >= seaSetting('General.MaxLiveEnemies', MAX_CREATURES)) return;
    const { mask } = await this.#waters;
    const [px, , pz] = world.body.pos;
    const near = [...this.#spots(baked)].filter(([x, , z]) => {
      const at = this.#scenePoint(baked, x, 0, z);
      const away = Math.hypot(at[0] - px, at[2] - pz);
      return away > NEAR && away < FAR;
    });
    const spot = near[Math.floor(stage.random() * near.length)];
    if (!spot) return;
    const [x, bed, z] = spot;
    const shore = mask.sampleDistanceMeters(baked.px, baked.py, x, z);
    const suited = LIFE.filter((row) => -bed >= row.depth && shore >= row.shore);
    const life = suited[Math.floor(stage.random() * suited.length)];
    if (!life) return;
    await stage.prepare([life.foe]);
    if (stage.life.over) return;
    const feet = this.#scenePoint(baked, x, Math.max(bed / 2, -6), z);
    const foe = stage.add(createFoe(life.foe, world.player.level, stage.random), {
      feet,
      yaw: 0,
      owner: 'wanderer',
    });
    foe.ai.struckBy(stage.player, 0, stage);
    const direction = t(`talk.direction.${directionOf(feet[0] - px, feet[2] - pz)}`);
    hudText(t('sea.comes', { name: fights.foeName(foe.entity), direction }));
  }

  #clear(): void {
    this.#sunken.clear();
    this.#here = null;
  }

  get section(): SaveSection {
    return this.#sunken.section;
  }

  end(): void {
    this.#clear();
    void this.#waters?.then(
      (waters) => waters.stop(),
      () => {},
    );
    for (const undo of this.#undo) undo();
  }
}
