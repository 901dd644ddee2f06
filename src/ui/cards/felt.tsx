/** The felt of a Hold'em table: faces, cards, gold and the buttons for the next move. */

import type { ComponentChildren } from 'preact';
import { useEffect, useRef } from 'preact/hooks';
import { type TablePlayer, YOU } from '../../rules/cards/cardTable';
import { handKind, handValue } from '../../rules/cards/deck';
import { choicesOf, type Hand, type Move, potOf } from '../../rules/cards/holdem';
import { sentences } from '../../text/compose';
import { Button } from '../parts/button';
import { Announced } from '../parts/notice';
import { focusFirst } from '../parts/window';
import { playUiSound } from '../skin/uiSounds';
import { t } from '../words';
import { PlayingCard } from './playingCard';
import './felt.css';
import './cardTable.css';

/**
 * What the felt and its helpers `Place` and `resultText` share. `Felt` hands its props on to them
 * whole.
 */
interface Sight {
  readonly hand: Hand;
  /** Played for fun, with chips instead of gold. */
  readonly chips: boolean;
  /** The player looks on at a game of others. */
  readonly watches?: boolean;
  /**
   * Indexed by seat with the user included, unlike `faces`. Just three fields are asked for, so a
   * caller needs no full table players.
   */
  readonly players: readonly Pick<TablePlayer, 'name' | 'stack' | 'said'>[];
}

export const amountText = (amount: number, chips: boolean): string =>
  chips ? t('cards.holdem.chips', { n: amount }) : t('trade.price', { gold: amount });

/**
 * Draws a hand from the view of seat `YOU`, without changing it; the moves come in as `children`.
 * The kind of the user's hand appears once the board has cards, and not after a fold or for an
 * onlooker.
 */
export function Felt(
  props: Sight & {
    /** One for each player but the user, in seat order. */
    readonly faces: readonly ComponentChildren[];
    /** The buttons for the next move. */
    readonly children: ComponentChildren;
  },
) {
  const { hand, players, chips, watches = false, faces, children } = props;
  const body = useRef<HTMLDivElement>(null);
  const { turn } = hand;
  const own = hand.seats[YOU]!;
  // Moves the focus to the buttons when the user is to act or the hand has ended. Bound to `turn`,
  // so that other redraws don't take the focus away from the button the user has gone to.
  useEffect(() => {
    if (turn === null || turn === YOU) focusFirst(body.current);
  }, [turn]);
  // Sounds on the first draw and then when the pot's total has changed. A move that adds nothing,
  // such as a check, is silent.
  useEffect(() => playUiSound('CoinsDrop'), [potOf(hand)]);
  return (
    <div class="card-table at-table" ref={body}>
      <div class="felt">
        <ul class="regulars">
          {faces.map((face, at) => (
            <li key={at} class={seatClass(hand, at + 1)}>
              <h3>{players[at + 1]!.name}</h3>
              {face}
              <Place {...props} seat={at + 1} />
            </li>
          ))}
        </ul>
        <div class="board">
          <span class="hand">
            {Array.from({ length: 5 }, (_, at) =>
              hand.board[at] ? <PlayingCard key={at} card={hand.board[at]} /> : <i key={at} class="place" />,
            )}
          </span>
          <p class="pot">
            <Announced
              text={
                turn === null
                  ? resultText(props)
                  : t('cards.holdem.pot', { amount: amountText(potOf(hand), chips) })
              }
            />
          </p>
        </div>
        <div class={`own ${seatClass(hand, YOU)}`}>
          {watches && <h3>{players[YOU]!.name}</h3>}
          <Place {...props} seat={YOU} />
          {!own.folded && !watches && hand.board.length > 0 && (
            <p class="kind">{t(`cards.holdem.kind.${handKind(handValue([...own.cards, ...hand.board]))}`)}</p>
          )}
        </div>
      </div>
      <div class="moves">{children}</div>
    </div>
  );
}

/**
 * The buttons stay in place and are disabled while others move, so the row doesn't vanish between
 * turns.
 */
