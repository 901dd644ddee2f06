/** Kills the updater at random moments, many times. */

import { fork } from 'node:child_process';
import {
  existsSync,
  mkdirSync,
  mkdtempSync,
  readdirSync,
  readFileSync,
  rmSync,
  writeFileSync,
} from 'node:fs';
import os from 'node:os';
import path from 'node:path';
import { expect, test } from 'vitest';
import { sha256 } from '../../app/updates/gameFormat';
import { openGameStore } from '../../app/updates/gameStore';
import { buildTool } from '../../scripts/run.mjs';
import { filesIn } from '../release/pack';
import { INSTALLED, installedSeed, pagesOf } from './storeLife/versions';

const KILLS = 200;
const PARALLEL = 4;

/** Starts a process that installs updates, and kills it within 100 ms. */
async function killOnce(program: string, folder: string): Promise<void> {
  const child = fork(program, [folder], { execArgv: [], stdio: ['ignore', 'ignore', 'inherit', 'ipc'] });
  const ended = new Promise<void>((resolve) => child.once('exit', () => resolve()));
  await new Promise<void>((resolve) => child.once('message', () => resolve()));
  await new Promise((resolve) => setTimeout(resolve, Math.random() * 100));
  expect(child.exitCode).toBeNull();
  child.kill('SIGKILL');
  await ended;
}

async function killUpdates(program: string, kills: number): Promise<Set<string>> {
  const folder = mkdtempSync(path.join(os.tmpdir(), 'corvel-life-'));
  const dist = path.join(folder, 'dist');
  const others = ['Saves/SAVE1/SaveData.txt', 'Game/videos/holiday.txt', 'Game/v1.txt'];
  const write = (name: string, bytes: string | Uint8Array) => {
    mkdirSync(path.dirname(path.join(folder, name)), { recursive: true });
    writeFileSync(path.join(folder, name), bytes);
  };
  for (const name of others) write(name, name);
  for (const [name, bytes] of pagesOf(INSTALLED)) write(`dist/${name}`, bytes);
  const installed = [...filesIn(dist)].map(([name, bytes]) => [name, sha256(bytes)]);

  const played = new Set<string>();
  for (let kill = 0; kill < kills; kill++) {
    await killOnce(program, folder);
    const store = openGameStore({ root: path.join(folder, 'Game'), dist, seed: installedSeed() });
    store.startup();
    const version = store.version();
    played.add(version);
    for (const [name, bytes] of pagesOf(version)) {
      const file = store.active() ? store.resolve(name) : path.join(dist, name);
      if (!file || !readFileSync(file).equals(bytes)) throw new Error(`v${version} has no whole ${name}`);
    }
  }
  expect(others.filter((name) => readFileSync(path.join(folder, name), 'utf8') !== name)).toEqual([]);
  expect([...filesIn(dist)].map(([name, bytes]) => [name, sha256(bytes)])).toEqual(installed);
  expect(readdirSync(folder).sort()).toEqual(['Game', 'Saves', 'dist']);
  expect(existsSync(path.join(folder, 'Game', 'state.json'))).toBe(true);
  rmSync(folder, { recursive: true, force: true });
  return played;
}

test('killed at any moment of an update, the next start has a complete version', {
  timeout: 300_000,
}, async () => {
  const program: string = await buildTool('tools/live/storeLife/main.ts');
  const lives = await Promise.all(
    Array.from({ length: PARALLEL }, () => killUpdates(program, KILLS / PARALLEL)),
  );
  // Updates still succeeded in between.
  for (const played of lives) expect(played.size).toBeGreaterThan(KILLS / PARALLEL / 10);
});
