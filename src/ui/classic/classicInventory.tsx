/**
 * The inventory in the classic skin: two shelves, the figure between them, and buttons for what a click does.
 */

import { useSignal } from '@preact/signals';
import { entityMaxEncumbrance } from '../../rules/combat/characterValues';
import { hasWagon } from '../../rules/items/carry';
import { slotsFor } from '../../rules/items/equip';
import type { ItemRecord } from '../../rules/items/item';
import { carriedWeight } from '../../rules/items/weight';
import { QuickKeys } from '../hud/quickKeys';
import { sorted } from '../inventory/itemTabs';
import { buyersText, kilograms } from '../inventory/itemWords';
import { SplitButton, TakeAllButton } from '../inventory/moveButtons';
import { PaperDoll } from '../inventory/paperDoll';
import { type InventoryHost, useInventory } from '../inventory/useInventory';
import { t } from '../words';
import { ArtButton, ArtWindow, Place } from './artWindow';
import { SHELVES_ART } from './folderArt';
import { firstKind, ItemPaper, KindButtons, ofKind, Shelf } from './shelf';

/** What a click on an item does. */
const MODES = ['equip', 'remove', 'use', 'info'] as const;
/**
 * Each mode is also the name of a button's place and the end of its text key `gear.classic.…`. A
 * new mode therefore needs a row for this window in `windows.csv`, or `placeOf` throws while
 * rendering.
 */
type Mode = (typeof MODES)[number];

/**
 * Tests the type and not the truth of the value, so that an item in slot 0 also counts as worn.
 */
const isWorn = (item: ItemRecord) => typeof item.equipSlot === 'number';

/**
 * `useInventory` holds the items and the moves between the two sides; this component adds the
 * chosen kind and the click mode. Both shelves write `focused` together with the side, and the
 * item's paper and the split button read it from there. The quick keys take the focused item only
 * if it is from the player's own side.
 */
export function ClassicInventory({
  host,
  close,
}: {
  readonly host: InventoryHost;
  readonly close: () => void;
}) {
  const deeds = useInventory(host, close);
  const { entity, notice, focused, onWagon, other, did, act, take, takeAll, some, give, giveGold } = deeds;
  // Worked out once, when the window opens: from the other side's items when looting, otherwise
  // from the player's. Later changes come only from the kind buttons.
  const kind = useSignal(firstKind(host.looting ? other.items : entity.items));
  const mode = useSignal<Mode>('equip');
  // The kind filters just this shelf; the other one shows its items of every kind, sorted.
  const own = ofKind(sorted(entity.items), kind.value);
  const shown = focused.value?.item;
  // Handles clicks on the player's own shelf. The other shelf has its own handler, which takes the
  // item in every mode except `info`.
  const press = (item: ItemRecord) => {
    // The order of the cases matters. In `use` mode an item that fits at least one slot goes to
    // `host.use`, and the result to `did`; an item without slots falls through to `act`, just as
    // in `equip` mode. In `info` mode a click does nothing, because focusing the item has already
    // put it on the paper.
    if (mode.value === 'remove') give(item);
    else if (mode.value === 'use' && slotsFor(item).length > 0) did(host.use(item));
    else if (mode.value !== 'info') act(item);
  };
  return (
    <ArtWindow art={SHELVES_ART} title={t('keys.action.inventory')} action="inventory" onClose={close}>
      <KindButtons kind={kind.value} onChoose={(chosen) => (kind.value = chosen)} />
      <Shelf
        part="own"
        items={own}
        first={!host.looting}
        marked={isWorn}
        onFocused={(item, place) => (focused.value = { item, side: 'own', place })}
        onPress={press}
      />
      <Place art={SHELVES_ART} part="figure" class="figure">
        <PaperDoll entity={entity} />
      </Place>
      <Place art={SHELVES_ART} part="about" class="paper">
        {notice.text ||
          (shown && (
            <ItemPaper item={shown} wearer={entity}>
              <div>{buyersText(shown)}</div>
            </ItemPaper>
          ))}
        <QuickKeys
          shelf={host.quick}
          thing={focused.value?.side === 'own' ? focused.value.item : null}
          showMessage={did}
        />
      </Place>
      <ArtButton
        art={SHELVES_ART}
        part="wagon"
        label={t('gear.wagon')}
        chosen={onWagon.value}
        disabled={!host.wagonAtHand || !hasWagon(entity)}
        onPress={() => (onWagon.value = !onWagon.value)}
      />
      {MODES.map((part) => (
        <ArtButton
          key={part}
          art={SHELVES_ART}
          part={part}
          label={t(`gear.classic.${part}`)}
          chosen={mode.value === part}
          onPress={() => (mode.value = part)}
        />
      ))}
      <ArtButton
        art={SHELVES_ART}
        part="gold"
        label={t('gear.gold', { gold: entity.gold })}
        disabled={entity.gold === 0}
        onPress={giveGold}
      />
      <ArtButton art={SHELVES_ART} part="exit" label={t('menu.rail.exit')} onPress={close} />
      <Shelf
        part="other"
        items={sorted(other.items)}
        first={host.looting === true}
        marked={isWorn}
        onFocused={(item, place) => (focused.value = { item, side: 'other', place })}
        onPress={(item) => mode.value !== 'info' && take(item)}
      />
      <Place art={SHELVES_ART} part="weight" class="paper line">
        {t('gear.burdenOf', { kg: kilograms(carriedWeight(entity)), most: entityMaxEncumbrance(entity) })}
        <SplitButton item={shown} onPress={some} />
        <TakeAllButton looting={host.looting} items={other.items} onPress={takeAll} />
      </Place>
      <Place art={SHELVES_ART} part="otherName" class="paper line">
        {other.title}
      </Place>
    </ArtWindow>
  );
}
