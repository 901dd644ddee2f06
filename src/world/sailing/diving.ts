/**
 * The open sea for whoever swims in it. A worker looks at the water of the map pixel that one is in, and answers where
 * it is deep and how far the shore is: creatures come by that, and what went down with a ship lies on the bed.
 */

import lifeSource from '../../../data/tables/seaLife.csv?raw';
import { WOODS_FILE } from '../../assets/classic/woodsFile';
import { LOOT_ARCHIVE } from '../../core/codes/textures';
import { recordOf } from '../../core/loose';
import { lwRng } from '../../core/maths/seed';
import type { Json, SaveSection } from '../../core/saveSection';
import { number, readTable, whole } from '../../core/table';
import { pixelKey, type Vec3 } from '../../core/units';
import type { WaterBakeResult } from '../../land/water/bakeWaterTile';
import { waterFloorHeightAt } from '../../land/water/waterFloor';
import { createFoe } from '../../rules/foes/createFoe';
import type { ItemRecord } from '../../rules/items/item';
import { loadItems } from '../../rules/items/readItem';
import { rollLoot } from '../../rules/loot/lootTables';
import type { ItemPile } from '../../scenes/foes/itemPiles';
import { getBytes } from '../../systems/data/dataSource';
import { DeepWaters } from '../../systems/workers/deepWaters';
import { t } from '../../text/textManager';
import type { Fights } from '../fights/fights';
import type { LoadedPixel } from '../streaming/loadedPixel';
import type { WorldRuntime } from '../worldRuntime';

const LIFE = readTable('seaLife', lifeSource, { foe: whole, depth: number, shore: number });
/** Seconds between two looks at the water, and the chance that something comes meanwhile. */
const LOOKS_EVERY = 8;
const COMES = 0.22;
const MOST = 3;
/** Metres from the swimmer at which it comes. */
const [NEAR, FAR] = [18, 70];
/** One map pixel of the sea in so many has something on its bed, and that much of it. */
const ONE_IN = 3;
const FINDS = 2;
/** Of the loot archive. */
const CHEST_RECORD = 1;
/** Metres of water over what nobody has fetched yet. */
const [SHALLOWEST, DEEPEST] = [5, 45];

interface Water {
  readonly pixel: LoadedPixel;
  readonly baked: WaterBakeResult;
  readonly piles: readonly ItemPile[];
}

export class Diving {
  #waters: Promise<DeepWaters> | null = null;
  #here: Water | null = null;
  #baking = false;
  #sinceLook = 0;
  /** What lies in each pile that was seen, and not what once lay there. */
  readonly #found = new Map<string, ItemRecord[]>();
  readonly #undo: (() => void)[];

  constructor(
    private readonly world: WorldRuntime,
    private readonly fights: Fights,
  ) {
    this.#undo = [world.played.on((seconds) => this.#pass(seconds)), world.departing.on(() => this.#leave())];
  }

