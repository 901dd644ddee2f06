/** Gamepad navigation between a page's controls: directions, the next control, repeats, and redraws. */

import type { PadState } from '../../../systems/input/padInUse';

export type Direction = 'up' | 'down' | 'left' | 'right';

export interface PadRect {
  readonly x: number;
  readonly y: number;
  readonly width: number;
  readonly height: number;
}

/** A control that can be reached by a click. */
export interface Candidate<Control> {
  readonly control: Control;
  readonly rect: PadRect;
  /** Where it is on the way up or down, if its list is scrolled. */
  readonly onTheWay?: PadRect;
}

export interface PadLike extends PadState {
  readonly axes: readonly number[];
}

/** Button indices of the standard layout. */
export const PAD = Object.freeze({ A: 0, B: 1, START: 9, UP: 12, DOWN: 13, LEFT: 14, RIGHT: 15 });
/** A stick counts as a direction from this lean on. */
export const STICK_DIRECTION = 0.5;
export const REPEAT_DELAY_MS = 380;
export const REPEAT_MS = 120;
/** After a redraw the focus may move, for this long, to the control in the place of the old one. */
export const REFOCUS_MS = 500;
/** Pixels by which that control may have moved. */
export const REFOCUS_SLOP = 8;

const down = (pad: PadLike, button: number) => pad.buttons[button]?.pressed === true;
export const axis = (pad: PadLike, index: number) => {
  const value = pad.axes[index];
  return typeof value === 'number' && Number.isFinite(value) ? value : 0;
};
export const centre = ({ x, y, width, height }: PadRect) => ({ x: x + width / 2, y: y + height / 2 });

/** The requested direction, given the last frame's: near a diagonal a stick keeps its direction. */
export function padDirection(
  pad: PadLike,
  previous: Direction | undefined,
  stick: boolean,
): Direction | undefined {
  if (down(pad, PAD.UP)) return 'up';
  if (down(pad, PAD.DOWN)) return 'down';
  if (down(pad, PAD.LEFT)) return 'left';
  if (down(pad, PAD.RIGHT)) return 'right';
  if (!stick) return undefined;
  const [x, y] = [axis(pad, 0), axis(pad, 1)];
  const leans = { right: x, left: -x, down: y, up: -y };
  if (Math.max(Math.abs(x), Math.abs(y)) < STICK_DIRECTION) return undefined;
  if (previous && leans[previous] >= STICK_DIRECTION) return previous;
  if (Math.abs(x) >= Math.abs(y)) return x > 0 ? 'right' : 'left';
  return y > 0 ? 'down' : 'up';
}

/** Distance between two stretches of an axis; 0 if they overlap. */
const gapOf = (a: number, aSize: number, b: number, bSize: number): number =>
  Math.max(0, Math.max(a, b) - Math.min(a + aSize, b + bSize));

/**
 * The next control in a direction. One in line is preferred to a nearer one off to the side. On the way up and down, wide
 * rows and narrow buttons are in line if they overlap; their centres only decide between several of them.
 */
export function nextFocus<Control>(
  from: PadRect,
  candidates: readonly Candidate<Control>[],
  direction: Direction,
): Candidate<Control> | undefined {
  const start = centre(from);
  const horizontal = direction === 'left' || direction === 'right';
  let best: Candidate<Control> | undefined;
  let bestScore = Number.POSITIVE_INFINITY;
  for (const candidate of candidates) {
    const rect = horizontal ? candidate.rect : (candidate.onTheWay ?? candidate.rect);
    const end = centre(rect);
    const [dx, dy] = [end.x - start.x, end.y - start.y];
    const along = (horizontal ? dx : dy) * (direction === 'left' || direction === 'up' ? -1 : 1);
    if (along <= 1) continue;
    const aside = horizontal
      ? 2 * Math.abs(dy)
      : 2 * gapOf(from.x, from.width, rect.x, rect.width) + 0.1 * Math.abs(dx);
    const score = along + aside;
    if (score < bestScore) [best, bestScore] = [candidate, score];
  }
  return best;
}

export function nearestTo<Control>(
  rect: PadRect,
  candidates: readonly Candidate<Control>[],
): Candidate<Control> | undefined {
  const to = centre(rect);
  const distance = ({ rect: other }: Candidate<Control>) => {
    const { x, y } = centre(other);
    return Math.hypot(x - to.x, y - to.y);
  };
  return candidates.reduce<Candidate<Control> | undefined>(
    (best, candidate) => (best && distance(best) <= distance(candidate) ? best : candidate),
    undefined,
  );
}

