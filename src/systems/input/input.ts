/**
 * Keys, mouse and pad as the game's actions.
 *
 * The world asks once a frame: `update()` first, then `held`, `pressed`, `move` and `takeLook`.
 * While a window is open (`openWindow`) all of them are still, and the pointer is free.
 */

import { Emitter } from '../../core/emitter';
import { readSetting } from '../settings/settings';
import type { Action, KeyCode } from './actions';
import { type Bindings, bindingsChanged, readBindings, splitCombo } from './bindings';

/** Radians that the view turns for a mouse step of one pixel, at a sensitivity of 1. */
const MOUSE_TURN = 0.0022;
/** Radians a second at a full lean of the right stick. */
const STICK_TURN = 3.2;
const KEY_TURN = 1.8;
const STICK_DEADZONE = 0.19;
/** A finger covers less ground than a mouse: each pixel of its way turns more. */
const DRAG_TURN = 2.4;
/** How long browsers refuse the pointer to a page from which the player took it back. */
const RELOCK_MS = 1300;
const SAME_PRESS_MS = 250;
/** A trigger counts as pressed from here. */
const BUTTON_PRESSED = 0.4;

/** While the wheel's button is held, these use the quick slots from the first one on: arrows, then faces, from the top. */
export const CROSSBAR: readonly KeyCode[] = [
  ...['Pad12', 'Pad15', 'Pad13', 'Pad14'],
  ...['Pad3', 'Pad1', 'Pad0', 'Pad2'],
];

export type Device = 'keys' | 'pad' | 'touch';

export interface Look {
  /** To the right, in radians. */
  readonly yaw: number;
  /** Upwards, in radians. */
  readonly pitch: number;
}

/** A step to the right and one forwards, each from -1 to 1 and together no longer than 1. */
export interface Lean {
  readonly x: number;
  readonly y: number;
}

const STILL: Lean = Object.freeze({ x: 0, y: 0 });
const NO_LOOK: Look = Object.freeze({ yaw: 0, pitch: 0 });

export class Input {
  /** Fires when the first window opens and when the last one closes. */
  readonly windowsChanged = new Emitter<[open: boolean]>();
  /** The pointer was let go although the player is in the world: Escape, or another program came up. */
  readonly pointerLost = new Emitter();
  /** Prompts show the keys of the device last touched. */
  readonly deviceChanged = new Emitter<[device: Device]>();

  /** The keys that turn the view turn something in hand instead. */
  turnsPiece = false;
  /** Keys that a helm has for itself: what they do on land waits. Keys that are held, as for steering, are shared. */
  claimed: ReadonlySet<KeyCode> = new Set();

  private bindings: Bindings = readBindings();
  private combos = combosIn(this.bindings);
  private readonly down = new Set<KeyCode>();
  /** Keys that went down since the last frame: one that is tapped within a frame still counts. */
  private fresh = new Set<KeyCode>();
  private pressedNow = new Set<KeyCode>();
  private readonly acts = new Set<{
    readonly action: Action;
    readonly act: () => void;
    readonly isOfUse: () => boolean;
  }>();
  private readonly escapes = new Set<() => boolean>();
  private escapedAt = Number.NEGATIVE_INFINITY;
  private readonly windows = new Set<symbol>();
  private currentDevice: Device = 'keys';
  private tilted: readonly [right: number, up: number] = [0, 0];
  private thumb: readonly [x: number, y: number] = [0, 0];
  /** The browser would not give the pointer since the last window closed. */
  private refused = false;
  /** The page itself asked the browser to free the pointer, and the browser has not reported it yet. */
  private givenBack = false;
  /** The key that a window has used just now, as Escape to close: the world does not hear it. */
  private taken: KeyboardEvent | undefined;
  private mouseX = 0;
  private mouseY = 0;
  private pad: Gamepad | undefined;
  private readonly padDown: boolean[] = [];
  /** The button that closed a window is still down: it is no press of the world's. */
  private settling = true;
  private canvas: HTMLElement | undefined;

  constructor() {
    bindingsChanged.on((bindings) => {
      this.bindings = bindings;
      this.combos = combosIn(bindings);
    });
  }

