/*
 * Drives the pad loop and the scrolling of controls with plain objects instead of a browser page,
 * which works because the code takes its document as an argument and reads `getComputedStyle` as a
 * global.
 */
import { afterEach, expect, it, vi } from 'vitest';
import { attachMenuPad, domDoorUi } from './menuPad';

afterEach(() => vi.unstubAllGlobals());

it('a button that is held when a dialog opens does not press its main button', () => {
  let presses = 0;
  const main = {
    click: () => presses++,
    matches: () => false,
    closest: () => null,
    contains: () => true,
    getBoundingClientRect: () => ({ x: 10, y: 10, width: 10, height: 10 }),
  };
  let frame = () => {};
  const defaultView = {
    // Keeps the callback instead of running it. The loop requests itself again at its end, so each
    // `frame()` call runs one frame.
    requestAnimationFrame: (next: () => void) => (frame = next),
    performance,
    innerWidth: 100,
    innerHeight: 100,
  };
  const doc = {
    defaultView,
    activeElement: main,
    elementFromPoint: () => main,
    querySelector: () => null,
    querySelectorAll: () => [main],
  } as unknown as Document;
  vi.stubGlobal('getComputedStyle', () => ({ visibility: '' }));

  let pressed = true;
  const getPads = () => [{ mapping: 'standard', buttons: [{ pressed }], axes: [] }];
  attachMenuPad({ doc, getPads, focusStyle: false });
  frame();
  expect(presses).toBe(0);
  // Assigns the outer `pressed`, which `getPads` reads: the release clears the remembered press,
  // so the next one counts.
  for (pressed of [false, true]) frame();
  expect(presses).toBe(1);
});

it.each([
  { control: 'a text', overflowY: 'auto', scrolls: true },
  { control: 'a button whose label is cut off', overflowY: 'hidden', scrolls: false },
])('a pad scrolls $control: $scrolls', ({ overflowY, scrolls }) => {
  vi.stubGlobal('getComputedStyle', () => ({ overflowX: overflowY, overflowY }));
  const control = { scrollTop: 0, clientHeight: 44 } as HTMLElement;
  // With `auto`, one step is 0.4 of the height, 17.6 pixels; with `hidden`, `scrollTop` is not
  // written.
  expect(domDoorUi({} as Document).scroll(control, 1)).toBe(scrolls);
  expect(control.scrollTop > 0).toBe(scrolls);
});
