/** Finds controls of the top window that a gamepad cannot reach, or that are too small for touch. */

import { besideInRow, domDoorUi } from '../../ui/parts/pad/menuPad';
import { type Direction, nextFocus } from '../../ui/parts/pad/padWalk';

const DIRECTIONS: readonly Direction[] = ['up', 'down', 'left', 'right'];
/** Smallest usable touch target, in CSS pixels. */
const MIN_TARGET_PX = 20;

const nameOf = (control: HTMLElement): string =>
  (control.getAttribute('aria-label') ?? control.textContent ?? '').trim() || control.outerHTML.slice(0, 80);

const redrawn = (ms = 0) => new Promise((done) => setTimeout(done, ms));

/** Waits for the layout to settle: a window that is still loading may move its controls. */
async function waitForLayout(ui: ReturnType<typeof domDoorUi>): Promise<void> {
  const places = () => JSON.stringify(ui.candidates().map(({ rect }) => rect));
  for (let before = ''; before !== places(); await redrawn(50)) before = places();
}

export async function missedByHands(): Promise<readonly string[]> {
  const ui = domDoorUi(document);
  await waitForLayout(ui);
  const seen = new Set<HTMLElement>();
  const start = ui.active() ?? ui.candidates()[0]?.control;
  const reached = new Set(start ? [start] : []);
  // This loop also visits what it adds.
  for (const control of reached) {
    if (!control.isConnected) continue;
    ui.focus(control);
    // Wait for the redraw: some windows change with the focus.
    await redrawn();
    const candidates = ui.candidates();
    const from = candidates.find((candidate) => candidate.control === control);
    for (const { control: other } of candidates) seen.add(other);
    if (!from) continue;
    const others = candidates.filter((candidate) => candidate !== from);
    for (const direction of DIRECTIONS) {
      const sideways = direction === 'left' || direction === 'right';
      if (sideways && control.matches('[type=range], select')) continue;
      const tab = sideways && besideInRow(control, direction === 'left' ? -1 : 1);
      const next = tab || nextFocus(from.rect, others, direction)?.control;
      if (next) reached.add(next);
    }
  }
  // Some buttons work only while a certain entry is chosen: the way there leads through another button.
  for (const chosen of [...reached]) {
    const missed = [...seen].filter((control) => control.isConnected && !reached.has(control));
    if (missed.length === 0) break;
    if (!chosen.isConnected) continue;
    ui.focus(chosen);
    await redrawn();
    const candidates = ui.candidates();
    if (!candidates.some(({ control }) => missed.includes(control))) continue;
    for (const via of candidates.filter(({ control }) => reached.has(control))) {
      const others = candidates.filter((candidate) => candidate !== via);
      const next = [
        ...DIRECTIONS.map((direction) => nextFocus(via.rect, others, direction)?.control),
        ...([-1, 1] as const).map((step) => besideInRow(via.control, step)),
      ];
      const found = missed.filter((control) => next.includes(control));
      if (found.length === 0) continue;
      // An entry on the way would be chosen in its place.
      for (const control of [chosen, via.control]) {
        ui.focus(control);
        await redrawn();
      }
      const stay = ui.candidates().map(({ control }) => control);
      for (const control of found) if (stay.includes(control)) reached.add(control);
    }
  }
  ui.clearMark();
  const there = [...seen].filter((control) => control.isConnected);
  const small = there.filter((control) => {
    const { width, height } = (control.closest('label') ?? control).getBoundingClientRect();
    return Math.min(width, height) < MIN_TARGET_PX;
  });
  return [
    ...there.filter((control) => !reached.has(control)).map((control) => `no way to: ${nameOf(control)}`),
    ...small.map((control) => `too small: ${nameOf(control)}`),
  ];
}
