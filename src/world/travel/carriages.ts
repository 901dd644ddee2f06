/** Carriage drivers and ship masters: for a fare they take the player to another town by land or by sea. */

import { FACTION } from '../../core/codes/factions';
import { nameOfPlace, nameOfRegion } from '../../land/places/placeNames';
import { ROAD_MINUTES, SHIP_MINUTES } from '../../rules/travel/journey';
import { lengthsBySea, lengthsOverLand } from '../../rules/travel/roadWay';
import { registerTravelFactions } from '../../rules/travel/travelFactions';
import { isActive } from '../../systems/settings/modSettings';
import { t } from '../../text/textManager';
import type { TalkTopic } from '../../ui/talk/enhancedTalk';
import type { PlayerLife } from '../character/playerLife';
import { beforeTown, isPort, onQuay } from '../landings';
import type { WorldRuntime } from '../worldRuntime';
import { offerWays, type Way } from './fares';
import { outOfTheSun } from './journeyTime';
import { nearestTowns, wayLand } from './overland';

const MOD = 'immersive-travel';
const MAX_DESTINATIONS = 16;
/** Game minutes at the usual pace and gold, for each map pixel. */
const BY_LAND = { lengthsFrom: lengthsOverLand, suits: () => true, pace: ROAD_MINUTES, price: 0.42 };
const BY_SEA = { lengthsFrom: lengthsBySea, suits: isPort, pace: SHIP_MINUTES, price: 0.6 };
const MIN_FARE = 5;
/** Fraction of the usual travel time: carriages change their horses, for example. */
const TIME_FACTOR = 0.6;

/** Adds the journeys to the topics of drivers and seafarers. */
export function offerPassages(world: WorldRuntime, life: PlayerLife): void {
  registerTravelFactions();
  world.talk.topics.answer('carriages', ({ factionId }): readonly TalkTopic[] => {
    const byLand = factionId === FACTION.CarriageDrivers;
    if (!isActive(MOD)) return [];
    if (!byLand && factionId !== FACTION.Seafarers) return [];
    const title = t(byLand ? 'fares.drive' : 'fares.sail');
    return [
      {
        label: title,
        answer: () => {
          const ways = nearest(world, byLand ? BY_LAND : BY_SEA);
          offerWays(world, life, title, ways, byLand ? beforeTown : onQuay);
          return null;
        },
      },
    ];
  });
}

/** The nearest destinations: a town may be near on the map, but across a bay, or on another coast. */
function nearest(
  world: WorldRuntime,
  { lengthsFrom, suits, pace, price }: typeof BY_LAND | typeof BY_SEA,
): readonly Way[] {
  const { data, streamer } = world;
  const lengthTo = lengthsFrom(streamer.current, wayLand(data));
  return nearestTowns(data, streamer.current, suits)
    .flatMap((location) => {
      const length = lengthTo(location.mapPixel);
      return length === null ? [] : [{ location, length }];
    })
    .sort((a, b) => a.length - b.length)
    .slice(0, MAX_DESTINATIONS)
    .map(({ location, length }) => ({
      name: nameOfPlace(location),
      region: nameOfRegion(data.maps.getRegion(location.regionIndex)),
      pixel: location.mapPixel,
      minutes: outOfTheSun(world, { minutes: length * pace * TIME_FACTOR, days: 0 }).minutes,
      price: Math.max(MIN_FARE, Math.round(length * price)),
    }));
}
