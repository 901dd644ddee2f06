/** Nimbrel Hand: a deck and somebody to play against, then the holdings round the table. */

import { useEffect, useRef, useState } from 'preact/hooks';
import { PERSON_LOOKS } from '../../core/codes/people';
import { PORTRAITS_ARCHIVE } from '../../core/codes/textures';
import { cardName, DECKS, nimbrelCard } from '../../rules/cards/nimbrel/cardSet';
import {
  beginReveal,
  dealNimbrel,
  formOf,
  handCardCost,
  lay,
  mayLay,
  type NimbrelGame,
  type Piece,
  powerOf,
  revealNext,
  type Side,
  strengthAt,
  TURNS,
  takeBack,
} from '../../rules/cards/nimbrel/game';
import { regularLays } from '../../rules/cards/nimbrel/regular';
import { cardGameResultText } from '../../rules/cards/nimbrel/resultText';
import { Button } from '../parts/button';
import { Picture } from '../parts/picture';
import { ActionRow, ChoiceRow, Section } from '../parts/rows';
import { focusFirst, Window } from '../parts/window';
import { showWindow } from '../parts/windowStack';
import { playUiSound } from '../skin/uiSounds';
import { t } from '../words';
import type { Opponent } from './opponent';
import './nimbrel.css';

const [YOU, FOE]: readonly [Side, Side] = [0, 1];
/** Milliseconds in which one can see what a card has done. */
const SHOWN = 900;

export const showNimbrel = (you: string, company: readonly Opponent[]): void => {
  showWindow((close) => <Nimbrel you={you} company={company} close={close} />);
};

function Nimbrel(props: { readonly you: string; readonly company: readonly Opponent[]; close(): void }) {
  const { you, company, close } = props;
  const [deck, setDeck] = useState(DECKS[0]!.id);
  const [played, setPlayed] = useState<{ readonly game: NimbrelGame; readonly foe: Opponent } | null>(null);
  const own = DECKS.find(({ id }) => id === deck)!.cards;
  const deal = (foe: Opponent) => setPlayed({ foe, game: dealNimbrel([own, foe.deck], Math.random) });
  return (
    <Window title={t('cards.nimbrel.title')} size="large" onClose={close}>
      {played ? (
        <Board {...played} you={you} again={() => deal(played.foe)} />
      ) : (
        <>
          <p class="message">{t('cards.nimbrel.help', { turns: TURNS })}</p>
          <ChoiceRow
            label={t('cards.nimbrel.setup.deck')}
            value={deck}
            choices={DECKS.map(({ id }) => ({ value: id, label: t(`cards.nimbrel.deck.${id}`) }))}
            onChange={(id: string) => setDeck(id)}
          />
          <Section title={t('cards.nimbrel.setup.against')} />
          {company.map((foe) => (
            <ActionRow
              key={foe.name}
              label={foe.name}
              note={t(`cards.kingsGambit.tier.${foe.tier}.name`)}
              onPress={() => deal(foe)}
            />
          ))}
        </>
      )}
    </Window>
  );
}

const rulesOf = (id: string): string => t(`cards.nimbrelSet.${id}.rules`);

function Board(props: {
  readonly game: NimbrelGame;
  readonly you: string;
  readonly foe: Opponent;
  again(): void;
}) {
  const { game, you, foe, again } = props;
  const [, draw] = useState({});
  const [chosen, choose] = useState<number | null>(null);
  const [told, tell] = useState<string | null>(null);
  const body = useRef<HTMLDivElement>(null);
  const { players, holdings, result, revealing, turn } = game;
  const { hand, magicka } = players[YOU];
  const act = (does: () => void) => {
    does();
    choose(null);
    draw({});
  };
  useEffect(() => {
    if (!revealing) return;
    const timer = setTimeout(() => {
      playUiSound('PageTurn');
      act(() => revealNext(game));
    }, SHOWN);
    return () => clearTimeout(timer);
  });
  useEffect(() => focusFirst(body.current), [turn, result]);
  const endTurn = () =>
    act(() => {
      regularLays(game, FOE, foe.slips, Math.random);
      beginReveal(game);
    });
  const pieces = (at: number, side: Side) => (
    <ul class="pieces">
      {holdings[at]!.sides[side].map((piece, index) => (
        <li key={index}>{pieceOf(game, at, side, piece, tell)}</li>
      ))}
    </ul>
  );
  return (
    <div class="nimbrel" ref={body}>
      <div class="across">
        <Picture
          class="face"
          layers={[{ archive: PORTRAITS_ARCHIVE, record: PERSON_LOOKS.indexOf(foe.look), coat: foe.coat }]}
        />
        <b>{foe.name}</b>
        <span>
          {t('cards.nimbrel.foe.counts', { hand: players[FOE].hand.length, deck: players[FOE].deck.length })}
        </span>
        {revealing && <i>{t('cards.nimbrel.foe.committed')}</i>}
        <span class="track">
          {t('cards.nimbrel.track.turn')} <b>{turn}</b> / {TURNS}
        </span>
        <span>
          {t('cards.nimbrel.magicka')} <b>{magicka}</b>
        </span>
      </div>
      <div class="holdings">
        {holdings.map(({ id }, at) => {
          const [mine, theirs] = [strengthAt(game, at, YOU, true), strengthAt(game, at, FOE)];
          const open = chosen !== null && mayLay(game, YOU, chosen, at);
          return (
            <section key={id}>
              {pieces(at, FOE)}
              <button
                type="button"
                class={`choosable holding${open ? ' open' : ''}`}
                onFocus={() => tell(id)}
                onClick={() => open && act(() => lay(game, YOU, chosen, at))}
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
            <b>{verdict(result.winner)}.</b> {cardGameResultText({ ...result, names: [you, foe.name] })}
          </>
        ) : (
          told && (
            <>
              <b>{cardName(told)}.</b> {rulesOf(told)} <i>{t(`cards.nimbrelSet.${told}.flavor`)}</i>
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
              aria-disabled={cost > magicka || revealing || result !== null}
              data-first={at === 0 && !result ? '' : undefined}
              onFocus={() => tell(id)}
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
          <Button main first onPress={again}>
            {t('cards.nimbrel.press.again')}
          </Button>
        ) : (
          <>
            <Button
              disabled={revealing || game.laid.length === 0}
              onPress={() => act(() => takeBack(game, YOU))}
            >
              {t('cards.nimbrel.press.back')}
            </Button>
            <Button main disabled={revealing} onPress={endTurn}>
              {t('cards.nimbrel.press.end')}
            </Button>
          </>
        )}
      </div>
    </div>
  );
}

function verdict(winner: Side | null): string {
  if (winner === null) return t('cards.nimbrel.verdict.drawn');
  return t(winner === YOU ? 'cards.nimbrel.verdict.won' : 'cards.nimbrel.verdict.lost');
}

function pieceOf(game: NimbrelGame, at: number, side: Side, piece: Piece, tell: (id: string) => void) {
  if (piece.down && side === FOE) return <span class="piece down" />;
  const { id } = formOf(piece);
  return (
    <button type="button" class={`choosable piece${piece.down ? ' laid' : ''}`} onFocus={() => tell(id)}>
      <span>{cardName(id)}</span>
      <b>{powerOf(game, at, side, piece)}</b>
    </button>
  );
}
