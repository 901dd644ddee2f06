/** What a party member finds: gold is divided among those nearby, and they read who took the other things. */

import type { ItemRecord } from '../../../rules/items/item';
import { templateOf } from '../../../rules/items/templates';
import type { Body } from '../../../rules/online/messages';
import { thingName } from '../../../rules/tableNames';
import type { ItemPile } from '../../../scenes/foes/itemPiles';
import { t } from '../../../text/textManager';
import { hudText } from '../../../ui/notify';
import type { Looted } from '../../subjects/events';
import type { Uses } from '../../uses';
import type { Mates } from './mates';
import type { Party } from './party';

/** Metres within which members get their share. */
const SHARE_RANGE_M = 60;
const MAX_NAMED = 8;

/** The stored name, which each game translates. An unidentified item is only known by its kind. */
const nameToSend = ({ name, unidentified, templateIndex }: ItemRecord): string =>
  (unidentified && templateOf(templateIndex)?.name) || name;

export class Spoils {
  readonly #undo: readonly (() => void)[];

  constructor(
    private readonly world: Uses<'events' | 'player'>,
    private readonly party: Party,
    private readonly mates: Mates,
    /** Whether other players find this pile, too. */
    private readonly isCommon: (pile: ItemPile) => boolean,
  ) {
    this.#undo = [
      world.events.looted.on((pile, taken) => this.#share(pile, taken)),
      party.line.on('spoils', (from, spoils) => this.#receive(from, spoils)),
    ];
  }

  #share(pile: ItemPile, taken: readonly Looted[]): void {
    const { party, mates, world } = this;
    // Who is not connected to the party now would not get their share.
    const isThere = (id: string) => party.line.peers.has(id) && !mates.isDown(id);
    const to = mates.around(SHARE_RANGE_M).filter(isThere);
    if (to.length === 0 || !this.isCommon(pile)) return;
    const found = taken.reduce((sum, { item, count }) => sum + (item.group === 'Currency' ? count : 0), 0);
    const gold = Math.min(Math.floor(found / (to.length + 1)), Math.floor(world.player.gold / to.length));
    const things = taken
      .filter(({ item }) => item.group !== 'Currency')
      .map(({ item }) => nameToSend(item))
      .slice(0, MAX_NAMED);
    if ((gold === 0 && things.length === 0) || !party.line.send('spoils', { to, gold, things })) return;
    if (gold === 0) return;
    world.player.gold -= gold * to.length;
    const names = to.map((id) => party.nameOf(id));
    hudText(t('party.shares', { names, gold }));
  }

  #receive(from: string, { to, gold, things }: Body<'spoils'>): void {
    const { party, world } = this;
    // The sender knows who was near, and has paid already. The player may have gone on, or through a door.
    if (!party.isMate(from) || !to.includes(party.self)) return;
    world.player.gold += gold;
    const who = party.nameOf(from);
    if (things.length > 0) hudText(t('party.takes', { who, things: things.map(thingName) }));
    if (gold > 0) hudText(t('party.yourShare', { who, gold }));
  }

  end(): void {
    for (const undo of this.#undo) undo();
  }
}
