/*
 * Simulates a held stick in steps of 1/60 second, carrying position and velocity from step to
 * step, and checks where the pointer ends up.
 */
import { describe, expect, it } from 'vitest';
import { padDoorCursorLaw as law } from './padDoorCursorLaw';

const BUTTON = { x: 100, y: 100, width: 80, height: 30 };

/** The pointer's position after the stick was held for some time. */
function moved(h: number, v: number, seconds: number, from = { x: 300, y: 300 }, rects = [BUTTON]) {
  const feel = law.createState();
  const at = { ...from };
  for (let time = 0; time < seconds; time += 1 / 60) {
    const target = law.pullTarget(rects, at.x, at.y);
    const over = target?.inside === true;
    const { dx, dy } = law.step(feel, {
      h,
      v,
      dt: 1 / 60,
      deadzone: 0.19,
      speed: law.SPEED,
      over,
      target,
      at,
    });
    at.x += dx;
    at.y += dy;
  }
  return at;
}

describe('the pad pointer', () => {
  it('moves up when the stick leans up, and farther the longer it is held', () => {
    const short = moved(0, 1, 0.2);
    const long = moved(0, 1, 0.4);
    expect(short.x).toBe(300);
    // The start is eased, and full lean speeds up further after 0.25 s, which just the longer run
    // reaches.
    expect(300 - long.y).toBeGreaterThan((300 - short.y) * 2);
  });

  it('does not move inside the dead zone', () => {
    // The lean is about 0.14, below 0.19, and the button is too far away to pull.
    expect(moved(0.1, 0.1, 1)).toEqual({ x: 300, y: 300 });
  });

  it('settles on the centre of a nearby control', () => {
    // Starts 10 pixels right of the button, within the pull radius of 26.
    const { x, y } = moved(0, 0, 1.5, { x: 190, y: 118 });
    expect(Math.hypot(x - 140, y - 115)).toBeLessThan(0.5);
  });

  it('moves more slowly over a control than beside it', () => {
    // Covers the whole path, so the slowing factor 0.55 applies throughout.
    const wide = [{ x: 0, y: 0, width: 2000, height: 600 }];
    expect(moved(1, 0, 0.3, { x: 300, y: 300 }, wide).x).toBeLessThan(moved(1, 0, 0.3).x - 40);
  });
});
