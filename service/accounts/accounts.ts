/** Signing in, and what belongs to the account itself. */

import { randomInt } from 'node:crypto';
import { type Loose, textOf } from '../../src/core/loose';
import {
  HANDLE_MOST,
  isEmail,
  isHandle,
  PASSWORD_LEAST,
  PASSWORD_MOST,
} from '../../src/rules/online/account';
import { aurasAt } from '../../src/rules/online/honours';
import { tellAll } from '../database/database';
import { type Account, accountOf, type Call, type Handlers, Refusal } from './requests';
import { digest, hashPassword, isPassword, nameKey, newId, newSecret } from './secrets';

const CODES = 8;
const CODE_SIGNS = 'ABCDEFGHJKLMNPQRSTUVWXYZ23456789';

const newCode = (): string =>
  Array.from({ length: 12 }, () => CODE_SIGNS[randomInt(CODE_SIGNS.length)])
    .join('')
    .replace(/(.{4})(?=.)/g, '$1-');
const codeDigest = (code: string): string => digest(code.toUpperCase().replaceAll(/[^A-Z0-9]/g, ''));

/** A new device of the account: its secret is told once. */
async function signIn(account: Account, { sql, relay, now }: Call): Promise<Loose> {
  const token = newSecret();
  await sql`insert into devices (secret, account, seen_at) values (${digest(token)}, ${account.id}, ${now})`;
  const { name, guest, shown, aura, title, since } = account;
  return { session: { token, relay, name, guest, glyphs: shown, aura, title, nameAsAt: since } };
}

/** Ends what these devices do, on every relay; `kept` goes on. */
async function signOut({ sql }: Call, account: Account, kept = ''): Promise<void> {
  await sql`delete from devices where account = ${account.id} and secret <> ${kept}`;
  await tellAll(sql, { k: 'signedOut', account: account.id, kept });
}

async function byName({ sql }: Call, name: string): Promise<Account | undefined> {
  const [account] = await sql<Account[]>`
    select * from accounts where key = ${nameKey(name)} and not guest for update`;
  return account;
}

function checkPassword(password: string): void {
  if (password.length < PASSWORD_LEAST) throw new Refusal('passwordShort', { min: PASSWORD_LEAST });
  if (password.length > PASSWORD_MOST) throw new Refusal('passwordLong', { max: PASSWORD_MOST });
}

async function setCodes({ sql }: Call, { id }: Account): Promise<readonly string[]> {
  const codes = Array.from({ length: CODES }, newCode);
  await sql`update accounts set codes = ${codes.map(codeDigest)} where id = ${id}`;
  return codes;
}

/** Answers how many are left. */
async function useCode({ sql }: Call, account: Account, code: string): Promise<number> {
  const used = codeDigest(code);
  if (!account.codes.includes(used)) throw new Refusal('badCode');
  await sql`update accounts set codes = array_remove(codes, ${used}) where id = ${account.id}`;
  return account.codes.length - 1;
}

async function newAccount({ sql, now }: Call, name: string): Promise<Account> {
  const [account] = await sql<Account[]>`
    insert into accounts (id, name, key, guest, since, glyphs, auras, shown)
    values (${newId()}, ${name}, ${nameKey(name)}, true, ${now}, ${['sprout']}, ${[...aurasAt(1)]}, ${['sprout']})
    returning *`;
  return account!;
}

