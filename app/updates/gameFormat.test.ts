/*
 * Checks the pack format and the planning built on it, without disk or network. One small release,
 * packed once from four pages, is the basis for most tests: they change a copy of its manifest or
 * its bytes and expect either a `GameChannelError` with an exact reason or unchanged files. The
 * remaining tests give hand-made files, ranges and asset lists to the planning functions, with
 * numbers chosen right at the limits.
 */
import { brotliCompressSync } from 'node:zlib';
import { expect, test } from 'vitest';
import { type Pages, packFiles } from '../../tools/release/pack';
import {
  decodeFile,
  GAME_ENTRY,
  GAME_PACK,
  GameChannelError,
  isSafeGamePath,
  type Manifest,
  parseManifestFile,
  readManifest,
  type Seed,
  sha256,
} from './gameFormat';
import { checkRangeAnswer, deltaOf, planRanges, planUpdate, routeFor } from './gamePlan';
import { assetsOf, packAssetsOf, releaseServiceAt } from './releaseFiles';

const bytes = (text: string) => new TextEncoder().encode(text);
const SHELL = 'a'.repeat(64);
/**
 * The texts repeat and shrink well, while the image has 90 different byte values and the last page
 * is empty, so content that gains little or nothing from compression is covered too.
 */
const PAGES: Pages = new Map([
  [GAME_ENTRY, bytes('<p>the game</p>'.repeat(9))],
  ['play/world.js', bytes('export const world = "wide";'.repeat(20))],
  ['play/noise.png', Uint8Array.from({ length: 90 }, (_, i) => (i * 7919) % 251)],
  ['play/empty.txt', new Uint8Array()],
]);
const RELEASE = packFiles(PAGES, { version: '1.2.3', shell: SHELL });
const MANIFEST = parseManifestFile(RELEASE.manifest, { version: '1.2.3' });

// `com10`, `console` and `conx .é` only resemble device names: a reserved name must end after its
// one digit or go on with a dot. A segment must also end in something other than a dot or space,
// which rules out empty segments, `.` and `..` at once.
test.each([
  ['a'.repeat(512), true],
  ['a'.repeat(513), false],
  ['play/com10/console/conx .é', true],
  ...['', '/a', 'a/', 'a//b', 'a\\b', 'c:a', 'a\0', '.', '../a', 'a/..', 'a./b', 'a /b'].map(
    (path) => [path, false] as const,
  ),
  ...['CON', 'a/con.txt', 'lpt1.a.b', 'com0', 'Nul'].map((path) => [path, false] as const),
] as const)('path %j is safe: %s', (path, safe) => expect(isSafeGamePath(path)).toBe(safe));

type Loose = Record<string, unknown> & { files: Record<string, unknown>[] };
/**
 * The second file is `play/world.js`. The first is the entry page, which must stay intact here,
 * since a list without it is rejected for another reason.
 */
const entry = (change: object) => (value: Loose) => Object.assign(value.files[1] ?? {}, change);

// Each row spoils one thing, so the message shows which check caught it. `PLAY/index.html`
// collides with the first file because paths are compared in lower case. As `raw`, `play/world.js`
// would need a length of 560 bytes, its full size, but its compressed length is smaller.
test.each<[string, string, (value: Loose) => unknown]>([
  ['channel', 'channel 2 - this shell reads 1', (value) => Object.assign(value, { channel: 2 })],
  ['version', 'it is v1.2.4, the release v1.2.3', (value) => Object.assign(value, { version: '1.2.4' })],
  ['shell', 'no shell', (value) => Object.assign(value, { shell: SHELL.toUpperCase() })],
  ['pack', 'no pack', (value) => Object.assign(value, { pack: { file: 'other', size: 1 } })],
  ['files', 'no file list', (value) => Object.assign(value, { files: [] })],
  ['files', 'no play/index.html', (value) => value.files.shift()],
  ['path', 'an unsafe path: ../../.bashrc', entry({ path: '../../.bashrc' })],
  ['path', 'a path named twice: PLAY/index.html', entry({ path: 'PLAY/index.html' })],
  ['file', 'a file without its size and sha256: play/world.js', entry({ size: -1 })],
  ['file', 'a file without its place in the pack: play/world.js', entry({ encoding: 'zip' })],
  ['file', "a file past the pack's end: play/world.js", entry({ offset: 1e6 })],
  ['file', 'a raw file of the wrong length: play/world.js', entry({ encoding: 'raw' })],
])('a manifest with a wrong %s is rejected: %s', (code, message, change) => {
  // The rows share one manifest, so each must change a deep copy, or its damage would show up in
  // the following rows.
  const value = structuredClone(MANIFEST) as unknown as Loose;
  change(value);
  expect(() => readManifest(value, '', { version: '1.2.3' })).toThrow(
    expect.objectContaining({ name: 'GameChannelError', code, message }),
  );
});

