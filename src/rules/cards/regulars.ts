/** NPC card players: their skill, gold and strategy. */

import playersCsv from '../../../data/tables/cardPlayers.csv?raw';
import { pickWeighted, type RandomSource, seededRandom } from '../../core/random';
import { number, oneOf, readTable, whole } from '../../core/table';
import { DECK, handValue, shuffled } from './deck';
import { choicesOf, type Hand, type Move, potOf } from './holdem';

const TIERS = ['amateur', 'seasoned', 'veteran', 'grandmaster'] as const;

const PLAYERS = readTable('cardPlayers', playersCsv, {
  tier: oneOf(TIERS),
  share: whole,
  purse: whole,
  slips: number,
  bluff: number,
  stake: whole,
  points: whole,
  potions: whole,
  blunders: number,
});
export type CardPlayer = (typeof PLAYERS)[number];

/** A person always plays at the same level. */
export const cardPlayerOf = (person: number): CardPlayer =>
  pickWeighted(seededRandom(person), PLAYERS, ({ share }) => share);

/** A person's gold at the beginning of an evening. */
export function purseOn(person: number, evening: number): number {
  // The seed depends only on the person and the evening, so the same purse can be worked out again
  // at any time without being saved.
  const random = seededRandom(person * 31 + evening);
  // The factor goes from 0.67 to just under 1.33: a purse of 100 becomes 67 to 133.
  return Math.round(cardPlayerOf(person).purse * (0.67 + random() * 0.66));
}

const SIMULATED_DEALS = 80;

/** Estimated chance to win, by random deals of the unknown cards. */
export function chanceToWin(hand: Hand, own: number, random: RandomSource): number {
  const { cards } = hand.seats[own]!;
  const others = hand.seats.filter(({ folded }, seat) => seat !== own && !folded).length;
  const seen = new Set([...cards, ...hand.board]);
  // The others' hole cards stay among the unseen ones, so the estimate does not profit from
  // knowing them.
  const unseen = DECK.filter((card) => !seen.has(card));
  const missing = 5 - hand.board.length;
  let wins = 0;
  for (let tries = 0; tries < SIMULATED_DEALS; tries++) {
    const pile = shuffled(unseen, random);
    const board = [...hand.board, ...pile.splice(0, missing)];
    const worth = handValue([...cards, ...board]);
    // The part of the pot won in this deal: 1 for a win, 0.5 for a tie with one opponent, 0 as
    // soon as anybody is better.
    let shared = 1;
    for (let other = 0; other < others && shared > 0; other++) {
      const theirs = handValue([...pile.splice(0, 2), ...board]);
      if (theirs > worth) shared = 0;
      else if (theirs === worth) shared /= 2;
    }
    wins += shared;
  }
  return wins / SIMULATED_DEALS;
}

export function chooseNpcMove(hand: Hand, seat: number, player: CardPlayer, random: RandomSource): Move {
  const { call, raise } = choicesOf(hand, seat);
  const pot = potOf(hand);
  const others = hand.seats.filter(({ folded }, at) => at !== seat && !folded).length;
  const bluffs = random() < player.bluff;
  // The estimate is blurred by up to half of `slips` either way: 0.2 shifts it by at most 0.1.
  const hope = chanceToWin(hand, seat, random) + (random() - 0.5) * player.slips + (bluffs ? 0.3 : 0);
  // Large bets suggest a good hand.
  const price = call / (pot + call) + 0.12 * Math.min(1, call / pot);
  // With a pot of 30 and 10 to call, the price is 10 / 40 + 0.12 / 3 = 0.29. If checking is free,
  // nobody folds.
  if (call > 0 && hope < price) return 'fold';
  // The bar falls with more opponents: 0.75 against one, 0.375 against three. Facing a bet, it is
  // at least 0.62.
  const strong = 1.5 / (others + 1);
  const wants = hope > (call > 0 ? Math.max(0.62, strong) : strong) && random() < 0.7;
  // Raises by 40 to 90 percent of the pot, but at least by `hand.raise`.
  return raise && wants ? { raiseTo: hand.bet + Math.max(hand.raise, pot * (0.4 + random() * 0.5)) } : 'call';
}
