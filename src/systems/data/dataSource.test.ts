import { afterEach, expect, it, vi } from 'vitest';
import { fetchKelth2Bytes } from './dataSource';

afterEach(() => vi.unstubAllGlobals());

it('retries a file after a broken connection, but not after a 404', async () => {
  const brokenOff = () => Promise.reject(new TypeError('Failed to fetch'));
  const answers = [brokenOff, async () => new Response('map'), async () => new Response('', { status: 404 })];
  vi.stubGlobal('location', { href: 'http://game.localhost/' });
  vi.stubGlobal('fetch', () => answers.shift()?.());
  expect(await fetchKelth2Bytes('MAPS.QBA')).toEqual(new TextEncoder().encode('map'));
  expect(await fetchKelth2Bytes('MAPS.QBA')).toBeNull();
  expect(answers).toEqual([]);
});
