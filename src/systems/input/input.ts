/**
 * Converts keyboard, mouse, gamepad and touch input to the game's actions.
 *
 * Call `update()` once per frame, then read `held`, `pressed`, `move` and `takeLook`. While a window is open
 * (`openWindow`), these report nothing and the pointer is free.
 */

import { Emitter } from '../../core/emitter';
import { featureCodes } from '../settings/featureKeys';
import { anySettingChanged } from '../settings/modSettings';
import { readSetting } from '../settings/settings';
import { type Action, type KeyCode, PAD_CROSS } from './actions';
import { type Bindings, bindingsChanged, readBindings, splitCombo } from './bindings';
import { padInUse } from './padInUse';
import { WheelNotches } from './wheelNotches';

/** Radians of view rotation per pixel of mouse movement, at sensitivity 1. */
const MOUSE_TURN = 0.0022;
/** Radians per second with the right stick fully tilted. */
const STICK_TURN = 3.2;
const KEY_TURN = 1.8;
const STICK_DEADZONE = 0.19;
/** Factor for dragging with a finger, which moves less than a mouse. */
const DRAG_TURN = 2.4;
/** Browsers refuse to lock the pointer again for this long after the player released it. */
const RELOCK_MS = 1300;
const SAME_PRESS_MS = 250;
/** Value from which an analogue trigger counts as pressed. */
const BUTTON_PRESSED = 0.4;

/**
 * Pad buttons that use the quick slots while the wheel's button is held: directions, then face buttons, clockwise from
 * the top.
 */
export const CROSSBAR: readonly KeyCode[] = [
  ...Object.values(PAD_CROSS),
  ...['Pad3', 'Pad1', 'Pad0', 'Pad2'],
];

export type Device = 'keys' | 'pad' | 'touch';

export interface Look {
  /** To the right, in radians. */
  readonly yaw: number;
  /** Upwards, in radians. */
  readonly pitch: number;
}

/** Movement to the right and forwards, each from -1 to 1, with a total length of at most 1. */
export interface Lean {
  readonly x: number;
  readonly y: number;
}

const STILL: Lean = Object.freeze({ x: 0, y: 0 });
const NOT_TURNED: Readonly<Record<'mouse' | 'device', readonly [right: number, other: number]>> = {
  mouse: [0, 0],
  device: [0, 0],
};
const NO_LOOK: Look = Object.freeze({ yaw: 0, pitch: 0 });
/** Actions that also work on a journey and while a game loads, when there is no place around the player. */
const ANYWHERE: ReadonlySet<Action> = new Set<Action>([
  ...(['pause', 'quickSave', 'quickLoad', 'screenshot'] as const),
  ...(['chat', 'party', 'agree', 'refuse'] as const),
]);

export class Input {
  /** Fires when the first window opens and when the last one closes. */
  readonly windowsChanged = new Emitter<[open: boolean]>();
  /** The pointer was released during play: by Escape, or because another program came to the front. */
  readonly pointerLost = new Emitter();
  /** Fires when the player uses another kind of device, as prompts show its keys. */
  readonly deviceChanged = new Emitter<[device: Device]>();

  /** The keys for turning the view and for floating turn and raise a held piece instead. */
  movesPiece = false;
  /** A finger rests on the view. */
  touchesView = false;
  private readonly claims = new Set<readonly KeyCode[]>();

