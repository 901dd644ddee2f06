/** Where the banners, the throne and the two camps of a siege stand. */

import { isNumber, isRecord, wholeUpTo } from '../../core/loose';

export type SiegePoint = readonly [x: number, z: number];

export interface SiegeLayout {
  readonly banners: readonly SiegePoint[];
  readonly throne: SiegePoint;
  readonly camps: { readonly attack: SiegePoint; readonly defend: SiegePoint };
}

const FARTHEST = 1e9;
const MOST_BANNERS = 9;
const USUAL_BANNERS = 3;
const ROYAL_BANNERS = 5;

/** A siege says with `banners` how many there are, when it has not the usual three. */
export function siegeBanners(siege: unknown): number {
  return (isRecord(siege) ? wholeUpTo(siege['banners'], MOST_BANNERS) : null) ?? USUAL_BANNERS;
}

const isPoint = (value: unknown): value is SiegePoint =>
  Array.isArray(value) &&
  value.length === 2 &&
  value.every((part) => isNumber(part) && Math.abs(part) <= FARTHEST);

export function parseSiegeLayout(
  points: unknown,
  siege: unknown,
  mode: 'siege' | 'royal' = 'siege',
): SiegeLayout | null {
  const count = mode === 'royal' ? ROYAL_BANNERS : siegeBanners(siege);
  if (!Array.isArray(points) || points.length !== count + 3 || !points.every(isPoint)) return null;
  const copies = points.map(([x, z]): SiegePoint => [x, z]);
  const [throne, attack, defend] = copies.slice(count) as [SiegePoint, SiegePoint, SiegePoint];
  return { banners: copies.slice(0, count), throne, camps: { attack, defend } };
}
