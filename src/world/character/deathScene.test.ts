import { expect, test, vi } from 'vitest';
import { playDeath } from './deathScene';

test.each([
  { name: 'that plays', play: async (begin: () => void) => begin(), steps: ['begun', 'undone', 'after'] },
  {
    name: 'that throws',
    play: () => {
      throw new Error('no picture');
    },
    steps: ['after'],
  },
  // A late `begin` does nothing.
  {
    name: 'that never finishes',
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
  await new Promise((done) => setTimeout(done, 30));
  expect(told).toEqual(steps);
  warn.mockRestore();
});
