/**
 * The page's client of the account service. Stores the signed-in session and the service's address. Without an
 * address there is no shared world, and the rest of the game works as usual.
 */

import { Emitter } from '../../core/emitter';
import { isRecord, type UnknownRecord } from '../../core/loose';
import { ONLINE_KEY } from '../../core/shell';
import { type AccountSession, readSession } from '../../rules/online/account';
import { PROTOCOL } from '../../rules/online/frames';
import { type RequestName, rowOf } from '../../rules/online/requests';
import { fetchTextWithTimeout } from '../../systems/data/fetchText';
import { type PageStorage, pageStorage } from '../../systems/pageStorage';
import { type AccountService, type Answer, type Asked, type Refused, refused } from './accountService';
import { StoredSessions } from './storedSessions';

export const SESSION_KEY = 'corvel.account.session';
export const SERVICE_KEY = 'corvel.online.service';

/** A random number for this machine. It shows the service that an account was signed in here before. */
const MACHINE_KEY = 'corvel.account.machine';

/** The party to join as soon as the player enters the world. */
export const PARTY_KEY = 'corvel.online.party';
const PARTY_PATH = /^\/party\/([\w-]{1,40})$/;

/** Milliseconds after which a request without progress is ended. */
const REQUEST_TIMEOUT_MS = 15_000;
/** Bytes in a millisecond on a slow connection. A page cannot see how much of a request has been sent. */
const SLOW_UPLOAD = 16;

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
    // Chromium takes names with blanks for addresses.
    return isPlace && wanted !== '' && !wanted.includes(' ') ? { address: origin, key, party } : null;
  } catch {
    return null;
  }
}

export class AccountClient implements AccountService {
  /** The player has signed in or out, or the session has changed. */
  readonly changed = new Emitter();
  /** Set while the page closes: requests must leave at once, without being compressed. */
  isClosing = false;
  readonly #sessions: StoredSessions;

