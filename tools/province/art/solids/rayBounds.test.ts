/*
 * Checks the depth at which a field lets a ray start against a slow march in tiny steps over
 * random solids and blends of two. The start must not lie noticeably behind the surface, or the
 * renderer would miss it, and should usually be close to it. The field is used in a fixed order:
 * select a block, select what is near the spot, set the ray, then narrow its range. A second test
 * covers a plate without area.
 */
import { expect, it } from 'vitest';
import { type RandomSource, seededRandom } from '../../../../src/core/random';
import type { Vec3 } from '../../../../src/core/units';
import { DEPTH, FOUND } from './distance';
import { SolidField, viewFrom } from './field';
import { Frame } from './frame';
import { ball, blend, box, limb, type Material, plate, ring, type Solid, turned } from './solid';

const CLAY: Material = { ramp: 0 as Material['ramp'], tone: 8 };
const HIT_DISTANCE = 0.004;

const between = (random: RandomSource, low: number, high: number) => low + (high - low) * random();
const spot = (random: RandomSource, size: number): Vec3 => [
  between(random, -size, size),
  between(random, -size, size),
  between(random, -size, size),
];
const somewhere = (random: RandomSource) =>
  new Frame(spot(random, 0.2))
    .yaw(random() * 6)
    .pitch(random() * 6)
    .roll(random() * 6);

/**
 * The number and order of random draws here decide every later shape, so an extra draw changes all
 * following rounds of that kind.
 */
const KINDS: Readonly<Record<string, (random: RandomSource) => Solid>> = {
  ball: (random) => {
    const size = () => between(random, 0.03, 0.3);
    return ball(somewhere(random), [size(), size(), size()], CLAY);
  },
  // Flatness is drawn from both sides of 1, because the bounds treat limbs below 1 differently.
  limb: (random) =>
    limb(spot(random, 0.4), spot(random, 0.4), between(random, 0.02, 0.2), between(random, 0.02, 0.2), CLAY, {
      swell: between(random, -0.01, 0.1),
      at: between(random, 0.1, 0.9),
      flat: between(random, 0.3, 1.5),
    }),
  turned: (random) => {
    const radius = () => between(random, 0, 0.3);
    return turned(
      somewhere(random),
      [
        [-0.2, radius()],
        [0, radius()],
        [0.1, radius()],
        [0.3, radius()],
      ],
      CLAY,
    );
  },
  box: (random) => {
    const size = () => between(random, 0.03, 0.3);
    return box(somewhere(random), [size(), size(), size()], CLAY, between(random, 0, 0.03));
  },
  ring: (random) => ring(somewhere(random), between(random, 0.05, 0.3), between(random, 0.01, 0.05), CLAY),
  plate: (random) => plate(spot(random, 0.4), spot(random, 0.4), spot(random, 0.4), 0.01, CLAY),
};

it.each(Object.entries(KINDS))(
  'starts no ray behind the surface of a %s, and most of them close to it',
  (_, make) => {
    const random = seededRandom(7);
    let met = 0;
    let close = 0;
    for (let round = 0; round < 400; round++) {
      const parts = round % 2 ? [make(random)] : [blend(0.05, make(random), make(random))];
      const field = new SolidField(parts, viewFrom(random() * 6, 0.13));
      const x = between(random, field.left, field.right);
      const y = between(random, field.bottom, field.top);
      field.selectBlock(x, y, 0.1);
      if (!field.selectNear(x, y, 0.002)) continue;
      field.setRay(x, y);
      // This must run before `selectOnRay`, while `near` and `far` still span the wider range.
      // Depth falls away from the viewer, and a step is half the hit distance.
      let surface = field.near;
      for (; surface > field.far; surface -= 0.002) {
        field.query[DEPTH] = surface;
        field.measureDistance();
        if (field.query[FOUND]! < HIT_DISTANCE) break;
      }
      const meets = field.selectOnRay(HIT_DISTANCE);
      // Bounds may be generous, so a ray that hits nothing proves nothing, whatever `meets` says.
      if (surface <= field.far) continue;
      met++;
      expect(meets).toBe(true);
      // In a smooth union that bulges, a ray may start just inside.
      expect(field.near).toBeGreaterThan(surface - 0.03);
      if (field.near < surface + 0.05) close++;
    }
    // This also fails if no ray met anything, as 0 is not greater than 0.
    expect(close).toBeGreaterThan(met / 2);
  },
);

it('ignores a plate whose corners are in one line', () => {
  const edge: Vec3 = [0, 0.1, 0];
  const sheet = plate([0, -0.1, 0], edge, edge, 0.01, CLAY);
  const field = new SolidField([ball(new Frame([0, 0, 0]), [0.2, 0.2, 0.2], CLAY), sheet], viewFrom(0, 0));
  field.selectBlock(0, 0, 0.1);
  field.selectNear(0, 0, 0.002);
  field.setRay(0, 0);
  expect(field.selectOnRay(HIT_DISTANCE)).toBe(true);
  // The ball's front is at 0.2, and with the hit distance added its bound is 0.204. The flat sheet
  // must not spoil that.
  expect(field.near).toBeGreaterThan(0.2);
});
