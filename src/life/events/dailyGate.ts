/** The daily breach: its place, its times, and the lord that comes out of it. */

import { MINUTES_PER_DAY } from '../../core/clock';
import { FOE } from '../../core/codes/foes';
import { lwRng, lwRoll } from '../../core/maths/seed';
import type { MapPixel } from '../../core/units';
import { t } from '../../text/textManager';

export interface DailyGateSite {
  readonly key: string;
  readonly day: number;
  readonly px: number;
  readonly py: number;
  /** Map id of the nearest town. */
  readonly town: number;
}

/** Day of a breach, read from its key. */
export const dayOfBreach = (key: string): number => Number.parseInt(key, 10);

/** What `breachSite` needs to know of the land. */
export interface BreachLand {
  /** Open ground without a place, site or road. */
  isFree(px: number, py: number): boolean;
  /** Map id of the town near this map pixel; null if there is none. */
  townNear(px: number, py: number): number | null;
}

/**
 * Side in map pixels of the parts of the land that have their own breach each day, so that the player can always walk to
 * one before it is sealed.
 */
const PART_PIXELS = 8;
/** How many parts away the next breach may be, if a part has no suitable ground. */
const MAX_PARTS_AWAY = 2;
/** Visits the map pixels of a part in a scattered order, each once: their number is no multiple of this prime. */
const STRIDE = 101;

/** Changes whenever the player gets another breach: with the day, and with the part of the land. */
export const breachPart = ({ x, y }: MapPixel, day: number): string =>
  `${day}:${Math.floor(x / PART_PIXELS)},${Math.floor(y / PART_PIXELS)}`;

function siteInPart(west: number, north: number, day: number, land: BreachLand): DailyGateSite | null {
  const pixels = PART_PIXELS * PART_PIXELS;
  const first = Math.floor(lwRng('breach', west, north, day)() * pixels);
  for (let tries = 0; tries < pixels; tries++) {
    const at = (first + tries * STRIDE) % pixels;
    const px = west * PART_PIXELS + (at % PART_PIXELS);
    const py = north * PART_PIXELS + Math.floor(at / PART_PIXELS);
    const town = land.isFree(px, py) ? land.townNear(px, py) : null;
    if (town !== null) return Object.freeze({ key: `${day}:${px},${py}`, day, px, py, town });
  }
  return null;
}

/**
 * The breach of this part of the land on a day, the same for all players. A part without suitable ground has that of a
 * part near by, so that the breach stays where it is while the player walks there. Null if there is none near.
 */
export function breachSite({ x, y }: MapPixel, day: number, land: BreachLand): DailyGateSite | null {
  const west = Math.floor(x / PART_PIXELS);
  const north = Math.floor(y / PART_PIXELS);
  for (let away = 0; away <= MAX_PARTS_AWAY; away++)
    for (let dy = -away; dy <= away; dy++)
      for (let dx = -away; dx <= away; dx++) {
        const isNext = Math.max(Math.abs(dx), Math.abs(dy)) === away;
        const site = isNext ? siteInPart(west + dx, north + dy, day, land) : null;
        if (site) return site;
      }
  return null;
}

/** Whether the breach of this part of the land is on this map pixel. */
export function hasBreach(x: number, y: number, day: number, land: BreachLand): boolean {
  // Cheap checks first: the search runs through many map pixels.
  if (!land.isFree(x, y) || land.townNear(x, y) === null) return false;
  const site = breachSite({ x, y }, day, land);
  return site?.px === x && site.py === y;
}

/** People speak of the breach on one day in this many. A player who has heard of one sees the others on the map. */
const NEWS_INTERVAL_DAYS = 10;

export const isBreachNews = (day: number): boolean => lwRoll('breach news', day) * NEWS_INTERVAL_DAYS < 1;

// --- Times of day

const OPENS = 9 * 60;
const SEALS = 18 * 60;
const COLLAPSES = 21 * 60;

export type BreachPhase = 'coming' | 'open' | 'sealed' | 'gone';

