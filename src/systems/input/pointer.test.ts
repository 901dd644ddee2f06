/*
 * Checks how `Input` tells its own release of the pointer from one by the player, when the browser
 * reports lock changes late. A fake page changes `pointerLockElement` at once but holds back the
 * events until `report`, so each test decides what `Input` has heard.
 */
import { afterEach, expect, it, vi } from 'vitest';
import { Input } from './input';

afterEach(() => vi.unstubAllGlobals());

/** A page whose browser reports pointer locks only when `report` is called. */
function page() {
  const canvas = {
    requestPointerLock() {
      document.pointerLockElement = canvas;
      unreported++;
      return Promise.resolve();
    },
  };
  let unreported = 0;
  const document = Object.assign(new EventTarget(), {
    pointerLockElement: null as unknown,
    exitPointerLock() {
      if (document.pointerLockElement === null) return;
      document.pointerLockElement = null;
      unreported++;
    },
  });
  vi.stubGlobal('document', document);
  vi.stubGlobal('window', new EventTarget());
  const report = () => {
    // A listener may lock the pointer again during the dispatch; the raised count delivers that
    // event too.
    for (; unreported > 0; unreported--) document.dispatchEvent(new Event('pointerlockchange'));
  };
  return { canvas: canvas as unknown as HTMLElement, document, report };
}

it('the pointer is released for the shell, even after a window opened before the browser had reported the lock', () => {
  const { canvas, document, report } = page();
  const input = new Input();
  const lost = vi.fn();
  input.pointerLost.on(lost);
  input.attach(canvas);

  input.takePointer();
  const close = input.openWindow();
  // Both events, lock and release, find the element already null, so `Input` never sees a lock
  // here but must still clear `givenBack`.
  report();
  close();
  report();
  expect(document.pointerLockElement).toBe(canvas);

  // As F10 does.
  document.exitPointerLock();
  report();
  expect(document.pointerLockElement).toBeNull();
  expect(lost).toHaveBeenCalledOnce();
});

it('a finger frees the captured mouse, as the browser hides where the finger is, and the menu does not open', () => {
  const { canvas, document, report } = page();
  const input = new Input();
  const lost = vi.fn();
  input.pointerLost.on(lost);
  input.attach(canvas);
  input.takePointer();
  report();
  // `use` must set the device before it releases the pointer: `takePointer`, called on the report,
  // then declines to lock again.
  input.use('touch');
  report();
  expect(document.pointerLockElement).toBeNull();
  expect(lost).not.toHaveBeenCalled();
});
