/** Who and what is on a deck: nobody who fights there is lost over the side, and nothing when she sails. */

import type { Vec3 } from '../../core/units';
import type { ItemRecord } from '../../rules/items/item';
import { addItemToList } from '../../rules/items/stacks';
import type { FightStage } from '../../scenes/foes/fightStage';
import { IN_FURNITURE } from '../../scenes/foes/itemPiles';
import { t } from '../../text/textManager';
import { hudText } from '../../ui/notify';
import type { Boat } from './boat';
import type { Fleet } from './fleet';

/** Metres around her side within which somebody climbs back aboard, and how deep they have to be for it. */
const [BESIDE, DEEP] = [12, 1];

/** Whoever was pushed over the rail comes up again: a fight that nobody could reach any more would never end. */
export function fishOut(stage: FightStage, fleet: Fleet, deck: Boat): void {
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

/** Puts all that the fallen had on them, and whatever was put down, into a chest; the dead go over the side. */
export function stowDeck(stage: FightStage, fleet: Fleet, deck: Boat, chest: ItemRecord[]): void {
  const isAboard = (point: Vec3) => fleet.isOver(deck, point);
  let stowed = 0;
  for (const pile of [...stage.piles.all]) {
    // Chests among the furniture are made fast, with all that is in them.
    if (pile.owner === IN_FURNITURE || !isAboard(pile.position)) continue;
    stowed += pile.items.length;
    for (const item of pile.items.splice(0)) addItemToList(chest, item);
    stage.piles.removePile(pile);
  }
  for (const foe of [...stage.foes]) if (foe.dead && isAboard(foe.feet)) stage.remove(foe);
  if (stowed > 0) hudText(t('sea.deck.stowed'));
}