export function Moves({ hand, play }: { readonly hand: Hand; play(move: Move): void }) {
  const waits = hand.turn !== YOU;
  // `call` is what the player must add, and 0 makes the button a check. `raise` is missing when no
  // raise is possible; its limits are totals to raise to, not amounts to add.
  const { call, raise } = choicesOf(hand, YOU);
  const { stack, bet } = hand.seats[YOU]!;
  // Offers a small raise, a raise by the pot, and all-in.
  const steps = [hand.bet + potOf(hand) + call];
  // With a bet of 20, a pot of 50 and 20 to call, the pot raise goes to 90. Limits of 40 and 200
  // then give buttons for 40 and 90. With a `most` of 80 the 90 drops out. `most` itself is
  // excluded because all-in has its own button, and the set keeps equal steps from giving two
  // buttons with one key.
  const raises = raise
    ? [...new Set([raise.least, ...steps])].filter((to) => to >= raise.least && to < raise.most)
    : [];
  return (
    <>
      <Button keepsFocus disabled={waits} onPress={() => play('fold')}>
        {t('cards.holdem.press.fold')}
      </Button>
      <Button main first keepsFocus disabled={waits} onPress={() => play('call')}>
        {call === 0 ? t('cards.holdem.press.check') : t('cards.holdem.press.call', { gold: call })}
      </Button>
      {raises.map((to) => (
        <Button key={to} keepsFocus disabled={waits} onPress={() => play({ raiseTo: to })}>
          {t('cards.holdem.press.raise', { gold: to })}
        </Button>
      ))}
      {raise && (
        <Button keepsFocus disabled={waits} onPress={() => play({ raiseTo: raise.most })}>
          {t('cards.holdem.press.allIn', { gold: stack + bet })}
        </Button>
      )}
    </>
  );
}

/**
 * A fold outweighs the rest. After the hand a seat counts as winner if it got more than it paid:
 * 90 for 40 does, 40 for 40 is just its own gold back.
 */
function seatClass({ seats, turn, won }: Hand, seat: number): string {
  const { folded, paid } = seats[seat]!;
  if (folded) return 'out';
  if (turn === null) return (won[seat] ?? 0) > paid ? 'winner' : '';
  return turn === seat ? 'turn' : '';
}

function Place({ hand, players, chips, watches, seat }: Sight & { readonly seat: number }) {
  const { cards, folded } = hand.seats[seat]!;
  const { said, stack } = players[seat]!;
  // Cards are laid open when the hand is over and at least two players are left. If all but one
  // folded, the winner's cards stay hidden.
  const shown = hand.turn === null && hand.seats.filter((other) => !other.folded).length > 1;
  // While the hand runs, its seat knows the gold that is left; afterwards the table's player does.
  const gold = hand.turn === null ? stack : hand.seats[seat]!.stack;
  // The user sees the own cards even after folding. A card that may not be seen is passed as null,
  // so its value doesn't reach the picture.
  return (
    <>
      <span class="hand">
        {cards.map((card, at) => (
          <PlayingCard key={at} card={(seat === YOU && !watches) || (shown && !folded) ? card : null} />
        ))}
      </span>
      <p class="stack">{amountText(gold, chips)}</p>
      <p class="word">{said && t(`cards.holdem.said.${said.word}`, { gold: said.bet })}</p>
    </>
  );
}

/**
 * Meant for a finished hand, as `won` is read for each seat. Several seats can win, and each gets
 * its own sentence. If no seat gained anything, the text is empty and the last one steps in.
 */
function resultText({ hand, players, chips, watches }: Sight): string {
  const { seats, won, board } = hand;
  const shown = seats.filter(({ folded }) => !folded).length > 1;
  return (
    sentences(
      ...seats.flatMap(({ paid, cards }, seat) => {
        // The gain, not the whole share: 100 won after paying 40 is told as 60. Seats that lost or
        // broke even are left out.
        const gold = won[seat]! - paid;
        if (gold <= 0) return [];
        // For an onlooker seat `YOU` belongs to somebody else, so it is named like the others.
        const who = seat === YOU && !watches ? 'you' : 'other';
        const args = { name: players[seat]!.name, amount: amountText(gold, chips) };
        if (!shown) return [t(`cards.holdem.won.${who}`, args)];
        const kind = t(`cards.holdem.kind.${handKind(handValue([...cards, ...board]))}`);
        return [t(`cards.holdem.won.${who}With`, { ...args, kind })];
      }),
    ) || t('cards.holdem.won.nobody')
  );
}
