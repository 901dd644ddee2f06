/** Takes a picture of the real game page and ends with one line of figures. See scripts/shot.mjs for its wishes. */

import { createReadStream } from 'node:fs';
import { mkdir, mkdtemp, readdir, rm, stat, writeFile } from 'node:fs/promises';
import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import os from 'node:os';
import path from 'node:path';
import { parseArgs } from 'node:util';
import { BrowserProcess } from '../../app/runtime/browser/browserProcess';
import type { Session } from '../../app/runtime/browser/devtools';
import { findBrowser } from '../../app/runtime/browser/findBrowser';
import type { PageReport } from '../../src/core/shell';

const { values: wishes } = parseArgs({
  options: {
    out: { type: 'string', default: 'build/shot.png' },
    place: { type: 'string' },
    window: { type: 'string', default: 'game' },
    size: { type: 'string', default: '1280x800' },
    keys: { type: 'string' },
    query: { type: 'string', multiple: true, default: [] },
    wait: { type: 'string', default: '0' },
    timeout: { type: 'string', default: '60' },
  },
});

const TYPES: Record<string, string> = {
  '.html': 'text/html',
  '.js': 'text/javascript',
  '.css': 'text/css',
  '.json': 'application/json',
  '.png': 'image/png',
  '.svg': 'image/svg+xml',
  '.woff2': 'font/woff2',
  '.wasm': 'application/wasm',
};

async function dataNames(folder: string): Promise<Map<string, string>> {
  const names = await readdir(folder).catch(() => []);
  return new Map(names.map((name) => [name.toUpperCase(), path.join(folder, name)]));
}

const data = await dataNames('build/province');
const server = createServer(async (request, response) => {
  const segments = decodeURIComponent(new URL(request.url ?? '/', 'http://x').pathname)
    .split('/')
    .filter(Boolean);
  const door = segments.at(-2) === 'kelth2';
  const file = door
    ? (data.get((segments.at(-1) ?? '').toUpperCase()) ?? '')
    : path.join('build/dist', ...segments.filter((segment) => segment !== '..'));
  const found = await stat(file).catch(() => null);
  if (!found?.isFile()) {
    response.writeHead(404).end('not found');
    return;
  }
  const type = (!door && TYPES[path.extname(file)]) || 'application/octet-stream';
  response.writeHead(200, { 'content-type': type, 'cache-control': 'no-store' });
  createReadStream(file).pipe(response);
});
await new Promise<void>((resolve) => server.listen(0, '127.0.0.1', resolve));
const port = (server.address() as AddressInfo).port;

async function value<T>(page: Session, expression: string): Promise<T> {
  const { result } = await page.send('Runtime.evaluate', {
    expression,
    awaitPromise: true,
    returnByValue: true,
  });
  return result.value as T;
}

/** `Escape KeyW:800`: the key by its code, and how long it is held in milliseconds. */
async function press(page: Session, wish: string): Promise<void> {
  const [code = '', held = '60'] = wish.split(':');
  const letter = /^Key(.)$/.exec(code)?.[1] ?? /^Digit(.)$/.exec(code)?.[1];
  const key = letter?.toLowerCase() ?? (code === 'Space' ? ' ' : code);
  const windowsVirtualKeyCode =
    letter?.charCodeAt(0) ?? { Escape: 27, Enter: 13, Tab: 9, Space: 32 }[code] ?? 0;
  const text = code === 'Enter' ? '\r' : key.length === 1 ? key : undefined;
  const named = { key, code, windowsVirtualKeyCode };
  await page.send('Input.dispatchKeyEvent', { type: 'keyDown', ...named, ...(text ? { text } : {}) });
  await pause(Number(held));
  await page.send('Input.dispatchKeyEvent', { type: 'keyUp', ...named });
}

function pause(milliseconds: number): Promise<void> {
  return new Promise((resolve) => setTimeout(resolve, milliseconds));
}

