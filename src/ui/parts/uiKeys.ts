/** Keyboard, pad and mouse on the controls of windows and menus: one focus for all three. */

import { signal } from '@preact/signals';
import type { KeyCode } from '../../systems/input/actions';
import { comboOf } from '../../systems/input/bindings';
import { input } from '../../systems/input/input';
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
/** The right stick turns long pages: from this lean on, by so many pixels a second. */
const SCROLL_FROM = 0.25;
const SCROLL_SPEED = 840;

type Step = (direction: 1 | -1) => void;
/** Leans to the right and downwards, and for how long; true when it was taken. */
type StickTurn = (right: number, down: number, seconds: number) => boolean;

/** A key that does something in a window, with its twin on the pad. */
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

/** What Escape and the pad's B do, until the answer is called; the latest one counts. */
export const onBack = (back: () => void): (() => void) => pushed(backs, back);

/** What Page Up, Page Down and the pad's shoulder buttons do, until the answer is called. */
export const onTabStep = (step: Step): (() => void) => pushed(tabSteps, step);

/** What the right stick does instead of turning the page, until the answer is called; the latest one counts. */
export const onStick = (turn: StickTurn): (() => void) => pushed(stickTurns, turn);

/** A key of the window's own, until the answer is called; the latest one for a key counts. */
export const onShortcut = (shortcut: Shortcut): (() => void) => pushed(shortcuts, shortcut);

const shortcutFor = (by: 'code' | 'pad', key: KeyCode): Shortcut | undefined =>
  shortcuts.findLast((shortcut) => shortcut[by] === key);

/** Does what a key of the window on top does, for fingers that have none. */
export const pressShortcut = (code: KeyCode): void => shortcutFor('code', code)?.act();

/** True while a key is waited for: until then nothing else hears one. */
let capturing = false;

/** How long a question that nobody asked for ignores presses: they were meant for the world. */
const UNREAD_MS = 500;
/** True while the window on top has only just come up unasked. */
export const isUnread = signal(false);
let unreadTimer: ReturnType<typeof setTimeout> | undefined;

/** Keys that went down since the windows last changed: only these may repeat. */
const pressedHere = new Set<KeyCode>();

/** Called when a window opens or closes: what is held then was meant for the one before, or for the world. */
export function windowsChanged(opensUnasked = false): void {
  pressedHere.clear();
  clearTimeout(unreadTimer);
  isUnread.value = opensUnasked;
  if (opensUnasked) unreadTimer = setTimeout(() => (isUnread.value = false), UNREAD_MS);
}

const WRITTEN = 'input:not([type=range]), textarea';

/** Escape takes one step back for each press, and Enter and Space press a control once, however long they are held. */
function mayRepeat({ code, target }: KeyboardEvent): boolean {
  const writes = (target as HTMLElement).matches?.(WRITTEN);
  if (code === 'Escape' || !pressedHere.has(code)) return false;
  if (code === 'Enter' || code === 'NumpadEnter') return (target as HTMLElement).matches?.('textarea');
  return writes || code !== 'Space';
}

/** Comes before every listener of a window, so that none of them has to think of held keys. */
function dropUnmeant(event: KeyboardEvent): void {
  if (!input.playing && (isUnread.value || (event.repeat && !mayRepeat(event)))) {
    event.preventDefault();
    event.stopImmediatePropagation();
  } else if (!event.repeat) pressedHere.add(event.code);
}

const MODIFIER = /^(Control|Shift|Alt)(Left|Right)$/;
const MOUSE_BUTTONS = ['Mouse0', 'Mouse2', 'Mouse1'];

