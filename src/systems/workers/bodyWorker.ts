/** Builds 3D bodies in a worker, as new characters can appear at any time in a fight. */

import type { BodyLook, BodyStock } from '../../assets/tarnwick/body';
import { readStock } from '../../assets/tarnwick/tarnCharacter';
import { serveCalls } from './calls';

export interface BodyFiles {
  readonly archive: Uint8Array;
  readonly master: Uint8Array;
}

let stock: BodyStock | null = null;
/** Counts calls of `open`: if they overlap, the last one wins. */
let asked = 0;

const calls = {
  /** Uses these files from now on. If they cannot be read, it rejects and the old ones stay. */
  async open({ archive, master }: BodyFiles): Promise<Omit<BodyStock, 'dress'>> {
    const own = ++asked;
    const read = await readStock(archive, master);
    if (own === asked) stock = read;
    const { dress: _, ...rest } = read;
    return rest;
  },
  /** Rejects if the files cannot be read. */
  async prove({ archive, master }: BodyFiles): Promise<void> {
    await readStock(archive, master);
  },
  dress: (look: BodyLook) => stock!.dress(look),
};
export type BodyCalls = typeof calls;

serveCalls(calls);
