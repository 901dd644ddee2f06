/*
 * Tests reading and checking the data folder against a stubbed `fetch`. The cache of open files
 * belongs to the module and outlives a test, so the later tests depend on a reported fault
 * clearing it: only then does the next check see the changed answers.
 */
import { afterEach, expect, it, vi } from 'vitest';
import { MODELS_FILE, MODELS_KIND } from '../../assets/classic/arch3dFile';
import { BLOCKS_FILE, BLOCKS_KIND } from '../../assets/classic/blocksFile';
import { MAPS_FILE } from '../../assets/classic/mapsFile';
import { writeRecordFile } from '../../assets/classic/recordFile';
import { ensureKelth2, fetchKelth2Bytes } from './dataSource';

afterEach(() => {
  vi.unstubAllGlobals();
  vi.restoreAllMocks();
});

it('retries a file after a broken connection, but not after a 404', async () => {
  const brokenOff = () => Promise.reject(new TypeError('Failed to fetch'));
  // One entry is taken per request: the first call uses up the failure and the text, the second
  // only the 404.
  const answers = [brokenOff, async () => new Response('map'), async () => new Response('', { status: 404 })];
  vi.stubGlobal('location', { href: 'http://game.localhost/' });
  vi.stubGlobal('fetch', () => answers.shift()?.());
  expect(await fetchKelth2Bytes('MAPS.QBA')).toEqual(new TextEncoder().encode('map'));
  expect(await fetchKelth2Bytes('MAPS.QBA')).toBeNull();
  // Empty means exactly three requests; a 404 ends the loop at once.
  expect(answers).toEqual([]);
});

it('names a required file that is missing, cut or unknown, and reads it again after a repair', async () => {
  const whole = writeRecordFile(MODELS_KIND, new Map([[1, new Uint8Array(8)]]));
  let models: Uint8Array<ArrayBuffer> | null = null;
  vi.spyOn(console, 'warn').mockReturnValue();
  vi.stubGlobal('location', { href: 'http://game.localhost/' });
  vi.stubGlobal('fetch', async ({ pathname }: URL) => {
    // The other files get a single byte, enough to be present, so a check with absent models
    // reports only those.
    const bytes = pathname.endsWith(MODELS_FILE) ? models : new Uint8Array(1);
    return new Response(bytes, { status: bytes ? 200 : 404 });
  });
  const stateWith = (bytes: typeof models) => {
    models = bytes;
    return ensureKelth2();
  };
  expect(await stateWith(null)).toEqual({ state: 'missing', files: [MODELS_FILE] });
  expect(await stateWith(new Uint8Array(0))).toEqual({ state: 'damaged', file: MODELS_FILE });
  // Losing the last four bytes leaves the layout recognisable, so the length check reports it; 99
  // zero bytes already fail the layout check.
  expect(await stateWith(whole.slice(0, -4))).toEqual({ state: 'damaged', file: MODELS_FILE });
  expect(await stateWith(new Uint8Array(99))).toEqual({ state: 'unknown', file: MODELS_FILE });
  // The models now pass, but the one-byte files still fail, so only the reported name is compared.
  expect(await stateWith(whole)).not.toMatchObject({ file: MODELS_FILE });
});

it('reads all files again after a repair of more than one', async () => {
  const kinds = new Map([
    [MODELS_FILE, MODELS_KIND],
    [BLOCKS_FILE, BLOCKS_KIND],
  ]);
  let isRepaired = false;
  vi.spyOn(console, 'warn').mockReturnValue();
  vi.stubGlobal('location', { href: 'http://game.localhost/' });
  vi.stubGlobal('fetch', async ({ pathname }: URL) => {
    const kind = kinds.get(pathname.split('/').at(-1) ?? '');
    const whole = kind && writeRecordFile(kind, new Map([[1, new Uint8Array(8)]]));
    return new Response(whole?.slice(0, isRepaired ? undefined : -4) ?? new Uint8Array(1));
  });
  // Models and blocks are both cut, but the check stops at the first fault.
  expect(await ensureKelth2()).toEqual({ state: 'damaged', file: MODELS_FILE });
  isRepaired = true;
  // Had the cut blocks stayed in memory, they would be reported as damaged here instead of the
  // maps.
  expect(await ensureKelth2()).toEqual({ state: 'unknown', file: MAPS_FILE });
});
