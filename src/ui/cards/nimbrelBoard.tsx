/** The board of Nimbrel Hand: four holdings between the two players' cards, and the player's hand. */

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
  roomAt,
  type Side,
  strengthAt,
  TURNS,
  takeBack,
} from '../../rules/cards/nimbrel/game';
import { cardGameResultText } from '../../rules/cards/nimbrel/resultText';
import { sentences } from '../../text/compose';
import { Button } from '../parts/button';
import { Announced } from '../parts/notice';
import { vars } from '../parts/vars';
import { focusFirst } from '../parts/window';
import { t } from '../words';
import { CardFace, CardPicture } from './creatureCard';
import './nimbrel.css';

export const [YOU, FOE]: readonly [Side, Side] = [0, 1];
/** Milliseconds for which the effect of a card is shown. */
export const REVEAL_MS = 900;

const rulesOf = (id: string): string => t(`cards.nimbrelSet.${id}.rules`);

/** The card's index in the hand when it was played, and the holding. */
export type Laying = readonly [inHand: number, at: number];

/**
 * Shows a game and lets the player lay cards for one turn. Cards are laid into `game` at once, so
 * the board shows their effect, and also noted in `lays`, so that they can be handed to `end` or
 * laid again when a new object for the same turn arrives. What happens after `end` is up to the
 * parent.
 */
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
  /** The player looks on at a game of others, and sees the backs of both hands. */
  readonly watches?: boolean;
  /** The player's time left, if turns are timed. */
  readonly clock?: string;
  /** The time is almost over: the cards that are laid are played. */
  readonly hurries?: boolean;
  /** Ends the turn with these cards, in order. */
  end(lays: readonly Laying[]): void;
  /** The card that the loser has paid. */
  readonly lostCard?: string | null;
  /** What there is to say after the game, beside who has won. */
  readonly news?: string;
  /** Buttons shown after the game. */
  readonly after: ComponentChildren;
}) {
  const { game, you, foe, face, waits, committed, watches = false, clock, hurries, end } = props;
  const { lostCard = null, news = '', after } = props;
  const lays = useRef<Laying[]>([]);
  const [, draw] = useState({});
  const [chosen, choose] = useState<number | null>(null);
  const [shownCard, showCard] = useState<string | null>(null);
  const body = useRef<HTMLDivElement>(null);
  const known = useRef(game);
  // Done while rendering, so that hand, costs and strengths below already count the cards laid
  // again. Each index counts in the hand as it was at that moment: with [2, 0] and [0, 1], the
  // second card is the first of what was left, so the order has to be kept.
  if (known.current !== game) {
    // The same turn was sent again, for example because the opponent is ready: play the chosen cards again.
    if (known.current.turn !== game.turn) lays.current = [];
    for (const [inHand, at] of lays.current) lay(game, YOU, inHand, at);
    known.current = game;
  }
  const { players, holdings, result, turn } = game;
  const { hand, magicka } = players[YOU];
  // The game changes in place, so a redraw must be forced. choose(null) alone would not do: if no
  // card was chosen, which is possible when cards are taken back, that state stays the same.
  const act = (does: () => void) => {
    does();
    choose(null);
    draw({});
  };
  const isOver = result !== null;
  // A new turn, the end of a wait and the result change which buttons can be used, so the focus is
  // set again. Laying a card is not among these; layAt handles that itself.
  useEffect(() => focusFirst(body.current), [turn, isOver, waits]);
  const endTurn = () => {
    end(lays.current);
    // A new array, not an emptied one: the one given to `end` may still be in use.
    lays.current = [];
    choose(null);
  };
  // Nothing is sent from here if no card is laid. Once endTurn has emptied `lays`, this is false
  // at the next redraw, and the effect, which depends on it, does not send the same cards twice.
  const isLate = hurries === true && !waits && !isOver && lays.current.length > 0;
  useEffect(() => {
    if (isLate) endTurn();
  }, [isLate]);
  // With keys the focus follows the next step: from the card to a holding where it may go, and back to the hand.
  const chooseCard = (at: number, byKey: boolean) => {
    const next = chosen === at ? null : at;
    choose(next);
    if (byKey && next !== null)
      requestAnimationFrame(() => body.current?.querySelector<HTMLElement>('.holding.open')?.focus());
  };
  // Called only for an open holding, so mayLay has already agreed. `byKey` comes from the click's
  // detail, which is 0 when a key and not a pointer caused it.
  const layAt = (at: number, byKey: boolean) => {
    if (chosen === null) return;
    lays.current.push([chosen, at]);
    act(() => lay(game, YOU, chosen, at));
    if (byKey) requestAnimationFrame(() => focusFirst(body.current));
  };
  const strengths = holdings.map((_, at) => [strengthAt(game, at, YOU, !watches), strengthAt(game, at, FOE)]);
  // Holdings led by the player minus those led by the opponent. Strengths of 5:3, 2:2, 1:4 and 6:0
  // give 1 + 0 - 1 + 1 = 1, so the player's name is marked; at 0 neither is.
  const lead = strengths.reduce((sum, [mine = 0, theirs = 0]) => sum + Math.sign(mine - theirs), 0);
  // The cost of a card can depend on the holding, so the hand shows the lowest: 3, 2, 3 and 3 give
  // 2. For a watcher none is looked up, since only backs are drawn.
  const costs = hand.map((id) =>
    watches ? 0 : Math.min(...holdings.map((_, at) => handCardCost(game, nimbrelCard(id), at, YOU))),
  );
  // A card is blocked if even its cheapest holding costs more than the player has; an equal cost
  // is fine. Whether a holding really takes the card is left to mayLay.
  const isBlocked = (at: number) => costs[at]! > magicka || waits || isOver;
  // This is -1 if no card can be played; the button that ends the turn then gets `first` instead.
  const firstCard = hand.findIndex((_, at) => !isBlocked(at));
  const hint = () => {
    if (watches) return t('cards.kingsGambit.rarezi.next.watch', { a: you, b: foe });
    return waits ? waitingText(foe, committed) : nextText(game, chosen, lays.current);
  };
  // Draws the empty places too. Room for 4 with 2 pieces gives 4 items, two of them empty; with
  // more pieces than room, the number of pieces counts, so none is hidden.
  const pieces = (at: number, side: Side) => (
    <ul class="pieces">
      {Array.from({ length: Math.max(roomAt(game, at), holdings[at]!.sides[side].length) }, (_, index) => {
        const piece = holdings[at]!.sides[side][index];
        return <li key={index}>{piece && pieceOf(game, at, side, piece, showCard)}</li>;
      })}
    </ul>
  );
  return (
    <div class="nimbrel at-table" ref={body}>
      <div class="felt">
        <p class="player">
          {face}
          <b class={lead < 0 ? 'leads' : ''}>{foe}</b>
          <span>
            {t('cards.nimbrel.foe.counts', {
              hand: players[FOE].hand.length,
              deck: players[FOE].deck.length,
            })}
          </span>
          {committed && !isOver && <i>{t('cards.nimbrel.foe.committed')}</i>}
          <span class="clock">{clock}</span>
        </p>
        <div class="holdings">
          {holdings.map(({ id }, at) => {
            const [mine = 0, theirs = 0] = strengths[at]!;
            // The button is not disabled when this is false, because its focus also shows the
            // holding's rules; the click is ignored instead.
            const open = !waits && chosen !== null && mayLay(game, YOU, chosen, at);
            return (
              <section key={id}>
                {pieces(at, FOE)}
                <button
                  type="button"
                  class={`choosable holding${open ? ' open' : ''}`}
                  onFocus={() => showCard(id)}
                  onClick={(event) => open && layAt(at, event.detail === 0)}
                >
                  <b>{cardName(id)}</b>
                  <span class={theirs > mine ? 'leads' : ''}>{theirs}</span>
                  <span class={mine > theirs ? 'leads' : ''}>{mine}</span>
                </button>
                {pieces(at, YOU)}
              </section>
            );
          })}
        </div>
        <p class="player">
          <b class={lead > 0 ? 'leads' : ''}>{you}</b>
          {!isOver && <Announced text={hint()} />}
        </p>
      </div>
      <p class="card-words">
        {shownCard && (
          <>
            <b>{sentences(cardName(shownCard))}</b> {rulesOf(shownCard)}{' '}
            <i>{t(`cards.nimbrelSet.${shownCard}.flavor`)}</i>
          </>
        )}
      </p>
      {result ? (
        <div class="after">
          {lostCard !== null && (
            <span class={`creature-card ${nimbrelCard(lostCard).kind}`}>
              <CardFace id={lostCard} cost={nimbrelCard(lostCard).cost} />
            </span>
          )}
          <div>
            {!watches && <h3>{verdict(result)}</h3>}
            <p>
              <Announced text={`${cardGameResultText({ ...result, names: [you, foe] })} ${news ?? ''}`} />
            </p>
          </div>
          {after}
        </div>
      ) : (
        <div class="own">
          <div class="in-hand">
            {hand.length === 0 && <p>{t('cards.nimbrel.hand.empty')}</p>}
            {hand.map((id, at) => {
              // The distance from the middle of the hand, for the style sheet: four cards get
              // -1.5, -0.5, 0.5 and 1.5, a single one 0.
              const style = vars({ '--at': at - (hand.length - 1) / 2 });
              if (watches) return <span key={at} class="creature-card back" style={style} />;
              return (
                <button
                  key={`${turn} ${at} ${id}`}
                  type="button"
                  class={`choosable creature-card ${nimbrelCard(id).kind}${chosen === at ? ' chosen' : ''}`}
                  style={style}
                  title={t('cards.nimbrel.cost', { cost: costs[at]! })}
                  aria-disabled={isBlocked(at)}
                  data-first={at === firstCard ? '' : undefined}
                  onFocus={() => showCard(id)}
                  onClick={(event) => !isBlocked(at) && chooseCard(at, event.detail === 0)}
                >
                  <CardFace id={id} cost={costs[at]!} />
                </button>
              );
            })}
          </div>
          <div class="turn">
            <p>
              {t('cards.nimbrel.track.turn')} <b>{turn}</b> / {TURNS}
              {!watches && (
                <>
                  {' · '}
                  <b>{t('cards.nimbrel.cost', { cost: magicka })}</b>
                </>
              )}
            </p>
            {!watches && (
              <>
                <Button main first={firstCard < 0 && !waits} disabled={waits} onPress={endTurn}>
                  {t('cards.nimbrel.press.end')}
                </Button>
                <Button
                  disabled={waits || lays.current.length === 0}
                  onPress={() => {
                    // The notes have to go with the cards. Otherwise endTurn would send them, and
                    // a new object for the same turn would have them laid again.
                    lays.current = [];
                    act(() => takeBack(game, YOU));
                  }}
                >
                  {t('cards.nimbrel.press.back')}
                </Button>
              </>
            )}
          </div>
        </div>
      )}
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
  // A chosen card that fits nowhere does not get this hint, but falls through to what the rest of
  // the hand allows.
  if (id !== undefined && mayLayAny(chosen!)) return t('cards.nimbrel.next.place', { card: cardName(id) });
  // An empty hand ends here too, as `some` is false for an empty array.
  if (!hand.some((_, inHand) => mayLayAny(inHand))) return t('cards.nimbrel.next.none');
  return t(lays.length > 0 ? 'cards.nimbrel.next.more' : 'cards.nimbrel.next.choose');
}

function verdict({ how, winner }: GameResult): string {
  // Checked before the winner, so that a void game is never called drawn, won or lost.
  if (how === 'void') return t('cards.nimbrel.verdict.void');
  if (winner === null) return t('cards.nimbrel.verdict.drawn');
  return t(winner === YOU ? 'cards.nimbrel.verdict.won' : 'cards.nimbrel.verdict.lost');
}

/**
 * A face-down card of the opponent is drawn as a back, without a button, so its name cannot be
 * read out or shown either. The player's own are drawn open with the class `laid`, as long as they
 * have a name.
 */
function pieceOf(game: NimbrelGame, at: number, side: Side, piece: Piece, showCard: (id: string) => void) {
  // The relay does not name cards that the player may not see.
  if (piece.down && (side === FOE || piece.id === '')) return <span class="piece back" />;
  const { id } = formOf(piece);
  const power = powerOf(game, at, side, piece);
  return (
    <button
      type="button"
      class={`choosable piece${piece.down ? ' laid' : ''}`}
      aria-label={`${cardName(id)} ${power}`}
      onFocus={() => showCard(id)}
    >
      <CardPicture id={id} />
      <span class="power">{power}</span>
    </button>
  );
}
