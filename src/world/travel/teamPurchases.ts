/**
 * Notices bought and sold horses and wagons: new ones are placed near the player, and the contents of a sold
 * wagon go to the pack.
 */

import { hasWagon, isWagon } from '../../rules/items/carry';
import type { ItemRecord } from '../../rules/items/item';
import { receive } from '../../rules/items/pack';
import { freeHorse, hasHorse, isHorse, parkWagon, unhitch } from '../../rules/property/transport';
import { upkeepOf } from '../../rules/property/upkeep';
import { t } from '../../text/textManager';
import { saddleLine } from '../../ui/inventory/itemPurpose';
import { hudText } from '../../ui/notify';
import type { Uses } from '../uses';
import type { TeamHost } from './team';

export interface Buyer extends TeamHost {
  /** World units and yaw of a place near the player with room for a wagon. */
  besideWithWagon(): readonly [x: number, z: number, yaw: number];
  /** Moves the horse and wagon next to the player, if they are in reach. */
  standBy(): void;
}

interface Unseen {
  readonly newHorse: boolean;
  readonly newWagon: boolean;
}
const NOTHING: Unseen = { newHorse: false, newWagon: false };

export class TeamPurchases {
  /** The player's horses and wagons when they were last outdoors. */
  #known: readonly ItemRecord[] = [];

  constructor(
    private readonly world: Uses<'clock' | 'controller' | 'others' | 'player'>,
    private readonly buyer: Buyer,
  ) {}

  /**
   * What the player has bought since they were last outdoors, also in exchange for an old one. It is saved, as they may stop
   * playing inside the shop.
   */
  get unseen(): Unseen {
    const fresh = this.world.player.items.filter((item) => !this.#known.includes(item));
    return { newHorse: fresh.some(isHorse), newWagon: fresh.some(isWagon) };
  }

  /** Called after loading: everything else in the save is known. */
  noteOwned({ newHorse, newWagon }: Unseen = NOTHING): void {
    const { items } = this.world.player;
    this.#known = items.filter((item) => (isHorse(item) && !newHorse) || (isWagon(item) && !newWagon));
  }

  /** New animals and wagons appear once the player is outdoors. */
  check(): void {
    const { buyer } = this;
    const { player, controller, others } = this.world;
    // Offered in a trade that may still fail: they are not sold yet.
    if (others.pledged().items.some(({ group }) => group === 'Transportation')) return;
    if (!hasWagon(player)) {
      unhitch(buyer.record);
      this.#unload();
    }
    if (controller.mode !== 'exterior') return;
    const { newHorse, newWagon } = this.unseen;
    this.noteOwned();
    // Resets the saved position of the old horse: a new one would appear there.
    if (newHorse || !hasHorse(player)) freeHorse(buyer.record);
    if (newHorse) this.#greet();
    if (newWagon && buyer.transport !== 'Cart') {
      unhitch(buyer.record);
      parkWagon(buyer.record, ...buyer.besideWithWagon());
    }
    if (newHorse || newWagon) buyer.standBy();
  }

  #greet(): void {
    const { player, clock } = this.world;
    const upkeep = upkeepOf(player, clock.ownMinutes);
    hudText(saddleLine());
    const horse = Math.floor(Math.random() * 1e6);
    Object.assign(upkeep, { horse, fedAt: clock.ownMinutes, bond: 0, breath: 1, blown: false });
  }

  #unload(): void {
    const { player } = this.world;
    const { wagonItems = [] } = player;
    if (wagonItems.length === 0) return;
    for (const item of wagonItems.splice(0)) receive(player, item);
    hudText(t('gear.wagonGone'));
  }
}
