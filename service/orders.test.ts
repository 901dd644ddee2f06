/** Buy orders, auctions and commissions: no item and no coin is lost. */

import { expect, test } from 'vitest';
import { numberOf, recordOf, recordsOf, textOf, type UnknownRecord } from '../src/core/loose';
import { COMMISSIONED } from '../src/rules/crafts/commissions';
import { ORDER_DAYS } from '../src/rules/crafts/guildOffice';
import { QUALITIES } from '../src/rules/crafts/professions';
import type { ItemRecord } from '../src/rules/items/item';
import { makeByName, makeItem } from '../src/rules/items/makeItem';
import { readItemRecord } from '../src/rules/items/readItem';
import { templateNamed } from '../src/rules/items/templates';
import { readDeals } from '../src/rules/online/trade';
import { ask, askAsPlayer, LOOK, type Player } from '../tools/drive/onlinePlayer';
import { endCommissions } from './accounts/commissions';
import { database, join, start, until } from './testing/realm';

const dagger: ItemRecord = readItemRecord(makeItem(templateNamed('Dagger').index))!;
const finest: ItemRecord = { ...dagger, made: { by: 'Cid', quality: QUALITIES.indexOf('masterwork') } };

const PLAIN = { quality: 0, condition: 0, currency: 'gold' } as const;

async function with_(
  name: string,
  gold: number,
  items: readonly ItemRecord[],
  where?: Parameters<typeof join>[1],
) {
  const player = await join(name, where);
  const { service, character: id } = player;
  const save = { info: { stamp: name }, sections: { character: { gold, items } } };
  await ask(service, 'save', { id, save, seq: 0 });
  return player;
}

/** What deals have brought and taken since the save. */
async function purse({ service, character: id }: Player) {
  const deals = readDeals((await ask(service, 'deals', { id }))['deals']);
  return {
    gold: deals.reduce((sum, { gives, gets }) => sum + gets.gold - gives.gold, 0),
    items: deals.reduce((sum, { gives, gets }) => sum + gets.items.length - gives.items.length, 0),
  };
}

test('a buy order is paid once, and its item is delivered once', async () => {
  const [ann, ben] = [await with_('Ann', 100, []), await with_('Ben', 0, [dagger, dagger])];
  const region = `r${ann.character}`;
  const as = ({ character }: Player) => ({ character, region, item: dagger, ...PLAIN, map: 5 });
  await ask(ann.service, 'order', { ...as(ann), price: 40, count: 2 });
  expect(await ann.service.ask('order', { ...as(ann), price: 40, count: 1 })).toMatchObject({
    code: 'realmGold',
  });
  const [row] = recordsOf(
    (
      await ask(ben.service, 'market', { character: ben.character, region, view: 'orders', currency: 'gold' })
    )['rows'],
  );
  expect(row).toMatchObject({ price: 40, count: 2, mine: false });
  const listing = textOf(row?.['id']);
  const deliver = () => ben.service.ask('deliver', { ...as(ben), listing });
  const honed = { ...dagger, honed: 1 };
  expect(await askAsPlayer(ben, 'deliver', { listing, item: honed })).toMatchObject({
    code: 'marketNotGood',
  });
  expect(await deliver()).toMatchObject({ ok: true });
  await ask(ann.service, 'withdrawOrder', { ...as(ann), listing });
  expect(await deliver()).toMatchObject({ code: 'marketGone' });
  expect([await purse(ann), await purse(ben)]).toEqual([
    { gold: -40, items: 1 },
    { gold: 38, items: -1 },
  ]);
});

