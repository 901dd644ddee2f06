/** Opens an empty page of a browser without a window, to run a script in it. */

import { mkdtempSync, readFileSync } from 'node:fs';
import os from 'node:os';
import path from 'node:path';
import { BrowserProcess } from '../../../app/runtime/browser/browserProcess';
import type { Session } from '../../../app/runtime/browser/devtools';
import { findBrowser, NO_BROWSER } from '../../../app/runtime/browser/findBrowser.mjs';
import { value } from '../../drive/app';
import { removeFolder } from '../../drive/removeFolder';

const PATIENCE_MS = 60_000;

/** Evaluates the script in a page, and calls `work` with the page. */
export async function withScript<T>(script: string, work: (page: Session) => Promise<T>): Promise<T> {
  // Looked for before the profile folder is made, so that a missing browser leaves nothing behind.
  const program = findBrowser();
  if (program === null) throw new Error(NO_BROWSER);
  const profile = mkdtempSync(path.join(os.tmpdir(), 'corvel-bench-'));
  const browser = new BrowserProcess({
    program,
    profile,
    headless: true,
    switches: ['about:blank'],
    patience: PATIENCE_MS,
  });
  const root = browser.devtools.session();
  try {
    // The listener must be in place before `Target.setAutoAttach` is sent, or the event for the
    // page that is already open could be missed. Targets of other types are ignored.
    const attached = new Promise<Session>((resolve) => {
      root.on('Target.attachedToTarget', ({ sessionId, targetInfo }) => {
        if (targetInfo.type === 'page') resolve(browser.devtools.session(sessionId));
      });
    });
    await root.send('Target.setAutoAttach', {
      autoAttach: true,
      waitForDebuggerOnStart: false,
      flatten: true,
    });
    // Without the race, a browser that fails to start would leave this waiting for a page that
    // never comes.
    const page = await Promise.race([attached, browser.failed]);
    // The trailing `;0` makes the evaluation return a plain number instead of whatever the script
    // ends with.
    await value(page, `${readFileSync(script, 'utf8')};0`);
    return await work(page);
  } finally {
    // Asks the browser to close and kills it if the request fails. The profile is removed only
    // after the process has ended, since a running browser still uses its files.
    await root.send('Browser.close', {}).catch(() => browser.kill());
    await browser.ended;
    removeFolder(profile);
  }
}
