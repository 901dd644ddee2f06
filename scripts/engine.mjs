// The engine that ours is compared with. Downloaded only for that benchmark, and bundled into one script for the game's
// page.
import { existsSync, mkdirSync } from 'node:fs';
import path from 'node:path';
import { buildPageScript } from './pageScript.mjs';
import { root, run } from './steps.mjs';

const ENGINE = 'playcanvas@2.24.3';
const folder = path.join(root, 'build', 'engine');
const entry = path.join(folder, 'node_modules', 'playcanvas', 'build', 'playcanvas', 'src', 'index.js');

export async function prepareEngine() {
  mkdirSync(folder, { recursive: true });
  const options = ['--prefix', folder, '--no-audit', '--no-fund', '--ignore-scripts'];
  if (!existsSync(entry))
    await run('npm', ['install', ...options, ENGINE], { shell: process.platform === 'win32' });
  await buildPageScript('tools/bench/engine/page.ts', 'comparison', folder, { playcanvas: entry });
}
