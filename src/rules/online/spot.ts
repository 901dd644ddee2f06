/** A place in the world that a player points out to others. */

import { isNumber, isRecord } from '../../core/loose';

export interface SpotRecord {
  /** What is pointed out. */
  readonly s: string;
  /** In world units. */
  readonly c: readonly [x: number, y: number, z: number];
  /** Its region or building. */
  readonly p: string;
}

/** 1024 map pixels of 32768 units. */
const WIDEST = 2 ** 25;
const HIGHEST = 100_000;
const isTag = (value: unknown): value is string => typeof value === 'string' && /^[\w.:-]{1,60}$/.test(value);

export function validateSpotRecord(value: unknown): SpotRecord | null {
  if (!isRecord(value)) return null;
  const { s, c, p } = value;
  if (!isTag(s) || !isTag(p) || !Array.isArray(c) || c.length !== 3 || !c.every(isNumber)) return null;
  const [x, y, z] = c as [number, number, number];
  const onMap = x >= 0 && x <= WIDEST && z >= 0 && z <= WIDEST && Math.abs(y) <= HIGHEST;
  return onMap ? { s, c: [x, y, z], p } : null;
}
