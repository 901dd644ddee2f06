/**
 * The player's own seat at a card table: the deck, whether games are ranked, and the season's board. Late answers are
 * ignored once the player has got up.
 */

import type { Body } from '../../rules/online/messages';
import { sentences } from '../../text/compose';
import { t } from '../../text/textManager';
import type { SeasonBoard } from '../account/seasonBoard';

/** Requests to the service and messages to the table. The promises reject without an answer. */
export interface TableLane {
  readonly table: string;
  vouch(
    deck: readonly string[],
  ): Promise<{ readonly ok: boolean; readonly order?: string; readonly why?: string }>;
  send(message: Body<'table'>): boolean;
  /** Absent for games without a season's board. */
  board?(): Promise<{ readonly ok: boolean; readonly data?: SeasonBoard | null }>;
}

export class TableSeat {
  satDeck: readonly string[] | null = null;
  /** The player wants their games to count. */
  rankedSeat = false;
  /** The service is being asked to approve the deck. */
  vouching = false;
  /** The table knows that the service has approved this deck. */
  vouched = false;
  /** Why games are unranked after all. */
  why: string | null = null;
  board: SeasonBoard | { readonly error: string } | null = null;
  boardBusy = false;
  closed = false;

  constructor(
    readonly lane: TableLane,
    readonly redraw: () => void,
  ) {}

  /** Sets the deck. An earlier approval is void. */
  bring(deck: readonly string[] | null, ranked: boolean): void {
    this.satDeck = deck;
    this.rankedSeat = ranked;
    this.vouched = false;
    this.why = null;
  }
}

/** Asks the service to approve the deck. Without an answer nothing changes, so that it can be asked again. */
export async function vouchRankedDeck(seat: TableSeat): Promise<void> {
  const { satDeck, lane } = seat;
  if (!satDeck) {
    seat.rankedSeat = false;
    return;
  }
  seat.vouching = true;
  const answer = await lane.vouch([...satDeck]).catch(() => null);
  seat.vouching = false;
  // The player may have got up meanwhile, or chosen other cards.
  if (!answer || seat.closed || !seat.rankedSeat || seat.satDeck !== satDeck) return;
  const { ok, order, why } = answer;
  if (ok && order) {
    seat.vouched = lane.send({ op: 'vouch', table: lane.table, order });
    return;
  }
  seat.rankedSeat = false;
  seat.why = sentences(why || t('cards.nimbrel.notVouched'), t('cards.nimbrel.playsFriendly'));
  seat.redraw();
}

/**
 * Brings a deck to the table. Returns whether the player may get ready: a ranked deck must be approved first. After a
 * refusal games are friendly, but the player reads that before they get ready again.
 */
export async function approveDeck(
  seat: TableSeat,
  deck: readonly string[],
  ranked: boolean,
): Promise<boolean> {
  seat.bring(deck, ranked);
  if (!ranked) return true;
  const asked = vouchRankedDeck(seat);
  seat.redraw();
  await asked;
  return seat.vouched;
}

/** Opens or closes the season's board. */
export async function toggleSeasonBoard(seat: TableSeat): Promise<void> {
  const { lane } = seat;
  if (seat.board) {
    seat.board = null;
    seat.redraw();
    return;
  }
  if (seat.boardBusy || !lane.board) return;
  seat.boardBusy = true;
  seat.redraw();
  const answer = await lane.board().catch(() => null);
  seat.boardBusy = false;
  if (seat.closed) return;
  seat.board = (answer?.ok && answer.data) || { error: t('cards.nimbrel.boardSilent') };
  seat.redraw();
}
