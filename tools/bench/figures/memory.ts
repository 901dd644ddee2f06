/**
 * Measures the private memory of the game's page and of the graphics process. Needs Linux. Without a graphics card the
 * textures are in the graphics process, too.
 */

import { readFileSync } from 'node:fs';
import path from 'node:path';
import type { AppWindow } from '../../../app/runtime/browser/appWindow';
import { App, pause } from '../../drive/app';
import type { Figures } from '../figure';

/** Queries of the page for each state. The last two end where the first begins. */
const STATES = {
  'in a town': 'place=square',
  'in a dungeon': 'place=crypt',
  'after ten changes of place':
    'place=square&tour=crypt,harbour,Desert,tavern,cave,hills,palace,snow,keep,square',
  'after an hour': 'place=square&play=3600&tour=square',
} as const;
type State = keyof typeof STATES;

/** Megabytes that each process may use, and by how much this may grow with play. */
const MAX_MB = { page: 270, graphics: 250 } as const;
const MAX_GROWTH = 1.1;
type Process = keyof typeof MAX_MB;

/** Garbage comes and goes, so each result is the median of many readings. */
const [READINGS, READING_INTERVAL_MS] = [40, 500];
const TIMEOUT_S = 1800;

/**
 * Modified private memory. Unmodified pages of the browser's executable (some 40 MB) are left out: the system can drop
 * them, and they are private only while no other process maps them.
 */
function privateMegabytes(pid: number): number {
  const rollup = readFileSync(`/proc/${pid}/smaps_rollup`, 'utf8');
  return Number(/^Private_Dirty:\s+(\d+) kB$/m.exec(rollup)?.[1]) / 1000;
}

async function read({ root }: AppWindow): Promise<Record<Process, number>> {
  const { processInfo } = await root.send('SystemInfo.getProcessInfo', {});
  // The shell's dialogs have a small process of their own.
  const largest = (kind: string) =>
    Math.max(...processInfo.filter(({ type }) => type === kind).map(({ id }) => privateMegabytes(id)));
  return { page: largest('renderer'), graphics: largest('GPU') };
}

async function measure(query: string): Promise<Record<Process, number>> {
  const app = await App.start({ play: true, dataFolder: path.resolve('build/province'), query });
  try {
    const window = await app.window('game');
    const size = { width: 640, height: 400, deviceScaleFactor: 1, mobile: false };
    await window.page.send('Emulation.setDeviceMetricsOverride', size);
    await app.loaded(window, TIMEOUT_S);
    const readings: Record<Process, number>[] = [];
    while (readings.length < READINGS) {
      readings.push(await read(window));
      await pause(READING_INTERVAL_MS);
    }
    const median = (process: Process) =>
      readings.map((reading) => reading[process]).sort((a, b) => a - b)[READINGS >> 1] ?? Number.NaN;
    return { page: median('page'), graphics: median('graphics') };
  } finally {
    await app.close();
  }
}

const measured = new Map<State, Promise<Record<Process, number>>>();

const figure = (state: State, process: Process) => async () => {
  if (!measured.has(state)) measured.set(state, measure(STATES[state]));
  const megabytes = await measured.get(state)!;
  const hasPlayed = state.startsWith('after');
  return {
    value: megabytes[process],
    unit: 'MB',
    yardstick: MAX_MB[process] * (hasPlayed ? MAX_GROWTH : 1),
    yardstickIs: 'what it may use',
  };
};

export const figures: Figures = Object.fromEntries(
  (Object.keys(STATES) as State[]).flatMap((state) =>
    (Object.keys(MAX_MB) as Process[]).map((process) => [
      `memory: ${process} ${state}`,
      figure(state, process),
    ]),
  ),
);
