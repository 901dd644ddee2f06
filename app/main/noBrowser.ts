/** If the game cannot open its own window, shows the reason in the player's browser. */

import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import { openWithSystem } from '../runtime/browser/places';
import { currentLanguage, translated } from '../words';

const STYLE = `
body { max-width: 34rem; margin: 12vh auto; padding: 0 1.5rem; background: #0a0c11; color: #e6d4ab; font: 1.1rem/1.5 system-ui, sans-serif; }
a { color: #e0a84c; }`;
const CHROME = '<a href="https://www.google.com/chrome/">Chrome</a>';
const EDGE = '<a href="https://www.microsoft.com/edge">Edge</a>';
/** Time for the browser to start and request the page. */
const REQUEST_TIMEOUT_MS = 30_000;

/** HTML. */
interface BrowserMessage {
  readonly title: string;
  readonly why: string;
  readonly what: string;
}

export const NO_BROWSER_WORDS: BrowserMessage = {
  title: 'One thing is missing',
  why: 'CVO Zuvuvu plays in a window of Chromium, Chrome or Edge, and none of them was found on this computer.',
  what: `Install ${CHROME} or ${EDGE}, or take Chromium from your system's own software shop. Then start the game again.`,
};

/** For a window that did not open. */
export function noWindowWords(why: string): BrowserMessage {
  const text = why.replaceAll('&', '&amp;').replaceAll('<', '&lt;');
  return { title: 'The game window could not be opened', why: text, what: '' };
}

/**
 * Resolves once the page has been requested. Served over HTTP, because some browsers may not read the
 * player's files.
 */
export async function showInPlayersBrowser(
  told: BrowserMessage,
  open: (address: string) => void = openWithSystem,
): Promise<void> {
  const { title, why, what } = translated(told);
  const page = `<!doctype html>
<html lang="${currentLanguage()}">
  <meta charset="utf-8" />
  <title>CVO Zuvuvu</title>
  <style>${STYLE}</style>
  <h1>${title}</h1>
  <p>${why}</p>
  <p>${what}</p>
</html>
`;
  const server = createServer();
  await new Promise<void>((resolve) => {
    server.on('request', (_, response) => {
      response.writeHead(200, { 'content-type': 'text/html; charset=utf-8', connection: 'close' });
      response.end(page, resolve);
    });
    server.listen(0, '127.0.0.1', () => open(`http://127.0.0.1:${(server.address() as AddressInfo).port}/`));
    setTimeout(resolve, REQUEST_TIMEOUT_MS).unref();
  });
  server.close();
}
