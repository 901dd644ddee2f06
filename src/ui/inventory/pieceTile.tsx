/** An item in a frame whose colour shows its rarity. */

import type { ItemRecord } from '../../rules/items/item';
import { templateOf } from '../../rules/items/templates';
import { firstLetter } from '../../text/graphemes';
import { ItemPicture } from './itemRow';
import { itemName, rarityShown } from './itemWords';

/** Initials of the first two words, for items without a picture. */
export const pieceInitials = (name: string): string =>
  name
    .trim()
    .split(/\s+/)
    .slice(0, 2)
    .map((word) => firstLetter(word).toUpperCase())
    .join('');

export const PieceTile = ({ item }: { readonly item: ItemRecord }) => (
  <span class="piece-frame" data-rarity={rarityShown(item)}>
    <span class="piece-tile">
      {templateOf(item.templateIndex) ? <ItemPicture item={item} /> : pieceInitials(itemName(item))}
    </span>
  </span>
);
