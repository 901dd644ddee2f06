/** Measures the script time per frame that foes cost in the real game: 40 that fight the player, and 100 asleep. */

import path from 'node:path';
import { App } from '../../drive/app';
import type { Figures } from '../figure';

let trial: Promise<Readonly<Record<string, number>>> | undefined;

async function fight(): Promise<Readonly<Record<string, number>>> {
  const app = await App.start({
    play: true,
    dataFolder: path.resolve('build/province'),
    query: 'place=crypt&foes=40',
  });
  try {
    return (await app.loaded(await app.window('game'), 120)).figures;
  } finally {
    await app.close();
  }
}

const figure = (name: string) => async () => {
  trial ??= fight();
  const figures = await trial;
  return {
    value: figures[name] ?? Number.NaN,
    unit: 'ms',
    yardstick: figures['raysMs'] ?? Number.NaN,
    yardstickIs: 'a thousand rays through the same dungeon',
  };
};

export const figures: Figures = {
  'fights: forty foes, a frame': figure('fightMs'),
  'fights: a hundred asleep, a frame': figure('asleepMs'),
};
