/** Keeps fighters and goods on a deck from being lost over the side. */

import type { Vec3 } from '../../core/units';
import type { ItemRecord } from '../../rules/items/item';
import { addItemToList } from '../../rules/items/stacks';
import type { FightStage } from '../../scenes/foes/fightStage';
import { IN_FURNITURE } from '../../scenes/foes/itemPiles';
import { t } from '../../text/textManager';
import { hudText } from '../../ui/notify';
import type { Boat } from './boat';
import type { Fleet } from './fleet';

/**
 * Metres around the hull within which a fighter is put back aboard, and how deep in the water they must be.
 */
const [BESIDE, DEEP] = [12, 1];

/** Puts fighters who fell overboard back on deck: a fight against foes out of reach would never end. */
export function returnToDeck(stage: FightStage, fleet: Fleet, deck: Boat): void {
  const places = fleet.deckOf(deck);
  for (const { ai, dead, owner, quest } of stage.foes) {
    if (dead || (owner !== 'boarding' && !quest)) continue;
    const [x, y, z] = fleet.pointOn(deck, ai.feet);
    const { beam, length } = deck.hull;
    if (y > -DEEP || Math.abs(x) > beam + BESIDE || Math.abs(z) > length / 2 + BESIDE) continue;
    const away = ([px, , pz]: Vec3) => Math.hypot(px - x, pz - z);
    const [nearest] = [...places].sort((a, b) => away(a) - away(b));
    if (nearest) ai.place(fleet.deckPoint(deck, nearest));
  }
}

/** Moves dropped things and the loot of the dead into a chest, and removes the bodies. */
export function stowDeck(stage: FightStage, fleet: Fleet, deck: Boat, chest: ItemRecord[]): void {
  const isAboard = (point: Vec3) => fleet.isOver(deck, point);
  let stowed = 0;
  for (const pile of [...stage.piles.all]) {
    // Chests among the furniture keep their items.
    if (pile.owner === IN_FURNITURE || !isAboard(pile.position)) continue;
    stowed += pile.items.length;
    for (const item of pile.items.splice(0)) addItemToList(chest, item);
    stage.piles.removePile(pile);
  }
  for (const foe of [...stage.foes]) if (foe.dead && isAboard(foe.feet)) stage.remove(foe);
  if (stowed > 0) hudText(t('sea.deck.stowed'));
}

/** Stows what lies on a deck before the boat leaves without it. Returns the unsubscribe function. */
export const keepDeckGoods = (fights: { readonly stage: FightStage | null }, fleet: Fleet): (() => void) =>
  fleet.leaves.on((boat) => {
    // A ship that is bought in a bank is not there, and takes nothing of what lies in its rooms.
    if (fights.stage && fleet.isInScene(boat)) stowDeck(fights.stage, fleet, boat, boat.chest);
  });
