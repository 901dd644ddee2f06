/*
 * Checks how a pad button press is handled while windows change and while a key is awaited.
 * `pageWith` replaces the browser's globals with small stubs and returns a function that plays one
 * frame with the button up or down. It must run before `attachUiKeys` or `captureKey`, which use
 * those globals at once. The stubs are removed after each test, but the module state of `uiKeys`
 * stays, and `attachUiKeys` has an effect only once.
 */
import { afterEach, expect, it, vi } from 'vitest';
import { attachUiKeys, captureKey, onShortcut, windowsChanged } from './uiKeys';

afterEach(() => vi.unstubAllGlobals());

/** A page with one focused control, and a pad whose first button can be pressed. */
function pageWith(click: () => void) {
  const control = {
    click,
    matches: () => false,
    closest: () => null,
    contains: () => true,
    getBoundingClientRect: () => ({ x: 10, y: 10, width: 10, height: 10 }),
  };
  let frames: ((at: number) => void)[] = [];
  const page = {
    addEventListener: () => {},
    requestAnimationFrame: (frame: (at: number) => void) => frames.push(frame),
    performance,
    innerWidth: 100,
    innerHeight: 100,
  };
  const button = { pressed: false, value: 0 };
  // The first entry is the `button` object itself, so changing it in place changes what the next
  // `getGamepads` call reports.
  const buttons = [button, ...Array.from({ length: 16 }, () => ({ pressed: false, value: 0 }))];
  vi.stubGlobal('window', page);
  vi.stubGlobal('requestAnimationFrame', page.requestAnimationFrame);
  vi.stubGlobal('getComputedStyle', () => ({ visibility: '' }));
  vi.stubGlobal('navigator', {
    getGamepads: () => [{ connected: true, mapping: 'standard', buttons, axes: [0, 0, 0, 0] }],
  });
  vi.stubGlobal('document', {
    defaultView: page,
    activeElement: control,
    body: { append: () => {} },
    addEventListener: () => {},
    createElement: () => ({ style: {} }),
    elementFromPoint: () => control,
    querySelector: () => null,
    querySelectorAll: () => [control],
  });
  return async (pressed: boolean) => {
    Object.assign(button, { pressed, value: Number(pressed) });
    // The callbacks queue themselves again while they run. Taking the list first leaves those for
    // the next call; otherwise this loop would never end.
    const now = frames;
    frames = [];
    for (const frame of now) {
      frame(0);
      // Lets effects run before the next frame.
      await Promise.resolve();
    }
  };
}

it('the press that opened a window does not also press a button in it', async () => {
  const heard: string[] = [];
  const frame = pageWith(() => {
    heard.push('begin');
    queueMicrotask(() => onShortcut({ code: 'Space', pad: 'Pad0', act: () => heard.push('strike') }));
  });
  attachUiKeys();
  // The press in the second frame clicks the control, and the shortcut for the same button is
  // added while it is still down. It must stay silent, because the button has not been pressed
  // afresh.
  for (const pressed of [false, true, false]) await frame(pressed);
  expect(heard).toEqual(['begin']);
  await frame(true);
  // Only the shortcut matters here, whatever else the second press adds to the list.
  expect(heard).toContain('strike');
});

it.each([
  ['a pad button', (frame: (pressed: boolean) => Promise<void>) => frame(true)],
  ['a window that closes', () => windowsChanged()],
])('%s ends the wait for a key', async (_, act) => {
  const frame = pageWith(() => {});
  const done = vi.fn();
  captureKey('keys', done);
  // The button is up in this frame, so the wait goes on. A press counts only if the button was up
  // in the frame before.
  await frame(false);
  expect(done).not.toHaveBeenCalled();
  await act(frame);
  expect(done).toHaveBeenCalledExactlyOnceWith(null);
});
