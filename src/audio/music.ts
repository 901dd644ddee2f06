/** Chooses a song: one for the whole day in a town, always the same one in a dungeon. */

import { classicRand, withClassicSeed } from '../core/maths/corvRandom';
import type { RandomSource } from '../core/random';

export interface SongOptions {
  readonly gameDays?: number;
  readonly tavern?: boolean;
  readonly dungeonKey?: number | null;
  readonly unseeded?: boolean;
  readonly random?: RandomSource;
}

export interface PickedSong {
  readonly name: string;
  readonly index: number;
}

/**
 * The first rule that applies wins: unseeded, tavern, dungeon, then day. A single song needs no
 * seed.
 */
export function pickSong(
  songs: readonly string[] | null | undefined,
  {
    gameDays = 0,
    tavern = false,
    dungeonKey = null,
    unseeded = false,
    random = Math.random,
  }: SongOptions = {},
): PickedSong | null {
  if (!songs || songs.length === 0) return null;
  const count = songs.length;
  // The unsigned shift keeps negative days from giving a negative index.
  const day = Math.trunc(gameDays) >>> 0;
  // The seed holds for this one draw, so equal seeds give equal songs.
  const seeded = (seed: number) => withClassicSeed(seed >>> 0, classicRand) % count;
  let index = 0;
  // The remainder matters if the random source returns exactly 1, when the product would equal the
  // count.
  if (unseeded) index = Math.floor(random() * count) % count;
  else if (tavern) index = day % count;
  else if (dungeonKey !== null) index = seeded(dungeonKey);
  else if (count > 1) index = seeded(day);
  return { name: songs[index]!, index };
}
