import { expect, it } from 'vitest';
import { makeByName } from '../../rules/items/makeItem';
import { testCharacter } from '../../rules/testCharacter';
import { testWorld } from '../testWorld';
import { type Buyer, TeamPurchases } from './teamPurchases';

it('selling the wagon moves its contents to the pack, also if the game was loaded inside the shop', () => {
  const player = testCharacter({ items: [], wagonItems: [makeByName('Lamp Oil')] });
  const team = new TeamPurchases(testWorld({ player, controller: { mode: 'interior' } }), {} as Buyer);
  team.noteOwned();
  team.check();
  expect([player.items.map(({ name }) => name), player.wagonItems]).toEqual([['Lamp Oil'], []]);
});
