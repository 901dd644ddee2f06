/** When lycanthropes may change shape, and when a full moon decides for them. */

import { MINUTES_PER_DAY } from '../../core/clock';
import { isFullMoon } from '../../land/weather/heavens';
import {
  isTransformedLycanthrope,
  isWearingHircineRing,
  liveLycanthropy,
  mayMorph,
} from '../../rules/magic/lycanthropy';
import { t } from '../../text/textManager';
import type { Uses } from '../uses';

const [NIGHT_FALLS, DAY_BREAKS] = [20, 5];

type World = Uses<'clock' | 'player'>;

/** Whether a full moon keeps the player in the shape of the beast tonight. */
function isHeldByMoon({ player, clock }: World): boolean {
  const isNight = clock.hour >= NIGHT_FALLS || clock.hour < DAY_BREAKS;
  return (
    isNight &&
    liveLycanthropy(player) !== null &&
    !isWearingHircineRing(player) &&
    isFullMoon(clock.worldMinutes)
  );
}

/** Whether it changes them now. */
export const isCalledByMoon = (world: World): boolean =>
  !isTransformedLycanthrope(world.player) && isHeldByMoon(world);

/**
 * Whether a full moon has changed the player during a journey or another time that passed at once, for which the beast
 * is not played. The nights of a shared world never pass at once.
 */
export function hadMoonNight(world: World, minutes: number): boolean {
  const { player, clock } = world;
  const isHuman = liveLycanthropy(player) !== null && !isTransformedLycanthrope(player);
  if (!isHuman || clock.sharedMinutes || isWearingHircineRing(player) || isCalledByMoon(world)) return false;
  const now = clock.worldMinutes;
  const midnights = Math.floor(now / MINUTES_PER_DAY) - Math.floor((now - minutes) / MINUTES_PER_DAY);
  return Array.from(
    { length: midnights },
    (_, back) => (Math.floor(now / MINUTES_PER_DAY) - back) * MINUTES_PER_DAY,
  ).some(isFullMoon);
}

/** Why a lycanthrope cannot change shape by a spell now; null if they can, and for everybody else. */
export function shapechangeRefusal(world: World): string | null {
  const { player, clock } = world;
  if (!liveLycanthropy(player)) return null;
  if (isTransformedLycanthrope(player) && isHeldByMoon(world)) return t('life.beast.held');
  return mayMorph(player, clock.ownMinutes) ? null : t('life.beast.notYet');
}
