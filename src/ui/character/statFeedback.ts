/** The animation of a stat's row: picked, raised, lowered or refused. */

const EFFECTS = ['pick', 'up', 'down', 'no'] as const;
export type StatEffect = (typeof EFFECTS)[number];

/** Milliseconds for which the mark of a change is shown. */
const MARK_MS = 700;

/** Restarts the animation every time, and adds a mark for each change. */
export function statFeedback(row: HTMLElement | null, effect: StatEffect): void {
  if (!row) return;
  row.classList.remove(...EFFECTS);
  // Reading a length forces a reflow; without it the browser would not restart the animation.
  void row.offsetWidth;
  row.classList.add(effect);
  if (effect === 'pick' || effect === 'no') return;
  const mark = document.createElement('i');
  mark.className = 'stat-mark';
  mark.ariaHidden = 'true';
  mark.textContent = effect === 'up' ? '+1' : '−1';
  row.append(mark);
  setTimeout(() => mark.remove(), MARK_MS);
}
