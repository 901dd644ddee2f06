/** What lies about on a deck when she sails: nothing is left hanging over the water. */

import type { Vec3 } from '../../core/units';
import type { ItemRecord } from '../../rules/items/item';
import { addItemToList } from '../../rules/items/stacks';
import type { FightStage } from '../../scenes/foes/fightStage';
import { t } from '../../text/textManager';
import { hudText } from '../../ui/notify';
import type { Boat } from './boat';
import type { Fleet } from './fleet';

/** Puts all that the fallen had on them, and whatever was put down, into a chest; the dead go over the side. */
export function stowDeck(stage: FightStage, fleet: Fleet, deck: Boat, chest: ItemRecord[]): void {
  const isAboard = (point: Vec3) => fleet.isOver(deck, point);
  let stowed = 0;
  for (const pile of [...stage.piles.all]) {
    // What a feature shows there anew each time is made fast: chests among the furniture, say.
    if (pile.unsaved || !isAboard(pile.position)) continue;
    stowed += pile.items.length;
    for (const item of pile.items.splice(0)) addItemToList(chest, item);
    stage.piles.removePile(pile);
  }
  for (const foe of [...stage.foes]) if (foe.dead && isAboard(foe.feet)) stage.remove(foe);
  if (stowed > 0) hudText(t('sea.deck.stowed'));
}
