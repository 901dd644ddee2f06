/** What hands without keys miss in the window on top: controls to which a pad's cross never leads, or too small for a finger. */

import { domDoorUi } from '../../ui/parts/pad/menuPad';
import { type Direction, nextFocus } from '../../ui/parts/pad/padWalk';

const DIRECTIONS: readonly Direction[] = ['up', 'down', 'left', 'right'];
/** Pixels of a finger's least target. */
const FINGER = 20;

const nameOf = (control: HTMLElement): string =>
  (control.getAttribute('aria-label') ?? control.textContent ?? '').trim() || control.outerHTML.slice(0, 80);

export async function missedByHands(): Promise<readonly string[]> {
  const ui = domDoorUi(document);
  const seen = new Set<HTMLElement>();
  const start = ui.active() ?? ui.candidates()[0]?.control;
  const reached = new Set(start ? [start] : []);
  // A set grows while one walks through it.
  for (const control of reached) {
    if (!control.isConnected) continue;
    ui.focus(control);
    // Whatever follows the light is drawn anew.
    await new Promise((drawn) => setTimeout(drawn));
    const candidates = ui.candidates();
    const from = candidates.find((candidate) => candidate.control === control);
    for (const { control: other } of candidates) seen.add(other);
    if (!from) continue;
    const others = candidates.filter((candidate) => candidate !== from);
    for (const direction of DIRECTIONS) {
      const turns =
        control.matches('[type=range], select') && (direction === 'left' || direction === 'right');
      const next = turns ? undefined : nextFocus(from.rect, others, direction);
      if (next) reached.add(next.control);
    }
  }
  ui.clearMark();
  const there = [...seen].filter((control) => control.isConnected);
  const small = there.filter((control) => {
    const { width, height } = (control.closest('label') ?? control).getBoundingClientRect();
    return Math.min(width, height) < FINGER;
  });
  return [
    ...there.filter((control) => !reached.has(control)).map((control) => `no way to: ${nameOf(control)}`),
    ...small.map((control) => `too small: ${nameOf(control)}`),
  ];
}
