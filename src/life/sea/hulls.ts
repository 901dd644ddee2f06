/** The kinds of boats, from the table. */

import boatsSource from '../../../data/tables/boats.csv?raw';
import { type Cell, list, number, oneOf, optional, type Row, readTable, text, whole } from '../../core/table';
import type { Vec3 } from '../../core/units';
import { HULL_FIGURES, HULL_NAMES, HULL_SECOND_FIGURES } from './comeSailAwayHulls';

const point = (cell: string): Vec3 => {
  const [x, y, z, ...more] = list(number)(cell);
  if (x === undefined || y === undefined || z === undefined || more.length > 0)
    throw new Error(`"${cell}" is no point`);
  return [x, y, z];
};

/** Names may contain spaces, so they are separated by " + ". */
const names: Cell<readonly string[]> = (cell) => (cell === '-' ? [] : cell.split(' + '));

const COLUMNS = {
  name: oneOf(HULL_NAMES),
  seller: optional(oneOf(['harbour', 'bank', 'admiralty'])),
  asks: optional(number),
  hire: optional(whole),
  capacity: number,
  crew: whole,
  needs: whole,
  strength: whole,
  guns: whole,
  sailing: number,
  rowing: number,
  turning: number,
  closest: number,
  length: number,
  beam: number,
  draught: number,
  helm: point,
  deck: point,
  seat: number,
  masts: list(number),
  rowlock: optional(point),
  yard: optional(number),
  tack: optional(point),
  peak: optional(point),
  steers: optional(point),
  hinge: optional(point),
  model: whole,
  sail: optional(whole),
  furled: optional(whole),
  headsail: optional(whole),
  spar: optional(whole),
  oar: optional(whole),
  rudder: optional(whole),
  door: optional(whole),
  rig: text,
  sailRigs: names,
  stayRig: optional(text),
  doorRig: optional(text),
};
export interface Hull extends Row<typeof COLUMNS> {
  /** Gold; null if it is not for sale. */
  readonly price: number | null;
  /** Kilograms when dismantled. */
  readonly weight: number;
}

/** By hull number. */
export const HULLS: readonly Hull[] = readTable('boats', boatsSource, COLUMNS).map((row, number) => {
  if (row.name !== HULL_NAMES[number]) throw new Error(`[tables] boats: ${row.name} is out of its place`);
  const price = row.asks && Math.round(HULL_FIGURES[number]! * row.asks);
  return Object.freeze({ ...row, price, weight: HULL_SECOND_FIGURES[number]! });
});

/** Whether it is a ship and not a small boat: it anchors off the port and has a deed of ownership. */
export const hasDeed = ({ seller }: Hull): boolean => seller !== 'harbour';
