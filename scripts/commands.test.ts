/*
 * Copies the scripts into a temporary folder without node_modules and runs them there as real
 * processes, as somebody would right after cloning. What counts is the exit status and the text on
 * stderr, and that no node_modules appeared. The tests share that one folder, so an installation
 * in the first would also fail the second.
 */
import { spawnSync } from 'node:child_process';
import { cpSync, existsSync, mkdtempSync, readFileSync, rmSync } from 'node:fs';
import os from 'node:os';
import path from 'node:path';
import { afterAll, beforeAll, expect, test } from 'vitest';

const clone = mkdtempSync(path.join(os.tmpdir(), 'corvel-clone-'));
beforeAll(() => {
  // Only what a command needs before it installs. A script that imports a package too early fails
  // here, because there is none.
  for (const part of ['scripts', 'package.json', 'app/runtime/browser'])
    cpSync(part, path.join(clone, part), { recursive: true });
});
afterAll(() => rmSync(clone, { recursive: true }));

const run = (args: readonly string[], env = process.env) =>
  spawnSync(process.execPath, args, { cwd: clone, encoding: 'utf8', env });

test('in a fresh clone, every command rejects an unknown option with its usage, before it installs anything', () => {
  const { scripts } = JSON.parse(readFileSync('package.json', 'utf8')) as { scripts: Record<string, string> };
  for (const [name, line] of Object.entries(scripts)) {
    // Drops the leading `node` of the line; run() puts the path of the running Node in its place.
    const [, ...args] = line.split(' ');
    const { status, stderr } = run([...args, '--nonsense']);
    expect([status, stderr]).toEqual([1, expect.stringContaining(`\n\nnpm run ${name}`)]);
  }
  expect(existsSync(path.join(clone, 'node_modules'))).toBe(false);
});

test('a missing browser is reported before anything is installed', () => {
  const { status, stderr } = run(['scripts/runCommand.mjs', 'play'], {
    ...process.env,
    CORVEL_BROWSER: '/nowhere',
  });
  expect([status, stderr]).toEqual([
    1,
    expect.stringContaining('needs an installed Chromium, Chrome or Edge'),
  ]);
  expect(existsSync(path.join(clone, 'node_modules'))).toBe(false);
});
