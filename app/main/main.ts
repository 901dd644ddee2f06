/** The application's entry point. */

import { existsSync, readFileSync } from 'node:fs';
import path from 'node:path';
import { fileURLToPath } from 'node:url';
import { BrowserRuntime } from '../runtime/browser/browserRuntime';
import { findBrowser } from '../runtime/browser/findBrowser.mjs';
import { applicationData } from '../runtime/browser/places';
import { START_PROBLEMS, StartError } from '../runtime/startError';
import { copiesRoot } from '../updates/copies';
import { CopyUpdater } from '../updates/copyUpdater';
import { showFailedStart } from './failedStart';
import { applyGameLanguage } from './language';
import { preparationOf } from './preparation';
import { reportStart } from './reportStart';
import { startShell } from './start';
import { storageRootOf } from './storageRoot';
import { deleteEarlierCopies } from './unpacked';

const appFolder = path.dirname(fileURLToPath(import.meta.url));

/** Properties that the build has written. */
const copy = JSON.parse(readFileSync(path.join(appFolder, 'package.json'), 'utf8')) as {
  readonly version: string;
  readonly releaseService?: string;
  readonly releaseKey?: string;
};

const env = {
  CORVEL_RELEASE_SERVICE: copy.releaseService,
  ...process.env,
  // Fixed by the build: it cannot be overridden.
  CORVEL_RELEASE_KEY: copy.releaseKey,
};
const storageRoot = storageRootOf(applicationData(), env);
const locale = Intl.DateTimeFormat().resolvedOptions().locale;
applyGameLanguage(storageRoot, locale);

const program = findBrowser();
if (program === null) {
  reportStart();
  await showFailedStart({ runtime: null, storageRoot, env }, new StartError(START_PROBLEMS.noBrowser));
  process.exit();
}

const runtime = new BrowserRuntime({
  program,
  headless: Boolean(process.env['CORVEL_HEADLESS']),
  facts: {
    platform: process.platform,
    appFolder,
    appVersion: copy.version,
    // A distributed copy contains its pages and their index.
    packaged: existsSync(path.join(appFolder, 'game-seed.json')) && existsSync(path.join(appFolder, 'dist')),
    locale,
    arguments: process.argv.slice(2),
    engine: { name: 'node', version: process.versions.node },
  },
  ended() {
    updater?.restart();
    process.exit();
  },
});

const service = env['CORVEL_RELEASE_SERVICE'];
const updater =
  runtime.facts.packaged && service
    ? new CopyUpdater({
        facts: runtime.facts,
        service,
        key: copy.releaseKey ?? null,
        root: copiesRoot(process.env),
        gameFolder: path.join(storageRoot, 'Game'),
        startChild: (module, events) => runtime.startChild(module, events),
        quit: () => runtime.quit(),
      })
    : null;
runtime.updater = updater;

// Otherwise Node.js would end the process, and unsaved progress would be lost.
process.on('unhandledRejection', (error) => console.error('[shell] background work failed:', error));
// The terminal may be closed while the game plays. Then writing to it fails.
for (const stream of [process.stdout, process.stderr]) stream.on('error', () => {});

/** The first signal asks the player about unsaved progress, the second ends at once. */
let asked = false;
for (const signal of ['SIGINT', 'SIGTERM'] as const) {
  process.on(signal, () => {
    if (asked) void runtime.end();
    else runtime.quit();
    asked = true;
  });
}
// The terminal was closed. That may send several signals.
process.on('SIGHUP', () => runtime.quit());

try {
  const shell = await startShell(runtime, { env, preparation: preparationOf(env) });
  reportStart();
  const unpacked = process.env['CORVEL_UNPACKED'];
  if (!shell) await runtime.end();
  else if (unpacked) deleteEarlierCopies(unpacked);
} catch (error) {
  reportStart();
  // Not an error if the window was closed while it opened.
  if (!asked) await showFailedStart({ runtime, storageRoot, env }, error);
  await runtime.end();
}
