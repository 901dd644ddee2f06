// Starts the application as players do: with the launcher, or directly in the game with --play.
import { buildAll, writeProvince } from './build.mjs';
import { fail, run } from './steps.mjs';

/** Also writes the sample province, while everything else is built. */
export async function prepareWithProvince() {
  await Promise.all([writeProvince(), buildAll()]);
}

/** `started` gets the process, to exchange messages with it. */
export function start(args, env = {}, started = undefined) {
  console.error('Opening the game.');
  return run(process.execPath, ['--enable-source-maps', 'build/shell/main.mjs', ...args], {
    env: { ...process.env, ...env },
    started,
  });
}

if (process.argv[1].endsWith('start.mjs')) {
  try {
    await buildAll();
    await start(process.argv.slice(2));
  } catch (error) {
    fail(error);
  }
}
