/** Gear that two players have fought for. The service holds the piece that the winner claims until it is collected. */

import { recordsOf } from '../../core/loose';
import { type AccountService, refusalText } from '../../net/account/accountService';
import type { PeerRecord } from '../../net/relay/peer';
import { canCarry } from '../../rules/items/carry';
import type { ItemRecord } from '../../rules/items/item';
import { readItemRecord } from '../../rules/items/readItem';
import { type Deal, readDeals } from '../../rules/online/trade';
import { t } from '../../text/textManager';
import { itemName } from '../../ui/inventory/itemWords';
import { hudText } from '../../ui/notify';
import { showSpoils } from '../../ui/online/spoilsWindow';
import type { Uses } from '../uses';

/** The loser's game reports the fall: how often the winner's asks for it, and the milliseconds in between. */
const [TRIES, RETRY_MS] = [10, 2000];
/** Seconds between attempts to collect a piece that was too heavy. */
const COLLECT_INTERVAL_S = 5;

export class Spoils {
  /** What is held for the player until they can carry it. */
  #held: readonly ItemRecord[] = [];
  #untilCollect = 0;
  #isOver = false;

  constructor(
    private readonly world: Uses<'player'>,
    private readonly service: AccountService,
    private readonly character: string,
    private readonly settle: (deal: Deal) => void,
  ) {}

  lost(to: string): void {
    void this.service.ask('fall', { character: this.character, to });
  }

  async won(loser: PeerRecord, mostTries = TRIES): Promise<void> {
    const { character } = this;
    const { id: from, name } = loser;
    for (let tries = 0; tries < mostTries && !this.#isOver; tries++) {
      const answer = await this.service.ask('spoils', { character, from });
      if (this.#isOver) return;
      if (answer.ok) {
        const gear = recordsOf(answer['items']).flatMap((item) => readItemRecord(item) ?? []);
        showSpoils(name, gear, (item) => void this.#claim(loser, item));
        return;
      }
      if (answer.code !== 'grace') {
        hudText(refusalText(answer));
        return;
      }
      await new Promise((resolve) => setTimeout(resolve, RETRY_MS));
    }
  }

  async #claim(loser: PeerRecord, item: ItemRecord): Promise<void> {
    const { character } = this;
    const answer = await this.service.ask('claimPiece', { character, from: loser.id, item });
    if (!answer.ok) {
      hudText(refusalText(answer));
      // The service may have carried it out although its answer was lost. Otherwise the player can choose again.
      if (!(await this.#collect(item))) await this.won(loser, 1);
      return;
    }
    this.#held = [...this.#held, item];
    if (canCarry(this.world.player, [item], [])) return;
    hudText(t('duel.held', { item: itemName(item), min: Number(answer['minutes']) }));
  }

  /** Call when the player is in the world: pieces may have been claimed before the game was closed. */
  async begin(): Promise<void> {
    let isMore = true;
    while (isMore) isMore = await this.#collect();
  }

  /** Collects this piece, or else the oldest. Returns whether it was there. */
  async #collect(wanted?: ItemRecord): Promise<boolean> {
    const answer = await this.service.ask('collectPiece', {
      character: this.character,
      ...(wanted ? { item: wanted } : {}),
    });
    if (answer.ok) {
      const deals = readDeals([answer['deal']]);
      for (const deal of deals) {
        this.settle(deal);
        for (const item of deal.gets.items) hudText(t('wild.escrow.collected', { item: itemName(item) }));
      }
    } else if (answer.code === 'offline') return false;
    else if (wanted && this.#held.includes(wanted)) hudText(t('wild.escrow.collectLate'));
    this.#held = this.#held.filter((item) => item !== wanted);
    return answer.ok;
  }

  /** Call regularly. Collects a piece as soon as the player can carry it. */
  update(seconds: number): void {
    this.#untilCollect -= seconds;
    if (this.#held.length === 0 || this.#untilCollect > 0) return;
    this.#untilCollect = COLLECT_INTERVAL_S;
    const light = this.#held.find((item) => canCarry(this.world.player, [item], []));
    if (light) void this.#collect(light);
  }

  end(): void {
    this.#isOver = true;
  }
}
