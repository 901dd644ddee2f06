/** Strict integers from untrusted text: throws an error with a name instead of rounding or cutting off. */

export class FormatError extends Error {}
export class OverflowError extends Error {}

const [MIN_INT32, MAX_INT32] = [-2147483648, 2147483647];

/** A signed 32-bit integer; 0 for null and undefined. */
export function parseInt32(value: unknown): number {
  if (value === null || value === undefined) return 0;
  const text = String(value);
  if (!/^\s*[+-]?\d+\s*$/.test(text))
    throw new FormatError(`FormatException: Input string was not in a correct format. ("${text}")`);
  const parsed = Number(text);
  if (parsed < MIN_INT32 || parsed > MAX_INT32)
    throw new OverflowError(
      `OverflowException: Value was either too large or too small for an Int32. ("${text}")`,
    );
  // No -0.
  return parsed + 0;
}
