/*
 * Runs `fetchCopy` against a `ReleaseServer` and compares its last report with the folders and the
 * recorded state it leaves on disk. A test puts releases, and sometimes faults, on the server,
 * calls the `fetch` helper, and reads the copies back through `readCopies`. Server and folders are
 * created anew before each test and removed after it, so copies and recorded failures do not carry
 * over.
 */
import { mkdirSync, mkdtempSync, readdirSync, rmSync, statSync, symlinkSync, writeFileSync } from 'node:fs';
import os from 'node:os';
import path from 'node:path';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { type Release, ReleaseServer } from '../../tools/drive/releaseServer';
import { filesIn, packFiles } from '../../tools/release/pack';
import { copyFolder, newerCopies, readCopies, writeCopies } from './copies';
import { type FetchReport, fetchCopy } from './fetchCopy';
import { APP_PACK, RUNTIME_PACKS } from './gameFormat';

const SHELL = 'a'.repeat(64);
const bytes = (text: string) => new TextEncoder().encode(text);

/** The files of a download for each system. */
const appOf = (version: string) => ({
  'main.mjs': `starts v${version}`,
  'package.json': version,
  'dist/play/index.html': 'the page',
  'province/MAPS.QBA': 'hills '.repeat(2000),
  'dist/empty.txt': '',
});
/**
 * The runtime's text contains the platform's name, so the running Linux copy can supply `node` for
 * a Linux download but not for another system.
 */
const besideOf = (platform: string): Record<string, string> =>
  platform === 'win32'
    ? { 'node.exe': `${platform} `.repeat(900), 'CVO Zuvuvu.exe': 'opens node.exe', 'licence.txt': 'MIT' }
    : { node: `${platform} `.repeat(900), 'licence.txt': 'MIT' };

const packed = (files: Record<string, string>, version: string, names = APP_PACK) => {
  const content = new Map(Object.entries(files).map(([name, text]) => [name, bytes(text)]));
  const { manifest, pack } = packFiles(content, { version, shell: SHELL }, names);
  return [
    [names.manifest, manifest],
    [names.pack, pack],
  ] as const;
};
function releaseOf(version: string): Release {
  const runtimes = Object.entries(RUNTIME_PACKS).flatMap(([platform, names]) =>
    packed(besideOf(platform), version, names),
  );
  return { version, files: new Map([...packed(appOf(version), version), ...runtimes]) };
}

let base = '';
let root = '';
/** The running copy, as the Linux download unpacks itself. */
let download = '';
let server: ReleaseServer;
beforeEach(async () => {
  base = mkdtempSync(path.join(os.tmpdir(), 'corvel-copies-'));
  root = path.join(base, 'copies');
  download = path.join(root, '1.0.0-0000abcd');
  write(download, { ...besideOf('linux'), ...below('app', appOf('1.0.0')) });
  server = new ReleaseServer();
  await server.listen();
  vi.spyOn(console, 'warn').mockImplementation(() => {});
});
afterEach(() => {
  server.close();
  rmSync(base, { recursive: true });
  vi.restoreAllMocks();
});

const below = (folder: string, files: Record<string, string>) =>
  Object.fromEntries(Object.entries(files).map(([name, text]) => [`${folder}/${name}`, text]));
function write(folder: string, files: Record<string, string>): void {
  for (const [name, text] of Object.entries(files)) {
    mkdirSync(path.dirname(path.join(folder, name)), { recursive: true });
    writeFileSync(path.join(folder, name), text);
  }
}
const contentOf = (folder: string) =>
  Object.fromEntries([...filesIn(folder)].map(([name, data]) => [name, Buffer.from(data).toString()]));

async function fetch(
  platform = 'linux',
  running = download,
  version = '1.0.0',
  sources: readonly string[] = [],
) {
  const reports: FetchReport[] = [];
  await fetchCopy(
    {
      service: server.origin,
      key: null,
      facts: { platform, packaged: true, portable: false },
      version,
      root,
      running,
      sources,
      stallMs: 3000,
      pauseMs: 1,
    },
    (report) => reports.push(report),
  );
  // A run that finds a newer release also reports `available` and perhaps progress. Only the last
  // report tells how the run ended.
  return reports.at(-1);
}
/**
 * Measured against 0.0.0, every copy recorded here counts as newer, so the first one is the newest
 * of all. It fails if no copy is recorded.
 */
const newest = () => newerCopies(readCopies(root), '0.0.0')[0]!;

test.each(['linux', 'darwin', 'win32'])(
  'on %s the new copy equals the download, and only missing files are fetched',
  async (platform) => {
    server.releases = [releaseOf('1.1.0')];
    const before = contentOf(download);
    expect(await fetch(platform)).toEqual({ type: 'downloaded', version: '1.1.0' });
    const folder = copyFolder(root, newest());
    expect(contentOf(folder)).toEqual({ ...besideOf(platform), ...below('app', appOf('1.1.0')) });
    expect(contentOf(download)).toEqual(before);
    if (platform !== 'linux') return;
    expect(statSync(path.join(folder, 'node')).mode & 0o100).toBeTruthy();
    // The running copy already has `node` and `licence.txt` with the same content, so nothing of
    // the runtime pack is needed. No sources are passed here: `fetchCopy` itself adds the folder
    // of all copies to them.
    expect(server.requests.filter((asked) => asked.includes('run-linux.pack'))).toEqual([]);
  },
);

