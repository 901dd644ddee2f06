/** A line about a new version that is ready or available. It disappears after a while. */

import './updateLine.css';
import type { UpdateLine } from '../core/shell';
import { t } from '../text/textManager';

const SHOW_MS = 15_000;

let shown: HTMLElement | null = null;
let last: string | null = null;

/** The last line about a new version; null if there was none. */
export const lastUpdateLine = (): string | null => last;

export function showUpdateLine({ version, manual }: UpdateLine): void {
  last = t(manual ? 'hud.update.byHand' : 'hud.update.ready', { version });
  shown?.remove();
  const line = document.createElement('p');
  line.className = 'update-line';
  line.setAttribute('role', 'status');
  line.textContent = last;
  document.body.append(line);
  shown = line;
  setTimeout(() => line.remove(), SHOW_MS);
}
