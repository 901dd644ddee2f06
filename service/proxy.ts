/**
 * Addresses of players behind a load balancer. It passes encrypted connections on, and writes one line of the PROXY
 * protocol, version 1, before each: `PROXY TCP4 198.51.100.7 203.0.113.1 51234 4190`.
 */

import { createServer, isIP, type Server, type Socket } from 'node:net';

/** Bytes of the longest line that the protocol allows. */
const MAX_LINE = 107;
const TIMEOUT_MS = 10_000;

/** Returns the player's address, or null if the line is invalid. `rest` is what the player sent after it. */
function readLine(start: Buffer): { readonly address: string | null; readonly rest: Buffer } | null {
  const end = start.subarray(0, MAX_LINE).indexOf('\r\n');
  if (end < 0) return start.length < MAX_LINE ? null : { address: null, rest: start };
  const [name, family, address = ''] = start.toString('latin1', 0, end).split(' ');
  const isValid = name === 'PROXY' && ['TCP4', 'TCP6'].includes(family ?? '') && isIP(address) > 0;
  return { address: isValid ? address : null, rest: start.subarray(end + 2) };
}

/** Accepts the balancer's connections for `server`. */
export class ProxyListener {
  /** Players' addresses by the balancer's end of their connection. */
  readonly #addresses = new Map<string, string>();
  readonly #listener: Server;

  constructor(server: Server) {
    this.#listener = createServer((socket) => this.#accept(socket, server));
  }

  get listener(): Server {
    return this.#listener;
  }

  /** Takes either the socket itself or the encrypted one above it. */
  addressOf(socket: Socket): string {
    return this.#addresses.get(endOf(socket)) ?? '';
  }

  #accept(socket: Socket, server: Server): void {
    const end = endOf(socket);
    let start = Buffer.alloc(0);
    socket.on('error', () => socket.destroy());
    socket.once('close', () => this.#addresses.delete(end));
    socket.setTimeout(TIMEOUT_MS, () => socket.destroy());
    const read = () => {
      for (let part = socket.read() as Buffer | null; part; part = socket.read() as Buffer | null)
        start = Buffer.concat([start, part]);
      const line = readLine(start);
      if (!line) return;
      socket.off('readable', read);
      if (line.address === null) {
        socket.destroy();
        return;
      }
      socket.setTimeout(0);
      this.#addresses.set(end, line.address);
      if (line.rest.length > 0) socket.unshift(line.rest);
      server.emit('connection', socket);
    };
    socket.on('readable', read);
  }
}

/** The part of an address that stays with a household. An IPv6 household has 2^64 addresses to choose from. */
export function networkOf(address: string): string {
  if (isIP(address) !== 6 || address.includes('.')) return address.replace(/^::ffff:/, '');
  const [before = [], after] = address.split('::').map((part) => part.split(':').filter(Boolean));
  const missing = after === undefined ? 0 : 8 - before.length - after.length;
  return [...before, ...Array.from({ length: missing }, () => '0'), ...(after ?? [])].slice(0, 4).join(':');
}

const endOf = ({ remoteAddress, remotePort }: Socket): string => `${remoteAddress} ${remotePort}`;
