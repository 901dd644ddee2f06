/**
 * Gamepad control of a page's own controls: launcher, main menu and the game's windows. Imports little, as the launcher
 * loads it, too.
 */

import { padInUse } from '../../../systems/input/padInUse';
import { type CursorLaw, type DoorCursor, padDoorCursorFrame } from './padPointer';
import {
  type Candidate,
  centre,
  createDoorState,
  type DoorUi,
  ignoreHeld,
  type PadLike,
  type PadRect,
  padDoorFrame,
} from './padWalk';

const CONTROLS =
  'button, a[href], input:not([type=hidden]), select, textarea, [tabindex]:not([tabindex="-1"])';
const FOCUS_MARK = 'pad-focus';

/** Text fields. */
export type WrittenField = HTMLInputElement | HTMLTextAreaElement;
const isWritten = (control: HTMLElement): control is WrittenField =>
  control.matches('textarea, input:not([type=range], [type=checkbox], [type=radio], [type=file])');

/** A list that scrolls. */
interface Scroller {
  readonly element: Element;
  readonly box: DOMRect;
  /** Whether its middle is on the screen, and nothing covers it. */
  readonly isInSight: boolean;
}

/** Whether players can scroll it. Code could also scroll a button whose label is cut off. */
function mayScroll(element: Element): boolean {
  const { overflowX, overflowY } = getComputedStyle(element);
  return /auto|scroll/.test(`${overflowX} ${overflowY}`);
}

type ScrollerOf = (element: Element) => Scroller | undefined;

/** Returns a function that finds an element's list. It remembers those of parents, as a window may have hundreds of controls. */
function findScrollers(doc: Document): ScrollerOf {
  const { innerWidth = 0, innerHeight = 0 } = doc.defaultView ?? {};
  const known = new Map<Element, Scroller | undefined>();
  const measure = (element: Element): Scroller => {
    const box = element.getBoundingClientRect();
    const [left, top] = [Math.max(0, box.left), Math.max(0, box.top)];
    const [right, bottom] = [Math.min(innerWidth, box.right), Math.min(innerHeight, box.bottom)];
    const middle = () => doc.elementFromPoint((left + right) / 2, (top + bottom) / 2);
    return { element, box, isInSight: right > left && bottom > top && element.contains(middle()) };
  };
  const scrollerOf: ScrollerOf = (element) => {
    const at = element.parentElement;
    if (!at) return undefined;
    if (known.has(at)) return known.get(at);
    const isScroller =
      mayScroll(at) && (at.scrollHeight > at.clientHeight || at.scrollWidth > at.clientWidth);
    const found = isScroller ? measure(at) : scrollerOf(at);
    known.set(at, found);
    return found;
  };
  return scrollerOf;
}

const isIn = (box: PadRect, x: number, y: number): boolean =>
  x >= box.x && y >= box.y && x < box.x + box.width && y < box.y + box.height;

/** Whether a click could reach it, now or after scrolling its list. */
function reachable(doc: Document, element: Element, rect: DOMRect, scroller: Scroller | undefined): boolean {
  if (scroller?.isInSight) return true;
  const { x, y } = centre(rect);
  if (scroller && !isIn(scroller.box, x, y)) return false;
  const { innerWidth = 0, innerHeight = 0 } = doc.defaultView ?? {};
  return (
    isIn({ x: 0, y: 0, width: innerWidth, height: innerHeight }, x, y) &&
    element.contains(doc.elementFromPoint(x, y))
  );
}

/** Of a text's visible height, per step. */
const SCROLL_FRACTION = 0.4;

/** The height of a hidden control at the edge of its list. */
const EDGE_PX = 2;

/**
 * Where a control is on the way from the list `from`, or from outside all lists. What is scrolled out of view is between a
 * list and what is above or below it: the footer comes after the last row, and above the footer is the next hidden row.
 */
function placeOnTheWay(
  element: Element,
  rect: DOMRect,
  from: Scroller | undefined,
  scroller: Scroller | undefined,
): DOMRect {
  const { x, y, width, height } = rect;
  if (from && !from.element.contains(element)) {
    const { scrollHeight, clientHeight, scrollTop } = from.element;
    if (y >= from.box.bottom)
      return new DOMRect(x, y + scrollHeight - clientHeight - scrollTop, width, height);
    return rect.bottom <= from.box.top ? new DOMRect(x, y - scrollTop, width, height) : rect;
  }
  if (!scroller || scroller.element === from?.element) return rect;
  const { box } = scroller;
  const top = Math.min(Math.max(y, box.top), box.bottom - EDGE_PX);
  const bottom = Math.max(Math.min(rect.bottom, box.bottom), top + EDGE_PX);
  return new DOMRect(x, top, width, bottom - top);
}

