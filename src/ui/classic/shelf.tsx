/** The shelves of the classic windows: two columns of items, filtered by one of four kinds. */

import type { ComponentChildren } from 'preact';
import type { Entity } from '../../rules/entity';
import type { ItemRecord } from '../../rules/items/item';
import { countOf } from '../../rules/items/stacks';
import { Comparison } from '../inventory/comparison';
import { ItemPicture, itemId } from '../inventory/itemRow';
import { type ItemTab, tabOf } from '../inventory/itemTabs';
import { itemLines, itemName } from '../inventory/itemWords';
import { t } from '../words';
import { ArtButton, ScrolledPlace } from './artWindow';
import { SHELVES_ART } from './folderArt';

/** The four filters of the classic window. */
export type Kind = 'tabArms' | 'tabMagic' | 'tabClothes' | 'tabIngredients';
/**
 * The order of the keys matters: KindButtons draws the buttons in it, and firstKind tries the
 * kinds in it. Each tab stands under one kind, so an item whose tab is 'potions' shows under
 * tabMagic and nowhere else. A tab missing from these lists would leave its items out of every
 * kind.
 */
const KINDS: Readonly<Record<Kind, readonly ItemTab[]>> = {
  tabArms: ['weapons', 'armor'],
  tabMagic: ['magic', 'potions'],
  tabClothes: ['clothing', 'books', 'valuables', 'misc'],
  tabIngredients: ['ingredients'],
};

/**
 * Keeps the order of the given items, so places on a shelf follow the order of the list it came
 * from.
 */
export const ofKind = (items: readonly ItemRecord[], kind: Kind): readonly ItemRecord[] =>
  items.filter((item) => KINDS[kind].includes(tabOf(item)));

/** The kind shown at first: one that has items. */
export const firstKind = (items: readonly ItemRecord[]): Kind =>
  (Object.keys(KINDS) as Kind[]).find((kind) => ofKind(items, kind).length > 0) ?? 'tabArms';

/**
 * The name of a kind serves three ends: the key, the part of the art, and the end of the word key,
 * as in gear.classic.tabArms. Renaming a kind means changing the art and the words too.
 */
export const KindButtons = (props: { readonly kind: Kind; onChoose(kind: Kind): void }) =>
  (Object.keys(KINDS) as Kind[]).map((part) => (
    <ArtButton
      key={part}
      art={SHELVES_ART}
      part={part}
      label={t(`gear.classic.${part}`)}
      chosen={props.kind === part}
      onPress={() => props.onChoose(part)}
    />
  ));

export function Shelf(props: {
  readonly part: 'own' | 'other';
  readonly items: readonly ItemRecord[];
  /**
   * Puts data-first on the button at place 0. An empty shelf has no such button, whatever this
   * says.
   */
  readonly first: boolean;
  readonly marked: (item: ItemRecord) => boolean;
  /**
   * The place counts from 0 within the items given here, not within the unfiltered belongings.
   */
  onFocused(item: ItemRecord, place: number): void;
  onPress(item: ItemRecord): void;
}) {
  const { part, items, first, marked, onFocused, onPress } = props;
  return (
    <ScrolledPlace art={SHELVES_ART} part={part} class="shelf">
      {items.map((item, place) => (
        <button
          key={itemId(item)}
          type="button"
          class={`choosable slot${marked(item) ? ' marked' : ''}`}
          aria-label={itemName(item)}
          data-first={first && place === 0 ? '' : undefined}
          data-tells=""
          onFocus={() => onFocused(item, place)}
          onClick={() => onPress(item)}
        >
          <ItemPicture item={item} />
          {countOf(item) > 1 && <b>{countOf(item)}</b>}
        </button>
      ))}
    </ScrolledPlace>
  );
}

/** Details of an item. They share one paragraph, so that the comparison is visible without scrolling. */
export function ItemPaper(props: {
  readonly item: ItemRecord;
  readonly wearer: Entity;
  readonly price?: string;
  readonly children?: ComponentChildren;
}) {
  const { item, wearer, price, children } = props;
  // The price leads the facts, and an absent or empty one adds no separator. With a price of "12"
  // and the lines "a" and "b", the second line reads "12 · a · b".
  const facts = [...(price ? [price] : []), ...itemLines(item, wearer)];
  return (
    <>
      {`${itemName(item)}\n${facts.join(' · ')}`}
      <Comparison wearer={wearer} item={item} />
      {children}
    </>
  );
}
