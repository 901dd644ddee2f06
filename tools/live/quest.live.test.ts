/**
 * Quests in the real game: one is accepted in a guild hall, finished in a dungeon and paid; all others find their
 * places.
 */

import path from 'node:path';
import { expect, test } from 'vitest';
import { App } from '../drive/app';

test('a quest can be accepted, finished and paid', async () => {
  const query = 'place=square&trial=quest';
  const app = await App.start({ play: true, dataFolder: path.resolve('build/province'), query });
  try {
    const { figures } = await app.loaded(await app.window('game'), 200);
    expect(figures['questPaid']).toBeGreaterThan(0);
    expect(figures['questsRefused']).toBe(0);
  } finally {
    await app.close();
  }
}, 240_000);

test('what quests put into houses, palaces, temples and dungeons is found there', async () => {
  const query = 'place=square&visit=N0B21Y14,N0B30Y15,N0B00Y08,N0C00Y10';
  const app = await App.start({ play: true, dataFolder: path.resolve('build/province'), query });
  try {
    const { figures } = await app.loaded(await app.window('game'), 200);
    expect(figures['questThings']).toBe(7);
  } finally {
    await app.close();
  }
}, 240_000);
