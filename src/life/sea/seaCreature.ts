/** Sea monsters: where and when they appear, and the effects and sounds of their moves. */

import { lwRng } from '../../core/maths/seed';
import type { MapPixel } from '../../core/units';

export type SeaCreatureMove = 'breach' | 'lash' | 'spit' | 'roar' | 'coil';

export interface SeaCreatureCue {
  readonly effect: 'breach' | 'lash' | 'venom' | 'roar';
  readonly scale: number;
  readonly sound: 'breach' | 'lash' | 'splash' | null;
  readonly volume: number;
}

const CUES: Readonly<Record<SeaCreatureMove, SeaCreatureCue>> = {
  breach: { effect: 'breach', scale: 1.6, sound: 'breach', volume: 1 },
  lash: { effect: 'lash', scale: 1.3, sound: 'lash', volume: 1 },
  spit: { effect: 'venom', scale: 1, sound: 'splash', volume: 0.7 },
  roar: { effect: 'roar', scale: 1, sound: null, volume: 0 },
  coil: { effect: 'breach', scale: 1.1, sound: null, volume: 0 },
};

/** `tg` are the points at which it aims, if any. */
export interface SeaCreature {
  readonly tg?: readonly (readonly [x: number, z: number])[];
  readonly x: number;
  readonly z: number;
}

/** Effect and sound of a move, with its position. */
export function seaCreatureCue(
  move: SeaCreatureMove,
  { tg, x, z }: SeaCreature,
): SeaCreatureCue & { readonly at: readonly [x: number, z: number] } {
  return { ...CUES[move], at: tg?.[0] ?? [x, z] };
}

/** Side in map pixels of an area with at most one monster, and the chance that it is there on a day. */
const AREA_PIXELS = 20;
const HUNT_CHANCE = 0.4;

/** Whether there is a monster in this area on a day. The same for all players. */
export const seaCreatureHunts = ({ x, y }: MapPixel, day: number): boolean =>
  lwRng('seaCreature', Math.floor(x / AREA_PIXELS), Math.floor(y / AREA_PIXELS), day)() < HUNT_CHANCE;
