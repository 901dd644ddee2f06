/**
 * Which sprites are containers: the game's own chests, heaps and cupboards, and furniture in older data
 * folders.
 */

import { LOOT_ARCHIVE } from '../../core/codes/textures';

const FURNITURE = 410;
const CUPBOARDS = 418;
const OPENS: readonly number[] = [3, 4, 7, 8, 27, 32, 33, 34, 35, 37, 38, 50, 51];

/** One number for archive and record, for archives with at most 100 records. */
const flatId = (archive: number, record: number): number => archive * 100 + record;
export const flatRecordOf = (id: number): number => id % 100;

export const isContainerFlat = (id: number): boolean =>
  Math.floor(id / 100) === CUPBOARDS ||
  (Math.floor(id / 100) === FURNITURE && OPENS.includes(flatRecordOf(id)));

export const holdsThings = (flat: { readonly archive: number; readonly record: number }): boolean =>
  flat.archive === LOOT_ARCHIVE || (flat.record < 100 && isContainerFlat(flatId(flat.archive, flat.record)));

/** Text keys of the records of the loot archive. Heaps and remains have no name. */
const LOOT_NAMES: readonly (string | null)[] = [
  null,
  'combat.chest',
  'combat.chest',
  null,
  null,
  null,
  null,
  null,
  'decor.piece.wardrobe',
  'decor.piece.drawers',
  'decor.piece.bookshelf',
  'decor.piece.crate',
];

/** Text key of a container's name; null for a heap. */
export const containerName = (flat: { readonly archive: number; readonly record: number }): string | null =>
  flat.archive === LOOT_ARCHIVE ? (LOOT_NAMES[flat.record] ?? null) : 'combat.chest';
