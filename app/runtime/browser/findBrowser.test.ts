/*
 * Checks where browsers are searched for and which candidate wins. The second test keeps one
 * temporary folder as its whole PATH and changes the files in it step by step, so each expectation
 * depends on the steps before it.
 */
import { chmodSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import os from 'node:os';
import path from 'node:path';
import { expect, test } from 'vitest';
import { browserPlaces, findBrowser } from './findBrowser.mjs';

test.each([
  ['win32', { ProgramFiles: 'C:\\Programme' }, 'C:\\Programme\\Google\\Chrome\\Application\\chrome.exe'],
  ['darwin', { HOME: '/Users/a' }, '/Users/a/Applications/Chromium.app/Contents/MacOS/Chromium'],
  ['linux', { PATH: '/usr/bin::/opt/bin' }, '/opt/bin/google-chrome'],
])('on %s the usual places are searched', (platform, env, place) => {
  // The Linux case has an empty entry between its two colons, which is skipped, and the search
  // goes on to `/opt/bin`.
  expect(browserPlaces(platform, env)).toContain(place);
});

test('a browser given by the setting is the only candidate, and must be executable', () => {
  const folder = mkdtempSync(path.join(os.tmpdir(), 'corvel-browser-'));
  const program = path.join(folder, 'chromium');
  writeFileSync(program, '');
  const found = (env: Record<string, string>) => findBrowser('linux', { PATH: folder, ...env });
  expect(found({})).toBeNull();
  chmodSync(program, 0o755);
  expect(found({})).toBe(program);
  // The executable in PATH is not used instead: a wrong setting gives null.
  expect(found({ CORVEL_BROWSER: '/nowhere/chrome' })).toBeNull();

  // A snap's browser cannot access the player's files.
  writeFileSync(program, '#!/bin/sh\nexec /snap/bin/chromium "$@"');
  // A snap is still returned while it is the only browser.
  expect(found({})).toBe(program);
  const other = path.join(folder, 'google-chrome');
  writeFileSync(other, '', { mode: 0o755 });
  expect(found({})).toBe(other);
  rmSync(folder, { recursive: true });
});
