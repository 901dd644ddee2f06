/** What a username and a password are: the card checks it before anything is sent, and the service once more. */

import { intUpTo, isRecord, plainText, recordsOf, type UnknownRecord } from '../../core/loose';
import { type Honours, readHonours } from './honours';
import { type Deeds, NO_DEEDS } from './renown';

export const PASSWORD_LEAST = 8;
export const PASSWORD_MOST = 200;
export const HANDLE_MOST = 24;

/** One word of 3 to 24 characters that begins with a letter. An e-mail address passes: the service tells why it is none. */
export const isHandle = (text: string): boolean =>
  /^\p{L}\S{2,23}$/u.test(text) && (/^[\p{L}\p{N}_.-]+$/u.test(text) || isEmail(text));
export const isEmail = (text: string): boolean => /^[^\s@]+@[^\s@]+\.[^\s@]+$/.test(text);

/** The account that is signed in on this device. */
export interface AccountSession extends Honours {
  /** Opens the account: it goes to the service and the relay, and nowhere else. */
  readonly token: string;
  readonly name: string;
  readonly guest: boolean;
  /** Address of the relay that the service sends its players to. */
  readonly relay: string;
  readonly nameAsAt: number | null;
}

export function readSession(value: unknown): AccountSession | null {
  if (!isRecord(value)) return null;
  const { token, relay, nameAsAt } = value;
  if (typeof token !== 'string' || token === '' || typeof relay !== 'string') return null;
  return {
    token,
    relay,
    name: plainText(value['name'], 40),
    guest: value['guest'] === true,
    ...readHonours(value),
    nameAsAt: intUpTo(nameAsAt, Number.MAX_SAFE_INTEGER) || null,
  };
}

/** What the card shows of an account. */
export interface AccountRecord {
  readonly name: string;
  readonly guest: boolean;
  readonly characters: number;
  /** Milliseconds of the wall clock; null for a guest. */
  readonly registeredAt: number | null;
  readonly minutesPlayed: number;
  /** What its characters have earned by their crafts. */
  readonly silver: number;
  readonly codesLeft: number;
  readonly deeds: Deeds;
  /** How well known its characters are, the best first. */
  readonly renown: readonly { readonly name: string; readonly xp: number }[];
}

export function readAccountRecord(value: UnknownRecord): AccountRecord {
  const deeds = isRecord(value['deeds']) ? value['deeds'] : {};
  const count = (raw: unknown) => intUpTo(raw, Number.MAX_SAFE_INTEGER) ?? 0;
  return {
    name: plainText(value['name'], 40),
    guest: value['guest'] === true,
    characters: count(value['characters']),
    registeredAt: count(value['registeredAt']) || null,
    minutesPlayed: count(value['minutesPlayed']),
    silver: count(value['silver']),
    codesLeft: count(value['codesLeft']),
    deeds: Object.fromEntries(Object.keys(NO_DEEDS).map((deed) => [deed, count(deeds[deed])])) as Deeds,
    renown: recordsOf(value['renown']).map(({ name, xp }) => ({ name: plainText(name, 60), xp: count(xp) })),
  };
}

/** A character of the shared world, as the list shows it. */
export interface OnlineCharacter {
  readonly id: string;
  readonly name: string;
  readonly level: number;
  readonly place: string;
  /** Milliseconds of the wall clock; null for one whose first save never arrived. */
  readonly savedAt: number | null;
  /** Came in from an offline save, and not out of character creation. */
  readonly brought: boolean;
}

export function readOnlineCharacter(value: unknown): OnlineCharacter | null {
  if (!isRecord(value) || typeof value['id'] !== 'string') return null;
  return {
    id: value['id'],
    name: plainText(value['name'], 60),
    level: intUpTo(value['level'], 999) ?? 1,
    place: plainText(value['place'], 200),
    savedAt: intUpTo(value['savedAt'], Number.MAX_SAFE_INTEGER),
    brought: value['brought'] === true,
  };
}
