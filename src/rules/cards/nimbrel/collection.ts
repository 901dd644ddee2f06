/** The player's own cards of Nimbrel Hand: a beginner's deck, what was won and lost since, and the deck made of them. */

import * as v from 'valibot';
import { recordOf } from '../../../core/loose';
import { pick, type RandomSource } from '../../../core/random';
import { list, text, type Value } from '../../../core/schema';
import { DECKS, isPlayable, nimbrelCard } from './cardSet';

export const DECK_SIZE = DECKS[0]!.cards.length;
export const MOST_COPIES = 2;
const SMALLEST = DECKS.flatMap(({ cards }) => cards).sort(
  (one, other) => nimbrelCard(one).cost - nimbrelCard(other).cost,
);

export const copiesIn = (cards: readonly string[], id: string): number =>
  cards.filter((card) => card === id).length;

/** Whether somebody may sit down with these cards. */
export const isDeck = (deck: readonly string[]): boolean =>
  deck.length === DECK_SIZE && deck.every((id) => isPlayable(id) && copiesIn(deck, id) <= MOST_COPIES);

const readCards = (raw: unknown): readonly string[] =>
  (Array.isArray(raw) ? (raw as readonly unknown[]) : []).flatMap((id) =>
    typeof id === 'string' && isPlayable(id) ? [id] : [],
  );

/** The cards that a save says somebody has. */
export const cardsInSave = (section: unknown): readonly string[] => {
  const { cards } = recordOf(recordOf(section)['collection']);
  return cards === undefined ? DECKS[0]!.cards : readCards(cards);
};

const CARDS = list(v.pipe(text(40), v.check(isPlayable)), 1000);
/** Whoever has never played has the beginner's cards, and a deck that is made of them. */
export const SAVED_COLLECTION = v.object({
  cards: v.optional(CARDS, () => [...DECKS[0]!.cards]),
  deck: v.exactOptional(CARDS),
});

export class CardCollection {
  cards: readonly string[] = DECKS[0]!.cards;
  deck: readonly string[] = DECKS[0]!.cards;

  /** Puts so many of a card into the deck. */
  put(id: string, count: number): void {
    const most = Math.min(MOST_COPIES, copiesIn(this.cards, id), count);
    const rest = this.deck.filter((card) => card !== id);
    this.deck = [...rest, ...Array.from({ length: most }, () => id)];
  }

  /** One of the loser's cards, rather one that is of use. */
  win(from: readonly string[], random: RandomSource): string {
    const wanted = from.filter((id) => copiesIn(this.cards, id) < MOST_COPIES);
    const card = pick(random, wanted.length > 0 ? wanted : from);
    this.cards = [...this.cards, card];
    return card;
  }

  /** One out of the deck. Whoever has too few left gets a small one from the landlord: nobody has to sit out. */
  lose(random: RandomSource): string {
    const card = pick(random, this.deck);
    const without = (cards: readonly string[]) => {
      const at = cards.indexOf(card);
      return [...cards.slice(0, at), ...cards.slice(at + 1)];
    };
    this.cards = without(this.cards);
    this.deck = without(this.deck);
    if (this.cards.length < DECK_SIZE) {
      const small = SMALLEST.find((id) => id !== card && copiesIn(this.cards, id) < MOST_COPIES);
      if (small) this.cards = [...this.cards, small];
    }
    this.#fill();
    return card;
  }

  /** A deck is never left with a hole that a card at hand could fill. */
  #fill(): void {
    for (const id of new Set(this.cards)) {
      while (
        this.deck.length < DECK_SIZE &&
        copiesIn(this.deck, id) < Math.min(MOST_COPIES, copiesIn(this.cards, id))
      )
        this.deck = [...this.deck, id];
    }
  }

  load({ cards, deck }: Value<typeof SAVED_COLLECTION>): void {
    this.cards = cards;
    this.deck = [];
    for (const id of deck ?? []) this.put(id, copiesIn(this.deck, id) + 1);
    if (deck === undefined) this.#fill();
  }
}