/** The next control in a row of tabs or a window's footer: left and right stay there even if another control is nearer. */
export function besideInRow(control: HTMLElement, direction: 1 | -1): HTMLElement | undefined {
  const row = control.closest('[role=tablist], footer');
  const controls = [...(row?.querySelectorAll<HTMLElement>('[role=tab], footer button:enabled') ?? [])];
  return controls.includes(control) ? controls[controls.indexOf(control) + direction] : undefined;
}

/**
 * The page's own controls, operated as by mouse or keyboard. `write` opens an on-screen keyboard for text
 * fields.
 */
export function domDoorUi(
  doc: Document = document,
  write?: (field: WrittenField) => void,
): DoorUi<HTMLElement> & { clearMark(): void } {
  const clearMark = () => doc.querySelector(`.${FOCUS_MARK}`)?.classList.remove(FOCUS_MARK);
  const candidates = () => {
    const found: Candidate<HTMLElement>[] = [];
    // A window that is still rising into view would have no controls on the screen.
    for (const rising of doc.querySelector('.layer:not([inert]) > .window')?.getAnimations() ?? [])
      rising.finish();
    const scrollerOf = findScrollers(doc);
    const from = doc.activeElement ? scrollerOf(doc.activeElement) : undefined;
    for (const control of doc.querySelectorAll<HTMLElement>(CONTROLS)) {
      // Skips controls that have a key of their own, such as the x that deletes a save.
      if (control.matches(':disabled, [data-aside]') || control.closest('[inert]')) continue;
      // Uses the label's width: otherwise moving down from a slider would skip the switches below it.
      const place = control.closest('label') ?? control;
      const rect = place.getBoundingClientRect();
      if (rect.width < 1 || rect.height < 1 || getComputedStyle(control).visibility === 'hidden') continue;
      const scroller = scrollerOf(place);
      if (reachable(doc, place, rect, scroller))
        found.push({ control, rect, onTheWay: placeOnTheWay(place, rect, from, scroller) });
    }
    return found;
  };
  return {
    clearMark,
    candidates,
    active() {
      const active = doc.activeElement;
      return candidates().find(({ control }) => control === active)?.control;
    },
    connected: (control) => control.isConnected,
    focus(control) {
      clearMark();
      try {
        control.focus({ preventScroll: true, focusVisible: true } as FocusOptions);
      } catch {
        control.focus();
      }
      control.classList.add(FOCUS_MARK);
      control.scrollIntoView({ block: 'center', inline: 'nearest' });
    },
    press(control) {
      if (write && isWritten(control)) write(control);
      // Submits the form, as Enter does on a slider.
      else if (control.matches('[type=range]')) {
        (control as HTMLInputElement).form?.querySelector<HTMLElement>('[type=submit]')?.click();
      } else control.click();
    },
    back() {
      let target = doc.activeElement as HTMLElement | null;
      if (target?.matches('input, textarea, [contenteditable]')) {
        target.blur();
        target = doc.body;
      }
      const key = { key: 'Escape', code: 'Escape', bubbles: true, cancelable: true };
      (target ?? doc.body).dispatchEvent(new KeyboardEvent('keydown', key));
    },
    step(control, direction) {
      const tab = besideInRow(control, direction);
      if (tab) {
        this.focus(tab);
        return true;
      }
      if (control instanceof HTMLSelectElement) {
        const next = Math.min(control.options.length - 1, Math.max(0, control.selectedIndex + direction));
        if (next !== control.selectedIndex) {
          control.selectedIndex = next;
          control.dispatchEvent(new Event('change', { bubbles: true }));
        }
        return true;
      }
      if (!(control instanceof HTMLInputElement) || control.type !== 'range') return false;
      if (direction > 0) control.stepUp();
      else control.stepDown();
      control.dispatchEvent(new Event('input', { bubbles: true }));
      control.dispatchEvent(new Event('change', { bubbles: true }));
      return true;
    },
    scroll(control, direction) {
      if (!mayScroll(control)) return false;
      const { scrollTop, clientHeight } = control;
      control.scrollTop += direction * clientHeight * SCROLL_FRACTION;
      return control.scrollTop !== scrollTop;
    },
  };
}

