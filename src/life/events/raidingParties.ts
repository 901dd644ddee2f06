/** Raids on towns: which town is raided on which day, by whom, and how many raiders must fall to end the raid. */

import { MINUTES_PER_DAY } from '../../core/clock';
import { FOE } from '../../core/codes/foes';
import { lwRng, pickOf, rollInt } from '../../core/maths/seed';
import type { RandomSource } from '../../core/random';
import type { Steps } from '../../core/steps';
import { WORLD_HEIGHT, WORLD_WIDTH } from '../../core/units';

export const RAIDERS = {
  knights: [FOE.Knight, FOE.Warrior],
  bandits: [FOE.Rogue, FOE.Archer, FOE.Barbarian],
  orcs: [FOE.Orc, FOE.Orc, FOE.Orc, FOE.OrcSergeant],
} as const satisfies Readonly<Record<string, readonly number[]>>;
export type RaiderKind = keyof typeof RAIDERS;
const KINDS = Object.keys(RAIDERS) as RaiderKind[];

export interface Raid {
  /** The town's map number and the day. */
  readonly key: string;
  readonly kind: RaiderKind;
  /** Game minutes. */
  readonly begins: number;
  readonly ends: number;
  /** Number of raiders to defeat. */
  readonly strength: number;
}

/**
 * A town has a raid about once in DAYS_BETWEEN days. It lasts DURATION_MINUTES real minutes: two game hours, or more where days
 * are shorter.
 */
const DAYS_BETWEEN = 9;
const DURATION_MINUTES = 10;
/** Hours of the day between which a raid begins, always on the hour: people warn of it. */
const [EARLIEST, LATEST] = [8, 16];
const [MIN_STRENGTH, MAX_STRENGTH] = [15, 25];

const raidFrom = (key: string, begins: number, pace: number, random: RandomSource): Raid => ({
  key,
  kind: pickOf(random, KINDS),
  begins,
  ends: begins + DURATION_MINUTES * pace,
  strength: rollInt(random, MIN_STRENGTH, MAX_STRENGTH),
});

/**
 * The raid of a town on the day of `minutes`, also before its start and after its end. Null if there is none. `pace` is
 * the number of game minutes per real minute.
 */
export function raidOn(town: number, minutes: number, pace: number): Raid | null {
  const day = Math.floor(minutes / MINUTES_PER_DAY);
  const random = lwRng('raid', town, day);
  if (random() >= 1 / DAYS_BETWEEN) return null;
  const begins = day * MINUTES_PER_DAY + rollInt(random, EARLIEST, LATEST) * 60;
  return raidFrom(`${town}.${day}`, begins, pace, random);
}

/**
 * The key of a called raid has its minute in place of the day, above all days: a raid may be called several times on one
 * day of the shared world, which is an hour long.
 */
const CALLED = 5_000_000;

/** A raid that an operator of the shared world has started. */
export function raidCalled(town: number, begins: number, pace: number): Raid {
  return raidFrom(
    `${town}.${CALLED + (Math.floor(begins) % CALLED)}`,
    begins,
    pace,
    lwRng('called raid', town, begins),
  );
}

// --- Raids in messages of other players

export interface RaidEntry {
  readonly key: string;
  /** Number of defeated raiders. */
  readonly n: number;
  /** Real milliseconds since it began; -1 before that. */
  readonly age: number;
}

// --- Where raiders can come from

/** Map pixels processed per step. */
const PIXELS_PER_STEP = 16_000;

/**
 * Labels connected areas of the map: map pixels with a path between them have the same number. 0 where nobody can walk.
 */
export function* labelMapRegions(blocked: (x: number, y: number) => boolean): Steps<Int32Array> {
  const labels = new Int32Array(WORLD_WIDTH * WORLD_HEIGHT);
  const open = new Int32Array(labels.length);
  let count = 0;
  let regions = 0;
  let looks = 0;
  const take = (x: number, y: number): void => {
    const at = y * WORLD_WIDTH + x;
    if (x < 0 || y < 0 || x >= WORLD_WIDTH || y >= WORLD_HEIGHT || labels[at] !== 0 || blocked(x, y)) return;
    labels[at] = regions;
    open[count++] = at;
  };
  for (let y = 0; y < WORLD_HEIGHT; y++) {
    for (let x = 0; x < WORLD_WIDTH; x++) {
      if (++looks % PIXELS_PER_STEP === 0) yield;
      if (labels[y * WORLD_WIDTH + x] !== 0 || blocked(x, y)) continue;
      regions++;
      take(x, y);
      while (count > 0) {
        if (++looks % PIXELS_PER_STEP === 0) yield;
        const next = open[--count]!;
        const nx = next % WORLD_WIDTH;
        const ny = (next - nx) / WORLD_WIDTH;
        take(nx + 1, ny);
        take(nx - 1, ny);
        take(nx, ny + 1);
        take(nx, ny - 1);
      }
    }
  }
  return labels;
}
