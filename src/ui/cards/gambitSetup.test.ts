import { expect, it } from 'vitest';
import { GambitSetup } from './gambitSetup';
import type { Opponent } from './opponent';

class Table extends GambitSetup {
  constructor(
    private readonly own: number,
    purse: number,
    forGold: boolean,
  ) {
    super([{ name: 'Ulfgar', stake: 20, purse: () => purse } as Opponent], forGold);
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
