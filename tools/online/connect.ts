/** How Node.js speaks to the service: it trusts that one certificate, as the game's browser does. */

import { request } from 'node:https';
import { WebSocket } from 'ws';

interface Ears {
  opened(): void;
  heard(text: string): void;
  failed(): void;
  closed(): void;
}

export const socketOver =
  (ca: Buffer) =>
  (url: string, ears: Ears): { send(text: string): void; close(): void } => {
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

export const fetchOver =
  (ca: Buffer): typeof fetch =>
  (url, init) =>
    new Promise((resolve, reject) => {
      const headers = Object.fromEntries(new Headers(init?.headers));
      const asked = request(String(url), { method: init?.method ?? 'GET', headers, ca }, (answer) => {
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
