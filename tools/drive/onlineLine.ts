/** How Node.js speaks to the service: it trusts that one certificate, as the game's browser does. */

import { Agent, request } from 'node:https';
import { WebSocket } from 'ws';
import type { OpenSocket } from '../../src/net/relay/socket';

export const socketOver =
  (ca: string): OpenSocket =>
  (url, ears) => {
    const socket = new WebSocket(url, { ca });
    socket.on('open', () => ears.opened());
    socket.on('message', (data) => ears.heard(String(data)));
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

/** `localAddress` is one of this machine's own: a crowd comes from many, as players do. */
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
