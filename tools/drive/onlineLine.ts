/** Network access for Node.js that trusts only the service's own certificate, like the game's browser. */

import { Agent, request } from 'node:https';
import { WebSocket } from 'ws';
import type { OpenSocket } from '../../src/net/relay/socket';

export const socketOver =
  (ca: string, localAddress?: string): OpenSocket =>
  (url, ears) => {
    const socket = new WebSocket(url, { ca, ...(localAddress ? { localAddress } : {}) });
    socket.on('open', () => ears.opened());
    socket.on('message', (data) => ears.received(String(data)));
    socket.on('error', () => ears.failed());
    socket.on('close', () => ears.closed());
    return {
      send(text) {
        if (socket.readyState !== WebSocket.OPEN) throw new Error('the socket is not open');
        socket.send(text);
      },
      close: () => socket.close(),
    };
  };

/**
 * `localAddress` is one of this machine's loopback addresses. Players in a crowd need different ones, because requests
 * are limited per address.
 */
export const fetchOver = (ca: string, localAddress?: string): typeof fetch => {
  const agent = new Agent({ keepAlive: true, ca, ...(localAddress ? { localAddress } : {}) });
  return (url, init) =>
    new Promise((resolve, reject) => {
      const headers = Object.fromEntries(new Headers(init?.headers));
      const asked = request(String(url), { method: init?.method ?? 'GET', headers, agent }, (answer) => {
        const parts: Buffer[] = [];
        answer.on('data', (part: Buffer) => parts.push(part));
        answer.on('error', reject);
        answer.on('end', () =>
          resolve(new Response(Buffer.concat(parts), { status: answer.statusCode ?? 500 })),
        );
      });
      asked.on('error', reject);
      asked.end(init?.body);
    });
};
