/** Accounts: sign-in, passwords, recovery codes, and the glyphs, aura and title that an account shows. */

import { randomInt } from 'node:crypto';
import {
  hasUsernameSigns,
  isEmail,
  isStaffName,
  isUsername,
  MAX_PASSWORD_LENGTH,
  MAX_USERNAME_LENGTH,
  MIN_PASSWORD_LENGTH,
} from '../../src/rules/online/account';
import { aurasAt } from '../../src/rules/online/honours';
import { publish } from '../database/database';
import { type Account, type Answers, type Call, findAccount, Refusal } from './requests';
import { digest, hashPassword, isPassword, nameKey, newId, newSecret } from './secrets';

const RECOVERY_CODES = 8;
const CODE_LETTERS = 'ABCDEFGHJKLMNPQRSTUVWXYZ23456789';

const newCode = (): string =>
  Array.from({ length: 12 }, () => CODE_LETTERS[randomInt(CODE_LETTERS.length)])
    .join('')
    .replace(/(.{4})(?=.)/g, '$1-');
const codeDigest = (code: string): string => digest(code.toUpperCase().replaceAll(/[^A-Z0-9]/g, ''));

/** Adds a device to the account. Its secret is sent once and stored only as a digest. */
async function signIn(account: Account, { sql, relay, now, machine }: Call) {
  const token = newSecret();
  await sql`insert into devices (secret, account, seen_at) values (${digest(token)}, ${account.id}, ${now})`;
  const { name, guest, shown, aura, title, since } = account;
  if (!guest && machine !== '')
    await sql`
      insert into machines (account, machine, seen_at) values (${account.id}, ${machine}, ${now})
      on conflict (account, machine) do update set seen_at = excluded.seen_at`;
  return { session: { token, relay, name, guest, glyphs: shown, aura, title, nameAsAt: since } };
}

/** Signs all devices of the account out, on every relay, except `kept`. */
async function signOut({ sql, machine }: Call, account: Account, kept = ''): Promise<void> {
  await sql`delete from machines where account = ${account.id} and machine <> ${machine}`;
  await sql`delete from devices where account = ${account.id} and secret <> ${kept}`;
  await publish(sql, { k: 'signedOut', account: account.id, kept });
}

/** Locks the account of that name until the request ends; undefined if there is none. */
async function lockNamed({ sql }: Call, name: string): Promise<Account | undefined> {
  const [account] = await sql<Account[]>`
    select * from accounts where key = ${nameKey(name)} and not guest for update`;
  return account;
}

/**
 * The device has a new secret now. The character that it plays and its connection to the relay go on, so a guest can
 * register while playing.
 */
async function replaceDevice({ sql, device }: Call, { id: account }: Account, by: string): Promise<void> {
  await sql`update characters set device = ${by} where device = ${device}`;
  await sql`delete from devices where secret = ${device}`;
  await publish(sql, { k: 'registered', account, device, by });
}

function checkPassword(password: string): void {
  if (password.length < MIN_PASSWORD_LENGTH) throw new Refusal('passwordShort', { min: MIN_PASSWORD_LENGTH });
  if (password.length > MAX_PASSWORD_LENGTH) throw new Refusal('passwordLong', { max: MAX_PASSWORD_LENGTH });
}

async function setCodes({ sql }: Call, { id, codes: before }: Account): Promise<readonly string[]> {
  const codes = Array.from({ length: RECOVERY_CODES }, newCode);
  await sql`update accounts set replaced_codes = ${[...before]}, codes = ${codes.map(codeDigest)} where id = ${id}`;
  return codes;
}

/** Returns the number of codes left. */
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

export const ACCOUNTS: Answers<
  | 'documents'
  | 'record'
  | 'guest'
  | 'signIn'
  | 'register'
  | 'changePassword'
  | 'recover'
  | 'newCodes'
  | 'signOut'
  | 'lamp'
  | 'wear'
