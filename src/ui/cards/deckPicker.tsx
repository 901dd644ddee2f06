/** Decks of Nimbrel Hand: the house's decks, and the player's own, which is built here. */

import { useState } from 'preact/hooks';
import { cardName, DECKS, nimbrelCard } from '../../rules/cards/nimbrel/cardSet';
import {
  type CardCollection,
  copiesIn,
  DECK_SIZE,
  isDeck,
  MAX_COPIES,
} from '../../rules/cards/nimbrel/collection';
import { sentences } from '../../text/compose';
import { ChoiceRow } from '../parts/choiceRow';
import { ActionRow } from '../parts/rows';
import { Window } from '../parts/window';
import { showWindow } from '../parts/windowStack';
import { t } from '../words';
import { CardFace } from './creatureCard';
import './felt.css';

/**
 * Stands beside the ids of `DECKS` in the same choice and also completes the text key of its
 * label. No house deck may use this id, because `cardsOf` would return the player's cards for it.
 */
export const OWN_DECK = 'own';

/**
 * The id must be `OWN_DECK` or one from `DECKS`; an unknown one throws here. The player's deck may
 * be unfinished, so callers check the result with `isDeck`.
 */
export const cardsOf = (deck: string, { deck: own }: CardCollection): readonly string[] =>
  deck === OWN_DECK ? own : DECKS.find(({ id }) => id === deck)!.cards;

/**
 * The owner holds the chosen id and gets a new one through `change`. With `ownOnly` the choice is
 * hidden but `deck` is not altered, so the owner has to pass `OWN_DECK` itself.
 */
export function DeckPicker(props: {
  readonly collection: CardCollection;
  readonly deck: string;
  /** Only the player's own deck may be used, for example in a game for a card. */
  readonly ownOnly?: boolean;
  change(deck: string): void;
}) {
  const { collection, deck, ownOnly = false, change } = props;
  // The deck window changes the collection in place. Drawing again after it brings the count and
  // the warning up to date.
  const [, draw] = useState({});
  return (
    <>
      {!ownOnly && (
        <ChoiceRow
          label={t('cards.nimbrel.setup.deck')}
          value={deck}
          choices={[OWN_DECK, ...DECKS.map(({ id }) => id)].map((value) => ({
            value,
            label: t(`cards.nimbrel.deck.${value}`),
          }))}
          onChange={change}
        />
      )}
      {deck === OWN_DECK && (
        <ActionRow
          label={t('cards.nimbrel.press.deck')}
          value={`${collection.deck.length} / ${DECK_SIZE}`}
          onPress={() =>
            showWindow(
              (close) => <Deck collection={collection} close={close} />,
              () => draw({}),
            )
          }
        />
      )}
      {!isDeck(cardsOf(deck, collection)) && (
        <p class="trouble">{t('cards.nimbrel.deckShort', { n: DECK_SIZE })}</p>
      )}
    </>
  );
}

/** All cards that the player owns. Pressing one puts one more copy into the deck, and after the last none. */
function Deck({ collection, close }: { readonly collection: CardCollection; close(): void }) {
  const [, draw] = useState({});
  // The card that had the focus last; its rules stand in the footer. Null until a card gets the
  // focus.
  const [shown, show] = useState<string | null>(null);
  // One entry for each kind of card, cheapest first and by id at equal cost. The set leaves no
  // equal ids, so the comparison needs no zero. Spreading it makes a new array, so sorting leaves
  // the collection's order alone.
  const cards = [...new Set(collection.cards)].sort(
    (one, other) => nimbrelCard(one).cost - nimbrelCard(other).cost || (one < other ? -1 : 1),
  );
  return (
    <Window
      title={t('cards.nimbrel.deck.own')}
      size="large"
      onClose={close}
      footer={
        <>
          <b>{`${collection.deck.length} / ${DECK_SIZE}`}</b>
          {shown && (
            <span>
              <b>{sentences(cardName(shown))}</b> {t(`cards.nimbrelSet.${shown}.rules`)}
            </span>
          )}
        </>
      }
    >
      <div class="deck before-game">
        {cards.map((id) => {
          const { kind, cost } = nimbrelCard(id);
          // Owning 2 copies under a limit of 3 gives 2, owning 5 gives 3. It is at least 1,
          // because the list holds owned cards.
          const most = Math.min(MAX_COPIES, copiesIn(collection.cards, id));
          const count = copiesIn(collection.deck, id);
          return (
            <button
              key={id}
              type="button"
              class={`choosable creature-card ${kind}${count === 0 ? ' left-out' : ''}`}
              aria-label={`${cardName(id)} ${count} / ${most}`}
              data-tells=""
              onFocus={() => show(id)}
              onClick={() => {
                // The remainder makes the count go round: with `most` at 2, presses lead from 0 to
                // 1, to 2 and back to 0.
                collection.put(id, (count + 1) % (most + 1));
                draw({});
              }}
            >
              <CardFace id={id} cost={cost} />
              <span class="count">{`${count} / ${most}`}</span>
            </button>
          );
        })}
      </div>
    </Window>
  );
}
