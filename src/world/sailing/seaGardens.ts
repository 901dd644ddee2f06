/** Plants on the sea bed around a diver. They are drawn only while the camera is under water. */

import { SEA_BED } from '../../core/codes/seaBed';
import { SEA_BED_ARCHIVE } from '../../core/codes/textures';
import { runInSlices } from '../../core/steps';
import { MAP_PIXEL_METRES, type MapPixel, pixelKey } from '../../core/units';
import { type SeaGrown, seaGrowths } from '../../life/sea/seaBed';
import type { FlatPlacement, Standing } from '../../render/types';
import { watchMod } from '../../systems/settings/modSettings';
import type { Uses } from '../uses';
import { isSeaSettingOn, SEA_MOD, seaSetting } from './seaMod';

/** Seconds between updates. */
const UPDATE_INTERVAL_S = 0.5;
/** Greatest distance of visibility under water, in metres. */
const VISIBILITY = 80;

/**
 * The entry is in the map before its plants exist, so a null `standing` still marks the pixel as
 * taken.
 */
interface Garden {
  readonly pixel: MapPixel;
  /** Null while loading, and where nothing grows. */
  standing: Standing | null;
}

export class SeaGardens {
  readonly #gardens = new Map<string, Garden>();
  /**
   * Seconds to the next update. It also runs down above water, so after a longer stay there the
   * first frame of a dive looks for ground at once.
   */
  #left = 0;
  /**
   * True while one garden loads. Only one is planted at a time.
   */
  #planting = false;
  #seen = false;
  readonly #undo: (() => void)[];

  constructor(
    private readonly world: Uses<
      'body' | 'controller' | 'departing' | 'plantsAt' | 'played' | 'renderer' | 'sky' | 'streamer'
    >,
  ) {
    this.#undo = [
      world.played.on((seconds) => this.#update(seconds)),
      world.departing.on(() => this.#clear()),
      watchMod(SEA_MOD, () => this.#clear()),
    ];
  }

  /**
   * Switches visibility in the frame it changes, but drops and plants gardens only twice a second
   * and only while the player is under water.
   */
  #update(seconds: number): void {
    const { controller, sky } = this.world;
    const seen = sky.environment.submerged && controller.mode === 'exterior';
    if (seen !== this.#seen) {
      this.#seen = seen;
      for (const { standing } of this.#gardens.values()) if (standing) standing.visible = seen;
    }
    this.#left -= seconds;
    if (!seen || this.#left > 0) return;
    this.#left = UPDATE_INTERVAL_S;
    // Gardens are dropped farther out than they are planted, so that a diver on the edge does not
    // cause constant reloading. With a reach of 80 m, they go beyond 120 m.
    for (const [key, { pixel }] of this.#gardens)
      if (this.#away(pixel) > this.#reach * 1.5) this.#release(key);
    if (this.#planting || !isSeaSettingOn('General.SpawnUnderwaterDecorations')) return;
    for (const { px, py, ground } of this.world.streamer.nearestFirst) {
      const pixel = { x: px, y: py };
      if (!ground || this.#gardens.has(pixelKey(px, py)) || this.#away(pixel) > this.#reach) continue;
      void this.#addGarden(pixel, ground.heights);
      // One pixel per update is enough: the next one waits until `#planting` is false again.
      return;
    }
  }

  /**
   * A radius setting of 1 gives 80 m, and each further step adds the width of one map pixel.
   */
  get #reach(): number {
    return VISIBILITY + (seaSetting('General.DecorationPopulateRadius', 1) - 1) * MAP_PIXEL_METRES;
  }

  /** Metres to the nearest border of a map pixel. Negative inside it. */
  #away({ x, y }: MapPixel): number {
    const [west, , south] = this.world.streamer.pixelTranslation(x, y);
    const [px, , pz] = this.world.body.pos;
    const east = Math.max(west - px, px - west - MAP_PIXEL_METRES, 0);
    // The larger of the gaps along the two axes counts, not the diagonal: 30 m west and 40 m south
    // of a pixel gives 40.
    return Math.max(east, south - pz, pz - south - MAP_PIXEL_METRES);
  }

  async #addGarden(pixel: MapPixel, heights: Float32Array): Promise<void> {
    const garden: Garden = { pixel, standing: null };
    const key = pixelKey(pixel.x, pixel.y);
    // Entered before the first await, so that `#clear` can cancel the loading by deleting the
    // entry.
    this.#gardens.set(key, garden);
    this.#planting = true;
    try {
      const standing = await this.#createPlants(pixel, heights);
      if (!standing) return;
      // The entry was deleted during loading. `#release` found no plants then, so they must be
      // released here.
      if (this.#gardens.get(key) !== garden) {
        standing.release();
        return;
      }
      garden.standing = standing;
      // The diver may have surfaced during loading, and `#update` skips gardens without plants.
      standing.visible = this.#seen;
    } catch (error) {
      // The entry stays without plants, so this pixel is not tried again until it is released.
      console.warn('[sea] nothing grows down there:', error);
    } finally {
      this.#planting = false;
    }
  }

  async #createPlants(pixel: MapPixel, heights: Float32Array): Promise<Standing | null> {
    const { controller, renderer, streamer } = this.world;
    // The frequency scales the maximum: 16000 at 0.5 gives 8000 spots.
    const spots =
      seaSetting('General.MaxDecorationsPerTile', 16000) * seaSetting('General.DecorationFrequency', 1);
    const grown = await runInSlices(seaGrowths(pixel.x, pixel.y, heights, spots));
    const shore = this.world.plantsAt(pixel);
    await controller.scene.stage.art.showArchives([SEA_BED_ARCHIVE, shore]);
    const flats = grown.flatMap((one) => this.#flatOf(one, shore));
    const corner = () => streamer.pixelTranslation(pixel.x, pixel.y);
    return flats.length > 0 ? runInSlices(renderer.createFlats(flats, corner)) : null;
  }

  /**
   * Uses the sea bed archive if the renderer has it, otherwise a similar plant of the shore. A
   * growth without a `like` is then left out, which is why this returns a list.
   */
  #flatOf({ growth, like, position, scale }: SeaGrown, shore: number): FlatPlacement[] {
    const sways = growth === 'kelp' || growth === 'ribbons';
    if (this.world.renderer.hasArchive(SEA_BED_ARCHIVE))
      return [{ archive: SEA_BED_ARCHIVE, record: SEA_BED.indexOf(growth), position, scale, sways }];
    return like === null ? [] : [{ archive: shore, record: like, position, scale, sways }];
  }

  #release(key: string): void {
    const standing = this.#gardens.get(key)?.standing;
    standing?.release();
    this.#gardens.delete(key);
  }

  #clear(): void {
    for (const key of [...this.#gardens.keys()]) this.#release(key);
  }

  end(): void {
    this.#clear();
    for (const undo of this.#undo) undo();
  }
}