  private bindings: Bindings = readBindings();
  private combos = combosIn(this.bindings);
  private readonly down = new Set<KeyCode>();
  /** Keys pressed since the last frame, including those that were released again. */
  private fresh = new Set<KeyCode>();
  private pressedNow = new Set<KeyCode>();
  private readonly acts = new Set<{
    readonly action: Action;
    readonly act: () => void;
    readonly isAvailable: () => boolean;
  }>();
  private readonly escapes = new Set<() => boolean>();
  private escapedAt = Number.NEGATIVE_INFINITY;
  private readonly windows = new Set<symbol>();
  private currentDevice: Device = 'keys';
  private tilted: readonly [right: number, up: number] = [0, 0];
  private thumb: readonly [x: number, y: number] = [0, 0];
  /** The browser has refused to lock the pointer since the last window closed. */
  private refused = false;
  /** The page has released the pointer itself, and the browser has not reported it yet. */
  private givenBack = false;
  /** The key event that a window has just handled, such as Escape to close it. The world ignores it. */
  private taken: KeyboardEvent | undefined;
  private readonly wheel = new WheelNotches();
  private mouseX = 0;
  private mouseY = 0;
  /** Movement of the mouse and of the device in this frame. */
  private turned = NOT_TURNED;
  private pad: Gamepad | undefined;
  private readonly padDown: boolean[] = [];
  /** Pad buttons that were pressed when a window closed are ignored until they are released. */
  private settling = true;
  private canvas: HTMLElement | undefined;

  constructor() {
    bindingsChanged.on((bindings) => {
      this.bindings = bindings;
      this.combos = combosIn(bindings);
    });
    anySettingChanged.on(() => {
      this.combos = combosIn(this.bindings);
    });
  }

  /**
   * Adds all listeners. The pointer is locked to the canvas while no window is open. Returns a function that removes
   * them.
   */
  attach(canvas: HTMLElement): () => void {
    this.canvas = canvas;
    const stop = new AbortController();
    const on = <K extends keyof WindowEventMap>(type: K, listen: (event: WindowEventMap[K]) => void) =>
      window.addEventListener(type, listen, { signal: stop.signal });
    on('keydown', (event) => {
      this.use('keys');
      if (this.taken === event) return;
      // During play, keys with a function in the browser (F1, Tab, Backspace ...) belong to the game.
      if (this.playing && !event.metaKey) event.preventDefault();
      if (!event.repeat) this.press(event.code);
    });
    on('keyup', (event) => this.release(event.code));
    on('mousedown', (event) => {
      // Browsers send simulated mouse events after a touch.
      if (isTouch(event)) return;
      this.use('keys');
      if (this.playing && !this.pointerLocked && event.target === canvas) this.lockPointer();
      // A click that only locks the pointer must not attack.
      else this.press(`Mouse${MOUSE_ORDER[event.button] ?? event.button}`);
    });
    on('mouseup', (event) => this.release(`Mouse${MOUSE_ORDER[event.button] ?? event.button}`));
    on('mousemove', (event) => {
      if (!this.playing || !this.pointerLocked) return;
      this.mouseX += event.movementX;
      this.mouseY += event.movementY;
    });
    on('wheel', (event) => {
      const notch = this.playing ? this.wheel.turn(event) : 0;
      if (notch !== 0) this.fresh.add(notch < 0 ? 'WheelUp' : 'WheelDown');
    });
    on('contextmenu', (event) => this.playing && event.preventDefault());
    on('blur', () => this.letGo());
    let wasLocked = false;
    const lockChanged = () => {
      const lost = wasLocked && !this.pointerLocked;
      wasLocked = this.pointerLocked;
      if (this.pointerLocked) {
        // The lock was requested before a window opened, and succeeded only now.
        if (!this.playing) this.givePointerBack();
        return;
      }
      // Reset it even if the lock itself was never reported, as when a window opened at that moment. Otherwise the next
      // Escape or F10 would seem to be the page's own release, and the pointer would be locked again.
      const { givenBack } = this;
      this.givenBack = false;
      if (!this.playing) return;
      // The window closed before the browser had released the pointer.
      if (givenBack) this.takePointer();
      else if (lost) this.pointerLost.emit();
    };
    document.addEventListener('pointerlockchange', lockChanged, { signal: stop.signal });
    window.__corvelRelock = () => this.playing && this.lockPointer();
    return () => {
      stop.abort();
      delete window.__corvelRelock;
      this.letGo();
      this.givenBack = false;
      this.canvas = undefined;
    };
  }

  get device(): Device {
    return this.currentDevice;
  }

  use(device: Device): void {
    if (device === this.currentDevice) return;
    this.currentDevice = device;
    if (device === 'touch' && this.pointerLocked) this.givePointerBack();
    this.deviceChanged.emit(device);
  }

