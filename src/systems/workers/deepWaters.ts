/** Client of the water worker: where there is water, distance to the shore, depth. */

import type { CoarseHeights } from '../../assets/classic/woodsFile';
import type { Ground } from '../../land/ground/ground';
import type { WaterBakeResult } from '../../land/water/bakeWaterTile';
import { type WaterMaskComposite, worldWaterMask } from '../../land/water/waterMaskComposite';
import { LAND_IDLE_MS, WorkerPool } from './calls';
import type { WaterCalls } from './deepWatersWorker';

export class DeepWaters {
  readonly mask: WaterMaskComposite;
  readonly #team: WorkerPool<WaterCalls>;

  private constructor(heights: CoarseHeights) {
    this.mask = worldWaterMask(heights);
    this.#team = new WorkerPool(
      1,
      () => new Worker(new URL('./deepWatersWorker.ts', import.meta.url), { type: 'module' }),
      LAND_IDLE_MS,
    );
  }

  static async start(heights: CoarseHeights): Promise<DeepWaters> {
    const waters = new DeepWaters(heights);
    await waters.#team.askAll('load', heights.plane);
    return waters;
  }

  /**
   * Calculates a map pixel's water, and adds it to the fine mask. `groundOn` returns the land around it, as far as it is
   * known.
   */
  async bake(
    { px, py, heights, tiles, picture }: Ground,
    groundOn: (px: number, py: number) => Ground | null | undefined,
    spawnSurfaces = false,
  ): Promise<WaterBakeResult> {
    // Ground rows run northwards, water rows southwards.
    const climates = [6, 7, 8, 3, 4, 5, 0, 1, 2].map((index) => picture.climates[index]!);
    const result = await this.#team.ask('bake', {
      px,
      py,
      samples: heights,
      tilemap: tiles,
      tilemapBytes: tiles,
      climates,
      neighbours: Array.from({ length: 9 }, (_, place) =>
        place === 4
          ? null
          : (groundOn(px - 1 + (place % 3), py + 1 - Math.floor(place / 3))?.heights ?? null),
      ),
      // The ground is already as deep as its bed.
      waterDepth: 0,
      spawnSurfaces,
    });
    this.mask.adoptPlanes(result.planes);
    return result;
  }

  stop(): void {
    this.#team.stop();
  }
}
