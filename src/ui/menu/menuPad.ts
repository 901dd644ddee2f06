/**
 * A gamepad on a page's own controls: the launcher, the main menu, the game's windows.
 * One file that imports nothing, so that the launcher can load it alone.
 */

export type Direction = 'up' | 'down' | 'left' | 'right';

/**
 * `x` and `y` are the top left corner in pixels of the viewport. A `DOMRect` fits this shape, so
 * measured rectangles are passed on as they are.
 */
export interface PadRect {
  readonly x: number;
  readonly y: number;
  readonly width: number;
  readonly height: number;
}

/** A control that a press could reach. */
export interface Candidate<Control> {
  readonly control: Control;
  readonly rect: PadRect;
}

/**
 * The part of the browser's `Gamepad` that is read here. Axis 0 grows to the right and axis 1
 * grows downwards.
 */
export interface PadLike {
  readonly buttons: readonly { readonly pressed: boolean }[];
  readonly axes: readonly number[];
  readonly connected?: boolean;
  readonly mapping?: string;
}

/** Buttons of the standard layout. */
export const PAD = Object.freeze({ A: 0, B: 1, START: 9, UP: 12, DOWN: 13, LEFT: 14, RIGHT: 15 });
/** An axis that leans this far is a direction. */
export const STICK_DIRECTION = 0.5;
/**
 * Counted from the moment a direction is first held. A direction held from 0 ms fires at 0, at 380
 * and then at 500, give or take a frame.
 */
export const REPEAT_DELAY_MS = 380;
export const REPEAT_MS = 120;
/** For so long after a redraw the focus may return to the control that stands where the focused one stood. */
export const REFOCUS_MS = 500;
/** How far, in pixels, that control may have moved and still count as the same one. */
export const REFOCUS_SLOP = 8;
/**
 * Measured against the length of the whole lean, not each axis: 0.15 on both axes gives 0.21 and
 * already steers the pointer.
 */
export const DOOR_CURSOR_DEADZONE = 0.19;

const down = (pad: PadLike, button: number) => pad.buttons[button]?.pressed === true;
/**
 * A missing or non-finite axis reads as centred, so no NaN can get into a direction or the
 * pointer's position.
 */
const axis = (pad: PadLike, index: number) => {
  const value = pad.axes[index];
  return typeof value === 'number' && Number.isFinite(value) ? value : 0;
};
const centre = ({ x, y, width, height }: PadRect) => ({ x: x + width / 2, y: y + height / 2 });

/**
 * The browser's list has null for empty slots. A pad with the standard mapping comes first because
 * the numbers in `PAD` fit that layout; failing that, the first one present is used.
 */
export function pickDoorPad<Pad extends PadLike>(pads: Iterable<Pad | null | undefined>): Pad | undefined {
  const present = [...pads].filter((pad): pad is Pad => pad != null && pad.connected !== false);
  return present.find((pad) => pad.mapping === 'standard') ?? present[0];
}

/** The direction asked for, given last frame's: a stick near a diagonal keeps the one it has. */
export function padDirection(
  pad: PadLike,
  previous: Direction | undefined,
  stick: boolean,
): Direction | undefined {
  // The direction buttons are asked before the stick, so they win when both are used, and up wins
  // over the others.
  if (down(pad, PAD.UP)) return 'up';
  if (down(pad, PAD.DOWN)) return 'down';
  if (down(pad, PAD.LEFT)) return 'left';
  if (down(pad, PAD.RIGHT)) return 'right';
  if (!stick) return undefined;
  const [x, y] = [axis(pad, 0), axis(pad, 1)];
  const leans = { right: x, left: -x, down: y, up: -y };
  if (Math.max(Math.abs(x), Math.abs(y)) < STICK_DIRECTION) return undefined;
  // With `right` from the last frame, a lean of x 0.55 and y 0.8 stays `right`, since 0.55 still
  // reaches the threshold. Without this line a thumb near the diagonal would flip between two
  // directions, and each flip fires at once.
  if (previous && leans[previous] >= STICK_DIRECTION) return previous;
  if (Math.abs(x) >= Math.abs(y)) return x > 0 ? 'right' : 'left';
  return y > 0 ? 'down' : 'up';
}

