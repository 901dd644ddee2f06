/** The application's entry point. */

import { existsSync, readFileSync } from 'node:fs';
import path from 'node:path';
import { fileURLToPath } from 'node:url';
import { BrowserRuntime } from '../runtime/browser/browserRuntime';
import { findBrowser, NO_BROWSER } from '../runtime/browser/findBrowser';
import { applicationData } from '../runtime/browser/places';
import { applyGameLanguage } from './language';
import { NO_BROWSER_WORDS, noWindowWords, showInPlayersBrowser } from './noBrowser';
import { storageRootOf } from './shell';
import { startShell } from './start';
import { deleteEarlierCopies } from './unpacked';

const appFolder = path.dirname(fileURLToPath(import.meta.url));

/** Properties that the build has written. */
const copy = JSON.parse(readFileSync(path.join(appFolder, 'package.json'), 'utf8')) as {
  readonly version: string;
  readonly releaseService?: string;
  readonly releaseKey?: string;
};

const locale = Intl.DateTimeFormat().resolvedOptions().locale;
const headless = Boolean(process.env['CORVEL_HEADLESS']);
/** A player who started it by double click sees no console. */
const hasNoConsole = !process.stderr.isTTY && !headless;
const program = findBrowser();
if (program === null) {
  console.error(NO_BROWSER);
  applyGameLanguage(storageRootOf(applicationData(), process.env), locale);
  if (hasNoConsole) await showInPlayersBrowser(NO_BROWSER_WORDS);
  process.exit(1);
}

const runtime = new BrowserRuntime({
  program,
  headless,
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
  ended: () => process.exit(),
});

// Otherwise Node.js would end the process, and unsaved progress would be lost.
process.on('unhandledRejection', (error) => console.error('[shell] background work failed:', error));

/** The first signal asks the player about unsaved progress, the second ends at once. */
let asked = false;
for (const signal of ['SIGINT', 'SIGTERM'] as const) {
  process.on(signal, () => {
    if (asked) void runtime.end();
    else runtime.quit();
    asked = true;
  });
}

try {
  const shell = await startShell(runtime, {
    // The release key is fixed by the build and cannot be overridden.
    env: {
      CORVEL_RELEASE_SERVICE: copy.releaseService,
      ...process.env,
      CORVEL_RELEASE_KEY: copy.releaseKey,
    },
  });
  const unpacked = process.env['CORVEL_UNPACKED'];
  if (!shell) await runtime.end();
  else if (unpacked) deleteEarlierCopies(unpacked);
} catch (error) {
  // Not an error if the window was closed while it opened.
  if (!asked) {
    const why = error instanceof Error ? error.message : String(error);
    console.error(why);
    process.exitCode = 1;
    if (hasNoConsole) await showInPlayersBrowser(noWindowWords(why));
  }
  await runtime.end();
}
