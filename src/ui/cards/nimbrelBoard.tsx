/** The board of Nimbrel Hand: four holdings between the two hands. */

import type { ComponentChildren } from 'preact';
import { useEffect, useRef, useState } from 'preact/hooks';
import { cardName, nimbrelCard } from '../../rules/cards/nimbrel/cardSet';
import {
  formOf,
  type GameResult,
  handCardCost,
  lay,
  mayLay,
  type NimbrelGame,
  type Piece,
  powerOf,
  type Side,
  strengthAt,
  TURNS,
  takeBack,
} from '../../rules/cards/nimbrel/game';
import { cardGameResultText } from '../../rules/cards/nimbrel/resultText';
import { Button } from '../parts/button';
import { focusFirst } from '../parts/window';
import { t } from '../words';
import './nimbrel.css';

export const [YOU, FOE]: readonly [Side, Side] = [0, 1];
/** Milliseconds for which the effect of a card is shown. */
export const REVEAL_MS = 900;

const rulesOf = (id: string): string => t(`cards.nimbrelSet.${id}.rules`);

/** The card's index in the hand when it was played, and the holding. */
export type Laying = readonly [inHand: number, at: number];

export function NimbrelBoard(props: {
  readonly game: NimbrelGame;
  readonly you: string;
  readonly foe: string;
  /** The opponent's face. */
  readonly face: ComponentChildren;
  /** Input is blocked: cards are being revealed, or the opponent is choosing. */
  readonly waits: boolean;
  /** The opponent has chosen their cards for this turn. */
  readonly committed: boolean;
  /** The player's time left, if turns are timed. */
  readonly clock?: string;
  /** Ends the turn with these cards, in order. */
  end(lays: readonly Laying[]): void;
  /** Buttons shown after the game. */
  readonly after: ComponentChildren;
}) {
  const { game, you, foe, face, waits, committed, clock, end, after } = props;
  const lays = useRef<Laying[]>([]);
  const [, draw] = useState({});
  const [chosen, choose] = useState<number | null>(null);
  const [shownCard, showCard] = useState<string | null>(null);
  const body = useRef<HTMLDivElement>(null);
  const known = useRef(game);
  if (known.current !== game) {
    // The same turn was sent again, for example because the opponent is ready: play the chosen cards again.
    if (known.current.turn !== game.turn) lays.current = [];
    for (const [inHand, at] of lays.current) lay(game, YOU, inHand, at);
    known.current = game;
  }
  const { players, holdings, result, turn } = game;
  const { hand, magicka } = players[YOU];
  const act = (does: () => void) => {
    does();
    choose(null);
    draw({});
  };
  useEffect(() => focusFirst(body.current), [turn, result]);
  const endTurn = () => {
    end(lays.current);
    lays.current = [];
    choose(null);
  };
  const layAt = (at: number) => {
    if (chosen === null) return;
    lays.current.push([chosen, at]);
    act(() => lay(game, YOU, chosen, at));
  };
  const pieces = (at: number, side: Side) => (
    <ul class="pieces">
      {holdings[at]!.sides[side].map((piece, index) => (
        <li key={index}>{pieceOf(game, at, side, piece, showCard)}</li>
      ))}
    </ul>
  );
  return (
    <div class="nimbrel" ref={body}>
      <div class="across">
        {face}
        <b>{foe}</b>
        <span>
          {t('cards.nimbrel.foe.counts', { hand: players[FOE].hand.length, deck: players[FOE].deck.length })}
        </span>
        {committed && <i>{t('cards.nimbrel.foe.committed')}</i>}
        <span class="track">{clock}</span>
        <span>
          {t('cards.nimbrel.track.turn')} <b>{turn}</b> / {TURNS}
        </span>
        <span>
          {t('cards.nimbrel.magicka')} <b>{magicka}</b>
        </span>
      </div>
      <div class="holdings">
        {holdings.map(({ id }, at) => {
          const [mine, theirs] = [strengthAt(game, at, YOU, true), strengthAt(game, at, FOE)];
          const open = !waits && chosen !== null && mayLay(game, YOU, chosen, at);
          return (
            <section key={id}>
              {pieces(at, FOE)}
              <button
                type="button"
                class={`choosable holding${open ? ' open' : ''}`}
                onFocus={() => showCard(id)}
                onClick={() => open && layAt(at)}
              >
                <span class={theirs > mine ? 'leads' : ''}>{theirs}</span>
                <b>{cardName(id)}</b>
                <span class={mine > theirs ? 'leads' : ''}>{mine}</span>
              </button>
              {pieces(at, YOU)}
            </section>
          );
        })}
      </div>
      <p class="card-words">
        {result ? (
          <>
            <b>{verdict(result)}.</b> {cardGameResultText({ ...result, names: [you, foe] })}
          </>
        ) : (
          shownCard && (
            <>
              <b>{cardName(shownCard)}.</b> {rulesOf(shownCard)}{' '}
              <i>{t(`cards.nimbrelSet.${shownCard}.flavor`)}</i>
            </>
          )
        )}
      </p>
      <div class="in-hand">
        {hand.length === 0 && <p>{t('cards.nimbrel.hand.empty')}</p>}
        {hand.map((id, at) => {
          const card = nimbrelCard(id);
          const cost = Math.min(...holdings.map((_, place) => handCardCost(game, card, place, YOU)));
          return (
            <button
              key={`${turn} ${at} ${id}`}
              type="button"
              class={`choosable nimbrel-card ${card.kind}${chosen === at ? ' chosen' : ''}`}
              aria-disabled={cost > magicka || waits || result !== null}
              data-first={at === 0 && !result ? '' : undefined}
              onFocus={() => showCard(id)}
              onClick={() => choose(chosen === at ? null : at)}
            >
              <span class="cost" title={t('cards.nimbrel.cost', { cost })}>
                {cost}
              </span>
              <b>{cardName(id)}</b>
              {card.kind === 'unit' && <span class="power">{card.power}</span>}
            </button>
          );
        })}
      </div>
      <div class="moves">
        {result ? (
          after
        ) : (
          <>
            <p role="status">{waits ? waitingText(foe, committed) : nextText(game, chosen, lays.current)}</p>
            <Button
              disabled={waits || lays.current.length === 0}
              onPress={() => {
                lays.current = [];
                act(() => takeBack(game, YOU));
              }}
            >
              {t('cards.nimbrel.press.back')}
            </Button>
            <Button main disabled={waits} onPress={endTurn}>
              {t('cards.nimbrel.press.end')}
            </Button>
          </>
        )}
      </div>
    </div>
  );
}

