/** Keyboard, gamepad and mouse for the controls of windows and menus. All three share one focus. */

import { signal } from '@preact/signals';
import type { KeyCode } from '../../systems/input/actions';
import { comboOf, splitCombo } from '../../systems/input/bindings';
import { input } from '../../systems/input/input';
import { padInUse } from '../../systems/input/padInUse';
import { playUiSound } from '../skin/uiSounds';
import { attachMenuPad, domDoorUi, type WrittenField } from './pad/menuPad';
import { PAD_POINTER_ART, padDoorCursorLaw } from './pad/padDoorCursorLaw';
import { type Candidate, type Direction, nearestTo, nextFocus } from './pad/padWalk';

const ARROWS: Readonly<Record<string, Direction>> = {
  ArrowUp: 'up',
  ArrowDown: 'down',
  ArrowLeft: 'left',
  ArrowRight: 'right',
};
const SHOULDERS = { left: 4, right: 5 } as const;
/** The right stick scrolls long pages: the minimum lean, and pixels per second. */
const SCROLL_DEAD_ZONE = 0.25;
const SCROLL_PX_PER_SECOND = 840;

type Step = (direction: 1 | -1) => void;
/** Gets the stick's lean to the right and down, and the seconds passed. Returns true if it used the input. */
type StickTurn = (right: number, down: number, seconds: number) => boolean;

/** A key with an action in a window, and the matching pad button. */
export interface Shortcut {
  readonly code: KeyCode;
  readonly pad: KeyCode;
  act(): void;
}

const backs: (() => void)[] = [];
const tabSteps: Step[] = [];
const shortcuts: Shortcut[] = [];
const stickTurns: StickTurn[] = [];

function pushed<Entry>(list: Entry[], entry: Entry): () => void {
  list.push(entry);
  return () => {
    const at = list.lastIndexOf(entry);
    if (at >= 0) list.splice(at, 1);
  };
}

/** Sets what Escape and the pad's B do; the latest handler counts. Returns the unsubscribe function. */
export const onBack = (back: () => void): (() => void) => pushed(backs, back);

/** Sets what Page Up, Page Down and the shoulder buttons do. Returns the unsubscribe function. */
export const onTabStep = (step: Step): (() => void) => pushed(tabSteps, step);

/**
 * Uses the right stick for something other than scrolling; the latest handler counts. Returns the unsubscribe
 * function.
 */
export const onStick = (turn: StickTurn): (() => void) => pushed(stickTurns, turn);

/** Adds a key to a window; the latest one for a key counts. Returns the unsubscribe function. */
export const onShortcut = (shortcut: Shortcut): (() => void) => pushed(shortcuts, shortcut);

const shortcutFor = (by: 'code' | 'pad', key: KeyCode): Shortcut | undefined =>
  // Some keyboards of touch screens send no code, and some shortcuts have no pad button.
  key === '' ? undefined : shortcuts.findLast((shortcut) => shortcut[by] === key);

/** Triggers a key of the top window, for buttons on touch screens. */
export const pressShortcut = (code: KeyCode): void => shortcutFor('code', code)?.act();

/** True while `captureKey` waits for a key: nothing else may receive it. */
let capturing = false;
/** Ends the wait without a key. */
let cancelCapture = () => {};

/** Milliseconds for which a window that opened by surprise ignores input, which was meant for the world. */
const IGNORE_INPUT_MS = 500;
/** True while the top window ignores input for that reason. */
export const isInputIgnored = signal(false);
let ignoreTimer: ReturnType<typeof setTimeout> | undefined;

/** Keys pressed since the windows last changed. Only these may repeat. */
const pressedHere = new Set<KeyCode>();

/**
 * Called when a window opens or closes. Keys held at that time were meant for the previous one, or for the
 * world.
 */
export function windowsChanged(opensUnasked = false): void {
  // In the shared world the player may die while the controls window waits for a key.
  cancelCapture();
  pressedHere.clear();
  clearTimeout(ignoreTimer);
  isInputIgnored.value = opensUnasked;
  if (opensUnasked) ignoreTimer = setTimeout(() => (isInputIgnored.value = false), IGNORE_INPUT_MS);
}

const TEXT_FIELD = 'input:not([type=range]), textarea';

