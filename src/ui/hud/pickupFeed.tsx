/** Items that the player has just taken, as small cards at the screen's side that disappear after a while. */

import { signal } from '@preact/signals';
import { render } from 'preact';
import type { ItemRecord } from '../../rules/items/item';
import { enhancedSkinOn } from '../../systems/settings/uiPrefs';
import { listText } from '../../text/textManager';
import { announce } from '../announce';
import { ItemPicture } from '../inventory/itemRow';
import { itemName, rarityShown } from '../inventory/itemWords';
import './pickupFeed.css';

export interface HaulEntry {
  readonly key: string;
  readonly haul: ItemRecord | null | undefined;
  readonly count: number;
}

const SHOWN_MS = 4200;
const MAX_CARDS = 6;
/** Cards that wait for room. A larger haul is shown as text, so that it does not take half a minute. */
const MAX_WAITING = 18;

type PickupCard = HaulEntry & { readonly id: number };
const cards = signal<readonly PickupCard[]>([]);
const waiting: PickupCard[] = [];
let nextId = 1;
let mounted = false;
let warned = false;

function Feed() {
  return (
    <>
      {cards.value.map(({ id, haul, count }) => (
        <div key={id} class="pickup" data-rarity={haul ? rarityShown(haul) : undefined}>
          {haul && <ItemPicture item={haul} />}
          <span class="name">{haul && itemName(haul)}</span>
          {count > 1 && <b>{count}</b>}
        </div>
      ))}
    </>
  );
}

function mount(): void {
  if (mounted) return;
  const root = document.createElement('div');
  root.className = 'skin pickups';
  document.body.append(root);
  render(<Feed />, root);
  mounted = true;
}

/** Shows waiting cards as far as there is room. */
function showWaiting(): void {
  const shown = waiting.splice(0, MAX_CARDS - cards.value.length);
  if (shown.length === 0) return;
  cards.value = [...cards.value, ...shown];
  setTimeout(() => {
    cards.value = cards.value.filter((card) => !shown.includes(card));
    showWaiting();
  }, SHOWN_MS);
}

/** Returns false if the cards cannot be shown; the caller then shows text lines. */
export function showPickupFeedCards(haul: readonly HaulEntry[]): boolean {
  const entries = haul.filter(({ key, haul: item, count }) => key && item && count > 0);
  if (!enhancedSkinOn() || entries.length === 0) return false;
  if (cards.value.length + waiting.length + entries.length > MAX_CARDS + MAX_WAITING) return false;
  try {
    mount();
    announce(
      listText(
        entries.map(({ haul: item, count }) => `${item ? itemName(item) : ''} ${count > 1 ? count : ''}`),
      ),
    );
    waiting.push(...entries.map((entry) => ({ ...entry, id: nextId++ })));
    showWaiting();
    return true;
  } catch (error) {
    if (!warned) {
      const reason = error instanceof Error ? error.message : String(error);
      console.warn(
        `[pickup-feed] the haul's cards could not be drawn; the lines are said instead: ${reason}`,
      );
    }
    warned = true;
    return false;
  }
}
