/** Rules for usernames and passwords, checked by the game and again by the service, and readers for account data. */

import { intUpTo, isRecord, plainText, recordsOf, type UnknownRecord } from '../../core/loose';
import { type Honours, readHonours } from './honours';
import { type Deeds, NO_DEEDS } from './renown';

export const MIN_PASSWORD_LENGTH = 8;
export const MAX_PASSWORD_LENGTH = 200;
export const MAX_USERNAME_LENGTH = 24;

/** One word of 3 to 24 characters that begins with a letter. */
export const isUsername = (text: string): boolean => /^\p{L}\S{2,23}$/u.test(text);
/** The service refuses other signs, and e-mail addresses, each with a text of its own. */
export const hasUsernameSigns = (text: string): boolean => /^[\p{L}\p{N}_.-]+$/u.test(text);
export const isEmail = (text: string): boolean => /^[^\s@]+@[^\s@]+\.[^\s@]+$/.test(text);

/** Words that may be nowhere in a username, not at its beginning or end, and not alone. */
const STAFF_WORDS = ['moderator', 'developer', 'administrator', 'gamemaster', 'dungeonmaster'];
const STAFF_AFFIXES = ['admin', 'official', 'support'];
const STAFF_NAMES = ['mod', 'dev', 'gm', 'dm', 'staff', 'system', 'server', 'service', 'host', 'operator'];
const LOOKALIKES: Readonly<Record<string, string>> = {
  '0': 'o',
  '1': 'i',
  '3': 'e',
  '4': 'a',
  '5': 's',
  '7': 't',
};

/** Whether other players could take the name for the staff's. */
export function isStaffName(name: string): boolean {
  const plain = name.normalize('NFKD').toLowerCase();
  // Once with digits as letters, and once without digits at the end.
  return [plain.replace(/\d/g, (digit) => LOOKALIKES[digit] ?? ''), plain.replace(/[\d_.-]+$/, '')].some(
    (way) => {
      const letters = way.replace(/[^\p{L}]/gu, '');
      return (
        STAFF_WORDS.some((word) => letters.includes(word)) ||
        STAFF_AFFIXES.some((word) => letters.startsWith(word) || letters.endsWith(word)) ||
        STAFF_NAMES.includes(letters)
      );
    },
  );
}

/** The account that is signed in on this device. */
export interface AccountSession extends Honours {
  /** Secret that opens the account. Sent to the service and the relay only. */
  readonly token: string;
  readonly name: string;
  readonly guest: boolean;
  /** Address of the relay for new connections. */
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

/** The account's record, as its window shows it. */
export interface AccountRecord {
  readonly name: string;
  readonly guest: boolean;
  readonly characters: number;
  /** Unix time in milliseconds; null for a guest. */
  readonly registeredAt: number | null;
  readonly minutesPlayed: number;
  /** Earned by the crafts of its characters. */
  readonly silver: number;
  readonly codesLeft: number;
  readonly deeds: Deeds;
  /** Renown of its characters, the highest first. */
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

/** A character in the list of the shared world. */
export interface OnlineCharacter {
  readonly id: string;
  readonly name: string;
  readonly level: number;
  readonly place: string;
  /** Unix time in milliseconds; null if no save has arrived yet. */
  readonly savedAt: number | null;
  /** Made from an offline save, not by character creation. */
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
