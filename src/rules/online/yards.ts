/** Yards of the shared world: what players have put before their houses, for everybody who comes by. */

import { intUpTo, recordOf, recordsOf, textOf, type UnknownRecord } from '../../core/loose';
import { readSaved } from '../../core/schema';
import { readItemRecord } from '../items/readItem';
import { houseOf, type PlacedPiece, SAVED_HOUSE } from '../property/furnishings';

/** Of one yard others see no more pieces than these. */
const MOST_SHOWN = 100;
/** One owns a house in each region, and there are fewer regions. */
const MOST_YARDS = 100;
/** Largest number of a town or a house that the service can keep. */
export const LARGEST_KEY = 0x7fffffff;

export interface NeighbourYard {
  /** The key of the house in its town. */
  readonly building: number;
  readonly owner: string;
  readonly pieces: readonly PlacedPiece[];
}

/**
 * What lies in a chest is nobody's business. Yards come from strangers: no more is read than is shown, and each thing is
 * looked at as if it were offered for sale.
 */
function shown(house: unknown): readonly PlacedPiece[] {
  const { pieces } = recordOf(house);
  const some = recordsOf(Array.isArray(pieces) ? pieces.slice(0, MOST_SHOWN) : []);
  const open = some.map((piece) => ({ ...piece, item: readItemRecord(piece['item']), holds: [] }));
  const read = readSaved(SAVED_HOUSE, { pieces: open }, []);
  return read ? houseOf(read).pieces : [];
}

export interface KeptYard {
  /** The town's map number. */
  readonly town: number;
  readonly building: number;
  readonly pieces: readonly PlacedPiece[];
}

/** The yards that a character's save tells of. */
export function yardsIn({ sections }: UnknownRecord): readonly KeptYard[] {
  const { holdings, furnishing } = recordOf(sections);
  const houses = recordOf(recordOf(furnishing)['houses']);
  const homes = recordsOf(recordOf(holdings)['homes']).slice(0, MOST_YARDS);
  return homes.flatMap(({ mapId, buildingKey }) => {
    const [town, building] = [intUpTo(mapId, LARGEST_KEY), intUpTo(buildingKey, LARGEST_KEY)];
    if (town === null || building === null) return [];
    const pieces = shown(houses[`yard:${town}:${building}`]);
    return pieces.length > 0 ? { town, building, pieces } : [];
  });
}

/** What the service tells of a town. */
export const readYards = (raw: unknown): readonly NeighbourYard[] =>
  recordsOf(recordOf(raw)['yards']).flatMap(({ building, owner, pieces }) => {
    const key = intUpTo(building, LARGEST_KEY);
    return key === null ? [] : { building: key, owner: textOf(owner), pieces: shown({ pieces }) };
  });
