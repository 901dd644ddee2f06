/** A line about a new version that is ready or available. It disappears after a while. */

import './updateLine.css';
import type { UpdateLine } from '../core/shell';
import { t } from '../text/textManager';

const SHOW_MS = 15_000;

let shown: HTMLElement | null = null;

export function showUpdateLine({ version, manual }: UpdateLine): void {
  shown?.remove();
  const line = document.createElement('p');
  line.className = 'update-line';
  line.setAttribute('role', 'status');
  line.textContent = t(manual ? 'hud.update.byHand' : 'hud.update.ready', { version });
  document.body.append(line);
  shown = line;
  setTimeout(() => line.remove(), SHOW_MS);
}
