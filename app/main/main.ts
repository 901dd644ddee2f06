/** The application as it is started. */

import { existsSync, readFileSync } from 'node:fs';
import path from 'node:path';
import { fileURLToPath } from 'node:url';
import { BrowserRuntime } from '../runtime/browser/browserRuntime';
import { findBrowser, NO_BROWSER } from '../runtime/browser/findBrowser';
import { applicationData, openWithSystem } from '../runtime/browser/places';
import { speakAsPlayed } from './language';
import { writeNoBrowserPage } from './noBrowser';
import { storageRootOf } from './shell';
import { startShell } from './start';
import { forgetEarlierCopies } from './unpacked';

const appFolder = path.dirname(fileURLToPath(import.meta.url));

/** What the build says of this copy. */
const copy = JSON.parse(readFileSync(path.join(appFolder, 'package.json'), 'utf8')) as {
  readonly version: string;
  readonly releaseService?: string;
  readonly releaseKey?: string;
};

const locale = Intl.DateTimeFormat().resolvedOptions().locale;
const program = findBrowser();
if (program === null) {
  console.error(NO_BROWSER);
  // Whoever started it with a double click reads no console.
  if (!process.stderr.isTTY) {
    const storageRoot = storageRootOf(applicationData(), process.env);
    speakAsPlayed(storageRoot, locale);
    openWithSystem(writeNoBrowserPage(storageRoot));
  }
  process.exit(1);
}

const runtime = new BrowserRuntime({
  program,
  headless: Boolean(process.env['CORVEL_HEADLESS']),
  facts: {
    platform: process.platform,
    appFolder,
    appVersion: copy.version,
    // A copy made to be handed on has its pages and their index beside it.
    packaged: existsSync(path.join(appFolder, 'game-seed.json')) && existsSync(path.join(appFolder, 'dist')),
    locale,
    arguments: process.argv.slice(2),
    engine: { name: 'node', version: process.versions.node },
  },
  ended: () => process.exit(),
});

/** Asks the player about their progress, unless the system insists. */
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
    // Whom a copy trusts was settled when it was made.
    env: {
      CORVEL_RELEASE_SERVICE: copy.releaseService,
      ...process.env,
      CORVEL_RELEASE_KEY: copy.releaseKey,
    },
  });
  const unpacked = process.env['CORVEL_UNPACKED'];
  if (!shell) await runtime.end();
  else if (unpacked) forgetEarlierCopies(unpacked);
} catch (error) {
  // A window that was ended while it opened is no fault.
  if (!asked) {
    console.error(error instanceof Error ? error.message : error);
    process.exitCode = 1;
  }
  await runtime.end();
}
