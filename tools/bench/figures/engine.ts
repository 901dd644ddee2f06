/**
 * Compares our renderer with a well-known engine, PlayCanvas: the same triangles and textures, in turn, in the same
 * page.
 * Remaining differences favour the other engine: its terrain has one texture per triangle, and it draws no water.
 */

import { readFileSync } from 'node:fs';
import path from 'node:path';
import type { AppWindow } from '../../../app/runtime/browser/appWindow';
import type { Session } from '../../../app/runtime/browser/devtools';
import { App, value } from '../../drive/app';
import { allocatedIn } from '../../drive/evenFrames';
import { recordFrames } from '../../drive/frameTimes';
import type { Figures } from '../figure';

const PLACES = { market: 'square', hills: 'hills' } as const;
const ENGINES = ['ours', 'theirs'] as const;
const ROUNDS = 3;
/** Frames per turn with scripts only, and with rasterising, which is slow in software. */
const [SCRIPTED, PAINTED] = [300, 30];
/** Simulated seconds per rasterised turn: enough for exactly one update of the shadow map. */
const SHADOW_SECONDS = 2.52;

/** Measured costs of a frame, with their units. */
const COSTS = {
  'script of a frame': 'ms',
  '99 of 100 frames': 'ms',
  'drawing of a frame': 'ms',
  'allocated in a frame': 'kB',
  'draws of a frame': 'draws',
  'triangles of a frame': 'triangles',
} as const;
type Costs = Readonly<Record<keyof typeof COSTS, number>>;
type Compared = Readonly<Record<(typeof ENGINES)[number], Costs>>;

const median = (values: readonly number[]) =>
  [...values].sort((a, b) => a - b)[values.length >> 1] ?? Number.NaN;

interface Counted {
  readonly draws: number;
  readonly triangles: number;
}

const turn = (page: Session, engine: string, frames: number, seconds: number, pixels: boolean) =>
  value(page, `comparison.turn('${engine}', ${frames}, ${seconds}, ${pixels})`);

/** Median and 99th percentile of the script time per frame, in milliseconds. */
async function scriptsOf(page: Session, engine: string): Promise<readonly [usual: number, most: number]> {
  await turn(page, engine, SCRIPTED, 1 / 60, false);
  const end = await recordFrames(page);
  await turn(page, engine, SCRIPTED, 1 / 60, false);
  const times = await end('turning', 'turned');
  const below = (share: number) => times[Math.floor(times.length * share)] ?? Number.NaN;
  return [below(0.5), below(0.99)];
}

/** `idle` is the cost of an empty frame, which is subtracted. */
async function measure({ page, root }: AppWindow, engine: string, idle: number): Promise<Costs> {
  const painting = async () => {
    const { processInfo } = await root.send('SystemInfo.getProcessInfo', {});
    return (processInfo.find(({ type }) => type === 'GPU')?.cpuTime ?? Number.NaN) * 1000;
  };
  const [usual, most] = await scriptsOf(page, engine);
  const allocated = (await allocatedIn(page, () => turn(page, engine, SCRIPTED, 1 / 60, false))) / SCRIPTED;
  await turn(page, engine, 2, SHADOW_SECONDS, true);
  const before = await painting();
  await turn(page, engine, PAINTED, SHADOW_SECONDS / PAINTED, true);
  const drawing = ((await painting()) - before) / PAINTED;
  const { draws, triangles } = await value<Counted>(page, `comparison.count('${engine}')`);
  return {
    'script of a frame': usual - idle,
    '99 of 100 frames': most - idle,
    'drawing of a frame': drawing,
    'allocated in a frame': allocated / 1000,
    'draws of a frame': draws,
    'triangles of a frame': triangles,
  };
}

/** Alternates between the engines, so that other load on the machine affects both. */
async function compare(place: string): Promise<readonly Compared[]> {
  const app = await App.start({
    play: true,
    dataFolder: path.resolve('build/province'),
    query: `place=${place}&hands`,
  });
  try {
    const window = await app.window('game');
    const size = { width: 640, height: 400, deviceScaleFactor: 1, mobile: false };
    await window.page.send('Emulation.setDeviceMetricsOverride', size);
    await app.loaded(window, 400);
    await value(window.page, `${readFileSync('build/engine/page.js', 'utf8')};comparison.begin()`);
    const rounds: Compared[] = [];
    for (let round = 0; round < ROUNDS; round++) {
      const [idle] = await scriptsOf(window.page, 'nothing');
      const ours = await measure(window, 'ours', idle);
      rounds.push({ ours, theirs: await measure(window, 'theirs', idle) });
    }
    return rounds;
  } finally {
    await app.close();
  }
}

const compared = new Map<string, Promise<readonly Compared[]>>();

const figure = (place: string, cost: keyof Costs) => async () => {
  if (!compared.has(place)) compared.set(place, compare(place));
  const rounds = await compared.get(place)!;
  const of = (engine: keyof Compared) => median(rounds.map((round) => round[engine][cost]));
  return {
    value: of('ours'),
    unit: COSTS[cost],
    yardstick: of('theirs'),
    yardstickIs: 'the other engine with the same scene',
  };
};

export const figures: Figures = Object.fromEntries(
  Object.entries(PLACES).flatMap(([name, place]) =>
    (Object.keys(COSTS) as (keyof Costs)[]).map((cost) => [`engine: ${name}, ${cost}`, figure(place, cost)]),
  ),
);
