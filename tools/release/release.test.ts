/*
 * Builds a small release in a temporary folder, serves it on this machine and runs the release
 * check against it. The setup goes through the same build and publish steps as a real release, but
 * with tiny text files as content. The tests share that one release and its server, and vary the
 * faults that the server simulates or the key that the check trusts. The last test builds into a
 * folder of its own and compares hashes without the server.
 */
import { generateKeyPairSync } from 'node:crypto';
import { mkdirSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import os from 'node:os';
import path from 'node:path';
import { afterAll, beforeAll, expect, test, vi } from 'vitest';
import { RUNTIME_PACKS } from '../../app/updates/gameFormat';
import { DOWNLOAD_FILES } from '../../app/updates/releaseFiles';
import { writeRuntimePack } from './archives';
import { buildRelease, publicPart, versionFolder } from './build';
import { checkRelease } from './check';
import { publish } from './publish';
import { type Faults, FileServer, folderFiles } from './service';

const folder = mkdtempSync(path.join(os.tmpdir(), 'corvel-release-'));
const at = (...names: string[]) => path.join(folder, ...names);
const put = (name: string, text: string) => {
  mkdirSync(path.dirname(at(name)), { recursive: true });
  writeFileSync(at(name), text);
};
const { privateKey: key } = generateKeyPairSync('ed25519');
/**
 * The folder does not exist yet. That is fine, because files are looked up at each request.
 */
const server = new FileServer(folderFiles(at('release', 'upload')));

// The order matters: the server must listen first, as its address goes into the release, and
// `publish` comes last, as it lists the files written before it.
beforeAll(async () => {
  put('built/shell/package.json', '{}');
  put('built/shell/main.mjs', 'the starter');
  put('built/dist/play/index.html', 'the page');
  put('province/MAPS.QBA', 'hills');
  const service = await server.listen();
  const version = '1.2.3';
  const out = at('release');
  const facts = buildRelease(at('built'), { version, out, service, key, province: at('province') });
  const uploads = versionFolder(out, version);
  for (const [platform, { entry }] of Object.entries(RUNTIME_PACKS)) {
    put(`${platform}/${entry}`, `Node.js for ${platform}`);
    writeRuntimePack({ ...facts, out, uploads, build: '' }, platform, at(platform));
  }
  // Each download contains just its own name, which is enough for a size and a hash.
  for (const file of Object.values(DOWNLOAD_FILES)) writeFileSync(path.join(uploads, file), file);
  // One version is newer than the release, one is the release itself and one is older, so each
  // case of the notes occurs.
  const notes = ['1.3.0', '1.2.3', '1.1.0'].map((item) => ({
    version: item,
    date: '',
    text: `New in ${item}`,
  }));
  await publish({ out, version, service, key, notes });
});
afterAll(() => {
  server.close();
  rmSync(folder, { recursive: true });
});

/**
 * Joins the faults into one text, so a release without faults gives an empty string, which `/^$/`
 * matches.
 */
const check = async (trusted: string | null = publicPart(key)) => {
  vi.spyOn(console, 'warn').mockImplementation(() => {});
  return (await checkRelease(server.origin, trusted, () => {})).join('\n');
};

// Each row has a pattern for the paths that fail, the fault, and the expected report. The Mac
// download is reported twice because it is published under two names.
test.each<[string, RegExp, Faults | undefined, RegExp]>([
  ['as it is', /$/, undefined, /^$/],
  [
    'on a server without ranges',
    /game\.pack$/,
    { ignoresRange: true },
    /^the game channel: .* 200 to a range$/,
  ],
  ['without a download', /latest.*\.dmg$/, { status: 404 }, /^(latest\/.*dmg answers 404\s*){2}$/],
  ['without its page', /latest\/$/, { status: 404 }, /^the page .* answers 404$/],
])('an uploaded release %s is checked as a copy would read it', async (_, file, faults, told) => {
  server.faultsFor = (asked) => (file.test(asked) ? faults : undefined);
  expect(await check()).toMatch(told);
});

test('a release that is signed with another key has nothing for a copy', async () => {
  // Clears the faults that the test before has left on the shared server.
  server.faultsFor = () => undefined;
  const other = publicPart(generateKeyPairSync('ed25519').privateKey);
  expect(await check(other)).toContain('has no release that a copy accepts');
});

test('a release with another province needs the whole application', () => {
  const digest = () => {
    const options = { version: '1.0.0', out: at('other'), province: at('province') };
    return buildRelease(at('built'), options).shell;
  };
  const before = digest();
  // The same input must give the same hash again. Otherwise each release would demand the whole
  // application.
  expect(digest()).toBe(before);
  // Changes the shared source folder, but the served release was built earlier and stays as it is.
  put('province/MAPS.QBA', 'mountains');
  expect(digest()).not.toBe(before);
});
