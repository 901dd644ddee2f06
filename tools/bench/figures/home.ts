/** Compares a furnished house with the same house without furniture, in the real game. */

import path from 'node:path';
import { App } from '../../drive/app';
import type { Figures } from '../figure';

const PIECES = 300;

let trial: Promise<Readonly<Record<string, number>>> | undefined;

async function visit(): Promise<Readonly<Record<string, number>>> {
  const app = await App.start({
    play: true,
    dataFolder: path.resolve('build/province'),
    query: `place=HouseForSale&pieces=${PIECES}`,
  });
  try {
    return (await app.loaded(await app.window('game'), 240)).figures;
  } finally {
    await app.close();
  }
}

const figure = (name: string, unit: string, yardstick: string, yardstickIs: string) => async () => {
  trial ??= visit();
  const figures = await trial;
  if (figures['pieces'] !== PIECES) throw new Error(`Only ${figures['pieces']} of ${PIECES} pieces stand.`);
  return {
    value: figures[name] ?? Number.NaN,
    unit,
    yardstick: figures[yardstick] ?? Number.NaN,
    yardstickIs,
  };
};

export const figures: Figures = {
  'home: 300 pieces, longer at the door': figure('piecesMs', 'ms', 'emptyMs', 'the same house without them'),
  'home: 300 pieces, draws': figure('pieceDraws', 'draws', 'pieceKinds', 'kinds of pieces'),
};