/** The next control that way: one in line wins over a nearer one off to the side. */
export function nextFocus<Control>(
  from: PadRect,
  candidates: readonly Candidate<Control>[],
  direction: Direction,
): Candidate<Control> | undefined {
  const start = centre(from);
  let best: Candidate<Control> | undefined;
  let bestScore = Number.POSITIVE_INFINITY;
  for (const candidate of candidates) {
    const end = centre(candidate.rect);
    const [dx, dy] = [end.x - start.x, end.y - start.y];
    const horizontal = direction === 'left' || direction === 'right';
    const along = (horizontal ? dx : dy) * (direction === 'left' || direction === 'up' ? -1 : 1);
    // Leaves out what lies behind or level with the start, with one pixel of tolerance for
    // fractions in the layout.
    if (along <= 1) continue;
    // Distance to the side costs double. Going down, a control 100 pixels straight below scores
    // 100, while one 40 below and 50 to the side scores 140 and loses. On a tie the earlier
    // candidate stays.
    const score = along + 2 * Math.abs(horizontal ? dy : dx);
    if (score < bestScore) [best, bestScore] = [candidate, score];
  }
  return best;
}

/**
 * Compares centres. The earlier candidate wins a tie, and an empty list gives undefined.
 */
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

/** The page as the focus walk sees it. */
export interface DoorUi<Control> {
  /**
   * The order matters: the first candidate gets the focus when no candidate has it yet.
   */
  candidates(): readonly Candidate<Control>[];
  active(): Control | undefined;
  connected(control: Control): boolean;
  focus(control: Control): void;
  press(control: Control): void;
  back(): void;
  /** True when a list or slider took the step. */
  step(control: Control, direction: 1 | -1): boolean;
  /**
   * Both pointer hooks are optional. `attachCursor` adds them; without them, a confirming press
   * goes to the focused control.
   */
  cursorOut?(): boolean;
  pressAtCursor?(): void;
}

/**
 * Memory between frames, changed in place, so the same object has to be passed to each frame.
 * `confirm`, `back` and `direction` hold what the last frame saw, which is how a new press is told
 * from a held one.
 */
