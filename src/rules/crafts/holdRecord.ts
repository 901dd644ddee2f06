/** Interrupted work: its duration, its label, and what was gained already. */

import { clampedNumber, isNumber, isRecord, recordsOf, type UnknownRecord } from '../../core/loose';

export interface HoldRecord {
  readonly seconds: number;
  readonly label: string | null;
  readonly held: readonly UnknownRecord[];
}

/** Maximum seconds of any work. */
const MAX_SECONDS = 120;
const MAX_LABEL_LENGTH = 60;
const MAX_ITEMS = 16;

/** Null if the record is empty. */
export function readHoldRecord(value: unknown): HoldRecord | null {
  if (!isRecord(value)) return null;
  const { seconds, label, held } = value;
  const things = recordsOf(held).slice(0, MAX_ITEMS);
  const worked = isNumber(seconds) ? clampedNumber(seconds, 0, MAX_SECONDS) : 0;
  if (worked === 0 && things.length === 0) return null;
  return {
    seconds: worked,
    label: typeof label === 'string' ? label.slice(0, MAX_LABEL_LENGTH) : null,
    held: things,
  };
}
