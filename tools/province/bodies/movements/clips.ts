/** Animation clips from a few key poses. Each joint moves smoothly between them. */

import type { Clip } from '../../../../src/assets/tarnwick/body';
import { type Gait, going } from './gait';
import { framesOf, JOINTS, STANDING, type Stance, turnsOf } from './stance';

export type Part = Partial<Stance>;
/** Poses by time in seconds. A joint that is missing keeps its angles from the first pose. */
type Keys = readonly (readonly [seconds: number, stance: Part])[];

/** Stored frames per second. The player interpolates linearly between them. */
const MOMENTS = 20;

function clip(
  name: string,
  seconds: number,
  at: (seconds: number) => Stance,
  { repeats = false, pace = 0 }: { readonly repeats?: boolean; readonly pace?: number } = {},
): Clip {
  const moments = Math.max(2, Math.round(seconds * MOMENTS) + 1);
  const frames = Array.from({ length: moments }, (_, moment) =>
    framesOf(at((moment / (moments - 1)) * seconds)),
  );
  return {
    name,
    seconds,
    repeats,
    pace,
    moments,
    turns: Float32Array.from(frames.flatMap(turnsOf)),
    places: Float32Array.from(frames.flatMap(({ hips }) => [...hips.origin])),
  };
}

export const gait = (name: string, how: Gait): Clip =>
  clip(name, how.seconds, (seconds) => going(how, (seconds / how.seconds) % 1), {
    repeats: true,
    pace: how.pace,
  });

/** A smooth curve through all poses, with zero speed where the movement reverses. */
export function keyed(name: string, keys: Keys, repeats = false): Clip {
  const [, first] = keys[0]!;
  const whole = keys.map(([at, stance]) => [at, { ...STANDING, ...first, ...stance }] as const);
  const seconds = keys.at(-1)![0];
  return clip(name, seconds, (at) => through(whole, at, repeats), { repeats });
}

function through(keys: readonly (readonly [number, Stance])[], at: number, repeats: boolean): Stance {
  const last = keys.length - 1;
  let from = 0;
  while (from < last - 1 && keys[from + 1]![0] <= at) from++;
  const [start, before] = keys[from]!;
  const [end, after] = keys[from + 1]!;
  const share = (at - start) / (end - start);
  const slope = (key: number, joint: keyof Stance, axis: number): number => {
    // In a loop the last pose equals the first, so the curve continues with the last but one.
    const [earlier, later] = [key - 1, key + 1];
    if ((earlier < 0 || later > last) && !repeats) return 0;
    const value = (one: number) => keys[one]![1][joint][axis]!;
    const into =
      earlier < 0
        ? (value(last) - value(last - 1)) / (keys[last]![0] - keys[last - 1]![0])
        : (value(key) - value(earlier)) / (keys[key]![0] - keys[earlier]![0]);
    const out =
      later > last
        ? (value(1) - value(0)) / (keys[1]![0] - keys[0]![0])
        : (value(later) - value(key)) / (keys[later]![0] - keys[key]![0]);
    return into * out <= 0 ? 0 : (2 * into * out) / (into + out);
  };
  const mixed = (joint: keyof Stance) =>
    before[joint].map((value, axis) => {
      const long = end - start;
      const [t, t2, t3] = [share, share * share, share ** 3];
      return (
        value * (2 * t3 - 3 * t2 + 1) +
        slope(from, joint, axis) * long * (t3 - 2 * t2 + t) +
        after[joint][axis]! * (3 * t2 - 2 * t3) +
        slope(from + 1, joint, axis) * long * (t3 - t2)
      );
    });
  return Object.fromEntries(JOINTS.map((joint) => [joint, mixed(joint)])) as unknown as Stance;
}
