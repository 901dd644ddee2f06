/**
 * Touch controls. The left thumb walks with a stick that appears where it touches, the right one looks
 * around. A tap uses the object in view, pinching moves the camera back and forth, and buttons do the rest.
 * The controls are there while the player uses the screen, and not a gamepad or a keyboard.
 */

import type { Action } from '../../systems/input/actions';
import { actionName } from '../../systems/input/controlsConfig';
import { OfferedButtons, touchButtons } from '../../systems/input/handButtons';
import { buzz } from '../../systems/input/haptics';
import { input } from '../../systems/input/input';
import { onSettingChanged, readSetting } from '../../systems/settings/settings';
import { inEveryLanguage } from '../words';

const STICK_RADIUS_PX = 60;
/** Distance of a fixed stick from the lower left corner in pixels. */
const STICK_OFFSET_PX = 130;
/** A touch shorter than this that hardly moves is a tap. */
const TAP_MS = 250;
const TAP_SLOP_PX = 12;
/** Pixels by which the distance of two fingers changes for one step of the camera. */
const PINCH_STEP_PX = 45;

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
  const stick = document.createElement('i');
  stick.className = 'touch-stick';
  stick.hidden = true;
  const buttons = document.createElement('div');
  buttons.className = 'touch-buttons';
  hud.append(stick, buttons);
  const lay = () => {
    const touches = input.device === 'touch';
    stage.classList.toggle('touched', touches);
    buttons.replaceChildren(
      ...(touches ? [OfferedButtons.all, touchButtons()] : []).map((actions) => {
        const column = document.createElement('div');
        column.append(...actions.map(touchButton));
        return column;
      }),
    );
  };
  for (const undo of [
    inEveryLanguage(lay),
    onSettingChanged(lay),
    OfferedButtons.changed.on(lay),
    input.deviceChanged.on(lay),
  ])
    signal.addEventListener('abort', undo);
  const lean = ({ from, at }: Finger) => {
    const [dx, dy] = [at[0] - from[0], at[1] - from[1]];
    const length = Math.hypot(dx, dy);
    // Without the analog stick every push counts as full.
    const full = readSetting('Touch', 'Analog') ? STICK_RADIUS_PX : TAP_SLOP_PX;
    const far = Math.max(full, length);
    input.lean(dx / far, dy / far);
    stick.style.setProperty('--thumb', `${(dx / far) * STICK_RADIUS_PX}px ${(dy / far) * STICK_RADIUS_PX}px`);
  };

  /** Distance between the two looking fingers at the camera's last step. */
  let apart: number | null = null;
  const pinch = ([one, other]: readonly Finger[]) => {
    const now = Math.hypot(one!.at[0] - other!.at[0], one!.at[1] - other!.at[1]);
    apart ??= now;
    if (Math.abs(now - apart) < PINCH_STEP_PX) return;
    const action = now < apart ? 'viewFarther' : 'viewNearer';
    apart = now;
    input.touch(action, true);
    input.touch(action, false);
  };

  stage.style.touchAction = 'none';
  // Otherwise the browser adds mouse clicks.
  stage.addEventListener('touchstart', (event) => event.preventDefault(), { signal, passive: false });
  stage.addEventListener(
    'pointerdown',
    (event) => {
      if (event.pointerType !== 'touch' || !input.playing || (event.target as Element).closest('button'))
        return;
      event.preventDefault();
      // While the mouse is captured, the browser hides where the finger is.
      const isHidden = input.pointerLocked;
      input.use('touch');
      if (isHidden) return;
      const at = [event.clientX, event.clientY] as const;
      const walks = event.clientX < innerWidth / 2 && ![...fingers.values()].some((finger) => finger.walks);
      const fixed = walks && readSetting('Touch', 'Stick') === 'fixed';
      const from = fixed ? ([STICK_OFFSET_PX, innerHeight - STICK_OFFSET_PX] as const) : at;
      fingers.set(event.pointerId, { walks, began: event.timeStamp, from, at, moved: 0 });
      input.touchesView ||= !walks;
      if (!walks) return;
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
      // The device is held in landscape: rotating it about the long side looks up and down.
      const [across, along] = [rotationRate.alpha ?? 0, rotationRate.beta ?? 0];
      input.tilt(-across * degrees, along * degrees);
    },
    { signal },
  );
  const lift = (event: PointerEvent) => {
    const finger = fingers.get(event.pointerId);
    if (!finger) return;
    fingers.delete(event.pointerId);
    input.touchesView = [...fingers.values()].some(({ walks }) => !walks);
    // Browsers allow full screen only when a finger is lifted, not when it touches.
    if (readSetting('Touch', 'Fullscreen') && !document.fullscreenElement)
      void document.documentElement.requestFullscreen().catch(() => {});
    apart = null;
    if (finger.walks) {
      input.lean(0, 0);
      stick.hidden = true;
    }
    if (event.type === 'pointerup' && finger.moved < TAP_SLOP_PX && event.timeStamp - finger.began < TAP_MS) {
      input.touch('activate', true);
      input.touch('activate', false);
    }
  };
  window.addEventListener('pointerup', lift, { signal });
  window.addEventListener('pointercancel', lift, { signal });
  return () => {
    stop.abort();
    input.lean(0, 0);
    input.touchesView = false;
  };
}

function touchButton(action: Action): HTMLButtonElement {
  const button = document.createElement('button');
  button.type = 'button';
  button.textContent = actionName(action);
  button.addEventListener('pointerdown', ({ pointerId }) => {
    input.touch(action, true);
    buzz('press');
    // On the window, as the button may be gone before the finger is lifted.
    const stop = new AbortController();
    const lift = (event: PointerEvent) => {
      if (event.pointerId !== pointerId) return;
      stop.abort();
      input.touch(action, false);
    };
    window.addEventListener('pointerup', lift, stop);
    window.addEventListener('pointercancel', lift, stop);
  });
  return button;
}