const program = findBrowser();
if (!program) throw new Error('No Chromium, Chrome or Edge was found. On Debian: apt-get install chromium');
const profile = await mkdtemp(path.join(os.tmpdir(), 'corvel-shot-'));
const browser = new BrowserProcess({
  program,
  profile,
  headless: true,
  switches: [`--host-resolver-rules=MAP game.localhost 127.0.0.1:${port}`, 'about:blank'],
});

try {
  const root = browser.devtools.session();
  const page = await new Promise<Session>((resolve) => {
    root.on('Target.attachedToTarget', ({ sessionId, targetInfo }) => {
      if (targetInfo.type === 'page') resolve(browser.devtools.session(sessionId));
    });
    void root.send('Target.setAutoAttach', {
      autoAttach: true,
      waitForDebuggerOnStart: false,
      flatten: true,
    });
  });

  const errors: string[] = [];
  page.on('Runtime.exceptionThrown', ({ exceptionDetails: fault }) => {
    errors.push(fault.exception?.description ?? fault.text);
  });
  page.on('Runtime.consoleAPICalled', ({ type, args }) => {
    const text = args.map((arg) => String(arg.value ?? arg.description ?? '')).join(' ');
    if (type === 'error') errors.push(text);
    else console.error(`page: ${text}`);
  });
  await page.send('Runtime.enable', {});
  const [width = 1280, height = 800] = wishes.size.split('x').map(Number);
  await page.send('Emulation.setDeviceMetricsOverride', {
    width,
    height,
    deviceScaleFactor: 1,
    mobile: false,
  });

  const query = new URLSearchParams(wishes.query.map((pair) => pair.split('=', 2) as [string, string]));
  if (wishes.place) query.set('place', wishes.place);
  const started = performance.now();
  await page.send('Page.navigate', { url: `http://game.localhost/play/index.html?${query}` });

  const limit = Number(wishes.timeout) * 1000;
  let report: PageReport | null = null;
  while (errors.length === 0 && performance.now() - started < limit) {
    report = await value<PageReport | null>(page, 'globalThis.corvelReport ?? null');
    if (report?.loadedAt != null) break;
    await pause(30);
  }
  if (report?.loadedAt == null && errors.length === 0) {
    errors.push(`The page did not report that it is loaded within ${wishes.timeout} s.`);
  }
  for (const wish of wishes.keys?.split(' ') ?? []) await press(page, wish);
  await pause(Number(wishes.wait) * 1000);
  // Two frames, so that what was reported is also painted.
  await value(page, 'new Promise((done) => requestAnimationFrame(() => requestAnimationFrame(done)))');
  const { data: picture } = await page.send('Page.captureScreenshot', { format: 'png' });
  await mkdir(path.dirname(path.resolve(wishes.out)), { recursive: true });
  await writeFile(wishes.out, Buffer.from(picture, 'base64'));

  const final = await value<PageReport | null>(page, 'globalThis.corvelReport ?? null');
  const firstPaint = await value<number | null>(
    page,
    'performance.getEntriesByName("first-contentful-paint")[0]?.startTime ?? null',
  );
  const heap = await value<number>(page, 'performance.memory.usedJSHeapSize');
  const frames = final?.lastFrames ?? [];
  const last = frames.at(-1);
  const scripts = frames.map((frame) => frame.scriptMs).sort((a, b) => a - b);
  console.log(
    JSON.stringify({
      out: wishes.out,
      firstPaintMs: firstPaint === null ? null : Math.round(firstPaint),
      loadedMs: final?.loadedAt == null ? null : Math.round(final.loadedAt),
      frameScriptMs: scripts[scripts.length >> 1] ?? null,
      draws: last?.draws ?? null,
      triangles: last?.triangles ?? null,
      heapMb: Math.round(heap / 1e5) / 10,
      ...final?.figures,
      errors,
    }),
  );
  if (errors.length > 0) process.exitCode = 1;
} finally {
  browser.kill();
  await browser.ended;
  server.closeAllConnections();
  server.close();
  await rm(profile, { recursive: true, force: true, maxRetries: 5 });
}
