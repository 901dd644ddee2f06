import { expect, test, vi } from 'vitest';
import { testCharacter } from '../../rules/character/testCharacter';
import { deathVideo, playDeath } from './deathScene';

test.each([
  { name: 'that plays', play: async (begin: () => void) => begin(), steps: ['begun', 'undone', 'after'] },
  {
    name: 'that throws',
    // Throws before there is a promise. playDeath calls it inside a `then`, which turns this into
    // a rejection that it can catch.
    play: () => {
      throw new Error('no picture');
    },
    steps: ['after'],
  },
  // A late `begin` does nothing.
  {
    name: 'that never finishes',
    // Calls `begin` after 20 ms, when the 5 ms timer has already ended the scene, and never
    // resolves.
    play: (begin: () => void) => new Promise<void>(() => setTimeout(begin, 20)),
    steps: ['after'],
  },
])('a death scene $name is followed by the next step', async ({ play, steps }) => {
  const warn = vi.spyOn(console, 'warn').mockImplementation(() => {});
  const told: string[] = [];
  const begin = () => {
    told.push('begun');
    return () => void told.push('undone');
  };
  await playDeath({
    play,
    begin,
    after: () => void told.push('after'),
    setTimer: (callback) => setTimeout(callback, 5),
  });
  // Outlasts the late `begin` at 20 ms, so that a wrongly recorded step would show up in `told`.
  await new Promise((done) => setTimeout(done, 30));
  expect(told).toEqual(steps);
  warn.mockRestore();
});

test('without a death video in the data folder, the view falls', async () => {
  const warn = vi.spyOn(console, 'warn').mockImplementation(() => {});
  vi.stubGlobal('fetch', () => Promise.resolve(new Response(null, { status: 404 })));
  const steps: string[] = [];
  const fall = async () => void steps.push('falls');
  const world = { player: testCharacter('Thief') };
  await playDeath({
    play: deathVideo(world, {} as HTMLElement, fall),
    after: () => void steps.push('after'),
    // This timer never fires, so only the end of the fall can bring on `after`.
    setTimer: () => {},
  });
  expect(steps).toEqual(['falls', 'after']);
  expect(warn.mock.calls.flat().join(' ')).toContain('ANIM0012.VID unavailable');
  vi.unstubAllGlobals();
  warn.mockRestore();
});
