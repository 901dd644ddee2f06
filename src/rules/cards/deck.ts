/** The 52 cards, and the value of poker hands. */

import type { RandomSource } from '../../core/random';

export const SUITS = ['clubs', 'diamonds', 'hearts', 'spades'] as const;
export type Suit = (typeof SUITS)[number];

/** Jack, queen and king are 11 to 13. */
export const ACE = 14;

export interface Card {
  readonly rank: number;
  readonly suit: Suit;
}

export const DECK: readonly Card[] = SUITS.flatMap((suit) =>
  Array.from({ length: 13 }, (_, at) => ({ suit, rank: at + 2 })),
);

export function shuffled<T>(cards: readonly T[], random: RandomSource): T[] {
  const pile = [...cards];
  for (let last = pile.length - 1; last > 0; last--) {
    const at = Math.floor(random() * (last + 1));
    [pile[last], pile[at]] = [pile[at]!, pile[last]!];
  }
  return pile;
}

export const HAND_KINDS = [
  'highCard',
  'pair',
  'twoPairs',
  'three',
  'straight',
  'flush',
  'fullHouse',
  'four',
  'straightFlush',
] as const;
export type HandKind = (typeof HAND_KINDS)[number];

const HAND_SIZE = 5;
const BASE = 16;

/** The value of the best five out of up to seven cards. The higher one wins; equal ones share the pot. */
export function handValue(cards: readonly Card[]): number {
  const times = new Map<number, number>();
  const suits = new Map<Suit, number[]>();
  for (const { rank, suit } of cards) {
    times.set(rank, (times.get(rank) ?? 0) + 1);
    suits.set(suit, [...(suits.get(suit) ?? []), rank]);
  }
  const ranks = [...times.keys()].sort((a, b) => b - a);
  const flush = [...suits.values()].find(({ length }) => length >= HAND_SIZE)?.sort((a, b) => b - a);
  const straightFlush = flush && topOfStraight(flush);
  if (straightFlush) return value('straightFlush', [straightFlush]);
  // The sort is stable: with equal counts the higher rank stays first.
  const groups = [...ranks].sort((a, b) => times.get(b)! - times.get(a)!);
  const [first = 0, second = 0] = groups;
  const [most, next] = [times.get(first) ?? 0, times.get(second) ?? 0];
  const besides = (...taken: readonly number[]) => ranks.filter((rank) => !taken.includes(rank));
  if (most === 4) return value('four', [first, besides(first)[0] ?? 0]);
  if (most === 3 && next >= 2) return value('fullHouse', [first, second]);
  if (flush) return value('flush', flush);
  const straight = topOfStraight(ranks);
  if (straight) return value('straight', [straight]);
  if (most === 3) return value('three', [first, ...besides(first).slice(0, 2)]);
  if (next === 2) return value('twoPairs', [first, second, besides(first, second)[0] ?? 0]);
  if (most === 2) return value('pair', [first, ...besides(first).slice(0, 3)]);
  return value('highCard', ranks);
}

export const handKind = (worth: number): HandKind => HAND_KINDS[Math.floor(worth / BASE ** HAND_SIZE)]!;

function value(kind: HandKind, ranks: readonly number[]): number {
  let worth = HAND_KINDS.indexOf(kind);
  for (let at = 0; at < HAND_SIZE; at++) worth = worth * BASE + (ranks[at] ?? 0);
  return worth;
}

/** From ranks in descending order. An ace can also be a one. */
function topOfStraight(ranks: readonly number[]): number | null {
  const row = ranks[0] === ACE ? [...ranks, 1] : ranks;
  return row.find((rank, at) => row[at + HAND_SIZE - 1] === rank - HAND_SIZE + 1) ?? null;
}
