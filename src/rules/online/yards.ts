/** Yards of the shared world: what players have put before their houses, for everybody who comes by. */

import { type Loose, recordOf, recordsOf, textOf, wholeUpTo } from '../../core/loose';
import { type PlacedPiece, readHouse } from '../property/furnishings';

/** Of one yard others see no more pieces than these. */
const MOST_SHOWN = 100;
const YARD = /^yard:(\d+):(\d+)$/;

export interface NeighbourYard {
  /** The key of the house in its town. */
  readonly building: number;
  readonly owner: string;
  readonly pieces: readonly PlacedPiece[];
}

/** What lies in a chest is nobody's business. */
const shown = (house: unknown): readonly PlacedPiece[] =>
  readHouse(house)
    .pieces.slice(0, MOST_SHOWN)
    .map((piece) => ({ ...piece, holds: [] }));

export interface KeptYard {
  /** The town's map number. */
  readonly town: number;
  readonly building: number;
  readonly pieces: readonly PlacedPiece[];
}

/** The yards that a character's save tells of. */
export function yardsIn({ sections }: Loose): readonly KeptYard[] {
  const { holdings, furnishing } = recordOf(sections);
  const own = new Set(
    recordsOf(recordOf(holdings)['homes']).map(({ mapId, buildingKey }) => `yard:${mapId}:${buildingKey}`),
  );
  return Object.entries(recordOf(recordOf(furnishing)['houses'])).flatMap(([key, house]) => {
    const [, town, building] = YARD.exec(key) ?? [];
    if (town === undefined || !own.has(key)) return [];
    const pieces = shown(house);
    return pieces.length > 0 ? { town: Number(town), building: Number(building), pieces } : [];
  });
}

/** What the service tells of a town. */
export const readYards = (raw: unknown): readonly NeighbourYard[] =>
  recordsOf(recordOf(raw)['yards']).flatMap(({ building, owner, pieces }) => {
    const key = wholeUpTo(building, Number.MAX_SAFE_INTEGER);
    return key === null ? [] : { building: key, owner: textOf(owner), pieces: shown({ pieces }) };
  });