  /** True while the world gets the input: it is attached and no window is open. */
  get playing(): boolean {
    return this.canvas !== undefined && this.windows.size === 0;
  }

  get pointerLocked(): boolean {
    return this.canvas !== undefined && document.pointerLockElement === this.canvas;
  }

  /**
   * Marks a key event as handled by a window. `defaultPrevented` cannot tell, as the shell prevents the default of all
   * keys that browsers use.
   */
  markHandled(event: KeyboardEvent): void {
    event.preventDefault();
    this.taken = event;
  }

  /** Gives the input to a window. Returns the function that gives it back. */
  openWindow(): () => void {
    const window = Symbol();
    this.windows.add(window);
    if (this.windows.size === 1) {
      this.letGo();
      if (this.pointerLocked) this.givePointerBack();
      this.windowsChanged.emit(true);
    }
    return () => {
      if (!this.windows.delete(window) || this.windows.size > 0) return;
      this.letGo();
      this.refused = false;
      this.takePointer();
      this.windowsChanged.emit(false);
    };
  }

  /** Whether the pad's directions and face buttons use the quick slots now. */
  get crossbar(): boolean {
    return this.device === 'pad' && readSetting('Pad', 'Crossbar') && this.held('quickWheel');
  }

  /** Locks the pointer. Uses the shell if there is one, as the page itself needs a recent user gesture. */
  takePointer(): void {
    if (!this.playing || this.device === 'touch') return;
    if (window.corvelShell) window.corvelShell.relockPointer();
    else this.lockPointer();
  }

  /**
   * Reads the gamepad and collects the keys pressed since the last frame. While the player `isBetweenPlaces`, only
   * actions of `ANYWHERE` are called: an inventory opened then would have no ground to drop things on.
   */
  update(isBetweenPlaces = false): void {
    const found = padInUse(navigator.getGamepads?.() ?? []);
    const pad = found?.mapping === 'standard' ? found : undefined;
    if (!pad || pad.index !== this.pad?.index) this.releasePad();
    this.pad = pad;
    this.pad?.buttons.forEach((button, index) => {
      const code = `Pad${index}`;
      const isDown = button.pressed || button.value > BUTTON_PRESSED;
      const wasDown = this.padDown[index] ?? false;
      this.padDown[index] = isDown;
      if (isDown && !wasDown && !this.settling) {
        this.use('pad');
        const slot = this.crossbar ? CROSSBAR.indexOf(code) : -1;
        if (slot < 0) this.press(code);
        else this.trigger(`quick${slot + 1}` as Action);
      } else if (!isDown) this.release(code);
    });
    this.settling = false;
    // What nobody takes in its frame is lost: otherwise, the view would jump after a journey.
    this.turned = { mouse: [this.mouseX, this.mouseY], device: this.tilted };
    this.mouseX = 0;
    this.mouseY = 0;
    this.tilted = [0, 0];
    [this.pressedNow, this.fresh] = [this.fresh, this.pressedNow];
    this.fresh.clear();
    if (this.pressedNow.size === 0) return;
    let heard: Action | null = null;
    for (const { action, act } of [...this.acts]) {
      if (isBetweenPlaces && !ANYWHERE.has(action)) continue;
      // If a listener opens a window, other listeners of the same key are still called.
      if (action !== heard && !this.pressed(action)) continue;
      heard = action;
      act();
    }
  }

  /**
   * Calls `act` whenever the action's key is pressed in the world. Menus offer the action only while `isAvailable` returns
   * true; the key always calls `act`. Returns the unsubscribe function.
   */
  onPressed(action: Action, act: () => void, isAvailable = () => true): () => void {
    const entry = { action, act, isAvailable };
    this.acts.add(entry);
    return () => this.acts.delete(entry);
  }

  /** Whether menus should offer the action now. */
  isAvailable(action: Action): boolean {
    return [...this.acts].every((entry) => entry.action !== action || entry.isAvailable());
  }

  /**
   * Adds a handler for Escape that is called before the menu opens. It returns true if it has used the key. Returns the
   * unsubscribe function.
   */
  onEscape(act: () => boolean): () => void {
    this.escapes.add(act);
    return () => this.escapes.delete(act);
  }

