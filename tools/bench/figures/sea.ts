/** Measures what ships fighting near the player cost per frame, and the cost of an empty sea. */

import path from 'node:path';
import { App } from '../../drive/app';
import { evenFrames } from '../../drive/evenFrames';
import { recordFrames } from '../../drive/frameTimes';
import type { Figures } from '../figure';

interface Fight {
  /** Median script time per frame in milliseconds. */
  readonly frameMs: number;
  readonly figures: Readonly<Record<string, number>>;
}

let fight: Promise<Fight> | undefined;

async function fightOnce(): Promise<Fight> {
  const app = await App.start({
    play: true,
    dataFolder: path.resolve('build/province'),
    query: 'place=harbour&boat=SmallShip&crew=12&out=700&fleet=8',
  });
  try {
    const window = await app.window('game');
    await evenFrames(window.page, 'sea');
    const stop = await recordFrames(window.page);
    const { figures } = await app.loaded(window, 400);
    const frames = await stop('fight', 'fought');
    return { frameMs: frames[frames.length >> 1] ?? Number.NaN, figures };
  } finally {
    await app.close();
  }
}

export const figures: Figures = {
  async 'sea: eight ships fight, script of a frame'() {
    fight ??= fightOnce();
    const { frameMs, figures } = await fight;
    return {
      value: frameMs,
      unit: 'ms',
      yardstick: figures['shots'] ?? Number.NaN,
      yardstickIs: 'broadsides that were fired meanwhile',
    };
  },
  async 'sea: no ships in sight, a moment'() {
    fight ??= fightOnce();
    const { frameMs, figures } = await fight;
    return {
      value: (figures['emptyMs'] ?? Number.NaN) * 1000,
      unit: 'us',
      yardstick: frameMs * 1000,
      yardstickIs: 'script of a frame in which eight ships fight',
    };
  },
};
