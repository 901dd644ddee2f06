/** Carriage drivers and ship masters: for a fare they take the player to another town by land or by sea. */

import type { LocationRecord } from '../../assets/records';
import { FACTION } from '../../core/codes/factions';
import { nameOfPlace, nameOfRegion } from '../../land/places/placeNames';
import { IN_A_HURRY, planJourney } from '../../rules/travel/journey';
import { registerTravelFactions } from '../../rules/travel/travelFactions';
import { isActive } from '../../systems/settings/modSettings';
import { t } from '../../text/textManager';
import type { TalkTopic } from '../../ui/talk/enhancedTalk';
import type { PlayerLife } from '../character/playerLife';
import { beforeTown, isPort, onQuay } from '../landings';
import type { WorldRuntime } from '../worldRuntime';
import { offerWays, type Way } from './fares';
import { outOfTheSun } from './journeyTime';
import { nearestTowns } from './overland';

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

function wayTo(world: WorldRuntime, location: LocationRecord): Way & { readonly bySea: number } {
  const { maps } = world.data;
  const land = {
    climateAt: (x: number, y: number) => maps.getClimateIndex(x, y),
    // Drivers know every road.
    hasRoad: () => true,
  };
  const plan = planJourney(world.streamer.current, location.mapPixel, land, IN_A_HURRY);
  const { mapPixel: pixel, regionIndex } = location;
  const region = nameOfRegion(maps.getRegion(regionIndex));
  const drive = { ...plan, minutes: plan.minutes * TIME_FACTOR };
  const price = Math.max(MIN_FARE, Math.round((drive.minutes / 60) * HOUR_PRICE));
  const { minutes, bySea } = outOfTheSun(world, drive);
  return { name: nameOfPlace(location), region, pixel, minutes, price, bySea };
}

const overLand = (world: WorldRuntime): readonly Way[] =>
  nearestTowns(world.data, world.streamer.current, () => true)
    .slice(0, MAX_DESTINATIONS * 2)
    .map((location) => wayTo(world, location))
    .filter(({ bySea }) => bySea === 0)
    .slice(0, MAX_DESTINATIONS);

const overSea = (world: WorldRuntime): readonly Way[] =>
  nearestTowns(world.data, world.streamer.current, isPort)
    .slice(0, MAX_DESTINATIONS)
    .map((location) => {
      const way = wayTo(world, location);
      const { x, y } = world.streamer.current;
      const far = Math.hypot(location.mapPixel.x - x, location.mapPixel.y - y);
      return { ...way, price: Math.max(MIN_FARE, Math.round(far * SEA_PRICE)) };
    });
