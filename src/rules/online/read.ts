/** The smallest checks on values from other players, the relay and the account service. */

export type Loose = Readonly<Record<string, unknown>>;

export const isObject = (value: unknown): value is Loose =>
  typeof value === 'object' && value !== null && !Array.isArray(value);

export const isNumber = (value: unknown): value is number =>
  typeof value === 'number' && Number.isFinite(value);

/** A whole number from 0 to `most`, or null. */
export const wholeUpTo = (value: unknown, most: number): number | null =>
  Number.isSafeInteger(value) && (value as number) >= 0 && (value as number) <= most
    ? (value as number)
    : null;

/** A text without control characters, cut to a length; empty for what is no text. */
export const plainText = (value: unknown, longest: number): string =>
  typeof value === 'string' ? value.replace(/[\p{Cc}\p{Zl}\p{Zp}]/gu, ' ').slice(0, longest) : '';
