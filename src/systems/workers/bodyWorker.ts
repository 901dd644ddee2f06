/** Builds 3D bodies in a worker, as new characters can appear at any time in a fight. */

import type { BodyLook, BodyStock } from '../../assets/tarnwick/body';
import { readStock } from '../../assets/tarnwick/tarnCharacter';
import { serveCalls } from './calls';

export interface BodyFiles {
  readonly archive: Uint8Array;
  readonly master: Uint8Array;
}

let stock: BodyStock | null = null;

const calls = {
  /** Uses these files from now on. If they cannot be read, it rejects and the old ones stay. */
  async open({ archive, master }: BodyFiles): Promise<Omit<BodyStock, 'dress'>> {
    stock = await readStock(archive, master);
    const { dress: _, ...rest } = stock;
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
