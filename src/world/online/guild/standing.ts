/** Applies the shared world's limit to what quests earn with the classic guilds, and pays what is owed. */

import * as v from 'valibot';
import { refill } from '../../../core/saveSection';
import { book, count } from '../../../core/schema';
import { changeReputation, reputationWith } from '../../../rules/guilds/factions';
import { GUILDS, type GuildRow, membershipIn } from '../../../rules/guilds/guilds';
import {
  NOT_RAISED,
  payStanding,
  raiseStanding,
  realDayOf,
  type StandingPace,
} from '../../../rules/online/guilds/standing';
import { listText, t } from '../../../text/textManager';
import { hudText } from '../../../ui/notify';
import { type StandingChange, type StandingLimit, standingText } from '../../quests/standingNews';
import type { Uses } from '../../uses';

/** Seconds between checks for a new day. */
const CHECK_INTERVAL_S = 60;
/** What a closed breach or a freed town adds with each of the player's guilds, beyond the daily limit. */
export const STANDING_FOR_DEEDS = 2;

/**
 * Saved form of the paces, by guild key: the day, what was raised on it, and what is still owed.
 */
export const SAVED_STANDING = book(
  v.object({ day: count(1_000_000), raised: count(1000), owed: count(1000) }),
  100,
);

/**
 * Keeps a pace for each guild: how much it has raised today and how much it still owes. Quest
 * rewards pass through limit, which grants what the day allows and stores the rest. A timer on
 * played time pays debts when a new day has come, even without a quest.
 */
export class Standing implements StandingLimit {
  /** By guild. */
  readonly #paces = new Map<string, StandingPace>();
  /**
   * Starts at zero, so the first event of played time checks for debts at once.
   */
  #wait = 0;
  readonly #undo: (() => void)[];

  constructor(
    private readonly world: Uses<'events' | 'played' | 'player'>,
    private readonly now: () => number = Date.now,
  ) {
    const { events, played } = world;
    this.#undo = [
      played.on((seconds) => {
        this.#wait -= seconds;
        if (this.#wait <= 0) this.#payAll();
      }),
      events.breachClosed.on(() => this.#thank()),
      events.townFreed.on(() => this.#thank()),
    ];
  }

  write = (): Record<string, StandingPace> => Object.fromEntries(this.#paces);
  load(saved: Readonly<Record<string, StandingPace>>): void {
    refill(this.#paces, Object.entries(saved));
  }

  /**
   * Writes this one faction directly. Going through changeReputation is not needed, since the
   * final value is already known here.
   */
  #set(faction: number, standing: number): void {
    const { player } = this.world;
    player.factionReputation = { ...player.factionReputation, [faction]: standing };
  }

  /** Pays what the guild owes today. */
  #pay({ key, faction }: GuildRow): number {
    const standing = reputationWith(this.world.player, faction);
    const { pace, paid } = payStanding(this.#paces.get(key) ?? NOT_RAISED, standing, realDayOf(this.now()));
    // Stored even if nothing was paid: raiseStanding gets no date, so limit relies on this step
    // for a pace of the current day.
    this.#paces.set(key, pace);
    if (paid > 0) this.#set(faction, standing + paid);
    return paid;
  }

  owedBy(guild: string): number {
    return this.#paces.get(guild)?.owed ?? 0;
  }

  limit(guild: GuildRow, before: number): StandingChange {
    const { key, faction } = guild;
    const by = reputationWith(this.world.player, faction) - before;
    // Losses stay as they are and do not give back any of the day's limit.
    if (by <= 0) return { by, paid: 0, owed: this.owedBy(key), lost: 0 };
    // Takes the reward back first. Otherwise the payment would start from a standing that already
    // includes it.
    this.#set(faction, before);
    const paid = this.#pay(guild);
    // Debts use the day's limit before the new reward. At a standing of 25 with 20 owed, a reward
    // of 1 pays 15 and adds nothing now: the standing is 40, with 6 owed.
    const { pace, now, lost } = raiseStanding(this.#paces.get(key) ?? NOT_RAISED, before + paid, by);
    this.#paces.set(key, pace);
    this.#set(faction, before + paid + now);
    return { by: now, paid, owed: pace.owed, lost };
  }

  #payAll(): void {
    this.#wait = CHECK_INTERVAL_S;
    const { player } = this.world;
    const words = GUILDS.flatMap((guild) => {
      if (this.owedBy(guild.key) === 0) return [];
      const paid = this.#pay(guild);
      const owed = this.owedBy(guild.key);
      // Guilds that the player does not belong to are paid too, but without a HUD line.
      const isOwn = paid > 0 && membershipIn(player, guild.key) !== null;
      return isOwn ? [standingText(player, guild, { by: 0, paid, owed, lost: 0 })] : [];
    });
    if (words.length > 0) hudText(t('chapters.standing.line', { list: listText(words) }));
  }

  /**
   * Changes the reputation without limit, so it neither uses up the day's amount nor adds to a
   * debt.
   */
  #thank(): void {
    const { player } = this.world;
    for (const guild of GUILDS)
      if (membershipIn(player, guild.key)) changeReputation(player, guild.faction, STANDING_FOR_DEEDS);
  }

  end(): void {
    for (const undo of this.#undo) undo();
  }
}
