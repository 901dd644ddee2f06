/** For players whose computer has no browser that can show the game: a page for the one they have. */

import { writeFileSync } from 'node:fs';
import path from 'node:path';
import { makeFolder } from '../lib/wholeFile';
import { currentLanguage, translated } from '../words';

const STYLE = `
body { max-width: 34rem; margin: 12vh auto; padding: 0 1.5rem; background: #0a0c11; color: #e6d4ab; font: 1.1rem/1.5 system-ui, sans-serif; }
a { color: #e0a84c; }`;
const CHROME = '<a href="https://www.google.com/chrome/">Chrome</a>';
const EDGE = '<a href="https://www.microsoft.com/edge">Edge</a>';

export const NO_BROWSER_WORDS = {
  title: 'One thing is missing',
  why: 'CVO Zuvuvu plays in a window of Chromium, Chrome or Edge, and none of them was found on this computer.',
  what: `Install ${CHROME} or ${EDGE}, or take Chromium from your system's own software shop. Then start the game again.`,
};

/** Answers the page's file. */
export function writeNoBrowserPage(storageRoot: string): string {
  const { title, why, what } = translated(NO_BROWSER_WORDS);
  const file = path.join(storageRoot, 'noBrowser.html');
  makeFolder(storageRoot);
  writeFileSync(
    file,
    `<!doctype html>
<html lang="${currentLanguage()}">
  <meta charset="utf-8" />
  <title>CVO Zuvuvu</title>
  <style>${STYLE}</style>
  <h1>${title}</h1>
  <p>${why}</p>
  <p>${what}</p>
</html>
`,
  );
  return file;
}
