/** Signing in, and what belongs to the account itself. */

import { randomInt } from 'node:crypto';
import {
  AURAS,
  HANDLE_MOST,
  isEmail,
  isHandle,
  PASSWORD_LEAST,
  PASSWORD_MOST,
} from '../../src/rules/online/account';
import type { Loose } from '../../src/rules/online/read';
import { accountOf, type Call, type Handlers, Refusal, textOf } from './requests';
import { type Account, digest, hashPassword, isPassword, newId, newSecret } from './state';

const CODES = 8;
const CODE_SIGNS = 'ABCDEFGHJKLMNPQRSTUVWXYZ23456789';

const newCode = (): string =>
  Array.from({ length: 12 }, () => CODE_SIGNS[randomInt(CODE_SIGNS.length)])
    .join('')
    .replace(/(.{4})(?=.)/g, '$1-');
const codeDigest = (code: string): string => digest(code.toUpperCase().replaceAll(/[^A-Z0-9]/g, ''));

/** A new device of the account: its secret is told once. */
function signIn(account: Account, { relay }: Call): Loose {
  const token = newSecret();
  account.devices.push(digest(token));
  return { session: sessionOf(account, token, relay) };
}

const sessionOf = (account: Account, token: string, relay: string): Loose => ({
  token,
  relay,
  name: account.name,
  guest: account.guest,
  glyphs: account.shown,
  aura: account.aura,
  nameAsAt: account.since,
});

function byName({ state }: Call, name: string): Account | undefined {
  const wanted = name.toLowerCase();
  return state.accounts.find((account) => !account.guest && account.name.toLowerCase() === wanted);
}

function checkPassword(password: string): void {
  if (password.length < PASSWORD_LEAST) throw new Refusal('passwordShort', { min: PASSWORD_LEAST });
  if (password.length > PASSWORD_MOST) throw new Refusal('passwordLong', { max: PASSWORD_MOST });
}

function setCodes(account: Account): readonly string[] {
  const codes = Array.from({ length: CODES }, newCode);
  account.codes = codes.map(codeDigest);
  return codes;
}

function useCode(account: Account, code: string): void {
  const at = account.codes.indexOf(codeDigest(code));
  if (at < 0) throw new Refusal('badCode');
  account.codes.splice(at, 1);
}

function newAccount({ state, now }: Call, name: string): Account {
  const account: Account = {
    id: newId(),
    name,
    guest: true,
    password: null,
    codes: [],
    devices: [],
    since: now,
    held: { glyphs: ['sprout'], auras: [...AURAS.slice(0, 1)] },
    shown: ['sprout'],
    aura: null,
    deeds: {},
    mutedUntil: 0,
  };
  state.accounts.push(account);
  return account;
}

export const ACCOUNTS: Handlers = {
  guest: (call) => signIn(newAccount(call, `Wanderer${randomInt(1000, 9999)}`), call),

  signIn(call) {
    const account = byName(call, textOf(call.body['name']));
    // The same time and the same words for a name that nobody has.
    if (!isPassword(textOf(call.body['password']), account?.password ?? NOBODY) || !account)
      throw new Refusal('badLogin');
    return signIn(account, call);
  },

  /** A new account, or a name for the guest who asks. */
  register(call) {
    const { body } = call;
    const name = textOf(body['name']).trim();
    if (isEmail(name)) throw new Refusal('handleEmail');
    if (!isHandle(name)) throw new Refusal('handleShape', { max: HANDLE_MOST });
    const password = textOf(body['password']);
    checkPassword(password);
    if (body['terms'] !== true || body['privacy'] !== true) throw new Refusal('termsUnaccepted');
    if (byName(call, name)) throw new Refusal('handleTaken');
    const guest = call.device === '' ? null : accountOf(call);
    if (guest && !guest.guest) throw new Refusal('alreadyRegistered');
    const account = guest ?? newAccount(call, name);
    Object.assign(account, { name, guest: false, password: hashPassword(password) });
    const codes = setCodes(account);
    // The device goes on under its new secret.
    account.devices = account.devices.filter((one) => one !== call.device);
    return { ...signIn(account, call), codes };
  },

  changePassword(call) {
    const account = accountOf(call);
    if (!isPassword(textOf(call.body['old']), account.password)) throw new Refusal('badLogin');
    const password = textOf(call.body['password']);
    checkPassword(password);
    account.password = hashPassword(password);
    account.devices = [call.device];
    return {};
  },

  recover(call) {
    const account = byName(call, textOf(call.body['name']));
    if (!account) throw new Refusal('badCode');
    const password = textOf(call.body['password']);
    checkPassword(password);
    useCode(account, textOf(call.body['code']));
    account.password = hashPassword(password);
    account.devices = [];
    return { left: account.codes.length };
  },

  newCodes(call) {
    const account = accountOf(call);
    if (!isPassword(textOf(call.body['password']), account.password)) throw new Refusal('badLogin');
    useCode(account, textOf(call.body['code']));
    return { codes: setCodes(account) };
  },

  signOut(call) {
    const account = accountOf(call);
    account.devices =
      call.body['everywhere'] === true ? [] : account.devices.filter((one) => one !== call.device);
    return {};
  },

  record(call) {
    const account = accountOf(call);
    const own = call.state.characters.filter(({ owner }) => owner === account.id);
    return {
      name: account.name,
      guest: account.guest,
      characters: own.length,
      minutesPlayed: own.reduce((sum, { minutesPlayed }) => sum + minutesPlayed, 0),
      codesLeft: account.codes.length,
      deeds: account.deeds,
      held: account.held,
    };
  },

  /** Puts an aura on or takes it off, and shows or hides a glyph. */
  wear(call) {
    const account = accountOf(call);
    const { aura, glyph, on } = call.body;
    if (aura !== undefined) {
      if (on === true && !account.held.auras.some((held) => held === aura)) throw new Refusal('noAura');
      account.aura = on === true ? textOf(aura) : null;
    }
    if (glyph !== undefined) {
      if (!account.held.glyphs.some((held) => held === glyph)) throw new Refusal('noGlyph');
      account.shown = account.shown.filter((shown) => shown !== glyph);
      if (on === true) account.shown.push(textOf(glyph));
    }
    // The secret that the device has stays; it alone knows it.
    return { shown: account.shown, aura: account.aura };
  },
};

const NOBODY = hashPassword(newSecret());