/** The files that an installed copy would have after the update; null if it rejects it. */
function receive({ manifest, pack }: typeof RELEASE): Map<string, string> | null {
  try {
    const { files } = parseManifestFile(manifest, { version: '1.2.3' });
    return new Map(
      files.map((file) => [
        file.path,
        sha256(decodeFile(file, pack.subarray(file.offset, file.offset + file.length))),
      ]),
    );
  } catch (error) {
    if (error instanceof GameChannelError) return null;
    // Only a `GameChannelError` counts as a rejection. Any other exception is a crash on damaged
    // input and must fail the test.
    throw error;
  }
}

test('with any byte changed, an update is rejected or still produces the released files', () => {
  const released = receive(RELEASE);
  expect(released?.get('play/world.js')).toBe(sha256(PAGES.get('play/world.js') ?? new Uint8Array()));
  let refused = 0;
  for (const part of ['manifest', 'pack'] as const) {
    for (let at = 0; at < RELEASE[part].length; at++) {
      const changed = { ...RELEASE, [part]: RELEASE[part].slice() };
      // Flips a single bit, and a different one from byte to byte: at position 10 it is bit 2, a
      // change of 4.
      changed[part][at] = (changed[part][at] ?? 0) ^ (1 << (at % 8));
      const received = receive(changed);
      // Some changes do no harm, for example in the time stamp of the gzip header, which the
      // checksum does not cover. Then the files must still be exactly the released ones.
      if (received) expect(received).toEqual(released);
      else refused++;
    }
  }
  // Changes to the pack can add at most one refusal per byte of it, so a higher count proves that
  // damaged manifests were refused as well.
  expect(refused).toBeGreaterThan(RELEASE.pack.length);
});

test('unpacking a file stops at the size given in the manifest', () => {
  // Three million zero bytes shrink to very few. The entry states the true packed length, so the
  // length check passes and the limit of 10 output bytes is what stops the unpacking.
  const packed = brotliCompressSync(new Uint8Array(3_000_000));
  const file = {
    path: 'a',
    size: 10,
    sha256: SHELL,
    encoding: 'br',
    offset: 0,
    length: packed.length,
  } as const;
  expect(() => decodeFile(file, packed)).toThrow('a does not decode');
});

test('an update reuses files that the copy has, even if they moved, and downloads the rest', () => {
  const file = (path: string, digest: string, offset = 0) =>
    ({ path, size: 5, sha256: digest, encoding: 'raw', offset, length: 5 }) as const;
  const manifest: Manifest = {
    ...MANIFEST,
    files: [file('same', 'S'), file('moved', 'M'), file('again', 'O'), file('new', 'N')],
  };
  const seed = new Map([
    ['same', 'S'],
    ['old/place', 'M'],
    ['new', 'was'],
    ['both', 'O'],
  ]);
  // `same` stays where it is, and `moved` is found by its digest under another path. The digest of
  // `again` exists in both places, and the copy's own file is preferred to the seed. `new` has the
  // right path but other content, so its 5 bytes are downloaded.
  const plan = planUpdate(manifest, { seed, own: new Map([['mine', 'O']]) });
  expect(plan.seed.map(({ path }) => path)).toEqual(['same']);
  expect(plan.carry.map(({ path, from }) => [path, from.own, from.path])).toEqual([
    ['moved', false, 'old/place'],
    ['again', true, 'mine'],
  ]);
  expect([plan.fetch.map(({ path }) => path), plan.bytes]).toEqual([['new'], 5]);

  // Only `other` is added, so 5 of the pack's 50 bytes are new, a share of 0.1.
  const next = { ...manifest, files: [...manifest.files, file('other', 'X')], pack: { file: '', size: 50 } };
  expect(deltaOf(manifest, next)).toEqual({ files: 1, bytes: 5, total: 50, share: 0.1 });
});

