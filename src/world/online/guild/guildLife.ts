/** All guild features of the shared world. */

import type { AccountService } from '../../../net/account/accountService';
import type { PeerRecord } from '../../../net/relay/peer';
import type { RareziSessionClient } from '../../../net/relay/sessionClient';
import type { Deal } from '../../../rules/online/trade';
import type { Rival } from '../../../scenes/people/creatures';
import type { Offers } from '../../../ui/online/offers';
import type { PeerRow } from '../../../ui/online/peerCard';
import type { Fights } from '../../fights/fights';
import type { WorldRuntime } from '../../worldRuntime';
import { Battleground } from './battleground';
import { Chapters } from './chapters';
import { OwnGuild } from './ownGuild';
import { Standing } from './standing';

/**
 * Builds the guild features for one character and passes calls on to them. The guild, the
 * battleground and the chapters share one service, while the standing works on the world alone.
 * Call begin after construction, update during play, and end once to release what the parts listen
 * to.
 */
export class GuildLife {
  readonly #own: OwnGuild;
  readonly #battleground: Battleground;
  readonly #chapters: Chapters;
  /**
   * Public, unlike the other parts, because this class forwards none of its methods for limiting,
   * saving and loading.
   */
  readonly standing: Standing;

  constructor(
    world: WorldRuntime,
    fights: Fights,
    client: RareziSessionClient,
    /** Saves first before requests that need the player's goods. */
    service: AccountService,
    character: string,
    offers: Offers,
    settle: (deal: Deal) => void,
    reportDeeds: () => Promise<void>,
  ) {
    this.#own = new OwnGuild(world, client, service, character, offers, settle, reportDeeds);
    this.#battleground = new Battleground(world, fights, client, service, character);
    this.#chapters = new Chapters(world, service, character);
    this.standing = new Standing(world);
  }

  /**
   * Waits for neither request, so play goes on while the answers are under way. Chapters takes its
   * baseline of reputation before it asks, so whatever the player earns after this call already
   * counts as merit.
   */
  begin(): void {
    void this.#own.begin();
    void this.#chapters.begin();
  }

  open(): void {
    this.#own.open();
  }

  rows(peer: PeerRecord): readonly PeerRow[] {
    return this.#own.rows(peer);
  }

  /** Whether this player is an opponent in a battle of guilds, and both are there. */
  isAgainst(peer: string): boolean {
    return this.#battleground.isAgainst(peer);
  }

  rivalIn(peer: PeerRecord): Rival | undefined {
    return this.#battleground.blows.rivalIn(peer);
  }

  /** Call once a frame. */
  update(seconds: number): void {
    this.#battleground.update(seconds);
  }

  /**
   * Chapters sends a last report of merit from here, so the service and the player must still be
   * usable at this point. The report is not awaited.
   */
  end(): void {
    this.#own.end();
    this.#battleground.end();
    this.#chapters.end();
    this.standing.end();
  }
}
