/** Shows uncaught errors on the page, so that players can copy them into a report. */

import { errorText } from './errorText';

let sheet: HTMLElement | null = null;
/** An error inside a frame repeats with every frame: show it once. */
const shown = new Set<string>();
const MAX_SHOWN = 50;

function show(text: string): void {
  if (shown.has(text) || shown.size >= MAX_SHOWN) return;
  shown.add(text);
  if (!sheet) {
    sheet = document.createElement('details');
    sheet.style.cssText =
      'position:fixed;left:8px;bottom:8px;z-index:99;max-width:80vw;max-height:40vh;overflow:auto;padding:6px 10px;' +
      'background:#1c1712;color:#e8d9b5;font:12px monospace;white-space:pre-wrap;user-select:text;cursor:text';
    sheet.append(document.createElement('summary'));
    document.body.append(sheet);
  }
  sheet.firstElementChild!.textContent = text.split('\n', 1)[0]!;
  sheet.append(`${text}\n\n`);
}

export function reportErrors(): void {
  addEventListener('error', (event) => show(errorText(event.error, event)));
  addEventListener('unhandledrejection', (event) => show(errorText(event.reason)));
}
