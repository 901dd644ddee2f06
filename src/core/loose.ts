/**
 * Reads data of unknown shape: saves of other builds, files of the player, messages of strangers. Each function returns
 * a valid value or a default, and never throws.
 */

/** An object whose fields may be missing or of any type. */
export type UnknownRecord<Fields = Record<string, unknown>> = { readonly [field in keyof Fields]?: unknown };

export const isRecord = <Fields = Record<string, unknown>>(raw: unknown): raw is UnknownRecord<Fields> =>
  typeof raw === 'object' && raw !== null && !Array.isArray(raw);

export const recordOf = (raw: unknown): UnknownRecord => (isRecord(raw) ? raw : {});

/** The objects in a list; other entries are skipped. */
export const recordsOf = (raw: unknown): readonly UnknownRecord[] =>
  Array.isArray(raw) ? (raw as readonly unknown[]).filter(isRecord) : [];

/** Whether arrays and objects are nested at most `levels` deep. */
function isShallow(value: unknown, levels: number): boolean {
  if (typeof value !== 'object' || value === null) return true;
  const inner: readonly unknown[] = Array.isArray(value) ? value : Object.values(value);
  return levels > 0 && inner.every((one) => isShallow(one, levels - 1));
}

/**
 * Parses an object from an untrusted sender. Returns null for any other text, and if it is nested deeper than `levels`:
 * JSON.stringify and other recursive code overflow the stack at some thousand levels.
 */
export function parseRecord(text: string, levels: number): UnknownRecord | null {
  try {
    const value: unknown = JSON.parse(text);
    return isRecord(value) && isShallow(value, levels) ? value : null;
  } catch {
    return null;
  }
}

export const isNumber = (raw: unknown): raw is number => typeof raw === 'number' && Number.isFinite(raw);

export const numberOf = (raw: unknown, otherwise = 0): number => (isNumber(raw) ? raw : otherwise);

/** Clamps a number; `otherwise` if `raw` is not one. */
export const clampedNumber = (raw: unknown, least: number, most: number, otherwise = least): number =>
  isNumber(raw) ? Math.min(most, Math.max(least, raw)) : otherwise;

export const textOf = (raw: unknown): string => (typeof raw === 'string' ? raw : '');

/** An integer from 0 to `most`, or null. */
export const intUpTo = (raw: unknown, most: number): number | null =>
  Number.isSafeInteger(raw) && (raw as number) >= 0 && (raw as number) <= most ? (raw as number) : null;

/** Control and invisible characters, also those that change the direction of the text after them. */
const UNSEEN = /[\p{Cc}\p{Cf}\p{Zl}\p{Zp}]+/gu;

/** An untrusted text as one line without hidden characters, cut to `longest`. Empty if `raw` is not a string. */
export const plainText = (raw: unknown, longest: number): string =>
  typeof raw === 'string'
    ? raw
        .replace(UNSEEN, ' ')
        .slice(0, longest)
        // Never cut a surrogate pair in half.
        .replace(/[\ud800-\udbff]$/, '')
    : '';
