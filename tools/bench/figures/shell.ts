/** Measures the desktop shell: start-up, memory, storage and served files. */

import { spawn } from 'node:child_process';
import {
  closeSync,
  fsyncSync,
  mkdtempSync,
  openSync,
  readdirSync,
  readFileSync,
  renameSync,
  writeFileSync,
  writeSync,
} from 'node:fs';
import { createServer, get } from 'node:http';
import type { AddressInfo } from 'node:net';
import os from 'node:os';
import path from 'node:path';
import { createFileStorage } from '../../../app/lib/fileStorage';
import { BrowserProcess } from '../../../app/runtime/browser/browserProcess';
import type { Session } from '../../../app/runtime/browser/devtools';
import { findBrowser } from '../../../app/runtime/browser/findBrowser.mjs';
import { LoopbackServer, SECRET_COOKIE } from '../../../app/runtime/browser/server';
import { App, pause, until, value } from '../../drive/app';
import { removeFolder } from '../../drive/removeFolder';
import { type Figures, medianMs } from '../figure';

const PROVINCE = 'build/province';

async function inFolder<T>(work: (folder: string) => T | Promise<T>): Promise<T> {
  const folder = mkdtempSync(path.join(os.tmpdir(), 'corvel-bench-'));
  try {
    return await work(folder);
  } finally {
    removeFolder(folder);
  }
}

/** Seconds to download all files with eight parallel requests, as a page does. */
async function fetchAll(
  port: number,
  files: readonly string[],
  headers: Record<string, string>,
): Promise<number> {
  const left = [...files];
  const begun = performance.now();
  const fetchOne = (file: string) =>
    new Promise<void>((resolve, reject) => {
      get({ port, host: '127.0.0.1', path: `/kelth2/${file}`, headers }, (answer) => {
        if (answer.statusCode !== 200) reject(new Error(`${file}: ${answer.statusCode}`));
        answer.resume().on('end', resolve);
      }).on('error', reject);
    });
  const worker = async () => {
    for (let file = left.pop(); file !== undefined; file = left.pop()) await fetchOne(file);
  };
  await Promise.all(Array.from({ length: 8 }, worker));
  return (performance.now() - begun) / 1000;
}

/** Milliseconds from `begun` until a page with this URL scheme has painted. */
async function firstPaint(page: Session, scheme: string, begun: number): Promise<number> {
  const watch = `location.protocol === '${scheme}:' && performance.getEntriesByName('first-contentful-paint')[0]
    ? performance.timeOrigin + performance.getEntriesByName('first-contentful-paint')[0].startTime : 0`;
  // During a navigation there is no page to evaluate in.
  const look = async () => (await value<number>(page, watch).catch(() => 0)) || undefined;
  return (await until('a painted page', look)) - begun;
}

/** Milliseconds until the browser alone has started and painted a page. */
async function barePaint(profile: string): Promise<number> {
  const begun = Date.now();
  const address = 'data:text/html,word';
  const browser = new BrowserProcess({
    program: findBrowser() ?? '',
    profile,
    headless: true,
    patience: 60_000,
    switches: [address],
  });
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
  const painted = await firstPaint(page, 'data', begun);
  browser.kill();
  await browser.ended;
  return painted;
}

