/** Great dungeons for short evenings: the first square, with all its sides closed, and nothing beyond. */

import type { LocationRecord } from '../../assets/records';
import { isStoryPlace } from '../../quests/individuals';

/** Squares of a dungeon that is small enough as it is. */
const MOST = 5;
const FIRST = /(?:START|GATE)(\.\w+)$/;
/** What closes the sides that do not lead out, among it the room that only its kind has. */
const CLOSED = [
  { x: -1, z: 0, end: 'GREAT3' },
  { x: 0, z: 1, end: 'ENDS0' },
  { x: 1, z: 0, end: 'ENDS1' },
] as const;

/** The same place with a smaller dungeon; unchanged where a story needs all of it, or where nothing fits. */
export function smallerDungeon(
  location: LocationRecord,
  hasBlock: (name: string) => boolean,
): LocationRecord {
  const { dungeon, mapTableData } = location;
  const first = dungeon?.blocks.find(({ start }) => start);
  if (!dungeon || !first || dungeon.blocks.length <= MOST || !FIRST.test(first.name)) return location;
  if (isStoryPlace(mapTableData.locationId)) return location;
  const closing = CLOSED.map(({ x, z, end }) => {
    return { name: first.name.replace(FIRST, `${end}$1`), x: first.x + x, z: first.z + z, start: false };
  });
  if (!closing.every(({ name }) => hasBlock(name))) return location;
  return { ...location, dungeon: { ...dungeon, blocks: [first, ...closing] } };
}
