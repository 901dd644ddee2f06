/*
 * Asks a guild's services for gifts again and again, as a member would in talk, and checks that
 * each is given once. Topics are built anew for each question, so a gift that is used up shows as
 * a missing topic.
 */
import { expect, test } from 'vitest';
import { GUILDS } from '../../rules/guilds/guilds';
import type { ItemRecord } from '../../rules/items/item';
import type { BuildingSite } from '../../scenes/scene';
import { testWorld } from '../testWorld';
import { GuildServices } from './guildServices';
import type { TownLedger } from './townLedger';

test('a knight is given each gift once, and can ask for more only while there is more', () => {
  const items: ItemRecord[] = [];
  const player = { guilds: [{ guild: 'Dragon', rank: 9, joinedAt: 0 }], items };
  // The endless review rank passes the check that holds back the house.
  const world = testWorld({ player, crafts: {}, others: { highestReview: Infinity } } as never);
  const services = new GuildServices(world, {} as TownLedger);
  services.giveHouse = () => 'The key';
  const order = GUILDS.find(({ key }) => key === 'Dragon')!;
  const ask = (gift: 'GiftOfArmour' | 'GiftOfHouse') => {
    const [topic] = services.topics({ building: { data: {} } } as BuildingSite, order)[gift]();
    return topic?.answer?.('normal') ?? null;
  };
  expect([ask('GiftOfHouse'), ask('GiftOfHouse')]).toEqual(['The key', null]);
  // The limit makes the test fail, not hang, if the gifts never run out.
  while (ask('GiftOfArmour')) expect(items.length).toBeLessThan(20);
  // Eight different names: one for each piece in the list of arms.
  expect(new Set(items.map(({ name }) => name)).size).toBe(8);
});