  constructor(
    private readonly storage: PageStorage = pageStorage,
    private readonly request: typeof fetch = (...args) => fetch(...args),
  ) {
    this.#sessions = new StoredSessions(storage);
  }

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
    const { address: before, session } = this;
    const isOther = address !== before;
    if (isOther && before !== null && session)
      this.#sessions.store({ address: before, key: this.key }, session);
    if (invitation?.party) this.storage.setItem(PARTY_KEY, invitation.party);
    if (invitation?.key) this.storage.setItem(ONLINE_KEY, invitation.key);
    else this.storage.removeItem(ONLINE_KEY);
    if (!isOther) return true;
    if (address === null) this.storage.removeItem(SERVICE_KEY);
    else this.storage.setItem(SERVICE_KEY, address);
    // Another service does not know this account, and must not get its secret.
    this.#storeSession(address === null ? null : this.#sessions.find({ address, key: this.key }));
    return true;
  }

  get session(): AccountSession | null {
    return readAccountSession(this.storage);
  }

  #storeSession(given: unknown): void {
    const { address, key } = this;
    const session = readSession(given);
    if (session) {
      this.storage.setItem(SESSION_KEY, JSON.stringify(given));
      if (address !== null) this.#sessions.store({ address, key }, session);
    } else this.storage.removeItem(SESSION_KEY);
    this.changed.emit();
  }

  /** Updates what the account wears, after the service has accepted a change. */
  updateHonours({ shown, aura, title }: UnknownRecord): void {
    const { session } = this;
    if (session) this.#storeSession({ ...session, glyphs: shown, aura, title });
  }

  /** Deletes the account's secret on this device. */
  forget(): void {
    if (this.address !== null) this.#sessions.remove(this.address);
    this.#storeSession(null);
  }

  #machine(): string {
    const known = this.storage.getItem(MACHINE_KEY);
    if (known !== null) return known;
    const machine = crypto.randomUUID();
    try {
      this.storage.setItem(MACHINE_KEY, machine);
    } catch (error) {
      console.warn('[account] not stored on this device:', error);
    }
    return machine;
  }

  /** Opens the guest's account that this device has already. Returns null if the service does not know it. */
  async #resumeGuest(address: string): Promise<Answer<'guest'> | null> {
    const session = this.#sessions.find({ address, key: this.key });
    if (!session?.guest) return null;
    this.#storeSession(session);
    const answer = await this.ask('record');
    if (answer.ok) return { ok: true, session };
    if (answer.code !== 'auth') return answer;
    this.#sessions.remove(address);
    return null;
  }

  /**
   * Sends a request, and once more if there was no answer. Its id lets the service recognise a repeated request, so
   * that it counts once.
   */
  async ask<N extends RequestName>(name: N, ...[body]: Asked<N>): Promise<Answer<N>> {
    const { address } = this;
    if (address === null) return refused('offline');
    if (name === 'guest') {
      const resumed = await this.#resumeGuest(address);
      if (resumed) return resumed as Answer<N>;
    }
    const machine = rowOf(name).limit ? { machine: this.#machine() } : {};
    const text = JSON.stringify({ ...body, ...machine, rid: crypto.randomUUID(), protocol: PROTOCOL });
    const sent = rowOf(name).holdsSave && !this.isClosing ? await gzip(text) : text;
    const token = this.session?.token;
    // On a first visit the player may have left out the key at the end of the address. Browsers do not say why it failed.
    const unreachable = this.key === '' && !this.session ? 'unreached' : 'offline';
    const post = async () =>
      (await this.#post(address, name, sent)) ??
      (await this.#post(address, name, sent)) ??
      refused(unreachable);
    let answer = await post();
    // A guest has registered meanwhile, so the device has a new secret.
    if (!answer.ok && answer.code === 'auth' && this.session && this.session.token !== token)
      answer = await post();
    if (answer.ok && 'session' in answer) this.#storeSession(answer['session']);
    if (!answer.ok && answer.code === 'auth') {
      // A guest's secret stays among the stored ones, because there is no other way into the account.
      if (this.session?.guest) this.#storeSession(null);
      else this.forget();
    }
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

  async #post(
    address: string,
    name: string,
    body: string | Uint8Array<ArrayBuffer>,
  ): Promise<Received | null> {
    const token = this.session?.token;
    const deadline = new Deadline();
    deadline.extend(REQUEST_TIMEOUT_MS + body.length / SLOW_UPLOAD);
    try {
      const response = await this.request(`${address}/account/${name}`, {
        method: 'POST',
        headers: {
          'Content-Type': typeof body === 'string' ? 'application/json' : 'application/gzip',
          ...(token === undefined ? {} : { Authorization: `Bearer ${token}` }),
        },
        body,
        cache: 'no-store',
        credentials: 'omit',
        signal: deadline.signal,
      });
      return readAnswer(JSON.parse(await readText(response, deadline)));
    } catch {
      return null;
    } finally {
      deadline.end();
    }
  }
}

class Deadline {
  readonly #controller = new AbortController();
  #timer: ReturnType<typeof setTimeout> | undefined;

  get signal(): AbortSignal {
    return this.#controller.signal;
  }

  extend(ms: number): void {
    clearTimeout(this.#timer);
    this.#timer = setTimeout(() => this.#controller.abort(), ms);
  }

  end(): void {
    clearTimeout(this.#timer);
  }
}

/** Each part that arrives extends the deadline: a character's save may have megabytes. */
async function readText({ body }: Response, deadline: Deadline): Promise<string> {
  const reader = body?.getReader();
  const decoder = new TextDecoder();
  let text = '';
  for (;;) {
    const part = await reader?.read();
    if (!part || part.done) return text + decoder.decode();
    deadline.extend(REQUEST_TIMEOUT_MS);
    text += decoder.decode(part.value, { stream: true });
  }
}

async function gzip(text: string): Promise<Uint8Array<ArrayBuffer>> {
  const packed = new Blob([text]).stream().pipeThrough(new CompressionStream('gzip'));
  return new Uint8Array(await new Response(packed).arrayBuffer());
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
