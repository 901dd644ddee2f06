/*
 * Checks the card rules from single hands up to whole sessions: hand values, side pots, one
 * betting round, then tables played to their end and purses that outlast an evening. Hands are
 * written as short text that `cards` parses, and seeded random sources make each run deal the
 * same. The session tests hand `CardTable` a settle callback and add up the gains themselves, so
 * that its stacks can be compared with separate accounts.
 */
import { expect, test } from 'vitest';
import { MINUTES_PER_DAY } from '../../core/clock';
import { seededRandom } from '../../core/random';
import { CardTable, type TablePlayer, YOU } from './cardTable';
import { type Card, handKind, handValue, type Suit } from './deck';
import { choicesOf, dealHand, play, potOf } from './holdem';
import { Purses } from './purses';
import { cardPlayerOf } from './regulars';
import { splitSidePots } from './sidePots';

/**
 * The two dots pad the string so that an index is a rank: 2 is at 2, A at 14, like `ACE`.
 */
const RANKS = '..23456789TJQKA';
const SUIT: Record<string, Suit> = { c: 'clubs', d: 'diamonds', h: 'hearts', s: 'spades' };
const cards = (text: string): Card[] =>
  text.split(' ').map(([rank = '', suit = '']) => ({ rank: RANKS.indexOf(rank), suit: SUIT[suit]! }));

test.each([
  ['straightFlush', 'Ah 2h 3h 4h 5h Kh Ks'],
  ['four', '9c 9d 9h 9s Kc Kd Kh'],
  ['fullHouse', '9c 9d 9h Ks Kc Kd 2h'],
  ['flush', '2c 5c 9c Jc Kc Kd Ks'],
  ['straight', 'Ts Jc Qd Kh Ac Ad 2h'],
  ['straight', 'As 2c 3d 4h 5c 9d 9h'],
  ['three', '7s 7c 7d Ah Kc 9d 2h'],
  ['twoPairs', '7s 7c 8d 8h 9c 9d Ah'],
  ['pair', 'Qs Kc Ad 2h 3c 7d 7h'],
  ['highCard', 'Qs Kc Ad 2h 3c 7d 8h'],
])('the best five make %s of %s', (kind, held) => expect(handKind(handValue(cards(held)))).toBe(kind));

test.each([
  ['the wheel is the lowest straight', '2s 3c 4d 5h 6c', 'As 2c 3d 4h 5c'],
  ['the higher pair, then the kicker', '7s 7c Ad 3h 2c', '7d 7h Kd Qh Jc'],
  ['the third pair may be the kicker', 'As Ac Kd Kh Qc Qd 2h', 'Ad Ah Ks Kc Jc Td 9h'],
  ['the greater of two threes is the full one', '9c 9d 9h 8s 8c 8d 2h', '8c 8d 8h As Ac Kd Kh'],
])('%s', (_, better, worse) => expect(handValue(cards(better))).toBeGreaterThan(handValue(cards(worse))));

// Stakes by seat, folded seats, then each pot with the seats that can win it. In the first case 3
// * 50 = 150 goes to seats 0 and 2, and the 50 that only seat 0 staked is its own pot. In the
// second, the folded seat's extra 30 stays in the single pot.
test.each([
  [
    [100, 50, 50],
    [1],
    [
      [150, [0, 2]],
      [50, [0]],
    ],
  ],
  [[20, 50], [1], [[70, [0]]]],
  [[30, 30], [0, 1], [[60, []]]],
  [[0, 40, 40], [], [[80, [1, 2]]]],
] as const)('stakes of %j with %j folded', (stakes, folded, pots) =>
  expect(
    splitSidePots(
      stakes,
      stakes.map((_, seat) => (folded as readonly number[]).includes(seat)),
    ).map(({ amount, eligible }) => [amount, eligible]),
  ).toEqual(pots),
);

test('a short all-in raises the bet, but does not let players raise again who have already acted', () => {
  const hand = dealHand([200, 200, 25], 0, 10, seededRandom(1));
  play(hand, { raiseTo: 20 });
  play(hand, 'call');
  // Seat 2 is all-in with 5 more, less than the previous raise of 10, so seat 0 may only call.
  play(hand, { raiseTo: 25 });
  expect(hand.turn).toBe(0);
  expect(choicesOf(hand, 0)).toEqual({ call: 5, raise: null });
  play(hand, 'call');
  play(hand, 'call');
  // Three stakes of 25 make 75. Seat 1 opens the next round as the first after the dealer.
  expect([hand.board.length, potOf(hand), hand.turn]).toEqual([3, 75, 1]);
});

const player = (stack: number, person: number | null): TablePlayer => ({
  name: '',
  regular: person === null ? null : cardPlayerOf(person),
  stack,
  said: null,
});

test('no gold is created or lost in many sessions, whatever the player does and whenever they leave', () => {
  const random = seededRandom(7);
  let kept = 0;
  for (let evening = 0; evening < 60; evening++) {
    const stacks = [100, 40 + evening, 200, 60];
    const purses = [...stacks];
    const settled: number[] = [];
    const table = new CardTable(
      stacks.map((stack, seat) => player(stack, seat === YOU ? null : seat + evening)),
      2,
      random,
      (gains) => {
        settled.push(gains.reduce((sum, gain) => sum + gain, 0));
        for (const [seat, gain] of gains.entries()) purses[seat]! += gain;
      },
    );
    for (let steps = 0; steps < 60 && table.canContinue; steps++) {
      const { turn } = table.hand;
      if (turn === null) table.next();
      else if (turn === YOU) table.move(random() < 0.2 ? { raiseTo: random() * 150 } : 'call');
      else table.playNpcTurn();
    }
    // Counted before `playOut`, which settles a hand that the step limit cut off.
    const hands = settled.length + Number(table.hand.turn !== null);
    table.playOut();
    // The second call must find no turn left and settle nothing again.
    table.playOut();
    expect(settled).toEqual(Array.from({ length: hands }, () => 0));
    expect(table.players.map(({ stack }) => stack)).toEqual(purses);
    expect(Math.min(...purses)).toBeGreaterThanOrEqual(0);
    kept += hands;
  }
  // Keeps the checks above from passing on sessions that stop after their first hand.
  expect(kept).toBeGreaterThan(100);
});

test('two players who cannot pay more than the blinds play the hand out at once, and are paid once', () => {
  const settled: (readonly number[])[] = [];
  // With no move possible, the hand is settled inside the constructor, so the callback must not
  // use `table`.
  const table = new CardTable([player(1, null), player(1, 3)], 2, seededRandom(1), (gains) => {
    settled.push([...gains]);
  });
  expect([table.hand.turn, table.hand.board.length]).toEqual([null, 5]);
  table.playOut();
  table.playOut();
  expect(settled.map((gains) => gains.reduce((sum, gain) => sum + gain, 0))).toEqual([0]);
  expect(table.players.reduce((sum, { stack }) => sum + stack, 0)).toBe(2);
});

test('an NPC who lost all gold has a new purse the next evening, also after a save', () => {
  const [purses, later] = [new Purses(), new Purses()];
  // 22:00; the check 180 minutes later falls after midnight but still belongs to the same evening.
  const night = 5 * MINUTES_PER_DAY + 22 * 60;
  const full = purses.of(9, night);
  purses.change(9, night, -full);
  later.load(purses.write());
  expect(later.of(9, night + 180)).toBe(0);
  expect(later.of(9, night + MINUTES_PER_DAY)).toBeGreaterThan(0);
});
