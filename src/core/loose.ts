/**
 * Looks into data that may be anything: a save of another build, a file of the player's, a stranger's frame. Each
 * answers something sound, so that whoever reads goes on with what is whole and leaves the rest out.
 */

/** A record of which at most the names of its fields are known. */
export type Loose<Fields = Record<string, unknown>> = { readonly [field in keyof Fields]?: unknown };

export const isRecord = <Fields = Record<string, unknown>>(raw: unknown): raw is Loose<Fields> =>
  typeof raw === 'object' && raw !== null && !Array.isArray(raw);

export const recordOf = (raw: unknown): Loose => (isRecord(raw) ? raw : {});

/** The records of a list; whatever else stands in it is left out. */
export const recordsOf = (raw: unknown): readonly Loose[] =>
  Array.isArray(raw) ? (raw as readonly unknown[]).filter(isRecord) : [];

/** Whether lists and records in it lie within each other at most so deep. */
function isShallow(value: unknown, levels: number): boolean {
  if (typeof value !== 'object' || value === null) return true;
  const inner: readonly unknown[] = Array.isArray(value) ? value : Object.values(value);
  return levels > 0 && inner.every((one) => isShallow(one, levels - 1));
}

/**
 * Parses a record from a stranger. Null for any other text, and for one that is nested deeper than `levels`: whoever
 * walks through it, JSON.stringify for one, would run out of stack at some thousand.
 */
export function parseRecord(text: string, levels: number): Loose | null {
  try {
    const value: unknown = JSON.parse(text);
    return isRecord(value) && isShallow(value, levels) ? value : null;
  } catch {
    return null;
  }
}

export const isNumber = (raw: unknown): raw is number => typeof raw === 'number' && Number.isFinite(raw);

export const numberOf = (raw: unknown, otherwise = 0): number => (isNumber(raw) ? raw : otherwise);

/** A number held between two bounds; `otherwise` for what is none. */
export const boundedOf = (raw: unknown, least: number, most: number, otherwise = least): number =>
  isNumber(raw) ? Math.min(most, Math.max(least, raw)) : otherwise;

export const textOf = (raw: unknown): string => (typeof raw === 'string' ? raw : '');

/** A whole number from 0 to `most`, or null. */
export const wholeUpTo = (raw: unknown, most: number): number | null =>
  Number.isSafeInteger(raw) && (raw as number) >= 0 && (raw as number) <= most ? (raw as number) : null;

/** Signs that draw nothing, or turn the writing of whatever follows them. */
const UNSEEN = /[\p{Cc}\p{Cf}\p{Zl}\p{Zp}]+/gu;

/** A stranger's text in one line, without hidden signs, cut to a length; empty for what is no text. */
export const plainText = (raw: unknown, longest: number): string =>
  typeof raw === 'string'
    ? raw
        .replace(UNSEEN, ' ')
        .slice(0, longest)
        // Cut between letters, never within one.
        .replace(/[\ud800-\udbff]$/, '')
    : '';