/** Escape never repeats; Enter and Space press a control only once, however long they are held. */
function mayRepeat({ code, target }: KeyboardEvent): boolean {
  const writes = (target as HTMLElement).matches?.(TEXT_FIELD);
  if (code === 'Escape' || !pressedHere.has(code)) return false;
  if (code === 'Enter' || code === 'NumpadEnter') return (target as HTMLElement).matches?.('textarea');
  return writes || code !== 'Space';
}

/** Runs before the windows' own listeners, so that they need not handle held keys. */
function dropUnintendedKeys(event: KeyboardEvent): void {
  if (!input.playing && (isInputIgnored.value || (event.repeat && !mayRepeat(event)))) {
    event.preventDefault();
    event.stopImmediatePropagation();
  } else if (!event.repeat) pressedHere.add(event.code);
}

const IS_LETTER = /^\p{L}$/u;
/** The field that searches the top window's list. Letters go there if no key of the window has them. */
const searchField = () => topBody()?.querySelector<HTMLInputElement>('[type=search]');

const MODIFIER = /^(Control|Shift|Alt)(Left|Right)$/;
const MODIFIER_FLAGS: Readonly<Record<string, 'altKey' | 'ctrlKey' | 'shiftKey'>> = {
  Control: 'ctrlKey',
  Shift: 'shiftKey',
  Alt: 'altKey',
};

/** The shortcut that has this key together with a held modifier: the player may have bound an action so. */
const combinedShortcut = (event: KeyboardEvent): Shortcut | undefined =>
  shortcuts.findLast(({ code }) => {
    const [first = '', second] = splitCombo(code) ?? [];
    const flag = MODIFIER_FLAGS[MODIFIER.exec(first)?.[1] ?? ''];
    return second === event.code && flag !== undefined && event[flag];
  });
const MOUSE_BUTTONS = ['Mouse0', 'Mouse2', 'Mouse1'];

/**
 * Waits for one key, mouse button, wheel turn or pad button, and passes its code to `done`. Escape gives null
 * unless `takesEscape` is set, and so do a pad button where a key is wanted, and a window that opens or closes. A
 * modifier counts when it is released, or together with the key pressed while it is held.
 */
export function captureKey(
  device: 'keys' | 'pad',
  done: (code: KeyCode | null) => void,
  takesEscape = false,
): void {
  capturing = true;
  const stop = new AbortController();
  const { signal } = stop;
  const settle = (code: KeyCode | null) => {
    if (signal.aborted) return;
    stop.abort();
    done(code);
    // The pressed button must not also press the focused control.
    const wait = () => {
      if (padInUse(navigator.getGamepads())?.buttons.some(({ pressed }) => pressed))
        requestAnimationFrame(wait);
      else capturing = false;
    };
    requestAnimationFrame(wait);
  };
  cancelCapture = () => settle(null);
  const listen = <K extends keyof WindowEventMap>(
    type: K,
    take: (event: WindowEventMap[K]) => KeyCode | null | undefined,
  ) =>
    window.addEventListener(
      type,
      (event) => {
        event.preventDefault();
        event.stopImmediatePropagation();
        const code = take(event);
        if (code === null || (code !== undefined && device === 'keys')) settle(code);
      },
      { capture: true, passive: false, signal },
    );
  let modifier: KeyCode | undefined;
  listen('keydown', ({ code }) => {
    if (code === 'Escape' && !takesEscape) return null;
    if (!MODIFIER.test(code)) return modifier ? comboOf(modifier, code) : code;
    modifier = code;
    return undefined;
  });
  listen('keyup', ({ code }) => (code === modifier ? code : undefined));
  listen('mousedown', ({ button }) => {
    // The following click would press what is under the pointer.
    const swallow = (event: Event) => event.stopImmediatePropagation();
    if (button === 0) window.addEventListener('click', swallow, { capture: true, once: true });
    return MOUSE_BUTTONS[button] ?? `Mouse${button}`;
  });
  // A touch cancels the capture.
  listen('touchstart', () => null);
  listen('wheel', ({ deltaY }) => (deltaY < 0 ? 'WheelUp' : 'WheelDown'));
  // Any pad button cancels the capture of a key: a player with only a gamepad could not continue otherwise.
  watchPadButton((code) => settle(device === 'pad' ? code : null), signal);
}

