/** Client of the worker that builds 3D bodies. */

import type { BodyStock } from '../../assets/tarnwick/body';
import { NoBodyError } from '../../assets/tarnwick/tarnNpc';
import type { BodyCalls, BodyFiles } from './bodyWorker';
import { WorkerPool } from './calls';

/**
 * Stays null until the first request, so importing this module starts no worker.
 */
let team: WorkerPool<BodyCalls> | null = null;
const worker = () => {
  // A single worker, as `dress` sends only the look and relies on the files that `open` sent there
  // before.
  team ??= new WorkerPool(
    1,
    () => new Worker(new URL('./bodyWorker.ts', import.meta.url), { type: 'module' }),
  );
  return team;
};

/** Opens body files; they replace the previous ones. */
export async function openBodies(files: BodyFiles): Promise<BodyStock> {
  const stock = await worker().ask('open', files);
  return {
    ...stock,
    async dress(look) {
      // An unknown race is refused here without asking the worker; the promise rejects.
      if (!stock.peoples.includes(look.race)) throw new NoBodyError(look.race, stock.peoples);
      return worker().ask('dress', look);
    },
  };
}

export const proveBodies = (files: BodyFiles): Promise<void> => worker().ask('prove', files);
