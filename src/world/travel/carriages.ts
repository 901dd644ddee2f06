/** Carriage drivers and ship masters: for a fare they take the player to another town by land or by sea. */

import type { LocationRecord } from '../../assets/records';
import { FACTION } from '../../core/codes/factions';
import { nameOfPlace, nameOfRegion } from '../../land/places/placeNames';
import { IN_A_HURRY, planJourney, ROAD_MINUTES } from '../../rules/travel/journey';
import { lengthsOverLand } from '../../rules/travel/roadWay';
import { registerTravelFactions } from '../../rules/travel/travelFactions';
import { isActive } from '../../systems/settings/modSettings';
import { t } from '../../text/textManager';
import type { TalkTopic } from '../../ui/talk/enhancedTalk';
import type { PlayerLife } from '../character/playerLife';
import { beforeTown, isPort, onQuay } from '../landings';
import type { WorldRuntime } from '../worldRuntime';
import { offerWays, type Way } from './fares';
import { outOfTheSun, travelLand } from './journeyTime';
import { nearestTowns, wayLand } from './overland';

const MOD = 'immersive-travel';
const MAX_DESTINATIONS = 16;
/** Gold per hour in a carriage and per map pixel by sea, and the minimum fare. */
const HOUR_PRICE = 0.7;
const SEA_PRICE = 0.6;
const MIN_FARE = 5;
/** Fraction of the usual travel time, as carriages change their horses. */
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
          if (byLand) offerWays(world, life, title, overLand(world), beforeTown);
          else offerWays(world, life, title, overSea(world), onQuay);
          return null;
        },
      },
    ];
  });
}

/** `minutes` is the usual travel time. */
function wayTo(world: WorldRuntime, location: LocationRecord, minutes: number, price: number): Way {
  const { mapPixel: pixel, regionIndex } = location;
  return {
    name: nameOfPlace(location),
    region: nameOfRegion(world.data.maps.getRegion(regionIndex)),
    pixel,
    minutes: outOfTheSun(world, { minutes: minutes * TIME_FACTOR, days: 0 }).minutes,
    price: Math.max(MIN_FARE, Math.round(price)),
  };
}

function overLand(world: WorldRuntime): readonly Way[] {
  const { data, streamer } = world;
  const lengthTo = lengthsOverLand(streamer.current, wayLand(data));
  return nearestTowns(data, streamer.current, ({ mapPixel }) => lengthTo(mapPixel) !== null)
    .slice(0, MAX_DESTINATIONS)
    .map((location) => {
      const minutes = lengthTo(location.mapPixel)! * ROAD_MINUTES;
      return wayTo(world, location, minutes, ((minutes * TIME_FACTOR) / 60) * HOUR_PRICE);
    });
}

const overSea = (world: WorldRuntime): readonly Way[] =>
  nearestTowns(world.data, world.streamer.current, isPort)
    .slice(0, MAX_DESTINATIONS)
    .map((location) => {
      const { x, y } = world.streamer.current;
      const far = Math.hypot(location.mapPixel.x - x, location.mapPixel.y - y);
      const land = { ...travelLand(world.data), hasRoad: () => true };
      const { minutes } = planJourney(world.streamer.current, location.mapPixel, land, IN_A_HURRY);
      return wayTo(world, location, minutes, far * SEA_PRICE);
    });
