/** Long ways: how long they are, and what they do to whoever went them, apart from the place where they are then. */

import { isOnMap, type MapPixel, mapIdOf } from '../../core/units';
import { recoverHour } from '../../rules/survival/recovery';
import {
  type JourneyChoices,
  type JourneyPlan,
  planJourney,
  type TravelLand,
} from '../../rules/travel/journey';
import { travelMap } from '../../rules/travel/mapFilters';
import type { WorldData } from '../../scenes/worldData';
import { modEnabled, readModSetting } from '../../systems/settings/modSettings';
import type { PlayerLife } from '../character/playerLife';
import { isPort } from '../landings';
import type { WorldRuntime } from '../worldRuntime';

/** The land as whoever plans a journey sees it. */
export const travelLand = ({ maps }: WorldData): TravelLand => ({
  climateAt: (x, y) => maps.getClimateIndex(x, y),
  hasRoad: (x, y) => isOnMap(x, y) && maps.planes.roads[mapIdOf({ x, y })]! > 0,
});

const REALISM = 'roleplayRealism';

/** Whether a ship can be had here: it may be that they sail from ports alone. */
export function shipLeaves(world: WorldRuntime): boolean {
  if (!modEnabled(REALISM) || !readModSetting<boolean>(REALISM, 'shipPorts', true)) return true;
  const location = world.location();
  return world.hooks.ownsShip() || (location !== null && isPort(location));
}

/** What the player has chosen for long ways, as far as it can be had here. */
export const journeyChoices = (world: WorldRuntime, choices = travelMap.options): JourneyChoices => ({
  ...choices,
  travelShip: choices.travelShip && shipLeaves(world),
});

/** The way from here as the player's map tells it. */
export const planFromHere = (world: WorldRuntime, to: MapPixel): JourneyPlan =>
  planJourney(
    world.streamer.current,
    to,
    travelLand(world.data),
    journeyChoices(world),
    world.hooks.ownsShip(),
    world.hooks.journeyPace(),
  );

/** A cautious night leaves one well; who hurries arrives worn out. */
const WORN = 0.35;

export function passJourney(
  { player, clock }: WorldRuntime,
  life: PlayerLife,
  minutes: number,
  { rests, atInns }: { readonly rests: boolean; readonly atInns: boolean },
): void {
  clock.advance(minutes);
  life.catchUp({ atInns });
  if (rests) {
    for (let hour = 0; hour < Math.min(24, minutes / 60); hour++) recoverHour(player, atInns ? 1 : 0.5);
  } else player.fatigue = Math.min(player.fatigue, player.maxFatigue * WORN);
}
