/** A newer version is ready, or out: one line over whatever is on the screen, which goes by itself. */

import './updateLine.css';
import type { UpdateLine } from '../core/shell';
import { t } from '../text/textManager';

const STAYS_MS = 15_000;

let shown: HTMLElement | null = null;

export function showUpdateLine({ version, manual }: UpdateLine): void {
  shown?.remove();
  const line = document.createElement('p');
  line.className = 'update-line';
  line.setAttribute('role', 'status');
  line.textContent = t(manual ? 'hud.update.byHand' : 'hud.update.ready', { version });
  document.body.append(line);
  shown = line;
  setTimeout(() => line.remove(), STAYS_MS);
}
