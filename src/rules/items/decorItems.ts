/** Things from the pack that are laid out to be looked at: each shows as the picture of itself. */

import type { ItemRecord } from './item';
import { itemWorldTexture, templateOf } from './templates';

/** A picture that stands by itself: archive and record. */
export type FlatRef = readonly [archive: number, record: number];

export interface ItemPlacement {
  readonly flat: FlatRef;
  /** What is laid out gives no light. */
  readonly light: null;
  readonly item: ItemRecord;
}

/** Money, deeds and beasts are no ornaments. */
const KEPT_OUT: readonly string[] = ['Currency', 'Deeds', 'Transportation', 'QuestItems'];

/** How a thing is laid out, or null for what stays in the pack; `choice` shows it as another picture. */
export function itemDecorPlacement(item: ItemRecord | null, choice?: FlatRef): ItemPlacement | null {
  if (!item || item.questItem || item.lent || typeof item.equipSlot === 'number') return null;
  if (!templateOf(item.templateIndex) || KEPT_OUT.includes(item.group)) return null;
  const flat = choice ?? itemWorldTexture(item);
  if (!flat) return null;
  const [archive, record] = flat;
  const isPicture = Number.isSafeInteger(archive) && Number.isSafeInteger(record);
  if (!isPicture || archive < 1 || archive > 99_999 || record < 0 || record > 511) return null;
  return { flat: [archive, record], light: null, item: { ...item, stackCount: 1 } };
}
