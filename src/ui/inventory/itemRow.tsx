/** An item as a row in a list: picture, name, condition and weight. */

import type { ComponentChildren } from 'preact';
import { isArrow } from '../../rules/items/condition';
import { itemDyeColor } from '../../rules/items/equipRules';
import type { ItemRecord } from '../../rules/items/item';
import { templateOf } from '../../rules/items/templates';
import { itemWeight } from '../../rules/items/weight';
import { Picture } from '../parts/picture';
import { t } from '../words';
import { itemLabel, kilograms, rarityShown } from './itemWords';
import './rarity.css';

export function ItemPicture({ item }: { readonly item: ItemRecord }) {
  const template = templateOf(item.templateIndex);
  if (!template) return <span class="item-picture" />;
  const { playerTextureArchive: archive, playerTextureRecord: record } = template;
  return (
    <Picture
      class="item-picture"
      layers={[{ archive, record, frame: item.variant, dye: itemDyeColor(item) }]}
    />
  );
}

const ids = new WeakMap<ItemRecord, number>();
let nextId = 1;

/**
 * An id that stays the same for an item object, so that its row keeps its identity when the list is sorted.
 */
export function itemId(item: ItemRecord): number {
  const known = ids.get(item);
  if (known !== undefined) return known;
  ids.set(item, nextId);
  return nextId++;
}

export interface ItemRowProps {
  readonly item: ItemRecord;
  /** Shown at the right instead of the weight, for example a price. */
  readonly value?: ComponentChildren;
  readonly first?: boolean;
  /** It is in the basket. */
  readonly staged?: boolean;
  /** As for a `Button`. */
  readonly ignoresDoublePress?: boolean;
  onPress(): void;
  onSecond?(): void;
  onFocused?(): void;
  /** Starts to drag it. */
  onGrab?(press: PointerEvent): void;
}

export function ItemRow(props: ItemRowProps) {
  const { item, value, first, staged, ignoresDoublePress, onPress, onSecond, onFocused, onGrab } = props;
  const full = item.maxCondition ?? 0;
  const share = full > 0 && !isArrow(item) ? (item.currentCondition ?? 0) / full : null;
  const worn = typeof item.equipSlot === 'number';
  return (
    <button
      type="button"
      class={`choosable item${worn ? ' worn' : ''}${staged ? ' staged' : ''}`}
      data-rarity={rarityShown(item)}
      data-first={first ? '' : undefined}
      data-ignores-double-press={ignoresDoublePress ? '' : undefined}
      data-item={itemId(item)}
      data-tells={onFocused ? '' : undefined}
      aria-description={worn ? t('gear.isWorn') : staged ? t('trade.isChosen') : undefined}
      onFocus={onFocused}
      onClick={onPress}
      onPointerDown={onGrab}
      onContextMenu={(event) => {
        event.preventDefault();
        onSecond?.();
      }}
    >
      <ItemPicture item={item} />
      <span class="name">{itemLabel(item)}</span>
      {share !== null && share < 0.995 && (
        <span class="wear">
          <i style={{ width: `${Math.max(4, share * 100)}%` }} />
        </span>
      )}
      <span class="figure">{value ?? t('gear.weight', { kg: kilograms(itemWeight(item)) })}</span>
    </button>
  );
}
