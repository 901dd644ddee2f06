/**
 * The service of the shared world: accounts over HTTPS and a relay over secure sockets, at one address.
 * Everything that must last is in the database, so any number of these processes may share it.
 */

import type { IncomingMessage, ServerResponse } from 'node:http';
import { createServer, type Server } from 'node:https';
import type { AddressInfo, Server as Listener, Socket } from 'node:net';
import { promisify } from 'node:util';
import { gzip } from 'node:zlib';
import { WebSocketServer } from 'ws';
import { parseRecord, recordOf, type UnknownRecord } from '../src/core/loose';
import { versionFault } from '../src/rules/online/frames';
import { isRequest, rowOf } from '../src/rules/online/requests';
import { noteOwned } from './accounts/goods';
import { notePacked, replyText } from './accounts/packing';
import { appoint } from './accounts/reports';
import { maxBodyBytes, RequestHandler } from './accounts/requestHandler';
import type { Documents, Reply } from './accounts/requests';
import { readSaveRequest } from './accounts/saveReader';
import { MAX_DEPTH } from './accounts/saveTasks';
import { digest } from './accounts/secrets';
import { connectTo, type Database, isInUse, openDatabase, subscribe } from './database/database';
import type { Keys } from './keys';
import { networkOf, ProxyListener } from './proxy';
import { MAX_FRAME_BYTES } from './relay/limits';
import { Relay } from './relay/relay';
import { Turns } from './turns';

export interface ServiceOptions {
  readonly database: string;
  readonly keys: Keys;
  readonly documents: Documents;
  readonly port?: number;
  /** Default: only this machine can connect. */
  readonly host?: string;
  /** Name and port at which players reach this process, if there are several. */
  readonly address?: string;
  /** A load balancer passes all connections on. Without it anybody could claim any address. */
  readonly behindProxy?: boolean;
  readonly build?: string;
  readonly mostInRoom?: number;
  readonly now?: () => number;
  /**
   * Usernames of moderators, who may mute others, and of developers, who may start events. Without a list
   * nothing changes.
   */
  readonly moderators?: readonly string[] | undefined;
  readonly developers?: readonly string[] | undefined;
}

const MAX_PLAYERS_PER_ROOM = 250;
/** Requests of one address that run at once. Further ones wait, so that one address cannot keep the database busy. */
const MAX_PARALLEL = 3;
/** Characters from which on a reply is compressed. */
const MIN_PACKED_LENGTH = 10_000;

/** Connections to the database that requests and the relay have. Requests must not delay those who play. */
const [REQUEST_CONNECTIONS, RELAY_CONNECTIONS] = [10, 5];

const pack = promisify(gzip) as (text: string, options: { level: number }) => Promise<Buffer>;
const turns = new Turns(MAX_PARALLEL);

export class Service {
  private constructor(
    readonly port: number,
    private readonly server: Server,
    private readonly listener: Listener,
    private readonly sockets: WebSocketServer,
    private readonly database: Database,
    private readonly relayDatabase: Database,
    private readonly requests: RequestHandler,
    private readonly relay: Relay,
  ) {}

  static async start(options: ServiceOptions): Promise<Service> {
    const { keys, documents, port = 0, host = '127.0.0.1', now = Date.now } = options;
    const database = await openDatabase(options.database, REQUEST_CONNECTIONS);
    try {
      if (options.moderators) await appoint(database, 'mod', options.moderators);
      if (options.developers) await appoint(database, 'dev', options.developers);
    } catch (error) {
      await database.end();
      throw error;
    }
    const answering = new RequestHandler(database, now);
    const server = createServer(keys, (request, response) => {
      answer(request, addressOf(request.socket), response, answering, documents).catch(() =>
        response.destroy(),
      );
    });
    const proxy = options.behindProxy ? new ProxyListener(server) : null;
    const listener = proxy?.listener ?? server;
    const addressOf = (socket: Socket) =>
      networkOf(proxy ? proxy.addressOf(socket) : (socket.remoteAddress ?? ''));
    // Longer than the usual pause between two requests, so that a client seldom needs a new TLS handshake.
    server.keepAliveTimeout = 65_000;
    await new Promise<void>((resolve, reject) => {
      listener.once('error', reject);
      listener.listen(port, host, resolve);
    });
    const at = (listener.address() as AddressInfo).port;
    const relayDatabase = connectTo(options.database, RELAY_CONNECTIONS);
    const relay = new Relay(relayDatabase, {
      url: `wss://${options.address ?? `127.0.0.1:${at}`}/relay`,
      now,
      mostInRoom: options.mostInRoom ?? MAX_PLAYERS_PER_ROOM,
      build: options.build ?? 'dev',
      leases: connectTo(options.database, 1),
    });
    await subscribe(relayDatabase, (message) => relay.receive(message));
    await relay.begin();
    const sockets = new WebSocketServer({ server, path: '/relay', maxPayload: MAX_FRAME_BYTES });
    sockets.on('connection', (socket, request) => relay.attach(socket, addressOf(request.socket)));
    return new Service(at, server, listener, sockets, database, relayDatabase, answering, relay);
  }

