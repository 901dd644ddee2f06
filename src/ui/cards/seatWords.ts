/** Texts about seats and pots at a table of players. */

import { cardName } from '../../rules/cards/nimbrel/cardSet';
import { IDLE_TURNS, type TableEnd } from '../../rules/online/tables';
import { t } from '../../text/textManager';

export interface SeatLine {
  readonly name: string;
  readonly ready: boolean;
  readonly gold: number;
}

/**
 * The checks run in order: no seat, then not ready, then the stake. Gold therefore shows only for
 * a ready seat; a seat with 50 gold that is not ready still gets the plain seat text, and a ready
 * one with 0 gold gets the ready text.
 */
export function gambitSeatText(seat: SeatLine | null): string {
  if (!seat) return t('cards.kingsGambit.rarezi.seatEmpty');
  const { name, ready, gold } = seat;
  if (!ready) return t('cards.kingsGambit.rarezi.seat', { name });
  return gold > 0
    ? t('cards.kingsGambit.rarezi.seatStake', { name, n: gold })
    : t('cards.kingsGambit.rarezi.seatReady', { name });
}

export function gambitPotText(
  { by, winner }: { readonly by: string; readonly winner: number | null },
  pot: number,
  names: readonly string[],
): string {
  // An empty pot is tested before the ending, so a void game without stakes reads as one played
  // for fun.
  if (!pot) return t('cards.kingsGambit.result.fun');
  if (by === 'void' || winner === null) return t('cards.kingsGambit.rarezi.watchGold.void');
  return t('cards.kingsGambit.rarezi.watchGold.pot', { name: names[winner] ?? '', pot });
}

type Ended = Pick<TableEnd, 'by' | 'winner' | 'pot'>;

/** What became of two equal stakes. `you` is null for spectators. */
export function stakeText(end: Ended, you: number | null, names: readonly string[]): string {
  const { winner, pot } = end;
  // Spectators and games without a stake get the neutral pot text; the lines below may rely on a
  // seated player and a pot above zero.
  if (you === null || pot === 0) return gambitPotText(end, pot, names);
  // The pot holds both stakes, so a pot of 200 gives a stake of 100. Seats are numbered 0 and 1,
  // which makes `1 - you` the opponent.
  const args = { stake: pot / 2, name: names[1 - you] ?? '' };
  if (winner === null) return t('cards.kingsGambit.result.back', args);
  return winner === you
    ? t('cards.kingsGambit.result.collect', args)
    : t('cards.kingsGambit.result.keeps', args);
}

/** Which card the loser has paid. */
export function cardText(
  { winner }: Ended,
  id: string,
  you: number | null,
  names: readonly string[],
): string {
  const card = cardName(id);
  // With winner 1, the first name comes from index 1 and the second from index 0.
  const [won, lost] = [names[winner ?? 0] ?? '', names[1 - (winner ?? 0)] ?? ''];
  if (you === null) return t('cards.nimbrel.paidCard', { card, winner: won, loser: lost });
  return you === winner
    ? t('cards.nimbrel.wonCard', { card, name: lost })
    : t('cards.nimbrel.lostCard', { card, name: won });
}

/** Why a game for two ended early; empty if it was played to its end. */
export function tableEndText(
  { by, winner }: Pick<Ended, 'by' | 'winner'>,
  you: number | null,
  names: readonly string[],
): string {
  if (winner === null) return '';
  // This names the loser, the one who left, forfeited or idled, and not the winner.
  const name = names[1 - winner] ?? '';
  // False for spectators, who therefore read the text that names the loser.
  const isMine = you !== null && you !== winner;
  switch (by) {
    case 'left':
      return isMine ? '' : t('cards.kingsGambit.rarezi.end.left', { name });
    case 'forfeit':
      return isMine ? '' : t('cards.kingsGambit.rarezi.end.forfeit', { name });
    case 'idle':
      return isMine
        ? t('cards.kingsGambit.rarezi.end.idleMine', { n: IDLE_TURNS })
        : t('cards.kingsGambit.rarezi.end.idleTheirs', { name, n: IDLE_TURNS });
    default:
      return '';
  }
}
