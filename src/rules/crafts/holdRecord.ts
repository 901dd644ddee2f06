/** Work that was broken off: how long the hands were at it, at what, and what they hold of it already. */

import { clampedNumber, isNumber, isRecord, recordsOf, type UnknownRecord } from '../../core/loose';

export interface HoldRecord {
  readonly seconds: number;
  readonly label: string | null;
  readonly held: readonly UnknownRecord[];
}

/** No work in the land takes longer. */
const LONGEST = 120;
const LONGEST_LABEL = 60;
const MOST_HELD = 16;

/** Null for a record of nothing. */
export function readHoldRecord(value: unknown): HoldRecord | null {
  if (!isRecord(value)) return null;
  const { seconds, label, held } = value;
  const things = recordsOf(held).slice(0, MOST_HELD);
  const worked = isNumber(seconds) ? clampedNumber(seconds, 0, LONGEST) : 0;
  if (worked === 0 && things.length === 0) return null;
  return {
    seconds: worked,
    label: typeof label === 'string' ? label.slice(0, LONGEST_LABEL) : null,
    held: things,
  };
}