export const figures: Figures = {
  async 'shell: launcher painted'() {
    const begun = Date.now();
    const app = await App.start({ dataFolder: PROVINCE });
    const painted = await firstPaint((await app.window('launcher')).page, 'http', begun);
    await app.close();
    const bare = await inFolder(barePaint);
    return {
      value: painted,
      unit: 'ms',
      yardstick: bare,
      yardstickIs: 'the same browser with one word on its page',
    };
  },

  async 'shell: main process'() {
    return inFolder(async (storageRoot) => {
      writeFileSync(
        path.join(storageRoot, 'config.json'),
        JSON.stringify({ kelth2Path: path.resolve(PROVINCE) }),
      );
      const env = { ...process.env, CORVEL_USER_DATA: storageRoot, CORVEL_HEADLESS: '1' };
      const child = spawn(process.execPath, ['build/shell/main.mjs', '--play'], { env });
      // Long enough for the game's page to have requested all it needs at the start.
      await pause(5000);
      const megabytes = (pid: number | undefined) =>
        Number(/VmRSS:\s+(\d+)/.exec(readFileSync(`/proc/${pid}/status`, 'utf8'))?.[1]) / 1024;
      const used = megabytes(child.pid);
      const bare = spawn(process.execPath, ['-e', 'setTimeout(() => {}, 9000)']);
      await pause(500);
      const least = megabytes(bare.pid);
      bare.kill();
      const ended = new Promise((resolve) => child.once('exit', resolve));
      child.kill();
      await ended;
      return { value: used, unit: 'MB', yardstick: least, yardstickIs: 'Node.js that does nothing' };
    });
  },

  async 'shell: storage read in the page'() {
    const app = await App.start({ play: true, dataFolder: PROVINCE });
    const window = await app.window('game');
    await app.loaded(window);
    const [read, plain] = await value<[number, number]>(
      window.page,
      `(() => {
        const time = (storage) => {
          storage.setItem('bench', 'x'.repeat(200));
          const begun = performance.now();
          for (let i = 0; i < 20000; i++) storage.getItem('bench');
          const spent = performance.now() - begun;
          storage.removeItem('bench');
          return spent / 20;
        };
        return [time(corvelShell.storage), time(localStorage)];
      })()`,
    );
    await app.close();
    return { value: read, unit: 'us', yardstick: plain, yardstickIs: "a read of the browser's own storage" };
  },

  async 'shell: value written'() {
    return inFolder((folder) => {
      const storage = createFileStorage(folder);
      const text = 'x'.repeat(20_000);
      const written = medianMs(100, () => storage.setItem('corvel.settings.v1', text));
      const plain = medianMs(100, () => {
        const file = path.join(folder, 'plain');
        const descriptor = openSync(`${file}.new`, 'w');
        writeSync(descriptor, text);
        fsyncSync(descriptor);
        closeSync(descriptor);
        renameSync(`${file}.new`, file);
      });
      return {
        value: written,
        unit: 'ms',
        yardstick: plain,
        yardstickIs: 'the same bytes written, flushed and renamed',
      };
    });
  },

  async 'shell: data folder served'() {
    const sizes = readdirSync(PROVINCE, { withFileTypes: true })
      .filter((entry) => entry.isFile())
      .map(({ name }) => ({ name, size: readFileSync(path.join(PROVINCE, name)).length }));
    const once = sizes.reduce((sum, { size }) => sum + size, 0) / 1e6;
    const rounds = Math.ceil(100 / once);
    const files = Array.from({ length: rounds }, () => sizes.map(({ name }) => name)).flat();

    const plain = createServer((request, response) =>
      response.end(readFileSync(PROVINCE + (request.url ?? '').slice(7))),
    );
    await new Promise<void>((resolve) => plain.listen(0, '127.0.0.1', resolve));
    const server = new LoopbackServer((address) => ({
      file: PROVINCE + address.slice(address.lastIndexOf('/')),
      type: 'application/octet-stream',
    }));
    const port = await server.listen();
    const { secret } = server.admit('game', undefined);
    const headers = { host: 'game.localhost', cookie: `${SECRET_COOKIE}=${secret}` };
    const plainPort = (plain.address() as AddressInfo).port;
    await fetchAll(port, files, headers);
    await fetchAll(plainPort, files, {});
    const ours = (once * rounds) / (await fetchAll(port, files, headers));
    const theirs = (once * rounds) / (await fetchAll(plainPort, files, {}));
    server.close();
    plain.close();
    return {
      value: ours,
      unit: 'MB/s',
      yardstick: theirs,
      yardstickIs: 'a bare Node.js server with the same files',
    };
  },
};
