/** The inventory as the old game drew it: two shelves of pictures, the figure between them, and what a press does. */

import { useSignal } from '@preact/signals';
import { entityMaxEncumbrance } from '../../rules/combat/formulas';
import { hasWagon } from '../../rules/items/carry';
import { slotsFor } from '../../rules/items/equip';
import type { ItemRecord } from '../../rules/items/item';
import { countOf } from '../../rules/items/stacks';
import { carriedWeight } from '../../rules/items/weight';
import { ItemPicture, itemId } from '../inventory/itemRow';
import { type ItemTab, sorted, tabOf } from '../inventory/itemTabs';
import { itemLines, itemName, kilograms } from '../inventory/itemWords';
import { PaperDoll } from '../inventory/paperDoll';
import { type InventoryHost, useInventory } from '../inventory/useInventory';
import { t } from '../words';
import { ArtButton, ArtWindow, Place, ScrolledPlace } from './artWindow';

const ART = 'INVE00I0';

/** The four kinds by which the old window lists things. */
const KINDS: Readonly<Record<string, readonly ItemTab[]>> = {
  tabArms: ['weapons', 'armor'],
  tabMagic: ['magic', 'potions'],
  tabClothes: ['clothing', 'books', 'valuables', 'misc'],
  tabIngredients: ['ingredients'],
};

/** What a press on a thing does. */
const MODES = ['equip', 'remove', 'use', 'info'] as const;
type Mode = (typeof MODES)[number];

function Shelf(props: {
  readonly part: 'own' | 'other';
  readonly items: readonly ItemRecord[];
  readonly first: boolean;
  onLight(item: ItemRecord, place: number): void;
  onPress(item: ItemRecord): void;
}) {
  const { part, items, first, onLight, onPress } = props;
  return (
    <ScrolledPlace art={ART} part={part} class="shelf">
      {items.map((item, place) => (
        <button
          key={itemId(item)}
          type="button"
          class={`choosable slot${typeof item.equipSlot === 'number' ? ' worn' : ''}`}
          aria-label={itemName(item)}
          data-first={first && place === 0 ? '' : undefined}
          onFocus={() => onLight(item, place)}
          onClick={() => onPress(item)}
        >
          <ItemPicture item={item} />
          {countOf(item) > 1 && <b>{countOf(item)}</b>}
        </button>
      ))}
    </ScrolledPlace>
  );
}

export function ClassicInventory({
  host,
  close,
}: {
  readonly host: InventoryHost;
  readonly close: () => void;
}) {
  const { entity, notice, lit, onWagon, other, did, wear, take, give } = useInventory(host, close);
  const kind = useSignal('tabArms');
  const mode = useSignal<Mode>('equip');
  const own = sorted(entity.items).filter((item) => KINDS[kind.value]?.includes(tabOf(item)));
  const shown = lit.value?.item;
  const press = (item: ItemRecord) => {
    if (mode.value === 'remove') give(item);
    else if (mode.value === 'use') did(host.use(item));
    else if (mode.value === 'equip' && slotsFor(item).length > 0) wear(item);
    else if (mode.value === 'equip') did(host.use(item));
  };
  return (
    <ArtWindow art={ART} title={t('keys.action.inventory')} action="inventory" onClose={close}>
      {Object.keys(KINDS).map((part) => (
        <ArtButton
          key={part}
          art={ART}
          part={part}
          label={t(`gear.classic.${part}`)}
          chosen={kind.value === part}
          onPress={() => (kind.value = part)}
        />
      ))}
      <Shelf
        part="own"
        items={own}
        first={!host.looting}
        onLight={(item, place) => (lit.value = { item, side: 'own', place })}
        onPress={press}
      />
      <Place art={ART} part="figure" class="figure">
        <PaperDoll entity={entity} />
      </Place>
      <Place art={ART} part="about" class="paper">
        {notice.value || (shown && [itemName(shown), ...itemLines(shown, entity)].join('\n'))}
      </Place>
      <ArtButton
        art={ART}
        part="wagon"
        label={t('gear.wagon')}
        chosen={onWagon.value}
        disabled={!host.wagonAtHand || !hasWagon(entity)}
        onPress={() => (onWagon.value = !onWagon.value)}
      />
      {MODES.map((part) => (
        <ArtButton
          key={part}
          art={ART}
          part={part}
          label={t(`gear.classic.${part}`)}
          chosen={mode.value === part}
          onPress={() => (mode.value = part)}
        />
      ))}
      <Place art={ART} part="gold" class="label">
        {t('gear.gold', { gold: entity.gold })}
      </Place>
      <ArtButton art={ART} part="exit" label={t('menu.rail.exit')} onPress={close} />
      <Shelf
        part="other"
        items={sorted(other.items)}
        first={host.looting === true}
        onLight={(item, place) => (lit.value = { item, side: 'other', place })}
        onPress={(item) => mode.value !== 'info' && take(item)}
      />
      <Place art={ART} part="weight" class="paper line">
        {t('gear.burdenOf', { kg: kilograms(carriedWeight(entity)), most: entityMaxEncumbrance(entity) })}
      </Place>
      <Place art={ART} part="otherName" class="paper line">
        {other.title}
      </Place>
    </ArtWindow>
  );
}
