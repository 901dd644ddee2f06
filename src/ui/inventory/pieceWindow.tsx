/** Shows one item, large: what an unidentified thing has turned out to be. */

import type { Entity } from '../../rules/entity';
import { slotsFor, wearRefusal } from '../../rules/items/equip';
import type { ItemRecord } from '../../rules/items/item';
import { Button } from '../parts/button';
import { Window } from '../parts/window';
import { showWindow } from '../parts/windowStack';
import { playUiSound } from '../skin/uiSounds';
import { t } from '../words';
import { Comparison } from './comparison';
import { ItemPicture } from './itemRow';
import { itemLines, itemName, rarityShown } from './itemWords';
import { wearItem } from './wearItem';
import './inventory.css';
import './pieceWindow.css';

/**
 * Opens a window on one item, with a sound picked by its rarity. showPiece plays the sound, then
 * has showWindow mount Piece with a function that closes it. Piece offers the wear button only if
 * the owner can put the item on now, and a press equips it, plays a sound and closes the window.
 */
const SOUNDS = {
  magic: 'MagicSavingthrow',
  rare: 'LevelUpGong',
  aetheric: 'LevelUpGong',
  gilded: 'LevelUpGong',
  legendary: 'LevelUpChoir',
} as const;

interface Props {
  readonly item: ItemRecord;
  readonly owner: Entity;
  readonly close: () => void;
}

function Piece({ item, owner, close }: Props) {
  const rarity = rarityShown(item);
  // Needs a slot that fits, an item not yet worn and no refusal for this owner. The typeof test
  // also counts slot 0 as worn, which a plain truth test would miss.
  const canWear =
    slotsFor(item).length > 0 && typeof item.equipSlot !== 'number' && !wearRefusal(owner, item);
  const wear = () => {
    wearItem(owner, item);
    playUiSound('EquipMaceOrHammer');
    close();
  };
  return (
    <Window
      title=""
      size="small"
      onClose={close}
      footer={canWear && <Button onPress={wear}>{t('gear.wear')}</Button>}
    >
      <div class="piece" data-rarity={rarity}>
        <div class="piece-picture">
          <ItemPicture item={item} />
        </div>
        {rarity && <p class="piece-rarity">{t(`reforge.rarity.${rarity}`)}</p>}
        <h2 class="name">{itemName(item)}</h2>
        <ul>
          {itemLines(item, owner).map((line) => (
            <li key={line}>{line}</li>
          ))}
        </ul>
        <Comparison wearer={owner} item={item} />
      </div>
    </Window>
  );
}

export const showPiece = (item: ItemRecord, owner: Entity): (() => void) => {
  // An item without a shown rarity gets the sound of a magic one.
  playUiSound(SOUNDS[rarityShown(item) ?? 'magic']);
  return showWindow((close) => <Piece item={item} owner={owner} close={close} />);
};