const waitingText = (name: string, committed: boolean): string =>
  committed ? t('cards.nimbrel.next.reveal') : t('cards.nimbrel.next.waits', { name });

/** A hint for the next move. */
function nextText(game: NimbrelGame, chosen: number | null, lays: readonly Laying[]): string {
  const { hand } = game.players[YOU];
  const id = chosen === null ? undefined : hand[chosen];
  const mayLayAny = (inHand: number) => game.holdings.some((_, at) => mayLay(game, YOU, inHand, at));
  if (id !== undefined && mayLayAny(chosen!)) return t('cards.nimbrel.next.place', { card: cardName(id) });
  if (!hand.some((_, inHand) => mayLayAny(inHand))) return t('cards.nimbrel.next.none');
  return t(lays.length > 0 ? 'cards.nimbrel.next.more' : 'cards.nimbrel.next.choose');
}

function verdict({ how, winner }: GameResult): string {
  if (how === 'void') return t('cards.nimbrel.verdict.void');
  if (winner === null) return t('cards.nimbrel.verdict.drawn');
  return t(winner === YOU ? 'cards.nimbrel.verdict.won' : 'cards.nimbrel.verdict.lost');
}

function pieceOf(game: NimbrelGame, at: number, side: Side, piece: Piece, showCard: (id: string) => void) {
  if (piece.down && side === FOE) return <span class="piece down" />;
  const { id } = formOf(piece);
  return (
    <button type="button" class={`choosable piece${piece.down ? ' laid' : ''}`} onFocus={() => showCard(id)}>
      <span>{cardName(id)}</span>
      <b>{powerOf(game, at, side, piece)}</b>
    </button>
  );
}
