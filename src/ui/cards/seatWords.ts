/** Texts about seats and pots at a table of players. */

import { IDLE_TURNS, type TableEnd } from '../../rules/online/tables';
import { t } from '../../text/textManager';

const key = (name: string, args?: Parameters<typeof t>[1]): string => t(`cards.kingsGambit.${name}`, args);

export interface SeatLine {
  readonly name: string;
  readonly ready: boolean;
  readonly gold: number;
}

export function gambitSeatText(seat: SeatLine | null): string {
  if (!seat) return key('rarezi.seatEmpty');
  const { name, ready, gold } = seat;
  if (!ready) return key('rarezi.seat', { name });
  return gold > 0 ? key('rarezi.seatStake', { name, n: gold }) : key('rarezi.seatReady', { name });
}

export function gambitPotText(
  { by, winner }: { readonly by: string; readonly winner: number | null },
  pot: number,
  names: readonly string[],
): string {
  if (!pot) return key('result.fun');
  if (by === 'void' || winner === null) return key('rarezi.watchGold.void');
  return key('rarezi.watchGold.pot', { name: names[winner] ?? '', pot });
}

/** Why a game for two ended early, and who won. `you` is null for spectators. */
export function tableEndText(
  { by, winner }: Pick<TableEnd, 'by' | 'winner'>,
  you: number | null,
  names: readonly string[],
): string {
  if (winner === null) return '';
  if (by !== 'left' && by !== 'idle')
    return you === null ? `${key('rarezi.watchWin', { name: names[winner] ?? '' })}.` : '';
  const name = names[1 - winner] ?? '';
  const isMine = you !== null && you !== winner;
  if (by === 'left') {
    if (isMine) return `${key('result.loseForfeit')}.`;
    return key(you === null ? 'rarezi.end.left' : 'log.forfeitTheirs', { name });
  }
  return isMine
    ? key('rarezi.end.idleMine', { n: IDLE_TURNS })
    : key('rarezi.end.idleTheirs', { name, n: IDLE_TURNS });
}
