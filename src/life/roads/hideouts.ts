/** Bands in the wild: who has which camp, where they were seen, and what people say about them. */

import { MINUTES_PER_DAY } from '../../core/clock';
import { FOE } from '../../core/codes/foes';
import { CLIMATE, type Climate } from '../../core/codes/places';
import { lwRng, lwRoll, rollInt } from '../../core/maths/seed';

export interface Hideout {
  readonly px: number;
  readonly py: number;
  readonly region: number;
}

export interface Band {
  readonly key: string;
  /** Number of its name in the texts `band.name.…`; null if it is called after its leader. */
  readonly name: number | null;
  readonly orcs: boolean;
  readonly giants: boolean;
  readonly hideout: Hideout;
}

export const BAND_NAMES = 16;
/** Fraction of bands named after their leader. The other names are too few for the camps around a town. */
const CLANS = 2 / 3;
/** Days until another band takes over a camp. */
const TERM_DAYS = 60;
/** Climates in which camps may belong to orcs or giants. */
const ROUGH: readonly Climate[] = [CLIMATE.Mountains, CLIMATE.Highlands, CLIMATE.Badlands];
const ORCS = 0.4;
const GIANTS = 0.55;

/** Key of the band that holds a camp at a time. The camp is `x,y` of its map pixel, or the key of any of its bands. */
export function bandKeyAt(camp: string, minutes: number): string {
  const [place = ''] = camp.split(':');
  const moved = lwRoll('term', place) * TERM_DAYS;
  return `${place}:${Math.floor((minutes / MINUTES_PER_DAY + moved) / TERM_DAYS)}`;
}

/** The band of a camp at a time; null if the layout is not a camp. */
export function bandOf(layoutName: string, hideout: Hideout, climate: Climate, minutes: number): Band | null {
  if (!/^WOX_Bandit(Camp|Fort)_/.test(layoutName)) return null;
  const key = bandKeyAt(`${hideout.px},${hideout.py}`, minutes);
  const random = lwRng('band', key);
  const name = Math.floor(random() * BAND_NAMES);
  const kind = ROUGH.includes(climate) ? random() : 1;
  const isClan = random() < CLANS;
  return {
    key,
    name: isClan ? null : name,
    orcs: kind < ORCS,
    giants: kind >= ORCS && kind < GIANTS,
    hideout,
  };
}

/** Adds a band to a set of keys. Earlier bands of the same camp have moved on, and are removed. */
export function noteBand(bands: Set<string>, { key }: Pick<Band, 'key'>): void {
  const camp = key.slice(0, key.indexOf(':') + 1);
  for (const known of bands) if (known.startsWith(camp)) bands.delete(known);
  bands.add(key);
}

/** Foes of an orc or giant band; null for human bands. */
export function folkOf({ orcs, giants }: Band): readonly number[] | null {
  if (giants) return [FOE.Giant, FOE.Giant, FOE.Orc];
  return orcs ? [FOE.Orc, FOE.Orc, FOE.OrcSergeant] : null;
}

/** Chance per day that the court's riders are at a camp. */
const RIDERS_CHANCE = 0.15;

/** Whether the court's riders are near the camp on this day. Then the band robs nobody. */
export const ridersAt = ({ key }: Band, minutes: number): boolean =>
  lwRoll('riders', `${key}@${Math.floor(minutes / MINUTES_PER_DAY)}`) < RIDERS_CHANCE;

/**
 * Chance per day that members of a band enter a dungeon near their camp, and the hours between which they are inside.
 */
const DIVE_CHANCE = 0.25;
const DIVE_HOURS = [8, 17] as const;

/** Where the members are who enter a dungeon on this day; null if nobody does. */
export function diveOf({ key, orcs, giants }: Band, minutes: number): 'out' | 'inside' | 'home' | null {
  const day = Math.floor(minutes / MINUTES_PER_DAY);
  if (orcs || giants || lwRoll('dive', `${key}@${day}`) >= DIVE_CHANCE) return null;
  const hour = (minutes % MINUTES_PER_DAY) / 60;
  return hour < DIVE_HOURS[0] ? 'out' : hour < DIVE_HOURS[1] ? 'inside' : 'home';
}

/** Days for which captives are alive, and days between two groups of captives. */
const CAPTIVE_DAYS = 7;
const CAPTURE_INTERVAL_DAYS = 12;

export interface Captives {
  readonly count: number;
  /** Days since they were captured. */
  readonly days: number;
  readonly alive: boolean;
  /** Seed of their names. */
  readonly seed: string;
}

/** Captives in the cages of giants, alive or dead; null for other bands. */
export function captivesOf({ key, giants }: Band, minutes: number): Captives | null {
  if (!giants) return null;
  const day =
    Math.floor(minutes / MINUTES_PER_DAY) + Math.floor(lwRoll('taken', key) * CAPTURE_INTERVAL_DAYS);
  const days = day % CAPTURE_INTERVAL_DAYS;
  const seed = `${key}@${Math.floor(day / CAPTURE_INTERVAL_DAYS)}`;
  return { count: rollInt(lwRng('caged', seed), 1, 3), days, alive: days < CAPTIVE_DAYS, seed };
}

// --- Sightings

export interface Sighting {
  /** Game minute. */
  readonly t: number;
  /** Town to which the road leads where the band was; empty at its camp. */
  readonly to: string;
}
export type Sightings = ReadonlyMap<string, Sighting>;

const SIGHTING_LIFETIME_MINUTES = 30 * MINUTES_PER_DAY;
/**
 * News of orcs arrives after OWN_ORC_SIGHTING_DELAY minutes in their own region, and after three times ORC_SIGHTING_DELAY in others.
 */
const OWN_ORC_SIGHTING_DELAY = 720;
export const ORC_SIGHTING_DELAY = 1440;

export const bandSighting = ({ key }: Band, trip: string): string => `band:${key}@${trip}`;
export const orcSighting = (region: number | null, trip: string): string =>
  `orcs:${(region ?? -1) >>> 0}@${trip}`;

/** Records that the player sees a band, and deletes old sightings. */
export function noteSighting(sightings: Map<string, Sighting>, key: string, seen: Sighting): void {
  for (const [old, { t }] of sightings) if (seen.t - t > SIGHTING_LIFETIME_MINUTES) sightings.delete(old);
  sightings.set(key, seen);
}

export function lastBandSighting(band: Band, sightings: Sightings | null, now: number): Sighting | null {
  let last: Sighting | null = null;
  const own = band.orcs ? orcSighting(band.hideout.region, '') : bandSighting(band, '');
  for (const [key, seen] of sightings ?? []) {
    const { t } = seen;
    const isOwn = key.startsWith(own);
    if (!isOwn && !(band.orcs && key.startsWith('orcs:'))) continue;
    const known = t + (band.orcs ? (isOwn ? OWN_ORC_SIGHTING_DELAY : ORC_SIGHTING_DELAY * 3) : 0);
    if (known > now || now - t > SIGHTING_LIFETIME_MINUTES || (last && last.t >= t)) continue;
    last = seen;
  }
  return last;
}