> = {
  documents: async ({ documents }) => documents,

  async record({ sql, account }) {
    const [own] = await sql<{ characters: number; minutes: number; silver: number }[]>`
      select count(*) as characters, coalesce(sum(minutes_played), 0) as minutes,
        coalesce(sum(silver), 0)::bigint as silver
      from characters where account = ${account.id}`;
    const renown = await sql`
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

  guest: async (call) => signIn(await newAccount(call, `Wanderer${randomInt(1000, 9999)}`), call),

  async signIn(call, { name, password }) {
    const account = await lockNamed(call, name);
    // An unknown name takes the same time and gets the same refusal, so that nobody can find out which names
    // exist.
    const isRight = await isPassword(password, account?.password);
    if (!account || !isRight) throw new Refusal('badLogin');
    return signIn(account, call);
  },

  async register(call, wish) {
    const { sql, device } = call;
    const name = wish.name.trim();
    if (isEmail(name)) throw new Refusal('handleEmail');
    if (!isUsername(name)) throw new Refusal('handleShape', { max: MAX_USERNAME_LENGTH });
    if (!hasUsernameSigns(name)) throw new Refusal('badHandle');
    if (isStaffName(name)) throw new Refusal('handleRefused');
    checkPassword(wish.password);
    if (!wish.terms || !wish.privacy) throw new Refusal('termsUnaccepted');
    if (wish.documents !== call.documents.revision) throw new Refusal('termsStale');
    const guest = device === '' ? null : await findAccount(call, 'change');
    if (device !== '' && !guest) throw new Refusal('auth');
    if (guest && !guest.guest) throw new Refusal('alreadyRegistered');
    const { id } = guest ?? (await newAccount(call, name));
    const hash = await hashPassword(wish.password);
    const [account] = await sql<Account[]>`
      update accounts set name = ${name}, key = ${nameKey(name)}, guest = false, password = ${hash},
        registered_at = ${call.now}
      where id = ${id} and not exists (select from accounts where key = ${nameKey(name)} and not guest)
      returning *`;
    if (!account) throw new Refusal('handleTaken');
    const codes = await setCodes(call, account);
    const session = await signIn(account, call);
    if (guest) await replaceDevice(call, account, digest(session.session.token));
    return { ...session, codes };
  },

  async changePassword(call, { old, password }) {
    const { sql, account } = call;
    if (!(await isPassword(old, account.password))) throw new Refusal('badLogin');
    checkPassword(password);
    await sql`update accounts set password = ${await hashPassword(password)} where id = ${account.id}`;
    await signOut(call, account, call.device);
    return {};
  },

  async recover(call, { name, code, password }) {
    const account = await lockNamed(call, name);
    if (!account) throw new Refusal('badCode');
    checkPassword(password);
    const left = await useCode(call, account, code);
    await call.sql`update accounts set password = ${await hashPassword(password)} where id = ${account.id}`;
    await signOut(call, account);
    return { left };
  },

  async newCodes(call, { password, code }) {
    const { account } = call;
    if (!(await isPassword(password, account.password))) throw new Refusal('badLogin');
    // Asked for twice at once: the codes that the player sees first must go on working.
    if (account.replacedCodes.includes(codeDigest(code))) throw new Refusal('codesMoved');
    await useCode(call, account, code);
    return { codes: await setCodes(call, account) };
  },

  async signOut(call, { everywhere }) {
    const { sql, account, device } = call;
    if (everywhere) await signOut(call, account);
    else {
      await sql`delete from devices where secret = ${device}`;
      await publish(sql, { k: 'signedOut', device });
    }
    return {};
  },

  /** A talking lamp gives a title to the player who speaks to it. */
  async lamp({ sql, account }) {
    const isNew = !account.titles.includes('lamp');
    if (isNew) await sql`update accounts set titles = array_append(titles, 'lamp') where id = ${account.id}`;
    return { isNew };
  },

  async wear({ sql, account }, wanted) {
    const { on, glyph } = wanted;
    let { aura, title, shown } = account;
    if (wanted.aura !== undefined) {
      if (on && !account.auras.includes(wanted.aura)) throw new Refusal('noAura');
      aura = on ? wanted.aura : null;
    }
    if (wanted.title !== undefined) {
      if (on && !account.titles.includes(wanted.title)) throw new Refusal('noTitle');
      title = on ? wanted.title : null;
    }
    if (glyph !== undefined) {
      if (!account.glyphs.includes(glyph)) throw new Refusal('noGlyph');
      shown = [...shown.filter((one) => one !== glyph), ...(on ? [glyph] : [])];
    }
    await sql`
      update accounts set aura = ${aura}, title = ${title}, shown = ${[...shown]} where id = ${account.id}`;
    // The client merges these into its session: only the client knows the secret.
    return { shown, aura, title };
  },
};
