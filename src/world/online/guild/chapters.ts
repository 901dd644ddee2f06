/**
 * Reports Merit to the service: reputation that the player earns with the classic guilds. Also sets the ranks of
 * chairs that the player has won.
 */

import { numberOf, recordsOf, textOf } from '../../../core/loose';
import type { AccountService } from '../../../net/account/accountService';
import type { Entity } from '../../../rules/entity';
import { reputationWith } from '../../../rules/guilds/factions';
import { GUILDS, rankTitle } from '../../../rules/guilds/guilds';
import type { Membership } from '../../../rules/guilds/membership';
import {
  COUNCIL,
  chapterRanksNote,
  guildDisplayName,
  HEAD,
  MAX_MERIT,
  MAX_REVIEW_RANK,
} from '../../../rules/online/guilds/chapters';
import { DAILY_STANDING } from '../../../rules/online/guilds/standing';
import { labelled } from '../../../text/compose';
import { t } from '../../../text/textManager';
import { hudText, messageBox } from '../../../ui/notify';
import type { Uses } from '../../uses';
import { STANDING_FOR_DEEDS } from './standing';

/** Seconds between two reports. */
const REPORT_INTERVAL_S = 120;

/** How ranks and reputation with the classic guilds work in the shared world. */
function chapterNotes(): readonly string[] {
  const args = {
    cap: MAX_REVIEW_RANK,
    officer: COUNCIL,
    master: HEAD,
    max: DAILY_STANDING,
    receipt: STANDING_FOR_DEEDS,
  };
  const [rank, standing] = ['rank', 'standing'].map((entry) =>
    labelled(t(`notice.chapters.${entry}.name`), t(`notice.chapters.${entry}.words`, args)),
  );
  return [rank!, '', standing!];
}

/** HUD line for a new chair, or the reason why the player has lost theirs. */
function rankNews(player: Entity, { guild, rank }: Membership): string {
  const row = GUILDS.find(({ key }) => key === guild);
  return row && rank > MAX_REVIEW_RANK
    ? labelled(
        guildDisplayName(guild) ?? '',
        t('guilds.isRank', { name: player.name, rank: rankTitle(row, rank, player) }),
      )
    : (chapterRanksNote([guild]) ?? '');
}

export class Chapters {
  /** Reputation that was already reported, by guild. */
  readonly #known = new Map<string, number>();
  #wait = REPORT_INTERVAL_S;
  readonly #undo: () => void;

  constructor(
    private readonly world: Uses<'boards' | 'playedFrame' | 'player'>,
    private readonly service: AccountService,
    private readonly character: string,
  ) {
    const { boards } = world;
    boards.sheets.answer('guildRanks', () =>
      chapterRanksNote((world.player.guilds ?? []).map(({ guild }) => guild)),
    );
    boards.pages.answer('chapters', () => ({
      label: t('notice.chapters.page'),
      open: () => void messageBox(chapterNotes(), { title: t('notice.chapters.page') }),
    }));
    this.#undo = world.playedFrame.on((seconds) => {
      this.#wait -= seconds;
      if (this.#wait <= 0) void this.#report();
    });
  }

  /** Sets the highest ranks to what the service says: a chair, or the highest rank of a review. */
  async begin(): Promise<void> {
    const { player } = this.world;
    this.#newMerit();
    const memberOf = (player.guilds ?? []).map(({ guild }) => guild);
    const answer = await this.service.ask('chairs', { character: this.character, memberOf });
    if (!answer.ok) return;
    const chairs = new Map(
      recordsOf(answer['chairs']).map(({ guild, rank }) => [textOf(guild), numberOf(rank)]),
    );
    for (const membership of player.guilds ?? []) {
      const { guild, rank: before } = membership;
      if (before < MAX_REVIEW_RANK) continue;
      membership.rank = chairs.get(guild) ?? MAX_REVIEW_RANK;
      if (membership.rank !== before) hudText(rankNews(player, membership));
    }
  }

  /** Merit since the last report. */
  #newMerit() {
    const { player } = this.world;
    return (player.guilds ?? []).flatMap(({ guild, rank }) => {
      const row = GUILDS.find(({ key }) => key === guild);
      const now = row ? reputationWith(player, row.faction) : 0;
      const merit = Math.min(MAX_MERIT, now - (this.#known.get(guild) ?? now));
      this.#known.set(guild, now);
      return merit > 0 ? [{ guild, merit, high: rank >= MAX_REVIEW_RANK }] : [];
    });
  }

  async #report(): Promise<void> {
    this.#wait = REPORT_INTERVAL_S;
    const guilds = this.#newMerit();
    if (guilds.length === 0) return;
    const answer = await this.service.ask('merit', { character: this.character, guilds });
    if (answer.ok) return;
    // Sent again with the next report.
    for (const { guild, merit } of guilds) this.#known.set(guild, (this.#known.get(guild) ?? 0) - merit);
  }

  end(): void {
    void this.#report();
    this.#undo();
  }
}
