// Starts the application as players do: with the launcher, or directly in the game with --play.
import { buildAll, writeProvince } from './build.mjs';
import { installBrowser } from './install.mjs';
import { fail, run } from './steps.mjs';

async function prepare() {
  await buildAll();
  await installBrowser();
}

/** Also writes the sample province, while everything else is built. */
export async function prepareWithProvince() {
  await Promise.all([writeProvince(), prepare()]);
}

export function start(args, env = {}) {
  console.error('Opening the game.');
  return run(process.execPath, ['--enable-source-maps', 'build/shell/main.mjs', ...args], {
    env: { ...process.env, ...env },
  });
}

if (process.argv[1].endsWith('start.mjs')) {
  try {
    await prepare();
    await start(process.argv.slice(2));
  } catch (error) {
    fail(error);
  }
}
