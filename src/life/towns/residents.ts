/** Everyone who lives in a town, as its houses tell: whom one meets in a room is whom one meets in the street. */

import type { BuildingData, PlacedFlat, TownBuilding } from '../../assets/records';
import { figureArchive, type PersonLook, WALKERS } from '../../core/codes/people';
import { BUILDING, type Climate } from '../../core/codes/places';
import { pick, type RandomSource, seededRandom } from '../../core/random';
import type { Steps } from '../../core/steps';
import { factionOf } from '../../rules/guilds/factions';
import { coatedArchive } from './coats';
import { coatFor, isSouthern, type Person, residentOf } from './resident';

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
  /** Ordered by text comparison wherever residents are sorted. */
  readonly id: string;
  readonly job: Job;
  /** Draws everything about their days. */
  readonly seed: number;
  /** The key of the building that they work in. */
  readonly work?: number;
  /** The key of their home's door. */
  readonly home?: number;
  /** Spends the evenings at home: somebody of the player's own family. */
  readonly homely?: true;
  /** The town that they are visiting from. */
  readonly from?: string;
  /** Their place in the rooms of a building, as its plan has it. */
  readonly place?: { readonly building: number; readonly flat: number };
}

/** Names somebody wherever they are: who visits another town is known there by the books of their own. */
export const personKey = (town: number, { id }: Pick<Resident, 'id'>): string =>
  id.includes('/') ? id : `${town}/${id}`;

export interface TownHouse {
  readonly key: number;
  readonly building: TownBuilding;
}

/** Somebody whom the land knows by name. They come and go with their story, so no scene puts them up by itself. */
export const hasStory = ({ person }: Pick<PlacedFlat, 'person'>): boolean =>
  person !== undefined && factionOf(person.factionId)?.kind === 'person';

/** A den of thieves looks like a house, and is a guild's hall. */
const isHouse = ({ buildingType, factionId }: BuildingData): boolean =>
  buildingType >= BUILDING.House1 && buildingType !== BUILDING.House7 && factionId === 0;
/** Houses of one plan stand in many towns: who lives there follows from the place as well. */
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

/** Workplaces that take people from other houses. */
const HIRES: readonly number[] = [
  BUILDING.Tavern,
  BUILDING.GeneralStore,
  BUILDING.WeaponSmith,
  BUILDING.Armorer,
  BUILDING.ClothingStore,
  BUILDING.FurnitureStore,
  BUILDING.Palace,
  BUILDING.Library,
];

/** Houses that are settled in a step. */
const A_STEP = 24;

export function* settle(houses: readonly TownHouse[], mapId: number, climate: Climate): Steps<Resident[]> {
  const workplaces = houses.filter(({ building }) => HIRES.includes(building.data.buildingType));
  const residents: Resident[] = [];
  for (const [index, { key, building }] of houses.entries()) {
    if (index % A_STEP === A_STEP - 1) yield;
    const { data } = building;
    const random = seededRandom(seedHere(building.data.nameSeed, mapId, key));
    for (const [flat, picture] of building.interior.flats.entries()) {
      if (!picture.person || hasStory(picture)) continue;
      const seed = seedHere(picture.person.nameSeed, mapId, key);
      const who = residentOf(picture, seed, climate);
      const job = jobIn(data, who.look);
      // Whoever is at home in a house goes to work elsewhere; whoever serves in one lives above it.
      const work = isHouse(data)
        ? job === 'hand' && random() < 0.6 && workplaces.length > 0
          ? pick(random, workplaces).key
          : undefined
        : job === 'guest'
          ? undefined
          : key;
      residents.push({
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
    if (isHouse(data)) residents.push(...family(key, random, climate, workplaces));
  }
  return residents;
}

/** The rest of the household, who is out most of the day. */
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
