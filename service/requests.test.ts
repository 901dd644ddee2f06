/** Every request of the table, with wrong bodies and from callers without the right. */

import { expect, test, vi } from 'vitest';
import { recordOf, textOf, type UnknownRecord } from '../src/core/loose';
import { readStrict } from '../src/core/schema';
import { makeItem } from '../src/rules/items/makeItem';
import { readItemRecord } from '../src/rules/items/readItem';
import { templateNamed } from '../src/rules/items/templates';
import { FIRST_ARMS } from '../src/rules/online/guilds/heraldry';
import { REQUESTS, type RequestName, type Right } from '../src/rules/online/requests';
import { fetchOver } from '../tools/drive/onlineLine';
import { type Player, ask as request } from '../tools/drive/onlinePlayer';
import { RequestHandler } from './accounts/requestHandler';
import { digest } from './accounts/secrets';
import { openDatabase } from './database/database';
import { documentsFrom } from './documents';
import { databaseUrl, join, place } from './testing/realm';

const item = readItemRecord(makeItem(templateNamed('Dagger').index));
const goods = { items: [item], gold: 1 };
/** A valid value for every field of any request. Fields that a request does not have are not read. */
const SOUND: UnknownRecord = {
  ...{ name: 'Ann', password: 'long enough', old: 'long enough', code: 'ABCD', documents: '1' },
  ...{
    terms: true,
    privacy: true,
    everywhere: false,
    on: true,
    glyph: 'sprout',
    aura: 'ember',
    title: 'lamp',
  },
  ...{ key: 'ann 1', save: { info: {} }, level: 1, origin: 'ann', seq: 0 },
  ...{
    trade: 'trade-12345',
    with: 'ben',
    gives: goods,
    gets: goods,
    item,
    price: 5,
    count: 1,
    gold: 5,
    pay: 5,
  },
  ...{ region: '1', map: 5, view: 'goods', family: '', listing: 'one', commission: 'one', recipe: 'one' },
  ...{ quality: 1, crafter: '', game: 'gambit', deck: [], seat: 5, star: 'plough1', to: 'ben', who: 'ben' },
  ...{ felled: 1, duels: 1, duelsWon: 1, gates: 1, hours: 1, raids: 1, serpents: 1 },
  ...{
    party: 'one',
    letter: 'one',
    subject: 'Rats',
    body: 'Two.',
    guild: 'one',
    tag: 'WO',
    arms: FIRST_ARMS,
  },
  ...{
    rank: 1,
    words: 'Hail',
    grants: [1],
    piece: 'one',
    material: 1,
    town: 'Aldwick',
    battle: 'one',
    by: '',
  },
  guilds: [{ guild: 'one', merit: 1, high: false }],
  memberOf: ['one'],
};
const soundFor = (name: RequestName, character: string): UnknownRecord => ({
  ...SOUND,
  ...(name === 'yards' ? { town: 5 } : {}),
  ...{ character, id: character },
});
const NAMES = Object.keys(REQUESTS) as RequestName[];

/** Sends requests without the rate limits. */
async function asking(
  run: (ask: (name: RequestName, body: UnknownRecord, player?: Player) => Promise<string>) => Promise<void>,
): Promise<void> {
  const database = await openDatabase(databaseUrl());
  const answering = new RequestHandler(database, Date.now);
  await run(async (name, body, player) => {
    const device = player ? digest(player.service.session?.token ?? '') : '';
    const reply = await answering.answer(name, body, { device, relay: '', documents: documentsFrom() });
    return reply.ok ? 'ok' : reply.code;
  });
  answering.end();
  await database.end();
}

test('a request with any field spoiled is refused, and the next one works', async () => {
  const errors = vi.spyOn(console, 'error');
  const ann = await join('Ann');
  await asking(async (ask) => {
    for (const name of NAMES) {
      const { body: schema } = REQUESTS[name];
      const body = soundFor(name, ann.character);
      expect([name, readStrict(schema, body)]).not.toContain(undefined);
      for (const field of Object.keys(schema.entries)) {
        for (const spoiled of [0.5, [[]], { toString: 1 }]) {
          // A save may hold anything.
          if (field === 'save' && 'toString' in Object(spoiled)) continue;
          const code = await ask(name, { ...body, [field]: spoiled }, ann);
          expect({ name, field, spoiled, code }).not.toMatchObject({ code: 'ok' });
        }
        await ask(name, { ...body, [field]: 'nul \u0000' }, ann);
      }
      expect(await ask('record', {}, ann)).toBe('ok');
    }
  });
  expect(errors).not.toHaveBeenCalled();
  const nested = `${'{"save":'.repeat(20_000)}{}${'}'.repeat(20_000)}`;
  const response = await fetchOver(place.cert)(`${place.address}/account/save`, {
    method: 'POST',
    headers: { Authorization: `Bearer ${ann.service.session?.token}` },
    body: nested,
  });
  expect(await response.json()).toEqual({ ok: false, code: 'body' });
});

const REFUSED: Readonly<Record<Right, readonly string[]>> = {
  anyone: [],
  account: ['auth'],
  member: ['auth', 'guest'],
  character: ['auth', 'noRealmCharacter'],
  player: ['auth', 'noRealmCharacter', 'lease'],
};

test('each request is refused to callers whom its row does not allow', async () => {
  const [ann, ben] = [await join('Ann'), await join('Ben')];
  // No device plays this one.
  const idle = textOf(recordOf((await request(ann.service, 'create', { name: 'Cid' }))['character'])['id']);
  await asking(async (ask) => {
    for (const name of NAMES) {
      const { by } = REQUESTS[name];
      const refusal = (player?: Player) => ask(name, soundFor(name, idle), player);
      const codes = by === 'anyone' ? [] : [await refusal()];
      if (by === 'character' || by === 'player') codes.push(await refusal(ben));
      if (by === 'member' || by === 'player') codes.push(await refusal(ann));
      expect([name, ...codes]).toEqual([name, ...REFUSED[by]]);
    }
  });
});