const MIB = 1_048_576;
// Ends are exclusive. In the first row the gap runs from 10 to 65,546, exactly 64 KiB, so one
// request covers both files; one byte more splits them. In the third the files touch, but together
// they would make 5 MiB. They are also given in reverse, and the ranges still come out by offset.
test.each<[string, [offset: number, length: number][], [start: number, end: number][]]>([
  [
    'join over a gap of 64 KiB',
    [
      [0, 10],
      [10 + 65_536, 5],
    ],
    [[0, 65_551]],
  ],
  [
    'are separate for a wider gap',
    [
      [0, 10],
      [11 + 65_536, 5],
    ],
    [
      [0, 10],
      [65_547, 65_552],
    ],
  ],
  [
    'stay within 4 MiB',
    [
      [3 * MIB, 2 * MIB],
      [0, 3 * MIB],
    ],
    [
      [0, 3 * MIB],
      [3 * MIB, 5 * MIB],
    ],
  ],
  ['omit empty files', [[7, 0]], []],
])('download ranges %s', (_, places, ranges) => {
  const [first] = MANIFEST.files;
  if (!first) throw new Error('no file');
  const files = places.map(([offset, length]) => ({ ...first, offset, length }));
  expect(planRanges(files).map(({ start, end }) => [start, end])).toEqual(ranges);
});

test.each([
  [200, 'bytes 5-9/50', 5, 'the pack answered 200 to a range'],
  [206, null, 5, 'the pack answered null for bytes 5-9/50'],
  [206, 'bytes 5-9/*', 5, 'the pack answered bytes 5-9/* for bytes 5-9/50'],
  [206, 'bytes 5-9/40', 5, 'the pack has 40 of 50 bytes'],
  [206, 'bytes 5-9/50', 4, '4 bytes for a range of 5'],
])('a response %s %s with %s bytes is not a valid range', (status, contentRange, length, message) => {
  const answer = { status, contentRange, bytes: new Uint8Array(length) };
  // The range's end is exclusive but the header's is inclusive, so 5 to 10 is asked for as `bytes
  // 5-9` and must bring 5 bytes. The total after the slash must match as well, since another size
  // means another pack.
  expect(() => checkRangeAnswer(answer, { start: 5, end: 10, size: 50 })).toThrow(message);
});

test('updates that the game channel cannot deliver are left to the installer', () => {
  const seed: Seed = MANIFEST;
  // `change` is spread last, so each case replaces just one input of a route that would otherwise
  // be `game`.
  const route = (change: object) => routeFor({ seed, manifest: MANIFEST, ...change });
  expect(route({})).toEqual({ route: 'game', why: '' });
  expect(route({ seed: null }).why).toBe('this copy carries no game index');
  expect(route({ seed: { ...seed, shell: 'b' } }).why).toBe('the release changes the app itself');
  expect(route({ failed: [MANIFEST.id] }).why).toBe('the channel failed on v1.2.3 here');
});

test("a release's game files are accepted only from the service's own downloads", () => {
  const service = releaseServiceAt('https://releases.example');
  if (!service) throw new Error('no service');
  const asset = (name: string, origin = 'https://releases.example') => ({
    name,
    size: 9,
    sha256: SHELL,
    browser_download_url: `${origin}/releases/download/app-v1.2.3/${name}`,
  });
  const packOf = (assets: unknown) => packAssetsOf(assetsOf(service, { assets }), GAME_PACK);
  const [manifest, pack] = [asset(GAME_PACK.manifest), asset(GAME_PACK.pack)];
  // The `null` entry in the list is skipped and does not spoil the assets beside it.
  expect(packOf([null, manifest, pack])).toEqual({
    id: SHELL,
    manifest: manifest.browser_download_url,
    pack: pack.browser_download_url,
    packSize: 9,
  });
  // One unusable asset is enough to lose the whole result: a pack from another origin, or one
  // whose size is a string, leaves the manifest without its partner.
  expect(packOf([manifest, asset(pack.name, 'https://elsewhere.example')])).toBeNull();
  expect(packOf([manifest, { ...pack, size: '9' }])).toBeNull();
});
