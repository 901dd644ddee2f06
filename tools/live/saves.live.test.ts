/** Kills the whole application while it saves. */

import { fork } from 'node:child_process';
import { mkdtempSync, readFileSync, rmSync } from 'node:fs';
import os from 'node:os';
import path from 'node:path';
import { expect, test } from 'vitest';
import { createFileStorage } from '../../app/lib/fileStorage';
import { buildTool } from '../../scripts/run.mjs';
import { readSave, SaveSlots } from '../../src/systems/saves/saveSlots';
import { readShotStamp } from '../../src/systems/saves/thumbnail';
import { until } from '../drive/app';

const SAVES = 100;

/** Lets the application save for about two seconds, then kills it. */
async function killOnce(program: string, folder: string): Promise<void> {
  const child = fork(program, [folder], { execArgv: [], stdio: ['ignore', 'ignore', 'inherit', 'ipc'] });
  const ended = new Promise<void>((resolve) => child.once('exit', () => resolve()));
  await new Promise<void>((resolve) => child.once('message', () => resolve()));
  await new Promise((resolve) => setTimeout(resolve, 1800 + Math.random() * 500));
  expect(child.exitCode).toBeNull();
  child.kill('SIGKILL');
  await ended;
}

test('killed at any moment, the save is the old or the new one, and its title and screenshot belong to it', async () => {
  const program: string = await buildTool('tools/live/saveLife/main.ts');
  const folder = mkdtempSync(path.join(os.tmpdir(), 'corvel-saves-'));
  let written = 0;
  while (written < SAVES) {
    await killOnce(program, folder);
    const answer = readSave(readFileSync(path.join(folder, 'Saves/SAVE0/SaveData.txt'), 'utf8'));
    if (!answer.ok) throw new Error(`after ${written} saves: the save is ${answer.fault}`);
    const { info, sections } = answer.save;
    expect(Number(sections['count'])).toBeGreaterThan(written);
    written = Number(sections['count']);
    expect(new Set(String(sections['long']))).toEqual(new Set([String(written % 10)]));
    // Read as the next start does.
    const slots = new SaveSlots(createFileStorage(folder));
    const [entry] = slots.list();
    expect(entry).toEqual({ slot: 0, info });
    expect([undefined, info.stamp]).toContain(readShotStamp(slots.shot(entry!) ?? ''));
    const title = readFileSync(path.join(folder, 'Saves/SAVE0/SaveInfo.txt'), 'utf8');
    expect(JSON.parse(title).stamp).toBe(info.stamp);
  }
  // The last browser may run and write for a moment after its application was killed.
  await until('the browser to let go of its folder', () => {
    try {
      rmSync(folder, { recursive: true, force: true });
      return true;
    } catch {
      return undefined;
    }
  });
}, 120_000);
