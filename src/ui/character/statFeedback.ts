/** What a row of a stat answers to a press: it rises, sinks, or shakes its head. */

const EFFECTS = ['up', 'down', 'no'] as const;
export type StatEffect = (typeof EFFECTS)[number];

/** Milliseconds for which the mark of a change is seen. */
const STAYS = 700;

/** Begins anew however quickly one presses; every change leaves its own mark. */
export function statFeedback(row: HTMLElement | null, effect: StatEffect): void {
  if (!row) return;
  row.classList.remove(...EFFECTS);
  // Reading a length lets the browser forget the effect that was there.
  void row.offsetWidth;
  row.classList.add(effect);
  if (effect === 'no') return;
  const mark = document.createElement('i');
  mark.className = 'stat-mark';
  mark.ariaHidden = 'true';
  mark.textContent = effect === 'up' ? '+1' : '−1';
  row.append(mark);
  setTimeout(() => mark.remove(), STAYS);
}
