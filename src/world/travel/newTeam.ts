/** Notices what the player has bought and sold: new horses and wagons stand before the door, and a wagon goes empty. */

import { hasWagon } from '../../rules/items/carry';
import { addItemToList } from '../../rules/items/stacks';
import { deploy, freeHorse, hasHorse, horsesOf } from '../../rules/property/transport';
import { upkeepOf } from '../../rules/property/upkeep';
import { readBindings } from '../../systems/input/bindings';
import { keyOf } from '../../systems/input/keyOf';
import { t } from '../../text/textManager';
import { hudText } from '../../ui/notify';
import type { Uses } from '../uses';
import type { TeamHost } from './team';

export interface Buyer extends TeamHost {
  /** World units and a yaw, where a wagon has room near the player. */
  besideWithWagon(): readonly [x: number, z: number, yaw: number];
  /** Horse and wagon, as far as they are at hand, stand there. */
  standBy(): void;
}

export class NewTeam {
  #horses = 0;
  #wagon = false;

  constructor(
    private readonly world: Uses<'clock' | 'controller' | 'player'>,
    private readonly buyer: Buyer,
  ) {}

  /** What a save has is nothing new. */
  remember(): void {
    const { player } = this.world;
    [this.#horses, this.#wagon] = [horsesOf(player), hasWagon(player)];
  }

  /** Whoever buys a horse in a shop finds it before the door. */
  look(): void {
    const { buyer } = this;
    const { player, controller } = this.world;
    if (!hasWagon(player)) this.#unload();
    if (controller.mode !== 'exterior') return;
    const [had, hadWagon] = [this.#horses, this.#wagon];
    this.remember();
    const isNewHorse = this.#horses > had;
    // Wherever the old one was left, the new one is here.
    if (isNewHorse || (had > 0 && !hasHorse(player))) freeHorse(buyer.record);
    if (isNewHorse) this.#greet();
    if (this.#wagon && !hadWagon) deploy(buyer.record, ...buyer.besideWithWagon(), buyer.record.HorseMode);
    if (isNewHorse || (this.#wagon && !hadWagon)) buyer.standBy();
  }

  #greet(): void {
    const { player, clock } = this.world;
    const upkeep = upkeepOf(player, clock.ownMinutes);
    const { primary, secondary } = readBindings().transport;
    const hasKey = (primary ?? secondary) !== null;
    hudText(t(hasKey ? 'saddle.hello.key' : 'saddle.hello.none', { key: keyOf('transport') }));
    upkeep.horse = Math.floor(Math.random() * 1e6);
    upkeep.fedAt = clock.ownMinutes;
  }

  #unload(): void {
    const { items, wagonItems = [] } = this.world.player;
    if (wagonItems.length === 0) return;
    for (const item of wagonItems.splice(0)) addItemToList(items, item);
    hudText(t('gear.wagonGone'));
  }
}
