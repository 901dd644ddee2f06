/**
 * The loopback server for the windows. It serves the data folder and the saves, so it answers only the
 * shell's own windows. Each window has its own secret, set as a cookie over the debugging pipe. Other
 * programs and web pages that find the port are refused.
 */

import { randomBytes, timingSafeEqual } from 'node:crypto';
import { open } from 'node:fs/promises';
import {
  createServer,
  request as httpRequest,
  type IncomingMessage,
  type Server,
  type ServerResponse,
} from 'node:http';
import type { AddressInfo, Socket } from 'node:net';
import { connect } from 'node:net';
import type { Duplex } from 'node:stream';
import { pipeline } from 'node:stream/promises';
import type { SchemeAnswer, SchemeHandler, WindowKind } from '../runtime';

export const SECRET_COOKIE = 'corvel-start';

/** Larger files are streamed; smaller ones are faster to read at once. */
const WHOLE_FILE_BYTES = 1 << 20;
const STREAM_STEP_BYTES = 1 << 19;

/** An empty page for dialogs of the shell. */
export const BLANK_PAGE = '/.shell/blank';
const BLANK =
  '<!doctype html><html lang="en"><title>CVO Zuvuvu</title><body bgcolor="#0a0c11"></body></html>';

export type AskHandler = (question: string, key: string, value: string) => string | null;

interface Client {
  readonly secret: Buffer;
  readonly host: string;
  readonly ask: AskHandler | undefined;
}

/** The host name for a window's pages. It has no port, so that the page's databases are found again. */
export function hostOf(kind: WindowKind): string {
  return `${kind}.localhost`;
}

export class LoopbackServer {
  private readonly handler: SchemeHandler;
  private readonly server: Server;
  private readonly clients = new Set<Client>();

  constructor(handler: SchemeHandler) {
    this.handler = handler;
    this.server = createServer((request, response) => {
      // Data files must not be interpreted as anything else.
      response.setHeader('x-content-type-options', 'nosniff');
      this.answer(request, response).catch((error: NodeJS.ErrnoException) => {
        // The page has closed, or cancelled the request.
        if (error.code === 'ERR_STREAM_PREMATURE_CLOSE') return;
        // Usually a file that was deleted before it was read.
        console.warn(`[shell] ${request.url} could not be served: ${error.message}`);
        response.destroy();
      });
    });
    this.server.on('upgrade', (request: IncomingMessage, socket: Duplex, head: Buffer) => {
      void this.forwardSocket(request, socket, head);
    });
  }

  listen(): Promise<number> {
    return new Promise((resolve, reject) => {
      this.server.once('error', reject);
      this.server.listen(0, '127.0.0.1', () => resolve((this.server.address() as AddressInfo).port));
    });
  }

  close(): void {
    this.server.close();
    this.server.closeAllConnections();
  }

  /** Registers a window. Returns its secret, and a function that removes it. */
  admit(kind: WindowKind, ask: AskHandler | undefined): { secret: string; leave(): void } {
    const secret = randomBytes(32).toString('base64url');
    const guest: Client = { secret: Buffer.from(secret), host: hostOf(kind), ask };
    this.clients.add(guest);
    return { secret, leave: () => this.clients.delete(guest) };
  }

  private clientOf(request: IncomingMessage): Client | undefined {
    const cookies = (request.headers.cookie ?? '').split('; ');
    const given = cookies.find((cookie) => cookie.startsWith(`${SECRET_COOKIE}=`));
    const secret = Buffer.from(given?.slice(SECRET_COOKIE.length + 1) ?? '');
    return [...this.clients].find(
      (guest) =>
        guest.host === request.headers.host &&
        guest.secret.length === secret.length &&
        timingSafeEqual(guest.secret, secret),
    );
  }

  private async answer(request: IncomingMessage, response: ServerResponse): Promise<void> {
    const guest = this.clientOf(request);
    if (!guest) return refuse(response, 403, 'forbidden');
    const path = request.url ?? '/';
    if (path === BLANK_PAGE && request.method === 'GET') {
      response.writeHead(200, { 'content-type': 'text/html' }).end(BLANK);
      return;
    }
    if (path.startsWith('/.shell/')) return answerQuestion(guest, path, request, response);
    if (request.method !== 'GET' && request.method !== 'HEAD') return refuse(response, 405, 'not allowed');
    const answer = await this.handler(schemeAddress(guest, path));
    await send(answer, request, response);
  }

