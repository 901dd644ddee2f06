/** The inventory: the figure with its equipment, the pack, and the other container. */

import { useSignal } from '@preact/signals';
import { useLayoutEffect, useRef } from 'preact/hooks';
import { entityMaxEncumbrance } from '../../rules/combat/characterValues';
import type { Entity } from '../../rules/entity';
import { hasWagon, WAGON_CAPACITY } from '../../rules/items/carry';
import { slotsFor, wearRefusal } from '../../rules/items/equip';
import { wornArmour } from '../../rules/items/equipRules';
import type { ItemRecord } from '../../rules/items/item';
import { makeByName } from '../../rules/items/makeItem';
import { countOf } from '../../rules/items/stacks';
import { weaponKind } from '../../rules/items/weapons';
import { carriedWeight, itemWeight, weightOf } from '../../rules/items/weight';
import { fullWorth } from '../../rules/shops/prices';
import { engineText, numberText } from '../../text/textManager';
import { CombatFigures } from '../character/combatFigures';
import { SkinWindow } from '../classic/artWindow';
import { ClassicInventory } from '../classic/classicInventory';
import { SHELVES_ART } from '../classic/folderArt';
import { QuickKeyButton } from '../hud/quickKeys';
import { say } from '../notify';
import { Button } from '../parts/button';
import { KeyButton, KeyPrompt } from '../parts/keyPrompt';
import { NoticeLine } from '../parts/notice';
import { Bar } from '../parts/pieces';
import type { Tab } from '../parts/tabs';
import { Window } from '../parts/window';
import { showWindow } from '../parts/windowStack';
import { t } from '../words';
import { Comparison, HoverCard } from './comparison';
import { beginDrag, type DragHandlers } from './dragGhost';
import { ItemPicture, ItemRow, itemId } from './itemRow';
import { ITEM_TABS, TAB_PICTURES, tabOf } from './itemTabs';
import { buyersText, itemLines, itemName, kilograms, rarityShown, strengthText } from './itemWords';
import { SplitButton, TakeAllButton } from './moveButtons';
import { PaperDoll } from './paperDoll';
import { type Filter, type InventoryHost, type Side, useInventory } from './useInventory';
import './inventory.css';

/**
 * A full card for one item, with its lines worded for this wearer. The paragraph for the buyers
 * stays in place even if no shop buys the item, since buyersText then gives an empty string.
 * Inventory puts the card under the figure if another container fills the right column, and into
 * that column otherwise.
 */
const Details = ({ item, wearer }: { readonly item: ItemRecord; readonly wearer: Entity }) => (
  <div class="details">
    <div class="large">
      <ItemPicture item={item} />
    </div>
    <h3 class="name" data-rarity={rarityShown(item)}>
      {itemName(item)}
    </h3>
    <ul>
      {itemLines(item, wearer).map((line) => (
        <li key={line}>{line}</li>
      ))}
    </ul>
    <Comparison wearer={wearer} item={item} />
    <p>{buyersText(item)}</p>
  </div>
);

/** Damage or armour, weight and worth, below the heads of the list. */
const figuresOf = (item: ItemRecord) => (
  <span class="item-figures">
    <b>{strengthText(item)}</b>
    <span>{kilograms(itemWeight(item))}</span>
    <span>{numberText(fullWorth(item) * countOf(item))}</span>
  </span>
);

/**
 * Lays out the window around the state and deeds that useInventory hands out, and keeps only the
 * list element and the turned figure for itself. Rows are drawn from own and theirs, while the
 * tabs and the check of the focused item look at entity.items and other.items. Pressing, dragging
 * and the footer buttons all end in the same deeds, so a rule for moving or wearing belongs there
 * and not in the markup.
 */
