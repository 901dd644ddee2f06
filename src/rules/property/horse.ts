/** What a horse is like: its own gifts, and the breath by which it gallops. */

import { seededRandom } from '../../core/random';
import type { Upkeep } from '../lifeRecords';
import { horseState, type UpkeepRule } from './upkeep';

export const GIFTS = ['speed', 'stamina', 'endurance', 'strength'] as const;
/** From 30, a nag, to 90, a king's charger. */
export type HorseGifts = Readonly<Record<(typeof GIFTS)[number], number>>;

const [LEAST, MOST] = [30, 90] as const;

/** Every horse has gifts of its own, which it keeps. */
export function giftsOf({ horse = 1 }: Upkeep): HorseGifts {
  const random = seededRandom(horse);
  const gift = () => Math.round(LEAST + (MOST - LEAST) * (random() + random()) * 0.5);
  return { speed: gift(), stamina: gift(), endurance: gift(), strength: gift() };
}

/** What a hungry horse has left of its gifts, where that counts. */
const vigour = (upkeep: Upkeep, now: number, rule: UpkeepRule): number =>
  rule === 'hard' ? { fed: 1, hungry: 0.8, starving: 0.55 }[horseState(upkeep, now)] : 1;

/** How much faster than at its usual pace it gallops. */
export const gallopFactor = (upkeep: Upkeep, now: number, rule: UpkeepRule): number =>
  1 + (giftsOf(upkeep).speed / 100) * 0.55 * vigour(upkeep, now, rule);

/** Seconds that a rested horse gallops, and that it takes to get its breath back. */
const gallopSeconds = ({ stamina }: HorseGifts): number => 14 + stamina * 0.5;
const restSeconds = ({ endurance }: HorseGifts): number => 42 - endurance * 0.3;

/** A starving horse does not gallop, whatever its owner wants. */
export const canGallop = (upkeep: Upkeep, now: number, rule: UpkeepRule): boolean =>
  rule !== 'off' && !upkeep.blown && horseState(upkeep, now) !== 'starving';

/** Breath goes while it gallops and comes back while it does not; once it is out, half of it must come back first. */
export function breathe(upkeep: Upkeep, seconds: number, gallops: boolean): void {
  const { breath = 1, blown = false } = upkeep;
  if (!gallops && breath === 1 && !blown) return;
  const gifts = giftsOf(upkeep);
  const left = gallops
    ? Math.max(0, breath - seconds / gallopSeconds(gifts))
    : Math.min(1, breath + seconds / restSeconds(gifts));
  upkeep.breath = left;
  upkeep.blown = left === 0 || (blown && left < 0.5);
}