export interface DoorState<Control> {
  confirm: boolean;
  back: boolean;
  direction: Direction | undefined;
  heldSince: number;
  firedAt: number;
  /**
   * The control focused last, with its rectangle as measured when it was listed. Once the control
   * has left the page, this rectangle is what remains to find its successor.
   */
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

/** One frame of the focus walk; `stick` says whether the left stick walks too. */
export function padDoorFrame<Control>(
  pad: PadLike,
  ui: DoorUi<Control>,
  state: DoorState<Control>,
  now: number,
  stick: boolean,
): void {
  // Both buttons count as one: pressing START while A is held is not a second press.
  const confirm = down(pad, PAD.A) || down(pad, PAD.START);
  const back = down(pad, PAD.B);
  const direction = padDirection(pad, state.direction, stick);

  // Runs before the buttons are handled, so that a press in this same frame already reaches the
  // control that took the old one's place.
  if (state.last && !ui.connected(state.last.control)) followRedraw(ui, state, now);

  if (confirm && !state.confirm) {
    const active = ui.active();
    // A visible pointer takes the press, even if nothing lies under it. Otherwise the focused
    // control gets it, and with nothing focused the press just puts the focus on the first
    // control.
    if (ui.cursorOut?.()) ui.pressAtCursor?.();
    else if (active !== undefined) ui.press(active);
    else focus(ui, state, ui.candidates()[0]);
  }
  if (back && !state.back) ui.back();
  if (direction && fires(state, direction, now)) walk(ui, state, direction);
  // Stored last, because the checks above and `fires` compare this frame with the previous one.
  Object.assign(state, { confirm, back, direction });
}

function focus<Control>(
  ui: DoorUi<Control>,
  state: DoorState<Control>,
  candidate: Candidate<Control> | undefined,
): void {
  // There is no candidate when a walk reaches the edge of the page; the focus then stays where it
  // is.
  if (!candidate) return;
  ui.focus(candidate.control);
  state.last = candidate;
  state.goneSince = undefined;
}

/** The focused control is gone: the player goes on from the one drawn in its place, or from a new screen. */
function followRedraw<Control>(ui: DoorUi<Control>, state: DoorState<Control>, now: number): void {
  const candidates = ui.candidates();
  const active = ui.active();
  // The page has already focused a control itself. That choice is adopted, not overridden.
  if (active !== undefined) {
    state.last = candidates.find(({ control }) => control === active);
    state.goneSince = undefined;
    return;
  }
  // Set on the first frame without the control and then kept, so the time limit runs from the
  // disappearance although this function runs again each frame.
  state.goneSince ??= now;
  const old = state.last!.rect;
  const near = nearestTo(old, candidates);
  // The nearest control is found by centres, but the slop is measured between the top left
  // corners. A shift of 5 and 6 pixels is 7.8 and counts as the same place; 6 and 6 is 8.5 and
  // does not. After the time limit the old place is forgotten, and the next direction starts at
  // the first control.
  if (near && Math.hypot(near.rect.x - old.x, near.rect.y - old.y) <= REFOCUS_SLOP) focus(ui, state, near);
  else if (now - state.goneSince > REFOCUS_MS) state.last = undefined;
}

/** A held direction fires at once, again after a while, and then steadily. */
function fires(state: DoorState<unknown>, direction: Direction, now: number): boolean {
  // A change of direction starts the long delay anew. Letting go stores an undefined direction, so
  // pressing the same way again also counts as new and fires at once.
  if (direction !== state.direction) state.heldSince = now;
  else if (now - state.heldSince < REPEAT_DELAY_MS || now - state.firedAt < REPEAT_MS) return false;
  state.firedAt = now;
  return true;
}

function walk<Control>(ui: DoorUi<Control>, state: DoorState<Control>, direction: Direction): void {
  const candidates = ui.candidates();
  const active = ui.active();
  const from = candidates.find(({ control }) => control === active);
  // Nothing is focused, or the focus is on something that is not a candidate, so there is no place
  // to measure from.
  if (!from) {
    focus(ui, state, candidates[0]);
    return;
  }
  const sideways = direction === 'left' ? -1 : direction === 'right' ? 1 : undefined;
  // Left and right belong to a focused list or slider, even at the end of its range. Only up and
  // down lead away from it.
  if (sideways && ui.step(from.control, sideways)) return;
  const others = candidates.filter((candidate) => candidate !== from);
  focus(ui, state, nextFocus(from.rect, others, direction));
}

/**
 * Used both for the walk and for finding the control under the pointer, so that the two reach the
 * same kinds of elements.
 */
const CONTROLS =
  'button, a[href], input:not([type=hidden]), select, textarea, [tabindex]:not([tabindex="-1"])';
/**
 * One element at a time carries this class. `clearMark` removes it from the first match only, so
 * it has to be called before the class is added elsewhere.
 */
const FOCUS_MARK = 'pad-focus';

function scrollerOf(element: Element): Element | undefined {
  for (let at = element.parentElement; at; at = at.parentElement) {
    const { overflowX, overflowY } = getComputedStyle(at);
    const scrolls = /auto|scroll/.test(`${overflowX} ${overflowY}`);
    // The overflow style alone is not enough: a box whose content fits has nothing to scroll.
    if (scrolls && (at.scrollHeight > at.clientHeight || at.scrollWidth > at.clientWidth)) return at;
  }
  return undefined;
}

/** Whether a finger could press it, now or after scrolling its list. */
function reachable(doc: Document, element: Element, rect: DOMRect): boolean {
  const { innerWidth = 0, innerHeight = 0 } = doc.defaultView ?? {};
  const { x, y } = centre(rect);
  // The topmost element at the centre has to be this one or something inside it, such as an icon
  // in a button. A window lying on top makes the test fail.
  if (x >= 0 && y >= 0 && x < innerWidth && y < innerHeight && element.contains(doc.elementFromPoint(x, y))) {
    return true;
  }
  const scroller = scrollerOf(element);
  if (!scroller) return false;
  const box = scroller.getBoundingClientRect();
  // The list's visible part is its box cut to the window. A list from -100 to 300 is visible from
  // 0 to 300, and is tested at 150. If something else covers that point, the controls scrolled out
  // of the list do not count either.
  const [left, top] = [Math.max(0, box.left), Math.max(0, box.top)];
  const [right, bottom] = [Math.min(innerWidth, box.right), Math.min(innerHeight, box.bottom)];
  if (right <= left || bottom <= top) return false;
  return scroller.contains(doc.elementFromPoint((left + right) / 2, (top + bottom) / 2));
}

/** The page's own controls, pressed as a finger or the keyboard would. */
export function domDoorUi(doc: Document = document): DoorUi<HTMLElement> & { clearMark(): void } {
  const clearMark = () => doc.querySelector(`.${FOCUS_MARK}`)?.classList.remove(FOCUS_MARK);
  // Measured anew on each call, because scrolling or a redraw moves the rectangles.
  const candidates = () => {
    const found: Candidate<HTMLElement>[] = [];
    for (const control of doc.querySelectorAll<HTMLElement>(CONTROLS)) {
      if (control.matches(':disabled') || control.closest('[inert]')) continue;
      // A control counts as wide as its label: else the way down from a slider leads past the switches below it.
      const place = control.closest('label') ?? control;
      const rect = place.getBoundingClientRect();
      if (rect.width < 1 || rect.height < 1 || getComputedStyle(control).visibility === 'hidden') continue;
      if (reachable(doc, place, rect)) found.push({ control, rect });
    }
    return found;
  };
  return {
    clearMark,
    candidates,
    active() {
      const active = doc.activeElement;
      // A focused control that is covered, disabled or inert counts as no focus, so a press cannot
      // reach it through the window on top.
      return candidates().find(({ control }) => control === active)?.control;
    },
    connected: (control) => control.isConnected,
    focus(control) {
      clearMark();
      try {
        // The browser's own scrolling is held back because `scrollIntoView` below places the
        // control in the middle. `focusVisible` asks for the focus ring although no key was
        // pressed.
        control.focus({ preventScroll: true, focusVisible: true } as FocusOptions);
      } catch {
        control.focus();
      }
      control.classList.add(FOCUS_MARK);
      control.scrollIntoView({ block: 'center', inline: 'nearest' });
    },
    press: (control) => control.click(),
    back() {
      let target = doc.activeElement as HTMLElement | null;
      // A focused field is left first, and the key then comes from the body, so listeners do not
      // take it for typing in that field.
      if (target?.matches('input, textarea, [contenteditable]')) {
        target.blur();
        target = doc.body;
      }
      // Sent as a bubbling `keydown`, so listeners further up, including those on the window, get
      // it like the real key. Both `key` and `code` are set because listeners may read either.
      const key = { key: 'Escape', code: 'Escape', bubbles: true, cancelable: true };
      (target ?? doc.body).dispatchEvent(new KeyboardEvent('keydown', key));
    },
    step(control, direction) {
      if (control instanceof HTMLSelectElement) {
        // Kept within the list: at the last of three options, `right` gives min(2, 3) = 2, so no
        // event is sent, yet the step still counts as taken.
        const next = Math.min(control.options.length - 1, Math.max(0, control.selectedIndex + direction));
        if (next !== control.selectedIndex) {
          control.selectedIndex = next;
          // Browsers send no event when a script changes the selection, so the page would not
          // notice the new value without this one. The same holds for the slider below.
          control.dispatchEvent(new Event('change', { bubbles: true }));
        }
        return true;
      }
      if (!(control instanceof HTMLInputElement) || control.type !== 'range') return false;
      // These follow the slider's own step and limits.
      if (direction > 0) control.stepUp();
      else control.stepDown();
      control.dispatchEvent(new Event('input', { bubbles: true }));
      control.dispatchEvent(new Event('change', { bubbles: true }));
      return true;
    },
  };
}

/** How the pointer on the left stick feels; the game brings it. */
export interface CursorLaw<
  Feel extends { vx: number; vy: number } = { vx: number; vy: number },
  Target = unknown,
> {
  /** Pixels a second at a full lean. */
  readonly SPEED: number;
  /**
   * Also the distance at which `controlNear` looks for a control around the pointer.
   */
  readonly PULL_RADIUS: number;
  createState(): Feel;
  assist(): boolean;
  pullTarget(rects: readonly PadRect[], x: number, y: number): (Target & { readonly inside: boolean }) | null;
  step(feel: Feel, options: CursorStep<Target>): { readonly dx: number; readonly dy: number };
  linear(h: number, v: number, dt: number, scale: number): { readonly dx: number; readonly dy: number };
}

/** A lean to the right and one upwards, over a time step in seconds. */
export interface CursorStep<Target = unknown> {
  readonly h: number;
  /**
   * Positive is upwards, the reverse of the pad's own axis, while positions and `dy` grow
   * downwards.
   */
  readonly v: number;
  readonly dt: number;
  readonly deadzone: number;
  readonly speed: number;
  readonly over: boolean;
  readonly target: Target | null;
  readonly at: { readonly x: number; readonly y: number };
}

export interface DoorCursor {
  readonly law: CursorLaw;
  readonly feel: { vx: number; vy: number };
  /**
   * Undefined until the pointer first gets a place. It is kept while the pointer is hidden, so
   * that it comes back at the same spot.
   */
  at: { x: number; y: number } | undefined;
  out: boolean;
}

export interface CursorEnvironment {
  readonly width: number;
  readonly height: number;
  /** The rectangle of the control under a point. */
  controlAt(x: number, y: number): PadRect | undefined;
  readonly speed?: number;
}

/** One frame of the pointer; true when it moved. */
export function padDoorCursorFrame(
  pad: PadLike,
  cursor: DoorCursor,
  dt: number,
  env: CursorEnvironment,
): boolean {
  const [h, v] = [axis(pad, 0), -axis(pad, 1)];
  const live = Math.hypot(h, v) > DOOR_CURSOR_DEADZONE;
  // A hidden pointer needs a lean beyond the dead zone to come out. Once out, it is worked on even
  // with the stick at rest, since `law.step` may still move it.
  if (!cursor.out && !live) return false;
  cursor.out = true;
  cursor.at ??= { x: env.width / 2, y: env.height / 2 };
  const { law, at } = cursor;
  const speed = env.speed ?? law.SPEED;
  let move = { dx: 0, dy: 0 };
  if (law.assist()) {
    const near = controlNear(env, at, law.PULL_RADIUS);
    const target = near ? law.pullTarget([near], at.x, at.y) : null;
    const over = target?.inside === true;
    move = law.step(cursor.feel, { h, v, dt, deadzone: DOOR_CURSOR_DEADZONE, speed, over, target, at });
  } else if (live) move = law.linear(h, v, dt, speed / law.SPEED);
  // Less than a twentieth of a pixel on both axes counts as standing still and is dropped.
  if (Math.abs(move.dx) < 0.05 && Math.abs(move.dy) < 0.05) return false;
  // `at` is the object in `cursor.at`, so this moves the pointer itself. In a window 1000 pixels
  // wide it stays within 0 to 999, where a control can still be found under it.
  at.x = Math.min(env.width - 1, Math.max(0, at.x + move.dx));
  at.y = Math.min(env.height - 1, Math.max(0, at.y + move.dy));
  return true;
}

function controlNear(
  env: CursorEnvironment,
  at: { x: number; y: number },
  radius: number,
): PadRect | undefined {
  let found = env.controlAt(at.x, at.y);
  // With nothing right under the pointer, eight points around it are tried, 45 degrees apart,
  // starting on the right and going on downwards. The first hit is taken, which need not be the
  // nearest control.
  for (let turn = 0; turn < 8 && !found; turn++) {
    const angle = (turn * Math.PI) / 4;
    found = env.controlAt(at.x + radius * Math.cos(angle), at.y + radius * Math.sin(angle));
  }
  return found && found.width > 0 ? found : undefined;
}

export interface MenuPadOptions {
  readonly doc?: Document;
  readonly getPads?: () => Iterable<PadLike | null>;
  /** False for a page that draws its own focus. */
  readonly focusStyle?: boolean;
  /**
   * With a pointer, the left stick steers it and only the direction buttons walk the focus.
   */
  readonly cursor?: { readonly law: CursorLaw; readonly art: string };
}

/** Starts reading pads on a page; answers what stops it and takes every trace away. */
export function attachMenuPad(options: MenuPadOptions = {}): () => void {
  const { doc = document, focusStyle = true } = options;
  const view = doc.defaultView;
  if (!view?.requestAnimationFrame) return () => {};
  const getPads = options.getPads ?? (() => view.navigator.getGamepads?.() ?? []);
  // `attachCursor` changes this very object, so the frames below have to use it and not a copy.
  const ui: DoorUi<HTMLElement> & { clearMark(): void } = domDoorUi(doc);
  const state = createDoorState<HTMLElement>();

  let style: HTMLStyleElement | undefined;
  if (focusStyle) {
    style = doc.createElement('style');
    style.textContent = `.${FOCUS_MARK} { outline: 2px solid #d9b25a !important; outline-offset: 2px !important }`;
    doc.head.append(style);
  }
  const pointer = options.cursor && attachCursor(doc, view, options.cursor, ui);

  let before: number | undefined;
  let frame = view.requestAnimationFrame(function loop() {
    const now = view.performance.now();
    // The first frame has no time step. Later ones are capped at 0.1 seconds: browsers pause these
    // callbacks in a hidden tab, and after 3 seconds away the pointer would otherwise leap by 3
    // seconds of travel.
    const dt = before === undefined ? 0 : Math.min(0.1, (now - before) / 1000);
    before = now;
    let pad: PadLike | undefined;
    try {
      pad = pickDoorPad(getPads());
    } catch {
      // A fault of the pads is no pad.
    }
    if (pad) {
      // The pointer moves first, so a press in the same frame lands on what is under it now.
      pointer?.frame(pad, dt);
      padDoorFrame(pad, ui, state, now, !pointer);
    } else pointer?.rest();
    frame = view.requestAnimationFrame(loop);
  });
  return () => {
    view.cancelAnimationFrame(frame);
    pointer?.detach();
    style?.remove();
    ui.clearMark();
  };
}

function attachCursor(
  doc: Document,
  view: Window,
  { law, art }: { readonly law: CursorLaw; readonly art: string },
  ui: DoorUi<HTMLElement> & { clearMark(): void },
) {
  const cursor: DoorCursor = { law, feel: law.createState(), at: undefined, out: false };
  // `pointer-events:none` below is essential: `elementFromPoint` then looks through the image,
  // which otherwise would be what it finds at the pointer's own position.
  const element = doc.createElement('div');
  element.className = 'pad-door-cursor';
  element.style.cssText =
    'position:fixed;left:0;top:0;width:31px;height:32px;pointer-events:none;image-rendering:pixelated;' +
    `z-index:2147483001;background:url("${art}") no-repeat`;
  element.hidden = true;
  doc.body.append(element);

  const controlAt = (x: number, y: number) => doc.elementFromPoint(x, y)?.closest<HTMLElement>(CONTROLS);
  const draw = () => {
    element.hidden = !cursor.out;
    element.style.left = `${cursor.at?.x ?? 0}px`;
    element.style.top = `${cursor.at?.y ?? 0}px`;
  };
  const mouseMoved = (event: MouseEvent) => {
    // Only a real movement of the mouse takes over. Browsers can also send `mousemove` when the
    // page shifts under a resting mouse, and that must not hide the pointer.
    if (!cursor.out || !event.isTrusted || (event.movementX === 0 && event.movementY === 0)) return;
    cursor.out = false;
    // The next lean of the stick goes on from where the mouse was.
    cursor.at = { x: event.clientX, y: event.clientY };
    ui.clearMark();
    draw();
  };
  doc.addEventListener('mousemove', mouseMoved);

  const focusPlainly = ui.focus;
  // A walk with the direction buttons takes a visible pointer along, so that the next press hits
  // the newly focused control. The rectangle is read after focusing, which may have scrolled the
  // page, and the speed is cleared so that earlier motion does not carry the pointer off.
  ui.focus = (control) => {
    focusPlainly(control);
    if (!cursor.out) return;
    cursor.at = centre(control.getBoundingClientRect());
    cursor.feel.vx = 0;
    cursor.feel.vy = 0;
    draw();
  };
  ui.cursorOut = () => cursor.out;
  ui.pressAtCursor = () => {
    const control = cursor.at && controlAt(cursor.at.x, cursor.at.y);
    if (!control || control.matches(':disabled')) return;
    control.focus({ preventScroll: true });
    control.click();
  };
  return {
    /** Nobody steers: the pointer waits, unseen, where it was. */
    rest() {
      if (!cursor.out) return;
      cursor.out = false;
      draw();
    },
    frame(pad: PadLike, dt: number) {
      // Built for each frame, so a resized window counts at once.
      const env = {
        width: view.innerWidth,
        height: view.innerHeight,
        controlAt: (x: number, y: number) => controlAt(x, y)?.getBoundingClientRect(),
      };
      if (!padDoorCursorFrame(pad, cursor, dt, env)) return;
      draw();
      // The mark follows the pointer, but the focus stays where it was until a press moves it.
      ui.clearMark();
      controlAt(cursor.at!.x, cursor.at!.y)?.classList.add(FOCUS_MARK);
    },
    detach() {
      doc.removeEventListener('mousemove', mouseMoved);
      element.remove();
    },
  };
}
