/** Input without a keyboard: a fake gamepad and touches. */

import type { Session } from '../../app/runtime/browser/devtools';
import { pause, value } from './app';

/** Resolves after the next frame, which handles the press. Holding longer would trigger a repeat. */
const AFTER_NEXT_FRAME = 'new Promise((seen) => requestAnimationFrame(() => setTimeout(seen)))';

/** Installs a fake gamepad in the page, as `testPad`. */
export async function takePad(page: Session): Promise<void> {
  await value(
    page,
    `globalThis.testPad = { connected: true, mapping: 'standard', axes: [0, 0, 0, 0],
      buttons: Array.from({ length: 17 }, () => ({ pressed: false, value: 0 })) };
     navigator.getGamepads = () => [testPad]; 0`,
  );
}

/** Presses buttons one after the other, by their numbers in the standard gamepad layout. */
export async function pressPad(page: Session, ...buttons: readonly number[]): Promise<void> {
  const set = (button: number, isDown: boolean) =>
    `testPad.buttons[${button}] = { pressed: ${isDown}, value: ${Number(isDown)} }, ${AFTER_NEXT_FRAME}`;
  for (const button of buttons) {
    await value(page, set(button, true));
    await value(page, set(button, false));
  }
}

/** Holds a button for some frames. `meanwhile` is evaluated in the page while it is down. */
export async function holdPad(
  page: Session,
  button: number,
  pictures: number,
  meanwhile = '0',
): Promise<void> {
  const set = (isDown: boolean) =>
    value(
      page,
      `testPad.buttons[${button}] = { pressed: ${isDown}, value: ${Number(isDown)} }, ${AFTER_NEXT_FRAME}`,
    );
  await set(true);
  await value(page, `(${meanwhile}, 0)`);
  for (let picture = 0; picture < pictures; picture++) await value(page, AFTER_NEXT_FRAME);
  await set(false);
}

/** Holds a stick for some frames and releases it. 0 is the left stick, 1 the right one. */
export async function leanPad(
  page: Session,
  stick: 0 | 1,
  x: number,
  y: number,
  pictures = 10,
): Promise<void> {
  await value(page, `testPad.axes.splice(${stick * 2}, 2, ${x}, ${y}), 0`);
  for (let picture = 0; picture < pictures; picture++) await value(page, AFTER_NEXT_FRAME);
  await value(page, `testPad.axes.splice(${stick * 2}, 2, 0, 0), ${AFTER_NEXT_FRAME}`);
}

export interface Spot {
  readonly x: number;
  readonly y: number;
}

/** Centre of the first element that matches the selector, scrolled into view. */
export const middleOf = (page: Session, selector: string): Promise<Spot> =>
  value(
    page,
    `(() => { const element = document.querySelector(${JSON.stringify(selector)});
      element.scrollIntoView({ block: 'nearest' });
      const { left, top, width, height } = element.getBoundingClientRect();
      return { x: left + width / 2, y: top + height / 2 }; })()`,
  );

type Touch = 'touchStart' | 'touchMove' | 'touchEnd';
const touch = (page: Session, type: Touch, ...spots: readonly Spot[]) =>
  page.send('Input.dispatchTouchEvent', { type, touchPoints: spots.map((spot, id) => ({ ...spot, id })) });

export async function tap(page: Session, spot: Spot): Promise<void> {
  await touch(page, 'touchStart', spot);
  await pause(40);
  await touch(page, 'touchEnd');
  await value(page, AFTER_NEXT_FRAME);
}

/** Moves one or more fingers at the same time, then lifts them. */
export async function slide(
  page: Session,
  ...ways: readonly (readonly [from: Spot, to: Spot])[]
): Promise<void> {
  const steps = 8;
  const at = (share: number) =>
    ways.map(([from, to]) => ({
      x: from.x + (to.x - from.x) * share,
      y: from.y + (to.y - from.y) * share,
    }));
  await touch(page, 'touchStart', ...at(0));
  for (let step = 1; step <= steps; step++) await touch(page, 'touchMove', ...at(step / steps));
  await touch(page, 'touchEnd');
  await value(page, AFTER_NEXT_FRAME);
}
