/** The great beasts of the deep: where one lives on a day, and what one sees and hears of each of its moves. */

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

/** A beast aims at points of the sea, or at none. */
export interface SeaCreature {
  readonly tg?: readonly (readonly [x: number, z: number])[];
  readonly x: number;
  readonly z: number;
}

/** What a move looks and sounds like, on the water where it is aimed. */
export function seaCreatureCue(
  move: SeaCreatureMove,
  { tg, x, z }: SeaCreature,
): SeaCreatureCue & { readonly at: readonly [x: number, z: number] } {
  return { ...CUES[move], at: tg?.[0] ?? [x, z] };
}

/** Map pixels to a side of the waters that one beast calls its own, and on how many days it is there. */
const WATERS = 20;
const HUNTS = 0.4;

/** Whether a beast hunts in these waters on that day: the same for everybody. */
export const seaCreatureHunts = ({ x, y }: MapPixel, day: number): boolean =>
  lwRng('seaCreature', Math.floor(x / WATERS), Math.floor(y / WATERS), day)() < HUNTS;
