/** Items that the player places as decoration. */

import { type ItemRecord, mayPartWith } from './item';
import { itemWorldTexture, templateOf } from './templates';

/** Archive and record of a sprite. */
export type FlatRef = readonly [archive: number, record: number];

export interface ItemPlacement {
  readonly flat: FlatRef;
  /** Placed items give no light. */
  readonly light: null;
  readonly item: ItemRecord;
}

/** Groups that cannot be placed. */
const NOT_PLACEABLE: readonly string[] = ['Currency', 'Deeds', 'Transportation', 'QuestItems'];

/** How an item is placed; null if it cannot be. `choice` overrides its sprite. */
export function itemDecorPlacement(item: ItemRecord | null, choice?: FlatRef): ItemPlacement | null {
  if (!item || !mayPartWith(item) || typeof item.equipSlot === 'number') return null;
  if (!templateOf(item.templateIndex) || NOT_PLACEABLE.includes(item.group)) return null;
  const flat = choice ?? itemWorldTexture(item);
  if (!flat) return null;
  const [archive, record] = flat;
  const isPicture = Number.isSafeInteger(archive) && Number.isSafeInteger(record);
  if (!isPicture || archive < 1 || archive > 99_999 || record < 0 || record > 511) return null;
  return { flat: [archive, record], light: null, item: { ...item, stackCount: 1 } };
}