function Inventory({ host, close }: { readonly host: InventoryHost; readonly close: () => void }) {
  const deeds = useInventory(host, close);
  const {
    entity,
    notice,
    tab,
    turnTo,
    focused,
    onWagon,
    wagon,
    other,
    own,
    theirs,
    did,
    wear,
    act,
    take,
    giveGold,
    takeAll,
    move,
    moveWord,
    actWord,
    some,
  } = deeds;
  // Holds the element around both lists, so that the effect below searches for rows in this window
  // only.
  const lists = useRef<HTMLDivElement>(null);
  /** The figure's back side, with combat figures. */
  const turned = useSignal(false);

  // Focus follows an item to its new place in the list. If the item is gone, the one that replaced it gets
  // the focus.
  useLayoutEffect(() => {
    // The effect has no dependency list and so runs after each render of this component, because a
    // row can vanish with any of them.
    const { current: element } = lists;
    const at = focused.value;
    // Focus drops to the body when the focused row is removed. If it is anywhere else, the player
    // has put it there and it must not be stolen. An inert ancestor means that nothing in here can
    // take the focus now.
    if (!at || !element || document.activeElement !== document.body || element.closest('[inert]')) return;
    const beside = element.querySelectorAll<HTMLElement>(`.${at.side} .item`);
    // Tries the same item first, then its old place, then the first item in either list. If the
    // last of five rows (place 4) is gone, four are left and Math.min(4, 3) picks the new last
    // row. In an empty list the index is -1, which finds nothing, so the third choice applies.
    const next =
      element.querySelector<HTMLElement>(`.${at.side} [data-item="${itemId(at.item)}"]`) ??
      beside[Math.min(at.place, beside.length - 1)] ??
      element.querySelector<HTMLElement>('.item');
    // The focus event calls the row's onFocused, which records the new item and place. The run
    // after that stops at the check above, as the body no longer has the focus. Without
    // preventScroll the browser could scroll the list to the row.
    next?.focus({ preventScroll: true });
  });

  // Tells a drag what a drop would do in each zone, and does it. The zones are the data-drop
  // values in the markup below: figure, own and other.
  const dragOf = (item: ItemRecord, side: Side): DragHandlers => ({
    // A text names the deed. Null stands for a refusal: an item that cannot be worn, or a
    // container that stores nothing. Undefined means that there is nothing to do, outside all
    // zones or over the list that the item comes from.
    actionAt: (zone) => {
      if (zone === 'figure') return wearRefusal(entity, item) ? null : t('gear.wear');
      if (zone === undefined || zone === side) return undefined;
      if (zone === 'other' && other.noStore) return null;
      return moveWord(side);
    },
    drop: (zone) => {
      if (zone === 'figure') {
        // An item from the other container has to be in the pack before it can be worn, so take
        // comes first.
        if (side === 'other') take(item);
        // Goes on only if this very object is now among the entity's items, so a take that did not
        // bring it ends here. A worn item dropped on the figure again stays as it is.
        if (entity.items.includes(item) && typeof item.equipSlot !== 'number') wear(item);
      } else if (zone !== undefined && zone !== side) move(item, side);
    },
  });

  // Builds the rows of one side. The place recorded on focus is the index in the list as drawn,
  // which the focus effect relies on. Just one side can have a first row: the container when
  // looting, otherwise the pack. Rows of the other side get no value and so show their weight.
  const rows = (items: readonly ItemRecord[], side: Side) =>
    items.map((item, place) => (
      <ItemRow
        key={itemId(item)}
        item={item}
        first={place === 0 && side === (host.looting ? 'other' : 'own')}
        value={side === 'own' ? figuresOf(item) : undefined}
        onFocused={() => (focused.value = { item, side, place })}
        onPress={() => (side === 'own' ? act(item) : take(item))}
        onSecond={() => move(item, side)}
        onGrab={(press) => beginDrag(press, dragOf(item, side))}
      />
    ));
  // Only kinds that the entity carries get a tab; what lies in the other container adds none. The
  // order comes from ITEM_TABS, not from the pack: armour followed by a sword gives all, weapons,
  // armor.
  const present = new Set(entity.items.map(tabOf));
  const tabs: Tab<Filter>[] = [
    { id: 'all' as const, label: t('gear.tab.all') },
    ...ITEM_TABS.filter((id) => present.has(id)).map((id) => ({
      id,
      label: t(`gear.tab.${id}`),
      picture: <ItemPicture item={makeByName(TAB_PICTURES[id])} />,
    })),
  ];
  // The sums and the bar count as overloaded only above this figure; a weight exactly equal to it
  // is still fine.
  const most = entityMaxEncumbrance(entity);
  const weight = carriedWeight(entity);
  const { value: last } = focused;
  // The focused item may have been moved or used up since, so it counts only while it is still on
  // the side where it had the focus. An item just moved from the pack still has the side own but
  // is no longer in entity.items, which gives null until a row gets the focus again.
  const at = last && (last.side === 'own' ? entity.items : other.items).includes(last.item) ? last : null;
  // As at and isOwn are both constants, TypeScript knows that at is not null wherever isOwn holds,
  // so the footer can read at.item directly.
  const isOwn = at?.side === 'own';
  // The button that switches to the wagon and back needs both a wagon at hand and one that the
  // entity owns. It appears even if no other container is shown.
  const hasCart = host.wagonAtHand && hasWagon(entity);
  /** Otherwise there is room for the details. */
  const hasOther = host.looting || wagon || other.items.length > 0;
  const sheet = (
    <Window
      title={host.looting ? host.other.title : t('keys.action.inventory')}
      size="large"
      tabs={{ list: tabs, active: tab, hidesLabels: true, onSelect: turnTo }}
      action="inventory"
      onClose={close}
      footer={
        <>
          {isOwn && (
            <span class="prompt">
              <KeyPrompt does="choose" /> {actWord(at.item)}
            </span>
          )}
          <KeyButton
            does="put"
            disabled={!at}
            label={moveWord(at?.side ?? 'own')}
            onPress={() => at && move(at.item, at.side)}
          />
          <SplitButton item={at?.item} onPress={some} />
          {isOwn && slotsFor(at.item).length > 0 && host.canUse(at.item) && (
            <KeyButton does="use" label={t('gear.use')} onPress={() => did(host.use(at.item))} />
          )}
          <QuickKeyButton shelf={host.quick} thing={isOwn ? at.item : null} showMessage={did} />
          {hasOther && <TakeAllButton looting={host.looting} items={other.items} onPress={takeAll} />}
          <NoticeLine of={notice} />
        </>
      }
    >
      <div class={hasOther ? 'inventory with-other' : 'inventory'} ref={lists}>
        <div class="figure-side" data-drop="figure">
          {turned.value ? (
            <div class="back">
              <h3>{t('stats.title')}</h3>
              <CombatFigures entity={entity} weapon={host.weapon()} />
            </div>
          ) : (
            <PaperDoll entity={entity} />
          )}
          <p class="sums">
            <span title={wornArmour(entity).title}>
              {t('gear.armour', { value: wornArmour(entity).figure })}
            </span>
            <span class={weight > most ? 'trouble' : ''}>
              {t(weight > most ? 'gear.overloaded' : 'gear.burdenOf', { kg: kilograms(weight), most })}
            </span>
          </p>
          <Bar value={weight} max={most} label={t('gear.burden')} kind={weight > most ? 'health' : 'plain'} />
          {hasOther && !turned.value && at && <Details item={at.item} wearer={entity} />}
          <div class="buttons">
            <Button
              title={t(turned.value ? 'stats.flip.toFront' : 'stats.flip.toBack')}
              onPress={() => (turned.value = !turned.value)}
            >
              {t(turned.value ? 'stats.flip.paperdoll' : 'stats.flip.stats')}
            </Button>
            <Button title={t('gear.layGold')} disabled={entity.gold === 0} onPress={giveGold}>
              {t('gear.gold', { gold: entity.gold })}
            </Button>
          </div>
        </div>
        <div class="own list" data-drop="own">
          <p class="heads">
            <span>{t('gear.head.name')}</span>
            <span class="item-figures">
              <span>{t('gear.head.strength')}</span>
              <span>{t('gear.head.weight')}</span>
              <span>{t('gear.head.worth')}</span>
            </span>
          </p>
          <div class="rows">{rows(own, 'own')}</div>
        </div>
        <div class="other list" data-drop="other">
          {(hasOther || hasCart) && (
            <header>
              <h3>{hasOther && other.title}</h3>
              {hasCart && (
                <Button onPress={() => (onWagon.value = !onWagon.value)}>
                  {t(onWagon.value ? 'gear.toOther' : 'gear.toWagon')}
                </Button>
              )}
            </header>
          )}
          {wagon && (
            <p class="sums">
              {t('gear.burdenOf', { kg: kilograms(weightOf(other.items)), most: WAGON_CAPACITY })}
            </p>
          )}
          {hasOther ? (
            <div class="rows">
              {rows(theirs, 'other')}
              {theirs.length === 0 && <p class="nothing">{t('gear.nothing')}</p>}
            </div>
          ) : (
            at && <Details item={at.item} wearer={entity} />
          )}
        </div>
      </div>
    </Window>
  );
  // With the figure turned and another container open, neither place for the details is free, so a
  // hover card shows them instead.
  return (
    <>
      {sheet}
      {turned.value && hasOther && <HoverCard items={[...own, ...theirs]} wearer={entity} />}
    </>
  );
}

/**
 * The slot is tested by its type and not by its truth, so that slot 0 counts as worn too.
 */
const drawnWeapons = ({ items }: Entity) =>
  items.filter((item) => typeof item.equipSlot === 'number' && weaponKind(item));

/**
 * Opens the window in the classic or the enhanced look, both on the same host, and hands back what
 * showWindow returns.
 */
export function mountEnhancedInventory(host: InventoryHost): () => void {
  // Remembers the item objects that are in hand on opening. If the player opens with a sword and
  // closes with the same sword and a dagger, only the dagger is announced. A weapon put away and
  // drawn again meanwhile stays silent.
  const drawn = new Set(drawnWeapons(host.entity));
  return showWindow(
    (close) => (
      <SkinWindow
        window="inventory"
        art={SHELVES_ART}
        classic={<ClassicInventory host={host} close={close} />}
        enhanced={<Inventory host={host} close={close} />}
      />
    ),
    () => {
      for (const item of drawnWeapons(host.entity)) {
        const name = itemName(item);
        if (!drawn.has(item)) say(engineText('equippingWeapon', t('gear.equipping', { name }), name));
      }
      host.closed();
    },
  );
}
