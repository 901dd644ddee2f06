/** Puts bodies together away from the page's own thread: somebody may come into sight at any moment of a fight. */

import type { BodyLook, BodyStock } from '../../assets/tarnwick/body';
import { readStock } from '../../assets/tarnwick/tarnCharacter';
import { serveCalls } from './calls';

export interface BodyFiles {
  readonly archive: Uint8Array;
  readonly master: Uint8Array;
}

let stock: BodyStock | null = null;
/** Counts the files that were to be opened: the last ones count, however long the others take. */
let asked = 0;

const calls = {
  /** From now on everybody is dressed out of these files; whatever cannot be read changes nothing. */
  async open({ archive, master }: BodyFiles): Promise<Omit<BodyStock, 'dress'>> {
    const own = ++asked;
    const read = await readStock(archive, master);
    if (own === asked) stock = read;
    const { dress: _, ...rest } = read;
    return rest;
  },
  /** Fails for files that cannot be read. */
  async prove({ archive, master }: BodyFiles): Promise<void> {
    await readStock(archive, master);
  },
  dress: (look: BodyLook) => stock!.dress(look),
};
export type BodyCalls = typeof calls;

serveCalls(calls);
