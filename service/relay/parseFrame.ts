import { isRecord, type Loose } from '../../src/core/loose';

/** Levels of nesting in a frame. JSON.parse takes any depth, but JSON.stringify overflows the stack at about 4,000. */
const MAX_DEPTH = 20;
/** A null character or half of a surrogate pair: the database refuses text with either. */
const UNSTORABLE = /[\0\p{Cs}]/u;

function canBeWritten(value: unknown, depth: number): boolean {
  if (typeof value === 'string') return !UNSTORABLE.test(value);
  if (typeof value !== 'object' || value === null) return true;
  return depth > 0 && Object.values(value).every((part) => canBeWritten(part, depth - 1));
}

/** Null for what is no JSON object, or could not be written again: for other players, or into the database. */
export function parseFrame(text: string): Loose | null {
  try {
    const frame: unknown = JSON.parse(text);
    return isRecord(frame) && canBeWritten(frame, MAX_DEPTH) ? frame : null;
  } catch {
    return null;
  }
}