test('a copy replaces all others but the running one, and a newer download replaces them all', async () => {
  const folders = () => readdirSync(root).filter((name) => name.startsWith('v'));
  for (const [version, after] of [
    ['1.1.0', 1],
    ['1.2.0', 2],
    ['1.3.0', 2],
  ] as const) {
    // In the first pass no copy is recorded, so the 1.0.0 folder runs and one new folder results.
    // Later the newest copy runs: when 1.3.0 arrives, 1.2.0 stays because it is running, and 1.1.0
    // is deleted, which leaves two.
    const running = newerCopies(readCopies(root), '1.0.0')[0];
    server.releases = [releaseOf(version)];
    await (running ? fetch('linux', copyFolder(root, running), running.version) : fetch());
    expect([newest().version, folders().length]).toEqual([version, after]);
  }
  write(root, { 'v1/mine.txt': 'mine' });
  // 1.4.0 is newer than the release and is not a recorded copy, so only copies newer than 1.4.0
  // would be kept, and there are none. The folders `v1` and `1.0.0-0000abcd` stay because cleanup
  // deletes only names that match `COPY_FOLDER`.
  expect(await fetch('linux', path.join(root, '1.4.0-1111abcd'), '1.4.0')).toEqual({ type: 'none' });
  expect(readdirSync(root).sort()).toEqual(['1.0.0-0000abcd', 'state.json', 'v1']);
});

test('an interrupted download goes on with the files that have arrived', async () => {
  server.releases = [releaseOf('1.1.0')];
  // The pack for the system comes last.
  server.faultsFor = (asked) => (asked.endsWith('run-mac.pack') ? { status: 404 } : undefined);
  expect(await fetch('darwin')).toMatchObject({ type: 'failed', needed: null });
  // A missing pack must not put the release on the failed list, or the next check would answer
  // `refused` instead of going on.
  expect(readCopies(root)).toEqual({ copies: [], failed: [] });
  server.faultsFor = () => undefined;
  server.requests.length = 0;
  expect(await fetch('darwin')).toMatchObject({ type: 'downloaded' });
  expect(server.requests.filter((asked) => asked.includes('app.pack'))).toEqual([]);
});

test('a faulty copy is refused, and one that did not start is not fetched again', async () => {
  const whole = releaseOf('1.1.0');
  const { pack } = APP_PACK;
  // Flipping one bit in every byte keeps the pack's size but spoils its content. `main.mjs` and
  // `package.json` differ between 1.0.0 and 1.1.0, so the running copy cannot supply them and the
  // spoilt pack has to be read. The error is recorded under the release's id, which is why the
  // second check refuses it.
  server.releases = [
    {
      ...whole,
      files: new Map(whole.files).set(
        pack,
        whole.files.get(pack)!.map((one) => one ^ 1),
      ),
    },
  ];
  expect(await fetch()).toMatchObject({ type: 'failed' });
  expect(await fetch()).toEqual({ type: 'refused' });
  server.releases = [releaseOf('1.2.0')];
  await fetch();
  writeCopies(root, { copies: [], failed: [newest().id] });
  expect(await fetch()).toEqual({ type: 'refused' });
});

test.each(['is downloaded', 'is on another disk'])(
  'if a file %s and the disk is full, the unfinished copy is deleted, and the needed room is reported',
  async (where) => {
    server.releases = [releaseOf('1.1.0')];
    // This first run leaves an unfinished folder that already holds the application's files, so
    // `node` is the next file to be written.
    server.faultsFor = (asked) => (asked.endsWith('run-mac.pack') ? { status: 404 } : undefined);
    await fetch('darwin');
    const folder = readdirSync(root).find((name) => name.startsWith('v')) ?? '';
    // Every write to /dev/full fails as on a full disk. This is the temporary name of the next file.
    symlinkSync('/dev/full', path.join(root, folder, `node.~${process.pid}`));
    server.faultsFor = () => undefined;
    const { node = '' } = besideOf('darwin');
    // `/dev/shm` is a file system of its own, so a file there cannot be hard-linked into the copy.
    // Its bytes must be written, which meets the full disk just as a download does.
    const otherDisk = mkdtempSync('/dev/shm/corvel-copies-');
    if (where === 'is on another disk') write(otherDisk, { node });
    const failed = await fetch('darwin', download, '1.0.0', [otherDisk]);
    // Deleted before the checks, so that a failing one does not leave the folder behind.
    rmSync(otherDisk, { recursive: true });
    // For macOS `node` is 7 characters repeated 900 times, 6,300 bytes, so 50,006,300 are reported
    // as needed.
    expect(failed).toMatchObject({ type: 'failed', needed: 50_000_000 + node.length });
    expect([readdirSync(root), readCopies(root)]).toEqual([
      [path.basename(download)],
      { copies: [], failed: [] },
    ]);
  },
);
