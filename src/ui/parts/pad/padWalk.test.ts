/*
 * Feeds single pad frames to the navigation and compares the order of focus moves and presses that
 * a small in-memory page logs. Time is passed in as a number, so repeats and timeouts need no real
 * waiting. One state object has to last through a test, since a new press is recognised only by
 * comparison with the frame before. The choice of the next control and the reading of the stick
 * are also checked directly.
 */
import { describe, expect, it } from 'vitest';
import { createDoorState, type DoorUi, nextFocus, PAD, padDirection, padDoorFrame } from './padWalk';

const pad = (pressed: readonly number[], axes: readonly number[] = [0, 0]) => ({
  buttons: Array.from({ length: 16 }, (_, index) => ({ pressed: pressed.includes(index) })),
  axes,
});
const at = (control: string, x: number, y: number) => ({ control, rect: { x, y, width: 10, height: 10 } });

/** A page with buttons that logs what happens to it. */
function page(...controls: ReturnType<typeof at>[]) {
  const log: string[] = [];
  let active: string | undefined;
  const ui: DoorUi<string> = {
    candidates: () => controls,
    active: () => controls.find(({ control }) => control === active)?.control,
    connected: (control) => controls.some((candidate) => candidate.control === control),
    focus: (control) => {
      active = control;
      log.push(control);
    },
    press: (control) => log.push(`press ${control}`),
    back: () => log.push('back'),
    step: (control) => control === 'slider',
    scroll: (control, direction) => {
      // Scrolls down once and then reports its end, as the log already holds that step.
      const scrolls = control === 'text' && direction === 1 && !log.includes('scroll');
      if (scrolls) log.push('scroll');
      return scrolls;
    },
  };
  return { ui, log, controls };
}

describe('gamepad navigation', () => {
  it('the first press focuses a control, only the next one presses it', () => {
    const { ui, log } = page(at('play', 0, 0));
    const state = createDoorState<string>();
    // The second A is still the first press, held. The empty frame releases it, so START, which
    // also confirms, counts as new.
    for (const buttons of [[PAD.A], [PAD.A], [], [PAD.START], [PAD.B]])
      padDoorFrame(pad(buttons), ui, state, 0, true);
    expect(log).toEqual(['play', 'press play', 'back']);
  });

  it('repeats a held direction after 380 ms and then every 120 ms', () => {
    const { ui, log } = page(...[0, 1, 2, 3, 4, 5].map((row) => at(`${row}`, 0, row * 20)));
    ui.focus('0');
    const state = createDoorState<string>();
    // Moves at 0, 380, 500 and 620 ms, which makes four after the focus set by hand.
    for (let now = 0; now <= 620; now += 10) padDoorFrame(pad([PAD.DOWN]), ui, state, now, true);
    expect(log).toEqual(['0', '1', '2', '3', '4']);
  });

  it('down scrolls a focused text to its end, then leaves it', () => {
    const { ui, log } = page(at('text', 0, 0), at('below', 0, 20));
    const state = createDoorState<string>();
    // The clock stands still, so the second DOWN counts only because the empty frame released the
    // first.
    for (const buttons of [[PAD.A], [PAD.DOWN], [], [PAD.DOWN]])
      padDoorFrame(pad(buttons), ui, state, 0, true);
    expect(log).toEqual(['text', 'scroll', 'below']);
  });

  it('after a redraw the focus moves to the control in the old place, not to one elsewhere', () => {
    const { ui, log, controls } = page(at('old', 0, 0), at('far', 0, 100));
    const state = createDoorState<string>();
    padDoorFrame(pad([PAD.A]), ui, state, 0, true);
    // About 5.7 pixels from the old place, within the 8 allowed.
    controls[0] = at('new', 4, 4);
    padDoorFrame(pad([]), ui, state, 16, true);
    // 36 pixels aside is too far. The search starts at 32 ms and is given up by 600 ms, without
    // moving the focus.
    controls[0] = at('elsewhere', 40, 0);
    padDoorFrame(pad([]), ui, state, 32, true);
    padDoorFrame(pad([]), ui, state, 600, true);
    expect(log).toEqual(['old', 'new']);
  });

  it('a control in line is chosen over a nearer one to the side', () => {
    const below = [at('side', 30, 20), at('straight', 0, 60)];
    // `straight` scores 60. `side` scores 63: 20 down, 40 for the gap of 20 pixels, and 3 for its
    // centre.
    expect(nextFocus(at('', 0, 0).rect, below, 'down')?.control).toBe('straight');
    // A centre just 1 pixel lower does not count as below.
    expect(nextFocus(at('', 0, 0).rect, [at('level', 0, 1)], 'down')).toBeUndefined();
    const wide = { control: 'row', rect: { x: 0, y: 20, width: 400, height: 10 } };
    // The row overlaps, so its distant centre adds only 19.5 to 20, still less than 60.
    expect(nextFocus(at('', 0, 0).rect, [at('straight', 0, 60), wide], 'down')?.control).toBe('row');
  });

  it.each([
    ['right', [0.6, 0.55], 'right'],
    ['right', [0.45, 0.7], 'down'],
    [undefined, [-0.5, -0.5], 'left'],
    [undefined, [0.4, 0.4], undefined],
  ] as const)('after %s, a stick at %j gives %s', (previous, axes, direction) => {
    // The previous direction holds while its own lean is at least 0.5, so 0.45 loses it. Otherwise
    // the larger axis wins, and a tie goes sideways.
    expect(padDirection(pad([], axes), previous, true)).toBe(direction);
  });
});
