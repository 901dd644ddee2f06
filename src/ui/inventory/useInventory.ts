/** The inventory's logic, shared by both skins: wear, use, take and give, also parts of a stack. */

import { useSignal } from '@preact/signals';
import type { Entity } from '../../rules/entity';
import { planCarryTransfer, planWagonTransfer } from '../../rules/items/carry';
import { displacedBy, slotsFor, unequipItem, wearRefusal } from '../../rules/items/equip';
import type { ItemRecord } from '../../rules/items/item';
import { makeGold } from '../../rules/items/makeItem';
import { dropGold, MAX_HELD, pickUp, putAway } from '../../rules/items/pack';
import { countOf } from '../../rules/items/stacks';
import { readySoundOf, weaponKind } from '../../rules/items/weapons';
import { isSettable } from '../../rules/loot/gems';
import { readSetting } from '../../systems/settings/settings';
import { announce } from '../announce';
import type { QuickShelf } from '../hud/quickKeys';
import { useNotice } from '../parts/notice';
import { playUiSound } from '../skin/uiSounds';
import { t } from '../words';
import { askAmount } from './askAmount';
import { type ItemTab, shownTab, sorted, tabOf } from './itemTabs';
import { displacedText, itemName, refusalText } from './itemWords';
import { askGemPlace, gemPlaces } from './setGem';
import { wearItem } from './wearItem';

/** The other container: remains, a chest, or the ground. */
export interface OtherStore {
  readonly title: string;
  readonly items: ItemRecord[];
  /** Items can only be taken. */
  readonly noStore?: boolean;
}

export interface InventoryHost {
  readonly entity: Entity;
  readonly other: OtherStore;
  /** Opened to loot the container, not to look at the pack. */
  readonly looting?: boolean;
  readonly quick: QuickShelf;
  /** The current weapon; null for bare fists. */
  weapon(): ItemRecord | null;
  /** The player's wagon is near enough to use. */
  readonly wagonAtHand: boolean;
  /** Uses an item: drinks, reads, equips or activates it. Returns a message, or null. */
  use(item: ItemRecord): string | null;
  /** Whether an item can be used other than by wearing it. */
  canUse(item: ItemRecord): boolean;
  /** Called after items were moved from or to the other container. */
  changed(): void;
  closed(): void;
}

const wearSound = (item: ItemRecord) =>
  weaponKind(item) ? readySoundOf(item) : item.group === 'Armor' ? 'EquipMaceOrHammer' : 'PickUp';

/** Plays a sound when gold is taken. */
const playGoldSound = ({ group }: ItemRecord) => {
  if (group === 'Currency' && readSetting('Audio', 'EnhancedSounds')) playUiSound('CoinsDrop');
};

/** For screen readers: others see the item move. */
const tell = (what: 'worn' | 'off' | 'taken' | 'put', item: ItemRecord) =>
  announce(t(`gear.heard.${what}`, { name: itemName(item) }));

export type Side = 'own' | 'other';
export type Filter = ItemTab | 'all';

