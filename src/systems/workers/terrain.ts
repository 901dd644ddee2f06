/** The page's way to the ground of the land. */

import type { FarLand, FarLandRequest } from '../../land/ground/farLand';
import type { Ground, GroundRequest } from '../../land/ground/ground';
import { WorkerTeam } from './calls';
import type { TerrainCalls } from './terrainGenWorker';

const MOST_WORKERS = 3;

export class Terrain {
  readonly #team: WorkerTeam<TerrainCalls>;

  private constructor() {
    const size = Math.min(MOST_WORKERS, Math.max(1, (navigator.hardwareConcurrency || 2) - 1));
    this.#team = new WorkerTeam(
      size,
      () => new Worker(new URL('./terrainGenWorker.ts', import.meta.url), { type: 'module' }),
    );
  }

  /** `woods` are the bytes of the height file. */
  static async start(woods: Uint8Array): Promise<Terrain> {
    const terrain = new Terrain();
    // A blob is handed over without a copy for each worker.
    await terrain.#team.askAll('load', new Blob([woods as Uint8Array<ArrayBuffer>]));
    return terrain;
  }

  /** Ask for the nearest map pixels first: they come in that order. */
  ground(request: GroundRequest): Promise<Ground> {
    return this.#team.ask('ground', request);
  }

  farLand(request: FarLandRequest): Promise<FarLand> {
    return this.#team.ask('farLand', request);
  }

  stop(): void {
    this.#team.stop();
  }
}
