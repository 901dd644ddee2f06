/** Client of the workers that build the ground. */

import type { FarLand } from '../../land/ground/farLand';
import type { Ground } from '../../land/ground/ground';
import type { LandMap } from '../../land/wilderness/sites';
import { LAND_IDLE_MS, WorkerPool } from './calls';
import type { TerrainCalls, WantedFarLand, WantedGround } from './terrainGenWorker';

const MAX_WORKERS = 3;

export class Terrain {
  readonly #team: WorkerPool<TerrainCalls>;

  private constructor() {
    const size = Math.min(MAX_WORKERS, Math.max(1, (navigator.hardwareConcurrency || 2) - 1));
    this.#team = new WorkerPool(
      size,
      () => new Worker(new URL('./terrainGenWorker.ts', import.meta.url), { type: 'module' }),
      LAND_IDLE_MS,
    );
  }

  /** `woods` are the bytes of the height file. */
  static async start(woods: Uint8Array, map: LandMap): Promise<Terrain> {
    const terrain = new Terrain();
    // Blobs are shared with all workers without copying.
    const blobOf = (bytes: Uint8Array) => new Blob([bytes as Uint8Array<ArrayBuffer>]);
    const { ambush, ...planes } = map;
    await terrain.#team.askAll('load', {
      heights: blobOf(woods),
      planes: Object.entries(planes).map(([name, plane]) => [name, blobOf(plane)] as const),
      ambush,
    });
    return terrain;
  }

  /** Request the nearest map pixels first, as they are built in that order. */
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