export interface MenuPadOptions {
  readonly doc?: Document;
  readonly getPads?: () => Iterable<PadLike | null>;
  /** False for a page that draws its own focus. */
  readonly focusStyle?: boolean;
  readonly cursor?: { readonly law: CursorLaw; readonly art: string };
  /**
   * False while the page ignores input. Buttons held during that time count only after they were released.
   */
  readonly listens?: () => boolean;
  /** False while the confirm button has another use. */
  readonly confirms?: () => boolean;
  /** Opens an on-screen keyboard for a text field. */
  readonly write?: (field: WrittenField) => void;
}

/** Starts reading gamepads. Returns the function that stops it and cleans up. */
export function attachMenuPad(options: MenuPadOptions = {}): () => void {
  const { doc = document, focusStyle = true } = options;
  const view = doc.defaultView;
  if (!view?.requestAnimationFrame) return () => {};
  const getPads = options.getPads ?? (() => view.navigator.getGamepads?.() ?? []);
  const ui: DoorUi<HTMLElement> & { clearMark(): void } = domDoorUi(doc, options.write);
  const state = createDoorState<HTMLElement>();

  let style: HTMLStyleElement | undefined;
  if (focusStyle) {
    style = doc.createElement('style');
    style.textContent = `.${FOCUS_MARK} { outline: 2px solid #d9b25a !important; outline-offset: 2px !important }`;
    doc.head.append(style);
  }
  const pointer = options.cursor && attachCursor(doc, view, options.cursor, ui);
  const { press, pressAtCursor } = ui;
  const confirms = () => options.confirms?.() !== false;
  ui.press = (control) => confirms() && press(control);
  if (pressAtCursor) ui.pressAtCursor = () => confirms() && pressAtCursor();

  const readPad = (): PadLike | undefined => {
    try {
      return padInUse(getPads());
    } catch {
      // An error while reading pads counts as no pad.
      return undefined;
    }
  };
  // The press that opened a dialog must not also press its main button.
  const padAtStart = readPad();
  if (padAtStart) ignoreHeld(padAtStart, state, !pointer);

  let before: number | undefined;
  let frame = view.requestAnimationFrame(function loop() {
    const now = view.performance.now();
    const dt = before === undefined ? 0 : Math.min(0.1, (now - before) / 1000);
    before = now;
    const pad = readPad();
    if (pad && options.listens?.() === false) {
      pointer?.rest();
      ignoreHeld(pad, state, !pointer);
    } else if (pad) {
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
    if (!cursor.out || !event.isTrusted || (event.movementX === 0 && event.movementY === 0)) return;
    cursor.out = false;
    cursor.at = { x: event.clientX, y: event.clientY };
    ui.clearMark();
    draw();
  };
  doc.addEventListener('mousemove', mouseMoved);

  const focusPlainly = ui.focus;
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
    if (!cursor.at) return;
    const { x: clientX, y: clientY } = cursor.at;
    const control = controlAt(clientX, clientY);
    if (!control) {
      // Not a control: clicks the position itself, for example a place on a map.
      const click = new MouseEvent('click', { bubbles: true, clientX, clientY });
      doc.elementFromPoint(clientX, clientY)?.dispatchEvent(click);
    } else if (!control.matches(':disabled')) {
      control.focus({ preventScroll: true });
      ui.press(control);
    }
  };
  return {
    /** Hides the pointer while it is not in use. It keeps its position. */
    rest() {
      if (!cursor.out) return;
      cursor.out = false;
      draw();
    },
    frame(pad: PadLike, dt: number) {
      const env = {
        width: view.innerWidth,
        height: view.innerHeight,
        controlAt: (x: number, y: number) => controlAt(x, y)?.getBoundingClientRect(),
      };
      if (!padDoorCursorFrame(pad, cursor, dt, env)) return;
      draw();
      ui.clearMark();
      const { x: clientX, y: clientY } = cursor.at!;
      controlAt(clientX, clientY)?.classList.add(FOCUS_MARK);
      const moved = new PointerEvent('pointermove', { bubbles: true, clientX, clientY });
      doc.elementFromPoint(clientX, clientY)?.dispatchEvent(moved);
    },
    detach() {
      doc.removeEventListener('mousemove', mouseMoved);
      element.remove();
    },
  };
}
