/** Bounties on bands: which camp a town wants destroyed. The same for all players. */

import { lwRng, rollInt } from '../../core/maths/seed';
import { type RandomSource, seededRandom } from '../../core/random';
import { directionOf, type MapPixel } from '../../core/units';
import { t } from '../../text/textManager';
import type { Band } from './hideouts';

export interface Town {
  readonly name: string;
  readonly px: number;
  readonly py: number;
}

export interface SiteNearTown {
  readonly id: string;
  readonly seed: number;
  readonly px: number;
  readonly py: number;
  /** Name of the town, and the way from there in words. */
  readonly near: string;
  readonly words: string;
}

const PREFIX = 'near:';
const MIX = 0x18944e;
const TRIES = 32;

/** Distance and direction in words. */
export function wayTo(east: number, north: number): { readonly far: string; readonly dir: string } {
  const away = Math.hypot(east, north);
  return {
    far: t(`lw.rumor.far.${away < 2 ? 'near' : away < 5 ? 'mid' : 'far'}`),
    dir: t(`lw.rumor.dir.${away === 0 ? 'here' : directionOf(east, north)}`),
  };
}

/** The way to a site, from a town that is named. */
export const wayFrom = (town: Town, site: MapPixel): string =>
  t('band.way', { ...wayTo(site.x - town.px, town.py - site.y), town: town.name });

/** Chooses a site near one of the towns by a seed; `find` searches near one town. Null if there is none. */
export function siteNearTown(
  seed: number,
  towns: readonly (Town | null)[],
  find: (town: Town, random: RandomSource) => MapPixel | null,
): SiteNearTown | null {
  const known = towns.filter((town) => town !== null);
  const random = seededRandom((seed >>> 0) ^ MIX);
  for (let tries = 0; tries < TRIES && known.length > 0; tries++) {
    const town = known[Math.floor(random() * known.length) % known.length]!;
    const site = find(town, random);
    if (!site) continue;
    const words = wayFrom(town, site);
    return { id: `${PREFIX}${seed}`, seed, px: site.x, py: site.y, near: town.name, words };
  }
  return null;
}

const PRICE = { least: 12, most: 30, each: 10 } as const;
const [FOR_ORCS, FOR_GIANTS] = [1.5, 2.5];

/** Gold for destroying a camp. */
export function priceOn({ key, orcs, giants }: Band): number {
  const tens = rollInt(lwRng('price', key), PRICE.least, PRICE.most);
  return Math.round(tens * (giants ? FOR_GIANTS : orcs ? FOR_ORCS : 1)) * PRICE.each;
}
