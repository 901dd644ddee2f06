/**
 * Playing with the fingers: the left thumb walks on a stick that stands where it lands, the right one looks around,
 * a short touch uses what one looks at, two fingers draw the eye back and near again, and buttons do the rest. They appear
 * with the first touch.
 */

import type { Action } from '../../systems/input/actions';
import { actionName } from '../../systems/input/controlsConfig';
import { buzz } from '../../systems/input/haptics';
import { input } from '../../systems/input/input';
import { onSettingChanged, readSetting } from '../../systems/settings/settings';
import { inEveryLanguage } from '../words';

/** The last ones are the player's own choice, from the corner in. */
const buttonsNow = (): readonly Action[] => [
  'pause',
  'inventory',
  readSetting('Touch', 'ThirdButton'),
  readSetting('Touch', 'SecondButton'),
  readSetting('Touch', 'CornerButton'),
];
const STICK_REACH = 60;
/** Where a stick that stays in its place stands, from the corner at the lower left. */
const STICK_CORNER = 130;
/** A touch this short that stays in its place is a press. */
const TAP_MS = 250;
const TAP_SLOP = 12;
/** Pixels that two fingers part or close for one step of the eye. */
const PINCH_STEP = 45;

interface Finger {
  readonly walks: boolean;
  readonly began: number;
  readonly from: readonly [x: number, y: number];
  at: readonly [x: number, y: number];
  moved: number;
}

export function attachTouch(stage: HTMLElement, hud: HTMLElement): () => void {
  const fingers = new Map<number, Finger>();
  const stop = new AbortController();
  const { signal } = stop;
  let stick: HTMLElement | undefined;

  const build = () => {
    if (stick) return;
    stick = document.createElement('i');
    stick.className = 'touch-stick';
    stick.hidden = true;
    const buttons = document.createElement('div');
    buttons.className = 'touch-buttons';
    hud.append(stick, buttons);
    const lay = () => buttons.replaceChildren(...buttonsNow().map(touchButton));
    signal.addEventListener('abort', inEveryLanguage(lay));
    signal.addEventListener('abort', onSettingChanged(lay));
  };
  const lean = ({ from, at }: Finger) => {
    const [dx, dy] = [at[0] - from[0], at[1] - from[1]];
    const length = Math.hypot(dx, dy);
    // Without the analog stick any push is a full step.
    const full = readSetting('Touch', 'Analog') ? STICK_REACH : TAP_SLOP;
    const far = Math.max(full, length);
    input.lean(dx / far, dy / far);
    stick?.style.setProperty('--thumb', `${(dx / far) * STICK_REACH}px ${(dy / far) * STICK_REACH}px`);
  };

  /** How far apart the two fingers were that look around, when the eye last took a step. */
  let apart: number | null = null;
  const pinch = ([one, other]: readonly Finger[]) => {
    const now = Math.hypot(one!.at[0] - other!.at[0], one!.at[1] - other!.at[1]);
    apart ??= now;
    if (Math.abs(now - apart) < PINCH_STEP) return;
    const action = now < apart ? 'viewFarther' : 'viewNearer';
    apart = now;
    input.touch(action, true);
    input.touch(action, false);
  };

  stage.style.touchAction = 'none';
  // Without this the browser adds mouse clicks of its own.
  stage.addEventListener('touchstart', (event) => event.preventDefault(), { signal, passive: false });
  stage.addEventListener(
    'pointerdown',
    (event) => {
      if (event.pointerType !== 'touch' || !input.playing || (event.target as Element).closest('button'))
        return;
      event.preventDefault();
      build();
      const at = [event.clientX, event.clientY] as const;
      const walks = event.clientX < innerWidth / 2 && ![...fingers.values()].some((finger) => finger.walks);
      const fixed = walks && readSetting('Touch', 'Stick') === 'fixed';
      const from = fixed ? ([STICK_CORNER, innerHeight - STICK_CORNER] as const) : at;
      fingers.set(event.pointerId, { walks, began: event.timeStamp, from, at, moved: 0 });
      if (!walks || !stick) return;
      stick.hidden = false;
      stick.style.left = `${from[0]}px`;
      stick.style.top = `${from[1]}px`;
    },
    { signal },
  );
  window.addEventListener(
    'pointermove',
    (event) => {
      const finger = fingers.get(event.pointerId);
      if (!finger) return;
      const [dx, dy] = [event.clientX - finger.at[0], event.clientY - finger.at[1]];
      finger.at = [event.clientX, event.clientY];
      finger.moved += Math.hypot(dx, dy);
      const looking = [...fingers.values()].filter(({ walks }) => !walks);
      if (finger.walks) lean(finger);
      else if (looking.length === 2) pinch(looking);
      else {
        const turn = readSetting('Touch', 'Look');
        input.drag(dx * turn, dy * turn);
      }
    },
    { signal },
  );
  window.addEventListener(
    'devicemotion',
    ({ rotationRate, interval }) => {
      if (!input.playing || !rotationRate || !readSetting('Touch', 'Gyro')) return;
      const degrees = (interval / 1000) * readSetting('Touch', 'GyroSensitivity');
      // Held across, as one plays: turning it about the long side looks up and down.
      const [across, along] = [rotationRate.alpha ?? 0, rotationRate.beta ?? 0];
      input.tilt(-across * degrees, along * degrees);
    },
    { signal },
  );
  const lift = (event: PointerEvent) => {
    const finger = fingers.get(event.pointerId);
    if (!finger) return;
    fingers.delete(event.pointerId);
    // Browsers give the whole screen to a finger that is lifted, not to one that comes down.
    if (readSetting('Touch', 'Fullscreen') && !document.fullscreenElement)
      void document.documentElement.requestFullscreen().catch(() => {});
    apart = null;
    if (finger.walks) {
      input.lean(0, 0);
      if (stick) stick.hidden = true;
    }
    if (event.type === 'pointerup' && finger.moved < TAP_SLOP && event.timeStamp - finger.began < TAP_MS) {
      input.touch('activate', true);
      input.touch('activate', false);
    }
  };
  window.addEventListener('pointerup', lift, { signal });
  window.addEventListener('pointercancel', lift, { signal });
  return () => {
    stop.abort();
    input.lean(0, 0);
  };
}

function touchButton(action: Action): HTMLButtonElement {
  const button = document.createElement('button');
  button.type = 'button';
  button.textContent = actionName(action);
  button.addEventListener('pointerdown', (event) => {
    button.setPointerCapture(event.pointerId);
    input.touch(action, true);
    buzz('press');
  });
  for (const type of ['pointerup', 'pointercancel'] as const) {
    button.addEventListener(type, () => input.touch(action, false));
  }
  return button;
}
