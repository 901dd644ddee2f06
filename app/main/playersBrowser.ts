/** If the game cannot open its own window, shows the reason in the player's browser. */

import { spawnSync } from 'node:child_process';
import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import { openWithSystem } from '../runtime/browser/places';
import type { StartProblem } from '../runtime/startError';
import { currentLanguage, translated } from '../words';

const STYLE = `
body { max-width: 34rem; margin: 12vh auto; padding: 0 1.5rem; background: #0a0c11; color: #e6d4ab; font: 1.1rem/1.5 system-ui, sans-serif; }
a { color: #e0a84c; }`;
const LINKS: Readonly<Record<string, string>> = {
  Chrome: 'https://www.google.com/chrome/',
  Edge: 'https://www.microsoft.com/edge',
};
/** Time for the browser to start and request the page. */
const REQUEST_TIMEOUT_MS = 30_000;

/** Escapes the text and links the browsers that it names. */
function paragraph(text: string): string {
  const html = text.replaceAll('&', '&amp;').replaceAll('<', '&lt;');
  return `<p>${html.replace(/\b(Chrome|Edge)\b/g, (name) => `<a href="${LINKS[name]}">${name}</a>`)}</p>`;
}

/** Programs for Linux desktops without any browser. The text follows as the last argument. */
const DIALOGS = [
  ['zenity', '--error', '--no-markup', '--text'],
  ['kdialog', '--error'],
  ['xmessage', '-center'],
] as const;

function showDialog({ message, detail }: StartProblem): void {
  for (const [program, ...args] of DIALOGS) {
    const { error } = spawnSync(program, [...args, `${message}\n\n${detail}`], { stdio: 'ignore' });
    if (!error) return;
  }
}

/**
 * Resolves once the page has been requested. Served over HTTP, because some browsers may not read the
 * player's files.
 */
export async function showInPlayersBrowser(
  problem: StartProblem,
  open: (address: string, failed: () => void) => void = openWithSystem,
): Promise<void> {
  const told = translated(problem);
  const { message, detail } = told;
  const page = `<!doctype html>
<html lang="${currentLanguage()}">
  <meta charset="utf-8" />
  <title>CVO Zuvuvu</title>
  <style>${STYLE}</style>
  <h1>${message}</h1>
  ${detail.split('\n').map(paragraph).join('\n  ')}
</html>
`;
  const server = createServer();
  await new Promise<void>((resolve) => {
    server.on('request', (_, response) => {
      response.writeHead(200, { 'content-type': 'text/html; charset=utf-8', connection: 'close' });
      response.end(page, resolve);
    });
    server.listen(0, '127.0.0.1', () => {
      open(`http://127.0.0.1:${(server.address() as AddressInfo).port}/`, () => {
        showDialog(told);
        resolve();
      });
    });
    setTimeout(resolve, REQUEST_TIMEOUT_MS).unref();
  });
  server.close();
}
