// Starts the game, and builds what is missing: npm run play
// On a fresh clone the window opens first and shows the progress.
import { setTimeout as pause } from 'node:timers/promises';
import { buildShell, buildSite, writeProvince } from './build.mjs';
import { start } from './start.mjs';
import { fail, run, stopAll } from './steps.mjs';

/** If everything else is built by then, the game opens at once. */
const SOON_MS = 1000;

try {
  await buildShell();
  // Does nothing if a data folder is already chosen.
  await run(process.execPath, ['build/shell/useSample.mjs', 'build/province']);

  let game;
  let share = 0;
  const tell = (message) => game?.connected && game.send(message);
  const work = Promise.all([
    buildSite(),
    writeProvince((done) => {
      share = done;
      tell({ share });
    }),
  ]);
  const isReady = await Promise.race([work.then(() => true), pause(SOON_MS, false)]);
  const args = ['--play', ...process.argv.slice(2)];
  if (isReady) await start(args);
  else {
    work.then(
      () => tell({ isReady: true }),
      (error) => tell({ failed: error.message }),
    );
    await start(args, { CORVEL_PREPARING: '1' }, (child) => {
      game = child;
      tell({ share });
    });
  }
  // If the player has closed the window early, the rest is still being built.
  stopAll();
  process.exit();
} catch (error) {
  fail(error);
}
