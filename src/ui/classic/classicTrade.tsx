/** A shop in the classic skin: the player's items on the left shelf, the shop's on the right. */

import { useSignal } from '@preact/signals';
import type { ItemRecord } from '../../rules/items/item';
import { countOf } from '../../rules/items/stacks';
import { PaperDoll } from '../inventory/paperDoll';
import type { Desk } from '../trade/desk';
import { t } from '../words';
import { ArtButton, ArtWindow, Place } from './artWindow';
import { SHELVES_ART } from './folderArt';
import { firstKind, ItemPaper, KindButtons, ofKind, Shelf } from './shelf';

/**
 * The desk owns the state of the trade; only the chosen kind is kept here. The window shares the
 * inventory's image, so its places are reused under other labels: `equip` closes the deal,
 * `remove` clears it, `wagon` calls `all`, `info` calls `some`, and `use` shows the price.
 */
export function ClassicTrade({ desk }: { readonly desk: Desk }) {
  const { title, customer, notice, staged, focused, own, shelves, first, sum } = desk;
  const { toggle, clear, some, all, deal, leave } = desk;
  // Derived from `first` when there is one, so that the window can open on the kind of that item.
  // The value is set once; after that the kind buttons change it.
  const kind = useSignal(firstKind(first ? [first] : []));
  const shown = focused.value;
  // A positive sum is what the player pays. A sum of -40 gives the `trade.get` text with 40 gold,
  // since the wording already carries the direction.
  const price = t(sum > 0 ? 'trade.pay' : 'trade.get', { gold: Math.abs(sum) });
  // Both shelves share these handlers: a click toggles the item, whichever side it is on, and the
  // mark means staged here, not worn as in the inventory.
  const shelf = {
    marked: (item: ItemRecord) => staged.value.has(item),
    onFocused: (item: ItemRecord) => (focused.value = item),
    onPress: toggle,
  };
  // Exactly one shelf gets `first`: the shop's if no item is given or the item is on its shelves,
  // otherwise the player's.
  const startsThere = !first || shelves.includes(first);
  // With nothing staged the deal button is disabled and the price is hidden, so a sum of 0 does
  // not appear as a price in an untouched window.
  const nothing = staged.value.size === 0;
  return (
    <ArtWindow art={SHELVES_ART} title={title} onClose={leave}>
      <KindButtons kind={kind.value} onChoose={(chosen) => (kind.value = chosen)} />
      <Shelf part="own" items={ofKind(own, kind.value)} first={!startsThere} {...shelf} />
      <Place art={SHELVES_ART} part="figure" class="figure">
        <PaperDoll entity={customer} />
      </Place>
      <Place art={SHELVES_ART} part="about" class="paper">
        {notice.text || (shown && <ItemPaper item={shown} wearer={customer} price={desk.valueText(shown)} />)}
      </Place>
      <ArtButton
        art={SHELVES_ART}
        part="wagon"
        label={desk.allText}
        disabled={own.length === 0}
        onPress={all}
      />
      {some && (
        <ArtButton
          art={SHELVES_ART}
          part="info"
          label={t('gear.some')}
          disabled={!shown || countOf(shown) === 1}
          onPress={some}
        />
      )}
      <ArtButton art={SHELVES_ART} part="equip" label={t('trade.deal')} disabled={nothing} onPress={deal} />
      <ArtButton
        art={SHELVES_ART}
        part="remove"
        label={desk.clearText}
        disabled={!desk.canClear}
        onPress={clear}
      />
      <Place art={SHELVES_ART} part="use" class="label">
        {!nothing && price}
      </Place>
      <Place art={SHELVES_ART} part="gold" class="label">
        {t('gear.gold', { gold: customer.gold })}
      </Place>
      <ArtButton art={SHELVES_ART} part="exit" label={t('menu.rail.exit')} onPress={leave} />
      <Shelf part="other" items={ofKind(shelves, kind.value)} first={startsThere} {...shelf} />
      <Place art={SHELVES_ART} part="weight" class="paper line">
        {t('trade.yours')}
      </Place>
      <Place art={SHELVES_ART} part="otherName" class="paper line">
        {title}
      </Place>
    </ArtWindow>
  );
}
