import { expect, it } from 'vitest';
import { makeByName } from '../../rules/items/makeItem';
import { deploy, freshTransport } from '../../rules/property/transport';
import { testCharacter } from '../../rules/testCharacter';
import { testWorld } from '../testWorld';
import { type Buyer, TeamPurchases } from './teamPurchases';

it('a sold wagon leaves its contents and its horse, also if the game was loaded inside the shop', () => {
  const player = testCharacter({ items: [], wagonItems: [makeByName('Lamp Oil')] });
  const record = freshTransport();
  deploy(record, 7, 8, 0, 'HitchedToWagon');
  const buyer = { record } as Buyer;
  const team = new TeamPurchases(testWorld({ player, controller: { mode: 'interior' } }), buyer);
  team.noteOwned();
  team.check();
  expect([player.items.map(({ name }) => name), player.wagonItems]).toEqual([['Lamp Oil'], []]);
  expect(record).toMatchObject({ HorseMode: 'LooseStationary', HorseWorldX: 7, HorseWorldZ: 8 });
});
