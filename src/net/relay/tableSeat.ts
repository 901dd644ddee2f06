/**
 * One's own seat at a card table among others: the deck that one has brought, whether games there are ranked, and the
 * season's board. Whoever has got up hears no late answers.
 */

import type { Body } from '../../rules/online/messages';
import { t } from '../../text/textManager';
import type { SeasonBoard } from '../account/seasonBoard';

/** The realm and the table, as a seat speaks to them. A promise breaks when nobody has answered. */
export interface TableLane {
  readonly table: string;
  vouch(
    deck: readonly string[],
  ): Promise<{ readonly ok: boolean; readonly order?: string; readonly why?: string }>;
  send(message: Body<'table'>): boolean;
  /** Not every game has one. */
  board?(): Promise<{ readonly ok: boolean; readonly data?: SeasonBoard | null }>;
}

export class TableSeat {
  satDeck: readonly string[] | null = null;
  /** The player wants their games to count. */
  rankedSeat = false;
  /** The realm is asked about the deck. */
  vouching = false;
  /** The table has been told that the realm vouches for this very deck. */
  vouched = false;
  /** Why one plays friendly after all. */
  why: string | null = null;
  board: SeasonBoard | { readonly error: string } | null = null;
  boardBusy = false;
  closed = false;

  constructor(
    readonly lane: TableLane,
    readonly redraw: () => void,
  ) {}

  /** Sits down with these cards; what was said of others holds no more. */
  bring(deck: readonly string[] | null, ranked: boolean): void {
    this.satDeck = deck;
    this.rankedSeat = ranked;
    this.vouched = false;
    this.why = null;
  }
}

/** Asks the realm whether the cards are the player's own. Without an answer the seat stays as it is, to be asked again. */
export async function vouchRankedDeck(seat: TableSeat): Promise<void> {
  const { satDeck, lane } = seat;
  if (!satDeck) {
    seat.rankedSeat = false;
    return;
  }
  seat.vouching = true;
  const answer = await lane.vouch([...satDeck]).catch(() => null);
  seat.vouching = false;
  // They may have got up meanwhile, or sat down again with other cards.
  if (!answer || seat.closed || !seat.rankedSeat || seat.satDeck !== satDeck) return;
  const { ok, order, why } = answer;
  if (ok && order) {
    seat.vouched = lane.send({ op: 'vouch', table: lane.table, order });
    return;
  }
  seat.rankedSeat = false;
  seat.why = `${why || t('cards.nimbrel.notVouched')} ${t('cards.nimbrel.playsFriendly')}`;
  seat.redraw();
}

/** Shows the season's board, or puts it away. */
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
