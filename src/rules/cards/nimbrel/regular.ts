/** NPCs in Nimbrel Hand: their decks, and their strategy. Each card goes where it helps most, except for random mistakes. */

import { lwRng, pickOf } from '../../../core/maths/seed';
import type { RandomSource } from '../../../core/random';
import { DECKS, nimbrelCard, PLAYABLE } from './cardSet';
import { beginReveal, lay, mayLay, type NimbrelGame, revealNext, type Side, strengthAt } from './game';

/** Cards in an NPC's deck that replace those of the house. */
const OWN_CARDS = 5;

/** The deck of a person, always the same: one of the house's, with some other cards of the same cost. */
export function deckOfPerson(person: number): readonly string[] {
  const random = lwRng('deck', person);
  const deck = [...pickOf(random, DECKS).cards];
  for (let own = 0; own < OWN_CARDS; own++) {
    const at = Math.floor(random() * deck.length);
    const { cost } = nimbrelCard(deck[at]!);
    deck[at] = pickOf(
      random,
      PLAYABLE.filter((card) => card.cost === cost && !deck.includes(card.id)),
    ).id;
  }
  return deck;
}

/** How far a player with `slips` of 1 misjudges a lay. Leading at a holding is worth up to 1. */
const MISJUDGED = 20;

/** How the table looks for a side if the turn ended now and the other side had laid no cards. */
function evaluateLays(game: NimbrelGame, side: Side, cards: readonly (readonly [number, number])[]): number {
  const ahead = structuredClone(game);
  for (const [inHand, at] of cards) lay(ahead, side, inHand, at);
  ahead.laid = ahead.laid.filter((laid) => laid.side === side);
  beginReveal(ahead);
  while (ahead.laid.length > 0) revealNext(ahead);
  const { hand, extra } = ahead.players[side];
  return ahead.holdings.reduce(
    (sum, _, at) => {
      const lead = strengthAt(ahead, at, side, true) - strengthAt(ahead, at, side === 0 ? 1 : 0);
      return sum + Math.tanh(lead / 5) + lead * 0.03;
    },
    0.04 * hand.length + 0.08 * extra,
  );
}

export function layNpcCards(game: NimbrelGame, side: Side, slips: number, random: RandomSource): void {
  for (;;) {
    let best = evaluateLays(game, side, []);
    let chosen: readonly [number, number] | null = null;
    for (const inHand of game.players[side].hand.keys()) {
      for (const at of game.holdings.keys()) {
        if (!mayLay(game, side, inHand, at)) continue;
        const good = evaluateLays(game, side, [[inHand, at]]) + (random() - 0.5) * slips * MISJUDGED;
        if (good <= best) continue;
        best = good;
        chosen = [inHand, at];
      }
    }
    if (!chosen) return;
    lay(game, side, ...chosen);
  }
}