/**
 * Waits for one key, mouse button, wheel turn or pad button, and answers its code. Escape answers null, unless it may be
 * chosen as well.
 * A modifier counts by itself when it is let go, or together with the key that is pressed while it is down.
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
    // The button that was just pressed must not also press what has the focus.
    const wait = () => {
      if (navigator.getGamepads().some((pad) => pad?.buttons.some(({ pressed }) => pressed)))
        requestAnimationFrame(wait);
      else capturing = false;
    };
    requestAnimationFrame(wait);
  };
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
    // Its click would press what lies under the pointer.
    const swallow = (event: Event) => event.stopImmediatePropagation();
    if (button === 0) window.addEventListener('click', swallow, { capture: true, once: true });
    return MOUSE_BUTTONS[button] ?? `Mouse${button}`;
  });
  // A finger has no keys: it has changed its mind.
  listen('touchstart', () => null);
  listen('wheel', ({ deltaY }) => (deltaY < 0 ? 'WheelUp' : 'WheelDown'));
  if (device === 'pad') watchPadButton(settle, signal);
}

/** The first pad button that goes down from now on. */
function watchPadButton(settle: (code: KeyCode) => void, signal: AbortSignal): void {
  const read = () =>
    navigator
      .getGamepads()
      .find((pad) => pad?.connected)
      ?.buttons.map(({ pressed }) => pressed) ?? [];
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

const listens = (): boolean => !input.playing && !capturing && !isUnread.value;

let attached = false;

let writeByPad: ((field: WrittenField) => void) | undefined;
/** What comes up when a pad presses a field to write in: it has no letters of its own. */
export const onPadWrites = (write: (field: WrittenField) => void): void => {
  writeByPad = write;
};

/** Called by whatever puts controls on the page; only the first call does anything. */
export function attachUiKeys(): void {
  if (attached) return;
  attached = true;
  const ui = domDoorUi(document);
  window.addEventListener('keydown', dropUnmeant, { capture: true });
  for (const type of ['mousedown', 'click'] as const)
    window.addEventListener(type, (event) => isUnread.value && event.stopImmediatePropagation(), {
      capture: true,
    });
  window.addEventListener('keydown', (event) => {
    if (event.isTrusted) input.use('keys');
    if (input.playing || event.altKey || event.ctrlKey || event.metaKey) return;
    const target = event.target as HTMLElement;
    const writes = target.matches?.(WRITTEN);
    const direction = ARROWS[event.code];
    const sideways = direction === 'left' || direction === 'right';
    if (event.code === 'Escape' && backs.length > 0) backs[backs.length - 1]!();
    else if (event.code === 'PageUp' && tabSteps.length > 0) tabSteps[tabSteps.length - 1]!(-1);
    else if (event.code === 'PageDown' && tabSteps.length > 0) tabSteps[tabSteps.length - 1]!(1);
    else if (!writes && !event.repeat && shortcutFor('code', event.code))
      shortcutFor('code', event.code)!.act();
    else if (direction && !(sideways && (writes || target.matches?.('[type=range]')))) walk(direction);
    else return;
    input.takeKey(event);
  });
  // The one light follows the mouse, unless the player is writing.
  window.addEventListener('pointermove', (event) => {
    if (input.playing || event.pointerType === 'touch' || (event.movementX === 0 && event.movementY === 0))
      return;
    input.use('keys');
    if (document.activeElement?.matches(WRITTEN) || event.buttons !== 0) return;
    const control = (event.target as Element).closest?.<HTMLElement>('.choosable');
    const focusable = control?.matches('button, a, [tabindex]') ? control : control?.querySelector('input');
    if (focusable && focusable !== document.activeElement) focusable.focus({ preventScroll: true });
  });
  lightByTouch();
  window.addEventListener('click', (event) => {
    if ((event.target as Element).closest?.('.choosable')) playUiSound('ButtonClick');
  });
  // Before the button that presses controls: what such a press brings up must not hear it, too.
  watchPads();
  followLostFocus(ui);
  attachMenuPad({
    focusStyle: false,
    getPads: () => navigator.getGamepads(),
    listens,
    confirms: () => document.querySelector('.layer:not([inert]) [data-pad=Pad0]') === null,
    write: (field) => writeByPad?.(field),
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
 * A finger cannot point without pressing. Where the light shows more of a thing (`data-tells`), the first touch only
 * brings the light, and the next one does what a press does.
 */
function lightByTouch(): void {
  let lit: HTMLElement | null = null;
  const options = { capture: true };
  window.addEventListener(
    'pointerdown',
    ({ pointerType, target }) => {
      lit = null;
      if (pointerType !== 'touch') return;
      if (!input.playing) input.use('touch');
      const control = (target as Element).closest?.<HTMLElement>('[data-tells]') ?? null;
      lit = control === document.activeElement ? null : control;
    },
    options,
  );
  window.addEventListener(
    'click',
    (event) => {
      if (!lit?.contains(event.target as Node)) return;
      event.stopImmediatePropagation();
      lit.focus({ preventScroll: true });
      lit = null;
    },
    options,
  );
}

/** Pictures after which a control that is gone was not just drawn anew, and no closing window gives the focus back. */
const LOST_AFTER = 3;

/** If the focused control goes, as a row that was bought, the player goes on from the nearest one to it. */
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
      ++lost >= LOST_AFTER
    ) {
      const next = nearestTo(last.rect, ui.candidates());
      last = undefined;
      if (next) ui.focus(next.control);
    }
  };
  requestAnimationFrame(look);
}

const topBody = () => document.querySelector('.layer:not([inert]) > .window > .body');

/** A window that is only read has nothing to walk over: the arrows turn its text. */
function scrollText(direction: Direction): boolean {
  const body = topBody();
  const turns = direction === 'down' ? 1 : direction === 'up' ? -1 : 0;
  if (!body || turns === 0 || body.querySelector('button, input, textarea, a')) return false;
  body.scrollBy({ top: turns * body.clientHeight * 0.4, behavior: 'smooth' });
  return true;
}

/** Beside the walk over the controls: the shoulder buttons turn tabs, the right stick turns pages, and prompts show the pad's buttons. */
function watchPads(): void {
  let wereDown: readonly boolean[] = [];
  let last = performance.now();
  const look = (at: number) => {
    requestAnimationFrame(look);
    const seconds = Math.min(0.1, Math.max(0, at - last) / 1000);
    last = at;
    const pad = navigator.getGamepads().find((found) => found?.connected);
    const areDown = pad?.buttons.map(({ pressed }) => pressed) ?? [];
    const fresh = areDown.findIndex((pressed, button) => pressed && !wereDown[button]);
    wereDown = areDown;
    if (!listens()) return;
    if (fresh >= 0) shortcutFor('pad', `Pad${fresh}`)?.act();
    if (areDown.includes(true)) input.use('pad');
    const [right = 0, down = 0] = pad?.axes.slice(2) ?? [];
    if (Math.hypot(right, down) > SCROLL_FROM && !stickTurns.at(-1)?.(right, down, seconds))
      topBody()?.scrollBy(0, down * SCROLL_SPEED * seconds);
    if (fresh === SHOULDERS.left) tabSteps.at(-1)?.(-1);
    else if (fresh === SHOULDERS.right) tabSteps.at(-1)?.(1);
  };
  requestAnimationFrame(look);
}
