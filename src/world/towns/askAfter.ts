/** Dialogue topics for asking where somebody is now. */

import { BUILDING } from '../../core/codes/places';
import { chanceOf } from '../../core/random';
import { isWet } from '../../land/weather/weather';
import type { LivingTown } from '../../life/towns/livingTown';
import { type Resident, worksUnseen } from '../../life/towns/residents';
import type { StandingPerson } from '../../scenes/scene';
import { firstLetter } from '../../text/graphemes';
import { compareNames, t } from '../../text/textManager';
import type { TalkTopic } from '../../ui/talk/enhancedTalk';
import type { Uses } from '../uses';
import { nameWithFamily } from './houseNames';

/** Greatest number of names in one list. More are grouped by their first letter. */
const MAX_LIST = 24;
/**
 * Further lodgers are left out of the innkeeper's answer without a word.
 */
const MAX_LODGERS = 8;
/** Chance that somebody knows another resident. */
const ACQUAINTED_CHANCE = 0.8;

/**
 * Builds a topic whose list is made only when it is opened, and whose answers are worked out only
 * when somebody is asked about. Time, weather and whereabouts are therefore those of the moment of
 * asking. `wayTo` turns a building key into the sentence that leads there.
 */
export function askAfter(
  world: Uses<'buildingName' | 'data' | 'location' | 'minutes' | 'peopleOf' | 'townHere' | 'weather'>,
  { who, nameSeed }: StandingPerson,
  wayTo: (buildingKey: number) => string,
): TalkTopic {
  return {
    label: t('talk.people'),
    topics: () => {
      const location = world.location();
      if (!location) return [];
      const town = world.peopleOf(location);
      const people = town.people().sort((a, b) => compareNames(a.name, b.name));
      // Relies on the sorting above, as it compares neighbours only: Daran, Daran, Yazir gives
      // just Daran. A name borne by three people is found twice, which the set absorbs.
      const shared = new Set(people.flatMap(({ name }, at) => (people[at + 1]?.name === name ? name : [])));
      const topic = (other: Resident): TalkTopic => ({
        label: other.name,
        ...(shared.has(other.name) ? { note: placeOf(world, other) } : {}),
        answer: () => {
          if (other.id === who?.id) return t('talk.person.self');
          // The chance depends only on the two people, so the answer never changes.
          const knows = other.home === who?.home || chanceOf(nameSeed * 31 + other.seed) < ACQUAINTED_CHANCE;
          return knows ? whereIs(world, town, other, wayTo) : t('talk.person.unknown', { name: other.name });
        },
      });
      if (people.length <= MAX_LIST) return people.map(topic);
      // The set keeps the order of the sorted names, so the letters come out sorted too. With 24
      // people the names are listed at once; with 25 the player picks a letter first.
      const letters = new Set(people.map(({ name }) => firstLetter(name)));
      return [...letters].map((letter) => ({
        label: letter,
        topics: () => people.filter(({ name }) => name.startsWith(letter)).map(topic),
      }));
    },
  };
}

/** Where the player may know somebody from: their work if customers see them there, otherwise their home. */
function placeOf(world: Uses<'buildingName' | 'data' | 'townHere'>, resident: Resident): string {
  const { work, home } = resident;
  // Customers do not see some workers at work, so for them the home is the better hint. People
  // without work are known from their home as well.
  const key = worksUnseen(resident) ? home : (work ?? home);
  const site = world.townHere()?.sites.find((one) => one.key === key);
  return site ? nameWithFamily(world, site) : '';
}

/** Topic for innkeepers: who lodges here, and where they come from. */
export function askWhoLodges(
  world: Uses<'minutes' | 'peopleOf'>,
  { who, scene }: StandingPerson,
): readonly TalkTopic[] {
  const { site } = scene;
  // Only somebody who works in this very tavern is asked, not a guest or a visitor from another
  // house.
  if (site?.building.data.buildingType !== BUILDING.Tavern || who?.work !== site.key) return [];
  return [
    {
      label: t('talk.lodgers'),
      answer: () => {
        const lodgers = world.peopleOf(site.location).lodgersAt(site.key, world.minutes());
        const names = lodgers.map(({ name, from }) => (from ? t('talk.lodger.from', { name, from }) : name));
        return names.length > 0
          ? t('talk.lodgers.some', { names: names.slice(0, MAX_LODGERS) })
          : t('talk.lodgers.none');
      },
    },
  ];
}

/**
 * Finds the building where the resident is at this minute and weather, then picks the text by what
 * they do there. The kind of whereabouts is part of the text key, so each kind needs its own text.
 */
function whereIs(
  world: Uses<'buildingName' | 'minutes' | 'townHere' | 'weather'>,
  town: LivingTown,
  resident: Resident,
  wayTo: (buildingKey: number) => string,
): string {
  const wet = isWet(world.weather());
  const minutes = world.minutes();
  const key = town.buildingOf(resident, minutes, wet) ?? resident.home;
  const site = world.townHere()?.sites.find((one) => one.key === key);
  // The resident has no building at all, or one that is not among the sites of the town around the
  // player, so no way can be described.
  if (key === undefined || !site) return t('talk.doesNotKnow');
  const where = town.whereabouts(resident, minutes, wet);
  const place = world.buildingName(site);
  const { home } = resident;
  // A worker whom customers do not see is named with the workplace, but the way leads to their
  // home, where they can be met. This needs a home, and does not apply while `waitsIn` finds them
  // waiting somewhere.
  return where === 'work' && home !== undefined && town.waitsIn(resident) === null && worksUnseen(resident)
    ? t('talk.person.busy', { place, way: wayTo(home) })
    : t(`talk.person.${where}`, { place, way: wayTo(key) });
}