test('an auction goes to the highest bid when its time is up, and the others get their gold back', async () => {
  let later = 0;
  const { place } = await start({ now: () => Date.now() + later });
  const ann = await with_('Ann', 0, [dagger, finest], place);
  const [ben, cid] = [await with_('Ben', 500, [], place), await with_('Cid', 500, [], place)];
  const region = `r${ann.character}`;
  const sell = (item: ItemRecord) =>
    ann.service.ask('auction', {
      character: ann.character,
      region,
      item,
      price: 100,
      currency: 'gold',
      map: 5,
    });
  expect(await sell(dagger)).toMatchObject({ code: 'auctionNotMasterwork' });
  expect(await sell(finest)).toMatchObject({ ok: true });
  const look = async () =>
    recordOf(
      recordsOf(
        (
          await ask(ben.service, 'market', {
            character: ben.character,
            region,
            view: 'auctions',
            currency: 'gold',
          })
        )['rows'],
      )[0],
    );
  const listing = textOf((await look())['id']);
  const bid = ({ service, character }: Player, price: number) =>
    service.ask('bid', { character, listing, price });
  expect(await bid(ben, 99)).toMatchObject({ code: 'auctionLow' });
  expect(await bid(ben, 100)).toMatchObject({ ok: true });
  expect(await bid(ben, 200)).toMatchObject({ code: 'auctionLeading' });
  expect(await bid(cid, 120)).toMatchObject({ ok: true });
  expect(await purse(ben)).toEqual({ gold: 0, items: 0 });
  expect(numberOf((await look())['price'])).toBe(120);
  // A character with a running auction cannot be deleted: the bidder's gold would be lost.
  expect(await ann.service.ask('delete', { id: ann.character })).toMatchObject({ code: 'bidStanding' });
  later = 13 * 3_600_000;
  expect(await look()).toEqual({});
  expect(await purse(cid)).toEqual({ gold: -120, items: 1 });
  expect(await purse(ann)).toEqual({ gold: 114, items: -1 });
});

test('a commissioned piece is paid once, and a crafter asked by name may decline', async () => {
  const made: ItemRecord = readItemRecord({
    ...makeByName('Short Bow'),
    made: { by: 'Eve', quality: 1 },
  })!;
  // The name is taken, so the crafter is called Eve II here. Her pieces still say Eve.
  await join('Eve');
  const [dan, eve] = [await with_('Dan', 300, []), await with_('Eve', 0, [made])];
  const region = `r${dan.character}`;
  const recipe = COMMISSIONED.find(({ makes }) => makes.name === 'Short Bow')!.key;
  const post = (crafter: string) =>
    ask(dan.service, 'commission', {
      character: dan.character,
      region,
      recipe,
      quality: 1,
      pay: 100,
      currency: 'gold',
      crafter,
    });
  const open = async () =>
    recordsOf((await ask(eve.service, 'commissions', { character: eve.character, region }))['rows']);
  const fill = (row: UnknownRecord | undefined, item: ItemRecord, where = region) =>
    askAsPlayer(eve, 'fillCommission', { region: where, commission: textOf(row?.['id']), item });

  const told: unknown[] = [];
  eve.client.notice.on((kind, { name }) => kind === 'commission' && told.push(name));
  eve.client.enter('land.1', LOOK);
  await until(() => eve.client.status === 'open');
  await post('eve ii');
  await until(() => told.length > 0);
  expect(told).toEqual(['Dan']);
  const [asked] = await open();
  expect(asked).toMatchObject({ asked: true, mine: false, poster: 'Dan' });
  expect(numberOf(asked?.['hours'])).toBeCloseTo(ORDER_DAYS * 24, 0);
  expect(await askAsPlayer(eve, 'declineCommission', { commission: textOf(asked?.['id']) })).toMatchObject({
    ok: true,
  });
  await post('');
  const [row] = await open();
  const poor = readItemRecord({ ...made, made: { by: 'Eve', quality: 0 } })!;
  expect(await fill(row, poor)).toMatchObject({ code: 'commissionPiece' });
  expect(await fill(row, made, 'far')).toMatchObject({
    code: 'commissionElsewhere',
  });
  const vale = await with_('Eve Vale', 0, [made]);
  const commission = textOf(row?.['id']);
  expect(await askAsPlayer(vale, 'fillCommission', { region, commission, item: made })).toMatchObject({
    code: 'commissionPiece',
  });
  expect(await fill(row, made)).toMatchObject({ ok: true });
  expect(await fill(row, made)).toMatchObject({ code: 'marketGone' });
  // Nobody makes this one in time.
  await post('');
  expect(await purse(dan)).toEqual({ gold: -200, items: 1 });
  const sql = await database();
  const late = Date.now() + (ORDER_DAYS + 1) * 24 * 3_600_000;
  for (let time = 0; time < 2; time++) await sql.begin((call) => endCommissions(call, late));
  expect([await purse(dan), await purse(eve)]).toEqual([
    { gold: -100, items: 1 },
    { gold: 95, items: -1 },
  ]);
});
