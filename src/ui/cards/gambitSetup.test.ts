/*
 * Checks, through a subclass whose gold and purse are plain fields, when GambitSetup lets the
 * player go on to the army and whether a further battle can begin at the same stake.
 */
import { expect, it } from 'vitest';
import { GambitSetup } from './gambitSetup';
import type { Opponent } from './opponent';

class Table extends GambitSetup {
  constructor(
    public own: number,
    public purse: number,
    forGold = true,
  ) {
    // The purse is read when it is called, so a case can still change it after construction.
    super([{ name: 'Ulfgar', stake: 20, purse: () => this.purse } as Opponent], forGold);
  }
  gold = () => this.own;
  lay = () => {};
}

it.each<[who: string, gold: number, purse: number, forGold: boolean, phase: string]>([
  ['a player with gold, for fun', 20, 500, true, 'army'],
  ['a player without gold for the least stake', 19, 500, true, 'setup'],
  ['a player without gold, once the regular plays for fun tonight', 0, 19, true, 'army'],
  ['a player without gold in the shared world', 0, 0, false, 'army'],
])('%s gets as far as expected', (_, gold, purse, forGold, phase) => {
  const table = new Table(gold, purse, forGold);
  table.chooseSetup('next');
  expect(table.phase).toBe(phase);
});

it.each<[after: string, gold: number, purse: number, begins: boolean, stake: number]>([
  ['a win that the opponent can pay again', 180, 80, true, 80],
  ['a win that leaves the opponent with less than the stake', 180, 79, false, 0],
  ['a win after which the opponent plays for fun tonight', 180, 19, true, 0],
  ['a loss that leaves the player with less than the stake', 79, 180, false, 0],
])('after %s, the next battle has the stake that the player knows of', (_, gold, purse, begins, stake) => {
  // Both sides can pay 4 * 20 = 80 here, so the stake is accepted; the gold then changes as if a
  // battle had been fought.
  const table = new Table(100, 100);
  table.chooseSetup('stake', 4);
  Object.assign(table, { own: gold, purse });
  expect([table.mayBegin(), table.stake]).toEqual([begins, stake]);
});
