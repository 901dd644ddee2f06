/** A piece in its frame, which tells its rarity by its colour. */

import type { ItemRecord } from '../../rules/items/item';
import { templateOf } from '../../rules/items/templates';
import { ItemPicture } from './itemRow';
import { itemName } from './itemWords';

/** The first letters of the first two words, for a thing of which there is no picture. */
export const pieceInitials = (name: string): string =>
  name
    .trim()
    .split(/\s+/)
    .slice(0, 2)
    .map((word) => word.charAt(0).toUpperCase())
    .join('');

export const PieceTile = ({ item }: { readonly item: ItemRecord }) => (
  <span class="piece-frame" data-rarity={item.rarity}>
    <span class="piece-tile">
      {templateOf(item.templateIndex) ? <ItemPicture item={item} /> : pieceInitials(itemName(item))}
    </span>
  </span>
);
