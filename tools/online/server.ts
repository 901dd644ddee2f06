/**
 * The service of the shared world for one machine: accounts over HTTPS and the relay over a secure socket, at one
 * address. For development and tests; it can be busy, silent and wrong about the time.
 */

import { execFileSync } from 'node:child_process';
import { createHash, X509Certificate } from 'node:crypto';
import { existsSync, mkdirSync, readFileSync, renameSync, writeFileSync } from 'node:fs';
import type { IncomingMessage, ServerResponse } from 'node:http';
import { createServer, type Server } from 'node:https';
import type { AddressInfo } from 'node:net';
import path from 'node:path';
import { WebSocketServer } from 'ws';
import { isObject } from '../../src/rules/online/read';
import { ACCOUNTS } from './accounts';
import { CHARACTERS } from './characters';
import { MARKET } from './market';
import { Relay } from './relay';
import { type Handlers, Refusal, type Reply } from './requests';
import { digest, emptyState, type State } from './state';
import { TRADES } from './trades';

const HANDLERS: Handlers = { ...ACCOUNTS, ...CHARACTERS, ...TRADES, ...MARKET };
/** A save with everything in it has a few megabytes. */
const LONGEST_BODY = 32 * 1024 * 1024;
const LONGEST_FRAME = 1024 * 1024;
const KNOWN_REQUESTS = 2000;
/** Tries of a device or an address at passwords and codes, within so many milliseconds. */
const [TRIES, TRIES_WITHIN] = [10, 60_000];
const GUARDED = ['signIn', 'recover', 'newCodes', 'changePassword'];

export interface OnlineServerOptions {
  /** Where certificate and key lie; they are made when there are none. */
  readonly keys: string;
  /** Where the state is kept; nowhere by default. */
  readonly file?: string;
  readonly now?: () => number;
}

interface Keys {
  readonly key: Buffer;
  readonly cert: Buffer;
  /** What a browser is told to trust: this key alone. */
  readonly fingerprint: string;
}

/** A certificate of this machine's own for its loopback address. */
export function ownKeys(folder: string): Keys {
  const [key, cert] = [path.join(folder, 'key.pem'), path.join(folder, 'cert.pem')];
  if (!existsSync(key) || !existsSync(cert)) {
    mkdirSync(folder, { recursive: true, mode: 0o700 });
    execFileSync(
      'openssl',
      [
        ...['req', '-x509', '-newkey', 'ec', '-pkeyopt', 'ec_paramgen_curve:prime256v1', '-nodes'],
        ...['-days', '3650', '-subj', '/CN=localhost', '-keyout', key, '-out', cert],
        ...['-addext', 'subjectAltName=DNS:localhost,IP:127.0.0.1'],
      ],
      { stdio: 'ignore' },
    );
  }
  const pem = readFileSync(cert);
  const { publicKey } = new X509Certificate(pem);
  const spki = publicKey.export({ type: 'spki', format: 'der' });
  return {
    key: readFileSync(key),
    cert: pem,
    fingerprint: createHash('sha256').update(spki).digest('base64'),
  };
}

export class OnlineServer {
  readonly relay: Relay;
  readonly fingerprint: string;
  readonly cert: Buffer;
  state: State;
  /** Refuses every request with this code, for tests. */
  refuses: string | null = null;
  /** Carries requests out and loses the answers: so many. */
  losesAnswers = 0;
  readonly #server: Server;
  readonly #sockets: WebSocketServer;
  readonly #answered = new Map<string, Reply>();
  readonly #tries = new Map<string, number[]>();
  readonly #now: () => number;

