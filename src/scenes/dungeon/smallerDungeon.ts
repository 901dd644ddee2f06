/** Smaller dungeons (an option): only the first block of a large dungeon, with its sides closed. */

import type { LocationRecord } from '../../assets/records';
import { isStoryPlace } from '../../quests/individuals';

/** Dungeons with up to this many blocks stay as they are. */
const MAX_BLOCKS = 5;
const FIRST = /(?:START|GATE)(\.\w+)$/;
/**
 * Blocks that close the three sides without the exit, one of them with the special room of the dungeon's
 * kind.
 */
const CLOSED = [
  { x: -1, z: 0, end: 'GREAT3' },
  { x: 0, z: 1, end: 'ENDS0' },
  { x: 1, z: 0, end: 'ENDS1' },
] as const;

/**
 * The location with a smaller dungeon. Unchanged if the main quest needs the whole dungeon or a block is
 * missing.
 */
export function smallerDungeon(
  location: LocationRecord,
  hasBlock: (name: string) => boolean,
): LocationRecord {
  const { dungeon, mapTableData } = location;
  const first = dungeon?.blocks.find(({ start }) => start);
  if (!dungeon || !first || dungeon.blocks.length <= MAX_BLOCKS || !FIRST.test(first.name)) return location;
  if (isStoryPlace(mapTableData.locationId)) return location;
  const closing = CLOSED.map(({ x, z, end }) => {
    return { name: first.name.replace(FIRST, `${end}$1`), x: first.x + x, z: first.z + z, start: false };
  });
  if (!closing.every(({ name }) => hasBlock(name))) return location;
  return { ...location, dungeon: { ...dungeon, blocks: [first, ...closing] } };
}