export function useInventory(host: InventoryHost, close: () => void) {
  const { entity } = host;
  entity.wagonItems ??= [];
  const redraw = useSignal(0);
  const notice = useNotice();
  const filter = useSignal<Filter>('all');
  const focused = useSignal<{
    readonly item: ItemRecord;
    readonly side: Side;
    readonly place: number;
  } | null>(null);
  const onWagon = useSignal(false);
  void redraw.value;

  const wagon = onWagon.value && host.wagonAtHand;
  const other: OtherStore = wagon ? { title: t('gear.wagon'), items: entity.wagonItems ?? [] } : host.other;
  const tab = shownTab(entity.items, filter.value);
  const own = sorted(entity.items).filter((item) => tab === 'all' || tabOf(item) === tab);
  const theirs = sorted(other.items);

  const did = (text: string | null = null, refuses = false) => {
    notice.say(text ?? '', refuses);
    redraw.value++;
  };
  const refuse = (text: string | null) => did(text, true);
  const wear = (item: ItemRecord) => {
    if (typeof item.equipSlot === 'number') {
      unequipItem(entity, item);
      tell('off', item);
      did();
      return;
    }
    const refusal = wearRefusal(entity, item);
    if (refusal) {
      refuse(refusalText(refusal, item));
      return;
    }
    const displaced = displacedBy(entity, item);
    if (!wearItem(entity, item)) {
      did();
      return;
    }
    tell('worn', item);
    playUiSound(wearSound(item));
    did(displacedText(displaced));
  };
  const act = (item: ItemRecord) => {
    if (slotsFor(item).length > 0) wear(item);
    else if (isSettable(item) && gemPlaces(entity).length > 0) askGemPlace(entity, item, did);
    else did(host.use(item));
  };
  /** Takes as much as the player can carry. Returns true if some had to stay. */
  const load = (item: ItemRecord, wished = countOf(item)): boolean => {
    const { amount, short } = planCarryTransfer(entity, item, wished);
    if (amount > 0) {
      tell('taken', item);
      pickUp(entity, item, other.items, amount);
      playGoldSound(item);
    }
    return short;
  };
  const took = (stayed: boolean) => {
    if (!wagon) host.changed();
    refuse(stayed ? t('gear.tooHeavy') : null);
  };
  const take = (item: ItemRecord, wished?: number) => took(load(item, wished));
  const takeAll = () => {
    const stayed = [...other.items].filter((item) => load(item));
    took(stayed.length > 0);
    if (other.items.length === 0 && host.looting) close();
  };
  const storeRefusal = () => {
    if (other.noStore) return t('gear.noRoomThere');
    return !wagon && other.items.length >= MAX_HELD ? t('gear.chestFull') : null;
  };
  const give = (item: ItemRecord, wished = countOf(item)) => {
    const { amount, short } = wagon
      ? planWagonTransfer(other.items, item, wished)
      : { amount: wished, short: false };
    const refusal = storeRefusal();
    if (refusal) {
      refuse(refusal);
      return;
    }
    const moved = amount > 0 && putAway(entity, item, other.items, amount);
    if (moved) tell('put', item);
    if (!wagon) host.changed();
    refuse(amount > 0 && !moved ? t('gear.keepIt') : short ? t('gear.wagonFull') : null);
  };
  /** Drops gold, which has weight too. */
  const giveGold = () => {
    const refusal = storeRefusal();
    if (refusal) {
      refuse(refusal);
      return;
    }
    const lay = (wished: number) => {
      const { amount, short } = wagon
        ? planWagonTransfer(other.items, makeGold(wished))
        : { amount: wished, short: false };
      dropGold(entity, amount, other.items);
      if (!wagon) host.changed();
      refuse(short ? t('gear.wagonFull') : null);
    };
    askAmount(t('gear.gold', { gold: entity.gold }), entity.gold, lay, {
      deed: moveWord('own'),
      question: t('gear.howMuch'),
    });
  };
  const move = (item: ItemRecord, side: Side, wished?: number) =>
    side === 'own' ? give(item, wished) : take(item, wished);
  const some = () => {
    const at = focused.value;
    if (!at) return;
    const count = countOf(at.item);
    if (count === 1) move(at.item, at.side);
    else
      askAmount(itemName(at.item), count, (wished) => move(at.item, at.side, wished), {
        deed: moveWord(at.side),
      });
  };
  /** The label for moving an item: "drop" if the other side is the ground. */
  const moveWord = (side: Side) =>
    t(side === 'other' ? 'gear.take' : host.looting || wagon ? 'gear.put' : 'gear.drop');
  /** The label of a click on one of the player's own items. Items at the other side are taken. */
  const actWord = (item: ItemRecord) => {
    if (slotsFor(item).length === 0) return t('gear.use');
    return t(typeof item.equipSlot === 'number' ? 'gear.takeOff' : 'gear.wear');
  };

  return {
    entity,
    notice,
    tab,
    turnTo: (chosen: Filter) => (filter.value = chosen),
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
    takeAll,
    give,
    giveGold,
    move,
    moveWord,
    actWord,
    some,
  };
}
