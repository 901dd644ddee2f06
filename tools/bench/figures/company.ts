/** Measures what other players nearby cost per frame: their bodies, names, sounds and movements. */

import path from 'node:path';
import type { Session } from '../../../app/runtime/browser/devtools';
import type { Pose } from '../../../src/rules/online/frames';
import { App, pause, until, value } from '../../drive/app';
import { evenFrames } from '../../drive/evenFrames';
import { recordFrames } from '../../drive/frameTimes';
import { LOOK, newPlayer, type Player, registerCharacter, temporaryFolder } from '../../drive/onlinePlayer';
import { removeFolder } from '../../drive/removeFolder';
import { type Hosted, host } from '../../online/host';
import type { Figures } from '../figure';

const [FEW, MANY, SECONDS] = [3, 100, 8];
/** Regions of the map, and how many of them each scout searches. */
const [REGIONS, PER_SCOUT] = [70, 10];
/** Repeat the search, because the game may enter its room after a scout has checked it. */
const ROUNDS = 50;

/** Median script time per frame in milliseconds. */
async function frameOf(page: Session): Promise<number> {
  const end = await recordFrames(page);
  await value(page, `performance.mark('begin'), 0`);
  await pause(SECONDS * 1000);
  await value(page, `performance.mark('end'), 0`);
  const times = await end('begin', 'end');
  return times[Math.floor(times.length / 2)] ?? Number.NaN;
}

/** Finds the room and pose of the game's player, by joining all possible rooms. */
async function findPlayer(
  hosted: Hosted,
  character: string,
): Promise<{ readonly room: string; readonly pose: Pose }> {
  const scouts = await Promise.all(
    Array.from({ length: REGIONS / PER_SCOUT }, (_, place) => newPlayer(hosted, `Scout${place}`)),
  );
  try {
    return await Promise.any(
      scouts.map(async ({ client }, place) => {
        for (let look = 0; look < PER_SCOUT * ROUNDS; look++) {
          const room = `land.${place * PER_SCOUT + (look % PER_SCOUT)}`;
          client.enter(room, LOOK);
          await until(`the room ${room}`, () => client.status === 'open' || undefined);
          const peer = client.peers.get(character);
          if (peer) return { room, pose: await until('a pose', () => peer.pose ?? undefined) };
        }
        throw new Error('They are not here.');
      }),
    );
  } finally {
    for (const { client } of scouts) client.leave();
  }
}

function* ringAround({ x, y, z }: Pose): Generator<Pose> {
  for (let place = 0; ; place++) {
    const [away, turn] = [3 + place * 0.3, place * 2.4];
    yield { x: x + Math.sin(turn) * away, y, z: z + Math.cos(turn) * away, a: turn, mv: 1 };
  }
}

interface Measured {
  readonly alone: number;
  readonly few: number;
  readonly many: number;
}

async function measure(): Promise<Measured> {
  const folder = temporaryFolder();
  const hosted = await host(folder);
  const storageRoot = path.join(folder, 'player');
  const character = await registerCharacter(hosted, storageRoot, 'Ann');
  const query = `place=square&character=${character}`;
  const app = await App.start({ play: true, query, dataFolder: path.resolve('build/province'), storageRoot });
  const crowd: Player[] = [];
  let walking: ReturnType<typeof setInterval> | undefined;
  try {
    const window = await app.window('game');
    await app.loaded(window, 180);
    const { page } = window;
    await evenFrames(page, 'company');
    await value(page, `performance.mark('company'), 0`);
    const { room, pose } = await findPlayer(hosted, character);
    const places = ringAround(pose);
    const stands: Pose[] = [];
    walking = setInterval(() => {
      const step = Date.now() / 700;
      for (const [place, { client }] of crowd.entries()) {
        const { x, z, ...at } = stands[place]!;
        client.move({ ...at, x: x + Math.sin(step + place), z: z + Math.cos(step + place) });
      }
    }, 100);
    const among = async (players: number) => {
      for (const { client } of crowd.splice(players)) client.leave();
      stands.length = crowd.length;
      while (crowd.length < players) {
        const player = await newPlayer(hosted, `Walker${crowd.length}`, `127.1.1.${crowd.length + 1}`);
        stands.push(places.next().value as Pose);
        crowd.push(player);
        player.client.enter(room, LOOK);
      }
      await pause(4000);
      return frameOf(page);
    };
    // Largest crowd first: a page's first frames are slow and would distort the baseline.
    const [many, few, alone] = [await among(MANY), await among(FEW), await among(0)];
    return { alone, few, many };
  } finally {
    clearInterval(walking);
    for (const { client } of crowd) client.leave();
    await app.close();
    await hosted.stop();
    removeFolder(folder);
  }
}

let measured: Promise<Measured> | null = null;
const figure = (among: 'few' | 'many') => async () => {
  measured ??= measure();
  const { alone, ...company } = await measured;
  return {
    value: company[among] - alone,
    unit: 'ms',
    yardstick: alone,
    yardstickIs: 'the script of a frame that one is alone in',
  };
};

export const figures: Figures = {
  'online: three players around, in a frame': figure('few'),
  'online: a hundred players around, in a frame': figure('many'),
};
