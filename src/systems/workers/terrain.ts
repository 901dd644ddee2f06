/** The page's way to the ground of the land. */

import type { FarLand } from '../../land/ground/farLand';
import type { Ground } from '../../land/ground/ground';
import type { LandMap } from '../../land/wilderness/sites';
import { WorkerPool } from './calls';
import type { TerrainCalls, WantedFarLand, WantedGround } from './terrainGenWorker';

const MOST_WORKERS = 3;

export class Terrain {
  readonly #team: WorkerPool<TerrainCalls>;

  private constructor() {
    const size = Math.min(MOST_WORKERS, Math.max(1, (navigator.hardwareConcurrency || 2) - 1));
    this.#team = new WorkerPool(
      size,
      () => new Worker(new URL('./terrainGenWorker.ts', import.meta.url), { type: 'module' }),
    );
  }

  /** `woods` are the bytes of the height file. */
  static async start(woods: Uint8Array, map: LandMap): Promise<Terrain> {
    const terrain = new Terrain();
    // A blob is handed over without a copy for each worker.
    const heights = new Blob([woods as Uint8Array<ArrayBuffer>]);
    await terrain.#team.askAll('load', { heights, map });
    return terrain;
  }

  /** Ask for the nearest map pixels first: they come in that order. */
  ground(request: WantedGround): Promise<Ground> {
    return this.#team.ask('ground', request);
  }

  farLand(request: WantedFarLand): Promise<FarLand> {
    return this.#team.ask('farLand', request);
  }

  stop(): void {
    this.#team.stop();
  }
}
