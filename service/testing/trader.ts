/** Players without the game, for tests that count gold and goods. */

import { numberOf, recordOf, type UnknownRecord } from '../../src/core/loose';
import type { Json } from '../../src/core/saveSection';
import { askAs, type OwnBody, type OwnRequest } from '../../src/net/account/accountService';
import { openCharacter, SaveUploader } from '../../src/net/account/characters';
import { loadCharacter, writeCharacter } from '../../src/rules/character/savedCharacter';
import type { Entity } from '../../src/rules/entity';
import type { ItemRecord } from '../../src/rules/items/item';
import { type Deal, readDeals, settleDeals } from '../../src/rules/online/trade';
import { testCharacter } from '../../src/rules/testCharacter';
import type { Player } from '../../tools/drive/onlinePlayer';

/** A player without the game: takes part in deals and saves as the game does. */
export class Trader {
  entity: Entity;
  purse: { silver: number };
  settled: string[] = [];
  /** All deals that were ever settled. */
  readonly deals = new Map<string, Deal>();
  busy = false;
  keeper: SaveUploader | null = null;

  constructor(
    readonly player: Player,
    gold: number,
    items: readonly ItemRecord[],
    silver = 0,
  ) {
    this.purse = { silver };
    this.entity = testCharacter({ gold, items: items.map((item) => ({ ...item })) });
  }

  settle(...deals: readonly Deal[]): void {
    const fresh = deals.filter(({ id }) => !this.settled.includes(id));
    settleDeals(this.entity, this.purse, fresh);
    for (const deal of fresh) {
      this.settled.push(deal.id);
      this.deals.set(deal.id, deal);
    }
  }

  async save(): Promise<void> {
    const summary = { name: 'Ann', level: 1, place: '', gold: 0, minutes: 0 };
    try {
      this.keeper?.save(summary, {
        character: writeCharacter(this.entity),
        work: { goods: this.purse },
        online: { deals: this.settled } as Json,
      });
    } catch {
      // Not stored on this device. The service gets the save nevertheless.
    }
    await this.keeper?.settled();
  }

  /** Restarts as after a crash of the game: with the service's data and this device's stored saves. */
  async open(): Promise<void> {
    this.keeper?.end();
    const { service, character, storage } = this.player;
    const opened = await openCharacter(service, character, storage);
    if ('ok' in opened) throw new Error(opened.code);
    const { save, online } = opened;
    if (save) {
      this.entity = loadCharacter(save.sections['character'])!;
      const { silver } = recordOf(recordOf(save.sections['work'])['goods']);
      this.purse = { silver: numberOf(silver) };
      this.settled = (recordOf(save.sections['online'])['deals'] as string[]) ?? [];
    }
    this.settle(...readDeals(online.deals));
    this.keeper = new SaveUploader(service, online, () => {}, storage);
    await this.save();
  }

  request<N extends OwnRequest>(name: N, body: OwnBody<N>): Promise<UnknownRecord> {
    const { service, character } = this.player;
    return askAs(service, character, name, body);
  }

  async deal<N extends OwnRequest>(name: N, body: OwnBody<N>): Promise<void> {
    const answer = await this.request(name, body);
    this.settle(...readDeals([answer['deal']]));
    await this.save();
  }
}