  /** Handles Escape, pressed or reported by the released pointer. Returns false if no handler used it. */
  escape(now = performance.now()): boolean {
    // One press may be reported in both ways.
    if (now - this.escapedAt < SAME_PRESS_MS) return true;
    if (![...this.escapes].some((act) => act())) return false;
    this.escapedAt = now;
    this.refused = false;
    this.takePointer();
    return true;
  }

  held(action: Action): boolean {
    return this.down.size > 0 && this.playing && this.some(action, (code) => this.down.has(code));
  }

  /** True only in the frame in which the action's key was pressed. */
  pressed(action: Action): boolean {
    if (this.pressedNow.size === 0 || !this.playing) return false;
    if (this.pressedNow.has(triggerCode(action))) return true;
    return this.some(action, (code) => this.pressedNow.has(code) && !this.isClaimed(code));
  }

  /**
   * Reserves keys for the caller, who reads them by `pressedKey`: until the returned function is called, `pressed` ignores
   * them. `held` does not.
   */
  claim(codes: readonly KeyCode[]): () => void {
    const claim = [...codes];
    this.claims.add(claim);
    return () => this.claims.delete(claim);
  }

  private isClaimed(code: KeyCode): boolean {
    for (const claim of this.claims) if (claim.includes(code)) return true;
    return false;
  }

  /** The codes of an action's pad button and touch button. */
  handsOf(action: Action): readonly KeyCode[] {
    const { pad } = this.bindings[action];
    return pad === null ? [touchCode(action)] : [pad, touchCode(action)];
  }

  /** As `held` and `pressed`, for a key from a mod's settings. */
  heldKey(code: KeyCode): boolean {
    return this.playing && this.matches(code, (one) => this.down.has(one));
  }

  pressedKey(code: KeyCode): boolean {
    return this.playing && this.matches(code, (one) => this.pressedNow.has(one));
  }

  /** Movement from keys, the left stick and the touch stick. */
  move(): Lean {
    if (!this.playing) return STILL;
    const [stickX, stickY] = this.stick(0);
    const [thumbX, thumbY] = this.thumb;
    const x = Number(this.held('moveRight')) - Number(this.held('moveLeft')) + stickX + thumbX;
    const y = Number(this.held('moveForwards')) - Number(this.held('moveBackwards')) - stickY - thumbY;
    const length = Math.hypot(x, y);
    return length > 1 ? { x: x / length, y: y / length } : { x, y };
  }

  /** Rotation of the view in this frame, with the player's sensitivity. A second call gets only that of keys and sticks. */
  takeLook(seconds: number): Look {
    const [mouseX, mouseY] = this.turned.mouse;
    const [right, above] = this.turned.device.map((degrees) => (degrees * Math.PI) / 180) as [number, number];
    this.turned = NOT_TURNED;
    if (!this.playing) return NO_LOOK;
    const mouse = MOUSE_TURN * readSetting('Controls', 'LookSensitivity');
    const stick = STICK_TURN * readSetting('Controls', 'PadLookSensitivity') * seconds;
    const [stickX, stickY] = this.stick(2);
    const turn = this.movesPiece ? 0 : Number(this.held('turnRight')) - Number(this.held('turnLeft'));
    const keys = turn * KEY_TURN * seconds;
    const up = -(mouseY * mouse + stickY * Math.abs(stickY) * stick);
    return {
      yaw: mouseX * mouse + stickX * Math.abs(stickX) * stick + keys + right,
      pitch: (readSetting('Controls', 'InvertLook') ? -up : up) + above,
    };
  }

  /** Triggers an action without its key, from a window that has just closed. Claimed keys do not matter for it. */
  trigger(action: Action): void {
    this.fresh.add(triggerCode(action));
  }

  /** A touch button was pressed or released. */
  touch(action: Action, isDown: boolean): void {
    this.use('touch');
    if (isDown) this.press(touchCode(action));
    else this.release(touchCode(action));
  }

