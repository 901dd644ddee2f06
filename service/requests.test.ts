/** Every request of the table, with wrong bodies and from callers without the right. */

import { expect, test, vi } from 'vitest';
import { recordOf, recordsOf, textOf, type UnknownRecord } from '../src/core/loose';
import { seededRandom } from '../src/core/random';
import { REQUESTS, type RequestName, type Right } from '../src/rules/online/requests';
import { fetchOver } from '../tools/drive/onlineLine';
import { type Player, ask as request } from '../tools/drive/onlinePlayer';
import { RequestHandler } from './accounts/requestHandler';
import { digest } from './accounts/secrets';
import { openDatabase } from './database/database';
import { documentsFrom } from './documents';
import { databaseUrl, join, place, register } from './testing/realm';
import { Samples } from './testing/samples';

/**
 * The fixed seed makes the generated bodies repeat from run to run, as long as the tests ask for
 * them in the same order, so a failure can be reproduced.
 */
const samples = new Samples(seededRandom(7), [], true);
/** A valid body with this character. */
const validFor = (name: RequestName, character: string): UnknownRecord => ({
  ...recordOf(samples.valid(REQUESTS[name].body)),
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
    // The handler is called directly, so the caller that a connection would supply is put together
    // here. A device is known by the digest of its session token, not by the token itself.
    const device = player ? digest(player.service.session?.token ?? '') : '';
    const caller = { device, address: '', relay: '', documents: documentsFrom() };
    const reply = await answering.answer(name, body, caller);
    return reply.ok ? 'ok' : reply.code;
  });
  answering.end();
  await database.end();
}

test('a request with any field spoiled is refused, and the next one works', async () => {
  // The spy still passes the calls on. A body that slips past its schema and fails deeper down
  // would also get a code other than 'ok', so the check for logged errors after the loop is what
  // tells the two apart.
  const errors = vi.spyOn(console, 'error');
  const ann = await join('Ann');
  await asking(async (ask) => {
    for (const name of NAMES) {
      const { body: schema } = REQUESTS[name];
      const body = validFor(name, ann.character);
      // One field is spoiled at a time while the others stay valid, so a refusal is due to that
      // field. The object with a numeric `toString` throws as soon as something converts it to a
      // string.
      for (const field of Object.keys(schema.entries)) {
        for (const spoiled of [0.5, [[]], { toString: 1 }]) {
          // A save may hold anything.
          if (field === 'save' && 'toString' in Object(spoiled)) continue;
          const code = await ask(name, { ...body, [field]: spoiled }, ann);
          expect({ name, field, spoiled, code }).not.toMatchObject({ code: 'ok' });
        }
        // The reply is not checked, because a text field may accept this string. PostgreSQL cannot
        // hold a NUL character in text, so the value has to be dealt with before it gets there.
        await ask(name, { ...body, [field]: 'nul \u0000' }, ann);
      }
      expect(await ask('record', {}, ann)).toBe('ok');
    }
  });
  expect(errors).not.toHaveBeenCalled();
  // This is well-formed JSON, 20,000 objects deep. It goes over HTTP because `ask` takes an object
  // that is already parsed, and the parsing of the body is what is tried here.
  const nested = `${'{"save":'.repeat(20_000)}{}${'}'.repeat(20_000)}`;
  const response = await fetchOver(place.cert)(`${place.address}/account/save`, {
    method: 'POST',
    headers: { Authorization: `Bearer ${ann.service.session?.token}` },
    body: nested,
  });
  expect(await response.json()).toEqual({ ok: false, code: 'body' });
});

/**
 * The codes stand in the order in which the test below asks: without a session, then as Ben, who
 * does not own the character, then as Ann, who owns it but is a guest and does not play it.
 */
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
      const refusal = (player?: Player) => ask(name, validFor(name, idle), player);
      const codes = by === 'anyone' ? [] : [await refusal()];
      if (by === 'character' || by === 'player') codes.push(await refusal(ben));
      if (by === 'member' || by === 'player') codes.push(await refusal(ann));
      expect([name, ...codes]).toEqual([name, ...REFUSED[by]]);
    }
  });
});

test('strangers who guess at a password do not keep its owner out', async () => {
  const ann = await join('Ann');
  await register(ann);
  const { name } = ann.service.session!;
  const database = await openDatabase(databaseUrl());
  // The clock stands still, so no limit recovers while the test runs. Of 21 guesses from one
  // address, 20 are answered and one gets 'rate'.
  const answering = new RequestHandler(database, () => 0);
  const signIn = async (address: string, password = 'a guess', machine = '') => {
    const caller = { device: '', address, relay: '', documents: documentsFrom() };
    const reply = await answering.answer('signIn', { name, password, machine }, caller);
    return reply.ok ? 'ok' : reply.code;
  };
  const guesses = (address: string, count: number) =>
    Promise.all(Array.from({ length: count }, () => signIn(address)));
  expect((await guesses('there', 21)).filter((code) => code === 'rate')).toHaveLength(1);
  expect(await signIn('home', 'long enough')).toBe('ok');
  // Many addresses together reach another limit, which does not hold for the owner's machine.
  for (let number = 0; number < 5; number++) await guesses(`there ${number}`, 20);
  // Each of the five addresses stayed at 20 guesses, which one address may make. With the first
  // round that is 120 for the same name, and now even the right password from a new address is
  // refused.
  expect(await signIn('elsewhere', 'long enough')).toBe('rate');
  const machine = ann.storage.getItem('corvel.account.machine') ?? '';
  expect(await signIn('elsewhere', 'long enough', machine)).toBe('ok');
  answering.end();
  await database.end();
});

test('trying again to create a character that could not be opened does not make a second one', async () => {
  const { service } = await join('Ann');
  const create = async (name: string, attempt: string) =>
    recordOf((await request(service, 'create', { name, attempt }))['character']);
  await create('Bea', 'one-try');
  // The attempt's key, not the name, decides whether this is a repetition: 'one-try' gives back
  // the first character, while 'another-try' with the same name makes 'Bea II'.
  const again = await create('Bea', 'one-try');
  await create('Bea', 'another-try');
  expect(again['name']).toBe('Bea');
  const names = recordsOf((await request(service, 'characters'))['characters']).map(({ name }) => name);
  expect(names.filter((name) => textOf(name).startsWith('Bea'))).toEqual(['Bea', 'Bea II']);
});
