/*
 * Runs TeamPurchases through noteOwned and then check, and reads the outcome from the transport
 * record, the pack and a stubbed buyer. noteOwned comes first because it sets which animals and
 * wagons count as already owned; check compares the items with that list by object identity. The
 * controller mode decides how far check gets: indoors it stops once a missing wagon is dealt with.
 */
import { expect, it, vi } from 'vitest';
import { makeByName, makeGold } from '../../rules/items/makeItem';
import { command, deploy, freshTransport } from '../../rules/property/transport';
import { testCharacter } from '../../rules/testCharacter';
import { testWorld } from '../testWorld';
import { type Buyer, TeamPurchases } from './teamPurchases';

it('a sold wagon leaves its contents and its horse, also if the game was loaded inside the shop', () => {
  const player = testCharacter({ items: [], gold: 5, wagonItems: [makeByName('Lamp Oil'), makeGold(40)] });
  const record = freshTransport();
  deploy(record, 7, 8, 0, 'HitchedToWagon');
  const buyer = { record } as Buyer;
  const team = new TeamPurchases(testWorld({ player, controller: { mode: 'interior' } }), buyer);
  team.noteOwned();
  team.check();
  expect([player.items.map(({ name }) => name), player.wagonItems]).toEqual([['Lamp Oil'], []]);
  // The 5 gold carried plus the 40 from the wagon; coins join the purse, so only the oil shows up
  // among the items.
  expect(player.gold).toBe(45);
  expect(record).toMatchObject({ HorseMode: 'LooseStationary', HorseWorldX: 7, HorseWorldZ: 8 });
});

it('a sold horse leaves its wagon where it stands, also if the game was loaded inside the shop', () => {
  const player = testCharacter({ items: [makeByName('Cart')] });
  const record = freshTransport();
  deploy(record, 7, 8, 0, 'HitchedToWagon');
  command(record, true);
  // The cart is already known and no horse is new, so check calls no method of the buyer and a
  // bare record is enough.
  const team = new TeamPurchases(testWorld({ player, controller: { mode: 'exterior' } }), {
    record,
  } as Buyer);
  team.noteOwned();
  team.check();
  expect(record).toMatchObject({ HorseMode: 'WithPlayer', Mode: 'Deployed', WorldX: 7, WorldZ: 8 });
});

it('a wagon offered in a trade that fails is still loaded', () => {
  const wagon = makeByName('Cart');
  const goods = [makeByName('Lamp Oil')];
  // A copy, because unloading empties wagonItems in place and would empty the expected list with
  // it.
  const player = testCharacter({ items: [wagon], wagonItems: [...goods] });
  let items = [wagon];
  const others = { pledged: () => ({ items, gold: 0, silver: 0 }) };
  const world = testWorld({ player, others, controller: { mode: 'interior' } });
  const team = new TeamPurchases(world, { record: freshTransport() } as Buyer);
  team.noteOwned();
  player.items = [];
  // The wagon is gone from the items but still pledged, so check returns before it can unload.
  team.check();
  player.items = [wagon];
  items = [];
  team.check();
  expect(player.wagonItems).toEqual(goods);
});

it.each([
  { what: 'a first horse', had: [], has: ['Horse'], greets: true },
  { what: 'a horse in exchange for the old one', had: ['Horse'], has: ['Horse'], greets: true },
  { what: 'a wagon in exchange for the old one', had: ['Cart'], has: ['Cart'], greets: false },
])('$what waits before the shop, also if the game was loaded inside', ({ had, has, greets }) => {
  const make = (names: readonly string[]) => names.map((name) => makeByName(name));
  const player = testCharacter({ items: make(had) });
  const controller: { mode: 'interior' | 'exterior' } = { mode: 'interior' };
  const world = testWorld({ player, controller, clock: { ownMinutes: 0 } });
  const standBy = vi.fn();
  const buyer = { record: freshTransport(), besideWithWagon: () => [7, 8, 0], standBy } as unknown as Buyer;
  const before = new TeamPurchases(world, buyer);
  before.noteOwned();
  player.items = make(has);
  // A new instance knows no items, as after loading; only the flags from unseen tell it that the
  // horse or wagon is new.
  const loaded = new TeamPurchases(world, buyer);
  loaded.noteOwned(before.unseen);
  controller.mode = 'exterior';
  loaded.check();
  // The first check has recorded the purchase as known, so this one must not call standBy again.
  loaded.check();
  expect(standBy).toHaveBeenCalledOnce();
  expect(player.upkeep !== undefined).toBe(greets);
});
