/**
 * Random choices of the living world. Their seeds come from names and days, so that every machine, at any time, finds
 * the same caravan on the same road.
 */

import { type RandomSource, seededRandom } from '../random';

export { pick as pickOf, pickWeighted, rollBetween as rollInt } from '../random';

/** Separates these seeds from others made of the same numbers. */
export const LW_SALT = 0x1f5b_a37d;

/** Hash of a text (FNV-1a). */
export function textSeed(text: string): number {
  let seed = 0x811c9dc5;
  for (let at = 0; at < text.length; at++) seed = Math.imul(seed ^ text.charCodeAt(at), 0x01000193);
  return seed >>> 0;
}

/** Seed of a decision: `lwSeed('raid', town, day)`. */
export function lwSeed(...subject: readonly (string | number)[]): number {
  let seed = LW_SALT;
  for (const part of subject) {
    seed = Math.imul(seed ^ textSeed(String(part)), 0x9e3779b1);
    seed ^= seed >>> 15;
  }
  return seed >>> 0;
}

/** For several draws about one subject. */
export const lwRng = (...subject: readonly (string | number)[]): RandomSource =>
  seededRandom(lwSeed(...subject));

/** A single draw, from 0 up to 1. */
export const lwRoll = (...subject: readonly (string | number)[]): number => lwRng(...subject)();