/** The first pad button pressed from now on. */
function watchPadButton(settle: (code: KeyCode) => void, signal: AbortSignal): void {
  const read = () => padInUse(navigator.getGamepads())?.buttons.map(({ pressed }) => pressed) ?? [];
  let before = read();
  const look = () => {
    if (signal.aborted) return;
    const now = read();
    const button = now.findIndex((pressed, index) => pressed && !before[index]);
    before = now;
    if (button >= 0) settle(`Pad${button}`);
    else requestAnimationFrame(look);
  };
  requestAnimationFrame(look);
}

const listens = (): boolean => !input.playing && !capturing && !isInputIgnored.value;

/** Milliseconds in which a second press, also of a key or a pad, was meant for what was there before. */
const DOUBLE_PRESS_MS = 600;
/** The window of the last click. Null for the page below all windows. */
let clickedLayer: Element | null = null;
let clickedAt = Number.NEGATIVE_INFINITY;

/** Drops the second click of a double-click in another window, and double presses of controls that ignore them. */
function dropSecondClick(event: MouseEvent): void {
  const target = event.target as Element;
  const layer = target.closest?.('.layer') ?? null;
  const isDouble = event.detail > 1 || event.timeStamp - clickedAt < DOUBLE_PRESS_MS;
  if (isDouble && target.closest?.('[data-ignores-double-press]')) {
    event.stopImmediatePropagation();
    return;
  }
  if (event.detail > 1 && layer !== clickedLayer) event.stopImmediatePropagation();
  clickedLayer = layer;
  clickedAt = event.timeStamp;
}

let attached = false;

let openPadKeyboard: ((field: WrittenField) => void) | undefined;
/** Sets what opens when a pad presses a text field: the on-screen keyboard. */
export const onPadTextField = (write: (field: WrittenField) => void): void => {
  openPadKeyboard = write;
};

/** Call it before adding controls to the page. Only the first call has an effect. */
export function attachUiKeys(): void {
  if (attached) return;
  attached = true;
  const ui = domDoorUi(document);
  window.addEventListener('keydown', dropUnintendedKeys, { capture: true });
  for (const type of ['mousedown', 'click'] as const)
    window.addEventListener(type, (event) => isInputIgnored.value && event.stopImmediatePropagation(), {
      capture: true,
    });
  window.addEventListener('click', dropSecondClick, { capture: true });
  window.addEventListener('keydown', (event) => {
    if (event.isTrusted) input.use('keys');
    // The arrows, Page Down and Escape belong to the suggestions of an input method, as for Japanese.
    if (input.playing || event.isComposing) return;
    const target = event.target as HTMLElement;
    const writes = target.matches?.(TEXT_FIELD);
    const combined = writes || event.repeat ? undefined : combinedShortcut(event);
    if (combined) {
      combined.act();
      input.markHandled(event);
      return;
    }
    if (event.altKey || event.ctrlKey || event.metaKey) return;
    const direction = ARROWS[event.code];
    const sideways = direction === 'left' || direction === 'right';
    if (event.code === 'Escape' && backs.length > 0) backs[backs.length - 1]!();
    else if (event.code === 'PageUp' && tabSteps.length > 0) tabSteps[tabSteps.length - 1]!(-1);
    else if (event.code === 'PageDown' && tabSteps.length > 0) tabSteps[tabSteps.length - 1]!(1);
    else if (!writes && !event.repeat && shortcutFor('code', event.code))
      shortcutFor('code', event.code)!.act();
    else if (!writes && IS_LETTER.test(event.key) && searchField()) {
      // The letter is written into the field, which now has the focus.
      searchField()!.focus({ preventScroll: true });
      return;
    } else if (direction && !(sideways && (writes || target.matches?.('[type=range]')))) walk(direction);
    else return;
    input.markHandled(event);
  });
  // Focus follows the mouse, except while the player is typing.
  window.addEventListener('pointermove', (event) => {
    if (input.playing || event.pointerType === 'touch' || (event.movementX === 0 && event.movementY === 0))
      return;
    input.use('keys');
    if (document.activeElement?.matches(TEXT_FIELD) || event.buttons !== 0) return;
    const control = (event.target as Element).closest?.<HTMLElement>('.choosable');
    const focusable = control?.matches('button, a, [tabindex]') ? control : control?.querySelector('input');
    if (focusable && focusable !== document.activeElement) focusable.focus({ preventScroll: true });
  });
  focusByTouch();
  window.addEventListener('click', (event) => {
    if ((event.target as Element).closest?.('.choosable')) playUiSound('ButtonClick');
  });
  // Must come before `attachMenuPad`: a window opened by a button press must not receive that press too.
  watchPads();
  followLostFocus(ui);
  attachMenuPad({
    focusStyle: false,
    getPads: () => navigator.getGamepads(),
    listens,
    confirms: () => document.querySelector('.layer:not([inert]) [data-pad=Pad0]') === null,
    write: (field) => openPadKeyboard?.(field),
    cursor: { law: padDoorCursorLaw, art: PAD_POINTER_ART },
  });

  function walk(direction: Direction): void {
    if (scrollText(direction)) return;
    const candidates = ui.candidates();
    const from = candidates.find(({ control }) => control === document.activeElement);
    const to = from ? nextFocus(from.rect, candidates, direction) : candidates[0];
    if (to) ui.focus(to.control);
  }
}