  constructor(private readonly options: OnlineServerOptions) {
    const { key, cert, fingerprint } = ownKeys(options.keys);
    this.fingerprint = fingerprint;
    this.cert = cert;
    this.#now = options.now ?? Date.now;
    this.state = this.#load();
    this.relay = new Relay(() => this.state, this.#now);
    this.#server = createServer({ key, cert }, (request, response) => {
      this.#answer(request, response).catch(() => response.destroy());
    });
    this.#sockets = new WebSocketServer({ server: this.#server, path: '/relay', maxPayload: LONGEST_FRAME });
    this.#sockets.on('connection', (socket) => this.relay.attach(socket));
  }

  async listen(port = 0): Promise<string> {
    await new Promise<void>((resolve, reject) => {
      this.#server.once('error', reject);
      this.#server.listen(port, '127.0.0.1', resolve);
    });
    return this.origin;
  }

  get origin(): string {
    return `https://127.0.0.1:${(this.#server.address() as AddressInfo).port}`;
  }

  close(): void {
    for (const socket of this.#sockets.clients) socket.terminate();
    this.#sockets.close();
    this.#server.close();
    this.#server.closeAllConnections();
  }

  #load(): State {
    const { file } = this.options;
    if (file === undefined || !existsSync(file)) return emptyState();
    return { ...emptyState(), ...(JSON.parse(readFileSync(file, 'utf8')) as State) };
  }

  /** Before the answer goes out: what was promised is on the disk. */
  #keep(): void {
    const { file } = this.options;
    if (file === undefined) return;
    writeFileSync(`${file}.new`, JSON.stringify(this.state), { mode: 0o600 });
    renameSync(`${file}.new`, file);
  }

  async #answer(request: IncomingMessage, response: ServerResponse): Promise<void> {
    // The game's page has an origin of its own; what opens an account is no cookie, so any page may ask.
    response.setHeader('Access-Control-Allow-Origin', '*');
    response.setHeader('Access-Control-Allow-Headers', 'Authorization, Content-Type');
    response.setHeader('Access-Control-Allow-Private-Network', 'true');
    response.setHeader('Access-Control-Max-Age', '600');
    if (request.method === 'OPTIONS') {
      response.writeHead(204).end();
      return;
    }
    const reply = await this.#reply(request);
    if (this.losesAnswers > 0) {
      this.losesAnswers--;
      response.destroy();
      return;
    }
    response.writeHead(200, { 'Content-Type': 'application/json', 'Cache-Control': 'no-store' });
    response.end(JSON.stringify(reply));
  }

  async #reply(request: IncomingMessage): Promise<Reply> {
    const name = /^\/account\/(\w+)$/.exec(request.url ?? '')?.[1] ?? '';
    const handler = Object.hasOwn(HANDLERS, name) ? HANDLERS[name] : undefined;
    if (!handler) return { ok: false, code: 'notFound' };
    if (request.method !== 'POST') return { ok: false, code: 'method' };
    const body = await readBody(request);
    if (!body) return { ok: false, code: 'body' };
    if (this.refuses !== null) return { ok: false, code: this.refuses };
    const token = /^Bearer (\S+)$/.exec(request.headers.authorization ?? '')?.[1];
    const device = token === undefined ? '' : digest(token);
    if (GUARDED.includes(name) && !this.#mayTry(request.socket.remoteAddress ?? ''))
      return { ok: false, code: 'rate' };
    const known = typeof body['rid'] === 'string' ? `${device} ${name} ${body['rid']}` : null;
    const before = known === null ? undefined : this.#answered.get(known);
    if (before) return before;
    const reply = this.#carryOut(() =>
      handler({ state: this.state, body, device, now: this.#now(), relay: this.#relayUrl }),
    );
    if (known !== null) {
      this.#answered.set(known, reply);
      const [oldest] = this.#answered.keys();
      if (this.#answered.size > KNOWN_REQUESTS && oldest !== undefined) this.#answered.delete(oldest);
    }
    return reply;
  }

  #carryOut(work: () => object): Reply {
    try {
      const reply = { ...work(), ok: true as const };
      this.#keep();
      return reply;
    } catch (error) {
      if (error instanceof Refusal) return { ok: false, code: error.code, args: error.args };
      console.error('[service] a request failed:', error);
      return { ok: false, code: 'server' };
    }
  }

  get #relayUrl(): string {
    return `${this.origin.replace('https:', 'wss:')}/relay`;
  }

  #mayTry(who: string): boolean {
    const now = this.#now();
    const tries = (this.#tries.get(who) ?? []).filter((at) => now - at < TRIES_WITHIN);
    tries.push(now);
    this.#tries.set(who, tries);
    return tries.length <= TRIES;
  }
}

async function readBody(request: IncomingMessage): Promise<Readonly<Record<string, unknown>> | null> {
  const parts: Buffer[] = [];
  let length = 0;
  for await (const part of request as AsyncIterable<Buffer>) {
    length += part.length;
    if (length > LONGEST_BODY) return null;
    parts.push(part);
  }
  try {
    const value: unknown = JSON.parse(Buffer.concat(parts).toString('utf8'));
    return isObject(value) ? value : null;
  } catch {
    return null;
  }
}
