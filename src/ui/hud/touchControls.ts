/**
 * Playing with the fingers: the left thumb walks on a stick that stands where it lands, the right one looks around,
 * a short touch uses what one looks at, and buttons do the rest. They appear with the first touch.
 */

import type { Action } from '../../systems/input/actions';
import { actionName } from '../../systems/input/controlsConfig';
import { input } from '../../systems/input/input';

const BUTTONS: readonly Action[] = ['pause', 'inventory', 'readyWeapon', 'jump', 'swingWeapon'];
const STICK_REACH = 60;
/** A touch this short that stays in its place is a press. */
const TAP_MS = 250;
const TAP_SLOP = 12;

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
    for (const action of BUTTONS) buttons.append(touchButton(action));
    hud.append(stick, buttons);
  };
  const lean = ({ from, at }: Finger) => {
    const [dx, dy] = [at[0] - from[0], at[1] - from[1]];
    const far = Math.max(STICK_REACH, Math.hypot(dx, dy));
    input.lean(dx / far, dy / far);
    stick?.style.setProperty('--thumb', `${(dx / far) * STICK_REACH}px ${(dy / far) * STICK_REACH}px`);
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
      fingers.set(event.pointerId, { walks, began: event.timeStamp, from: at, at, moved: 0 });
      if (!walks || !stick) return;
      stick.hidden = false;
      stick.style.left = `${at[0]}px`;
      stick.style.top = `${at[1]}px`;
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
      if (finger.walks) lean(finger);
      else input.drag(dx, dy);
    },
    { signal },
  );
  const lift = (event: PointerEvent) => {
    const finger = fingers.get(event.pointerId);
    if (!finger) return;
    fingers.delete(event.pointerId);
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
  });
  for (const type of ['pointerup', 'pointercancel'] as const) {
    button.addEventListener(type, () => input.touch(action, false));
  }
  return button;
}
