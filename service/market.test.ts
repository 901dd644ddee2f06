/** The market's pages, its two currencies, and what players are told of their sales. */

import { expect, test } from 'vitest';
import { recordOf, textOf } from '../src/core/loose';
import { readMarketPage } from '../src/net/account/market';
import type { ItemRecord } from '../src/rules/items/item';
import { makeByName } from '../src/rules/items/makeItem';
import { readItemRecord } from '../src/rules/items/readItem';
import { MARKET_PAGE_ROWS } from '../src/rules/online/market';
import { readDeals } from '../src/rules/online/trade';
import { ask, askAsPlayer, type Player } from '../tools/drive/onlinePlayer';
import { database, join, register, trust } from './testing/realm';

/**
 * Each test joins fresh players, and sends their requests through their own account clients.
 * Regions are named after a character's id, which keeps listings of other tests out of the exact
 * counts expected here. `owns` gives a player goods by way of a save and `page` reads one page of
 * listings, while two tests also write to the database directly, for many listings at once and for
 * a moderator's mark. Items are passed through the reader, so that requests carry them as records.
 */
const item = (name: string): ItemRecord => readItemRecord(makeByName(name))!;

/**
 * Replaces the whole save: no gold, this much silver, and the named items. It sends number 0, that
 * of a first save, so it is called once for a character, before any trade.
 */
async function owns({ service, character: id }: Player, silver: number, ...names: readonly string[]) {
  const sections = { character: { gold: 0, items: names.map(item) }, work: { goods: { silver } } };
  await trust({ character: id });
  await ask(service, 'save', { id, save: { info: { stamp: id }, sections }, seq: 0 });
}
/**
 * `more` is spread last and can therefore replace the view, as `{ view: 'mine' }` does.
 */
const page = async (player: Player, region: string, more: object = {}) => {
  const answer = await askAsPlayer(player, 'market', { region, view: 'crafted', ...more });
  return readMarketPage(recordOf(answer));
};

test('silver changes hands at once, the seller reads why, and guests have none', async () => {
  const [ann, ben, guest] = [await join('Ann'), await join('Ben'), await join('Guest')];
  for (const player of [ann, ben]) await register(player);
  await owns(ann, 0, 'Steel:Longsword');
  // The guest gets silver and a dagger too, so that the refusals below come from the missing
  // account and not from empty pockets.
  for (const buyer of [ben, guest]) await owns(buyer, 300, 'Dagger');
  const region = `m${ann.character}`;
  const here = { region, map: 5, price: 200, currency: 'silver' } as const;
  expect(await askAsPlayer(guest, 'sell', { ...here, item: item('Dagger') })).toMatchObject({
    code: 'marksNeedAccount',
  });
  expect(await askAsPlayer(ann, 'sell', { ...here, item: item('Steel:Longsword') })).toMatchObject({
    ok: true,
  });
  const [row] = (await page(ben, region)).rows;
  const buy = { listing: row!.id, price: 200 };
  // The guest tries first. The listing must survive this refusal, or Ben's purchase of the same
  // one would fail.
  expect(await askAsPlayer(guest, 'buy', buy)).toMatchObject({ code: 'marksNeedAccount' });
  expect(await askAsPlayer(ben, 'buy', buy)).toMatchObject({ ok: true });
  // The last deal in the list is the sale. Of the price of 200 the seller gets 190.
  const sold = readDeals((await ask(ann.service, 'deals', { id: ann.character }))['deals']).at(-1);
  expect(sold).toMatchObject({
    gets: { silver: 190 },
    note: { why: 'sold', item: { name: 'Steel Longsword' } },
  });
});

