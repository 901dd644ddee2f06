/*
 * Plays through the events of each listed song in order and tracks which notes are held.
 */
import { expect, test } from 'vitest';
import { listSongs, makeSong } from '.';

test.each(listSongs())('in %s every note ends before it is played again and before the song ends', (name) => {
  const { events, lengthInTicks } = makeSong(name);
  const held = new Set<string>();
  let tick = 0;
  for (const event of events) {
    expect(event.tick).toBeGreaterThanOrEqual(tick);
    tick = event.tick;
    if (event.type !== 'noteOn' && event.type !== 'noteOff') continue;
    // The channel belongs to the key, because two instruments may hold the same note at once.
    const key = `${event.channel} ${event.note}`;
    if (event.type === 'noteOn') {
      expect(held.has(key)).toBe(false);
      held.add(key);
    } else held.delete(key);
  }
  expect(held.size).toBe(0);
  expect(tick).toBeLessThan(lengthInTicks);
});