  /** Listens to the page; the pointer is locked to the canvas whenever no window is open. */
  attach(canvas: HTMLElement): () => void {
    this.canvas = canvas;
    const stop = new AbortController();
    const on = <K extends keyof WindowEventMap>(type: K, listen: (event: WindowEventMap[K]) => void) =>
      window.addEventListener(type, listen, { signal: stop.signal });
    on('keydown', (event) => {
      this.use('keys');
      if (this.taken === event) return;
      // Keys with a use in the browser (F1, Tab, Backspace ...) are the game's own while one plays.
      if (this.playing && !event.metaKey) event.preventDefault();
      if (!event.repeat) this.press(event.code);
    });
    on('keyup', (event) => this.release(event.code));
    on('mousedown', (event) => {
      // Browsers follow a touch with clicks of a mouse that is not there.
      if (isTouch(event)) return;
      this.use('keys');
      if (this.playing && !this.pointerLocked && event.target === canvas) this.lockPointer();
      // The click that takes the pointer back is not a blow.
      else this.press(`Mouse${MOUSE_ORDER[event.button] ?? event.button}`);
    });
    on('mouseup', (event) => this.release(`Mouse${MOUSE_ORDER[event.button] ?? event.button}`));
    on('mousemove', (event) => {
      if (!this.playing || !this.pointerLocked) return;
      this.mouseX += event.movementX;
      this.mouseY += event.movementY;
    });
    on('wheel', (event) => {
      if (this.playing && event.deltaY !== 0) this.fresh.add(event.deltaY < 0 ? 'WheelUp' : 'WheelDown');
    });
    on('contextmenu', (event) => this.playing && event.preventDefault());
    on('blur', () => this.letGo());
    let wasLocked = false;
    const lockChanged = () => {
      const lost = wasLocked && !this.pointerLocked;
      wasLocked = this.pointerLocked;
      if (this.pointerLocked) {
        // It was asked for before a window opened, and comes only now.
        if (!this.playing) this.givePointerBack();
        return;
      }
      // Cleared even if the lock itself was never reported, as when a window opened at that moment. Otherwise the next
      // Escape or F10 would be taken for the page's own doing, and the pointer locked again.
      const { givenBack } = this;
      this.givenBack = false;
      if (!this.playing) return;
      // The window that needed it was closed before the browser had let go of it.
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
    this.deviceChanged.emit(device);
  }

  /** True while the world has the input: it is attached and no window is open. */
  get playing(): boolean {
    return this.canvas !== undefined && this.windows.size === 0;
  }

  get pointerLocked(): boolean {
    return this.canvas !== undefined && document.pointerLockElement === this.canvas;
  }

  /**
   * A window has used this key. That the browser was kept from it says nothing: the shell does so with every key that
   * browsers want for themselves.
   */
  takeKey(event: KeyboardEvent): void {
    event.preventDefault();
    this.taken = event;
  }

  /** Gives the input to a window; the answer gives it back. */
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

  /** The pad's arrows and faces are quick slots for as long as this holds. */
  get crossbar(): boolean {
    return this.device === 'pad' && readSetting('Pad', 'Crossbar') && this.held('quickWheel');
  }

  /** Locks the pointer, through the shell when the page itself has no fresh gesture of the player's. */
  takePointer(): void {
    if (!this.playing || this.device === 'touch') return;
    if (window.corvelShell) window.corvelShell.relockPointer();
    else this.lockPointer();
  }

  /** Reads the pad and takes over what was pressed since the last frame. */
  update(): void {
    const pad =
      navigator.getGamepads?.().find((found) => found?.connected && found.mapping === 'standard') ??
      undefined;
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
        else this.order(`quick${slot + 1}` as Action);
      } else if (!isDown) this.release(code);
    });
    this.settling = false;
    [this.pressedNow, this.fresh] = [this.fresh, this.pressedNow];
    this.fresh.clear();
    if (this.pressedNow.size === 0) return;
    let heard: Action | null = null;
    for (const { action, act } of [...this.acts]) {
      // The window that one listener opens keeps no other from hearing the same key.
      if (action !== heard && !this.pressed(action)) continue;
      heard = action;
      act();
    }
  }

  /**
   * Does something whenever the action's key goes down in the world, until the answer is called. Where it is of no use
   * the key may still say why, but no menu offers it.
   */
  onPressed(action: Action, act: () => void, isOfUse = () => true): () => void {
    const entry = { action, act, isOfUse };
    this.acts.add(entry);
    return () => this.acts.delete(entry);
  }

  /** Whether a menu should offer the action here and now. */
  isOfUse(action: Action): boolean {
    return [...this.acts].every((entry) => entry.action !== action || entry.isOfUse());
  }

  /** Hears Escape before the menu does, until the answer is called; true for whoever had a use for it. */
  onEscape(act: () => boolean): () => void {
    this.escapes.add(act);
    return () => this.escapes.delete(act);
  }

  /** Escape, by its key or because it has freed the pointer: false when nobody in the world had a use for it. */
  escape(now = performance.now()): boolean {
    // One press may be heard both ways.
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

  /** True in the one frame in which the action's key went down. */
  pressed(action: Action): boolean {
    if (this.pressedNow.size === 0 || !this.playing) return false;
    return this.some(action, (code) => this.pressedNow.has(code) && !this.claimed.has(code));
  }

  /** What a pad or a finger on the screen presses for an action. */
  handsOf(action: Action): readonly KeyCode[] {
    const { pad } = this.bindings[action];
    return pad === null ? [touchCode(action)] : [pad, touchCode(action)];
  }

  /** As `held` and `pressed`, for a key that a mod's own settings name. */
  heldKey(code: KeyCode): boolean {
    return this.playing && this.down.has(code) && !this.isCombined(code);
  }

  pressedKey(code: KeyCode): boolean {
    return this.playing && this.pressedNow.has(code) && !this.isCombined(code);
  }

  /** Where the player wants to go: keys or the left stick. */
  move(): Lean {
    if (!this.playing) return STILL;
    const [stickX, stickY] = this.stick(0);
    const [thumbX, thumbY] = this.thumb;
    const x = Number(this.held('moveRight')) - Number(this.held('moveLeft')) + stickX + thumbX;
    const y = Number(this.held('moveForwards')) - Number(this.held('moveBackwards')) - stickY - thumbY;
    const length = Math.hypot(x, y);
    return length > 1 ? { x: x / length, y: y / length } : { x, y };
  }

  /** How far the view turned since the last call, after the player's sensitivity. */
  takeLook(seconds: number): Look {
    const [mouseX, mouseY] = [this.mouseX, this.mouseY];
    const [right, above] = this.tilted.map((degrees) => (degrees * Math.PI) / 180) as [number, number];
    this.mouseX = 0;
    this.mouseY = 0;
    this.tilted = [0, 0];
    if (!this.playing) return NO_LOOK;
    const mouse = MOUSE_TURN * readSetting('Controls', 'LookSensitivity');
    const stick = STICK_TURN * readSetting('Controls', 'PadLookSensitivity') * seconds;
    const [stickX, stickY] = this.stick(2);
    const turn = this.turnsPiece ? 0 : Number(this.held('turnRight')) - Number(this.held('turnLeft'));
    const keys = turn * KEY_TURN * seconds;
    const up = -(mouseY * mouse + stickY * Math.abs(stickY) * stick);
    return {
      yaw: mouseX * mouse + stickX * Math.abs(stickX) * stick + keys + right,
      pitch: (readSetting('Controls', 'InvertLook') ? -up : up) + above,
    };
  }

  /** Chosen in a window that has just closed, instead of by its key. */
  order(action: Action): void {
    this.fresh.add(touchCode(action));
  }

  /** A finger on a button of the screen. */
  touch(action: Action, isDown: boolean): void {
    this.use('touch');
    if (isDown) this.press(touchCode(action));
    else this.release(touchCode(action));
  }

  /** A thumb on the stick of the screen: to the right and downwards, each from -1 to 1. */
  lean(x: number, y: number): void {
    this.use('touch');
    this.thumb = [x, y];
  }

  /** The device itself turns the view: to the right and up, in degrees. */
  tilt(right: number, up: number): void {
    this.tilted = [this.tilted[0] + right, this.tilted[1] + up];
  }

  /** A finger that drags the view, in pixels. */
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
    // From nothing at the edge of the dead zone to a full lean at the rim.
    const scale = Math.min(1, (length - STICK_DEADZONE) / (1 - STICK_DEADZONE)) / length;
    return [x * scale, y * scale];
  }

  private some(action: Action, test: (code: KeyCode) => boolean): boolean {
    const { primary, secondary, pad } = this.bindings[action];
    const has = (code: KeyCode | null) => {
      if (code === null) return false;
      const combo = splitCombo(code);
      return combo ? this.down.has(combo[0]) && test(combo[1]) : test(code) && !this.isCombined(code);
    };
    return has(primary) || has(secondary) || has(pad) || test(touchCode(action));
  }

  /** True while the key is the second of a combination whose first one is held: alone it means nothing then. */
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

  /** The pad is gone, or is another one: what was held on it is up. */
  private releasePad(): void {
    for (const index of this.padDown.keys()) this.release(`Pad${index}`);
    this.padDown.length = 0;
  }

  /** Forgets every held key: no key that was let go elsewhere keeps the player running. */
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
    // Refused for a moment after Escape: asked once more, and after that by the next click on the picture.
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

const combosIn = (bindings: Bindings): readonly (readonly [KeyCode, KeyCode])[] =>
  Object.values(bindings).flatMap(({ primary, secondary }) =>
    [primary, secondary].flatMap((code) => {
      const combo = code !== null && splitCombo(code);
      return combo ? [combo] : [];
    }),
  );

const touchCode = (action: Action): KeyCode => `Touch-${action}`;

/** Buttons as players count them: left, right, middle. */
const MOUSE_ORDER: readonly number[] = [0, 2, 1];

/** The page's one input. */
export const input = new Input();