  /** Position of the touch stick: to the right and downwards, each from -1 to 1. */
  lean(x: number, y: number): void {
    // A HUD that ends also releases the stick.
    if (x !== 0 || y !== 0) this.use('touch');
    this.thumb = [x, y];
  }

  /** Rotation of the device itself, in degrees to the right and up. */
  tilt(right: number, up: number): void {
    this.tilted = [this.tilted[0] + right, this.tilted[1] + up];
  }

  /** Dragging the view with a finger, in pixels. */
  drag(x: number, y: number): void {
    if (!this.playing) return;
    this.mouseX += x * DRAG_TURN;
    this.mouseY += y * DRAG_TURN;
  }

  private stick(axis: number): readonly [number, number] {
    const x = this.pad?.axes[axis] ?? 0;
    const y = this.pad?.axes[axis + 1] ?? 0;
    const length = Math.hypot(x, y);
    if (length < STICK_DEADZONE) return [0, 0];
    this.use('pad');
    // Scales from 0 at the edge of the dead zone to 1 at the rim.
    const scale = Math.min(1, (length - STICK_DEADZONE) / (1 - STICK_DEADZONE)) / length;
    return [x * scale, y * scale];
  }

  private some(action: Action, test: (code: KeyCode) => boolean): boolean {
    const { primary, secondary, pad } = this.bindings[action];
    const has = (code: KeyCode | null) => code !== null && this.matches(code, test);
    return has(primary) || has(secondary) || has(pad) || test(touchCode(action));
  }

  /** Of a combination, the first key must be held, and the second one passes the test. */
  private matches(code: KeyCode, test: (code: KeyCode) => boolean): boolean {
    const combo = splitCombo(code);
    return combo ? this.down.has(combo[0]) && test(combo[1]) : test(code) && !this.isCombined(code);
  }

  /** Whether the key is the second one of a combination whose first key is held. It then has no function of its own. */
  private isCombined(code: KeyCode): boolean {
    return this.combos.some(([first, second]) => second === code && this.down.has(first));
  }

  private press(code: KeyCode): void {
    this.down.add(code);
    this.fresh.add(code);
  }

  private release(code: KeyCode): void {
    this.down.delete(code);
  }

  /** Releases all buttons of a gamepad that was unplugged or replaced. */
  private releasePad(): void {
    for (const index of this.padDown.keys()) this.release(`Pad${index}`);
    this.padDown.length = 0;
  }

  /** Forgets all held keys, as a key released outside the page would otherwise keep the player running. */
  private letGo(): void {
    this.down.clear();
    this.fresh.clear();
    this.mouseX = 0;
    this.mouseY = 0;
    this.thumb = [0, 0];
    this.settling = true;
  }

  private givePointerBack(): void {
    this.givenBack = true;
    document.exitPointerLock();
  }

  private lockPointer(): void {
    if (this.pointerLocked) return;
    const asked = this.canvas?.requestPointerLock() as Promise<void> | undefined;
    // Browsers refuse it for a moment after Escape: try once more, after that only when the player clicks.
    asked?.catch(() => {
      if (this.refused) return;
      this.refused = true;
      setTimeout(() => this.takePointer(), RELOCK_MS);
    });
  }
}

const isTouch = (event: MouseEvent): boolean =>
  (event as { sourceCapabilities?: { firesTouchEvents: boolean } }).sourceCapabilities?.firesTouchEvents ===
  true;

/** The combinations of actions and features. */
function combosIn(bindings: Bindings): readonly (readonly [KeyCode, KeyCode])[] {
  const codes = Object.values(bindings).flatMap(({ primary, secondary }) => [primary, secondary]);
  return [...codes, ...featureCodes()].flatMap((code) => {
    const combo = code !== null && splitCombo(code);
    return combo ? [combo] : [];
  });
}

const touchCode = (action: Action): KeyCode => `Touch-${action}`;
const triggerCode = (action: Action): KeyCode => `Trigger-${action}`;

/** Mouse buttons in the order left, right, middle. */
const MOUSE_ORDER: readonly number[] = [0, 2, 1];

/** The only instance. */
export const input = new Input();
