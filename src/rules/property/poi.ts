/**
 * Places that players build outdoors (points of interest): furniture, notes, pairs of portals and lights.
 * They belong to the computer's user, not to a character, so they are not part of a save.
 */

import {
  clampedNumber,
  isNumber,
  numberOf,
  recordOf,
  recordsOf,
  textOf,
  type UnknownRecord,
} from '../../core/loose';
import { isBeyondMap, isOnMap, type MapPixel, type Vec3 } from '../../core/units';

/** Metres east of the place's centre, above the ground there, and north. */
export type PoiPoint = Vec3;

interface PartPlace {
  readonly key: string;
  at: PoiPoint;
  /** Degrees, clockwise from north. */
  turn: number;
  /** Scale; 1 is the original size. */
  size: number;
}
export type PoiPart = PartPlace &
  (
    | { readonly kind: 'piece'; readonly piece: string }
    | { readonly kind: 'note'; text: string }
    /** Null until its other end is placed. */
    | { readonly kind: 'portal'; exit: PoiPoint | null }
  );
export type PoiPortal = PoiPart & { readonly kind: 'portal' };

export const POI_HUES = ['lamp', 'moon', 'ember', 'leaf'] as const;
export interface PoiLight {
  at: PoiPoint;
  /** Light radius in metres. */
  reach: number;
  hue: (typeof POI_HUES)[number];
}

export interface Poi {
  readonly id: string;
  name: string;
  readonly pixel: MapPixel;
  /** Metres east and north of the map pixel's south-west corner. */
  readonly middle: readonly [east: number, north: number];
  parts: PoiPart[];
  lights: PoiLight[];
  /** Stored parts that this version cannot read. They stay with the place. */
  readonly unread?: readonly UnknownRecord[];
}

/** A place in the editor. */
export interface PoiEntry {
  readonly poi: Poi;
  readonly state: 'new' | 'kept';
  /** It is stored and will exist in later sessions. */
  saved: boolean;
}

/** What was changed. Changes of `words` alone are not visible from outside. */
export type PoiEdit = 'part' | 'light' | 'words' | 'whole';

export interface PoiSelection {
  readonly id: string;
  readonly part: string | null;
  /** Index in the list of lights. */
  readonly light: number | null;
}

export const POI_NAME_LENGTH = 40;
export const NOTE_LENGTH = 400;
export const POI_SIZE = { min: 0.25, max: 4 } as const;
export const POI_REACH = { min: 1, max: 30 } as const;
/** Metres around the centre in which parts can be placed. Portals may lead farther. */
export const POI_RADIUS = 80;
/** Limits that keep the frame time low. */
export const MAX_PARTS = 300;
export const MAX_LIGHTS = 24;

// --- Keys of parts

const MAX_KEY_LENGTH = 28;
const KEY_SHAPE = /^[a-z0-9](?:[a-z0-9_-]*[a-z0-9_])?$/;

const slugOf = (wished: string): string =>
  wished
    .toLowerCase()
    .normalize('NFKD')
    .replace(/[\u0300-\u036f]/g, '')
    .replace(/[^a-z0-9_-]+/g, '-')
    .replace(/^[^a-z0-9]+/, '')
    .replace(/-+$/, '')
    .slice(0, MAX_KEY_LENGTH) || 'part';

/** A key from the wished name that no other part of the place has. */
export function partKeyFrom(
  { parts }: { readonly parts: readonly Pick<PoiPart, 'key'>[] },
  wished = '',
): string {
  const taken = new Set(parts.map(({ key }) => key));
  const slug = slugOf(wished);
  if (!taken.has(slug) && KEY_SHAPE.test(slug)) return slug;
  let count = 2;
  while (taken.has(`${slug}-${count}`)) count++;
  return `${slug}-${count}`;
}

// --- Loading

const pointOf = (raw: unknown): PoiPoint | null => {
  const [x, y, z] = Array.isArray(raw) ? (raw as readonly unknown[]) : [];
  return isNumber(x) && isNumber(y) && isNumber(z) ? [x, y, z] : null;
};

function partOf(
  raw: Readonly<Record<string, unknown>>,
  beside: { readonly parts: readonly PoiPart[] },
): PoiPart | null {
  const at = pointOf(raw['at']);
  if (!at) return null;
  const place = {
    key: partKeyFrom(beside, textOf(raw['key'])),
    at,
    turn: numberOf(raw['turn']) % 360,
    size: clampedNumber(raw['size'], POI_SIZE.min, POI_SIZE.max, 1),
  };
  // Keeps a piece that is not in the catalogue now: it may return.
  if (raw['kind'] === 'piece') return { ...place, kind: 'piece', piece: textOf(raw['piece']) };
  if (raw['kind'] === 'note')
    return { ...place, kind: 'note', text: textOf(raw['text']).slice(0, NOTE_LENGTH) };
  if (raw['kind'] === 'portal') return { ...place, kind: 'portal', exit: pointOf(raw['exit']) };
  return null;
}

function lightOf(raw: Readonly<Record<string, unknown>>): PoiLight | null {
  const at = pointOf(raw['at']);
  const hue = POI_HUES.find((known) => known === raw['hue']) ?? 'lamp';
  return at && { at, hue, reach: clampedNumber(raw['reach'], POI_REACH.min, POI_REACH.max, 8) };
}

/** Reads a stored list. Places that cannot be read are added to `unread`, so that they can be stored again. */
export function readPois(raw: unknown, unread: UnknownRecord[]): Poi[] {
  const known = new Set<string>();
  return recordsOf(raw).flatMap((record) => {
    const { x, y } = recordOf(record['pixel']);
    const [east, north] = Array.isArray(record['middle']) ? (record['middle'] as readonly unknown[]) : [];
    const id = textOf(record['id']);
    const pixel = { x: numberOf(x, Number.NaN), y: numberOf(y, Number.NaN) };
    const isThere = isOnMap(pixel.x, pixel.y) || isBeyondMap(pixel.x, pixel.y);
    if (known.has(id)) return [];
    if (!id || !isThere || !isNumber(east) || !isNumber(north)) {
      unread.push(record);
      return [];
    }
    known.add(id);
    const poi: Poi = {
      id,
      name: textOf(record['name']).slice(0, POI_NAME_LENGTH),
      pixel,
      middle: [east, north],
      parts: [],
      lights: recordsOf(record['lights']).flatMap((light) => lightOf(light) ?? []),
    };
    const others: UnknownRecord[] = [];
    for (const part of [...recordsOf(record['parts']), ...recordsOf(record['unread'])]) {
      const read = partOf(part, poi);
      if (read) poi.parts.push(read);
      else others.push(part);
    }
    return others.length > 0 ? { ...poi, unread: others } : poi;
  });
}
