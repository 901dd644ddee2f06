/** The page's way to bodies in the round. */

import type { BodyStock } from '../../assets/tarnwick/body';
import { NoBodyError } from '../../assets/tarnwick/tarnNpc';
import type { BodyCalls, BodyFiles } from './bodyWorker';
import { WorkerPool } from './calls';

let team: WorkerPool<BodyCalls> | null = null;
const worker = () => {
  team ??= new WorkerPool(
    1,
    () => new Worker(new URL('./bodyWorker.ts', import.meta.url), { type: 'module' }),
  );
  return team;
};

/** Takes the place of whatever was open before. */
export async function openBodies(files: BodyFiles): Promise<BodyStock> {
  const stock = await worker().ask('open', files);
  return {
    ...stock,
    async dress(look) {
      if (!stock.peoples.includes(look.race)) throw new NoBodyError(look.race, stock.peoples);
      return worker().ask('dress', look);
    },
  };
}

export const proveBodies = (files: BodyFiles): Promise<void> => worker().ask('prove', files);