  #pass(seconds: number): void {
    const { world } = this;
    this.#sinceLook += seconds;
    if (this.#sinceLook < LOOKS_EVERY) return;
    this.#sinceLook = 0;
    if (world.controller.mode !== 'exterior' || !world.body.isPlayerSwimming) return;
    const { here } = world.streamer;
    if (here && here !== this.#here?.pixel) void this.#look(here);
    else if (this.#here) void this.#comeUp(this.#here);
  }

  async #look(pixel: LoadedPixel): Promise<void> {
    if (this.#baking || !pixel.ground) return;
    this.#baking = true;
    try {
      this.#waters ??= getBytes(WOODS_FILE).then((bytes) => DeepWaters.start(bytes));
      const baked = await (await this.#waters).bake(pixel.ground, true);
      this.#leave();
      if (this.world.streamer.here === pixel) this.#here = { pixel, baked, piles: this.#lay(baked) };
    } catch (error) {
      console.warn('[sea] nobody knows what is down there:', error);
    } finally {
      this.#baking = false;
    }
  }

  /** A place of the map pixel in the scene. */
  #point({ px, py }: WaterBakeResult, x: number, y: number, z: number): Vec3 {
    const corner = this.world.streamer.pixelTranslation(px, py);
    return [corner[0] + x, this.world.seaLevel() + y, corner[2] + z];
  }

  *#spots({ surface }: WaterBakeResult): Generator<Vec3> {
    const spots = surface?.spots ?? [];
    for (let at = 0; at + 2 < spots.length; at += 3) yield [spots[at]!, spots[at + 1]!, spots[at + 2]!];
  }

  /** The same finds for everybody, until somebody has fetched them. */
  #lay(baked: WaterBakeResult): readonly ItemPile[] {
    const { px, py, floor } = baked;
    const random = lwRng('sunken', px, py);
    const { stage } = this.fights;
    if (!stage || random() * ONE_IN > 1) return [];
    const reached = [...this.#spots(baked)].filter(([, y]) => -y > SHALLOWEST && -y < DEEPEST);
    const places = Array.from(
      { length: Math.min(FINDS, reached.length) },
      () => reached[Math.floor(random() * reached.length)]!,
    );
    return places.flatMap(([x, bed, z], find): ItemPile[] => {
      const key = `sunken:${pixelKey(px, py)}:${find}`;
      const level = this.world.player.level + 2;
      const items = this.#found.get(key) ?? rollLoot('chest', { level }, lwRng('sunken', px, py, find));
      this.#found.set(key, items);
      if (items.length === 0) return [];
      const [sx, , sz] = this.#point(baked, x, 0, z);
      const ground = stage.stage.collider.groundHeight(sx, sz);
      const y = Number.isFinite(ground)
        ? ground
        : this.#point(baked, x, waterFloorHeightAt(floor, x, z) ?? bed, z)[1];
      const look = { archive: LOOT_ARCHIVE, record: CHEST_RECORD, size: 1 };
      return [
        stage.piles.seedPile(items, [sx, y, sz], {
          key,
          owner: 'sunken',
          label: t('sea.sunken'),
          unsaved: true,
          ...look,
        }),
      ];
    });
  }

  /** Whatever lives at such a depth and so far out comes to see who swims there. */
  async #comeUp({ baked }: Water): Promise<void> {
    const { fights, world } = this;
    const { stage } = fights;
    if (!stage || !this.#waters || stage.random() > COMES) return;
    if (stage.foes.filter(({ dead, owner }) => !dead && owner === 'wanderer').length >= MOST) return;
    const { mask } = await this.#waters;
    const [px, , pz] = world.body.pos;
    const near = [...this.#spots(baked)].filter(([x, , z]) => {
      const at = this.#point(baked, x, 0, z);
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
    if (stage.closed) return;
    const feet = this.#point(baked, x, Math.max(bed / 2, -6), z);
    const foe = stage.add(createFoe(life.foe, world.player.level, stage.random), {
      feet,
      yaw: 0,
      owner: 'wanderer',
    });
    foe.ai.struckBy(stage.player, 0, stage);
  }

  #leave(): void {
    const piles = this.fights.stage?.piles;
    for (const pile of this.#here?.piles ?? []) piles?.removePile(pile);
    this.#here = null;
  }

  readonly section: SaveSection = {
    key: 'sunken',
    moments: { minutes: ['*.*.timeEffectsLastRerolled'] },
    write: () => JSON.parse(JSON.stringify(Object.fromEntries(this.#found))) as Json,
    load: (raw) => {
      this.#leave();
      this.#found.clear();
      for (const [key, items] of Object.entries(recordOf(raw))) this.#found.set(key, loadItems(items));
    },
  };

  end(): void {
    this.#leave();
    void this.#waters?.then(
      (waters) => waters.stop(),
      () => {},
    );
    for (const undo of this.#undo) undo();
  }
}
