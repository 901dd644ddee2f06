// The steps that the commands share. Each does nothing when its result is younger than all it is made from.
import { spawn } from 'node:child_process';
import { createHash } from 'node:crypto';
import { existsSync, mkdirSync, readdirSync, readFileSync, rmSync, statSync, writeFileSync } from 'node:fs';
import path from 'node:path';
import { fileURLToPath } from 'node:url';

export const root = path.dirname(path.dirname(fileURLToPath(import.meta.url)));

/** Runs a command in the project's folder; fails with its exit code. */
export function run(program, args, options = {}) {
  return new Promise((resolve, reject) => {
    const child = spawn(program, args, { cwd: root, stdio: 'inherit', ...options });
    child.on('error', reject);
    child.on('close', (code) => {
      if (code === 0) resolve();
      else reject(new Error(`${path.basename(program)} ${args.slice(0, 3).join(' ')} ended with ${code}`));
    });
  });
}

function fingerprint(sources) {
  const hash = createHash('sha1');
  for (const source of sources) {
    const full = path.join(root, source);
    if (!existsSync(full)) continue;
    const files = statSync(full).isDirectory() ? readdirSync(full, { recursive: true }).sort() : [''];
    for (const file of files) {
      const { mtimeMs, size } = statSync(path.join(full, file));
      hash.update(`${source}/${file} ${mtimeMs} ${size}\n`);
    }
  }
  return hash.digest('hex');
}

/** Does `work` unless it was done for exactly these sources before. */
export async function once(name, sources, work) {
  const stamp = path.join(root, 'build', 'stamps', name);
  const now = fingerprint(sources);
  if (existsSync(stamp) && readFileSync(stamp, 'utf8') === now) return;
  rmSync(stamp, { force: true });
  await work();
  mkdirSync(path.dirname(stamp), { recursive: true });
  writeFileSync(stamp, now);
}

const COMMON = ['package-lock.json', 'vite.config.ts'];

/** The sample province, a whole data folder: build/province. */
export async function writeProvince() {
  if (!existsSync(path.join(root, 'tools', 'province', 'main.ts'))) return;
  await once('province', [...COMMON, 'tools/province', 'src/assets', 'src/core'], () =>
    run(process.execPath, ['scripts/run.mjs', 'tools/province/main.ts', '--out', 'build/province']),
  );
}
