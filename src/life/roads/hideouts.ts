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
  /** Number of its name in the texts `band.name.…`. */
  readonly name: number;
  readonly orcs: boolean;
  readonly giants: boolean;
  readonly hideout: Hideout;
}

export const BAND_NAMES = 16;
/** Days until another band takes over a camp. */
const TERM = 60;
/** Climates in which camps may belong to orcs or giants. */
const ROUGH: readonly Climate[] = [CLIMATE.Mountains, CLIMATE.Highlands, CLIMATE.Badlands];
const ORCS = 0.4;
const GIANTS = 0.55;

/** The band of a camp at a time; null if the layout is not a camp. */
export function bandOf(layoutName: string, hideout: Hideout, climate: Climate, minutes: number): Band | null {
  if (!/^WOX_Bandit(Camp|Fort)_/.test(layoutName)) return null;
  const place = `${hideout.px},${hideout.py}`;
  const moved = lwRoll('term', place) * TERM;
  const key = `${place}:${Math.floor((minutes / MINUTES_PER_DAY + moved) / TERM)}`;
  const random = lwRng('band', key);
  const name = Math.floor(random() * BAND_NAMES);
  const kind = ROUGH.includes(climate) ? random() : 1;
  return { key, name, orcs: kind < ORCS, giants: kind >= ORCS && kind < GIANTS, hideout };
}

/** Foes of an orc or giant band; null for human bands. */
export function folkOf({ orcs, giants }: Band): readonly number[] | null {
  if (giants) return [FOE.Giant, FOE.Giant, FOE.Orc];
  return orcs ? [FOE.Orc, FOE.Orc, FOE.OrcSergeant] : null;
}

/** Chance per day that the court's riders are at a camp. */
const RIDERS = 0.15;

/** Whether the court's riders are near the camp on this day. Then the band robs nobody. */
export const ridersAt = ({ key }: Band, minutes: number): boolean =>
  lwRoll('riders', `${key}@${Math.floor(minutes / MINUTES_PER_DAY)}`) < RIDERS;

/**
 * Chance per day that members of a band enter a dungeon near their camp, and the hours between which they are inside.
 */
const DIVES = 0.25;
const DOWN_THERE = [8, 17] as const;

/** Where the members are who enter a dungeon on this day; null if nobody does. */
export function diveOf({ key, orcs, giants }: Band, minutes: number): 'out' | 'inside' | 'home' | null {
  const day = Math.floor(minutes / MINUTES_PER_DAY);
  if (orcs || giants || lwRoll('dive', `${key}@${day}`) >= DIVES) return null;
  const hour = (minutes % MINUTES_PER_DAY) / 60;
  return hour < DOWN_THERE[0] ? 'out' : hour < DOWN_THERE[1] ? 'inside' : 'home';
}

/** Days for which captives are alive, and days between two groups of captives. */
const KEPT = 7;
const TAKEN_EVERY = 12;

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
  const day = Math.floor(minutes / MINUTES_PER_DAY) + Math.floor(lwRoll('taken', key) * TAKEN_EVERY);
  const days = day % TAKEN_EVERY;
  const seed = `${key}@${Math.floor(day / TAKEN_EVERY)}`;
  return { count: rollInt(lwRng('caged', seed), 1, 3), days, alive: days < KEPT, seed };
}

// --- Sightings

export interface Sighting {
  /** Game minute. */
  readonly t: number;
  /** Who reported it; empty if the player saw it. */
  readonly who: string;
}
export type Sightings = ReadonlyMap<string, { readonly t: number; readonly who?: string }>;

const FORGOTTEN = 30 * MINUTES_PER_DAY;
/**
 * News of orcs arrives after OWN_ORCS minutes in their own region, and after three times ORC_SIGHTING_DELAY in others.
 */
const OWN_ORCS = 720;
export const ORC_SIGHTING_DELAY = 1440;

export const bandSighting = ({ key }: Band, trip: string): string => `band:${key}@${trip}`;
export const orcSighting = (region: number | null, trip: string): string =>
  `orcs:${(region ?? -1) >>> 0}@${trip}`;

/** Records that the player sees a band now, and deletes old sightings. */
export function noteSighting(sightings: Map<string, Sighting>, key: string, now: number): void {
  for (const [old, { t }] of sightings) if (now - t > FORGOTTEN) sightings.delete(old);
  sightings.set(key, { t: now, who: '' });
}

export function lastBandSighting(band: Band, sightings: Sightings | null, now: number): Sighting | null {
  let last: Sighting | null = null;
  const own = band.orcs ? orcSighting(band.hideout.region, '') : bandSighting(band, '');
  for (const [key, { t, who = '' }] of sightings ?? []) {
    const isOwn = key.startsWith(own);
    if (!isOwn && !(band.orcs && key.startsWith('orcs:'))) continue;
    const known = t + (band.orcs ? (isOwn ? OWN_ORCS : ORC_SIGHTING_DELAY * 3) : 0);
    if (known > now || now - t > FORGOTTEN || (last && last.t >= t)) continue;
    last = { t, who };
  }
  return last;
}
