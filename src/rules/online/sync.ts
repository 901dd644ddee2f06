/** What a newcomer is told of a room: things whose store is spent, and doors and levers that are not as they were built. */

import { isRecord, wholeUpTo } from '../../core/loose';

/** What was moved, and how far: 0 is as it was built. */
export interface MovedRow {
  readonly id: string;
  readonly state: number;
}

export type SyncMessage =
  | { readonly k: 'sp'; readonly ids: readonly string[] }
  | { readonly k: 'dg'; readonly rows: readonly MovedRow[] };

const STRICT = 8;
const [MOST_IDS, MOST_ROWS] = [64, 512];

const isId = (value: unknown): value is string =>
  typeof value === 'string' && /^[\w.:/-]{1,100}$/.test(value);

function readRow(value: unknown): MovedRow | null {
  if (!isRecord(value) || !isId(value['id'])) return null;
  const state = wholeUpTo(value['state'], 255);
  return state === null ? null : { id: value['id'], state };
}

/** Refuses the whole message when anything in it is wrong. */
export function validateSyncMessage(value: unknown): SyncMessage | null {
  if (!isRecord(value)) return null;
  const { k, ids, rows } = value;
  const list = k === 'sp' ? ids : k === 'dg' ? rows : null;
  if (!Array.isArray(list) || list.length < 1 || list.length > STRICT) return null;
  const message = salvageSyncMessage(value);
  if (message?.k === 'dg') return message.rows.length === list.length ? message : null;
  return message && list.every(isId) ? message : null;
}

/** Keeps what is good of a message, up to a larger number of entries. */
export function salvageSyncMessage(value: unknown): SyncMessage | null {
  if (!isRecord(value)) return null;
  const { k, ids, rows } = value;
  if (k === 'sp' && Array.isArray(ids)) {
    const good = [...new Set(ids.slice(0, MOST_IDS).filter(isId))];
    return good.length > 0 ? { k, ids: good } : null;
  }
  if (k === 'dg' && Array.isArray(rows)) {
    const good = rows.slice(0, MOST_ROWS).flatMap((row) => readRow(row) ?? []);
    return good.length > 0 ? { k, rows: good } : null;
  }
  return null;
}
