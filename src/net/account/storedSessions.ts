/**
 * Sessions of all services that the player has been to. A guest's account has no password: its secret here is the only
 * way in, so visiting another world must not delete it.
 */

import { isRecord, recordOf } from '../../core/loose';
import { type AccountSession, readSession } from '../../rules/online/account';
import type { PageStorage } from '../../systems/pageStorage';

const SESSIONS_KEY = 'corvel.account.sessions';

export interface ServiceAddress {
  readonly address: string;
  /** Digest of the service's key; empty if its certificate is from an authority. */
  readonly key: string;
}

/**
 * Whether the address is in the player's own network. No authority issues certificates for these, so any machine
 * that answers there must have the service's own key.
 */
export function isInOwnNetwork(address: string): boolean {
  const { hostname } = new URL(address);
  return (
    /^(localhost|.+\.local|127\..+|10\..+|192\.168\..+|169\.254\..+|172\.(1[6-9]|2\d|3[01])\..+)$/.test(
      hostname,
    ) || /^\[(::1|f[cd]|fe80)/.test(hostname)
  );
}

export class StoredSessions {
  constructor(private readonly storage: PageStorage) {}

  #read(): Record<string, unknown> {
    try {
      return { ...recordOf(JSON.parse(this.storage.getItem(SESSIONS_KEY) ?? '{}')) };
    } catch {
      return {};
    }
  }

  #write(sessions: Readonly<Record<string, unknown>>): void {
    this.storage.setItem(SESSIONS_KEY, JSON.stringify(sessions));
  }

  store({ address, key }: ServiceAddress, session: AccountSession): void {
    this.#write({ ...this.#read(), [address]: { ...session, key } });
  }

  remove(address: string): void {
    const { [address]: _gone, ...others } = this.#read();
    this.#write(others);
  }

  /**
   * The session with a service. One that has got another address is known by its key, but only in the player's own
   * network: elsewhere a stranger could name the same key and get the secret.
   */
  find({ address, key }: ServiceAddress): AccountSession | null {
    const sessions = this.#read();
    const own = readSession(sessions[address]);
    if (own || key === '' || !isInOwnNetwork(address)) return own;
    const moved = Object.values(sessions).findLast((session) => isRecord(session) && session['key'] === key);
    const session = readSession(moved);
    return session && { ...session, relay: `wss://${new URL(address).host}/relay` };
  }
}
