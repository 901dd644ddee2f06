/** The boats that one can own, as the table has them. */

import boatsSource from '../../../data/tables/boats.csv?raw';
import { list, number, oneOf, optional, type Row, readTable, text, whole } from '../../core/table';
import type { Vec3 } from '../../core/units';

const point = (cell: string): Vec3 => {
  const [x, y, z, ...more] = list(number)(cell);
  if (x === undefined || y === undefined || z === undefined || more.length > 0)
    throw new Error(`"${cell}" is no point`);
  return [x, y, z];
};

const COLUMNS = {
  name: text,
  seller: optional(oneOf(['harbour', 'bank', 'admiralty'])),
  price: optional(whole),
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
};
export type Hull = Row<typeof COLUMNS>;

/** A hull's number is its place here. */
export const HULLS = readTable('boats', boatsSource, COLUMNS);

/** A ship, and no boat: she lies in the roads, and books say whose she is. */
export const hasDeed = ({ seller }: Hull): boolean => seller !== 'harbour';
