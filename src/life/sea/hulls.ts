/** The boats that one can own, as the table has them. */

import boatsSource from '../../../data/tables/boats.csv?raw';
import { list, number, optional, type Row, readTable, text, whole } from '../../core/table';
import type { Vec3 } from '../../core/units';

const point = (cell: string): Vec3 => {
  const [x, y, z, ...more] = list(number)(cell);
  if (x === undefined || y === undefined || z === undefined || more.length > 0)
    throw new Error(`"${cell}" is no point`);
  return [x, y, z];
};

const COLUMNS = {
  name: text,
  price: optional(whole),
  hire: optional(whole),
  capacity: number,
  crew: whole,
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
  model: whole,
  sail: optional(whole),
  furled: optional(whole),
  oar: optional(whole),
};
export type Hull = Row<typeof COLUMNS>;

/** A hull's number is its place here. */
export const HULLS = readTable('boats', boatsSource, COLUMNS);
