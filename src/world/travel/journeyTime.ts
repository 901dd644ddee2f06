/**
 * Journeys and other hours that pass at once: whether they can begin, their length, and their effects on the player other
 * than the new position.
 */

import { hourText } from '../../core/clock';
import { isOnMap, type MapPixel, mapIdOf } from '../../core/units';
import { areGatesLocked } from '../../life/towns/openingHours';
import { poisonWarning } from '../../rules/magic/poisons';
import { liveVampirism } from '../../rules/magic/vampirism';
import { recoverHour } from '../../rules/survival/recovery';
import {
  type JourneyChoices,
  type JourneyLength,
  type JourneyPlan,
  planJourney,
  type TravelLand,
  untilDark,
} from '../../rules/travel/journey';
import { travelMap } from '../../rules/travel/mapFilters';
import type { WorldData } from '../../scenes/worldData';
import { isModSwitchOn } from '../../systems/settings/modSettings';
import { t } from '../../text/textManager';
import type { PlayerLife } from '../character/playerLife';
import { isPort } from '../landings';
import type { Uses } from '../uses';
import type { WorldRuntime } from '../worldRuntime';
import { passageSettings } from './journeySettings';

/** Climate and roads, as the journey planner needs them. */
export const travelLand = ({ maps }: WorldData): TravelLand => ({
  climateAt: (x, y) => maps.getClimateIndex(x, y),
  hasRoad: (x, y) => isOnMap(x, y) && maps.planes.roads[mapIdOf({ x, y })]! > 0,
});

/** Whether a ship goes there. By settings, some only sail between ports. */
export function sailsTo({ data, streamer, sea }: WorldRuntime, to: MapPixel): boolean {
  const { onlyFromPorts, onlyToPorts } = passageSettings();
  const isReal = isModSwitchOn('roleplayRealism', 'shipPorts');
  const isHarbour = ({ x, y }: MapPixel) => {
    const place = data.maps.placeOn(x, y);
    return place !== null && isPort(place);
  };
  const leaves = isHarbour(streamer.current) || (!onlyFromPorts && (!isReal || sea.ownsShip()));
  return leaves && (!onlyFromPorts || !onlyToPorts || isHarbour(to));
}

/**
 * Why the player cannot spend hours on anything now: a fight, a wounded companion, or poison that would kill them
 * meanwhile. Null if they can.
 */
export function hoursRefusal({ combat, doors, player }: Uses<'combat' | 'doors' | 'player'>): string | null {
  return combat.inBattle() ? t('travel.enemies') : (doors.barredIn.first() ?? poisonWarning(player));
}

/** Why no journey can begin here; null if one can. */
export function journeyHindrance(world: Uses<'combat' | 'controller' | 'doors' | 'player'>): string | null {
  return hoursRefusal(world) ?? (world.controller.mode === 'exterior' ? null : t('travel.inside'));
}

/** Plans a journey from here with the options of the travel map. */
export function planFromHere(
  world: WorldRuntime,
  to: MapPixel,
  options: JourneyChoices = travelMap.options,
): JourneyPlan {
  const { data, streamer, mount, sea } = world;
  const isAboard = sea.sailsTo(to);
  const choices = { ...options, travelShip: isAboard || (options.travelShip && sailsTo(world, to)) };
  const plan = planJourney(streamer.current, to, travelLand(data), choices, {
    ownsShip: isAboard || sea.ownsShip(),
    landPace: mount.journeyPace(),
    ...passageSettings(),
  });
  return outOfTheSun(world, { ...plan, aboard: isAboard || plan.aboard });
}

/** The journey as it is for the player: vampires arrive in the dark. In the shared world it takes no time. */
export const outOfTheSun = <Plan extends JourneyLength>(
  world: Uses<'minutes' | 'player' | 'sharesLand'>,
  plan: Plan,
): Plan => (liveVampirism(world.player) && !world.sharesLand ? untilDark(plan, world.minutes()) : plan);

/** Arrival time of a journey, with a note if the town's gates and shops are shut then. */
export function arrivalText(
  world: Uses<'minutes' | 'player' | 'sharesLand'>,
  minutes: number,
  isTown: boolean,
): string {
  // In the shared world the journey takes no time.
  const at = world.minutes() + (world.sharesLand ? 0 : minutes);
  const isVampire = liveVampirism(world.player) !== null && !world.sharesLand;
  const isLate = isTown && areGatesLocked((at / 60) % 24);
  const key = isVampire ? 'travel.arrivesDark' : isLate ? 'travel.arrivesLate' : 'travel.arrives';
  return t(key, { hour: hourText(at) });
}

/** Fraction of fatigue that is left after a journey without rest. A careful traveller arrives rested. */
const FATIGUE_AFTER_HURRY = 0.35;
/** Hours of rest that a journey can give at most. */
const MAX_REST_HOURS = 24;

/**
 * Passes hours after which the player comes out into the open. Vampires then wait for the night, also those who have
 * become one meanwhile.
 */
export function passSheltered(
  world: Uses<'clock' | 'minutes' | 'player' | 'sharesLand'>,
  life: Pick<PlayerLife, 'catchUp'>,
  minutes: number,
  atInns: boolean,
): void {
  const { clock } = world;
  clock.advance(minutes);
  life.catchUp({ atInns });
  const { minutes: untilNight } = outOfTheSun(world, { minutes: 0, days: 0 });
  clock.advance(untilNight);
  life.catchUp({ atInns });
}

export function passJourney(
  world: Uses<'clock' | 'minutes' | 'mount' | 'player' | 'sharesLand'>,
  life: Pick<PlayerLife, 'catchUp'>,
  minutes: number,
  { rests, atInns }: { readonly rests: boolean; readonly atInns: boolean },
): void {
  const { player, mount } = world;
  mount.travelled(minutes);
  passSheltered(world, life, minutes, atInns);
  if (rests) {
    const hours = Math.min(MAX_REST_HOURS, minutes / 60);
    for (let hour = 0; hour < hours; hour++) recoverHour(player, atInns ? 1 : 0.5);
  } else player.fatigue = Math.min(player.fatigue, player.maxFatigue * FATIGUE_AFTER_HURRY);
}
