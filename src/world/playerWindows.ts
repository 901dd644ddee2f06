/** Opens the player's windows by their keys, and lends them the world. */

import type { ItemRecord } from '../rules/items/item';
import { hasUse } from '../rules/magic/useItem';
import { HEAP_RECORD, type ItemPile } from '../scenes/foes/itemPiles';
import { input } from '../systems/input/input';
import { t } from '../text/textManager';
import { mountEnhancedInventory } from '../ui/inventory/enhancedInventory';
import type { Fights } from './fights';
import { usePlayerItem } from './itemUse';
import type { WorldRuntime } from './worldRuntime';

/** Metres within which one still reaches what one has put down. */
const AT_ONES_FEET = 2;
const DROPPED = 'dropped';

export class PlayerWindows {
  /**
   * Functions that take back the key bindings made in the constructor; `end` runs them.
   */
  readonly #undo: (() => void)[];

  constructor(
    private readonly world: WorldRuntime,
    private readonly fights: Fights,
  ) {
    world.hooks.openPile = (pile, changed) => this.openPile(pile, changed);
    this.#undo = [input.onPressed('inventory', () => this.openInventory())];
  }

  openPile(pile: ItemPile, changed: () => void): void {
    // A pile without a label gets the general heap title; otherwise the fights supply its name.
    const title = pile.label === null ? t('combat.heap') : this.fights.pileName(pile);
    this.#showInventory({ title, items: pile.items, noStore: pile.noStore }, true, changed);
  }

  openInventory(): void {
    const [x, , z] = this.world.body.pos;
    const piles = this.fights.stage?.piles;
    // Distance is measured on the ground only, so height does not count: a pile 1 m east and 1 m
    // north is about 1.41 m away and within reach. The variable stays assignable because the
    // callback below changes it while the window is open.
    let pile = piles
      ?.ofOwner(DROPPED)
      .find(({ position }) => Math.hypot(position[0] - x, position[2] - z) < AT_ONES_FEET);
    // Either the list of the pile at hand or a new empty one, which belongs to no pile until
    // something is put into it.
    const items: ItemRecord[] = pile?.items ?? [];
    this.#showInventory({ title: t('gear.ground'), items }, false, () => {
      // What is put down lies there from the first thing on.
      if (!pile && items.length > 0)
        pile = piles?.seedPile(items, [...this.world.body.pos], { owner: DROPPED, record: HEAP_RECORD });
      else if (pile) {
        piles?.refresh(pile);
        // An emptied pile is forgotten, so that the next thing put down seeds a new one instead of
        // refreshing this one.
        if (items.length === 0) pile = undefined;
      }
    });
  }

  #showInventory(
    other: { readonly title: string; readonly items: ItemRecord[]; readonly noStore?: boolean },
    looting: boolean,
    changed: () => void,
  ): void {
    const { world } = this;
    mountEnhancedInventory({
      entity: world.player,
      other,
      looting,
      wagonAtHand: world.controller.mode === 'exterior',
      use: (item) => usePlayerItem(world, item),
      canUse: hasUse,
      changed,
      closed: () => {},
    });
  }

  end(): void {
    for (const undo of this.#undo) undo();
  }
}
