/** The player's Nimbrel Hand cards: a starting deck, cards won and lost, and the current deck. */

import * as v from 'valibot';
import { recordOf } from '../../../core/loose';
import { pick, type RandomSource } from '../../../core/random';
import { list, text, type Value } from '../../../core/schema';
import { DECKS, isPlayable, nimbrelCard } from './cardSet';

export const DECK_SIZE = DECKS[0]!.cards.length;
export const MAX_COPIES = 2;
const CHEAPEST_FIRST = DECKS.flatMap(({ cards }) => cards).sort(
  (one, other) => nimbrelCard(one).cost - nimbrelCard(other).cost,
);

export const copiesIn = (cards: readonly string[], id: string): number =>
  cards.filter((card) => card === id).length;

/** Whether a deck is complete and valid. */
export const isDeck = (deck: readonly string[]): boolean =>
  deck.length === DECK_SIZE && deck.every((id) => isPlayable(id) && copiesIn(deck, id) <= MAX_COPIES);

const readCards = (raw: unknown): readonly string[] =>
  (Array.isArray(raw) ? (raw as readonly unknown[]) : []).flatMap((id) =>
    typeof id === 'string' && isPlayable(id) ? [id] : [],
  );

/** The cards in a character's save. */
export const cardsInSave = (section: unknown): readonly string[] => {
  const { cards } = recordOf(recordOf(section)['collection']);
  return cards === undefined ? DECKS[0]!.cards : readCards(cards);
};

const CARDS = list(v.pipe(text(40), v.check(isPlayable)), 1000);
/** A new player has the starting deck. */
export const SAVED_COLLECTION = v.object({
  cards: v.optional(CARDS, () => [...DECKS[0]!.cards]),
  deck: v.exactOptional(CARDS),
});

/** The card that the loser of a game pays: one of their deck, preferably one that the winner can use. */
export function chooseLostCard(
  deck: readonly string[],
  winnersCards: readonly string[],
  random: RandomSource,
): string {
  const wanted = deck.filter((id) => copiesIn(winnersCards, id) < MAX_COPIES);
  return pick(random, wanted.length > 0 ? wanted : deck);
}

export class CardCollection {
  cards: readonly string[] = DECKS[0]!.cards;
  deck: readonly string[] = DECKS[0]!.cards;

  /** Sets how many copies of a card are in the deck, as far as available. */
  put(id: string, count: number): void {
    const most = Math.min(MAX_COPIES, copiesIn(this.cards, id), count);
    const rest = this.deck.filter((card) => card !== id);
    this.deck = [...rest, ...Array.from({ length: most }, () => id)];
  }

  add(card: string): void {
    this.cards = [...this.cards, card];
  }

  /**
   * Removes a card that the player has lost, if it is still there. If too few are left, the player gets a cheap one, so
   * that a game is always possible.
   */
  remove(card: string): void {
    const without = (cards: readonly string[]) => {
      const at = cards.indexOf(card);
      return at < 0 ? cards : [...cards.slice(0, at), ...cards.slice(at + 1)];
    };
    this.cards = without(this.cards);
    if (copiesIn(this.deck, card) > copiesIn(this.cards, card)) this.deck = without(this.deck);
    this.#fill();
    // A third copy of a card does not fit into a deck, so there may be too few even among many cards.
    if (this.deck.length >= DECK_SIZE) return;
    const small = CHEAPEST_FIRST.find((id) => id !== card && copiesIn(this.cards, id) < MAX_COPIES);
    if (!small) return;
    this.cards = [...this.cards, small];
    this.#fill();
  }

  /** Fills free places in the deck from the collection. */
  #fill(): void {
    for (const id of new Set(this.cards)) {
      while (
        this.deck.length < DECK_SIZE &&
        copiesIn(this.deck, id) < Math.min(MAX_COPIES, copiesIn(this.cards, id))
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