/**
 * Touch cannot hover. For controls with `data-tells`, which show details on focus, the first touch only
 * focuses, and the next one presses.
 */
function focusByTouch(): void {
  let touched: HTMLElement | null = null;
  const options = { capture: true };
  window.addEventListener(
    'pointerdown',
    ({ pointerType, target }) => {
      touched = null;
      if (pointerType !== 'touch') return;
      if (!input.playing) input.use('touch');
      const control = (target as Element).closest?.<HTMLElement>('[data-tells]') ?? null;
      touched = control === document.activeElement ? null : control;
    },
    options,
  );
  window.addEventListener(
    'click',
    (event) => {
      if (!touched?.contains(event.target as Node)) return;
      event.stopImmediatePropagation();
      touched.focus({ preventScroll: true });
      touched = null;
    },
    options,
  );
}

/**
 * Frames to wait before moving a lost focus: the control may be redrawn, or a closing window may restore the
 * focus.
 */
const LOST_FOCUS_FRAMES = 3;

/** If the focused control disappears, for example a row that was bought, the nearest one gets the focus. */
function followLostFocus(ui: ReturnType<typeof domDoorUi>): void {
  let last: Candidate<HTMLElement> | undefined;
  let lost = 0;
  const look = () => {
    requestAnimationFrame(look);
    const active = document.activeElement as HTMLElement | null;
    if (input.playing) last = undefined;
    else if (active && active !== document.body) {
      last = { control: active, rect: active.getBoundingClientRect() };
      lost = 0;
    } else if (
      last &&
      !(last.control.isConnected && !last.control.matches(':disabled')) &&
      ++lost >= LOST_FOCUS_FRAMES
    ) {
      const next = nearestTo(last.rect, ui.candidates());
      last = undefined;
      if (next) ui.focus(next.control);
    }
  };
  requestAnimationFrame(look);
}

const topBody = () => document.querySelector('.layer:not([inert]) > .window > .body');

/** In a window without controls the arrows scroll the text. */
function scrollText(direction: Direction): boolean {
  const body = topBody();
  const turns = direction === 'down' ? 1 : direction === 'up' ? -1 : 0;
  if (!body || turns === 0 || body.querySelector('button, input, textarea, a')) return false;
  body.scrollBy({ top: turns * body.clientHeight * 0.4, behavior: 'smooth' });
  return true;
}

/**
 * Gamepad input besides navigation: shoulder buttons switch tabs, the right stick scrolls, and prompts show
 * pad buttons.
 */
function watchPads(): void {
  let wereDown: readonly boolean[] = [];
  let last = performance.now();
  const look = (at: number) => {
    requestAnimationFrame(look);
    const seconds = Math.min(0.1, Math.max(0, at - last) / 1000);
    last = at;
    const pad = padInUse(navigator.getGamepads());
    const areDown = pad?.buttons.map(({ pressed }) => pressed) ?? [];
    const fresh = areDown.findIndex((pressed, button) => pressed && !wereDown[button]);
    wereDown = areDown;
    if (!listens()) return;
    if (fresh >= 0) shortcutFor('pad', `Pad${fresh}`)?.act();
    if (areDown.includes(true)) input.use('pad');
    const [right = 0, down = 0] = pad?.axes.slice(2) ?? [];
    if (Math.hypot(right, down) > SCROLL_DEAD_ZONE && !stickTurns.at(-1)?.(right, down, seconds))
      topBody()?.scrollBy(0, down * SCROLL_PX_PER_SECOND * seconds);
    if (fresh === SHOULDERS.left) tabSteps.at(-1)?.(-1);
    else if (fresh === SHOULDERS.right) tabSteps.at(-1)?.(1);
  };
  requestAnimationFrame(look);
}
