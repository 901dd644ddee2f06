/**
 * Finds controls of the top window that arrows and gamepads cannot reach or jump over, and ones that are too small for
 * touch.
 */

import { besideInRow, domDoorUi } from '../../ui/parts/pad/menuPad';
import { type Candidate, type Direction, nextFocus, type PadRect } from '../../ui/parts/pad/padWalk';

const DIRECTIONS: readonly Direction[] = ['up', 'down', 'left', 'right'];
/** Smallest usable touch target, in CSS pixels. */
const MIN_TARGET_PX = 20;

const nameOf = (control: HTMLElement): string =>
  (control.getAttribute('aria-label') ?? control.textContent ?? '').trim() || control.outerHTML.slice(0, 80);

/** Controls that overlap by fewer pixels are not in line with each other. */
const IN_LINE_PX = 4;

/** The control that a press jumps over: it is between the two others, and in line with both. */
function jumpedOver(
  from: PadRect,
  to: Candidate<HTMLElement>,
  all: readonly Candidate<HTMLElement>[],
  direction: Direction,
): HTMLElement | undefined {
  const sideways = direction === 'left' || direction === 'right';
  const [at, size, across, width] = sideways
    ? (['x', 'width', 'y', 'height'] as const)
    : (['y', 'height', 'x', 'width'] as const);
  const placeOf = ({ rect, onTheWay }: Candidate<HTMLElement>) => (sideways ? rect : (onTheWay ?? rect));
  const inLine = (a: PadRect, b: PadRect) =>
    Math.min(a[across] + a[width], b[across] + b[width]) - Math.max(a[across], b[across]) > IN_LINE_PX;
  const end = placeOf(to);
  const [first, last] = from[at] < end[at] ? [from, end] : [end, from];
  return all.find((candidate) => {
    const place = placeOf(candidate);
    const isBetween = place[at] >= first[at] + first[size] - 1 && place[at] + place[size] <= last[at] + 1;
    return candidate !== to && isBetween && inLine(place, from) && inLine(place, end);
  })?.control;
}

/** Most of the time would go into painting every step. */
const PLAIN = `*, *::before, *::after {
  filter: none !important;
  box-shadow: none !important;
  background-image: none !important;
  -webkit-mask-box-image: none !important;
}`;

function paintPlainly(): void {
  if (document.getElementById('plain')) return;
  const style = document.createElement('style');
  style.id = 'plain';
  style.textContent = PLAIN;
  document.head.append(style);
}

const redrawn = (ms = 0) => new Promise((done) => setTimeout(done, ms));

/** Waits for the layout to settle: a window that is still loading may move its controls. */
async function waitForLayout(ui: ReturnType<typeof domDoorUi>): Promise<void> {
  const places = () => JSON.stringify(ui.candidates().map(({ rect }) => rect));
  for (let before = ''; before !== places(); await redrawn(50)) before = places();
}

export async function missedByHands(): Promise<readonly string[]> {
  paintPlainly();
  const ui = domDoorUi(document);
  await waitForLayout(ui);
  const seen = new Set<HTMLElement>();
  const jumps = new Set<string>();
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
      if (tab) {
        reached.add(tab);
        continue;
      }
      const next = nextFocus(from.rect, others, direction);
      if (!next) continue;
      reached.add(next.control);
      const missed = jumpedOver(from.rect, next, others, direction);
      if (missed)
        jumps.add(`${direction} from ${nameOf(control)} to ${nameOf(next.control)}, over ${nameOf(missed)}`);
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
    ...jumps,
    ...there.filter((control) => !reached.has(control)).map((control) => `no way to: ${nameOf(control)}`),
    ...small.map((control) => `too small: ${nameOf(control)}`),
  ];
}
