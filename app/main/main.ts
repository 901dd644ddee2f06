/** The application as it is started. */

import { existsSync, readFileSync } from 'node:fs';
import path from 'node:path';
import { fileURLToPath } from 'node:url';
import { BrowserRuntime } from '../runtime/browser/browserRuntime';
import { findBrowser, NO_BROWSER } from '../runtime/browser/findBrowser';
import { startShell } from './start';

const appFolder = path.dirname(fileURLToPath(import.meta.url));

/** What the build says of this copy. */
const copy = JSON.parse(readFileSync(path.join(appFolder, 'package.json'), 'utf8')) as {
  readonly version: string;
  readonly releaseService?: string;
};

const program = findBrowser();
if (program === null) {
  console.error(NO_BROWSER);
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
    arguments: process.argv.slice(2),
    engine: { name: 'node', version: process.versions.node },
  },
});
runtime.onQuit(() => process.exit());
for (const signal of ['SIGINT', 'SIGTERM'] as const) process.on(signal, () => runtime.quit());

try {
  const shell = await startShell(runtime, {
    env: { CORVEL_RELEASE_SERVICE: copy.releaseService, ...process.env },
  });
  if (!shell) process.exit();
} catch (error) {
  console.error(error instanceof Error ? error.message : error);
  process.exit(1);
}
