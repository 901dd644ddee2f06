/**
 * Merchants who stay in town and hire people to carry their goods. Each side can be asked about the other.
 */

import { MAP_PIXEL_METRES, pixelOf, WORLD_HEIGHT } from '../../core/units';
import { wayTo } from '../../life/roads/bounties';
import { hirerOf, membersOf, type Trip, tripsOn } from '../../life/roads/wayfarers';
import type { StandingPerson } from '../../scenes/scene';
import { sentences } from '../../text/compose';
import { t } from '../../text/textManager';
import type { TalkTopic } from '../../ui/talk/enhancedTalk';
import type { WorldRuntime } from '../worldRuntime';
import type { RoadsAround } from './roadsAround';

/**
 * Map id of the town where the road starts, the part of the key before '>': '1204>3310' gives
 * 1204.
 */
const townOf = ({ road }: Trip): number => Number(road.key.split('>')[0]);

/** Question to a trader on the road: "Who pays you?" */
export function askWhoPays(world: WorldRuntime, trip: Trip, { nameSeed }: StandingPerson): TalkTopic[] {
  if (trip.row.key !== 'merchants') return [];
  // The lookup waits until the question is asked, so it uses the clock of that moment. Without a
  // town or a hirer the trader gets the answer that names only the place of departure.
  const answer = () => {
    const { x, y } = pixelOf(townOf(trip));
    const town = world.data.maps.placeOn(x, y);
    const people = town && world.peopleOf(town);
    const hirer = people && hirerOf(trip, nameSeed, people.people(), world.clock.worldMinutes);
    if (!hirer) return t('road.own', { from: trip.road.from });
    const shop = t(`world.building.${people.places.types.get(hirer.work ?? 0) ?? 0}`);
    return t('road.hired', { name: hirer.name, shop, from: trip.road.from });
  };
  return [{ label: t('road.whoPays'), answer }];
}

/** Question to a shopkeeper: "Where are your people?" */
export function askForPeople(
  world: WorldRuntime,
  roads: RoadsAround,
  { who, scene }: StandingPerson,
): TalkTopic[] {
  const { location, site } = scene;
  // Only a keeper standing in the shop where they work gets these topics.
  if (!location || !site || who?.job !== 'keeper' || who.work !== site.key) return [];
  const { mapId } = location.mapTableData;
  const minutes = world.clock.worldMinutes;
  const people = world.peopleOf(location).people();
  const here = location.mapPixel;
  return roads.near(world.streamer.current).flatMap((road) => {
    // The '>' belongs to the comparison: without it, town 12 would also match roads that start at
    // 123.
    if (!road.key.startsWith(`${mapId}>`)) return [];
    const answers = tripsOn(road, minutes).flatMap((trip) => {
      const hirer = hirerOf(trip, membersOf(trip)[0]!.seed, people, minutes);
      // Both name and workplace must match, so a namesake in another shop doesn't claim the party.
      if (hirer?.name !== who.name || hirer.work !== who.work) return [];
      // Offset in map pixels from the middle of the town's pixel: a head at 10.5 pixels and a town
      // at x 8 give 2 east.
      const east = hirer.head.x / MAP_PIXEL_METRES - here.x - 0.5;
      // Scene z grows to the north but map y to the south, so y is flipped first. The bottom row,
      // WORLD_HEIGHT - 1, becomes 0.
      const north = hirer.head.z / MAP_PIXEL_METRES - (WORLD_HEIGHT - 1 - here.y) - 0.5;
      return t('road.peopleAre', { to: road.to, ...wayTo(Math.round(east), Math.round(north)) });
    });
    // Several parties may be on the same road.
    return answers.length > 0
      ? [{ label: t('road.people', { to: road.to }), answer: () => sentences(...new Set(answers)) }]
      : [];
  });
}