/** The page as the navigation sees it. */
export interface DoorUi<Control> {
  candidates(): readonly Candidate<Control>[];
  active(): Control | undefined;
  connected(control: Control): boolean;
  focus(control: Control): void;
  press(control: Control): void;
  back(): void;
  /** Returns true if the control, such as a list or slider, handled the step. */
  step(control: Control, direction: 1 | -1): boolean;
  /** Scrolls a text, such as the launcher's patch notes. Returns false at its end, and for other controls. */
  scroll(control: Control, direction: 1 | -1): boolean;
  cursorOut?(): boolean;
  pressAtCursor?(): void;
}

export interface DoorState<Control> {
  confirm: boolean;
  back: boolean;
  direction: Direction | undefined;
  heldSince: number;
  firedAt: number;
  last: Candidate<Control> | undefined;
  goneSince: number | undefined;
}

export function createDoorState<Control>(): DoorState<Control> {
  return {
    confirm: false,
    back: false,
    direction: undefined,
    heldSince: 0,
    firedAt: 0,
    last: undefined,
    goneSince: undefined,
  };
}

/** One frame of the navigation. `stick` is whether the left stick also moves the focus. */
export function padDoorFrame<Control>(
  pad: PadLike,
  ui: DoorUi<Control>,
  state: DoorState<Control>,
  now: number,
  stick: boolean,
): void {
  const confirm = down(pad, PAD.A) || down(pad, PAD.START);
  const back = down(pad, PAD.B);
  const direction = padDirection(pad, state.direction, stick);

  if (state.last && !ui.connected(state.last.control)) followRedraw(ui, state, now);

  if (confirm && !state.confirm) {
    const active = ui.active();
    if (ui.cursorOut?.()) ui.pressAtCursor?.();
    else if (active !== undefined) ui.press(active);
    else focus(ui, state, ui.candidates()[0]);
  }
  if (back && !state.back) ui.back();
  if (direction && fires(state, direction, now)) walk(ui, state, direction);
  Object.assign(state, { confirm, back, direction });
}

/** Called in frames in which the page ignores input: buttons held now have no effect until released. */
export function ignoreHeld(pad: PadLike, state: DoorState<unknown>, stick: boolean): void {
  state.confirm = down(pad, PAD.A) || down(pad, PAD.START);
  state.back = down(pad, PAD.B);
  state.direction = padDirection(pad, state.direction, stick);
  state.heldSince = Number.POSITIVE_INFINITY;
}

function focus<Control>(
  ui: DoorUi<Control>,
  state: DoorState<Control>,
  candidate: Candidate<Control> | undefined,
): void {
  if (!candidate) return;
  ui.focus(candidate.control);
  state.last = candidate;
  state.goneSince = undefined;
}

/** The focused control is gone: focus moves to the one in its place, or to a new screen's first. */
function followRedraw<Control>(ui: DoorUi<Control>, state: DoorState<Control>, now: number): void {
  const candidates = ui.candidates();
  const active = ui.active();
  if (active !== undefined) {
    state.last = candidates.find(({ control }) => control === active);
    state.goneSince = undefined;
    return;
  }
  state.goneSince ??= now;
  const old = state.last!.rect;
  const near = nearestTo(old, candidates);
  if (near && Math.hypot(near.rect.x - old.x, near.rect.y - old.y) <= REFOCUS_SLOP) focus(ui, state, near);
  else if (now - state.goneSince > REFOCUS_MS) state.last = undefined;
}

/** A held direction fires at once, again after a delay, and then at a steady rate. */
function fires(state: DoorState<unknown>, direction: Direction, now: number): boolean {
  if (direction !== state.direction) state.heldSince = now;
  else if (now - state.heldSince < REPEAT_DELAY_MS || now - state.firedAt < REPEAT_MS) return false;
  state.firedAt = now;
  return true;
}

function walk<Control>(ui: DoorUi<Control>, state: DoorState<Control>, direction: Direction): void {
  const candidates = ui.candidates();
  const active = ui.active();
  const from = candidates.find(({ control }) => control === active);
  if (!from) {
    focus(ui, state, candidates[0]);
    return;
  }
  const sideways = direction === 'left' ? -1 : direction === 'right' ? 1 : undefined;
  if (sideways ? ui.step(from.control, sideways) : ui.scroll(from.control, direction === 'up' ? -1 : 1))
    return;
  const others = candidates.filter((candidate) => candidate !== from);
  focus(ui, state, nextFocus(from.rect, others, direction));
}