  private async forwardSocket(request: IncomingMessage, socket: Duplex, head: Buffer): Promise<void> {
    const guest = this.clientOf(request);
    const answer = guest && (await this.handler(schemeAddress(guest, request.url ?? '/')));
    if (!answer || !('forward' in answer)) {
      socket.destroy();
      return;
    }
    const target = new URL(answer.forward);
    const other: Socket = connect(Number(target.port || 80), target.hostname, () => {
      const headers = { ...request.headers, host: target.host, origin: target.origin };
      const lines = Object.entries(headers).map(([name, value]) => `${name}: ${value}`);
      other.write(`GET ${target.pathname}${target.search} HTTP/1.1\r\n${lines.join('\r\n')}\r\n\r\n`);
      other.write(head);
      other.pipe(socket).pipe(other);
    });
    other.on('error', () => socket.destroy());
    socket.on('error', () => other.destroy());
  }
}

/** The address in the shell's scheme. The path is unchanged. */
function schemeAddress(guest: Client, path: string): string {
  return `corvel://${guest.host.slice(0, -'.localhost'.length)}${path}`;
}

function refuse(response: ServerResponse, status: number, text: string): void {
  response.writeHead(status, { 'content-type': 'text/plain' }).end(text);
}

/**
 * Answers a question of the page's bridge. The origin is checked, so that only the page's own scripts can
 * ask.
 */
async function answerQuestion(
  guest: Client,
  path: string,
  request: IncomingMessage,
  response: ServerResponse,
): Promise<void> {
  const own = request.method === 'POST' && request.headers.origin === `http://${guest.host}`;
  if (!own || !guest.ask) return refuse(response, 403, 'forbidden');
  const address = new URL(path, `http://${guest.host}`);
  const chunks: Buffer[] = [];
  for await (const chunk of request) chunks.push(chunk as Buffer);
  try {
    const value = Buffer.concat(chunks).toString('utf8');
    const answer = guest.ask(
      address.pathname.slice('/.shell/'.length),
      address.searchParams.get('key') ?? '',
      value,
    );
    if (answer === null) response.writeHead(204).end();
    else
      response
        .writeHead(200, { 'content-type': 'text/plain; charset=utf-8', 'cache-control': 'no-store' })
        .end(answer);
  } catch (error) {
    refuse(response, 500, error instanceof Error ? error.message : String(error));
  }
}

async function send(answer: SchemeAnswer, request: IncomingMessage, response: ServerResponse): Promise<void> {
  if ('forward' in answer) return forward(answer.forward, request, response);
  // Not cached: after an update the files differ under the same address.
  const headers = { 'content-type': answer.type, 'cache-control': 'no-store' };
  if ('text' in answer) {
    response.writeHead(answer.status, headers).end(answer.text);
    return;
  }
  const file = await open(answer.file);
  try {
    const { size } = await file.stat();
    response.writeHead(200, { ...headers, 'content-length': size });
    if (request.method === 'HEAD') response.end();
    else if (size <= WHOLE_FILE_BYTES) response.end(await file.readFile());
    else
      await pipeline(file.createReadStream({ autoClose: false, highWaterMark: STREAM_STEP_BYTES }), response);
  } finally {
    await file.close();
  }
}

function forward(address: string, request: IncomingMessage, response: ServerResponse): Promise<void> {
  return new Promise((resolve, reject) => {
    const target = new URL(address);
    const { cookie: _, ...headers } = request.headers;
    const onward = httpRequest(
      target,
      { method: request.method ?? 'GET', headers: { ...headers, host: target.host } },
      (answer) => {
        response.writeHead(answer.statusCode ?? 502, answer.headers);
        answer.pipe(response);
        answer.on('end', resolve);
      },
    );
    onward.on('error', reject);
    onward.end();
  });
}
