/**
 * How equipping an item would change the player's figures. Shown next to the item in the pack, in shops and
 * in chests.
 */

import { useSignal } from '@preact/signals';
import { useEffect, useLayoutEffect, useRef } from 'preact/hooks';
import { ATTRIBUTES, type Entity, SKILLS } from '../../rules/entity';
import { type Change, compareWorn, type Figure } from '../../rules/items/compare';
import type { ItemRecord } from '../../rules/items/item';
import { input } from '../../systems/input/input';
import { getPref } from '../../systems/settings/uiPrefs';
import { attributeName, skillName } from '../character/characterWords';
import { t } from '../words';
import { itemId } from './itemRow';
import { itemLines, itemName, rarityShown, refusalText } from './itemWords';

/**
 * Only for these groups does the comparison say outright that nothing would change.
 */
const COMBAT_GROUPS: readonly ItemRecord['group'][] = ['Weapons', 'Armor'];

/**
 * Uses some() because includes() on a list of Name would not accept a plain string.
 */
const isOneOf = <Name extends string>(names: readonly Name[], name: string): name is Name =>
  names.some((known) => known === name);

/**
 * The two guards narrow the type step by step, so that only figures with a text under gear.figure
 * reach the last case.
 */
function figureName(figure: Figure): string {
  if (isOneOf(ATTRIBUTES, figure)) return attributeName(figure);
  return isOneOf(SKILLS, figure) ? skillName(figure) : t(`gear.figure.${figure}`);
}

/**
 * A higher figure counts as better: from 10 to 12 is marked better, from 12 to 10 worse.
 */
const Line = ({ change: { figure, now, then } }: { readonly change: Change }) => (
  <li class={then > now ? 'better' : 'worse'}>
    {figureName(figure)} <span>{t('gear.change', { now, then })}</span>
  </li>
);

export function Comparison({ wearer, item }: { readonly wearer: Entity; readonly item: ItemRecord }) {
  const compared = compareWorn(wearer, item);
  if (!compared) return null;
  const { refusal, displaced, changes } = compared;
  // For other items the figures matter only if something changes.
  const isSame = changes.length === 0 && !refusal && COMBAT_GROUPS.includes(item.group);
  return (
    <ul class="comparison">
      {refusal && <li class="refused">{refusalText(refusal, item)}</li>}
      {displaced.map((other) => (
        <li key={itemId(other)} class="refused">
          {t('gear.displaces', { name: itemName(other) })}
        </li>
      ))}
      {changes.map((change) => (
        <Line key={change.figure} change={change} />
      ))}
      {isSame && <li>{t('gear.noChange')}</li>}
    </ul>
  );
}

/** Milliseconds for which the pointer must rest on an item before its card appears. */
const HOVER_DELAY_MS = 220;

/** A card for the item under the pointer, where the window has no room for its details. Beside the list. */
export function HoverCard(props: { readonly items: readonly ItemRecord[]; readonly wearer: Entity }) {
  // Holds the item together with the list's rectangle and the pointer's height, both taken at the
  // last move before the card appeared.
  const shown = useSignal<{ readonly item: ItemRecord; readonly list: DOMRect; readonly y: number } | null>(
    null,
  );
  // The effect below runs once and would keep seeing the first list; through the ref its listener
  // finds the current one.
  const items = useRef(props.items);
  items.current = props.items;
  const card = useRef<HTMLDivElement>(null);
  // The preference is read only on mounting, so changing it has no effect on a card that is
  // already mounted.
  useEffect(() => {
    if (!getPref('itemHover')) return;
    let timer = 0;
    const stop = new AbortController();
    // Also cancels a card that is still waiting for its delay.
    const hide = () => {
      clearTimeout(timer);
      shown.value = null;
    };
    const follow = ({ target, clientY: y, pointerType, buttons }: PointerEvent) => {
      const row = (target as Element).closest?.<HTMLElement>('[data-item]');
      const list = row?.parentElement?.getBoundingClientRect();
      const id = row?.dataset['item'];
      // Data attributes are strings, so the id is converted before comparing.
      const item = items.current.find((one) => String(itemId(one)) === id);
      // An open card stays while the pointer moves within its row. Before it opens, each move gets
      // past this line and restarts the delay, so the pointer really has to rest.
      if (item && item === shown.value?.item) return;
      hide();
      // A pressed button means a drag or a click, during which no card should open.
      if (!item || !list || pointerType === 'touch' || buttons !== 0) return;
      timer = window.setTimeout(() => (shown.value = { item, list, y }), HOVER_DELAY_MS);
    };
    window.addEventListener('pointermove', follow, { signal: stop.signal });
    window.addEventListener('pointerdown', hide, { signal: stop.signal });
    const unheard = input.deviceChanged.on(hide);
    return () => {
      stop.abort();
      clearTimeout(timer);
      unheard();
    };
  }, []);
  const at = shown.value;
  // To the right of the list if there is room, but always on the screen.
  useLayoutEffect(() => {
    // Runs before painting, since the card's size is known only once it is in the document, and it
    // would otherwise flash in the wrong place.
    const { current: element } = card;
    if (!element || !at) return;
    const { offsetWidth: width, offsetHeight: height } = element;
    const { left, right } = at.list;
    // With a list from 100 to 500, a card 300 wide and a screen of 700, the right side would end
    // at 800; the left side gives -200, which is raised to 4.
    element.style.left = `${Math.max(4, right + width > innerWidth ? left - width : right)}px`;
    // The outer maximum wins, so a card taller than the screen keeps its top visible.
    element.style.top = `${Math.max(4, Math.min(at.y, innerHeight - height - 4))}px`;
  }, [at]);
  // An item that has left the list, for example by being sold, loses its card at the next
  // rendering.
  if (!at || !items.current.includes(at.item)) return null;
  return (
    <div class="item-card" ref={card}>
      <h3 class="name" data-rarity={rarityShown(at.item)}>
        {itemName(at.item)}
      </h3>
      <ul>
        {itemLines(at.item, props.wearer).map((line) => (
          <li key={line}>{line}</li>
        ))}
      </ul>
      <Comparison wearer={props.wearer} item={at.item} />
    </div>
  );
}
