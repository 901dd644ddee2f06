/**
 * The account service as the game asks it: requests by name, answered with what was asked for or with a code whose
 * text is `account.refusal.<code>`. Its address is a setting; without one there is no shared world, and nothing else
 * notices.
 */

import { Emitter } from '../core/emitter';
import { type AccountSession, readSession } from '../rules/online/account';
import { isObject, type Loose } from '../rules/online/read';
import { type PageStorage, pageStorage } from '../systems/pageStorage';
import { hasText, t } from '../text/textManager';

export const SESSION_KEY = 'corvel.account.session';
export const SERVICE_KEY = 'corvel.online.service';

/** Milliseconds that a request may take. */
const PATIENCE = 15_000;

export type Answer =
  | (Loose & { readonly ok: true })
  | { readonly ok: false; readonly code: string; readonly args: Readonly<Record<string, string | number>> };

export const refused = (code: string): Answer => ({ ok: false, code, args: {} });

/** The session that is kept in a storage, or null. */
export function readAccountSession(storage: PageStorage): AccountSession | null {
  try {
    return readSession(JSON.parse(storage.getItem(SESSION_KEY) ?? 'null'));
  } catch {
    return null;
  }
}

/** What the player reads of a refusal; a service newer than the game may have reasons that it cannot name. */
export function refusalText({ code, args }: Extract<Answer, { ok: false }>): string {
  const key = `account.refusal.${code}`;
  return hasText(key) ? t(key, args) : t('account.refusal.server');
}

/** An address that may be asked: encrypted, and of nothing but a place. */
export function serviceAddress(text: string): string | null {
  try {
    const { protocol, origin, username, search, hash } = new URL(text.trim());
    return protocol === 'https:' && !username && !search && !hash ? origin : null;
  } catch {
    return null;
  }
}

export class AccountService {
  /** Somebody has signed in or out. */
  readonly changed = new Emitter();

  constructor(
    private readonly storage: PageStorage = pageStorage,
    private readonly request: typeof fetch = (...args) => fetch(...args),
  ) {}

  get address(): string | null {
    return serviceAddress(this.storage.getItem(SERVICE_KEY) ?? '');
  }

  /** False for what is no address; an empty text takes the service away. */
  setAddress(text: string): boolean {
    const address = serviceAddress(text);
    if (address === null && text.trim() !== '') return false;
    if (address === this.address) return true;
    // Another service knows nothing of this account, and must not see its secret.
    this.storage.removeItem(SESSION_KEY);
    if (address === null) this.storage.removeItem(SERVICE_KEY);
    else this.storage.setItem(SERVICE_KEY, address);
    this.changed.emit();
    return true;
  }

  get session(): AccountSession | null {
    return readAccountSession(this.storage);
  }

  #keep(session: unknown): void {
    if (readSession(session)) this.storage.setItem(SESSION_KEY, JSON.stringify(session));
    else this.storage.removeItem(SESSION_KEY);
    this.changed.emit();
  }

  /** What the account wears now, after the service has agreed to a change. */
  dress({ shown, aura }: Loose): void {
    const { session } = this;
    if (session) this.#keep({ ...session, glyphs: shown, aura });
  }

  /** Forgets the account on this device alone. */
  forget(): void {
    this.#keep(null);
  }

  /**
   * Asks once, and once more when the line broke: every request has a number, by which the service knows one that it
   * has carried out already.
   */
  async ask(name: string, body: Loose = {}): Promise<Answer> {
    const { address } = this;
    if (address === null) return refused('offline');
    const text = JSON.stringify({ ...body, rid: crypto.randomUUID() });
    const answer = (await this.#post(address, name, text)) ?? (await this.#post(address, name, text));
    if (!answer) return refused('offline');
    if (answer.ok && 'session' in answer) this.#keep(answer['session']);
    if (!answer.ok && answer.code === 'auth') this.forget();
    return answer;
  }

  async #post(address: string, name: string, body: string): Promise<Answer | null> {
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
        signal: AbortSignal.timeout(PATIENCE),
      });
      return readAnswer(await response.json());
    } catch {
      return null;
    }
  }
}

function readAnswer(value: unknown): Answer {
  if (!isObject(value)) return refused('server');
  if (value['ok'] === true) return { ...value, ok: true };
  const given = isObject(value['args']) ? value['args'] : {};
  const args = Object.entries(given).filter(
    (entry): entry is [string, string | number] =>
      typeof entry[1] === 'string' || typeof entry[1] === 'number',
  );
  return { ok: false, code: String(value['code'] ?? 'server').slice(0, 40), args: Object.fromEntries(args) };
}

/** The page's one account. */
export const accountService = new AccountService();
