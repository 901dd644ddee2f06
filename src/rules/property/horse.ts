/** The horse's traits and its stamina for galloping. */

import { seededRandom } from '../../core/random';
import type { Upkeep } from '../lifeRecords';
import { horseState, type UpkeepRule } from './upkeep';

export const GIFTS = ['speed', 'stamina', 'endurance', 'strength'] as const;
/** Each from 30 to 90. */
export type HorseGifts = Readonly<Record<(typeof GIFTS)[number], number>>;

const [MIN_TRAIT, MAX_TRAIT] = [30, 90] as const;

/** A horse's traits, which always stay the same. */
export function giftsOf({ horse = 1 }: Upkeep): HorseGifts {
  const random = seededRandom(horse);
  const gift = () => Math.round(MIN_TRAIT + (MAX_TRAIT - MIN_TRAIT) * (random() + random()) * 0.5);
  return { speed: gift(), stamina: gift(), endurance: gift(), strength: gift() };
}

/** Factor on the traits of a hungry horse, under the hard rule. */
const hungerFactor = (upkeep: Upkeep, now: number, rule: UpkeepRule): number =>
  rule === 'hard' ? { fed: 1, hungry: 0.8, starving: 0.55 }[horseState(upkeep, now)] : 1;

/** Speed of a gallop as a factor of the normal pace. */
export const gallopFactor = (upkeep: Upkeep, now: number, rule: UpkeepRule): number =>
  1 + (giftsOf(upkeep).speed / 100) * 0.55 * hungerFactor(upkeep, now, rule);

/** Speed factor of a strong horse that pulls the wagon. */
export const pullFactor = (upkeep: Upkeep, now: number, rule: UpkeepRule): number =>
  rule === 'off' ? 1 : 1 + (giftsOf(upkeep).strength / 100) * 0.3 * hungerFactor(upkeep, now, rule);

/** Seconds that a rested horse can gallop, and seconds until it has recovered. */
const gallopSeconds = ({ stamina }: HorseGifts): number => 14 + stamina * 0.5;
const restSeconds = ({ endurance }: HorseGifts): number => 42 - endurance * 0.3;

/** A starving or exhausted horse does not gallop. */
export const canGallop = (upkeep: Upkeep, now: number, rule: UpkeepRule): boolean =>
  rule !== 'off' && !upkeep.blown && horseState(upkeep, now) !== 'starving';

/**
 * Stamina falls during a gallop and recovers otherwise. Once it is used up, half of it must recover first.
 */
export function updateStamina(upkeep: Upkeep, seconds: number, gallops: boolean): void {
  const { breath = 1, blown = false } = upkeep;
  if (!gallops && breath === 1 && !blown) return;
  const gifts = giftsOf(upkeep);
  const left = gallops
    ? Math.max(0, breath - seconds / gallopSeconds(gifts))
    : Math.min(1, breath + seconds / restSeconds(gifts));
  upkeep.breath = left;
  upkeep.blown = left === 0 || (blown && left < 0.5);
}
