/** Measures the service under load: thousands of walking players, and requests while other accounts save. */

import { fork } from 'node:child_process';
import { readFileSync, rmSync } from 'node:fs';
import path from 'node:path';
import { poseRow } from '../../../src/rules/online/frames';
import { ask, newPlayer, type Player, temporaryFolder } from '../../drive/onlinePlayer';
import { type Hosted, host } from '../../online/host';
import type { CrowdOrder, CrowdReport } from '../crowd';
import { type Figures, processorMs } from '../figure';

/** CORVEL_CROWD sets a smaller crowd for a quicker run. */
const PLAYERS = Number(process.env['CORVEL_CROWD'] ?? 2000);
const [ROOMS, CROWDS, RELAYS, SECONDS] = [Math.ceil((PLAYERS * 60) / 2000), 4, 4, 15];
const [ACCOUNTS, SAVE_LENGTH, SAVES_A_SECOND, ASKERS] = [PLAYERS * 2.5, 300_000, 42, 30];
/** Clock ticks per second in /proc. */
const TICKS = 100;

const pause = (ms: number) => new Promise((resolve) => setTimeout(resolve, ms));

/** Processor seconds that a process has used. Linux only. */
function processorSeconds({ process: { pid } }: Hosted): number {
  const fields = readFileSync(`/proc/${pid}/stat`, 'utf8').split(') ')[1]?.split(' ') ?? [];
  return (Number(fields[11]) + Number(fields[12])) / TICKS;
}

async function withServices<T>(relays: number, work: (hosted: readonly Hosted[]) => Promise<T>): Promise<T> {
  const folder = temporaryFolder();
  const hosted: Hosted[] = [];
  try {
    // The first process starts the database; the others connect to it.
    for (let place = 0; place < relays; place++) hosted.push(await host(folder));
    return await work(hosted);
  } finally {
    for (const one of hosted) await one.stop();
    rmSync(folder, { recursive: true, force: true });
  }
}

/** Percentile of the values. */
const percentile = (hundredth: number, values: readonly number[]): number =>
  [...values].sort((one, other) => one - other)[Math.floor((values.length * hundredth) / 100)] ?? Number.NaN;

interface Walk {
  readonly seen: readonly number[];
  /** Processor milliseconds per player and second. */
  readonly work: number;
  /** Delays of a 100 ms timer in milliseconds: how busy this machine is. */
  readonly late: readonly number[];
}

function walk(): Promise<Walk> {
  return withServices(RELAYS, async (hosted) => {
    const players = Math.ceil(PLAYERS / CROWDS);
    const crowds = Array.from({ length: CROWDS }, (_, place) => {
      const child = fork(path.join(path.dirname(process.argv[1] ?? ''), 'crowd.worker.mjs'));
      const { address, cert } = hosted[place % hosted.length]!;
      const order: CrowdOrder = {
        address,
        cert,
        players,
        first: place * players,
        rooms: ROOMS,
        seconds: SECONDS,
      };
      child.send(order);
      return child;
    });
    const hear = () =>
      Promise.all(crowds.map((child) => new Promise((resolve) => child.once('message', resolve))));
    await hear();
    const before = hosted.map(processorSeconds);
    const reports = hear() as Promise<CrowdReport[]>;
    for (const child of crowds) child.send('measure');
    const late: number[] = [];
    for (const end = performance.now() + SECONDS * 1000; performance.now() < end; ) {
      const begun = performance.now();
      await pause(100);
      late.push(performance.now() - begun - 100);
    }
    const spent = hosted.map((one, place) => processorSeconds(one) - before[place]!);
    const seen = (await reports).flatMap((report) => report.seen);
    const work = (spent.reduce((sum, part) => sum + part, 0) * 1000) / (players * CROWDS * SECONDS);
    return { seen, work, late };
  });
}

let walked: Promise<Walk> | null = null;
const walkOnce = () => {
  walked ??= walk();
  return walked;
};

/** Sections of a long game's save. Created once, so that creating them is not measured. */
function longSections(): object {
  const row = () => ({
    key: Math.random().toString(36).slice(2),
    at: [Math.random(), Math.random()],
    state: 'end',
  });
  return { scenes: Array.from({ length: Math.ceil(SAVE_LENGTH / 82) }, row) };
}

async function askWhileSaving(place: Hosted): Promise<{ readonly busy: number; readonly quiet: number }> {
  const accounts: { player: Player; seq: number }[] = [];
  const sections = longSections();
  const save = async (account: (typeof accounts)[number]) => {
    const { player, seq } = account;
    account.seq++;
    await ask(player.service, 'save', {
      id: player.character,
      save: { format: 1, info: { stamp: `${seq}` }, sections },
      seq,
    });
  };
  for (let at = 0; at < ACCOUNTS; at += 8) {
    await Promise.all(
      Array.from({ length: 8 }, async (_, one) => {
        const number = at + one;
        const from = `127.1.${number >> 8}.${number & 255}`;
        const account = { player: await newPlayer(place, `Saver${number}`, from), seq: 0 };
        await save(account);
        accounts.push(account);
      }),
    );
  }
  const measure = async () => {
    const times: number[] = [];
    for (let at = 0; at < 300; at++) {
      // Only the latest accounts still have open connections.
      const { player } = accounts.at(-1 - (at % ASKERS))!;
      const begun = performance.now();
      await ask(player.service, 'characters');
      times.push(performance.now() - begun);
      await pause(10);
    }
    return percentile(50, times);
  };
  const quiet = await measure();
  let next = 0;
  const saving = setInterval(
    () => void save(accounts[next++ % accounts.length]!).catch(() => {}),
    1000 / SAVES_A_SECOND,
  );
  const busy = await measure();
  clearInterval(saving);
  await pause(1000);
  return { busy, quiet };
}

export const figures: Figures = {
  async 'online: a pose until it is seen, 99 of 100'() {
    const { seen, late } = await walkOnce();
    return {
      value: percentile(99, seen),
      unit: 'ms',
      yardstick: percentile(99, late),
      yardstickIs: 'by how much a timer is late on this machine',
    };
  },

  async 'online: work for a player and second'() {
    const { work } = await walkOnce();
    const rows = Array.from({ length: Math.ceil(PLAYERS / ROOMS) }, (_, place) =>
      poseRow(`walker${place}`, { x: place / 7, y: 0, z: place / 3, a: 1, mv: 1, ts: 1e12 }),
    );
    return {
      value: work,
      unit: 'ms',
      yardstick: processorMs(200, () => {
        for (let bundle = 0; bundle < 10; bundle++) JSON.stringify(rows);
      }),
      yardstickIs: 'writing the ten bundles that a player gets in it',
    };
  },

  async 'online: a request while thousands save'() {
    const { busy, quiet } = await withServices(1, ([place]) => askWhileSaving(place!));
    return { value: busy, unit: 'ms', yardstick: quiet, yardstickIs: 'the same while nobody saves' };
  },
};
