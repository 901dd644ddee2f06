/*
 * Connects two `TradeLine`s through a lossy link, on a clock that moves only in `pass`, by 100 ms
 * a frame. A message that is not lost reaches the other side's `receive` within the same call, and
 * the steps it takes are collected in `taken`. The seeded draws make the losses repeatable.
 */
import { expect, test } from 'vitest';
import { seededRandom } from '../../core/random';
import { TradeLine } from './tradeLine';
import type { TradeStep } from './tradeSession';

/** Two sides whose messages are lost with a probability. */
function pair(loss: number) {
  const random = seededRandom(5);
  let now = 0;
  let lost = loss;
  const taken: [string[], string[]] = [[], []];
  const side = (own: 0 | 1): TradeLine =>
    new TradeLine(
      (message) => {
        if (random() >= lost) sides[1 - own]!.receive(message);
        // Reports success for a lost message too, so only sending it again can repair the loss.
        return true;
      },
      (step) => taken[own].push(step.k === 'cancel' ? step.why : step.k),
      () => now,
    );
  const sides = [side(0), side(1)];
  const pass = (seconds: number) => {
    for (let frame = 0; frame < seconds * 10; frame++) {
      now += 100;
      for (const one of sides) one.update();
    }
  };
  const lose = (share: number) => {
    lost = share;
  };
  return { sides: sides as [TradeLine, TradeLine], taken, pass, lose };
}
const step = (why: string): TradeStep => ({ k: 'cancel', why });

test('all steps arrive once and in order, although half of the messages are lost', () => {
  const { sides, taken, pass } = pair(0.5);
  const words = Array.from({ length: 20 }, (_, no) => String(no));
  for (const word of words) {
    for (const line of sides) line.send(step(word));
    pass(0.3);
  }
  pass(60);
  expect(taken).toEqual([words, words]);
  expect(sides.map(({ isCut }) => isCut)).toEqual([false, false]);
});

test('a side that confirms nothing for more than six seconds counts as unreachable', () => {
  const { sides, pass, lose } = pair(1);
  const [ann] = sides;
  ann.send(step('goods'));
  // Exactly 6000 ms is not yet cut, since the limit must be exceeded; one more frame makes it
  // 6100.
  pass(6);
  expect(ann.isCut).toBe(false);
  pass(0.1);
  expect(ann.isCut).toBe(true);
  lose(0);
  // The step was last repeated at 6000 ms, so its next repeat at 7000 gets through and is
  // confirmed.
  pass(1);
  expect(ann.isCut).toBe(false);
});
