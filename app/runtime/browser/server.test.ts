/*
 * Runs a real LoopbackServer over a temporary folder tree and checks over HTTP who gets which
 * file. Two windows are admitted, a game that may ask questions and a launcher that may not, and
 * the tests combine their secrets with right and wrong hosts, origins and paths. The setup writes
 * the files and learns the port, which `ask` needs for each request.
 */
import { mkdirSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { request } from 'node:http';
import os from 'node:os';
import path from 'node:path';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { handleCorvel } from '../../main/scheme';
import { ServedFolder } from '../../main/servedFolder';
import type { Shell } from '../../main/shell';
import { LoopbackServer, SECRET_COOKIE } from './server';

const root = mkdtempSync(path.join(os.tmpdir(), 'corvel-server-'));
const served = new ServedFolder();
/**
 * Holds just the few fields given here; the cast hides from the compiler that the rest of Shell is
 * undefined.
 */
const shell = {
  served,
  province: path.join(root, 'province'),
  dist: path.join(root, 'dist'),
  env: {},
  runtime: { facts: { appFolder: path.join(root, 'app') } },
  updates: { siteFile: () => undefined },
} as unknown as Shell;
const server = new LoopbackServer((address) => handleCorvel(shell, address));
/**
 * What reached the game's handler. The last test expects it to be empty at first, so no other test
 * may write.
 */
const written: string[] = [];
const game = server.admit('game', (question, key, value) => {
  written.push(`${question} ${key} ${value}`);
  return null;
});
const launcher = server.admit('launcher', undefined);
let port = 0;

beforeAll(async () => {
  for (const [file, text] of [
    ['dist/play/index.html', 'the game'],
    ['app/launcher/index.html', 'the launcher'],
    ['data/Art_pal.col', 'colours'],
    ['data/Books/bok00010.txt', 'a book'],
    ['province/TEXTURE.1500', 'own things'],
    ['secret.txt', 'secret'],
  ] as const) {
    mkdirSync(path.dirname(path.join(root, file)), { recursive: true });
    writeFileSync(path.join(root, file), text);
  }
  served.serve(path.join(root, 'data'));
  port = await server.listen();
});
afterAll(() => {
  server.close();
  rmSync(root, { recursive: true });
});

/**
 * Uses Node's plain request because fetch would resolve "%2e%2e" before sending and does not let
 * the caller choose the Host header.
 */
function ask(
  target: string,
  headers: Readonly<Record<string, string>>,
  method = 'GET',
): Promise<{ status: number; text: string }> {
  return new Promise((resolve, reject) => {
    const asking = request({ port, host: '127.0.0.1', path: target, method, headers }, (answer) => {
      let text = '';
      answer.setEncoding('utf8').on('data', (part) => (text += part));
      answer.on('end', () => resolve({ status: answer.statusCode ?? 0, text }));
    });
    asking.on('error', reject).end(method === 'POST' ? 'stolen' : '');
  });
}

const HOST = { host: 'game.localhost' };
/**
 * The other cookie comes first, so the server has to search for its own.
 */
const OURS = { ...HOST, cookie: `other=1; ${SECRET_COOKIE}=${game.secret}` };

test.each([
  ['the page itself', '/', 'the game'],
  ['a folder of the site', '/play/', 'the game'],
  ['a data file in any case', '/play/kelth2/ART_PAL.COL', 'colours'],
  ['a book from its folder', '/kelth2/BOK00010.TXT', 'a book'],
  ["a picture of the game's own", '/own/TEXTURE.1500', 'own things'],
])('the game window gets %s', async (_, target, text) => {
  expect(await ask(target, OURS)).toEqual({ status: 200, text });
});

// The wrong secret has the right length, so it passes the length check and reaches the comparison
// itself. Without HOST, Node sends the address and port as the host, which matches no window.
test.each([
  ['a program that found the port', '/', HOST],
  ['a wrong secret', '/', { ...HOST, cookie: `${SECRET_COOKIE}=${'x'.repeat(game.secret.length)}` }],
  ['the right secret under the address of the port', '/', { cookie: OURS.cookie }],
  ['the secret of the other window', '/', { ...HOST, cookie: `${SECRET_COOKIE}=${launcher.secret}` }],
])('%s is refused', async (_, target, headers) => {
  expect((await ask(target, headers)).status).toBe(403);
});

// Encoded slashes, backslashes and dots, a folder in place of a file, a zero byte, and an escape
// sequence that is cut off and cannot be decoded.
test.each([
  '/..%2f..%2fsecret.txt',
  '/..%2fsecret.txt',
  '/%2e%2e/secret.txt',
  '/play/..%5c..%5c..%5csecret.txt',
  '/kelth2/..%2fsecret.txt',
  '/own/..%2fsecret.txt',
  '/play/kelth2/%2e%2e%2fsecret.txt',
  '/kelth2/Books',
  '//secret.txt',
  '/secret.txt%00.html',
  '/%E0%A4%A',
])('%s does not leave the folder', async (target) => {
  const { status, text } = await ask(target, OURS);
  expect([400, 403, 404]).toContain(status);
  expect(text).not.toContain('secret');
});

test('only the game page can write saves', async () => {
  const own = { ...OURS, origin: 'http://game.localhost' };
  // Each entry breaks one condition: a foreign origin, an opaque one, none at all, no secret, and
  // a window admitted without a handler.
  const foreign = [
    { ...OURS, origin: 'https://example.org' },
    { ...OURS, origin: 'null' },
    OURS,
    { ...own, cookie: '' },
    {
      host: 'launcher.localhost',
      origin: 'http://launcher.localhost',
      cookie: `${SECRET_COOKIE}=${launcher.secret}`,
    },
  ];
  for (const headers of foreign) expect((await ask('/.shell/set?key=a', headers, 'POST')).status).toBe(403);
  // Everything is right here except the method, which is GET.
  expect((await ask('/.shell/set?key=a', own)).status).toBe(403);
  expect(written).toEqual([]);
  // The key arrives decoded, "a%20b" as "a b", and the handler's null becomes status 204.
  expect((await ask('/.shell/set?key=a%20b', own, 'POST')).status).toBe(204);
  expect(written).toEqual(['set a b stolen']);
});
