/**
 * Notices bought and sold horses and wagons: new ones are placed near the player, and the contents of a sold
 * wagon go to the pack.
 */

import { hasWagon } from '../../rules/items/carry';
import { receive } from '../../rules/items/pack';
import { freeHorse, hasHorse, horsesOf, parkWagon, unhitch } from '../../rules/property/transport';
import { upkeepOf } from '../../rules/property/upkeep';
import { readBindings } from '../../systems/input/bindings';
import { keyOf } from '../../systems/input/keyOf';
import { t } from '../../text/textManager';
import { hudText } from '../../ui/notify';
import type { Uses } from '../uses';
import type { TeamHost } from './team';

export interface Buyer extends TeamHost {
  /** World units and yaw of a place near the player with room for a wagon. */
  besideWithWagon(): readonly [x: number, z: number, yaw: number];
  /** Moves the horse and wagon next to the player, if they are in reach. */
  standBy(): void;
}

export class TeamPurchases {
  #horses = 0;
  #wagon = false;

  constructor(
    private readonly world: Uses<'clock' | 'controller' | 'others' | 'player'>,
    private readonly buyer: Buyer,
  ) {}

  /** Called after loading: what the save contains is not new. */
  noteOwned(): void {
    const { player } = this.world;
    [this.#horses, this.#wagon] = [horsesOf(player), hasWagon(player)];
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
    const [had, hadWagon] = [this.#horses, this.#wagon];
    this.noteOwned();
    const isNewHorse = this.#horses > had;
    // The new horse must not take over the place where the old one was left.
    if (isNewHorse || (had > 0 && !hasHorse(player))) freeHorse(buyer.record);
    if (isNewHorse) this.#greet();
    if (this.#wagon && !hadWagon) parkWagon(buyer.record, ...buyer.besideWithWagon());
    if (isNewHorse || (this.#wagon && !hadWagon)) buyer.standBy();
  }

  #greet(): void {
    const { player, clock } = this.world;
    const upkeep = upkeepOf(player, clock.ownMinutes);
    const { primary, secondary } = readBindings().transport;
    const hasKey = (primary ?? secondary) !== null;
    hudText(t(hasKey ? 'saddle.hello.key' : 'saddle.hello.none', { key: keyOf('transport') }));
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