export const ACCOUNTS: Handlers = {
  questions: {
    /** What one agrees to with an account. */
    documents: async ({ documents }) => ({ ...documents }),

    async record(call) {
      const account = await accountOf(call);
      const [own] = await call.sql<{ characters: number; minutes: number; silver: number }[]>`
        select count(*) as characters, coalesce(sum(minutes_played), 0) as minutes,
          coalesce(sum(silver), 0)::bigint as silver
        from characters where account = ${account.id}`;
      const renown = await call.sql`
        select name, renown as xp from characters where account = ${account.id} and renown > 0 order by renown desc`;
      return {
        name: account.name,
        guest: account.guest,
        characters: own?.characters,
        registeredAt: account.registeredAt,
        minutesPlayed: own?.minutes,
        silver: own?.silver,
        codesLeft: account.codes.length,
        deeds: account.deeds,
        renown: [...renown],
        held: { glyphs: account.glyphs, auras: account.auras, titles: account.titles },
      };
    },
  },

  changes: {
    guest: async (call) => signIn(await newAccount(call, `Wanderer${randomInt(1000, 9999)}`), call),

    async signIn(call) {
      const account = await byName(call, textOf(call.body['name']));
      // The same time and the same words for a name that nobody has.
      const isRight = await isPassword(textOf(call.body['password']), account?.password);
      if (!account || !isRight) throw new Refusal('badLogin');
      return signIn(account, call);
    },

    /** A new account, or a name for the guest who asks. */
    async register(call) {
      const { sql, body, device } = call;
      const name = textOf(body['name']).trim();
      if (isEmail(name)) throw new Refusal('handleEmail');
      if (!isHandle(name)) throw new Refusal('handleShape', { max: HANDLE_MOST });
      const password = textOf(body['password']);
      checkPassword(password);
      if (body['terms'] !== true || body['privacy'] !== true) throw new Refusal('termsUnaccepted');
      if (body['documents'] !== call.documents.revision) throw new Refusal('termsStale');
      const guest = device === '' ? null : await accountOf(call);
      if (guest && !guest.guest) throw new Refusal('alreadyRegistered');
      const { id } = guest ?? (await newAccount(call, name));
      const hash = await hashPassword(password);
      const [account] = await sql<Account[]>`
        update accounts set name = ${name}, key = ${nameKey(name)}, guest = false, password = ${hash},
          registered_at = ${call.now}
        where id = ${id} and not exists (select from accounts where key = ${nameKey(name)} and not guest)
        returning *`;
      if (!account) throw new Refusal('handleTaken');
      const codes = await setCodes(call, account);
      // The device goes on under its new secret.
      const session = await signIn(account, call);
      await sql`delete from devices where secret = ${device}`;
      return { ...session, codes };
    },

    async changePassword(call) {
      const account = await accountOf(call);
      if (!(await isPassword(textOf(call.body['old']), account.password))) throw new Refusal('badLogin');
      const password = textOf(call.body['password']);
      checkPassword(password);
      await call.sql`update accounts set password = ${await hashPassword(password)} where id = ${account.id}`;
      await signOut(call, account, call.device);
      return {};
    },

    async recover(call) {
      const account = await byName(call, textOf(call.body['name']));
      if (!account) throw new Refusal('badCode');
      const password = textOf(call.body['password']);
      checkPassword(password);
      const left = await useCode(call, account, textOf(call.body['code']));
      await call.sql`update accounts set password = ${await hashPassword(password)} where id = ${account.id}`;
      await signOut(call, account);
      return { left };
    },

    async newCodes(call) {
      const account = await accountOf(call);
      if (!(await isPassword(textOf(call.body['password']), account.password))) throw new Refusal('badLogin');
      await useCode(call, account, textOf(call.body['code']));
      return { codes: await setCodes(call, account) };
    },

    async signOut(call) {
      const account = await accountOf(call);
      if (call.body['everywhere'] === true) await signOut(call, account);
      else {
        await call.sql`delete from devices where secret = ${call.device}`;
        await tellAll(call.sql, { k: 'signedOut', device: call.device });
      }
      return {};
    },

    /** Somebody has spoken to a lamp, which has a title to give. */
    async lamp(call) {
      const account = await accountOf(call, 'change');
      if (account.guest) throw new Refusal('guest');
      const isNew = !account.titles.includes('lamp');
      if (isNew)
        await call.sql`update accounts set titles = array_append(titles, 'lamp') where id = ${account.id}`;
      return { isNew };
    },

    /** Puts an aura or a title on or takes it off, and shows or hides a glyph. */
    async wear(call) {
      // A title may go to somebody else at the same moment.
      const account = await accountOf(call, 'change');
      let { aura, title, shown } = account;
      const { glyph, on } = call.body;
      const wanted = { aura: call.body['aura'], title: call.body['title'] };
      if (wanted.aura !== undefined) {
        if (on === true && !account.auras.some((held) => held === wanted.aura)) throw new Refusal('noAura');
        aura = on === true ? textOf(wanted.aura) : null;
      }
      if (wanted.title !== undefined) {
        if (on === true && !account.titles.some((held) => held === wanted.title))
          throw new Refusal('noTitle');
        title = on === true ? textOf(wanted.title) : null;
      }
      if (glyph !== undefined) {
        if (!account.glyphs.some((held) => held === glyph)) throw new Refusal('noGlyph');
        shown = [...shown.filter((one) => one !== glyph), ...(on === true ? [textOf(glyph)] : [])];
      }
      await call.sql`
        update accounts set aura = ${aura}, title = ${title}, shown = ${[...shown]} where id = ${account.id}`;
      // The secret that the device has stays; it alone knows it.
      return { shown, aura, title };
    },
  },
};
