/** Residents of a town, created from the people in its houses. The same persons appear in rooms and in the streets. */

import type { BuildingData, PlacedFlat, TownBuilding } from '../../assets/records';
import { figureArchive, type PersonLook, WALKERS } from '../../core/codes/people';
import { BUILDING, type Climate } from '../../core/codes/places';
import { pick, type RandomSource, seededRandom } from '../../core/random';
import type { Steps } from '../../core/steps';
import { drawName } from '../../rules/character/names';
import { factionOf } from '../../rules/guilds/factions';
import { coatedArchive } from './coats';
import { isOpen } from './openingHours';
import { coatFor, isSouthern, type Person, peopleOf, residentOf } from './resident';

export const JOBS = [
  'keeper',
  'guildsman',
  'courtier',
  'priest',
  'guard',
  'hand',
  'child',
  'elder',
  'guest',
] as const;
export type Job = (typeof JOBS)[number];

export interface Resident extends Person {
  /** Residents are sorted by this as text. */
  readonly id: string;
  readonly job: Job;
  /** Seed of their daily schedule. */
  readonly seed: number;
  /** Key of the building where they work. */
  readonly work?: number;
  /** Key of their home's door. */
  readonly home?: number;
  /** Member of the player's family, who is at home in the evening. */
  readonly homely?: true;
  /** Key of their parents' home, where they spend some evenings. */
  readonly visits?: number;
  /** Name of the town from which they are visiting. */
  readonly from?: string;
  /** Keys of a visitor's family at home. */
  readonly kin?: readonly string[];
  /** Their figure in the data of a building's interior. */
  readonly place?: { readonly building: number; readonly flat: number };
}

/** Hired hands work in back rooms: customers do not meet them there. */
export const worksUnseen = ({ work, home, place }: Resident): boolean =>
  work !== undefined && work !== home && place?.building !== work;

/** Key of a person in any town. Visitors keep the key of their home town. */
export const personKey = (town: number, { id }: Pick<Resident, 'id'>): string =>
  id.includes('/') ? id : `${town}/${id}`;

export interface TownHouse {
  readonly key: number;
  readonly building: TownBuilding;
}

/** People who belong to the story. Quests place them, so scenes must not show them automatically. */
export const hasStory = ({ person }: Pick<PlacedFlat, 'person'>): boolean =>
  person !== undefined && factionOf(person.factionId)?.kind === 'person';

export type HouseKind = Pick<BuildingData, 'buildingType' | 'factionId'>;

/** A thieves' den has the type of a house, but belongs to a guild. */
export const isHouse = ({ buildingType, factionId }: HouseKind): boolean =>
  buildingType >= BUILDING.House1 && buildingType !== BUILDING.House7 && factionId === 0;

/**
 * Whether the people of a building go to bed at this hour. Some houses are never locked, but people sleep in all of them,
 * also in those that the player has bought. Thieves' dens are awake at night.
 */
export const isQuietAt = (data: HouseKind, hour: number): boolean =>
  isHouse(data) || data.buildingType === BUILDING.HouseForSale || !isOpen(data.buildingType, hour);

/** Many towns use the same house data, so the seed also depends on the place. */
export const seedHere = (planned: number, mapId: number, building: number): number =>
  (planned + mapId * 7919 + building * 131 + building * 7919) >>> 0;

const GUEST = /drinker|beggar|bard|dancer|sailor/;

function jobIn(data: BuildingData, look: PersonLook): Job {
  if (look === 'boy' || look === 'girl') return 'child';
  if (look.startsWith('old')) return 'elder';
  if (look.startsWith('guard')) return 'guard';
  if (GUEST.test(look)) return 'guest';
  if (isHouse(data)) return 'hand';
  if (data.buildingType >= BUILDING.House1) return 'guildsman';
  switch (data.buildingType) {
    case BUILDING.GuildHall:
      return 'guildsman';
    case BUILDING.Palace:
      return 'courtier';
    case BUILDING.Temple:
      return 'priest';
    default:
      return 'keeper';
  }
}

/** Workplaces that employ people from other houses. */
export const EMPLOYERS: readonly number[] = [
  BUILDING.Tavern,
  BUILDING.GeneralStore,
  BUILDING.WeaponSmith,
  BUILDING.Armorer,
  BUILDING.ClothingStore,
  BUILDING.FurnitureStore,
  BUILDING.Palace,
  BUILDING.Library,
];

