/** Nimbrel Hand against a computer opponent: the choice of deck and opponent, then the board. */

import { useEffect, useState } from 'preact/hooks';
import { cardName } from '../../rules/cards/nimbrel/cardSet';
import { type CardCollection, chooseLostCard, isDeck } from '../../rules/cards/nimbrel/collection';
import {
  beginReveal,
  concede,
  dealNimbrel,
  type NimbrelGame,
  revealNext,
  TURNS,
} from '../../rules/cards/nimbrel/game';
import { layNpcCards } from '../../rules/cards/nimbrel/regular';
import { messageBox } from '../notify';
import { Button } from '../parts/button';
import { Section, SwitchRow } from '../parts/rows';
import { Window } from '../parts/window';
import { showWindow } from '../parts/windowStack';
import { playUiSound } from '../skin/uiSounds';
import { t } from '../words';
import { cardsOf, DeckPicker, OWN_DECK } from './deckPicker';
import { FOE, NimbrelBoard, REVEAL_MS, YOU } from './nimbrelBoard';
import type { Opponent } from './opponent';
import { PersonFace } from './personFace';

/**
 * A game with what was agreed about the card. The game is changed in place by the board and by the
 * steps below, so a redraw has to be asked for after each step.
 */
interface Played {
  readonly game: NimbrelGame;
  readonly foe: Opponent;
  /** The loser pays a card. */
  readonly keeps: boolean;
  /** The card that the loser has paid. */
  lostCard: string | null;
}

/** Pays the loser's card, once the game has a result. */
function payCard(played: Played, collection: CardCollection): void {
  const { game, foe, keeps, lostCard } = played;
  const winner = game.result?.winner ?? null;
  // finish calls this after each step of the reveal, so it has to do nothing until there is a
  // winner, and nothing a second time. A game without a winner costs no card.
  if (!keeps || winner === null || lostCard !== null) return;
  if (winner === YOU) {
    // In both branches the loser's deck comes first and the winner's cards second. Only the
    // player's collection is changed here; the opponent is told through payCard.
    played.lostCard = chooseLostCard(foe.deck, collection.cards, Math.random);
    foe.payCard();
    collection.add(played.lostCard);
  } else {
    played.lostCard = chooseLostCard(collection.deck, foe.deck, Math.random);
    collection.remove(played.lostCard);
  }
}

/**
 * Asked for only when a card was paid, so there is a winner, and one who is not the player is the
 * opponent.
 */
function lostCardText({ game, foe: { name } }: Played, id: string): string {
  const card = cardName(id);
  return game.result?.winner === YOU
    ? t('cards.nimbrel.wonCard', { card, name })
    : t('cards.nimbrel.lostCard', { card, name });
}

/** A game that is not over when its window closes costs nobody a card: the player has been asked, or was moved away. */
export const showNimbrel = (you: string, company: readonly Opponent[], collection: CardCollection): void =>
  void showWindow((close) => <Nimbrel you={you} company={company} collection={collection} close={close} />);

