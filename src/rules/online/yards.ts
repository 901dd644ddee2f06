/** Yards of houses in the shared world, with the things that players have put there. */

import { intUpTo, recordOf, recordsOf, textOf, type UnknownRecord } from '../../core/loose';
import { readSaved } from '../../core/schema';
import { readItemRecord } from '../items/readItem';
import { houseOf, type PlacedPiece, SAVED_HOUSE } from '../property/furnishings';

/** The most pieces that others see in one yard. */
const MAX_PIECES = 100;
/** There are fewer regions, and a player owns at most one house in each. */
const MAX_YARDS = 100;
/** Largest map id or building key that the service can store. */
export const LARGEST_KEY = 0x7fffffff;

export interface NeighbourYard {
  /** The house's key in its town. */
  readonly building: number;
  readonly owner: string;
  readonly pieces: readonly PlacedPiece[];
}

/**
 * The visible pieces of a yard. Contents of chests are private. Saves come from strangers, so the number is limited
 * and each item is validated.
 */
function readVisiblePieces(house: unknown): readonly PlacedPiece[] {
  const { pieces } = recordOf(house);
  const some = recordsOf(Array.isArray(pieces) ? pieces.slice(0, MAX_PIECES) : []);
  const open = some.map((piece) => ({ ...piece, item: readItemRecord(piece['item']), holds: [] }));
  const read = readSaved(SAVED_HOUSE, { pieces: open }, []);
  return read ? houseOf(read).pieces : [];
}

export interface KeptYard {
  /** Map id of the town. */
  readonly town: number;
  readonly building: number;
  readonly pieces: readonly PlacedPiece[];
}

/** The yards in a character's save, one in each town: a forged save may name all houses. */
export function yardsIn({ sections }: UnknownRecord): readonly KeptYard[] {
  const { holdings, furnishing } = recordOf(sections);
  const houses = recordOf(recordOf(furnishing)['houses']);
  const homes = recordsOf(recordOf(holdings)['homes']).slice(0, MAX_YARDS);
  const towns = new Set<number>();
  return homes.flatMap(({ mapId, buildingKey }) => {
    const [town, building] = [intUpTo(mapId, LARGEST_KEY), intUpTo(buildingKey, LARGEST_KEY)];
    if (town === null || building === null || towns.has(town)) return [];
    const pieces = readVisiblePieces(houses[`yard:${town}:${building}`]);
    if (pieces.length === 0) return [];
    towns.add(town);
    return { town, building, pieces };
  });
}

/** The service's answer for a town. */
export const readYards = (raw: unknown): readonly NeighbourYard[] =>
  recordsOf(recordOf(raw)['yards']).flatMap(({ building, owner, pieces }) => {
    const key = intUpTo(building, LARGEST_KEY);
    return key === null ? [] : { building: key, owner: textOf(owner), pieces: readVisiblePieces({ pieces }) };
  });