/** Buildings whose residents are no family. */
export const SHARED_HOMES: readonly (number | undefined)[] = [
  BUILDING.Bank,
  BUILDING.GuildHall,
  BUILDING.House7,
  BUILDING.Library,
  BUILDING.Palace,
  BUILDING.Tavern,
  BUILDING.Temple,
  BUILDING.Town4,
];

/** The name after which a house is called: that of the family in it, or of its head if their people have no surnames. */
export function houseName(
  { nameSeed }: Pick<BuildingData, 'nameSeed'>,
  key: number,
  climate: Climate,
): { readonly name: string; readonly isSurname: boolean } {
  const [given = '', surname] = drawName(peopleOf(climate), 'male', seededRandom(nameSeed + key)).split(' ');
  return { name: surname ?? given, isSurname: surname !== undefined };
}

/** Gives the members of a family one surname, and each a first name of their own. */
function named(members: readonly Resident[], surname: string | null): Resident[] {
  const taken = new Set<string>();
  return members.map((member) => {
    let [given = ''] = member.name.split(' ');
    for (let draw = 1; taken.has(given); draw++)
      [given = ''] = drawName(member.race, member.gender, seededRandom(member.seed + draw)).split(' ');
    taken.add(given);
    return { ...member, name: surname === null ? given : `${given} ${surname}` };
  });
}

/** Houses processed per step. */
const HOUSES_PER_STEP = 24;

export function* createResidents(
  houses: readonly TownHouse[],
  mapId: number,
  climate: Climate,
): Steps<Resident[]> {
  const workplaces = workplacesIn(houses);
  const residents: Resident[] = [];
  for (const [index, house] of houses.entries()) {
    if (index % HOUSES_PER_STEP === HOUSES_PER_STEP - 1) yield;
    residents.push(...householdOf(house, workplaces, mapId, climate));
  }
  return residents;
}

export const workplacesIn = (houses: readonly TownHouse[]): readonly TownHouse[] =>
  houses.filter(({ building }) => EMPLOYERS.includes(building.data.buildingType));

/** The residents of one building, always the same for the same town. */
export function householdOf(
  { key, building }: TownHouse,
  workplaces: readonly TownHouse[],
  mapId: number,
  climate: Climate,
): readonly Resident[] {
  const { data } = building;
  const random = seededRandom(seedHere(data.nameSeed, mapId, key));
  const household: Resident[] = [];
  for (const [flat, picture] of building.interior.flats.entries()) {
    if (!picture.person || hasStory(picture)) continue;
    const seed = seedHere(picture.person.nameSeed, mapId, key);
    const who = residentOf(picture, seed, climate);
    const job = jobIn(data, who.look);
    // People in a house work elsewhere; people in a shop live there.
    const work = isHouse(data)
      ? job === 'hand' && random() < 0.6 && workplaces.length > 0
        ? pick(random, workplaces).key
        : undefined
      : job === 'guest'
        ? undefined
        : key;
    household.push({
      ...who,
      coat: coatFor(who.look, seed % 16, climate),
      id: `${key}.${flat}`,
      seed,
      job,
      home: key,
      place: { building: key, flat },
      ...(work === undefined ? {} : { work }),
    });
  }
  if (isHouse(data)) household.push(...family(key, random, climate, workplaces));
  const { name, isSurname } = houseName(data, key, climate);
  const isDen = data.buildingType >= BUILDING.House1 && !isHouse(data);
  const isFamily = !isDen && !SHARED_HOMES.includes(data.buildingType);
  return isFamily ? named(household, isSurname ? name : null) : household;
}

/** Other members of the household, who are outside most of the day. */
function family(
  home: number,
  random: RandomSource,
  climate: Climate,
  workplaces: readonly TownHouse[],
): Resident[] {
  const half = WALKERS.length / 2;
  const looks = WALKERS.slice(isSouthern(climate) ? half : 0, isSouthern(climate) ? undefined : half);
  return Array.from({ length: 1 + Math.floor(random() * 2) }, (_, index) => {
    const child = index > 0 && random() < 0.35;
    const look: PersonLook = child ? pick(random, ['boy', 'girl'] as const) : pick(random, looks);
    const coat = coatFor(look, Math.floor(random() * 16), climate);
    const seed = Math.floor(random() * 0xffffff);
    const archive = coatedArchive(figureArchive(look), coat);
    const works = !child && random() < 0.4 && workplaces.length > 0;
    return {
      ...residentOf({ archive, record: 0 }, seed, climate),
      id: `${home}.f${index}`,
      seed,
      job: child ? 'child' : 'hand',
      home,
      ...(works ? { work: pick(random, workplaces).key } : {}),
    };
  });
}
