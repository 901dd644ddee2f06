/** Which pictures hold things: chests, heaps and cupboards of this game, and the furniture that older folders have for it. */

import { LOOT_ARCHIVE } from '../../core/codes/textures';

const FURNITURE = 410;
const CUPBOARDS = 418;
const OPENS: readonly number[] = [3, 4, 7, 8, 27, 32, 33, 34, 35, 37, 38, 50, 51];

/** One number for a picture, where archives have no more than a hundred. */
const flatId = (archive: number, record: number): number => archive * 100 + record;
export const flatRecordOf = (id: number): number => id % 100;

export const isContainerFlat = (id: number): boolean =>
  Math.floor(id / 100) === CUPBOARDS ||
  (Math.floor(id / 100) === FURNITURE && OPENS.includes(flatRecordOf(id)));

export const holdsThings = (flat: { readonly archive: number; readonly record: number }): boolean =>
  flat.archive === LOOT_ARCHIVE || (flat.record < 100 && isContainerFlat(flatId(flat.archive, flat.record)));
