// Helpers that the commands share.
import { spawn } from 'node:child_process';
import { createHash } from 'node:crypto';
import { existsSync, mkdirSync, readdirSync, readFileSync, rmSync, statSync, writeFileSync } from 'node:fs';
import path from 'node:path';
import { fileURLToPath } from 'node:url';

export const root = path.dirname(path.dirname(fileURLToPath(import.meta.url)));

const running = new Set();

/**
 * Runs a command in the project's folder. Rejects if its exit code is not 0. With `started` the command can exchange
 * messages with this process.
 */
export function run(program, args, { started, ...options } = {}) {
  return new Promise((resolve, reject) => {
    const stdio = ['inherit', 'inherit', 'inherit', ...(started ? ['ipc'] : [])];
    const child = spawn(program, args, { cwd: root, stdio, ...options });
    running.add(child);
    started?.(child);
    child.on('error', reject);
    child.on('close', (code) => {
      running.delete(child);
      if (code === 0) resolve();
      else reject(new Error(`${path.basename(program)} ${args.slice(0, 3).join(' ')} ended with ${code}`));
    });
  });
}

/** Stops all commands that still run. */
export function stopAll() {
  for (const child of running) child.kill();
}

/** Prints the error's message, and ends this process and all commands that it runs. */
export function fail(error) {
  stopAll();
  console.error(error.message);
  // Otherwise other work could go on and start more commands.
  process.exit(1);
}

/** All files and folders below a folder, without hidden ones: editors keep links to nowhere beside open files. */
export function filesBelow(folder) {
  return readdirSync(folder, { recursive: true }).filter((name) => !path.basename(name).startsWith('.'));
}

/** A hash that changes with any of the files, or any file inside the folders. */
export function hashOfFiles(sources) {
  const hash = createHash('sha1');
  for (const source of sources) {
    const full = path.join(root, source);
    if (!existsSync(full)) continue;
    const files = statSync(full).isDirectory() ? filesBelow(full).sort() : [''];
    for (const file of files) {
      const found = statSync(path.join(full, file), { throwIfNoEntry: false });
      // A link to nowhere.
      if (!found) continue;
      const { mtimeMs, size } = found;
      hash.update(`${source}/${file} ${mtimeMs} ${size}\n`);
    }
  }
  return hash.digest('hex');
}

/** Skips `work` if it has succeeded before with the same `state`. */
export async function runIfChanged(name, state, work) {
  const stamp = path.join(root, 'build', 'stamps', name);
  if (existsSync(stamp) && readFileSync(stamp, 'utf8') === state) return;
  rmSync(stamp, { force: true });
  await work();
  mkdirSync(path.dirname(stamp), { recursive: true });
  writeFileSync(stamp, state);
}