export function breachPhase(minutes: number): BreachPhase {
  const ofDay = minutes % MINUTES_PER_DAY;
  if (ofDay < OPENS) return 'coming';
  return ofDay < SEALS ? 'open' : ofDay < COLLAPSES ? 'sealed' : 'gone';
}

export interface Countdown {
  readonly to: 'open' | 'seal' | 'collapse';
  /** Real milliseconds. */
  readonly ms: number;
}

/** `pace` is the number of game minutes per real minute. */
export function breachCountdown(minutes: number, pace: number): Countdown | null {
  const ofDay = minutes % MINUTES_PER_DAY;
  const until = (to: Countdown['to'], at: number) => ({ to, ms: ((at - ofDay) * 60_000) / pace });
  if (ofDay < OPENS) return until('open', OPENS);
  if (ofDay < SEALS) return until('seal', SEALS);
  return ofDay < COLLAPSES ? until('collapse', COLLAPSES) : null;
}

/** As `1:05:09` or `5:09`. */
export function formatCountdown(ms: number): string {
  const seconds = Math.max(0, Math.ceil(ms / 1000));
  const [hours, minutes] = [Math.floor(seconds / 3600), Math.floor(seconds / 60) % 60];
  const two = (part: number) => String(part).padStart(2, '0');
  return `${hours > 0 ? `${hours}:${two(minutes)}` : minutes}:${two(seconds % 60)}`;
}

// --- The lord

export const LORDS = 8;

/** Number of the day's lord in the texts `breach.lord.…`. */
const breachLordOfDay = (day: number): number => Math.floor(lwRoll('lord', day) * LORDS);

export interface BreachLord {
  readonly name: string;
  /** With the title: "Ummer, Eater of Bells". */
  readonly titled: string;
}

export function breachLord(day: number): BreachLord {
  const lord = breachLordOfDay(day);
  return { name: t(`breach.lord.${lord}.name`), titled: t(`breach.lord.${lord}`) };
}

/** Lines on the map about a breach. For a fallen lord they say only that. */
export function breachCard(
  { place, fell }: { readonly place: string; readonly fell: boolean },
  countdown: Countdown | null,
  { name, titled }: BreachLord,
  risen: string,
): readonly string[] {
  const status = countdown && t(`breach.${countdown.to}`, { left: formatCountdown(countdown.ms) });
  return [
    t('breach.near', { place }),
    ...(status === null ? [] : [status]),
    ...(fell ? [t('breach.fallen', { lord: name })] : [titled, risen]),
  ];
}

/** Foes used as the lord's body, weakest first, with the player level from which each is used. */
const BODIES = [
  [1, FOE.FleshAtronach],
  [11, FOE.FireAtronach],
  [13, FOE.FrostDaedra],
  [14, FOE.Daedroth],
  [17, FOE.DaedraSeducer],
  [20, FOE.DaedraLord],
] as const;

/** The lord's body for a player of this level. */
export function breachBody(level: number): number {
  let body: number = BODIES[0][1];
  for (const [from, foe] of BODIES) if (level >= from) body = foe;
  return body;
}

/** Element of a body, if it has one: 0 fire, 1 cold, 3 lightning. */
const ASPECTS: Readonly<Record<number, number>> = {
  [FOE.FireAtronach]: 0,
  [FOE.FrostDaedra]: 1,
  [FOE.DaedraLord]: 3,
};

/** The element whose effects and sounds the lord's blows have; null for ordinary claws. */
export const breachAspect = (body: number): number | null => ASPECTS[body] ?? null;

// --- The portal after its fall

/** Real milliseconds from the lord's fall until the portal appears. After PORTAL_SOUND_UNTIL_MS it appears without a sound. */
export const PORTAL_DELAY_MS = 2600;
const PORTAL_SOUND_UNTIL_MS = PORTAL_DELAY_MS + 1500 + 1000;

export const hasPortal = (sinceFall: number): boolean => sinceFall >= PORTAL_DELAY_MS;
export const playsPortalSound = (sinceFall: number): boolean =>
  hasPortal(sinceFall) && sinceFall < PORTAL_SOUND_UNTIL_MS;