test('pieces are found by name, seller, kind or town, page by page', async () => {
  const ann = await join('Zanzibar');
  const region = `p${ann.character}`;
  const sql = await database();
  // Five more than a page holds, so the second page has exactly five rows. The single helm among
  // daggers makes searches by name and family give 1.
  const names = Array.from({ length: MARKET_PAGE_ROWS + 5 }, (_, place) =>
    place === 3 ? 'Steel:Helm' : 'Dagger',
  );
  for (const [place, name] of names.entries()) {
    const thing = item(name);
    // Written straight into the table, so the seller need not own the pieces. `place` makes each
    // id unique and also serves as the town's number and the time. No currency is named, and the
    // checks below find the rows under gold.
    await sql`
      insert into listings (id, character, region, map, item, view, family, price, name, template, at)
      values (${`${ann.character}-${place}`}, ${ann.character}, ${region}, ${place}, ${sql.typed.json(thing)}, 'crafted',
        ${thing.group}, 5, ${thing.name.toLowerCase()}, ${thing.templateIndex}, ${place})`;
  }
  const ben = await join('Ben');
  const word = { kinds: [], maps: [] };
  const gold = { currency: 'gold' };
  const first = await page(ben, region, gold);
  const second = await page(ben, region, { ...gold, page: 1 });
  expect([first.rows.length, first.more, second.rows.length, second.more]).toEqual([
    MARKET_PAGE_ROWS,
    true,
    5,
    false,
  ]);
  // Row counts alone would not show a piece that appears on both pages while another is missing.
  expect(new Set([...first.rows, ...second.rows].map(({ id }) => id)).size).toBe(names.length);
  expect(first.counts).toEqual([{ view: 'crafted', currency: 'gold', count: names.length }]);
  // Counts the rows of the first page, so a search that matches everything gives MARKET_PAGE_ROWS
  // and not the total.
  const found = async (more: object) => (await page(ben, region, { ...gold, ...more })).rows.length;
  // All words must match, one by the item's name and the other by the seller's. If either were
  // enough, the seller's name would bring a full page.
  expect(
    await found({
      search: [
        { ...word, text: 'helm' },
        { ...word, text: 'zanz' },
      ],
    }),
  ).toBe(1);
  // The sign is searched for as itself. As a wildcard of SQL's LIKE it would match each name.
  expect(await found({ search: [{ ...word, text: '%' }] })).toBe(0);
  // The database rejects this character.
  expect(await found({ search: [{ ...word, text: 'helm\u0000' }] })).toBe(0);
  // No name contains this word, so the two rows come from the towns 1 and 2 given with it.
  expect(await found({ search: [{ text: 'Frostmere', kinds: [], maps: [1, 2] }] })).toBe(2);
  expect(await found({ family: 'Armor' })).toBe(1);
  expect(await found({ currency: 'silver' })).toBe(0);
});

test('a player sees what all their characters sell, but only the seller takes it back', async () => {
  const ann = await join('Ann');
  await owns(ann, 0, 'Dagger');
  const region = `y${ann.character}`;
  const here = { region, map: 5, price: 5, currency: 'gold' } as const;
  await askAsPlayer(ann, 'sell', { ...here, item: item('Dagger') });
  const other = textOf(recordOf((await ask(ann.service, 'create', { name: 'Bea' }))['character'])['id']);
  await ask(ann.service, 'play', { id: other });
  // The same account client with another character, so requests go out as Bea within Ann's
  // account.
  const bea = { ...ann, character: other };
  // The view of one's own pieces is not bound to the region asked for: the row comes back with the
  // region where Ann sells.
  const [row] = (await page(bea, 'elsewhere', { view: 'mine' })).rows;
  expect(row).toMatchObject({ mine: false, ofAccount: true, region });
  expect(await askAsPlayer(bea, 'withdraw', { listing: row!.id })).toMatchObject({
    code: 'marketOtherCharacter',
  });
  // A character with an open listing cannot be deleted, even by its own account.
  expect(await ann.service.ask('delete', { id: ann.character })).toMatchObject({ code: 'realmMarketOpen' });
  const ben = await join('Ben');
  expect(await askAsPlayer(ben, 'withdraw', { listing: row!.id })).toMatchObject({ code: 'marketNotYours' });
  // Reports of one account count once, and only moderators see them.
  for (let time = 0; time < 2; time++) await askAsPlayer(ben, 'reportListing', { listing: row!.id });
  expect((await page(ben, region, here)).rows[0]?.reports).toBeNull();
  const sql = await database();
  await sql`
    update accounts set glyphs = '{mod}' where id = (select account from characters where id = ${ben.character})`;
  // Two reports by Ben count as 1. The new mark takes effect with the next request, without
  // signing in again.
  expect((await page(ben, region, here)).rows[0]?.reports).toBe(1);
});
