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

const codeOf = (character: string): number => character.charCodeAt(0);
const [QUOTE, BACKSLASH] = [codeOf('"'), codeOf('\\')];
const [LIST, LIST_END, RECORD, RECORD_END] = [codeOf('['), codeOf(']'), codeOf('{'), codeOf('}')];

/** Whether arrays and objects in a JSON text are nested at most `levels` deep. Parsing a deep text would take long. */
function isShallow(text: string, levels: number): boolean {
  let depth = 0;
  let isQuoted = false;
  for (let at = 0; at < text.length; at++) {
    const code = text.charCodeAt(at);
    if (code === QUOTE) isQuoted = !isQuoted;
    else if (isQuoted && code === BACKSLASH) at++;
    else if (isQuoted) continue;
    else if (code === LIST || code === RECORD) {
      if (++depth > levels) return false;
    } else if (code === LIST_END || code === RECORD_END) depth--;
  }
  return true;
}

/**
 * Parses an object from an untrusted sender. Returns null for any other text, and if it is nested deeper than `levels`:
 * JSON.stringify and other recursive code overflow the stack at some thousand levels.
 */
export function parseRecord(text: string, levels: number): UnknownRecord | null {
  try {
    const value: unknown = isShallow(text, levels) ? JSON.parse(text) : null;
    return isRecord(value) ? value : null;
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
