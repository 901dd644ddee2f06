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
import { ActionRow, ChoiceRow } from '../parts/rows';
import { Window } from '../parts/window';
import { showWindow } from '../parts/windowStack';
import { t } from '../words';

export const OWN_DECK = 'own';

export const cardsOf = (deck: string, { deck: own }: CardCollection): readonly string[] =>
  deck === OWN_DECK ? own : DECKS.find(({ id }) => id === deck)!.cards;

export function DeckPicker(props: {
  readonly collection: CardCollection;
  readonly deck: string;
  change(deck: string): void;
}) {
  const { collection, deck, change } = props;
  const [, draw] = useState({});
  return (
    <>
      <ChoiceRow
        label={t('cards.nimbrel.setup.deck')}
        value={deck}
        choices={[OWN_DECK, ...DECKS.map(({ id }) => id)].map((value) => ({
          value,
          label: t(`cards.nimbrel.deck.${value}`),
        }))}
        onChange={change}
      />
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

function Deck({ collection, close }: { readonly collection: CardCollection; close(): void }) {
  const [, draw] = useState({});
  const cards = [...new Set(collection.cards)].sort(
    (one, other) => nimbrelCard(one).cost - nimbrelCard(other).cost || (one < other ? -1 : 1),
  );
  return (
    <Window
      title={t('cards.nimbrel.deck.own')}
      size="large"
      onClose={close}
      footer={<b>{`${collection.deck.length} / ${DECK_SIZE}`}</b>}
    >
      {cards.map((id) => {
        const { kind, cost, power } = nimbrelCard(id);
        const most = Math.min(MAX_COPIES, copiesIn(collection.cards, id));
        const figures = kind === 'unit' ? `${cost} · ${power}` : String(cost);
        return (
          <ChoiceRow
            key={id}
            label={`${cardName(id)} (${figures})`}
            note={t(`cards.nimbrelSet.${id}.rules`)}
            value={copiesIn(collection.deck, id)}
            choices={Array.from({ length: most + 1 }, (_, value) => ({ value, label: `${value} / ${most}` }))}
            onChange={(count: number) => {
              collection.put(id, count);
              draw({});
            }}
          />
        );
      })}
    </Window>
  );
}
