/**
 * The page's client of the account service. Stores the signed-in session and the service's address. Without an
 * address there is no shared world, and the rest of the game works as usual.
 */

import { Emitter } from '../../core/emitter';
import { isRecord, type UnknownRecord } from '../../core/loose';
import { ONLINE_KEY } from '../../core/shell';
import { type AccountSession, readSession } from '../../rules/online/account';
import { PROTOCOL } from '../../rules/online/frames';
import type { RequestName } from '../../rules/online/requests';
import { fetchTextWithTimeout } from '../../systems/data/fetchText';
import { type PageStorage, pageStorage } from '../../systems/pageStorage';
import { type AccountService, type Answer, type Asked, type Refused, refused } from './accountService';

export const SESSION_KEY = 'corvel.account.session';
export const SERVICE_KEY = 'corvel.online.service';

/** The party to join as soon as the player enters the world. */
export const PARTY_KEY = 'corvel.online.party';
const PARTY_PATH = /^\/party\/([\w-]{1,40})$/;

/** Milliseconds that a request may take. */
const REQUEST_TIMEOUT_MS = 15_000;

/** The stored session, or null. */
export function readAccountSession(storage: PageStorage): AccountSession | null {
  try {
    return readSession(JSON.parse(storage.getItem(SESSION_KEY) ?? 'null'));
  } catch {
    return null;
  }
}

export interface Invitation {
  readonly address: string;
  /** Digest of the service's key. Empty if its certificate is from an authority. */
  readonly key: string;
  /** Code of the party that the player is invited to; empty without one. */
  readonly party: string;
}

/**
 * Reads the address that a friend has sent. It is always encrypted; `#` is followed by the key to trust, and a path
 * may name a party. Returns null for anything else.
 */
export function readInvitation(text: string): Invitation | null {
  const wanted = text.trim();
  try {
    const { protocol, origin, username, pathname, search, hash } = new URL(
      /^[a-z]+:\/\//i.test(wanted) ? wanted : `https://${wanted}`,
    );
    const key = hash.slice(1);
    const isPlace = protocol === 'https:' && !username && !search && /^([\w-]{43})?$/.test(key);
    const party = PARTY_PATH.exec(pathname)?.[1] ?? '';
    return isPlace && wanted !== '' ? { address: origin, key, party } : null;
  } catch {
    return null;
  }
}

export class AccountClient implements AccountService {
  /** The player has signed in or out, or the session has changed. */
  readonly changed = new Emitter();

  constructor(
    private readonly storage: PageStorage = pageStorage,
    private readonly request: typeof fetch = (...args) => fetch(...args),
  ) {}

  get address(): string | null {
    return readInvitation(this.storage.getItem(SERVICE_KEY) ?? '')?.address ?? null;
  }

  /** The address with its key, as a friend must enter it. */
  get invitation(): string {
    const { address, key } = this;
    return address === null || key === '' ? (address ?? '') : `${address}/#${key}`;
  }

  /** The same, with an invitation to a party. */
  invitationTo(party: string): string {
    const { address, key } = this;
    return `${address ?? ''}/party/${party}${key === '' ? '' : `#${key}`}`;
  }

  /** The party of a friend's invitation. It is returned only once. */
  takeParty(): string {
    const party = this.storage.getItem(PARTY_KEY) ?? '';
    if (party !== '') this.storage.removeItem(PARTY_KEY);
    return party;
  }

  get key(): string {
    return this.storage.getItem(ONLINE_KEY) ?? '';
  }

  /** Sets the service. An empty text removes it. Returns false if the text is not an address. */
  setAddress(text: string): boolean {
    const invitation = readInvitation(text);
    if (invitation === null && text.trim() !== '') return false;
    const address = invitation?.address ?? null;
    const isOther = address !== this.address;
    if (invitation?.party) this.storage.setItem(PARTY_KEY, invitation.party);
    if (invitation?.key) this.storage.setItem(ONLINE_KEY, invitation.key);
    else this.storage.removeItem(ONLINE_KEY);
    if (!isOther) return true;
    // Another service does not know this account, and must not get its secret.
    this.storage.removeItem(SESSION_KEY);
    if (address === null) this.storage.removeItem(SERVICE_KEY);
    else this.storage.setItem(SERVICE_KEY, address);
    this.changed.emit();
    return true;
  }

  get session(): AccountSession | null {
    return readAccountSession(this.storage);
  }

  #storeSession(session: unknown): void {
    if (readSession(session)) this.storage.setItem(SESSION_KEY, JSON.stringify(session));
    else this.storage.removeItem(SESSION_KEY);
    this.changed.emit();
  }

  /** Updates what the account wears, after the service has accepted a change. */
  updateHonours({ shown, aura, title }: UnknownRecord): void {
    const { session } = this;
    if (session) this.#storeSession({ ...session, glyphs: shown, aura, title });
  }

  /** Signs out on this device only. */
  forget(): void {
    this.#storeSession(null);
  }

  /**
   * Sends a request, and once more if there was no answer. Its id lets the service recognise a repeated request, so
   * that it counts once.
   */
  async ask<N extends RequestName>(name: N, ...[body]: Asked<N>): Promise<Answer<N>> {
    const { address } = this;
    if (address === null) return refused('offline');
    const text = JSON.stringify({ ...body, rid: crypto.randomUUID(), protocol: PROTOCOL });
    const answer = (await this.#post(address, name, text)) ?? (await this.#post(address, name, text));
    if (!answer) return refused('offline');
    if (answer.ok && 'session' in answer) this.#storeSession(answer['session']);
    if (!answer.ok && answer.code === 'auth') this.forget();
    return answer as Answer<N>;
  }

  /** Reads a document that the service has for all signed-in players. Returns null if it fails or takes too long. */
  read(path: string): Promise<unknown> {
    const { address, session } = this;
    if (address === null || !session) return Promise.resolve(null);
    const headers = { Authorization: `Bearer ${session.token}` };
    return fetchTextWithTimeout(`${address}/${path}`, (at, wishes) =>
      this.request(at, { ...wishes, headers, credentials: 'omit' }),
    );
  }

  async #post(address: string, name: string, body: string): Promise<Received | null> {
    const token = this.session?.token;
    try {
      const response = await this.request(`${address}/account/${name}`, {
        method: 'POST',
        headers: {
          'Content-Type': 'application/json',
          ...(token === undefined ? {} : { Authorization: `Bearer ${token}` }),
        },
        body,
        cache: 'no-store',
        credentials: 'omit',
        signal: AbortSignal.timeout(REQUEST_TIMEOUT_MS),
      });
      return readAnswer(await response.json());
    } catch {
      return null;
    }
  }
}

type Received = (UnknownRecord & { readonly ok: true }) | Refused;

function readAnswer(value: unknown): Received {
  if (!isRecord(value)) return refused('server');
  if (value['ok'] === true) return { ...value, ok: true };
  const given = isRecord(value['args']) ? value['args'] : {};
  const args = Object.entries(given).filter(
    (entry): entry is [string, string | number] =>
      typeof entry[1] === 'string' || typeof entry[1] === 'number',
  );
  return { ok: false, code: String(value['code'] ?? 'server').slice(0, 40), args: Object.fromEntries(args) };
}

/** The client of this page. */
export const accountClient = new AccountClient();