function Nimbrel(props: {
  readonly you: string;
  readonly company: readonly Opponent[];
  readonly collection: CardCollection;
  close(): void;
}) {
  const { you, company, collection, close } = props;
  const [deck, setDeck] = useState(OWN_DECK);
  const [keeps, setKeeps] = useState(false);
  const [played, setPlayed] = useState<Played | null>(null);
  const [, draw] = useState({});
  const game = played?.game;
  // The reveal goes on when the result is known, too: the player may have given up during it.
  useEffect(() => {
    if (!game?.revealing || game.result) return;
    // One step at a time: finish redraws, the effect runs again and sets the timer for the next
    // step, until the reveal is over.
    const timer = setTimeout(() => {
      playUiSound('PageTurn');
      revealNext(game);
      finish();
    }, REVEAL_MS);
    // Without this, a redraw during the delay would leave two timers running and reveal a step too
    // early.
    return () => clearTimeout(timer);
  });
  // Common end of a reveal step and of giving up: pays the card if there is now a winner, then
  // shows what has changed.
  const finish = () => {
    if (played) payCard(played, collection);
    draw({});
  };
  const leave = () => {
    if (!played || !game || game.result) {
      close();
      return;
    }
    const { name } = played.foe;
    const question = played.keeps ? t('cards.nimbrel.leaveSure', { name }) : t('cards.table.leaveSure');
    const buttons = [t('cards.kingsGambit.press.forfeitFun'), t('cards.kingsGambit.press.cancel')];
    void messageBox(question, { buttons, destroys: true }).then((choice) => {
      if (choice !== 0) return;
      // Giving up gives the game a result, so finish can pay the card if one was agreed. The
      // window stays open and shows that result.
      concede(game, YOU);
      finish();
    });
  };
  // Worked out at each redraw, so a card won or lost is already counted when the deck is checked
  // for the next game.
  const own = cardsOf(deck, collection);
  // The switch is hidden for other decks but keeps its state, so the deck has to be checked here
  // as well.
  const forCard = keeps && deck === OWN_DECK;
  const deal = (foe: Opponent, card: boolean) =>
    setPlayed({ foe, keeps: card, game: dealNimbrel([own, foe.deck], Math.random), lostCard: null });
  return (
    <Window
      title={t('cards.nimbrel.title')}
      size="large"
      page={played ? 'game' : 'setup'}
      onClose={leave}
      closeLabel={t(
        game && !game.result ? 'cards.kingsGambit.press.forfeitFun' : 'cards.kingsGambit.press.back',
      )}
    >
      {played ? (
        <NimbrelBoard
          game={played.game}
          you={you}
          foe={played.foe.name}
          face={<PersonFace person={played.foe} />}
          waits={played.game.revealing}
          committed={played.game.revealing}
          end={() => {
            // The board has already laid the player's cards into this same game, so the list it
            // hands over is not needed. The opponent has to lay before beginReveal, or there would
            // be nothing of theirs to reveal.
            layNpcCards(played.game, FOE, played.foe.slips, Math.random);
            beginReveal(played.game);
            // Needed for the effect above to notice the reveal and set its first timer.
            draw({});
          }}
          lostCard={played.lostCard}
          news={played.lostCard === null ? '' : lostCardText(played, played.lostCard)}
          after={
            <Button main first ignoresDoublePress onPress={() => setPlayed(null)}>
              {t('cards.nimbrel.press.again')}
            </Button>
          }
        />
      ) : (
        <div class="before-game">
          <p class="message">{t('cards.nimbrel.help', { turns: TURNS })}</p>
          <DeckPicker collection={collection} deck={deck} change={setDeck} />
          {deck === OWN_DECK && (
            <SwitchRow
              label={t('cards.nimbrel.setup.keeps')}
              note={t('cards.nimbrel.setup.keepsWhy')}
              on={keeps}
              onChange={setKeeps}
            />
          )}
          <Section title={t('cards.nimbrel.setup.against')} />
          {company.length === 0 && <p class="message">{t('cards.holdem.nobody')}</p>}
          <div class="opponents">
            {company.map((foe, at) => {
              // An opponent who has paid can still be played, but the game is then without a card.
              const hasPaid = forCard && foe.hasPaidCard();
              return (
                <button
                  key={foe.name}
                  type="button"
                  class="choosable card"
                  disabled={!isDeck(own)}
                  data-first={at === 0 ? '' : undefined}
                  onClick={() => deal(foe, forCard && !hasPaid)}
                >
                  <PersonFace person={foe} />
                  <h3>{foe.name}</h3>
                  <p>{t(`cards.kingsGambit.tier.${foe.tier}.name`)}</p>
                  {hasPaid && <p>{t('cards.nimbrel.setup.paid')}</p>}
                </button>
              );
            })}
          </div>
        </div>
      )}
    </Window>
  );
}