  /** Returns true if no other process uses the database. */
  async stop(): Promise<boolean> {
    await this.relay.end();
    this.requests.end();
    for (const socket of this.sockets.clients) socket.terminate();
    this.sockets.close();
    this.listener.close();
    this.server.close();
    this.server.closeAllConnections();
    const isLast = !(await isInUse(this.database));
    await Promise.all([this.database.end({ timeout: 5 }), this.relayDatabase.end({ timeout: 5 })]);
    return isLast;
  }
}

async function answer(
  request: IncomingMessage,
  address: string,
  response: ServerResponse,
  answering: RequestHandler,
  documents: Documents,
): Promise<void> {
  // The game's page has another origin. Accounts are opened by a header, not by a cookie, so any page may
  // ask.
  response.setHeader('Access-Control-Allow-Origin', '*');
  response.setHeader('Access-Control-Allow-Headers', 'Authorization, Content-Type');
  response.setHeader('Access-Control-Allow-Private-Network', 'true');
  response.setHeader('Access-Control-Max-Age', '600');
  if (request.method === 'OPTIONS') {
    response.writeHead(204).end();
    return;
  }
  const reply = await replyTo(request, address, answering, documents);
  // Readers of plain documents look at the status; answers to requests have their own `code`.
  const status = reply.ok || request.method !== 'GET' ? 200 : 404;
  const text = replyText(reply);
  const isPacked =
    text.length > MIN_PACKED_LENGTH && /\bgzip\b/.test(String(request.headers['accept-encoding']));
  response.writeHead(status, {
    'Content-Type': 'application/json',
    'Cache-Control': 'no-store',
    ...(isPacked ? { 'Content-Encoding': 'gzip' } : {}),
  });
  response.end(isPacked ? await pack(text, { level: 1 }) : text);
}

interface Address {
  readonly name: string;
  /** Values from the address. Such a request only reads, and has no body. */
  readonly told?: UnknownRecord;
}

function askedAt(url: string): Address {
  const town = /^\/yards\/(\d{1,10})$/.exec(url)?.[1];
  if (town !== undefined) return { name: 'yards', told: { town: Number(town) } };
  return { name: /^\/account\/(\w+)$/.exec(url)?.[1] ?? '' };
}

async function replyTo(
  request: IncomingMessage,
  address: string,
  answering: RequestHandler,
  documents: Documents,
): Promise<Reply> {
  const { name, told } = askedAt(request.url ?? '');
  if (!isRequest(name)) return { ok: false, code: 'notFound' };
  if (request.method !== (told ? 'GET' : 'POST')) return { ok: false, code: 'method' };
  const token = /^Bearer (\S+)$/.exec(request.headers.authorization ?? '')?.[1];
  const device = token === undefined ? '' : digest(token);
  if (!answering.countRequest(name, device, address)) return { ok: false, code: 'rate' };
  const length = told ? 0 : Number(request.headers['content-length'] ?? Number.POSITIVE_INFINITY);
  const isPacked = request.headers['content-type'] === 'application/gzip';
  const { holdsSave } = rowOf(name);
  const tooLong = name === 'backUp' ? 'tooLarge' : holdsSave ? 'saveTooLarge' : 'body';
  if (length > maxBodyBytes(name)) return { ok: false, code: tooLong };
  if (!(await answering.maySendBody(device, length, isPacked))) return { ok: false, code: 'auth' };
  const sent = told ? null : await readBody(request, length);
  if (!told && !sent) return { ok: false, code: tooLong };
  let body = told ?? null;
  if (sent && holdsSave) {
    const read = await readSaveRequest(sent, isPacked);
    if (typeof read === 'string') return { ok: false, code: read === 'tooLong' ? tooLong : read };
    answering.countSave(read.length, device, address);
    const summary = recordOf(read.body['save']);
    notePacked(summary, read.packed);
    noteOwned(summary, read.owned);
    body = read.body;
  } else if (sent && !isPacked) body = parseRecord(sent.toString('utf8'), MAX_DEPTH);
  if (!body) return { ok: false, code: 'body' };
  const fault = told ? null : versionFault(body['protocol']);
  if (fault) return { ok: false, code: fault };
  // The relay is at the same address as the service.
  const relay = `wss://${request.headers.host ?? ''}/relay`;
  const asked = body;
  return turns.run(address, () => answering.answer(name, asked, { device, address, relay, documents }));
}

async function readBody(request: IncomingMessage, longest: number): Promise<Buffer | null> {
  const parts: Buffer[] = [];
  let length = 0;
  for await (const part of request as AsyncIterable<Buffer>) {
    length += part.length;
    if (length > longest) return null;
    parts.push(part);
  }
  return Buffer.concat(parts);
}
