/**
 * The Firmament: stars that a character lights with renown. The first one is the birthsign; the others follow from
 * it. Each lit star raises an attribute.
 */

import starsSource from '../../../data/tables/stars.csv?raw';
import { oneOf, optional, readTable, text, whole } from '../../core/table';
import { ATTRIBUTES, type Attribute, type Entity } from '../entity';
import { addEffect, endEffects } from '../magic/activeEffects';

export const STARS = readTable('stars', starsSource, {
  key: text,
  sign: text,
  after: optional(text),
  x: whole,
  y: whole,
  attribute: oneOf(ATTRIBUTES),
  points: whole,
});
export type Star = (typeof STARS)[number];

const places = new Map(STARS.map(({ key }, place) => [key, place]));
export const starOf = (key: string): Star | undefined => STARS[places.get(key) ?? -1];

/** Stars that a character with this renown may light: one for each level above the first. */
export const starsAt = (renown: number): number => Math.min(STARS.length, Math.max(0, renown - 1));

export type StarRefusal = 'firmKey' | 'firmPoints' | 'firmPath' | 'firmStart';

/** The reason why a star cannot be lit next; null if it can. */
export function starRefusal(lit: readonly string[], key: string, renown: number): StarRefusal | null {
  const star = starOf(key);
  if (!star || lit.includes(key)) return 'firmKey';
  if (lit.length >= starsAt(renown)) return 'firmPoints';
  if (lit.length === 0) return star.after === null ? null : 'firmStart';
  return star.after !== null && lit.includes(star.after) ? null : 'firmPath';
}

export const FIRMAMENT = 'firmament';

/** Replaces the effects of the stars by those of `lit`. */
export function applyStars(entity: Entity, lit: readonly string[], name: string): void {
  endEffects(entity, ({ source }) => source === FIRMAMENT);
  const given = new Map<Attribute, number>();
  for (const { attribute, points } of lit.flatMap((key) => starOf(key) ?? []))
    given.set(attribute, (given.get(attribute) ?? 0) + points);
  for (const [stat, magnitude] of given)
    addEffect(entity, { kind: 'fortify', source: FIRMAMENT, name, stat, magnitude, minutesLeft: null });
}

// --- Codes with which players share their stars

const VERSION = 1;
const BITS = 6;
const SIGNS = 'ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz0123456789-_';
const CODE = /^FIRM-1-((?:[\w-]|\.[\w-])+)$/;

export interface StarSelection {
  readonly start: string | null;
  readonly keys: readonly string[];
}

/** Six stars for each character of the code; runs of unlit ones are shortened. Null without a birthsign. */
export function firmamentBuildCode({ start, keys }: StarSelection): string | null {
  if (start === null || starOf(start)?.after !== null) return null;
  const groups = new Array<number>(Math.ceil(STARS.length / BITS)).fill(0);
  for (const key of [start, ...keys]) {
    const place = places.get(key);
    if (place !== undefined) groups[Math.floor(place / BITS)]! |= 1 << (place % BITS);
  }
  const written = groups.map((group) => SIGNS[group]).join('');
  const short = written.replace(/A+$/, '').replace(/A{3,63}/g, (run) => `.${SIGNS[run.length]}`);
  return `FIRM-${VERSION}-${short}`;
}

/** The stars of a code; null if it is not valid. */
export function starsOfCode(code: string): readonly string[] | null {
  const short = CODE.exec(code.trim())?.[1];
  if (!short) return null;
  const written = short.replace(/\.(.)/g, (_, length: string) => 'A'.repeat(SIGNS.indexOf(length)));
  return STARS.filter((_, place) => {
    const group = SIGNS.indexOf(written[Math.floor(place / BITS)] ?? 'A');
    return (group >> (place % BITS)) & 1;
  }).map(({ key }) => key);
}
