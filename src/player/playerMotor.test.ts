/*
 * Drives the real PlayerMotor through small worlds of boxes and meshes and checks where the body
 * ends up, rather than how it got there. A scenario builds its own SolidWorld, places a body in
 * it, feeds wishes through fixed steps and then reads position, height, grounded or groundKey, so
 * no state passes from one scenario to the next. Climber or Sitter takes part only where it is
 * assigned to body.guide; without a guide the motor just walks, jumps, falls, swims or hovers.
 * Placing a body already searches for ground, so geometry that should carry it must exist before
 * that.
 */
import { expect, test } from 'vitest';
import { seededRandom } from '../core/random';
import type { Vec3 } from '../core/units';
import { HeightField } from '../physics/heightField';
import { SolidWorld } from '../physics/solidWorld';
import { Climber } from './climber';
import { MOTOR_STEP, type MotorWish, PlayerMotor } from './playerMotor';
import { Sitter } from './sitter';

/**
 * The identity matrix, so corners passed with it are already world coordinates.
 */
const AT_ORIGIN = [1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1];
// prettier-ignore
const BOX_FACES = [
  0, 1, 2, 1, 3, 2, 4, 6, 5, 5, 6, 7, 0, 2, 4, 4, 2, 6, 1, 5, 3, 5, 7, 3, 0, 4, 1, 1, 4, 5, 2, 3, 6, 3, 7, 6,
];

/**
 * Expects the lower bounds first: swapping the two values of one axis mirrors the box and turns
 * its faces inside out. Several boxes may share a key and then count as one object by name, like
 * the twelve steps of the stairs.
 */
function box(world: SolidWorld, key: string, [x0, y0, z0]: Vec3, [x1, y1, z1]: Vec3): void {
  // Bit 0 of the corner's number picks x, bit 1 picks y and bit 2 picks z, so corner 5 is (x1, y0,
  // z1). BOX_FACES relies on this numbering.
  const corners = [0, 1, 2, 3, 4, 5, 6, 7].flatMap((i) => [
    i & 1 ? x1 : x0,
    i & 2 ? y1 : y0,
    i & 4 ? z1 : z0,
  ]);
  world.addMesh(key, corners, BOX_FACES, AT_ORIGIN);
}

/**
 * place() also looks for ground, down to 0.9 m below the feet, so a body put on a floor is
 * grounded before its first step.
 */
function bodyAt(world: SolidWorld, position: Vec3): PlayerMotor {
  const body = new PlayerMotor(world);
  body.place(position);
  return body;
}

/**
 * A function rather than a constant, because advance() clears `jump` in the object it receives,
 * and callers change their copy.
 */
const still = (): MotorWish => ({
  x: 0,
  z: 0,
  gait: 'walk',
  crouch: false,
  jump: false,
  rise: 0,
  yaw: 0,
  pitch: 0,
});
/**
 * Runs about 60 steps per second of `seconds`, one per call of advance(). The same object serves
 * the whole run and advance() clears its `jump`, so `jump: true` means one press at the start, not
 * a key held down.
 */
const run = (body: PlayerMotor, seconds: number, wish: Partial<MotorWish>) => {
  const whole = { ...still(), ...wish };
  // The extra nanosecond keeps rounding from leaving the remainder just short of a step, which
  // would skip one. As almost nothing is left over after the step, body.eye shows the position
  // before the last step, not body.pos.
  for (let t = 0; t < seconds; t += MOTOR_STEP) body.advance(MOTOR_STEP + 1e-9, whole);
};

/**
 * The floor's top is at y = 0. The wall at z = 10 is 4 m high but only 0.1 m thick, so a body that
 * moved too far at once would pass it.
 */
function courtyard(): SolidWorld {
  const world = new SolidWorld();
  box(world, 'floor', [-20, -1, -20], [20, 0, 20]);
  box(world, 'wall', [-20, 0, 10], [20, 4, 10.1]);
  // Each step reaches back to z = 3.36, so there are no hollows beneath. Step 5 fills y from 1.0
  // to 1.2 and z from 1.4 to 3.36; the last one ends at 2.4 m.
  for (let i = 0; i < 12; i++) box(world, 'stairs', [2, i * 0.2, i * 0.28], [4, (i + 1) * 0.2, 12 * 0.28]);
  return world;
}

test('walks up and down stairs without losing contact, and the eye moves smoothly', () => {
  const body = bodyAt(courtyard(), [3, 0, -1]);
  let roughest = 0;
  let eyeBefore = 0;
  let slopeBefore = 0;
  for (let t = 0; t < 1.4; t += MOTOR_STEP) {
    body.advance(MOTOR_STEP + 1e-9, { ...still(), z: 1 });
    const slope = body.eye[1] - eyeBefore;
    // Measures how much the eye's vertical movement changes from one step to the next. The first
    // 0.4 s are left out, as eyeBefore starts at 0 and the first difference would be the full
    // height of the eye.
    if (t > 0.4) roughest = Math.max(roughest, Math.abs(slope - slopeBefore));
    slopeBefore = slope;
    eyeBefore = body.eye[1];
    expect(body.grounded).toBe(true);
  }
  expect(body.pos[1]).toBeCloseTo(2.4, 1);
  expect(roughest).toBeLessThan(0.02);
  run(body, 2, { z: -1 });
  expect(body.grounded).toBe(true);
  expect(body.pos[1]).toBeCloseTo(0, 2);
});

test('a wall stops the body at any speed, and the body can slide along it', () => {
  const body = bodyAt(courtyard(), [-10, 0, 9]);
  // At 400 m/s a single step would cover about 6.7 m, while the wall is 1 m away. The motor has to
  // divide the way into parts of at most 0.16 m to notice it.
  body.velocity[2] = 400;
  run(body, 1, { x: 0.7, z: 0.7, gait: 'run' });
  expect(body.pos[2]).toBeLessThan(10 - body.radius + 0.01);
  expect(body.pos[0]).toBeGreaterThan(-8);
});

test('a fall is reported with its height, a small hop is not', () => {
  const falls: number[] = [];
  const body = bodyAt(courtyard(), [0, 0, 0]);
  body.landed.on(({ fallen }) => falls.push(Math.round(fallen)));
  // place() resets the highest point to 12, and the floor is too far below to settle on, so the
  // fall is measured from exactly here. #land() stays silent for drops of up to 0.25 m.
  body.place([0, 12, -5]);
  run(body, 3, {});
  expect(falls).toEqual([12]);
  expect(body.grounded).toBe(true);
});

test('a jump reaches a table but not a roof', () => {
  const world = courtyard();
  box(world, 'table', [-6, 0, -6], [-4, 0.9, -4]);
  box(world, 'shed', [-6, 0, 2], [-4, 2, 4]);
  const body = bodyAt(world, [-5, 0, -6.8]);
  // No guide is set, so the hands cannot help: only the height of the jump decides between the
  // table at 0.9 m and the shed at 2 m.
  run(body, 0.8, { z: 1, jump: true });
  expect(body.pos[1]).toBeCloseTo(0.9, 2);
  body.place([-5, 0, 1.2]);
  run(body, 0.8, { z: 1, jump: true });
  expect(body.pos[1]).toBeLessThan(0.5);
});

test('the body swims in deep water, and leaves it at the shore', () => {
  // Row 0 lies at -4.8 m and row 4 at 0, the level of the water, so the ground rises out of the
  // water as the body swims towards greater z.
  const height = (_column: number, row: number) => (row - 4) * 1.2;
  const world = new SolidWorld();
  world.addGround('shore', new HeightField({ cells: 8, cellSize: 6.4, height }, -20, 0, 0));
  const body = bodyAt(world, [0, -4, 3]);
  body.waterAt = () => 0;
  run(body, 10, {});
  expect(body.isPlayerSwimming).toBe(true);
  expect(body.eye[1]).toBeGreaterThan(-0.5);
  run(body, 12, { z: 1 });
  expect(body.isPlayerSwimming).toBe(false);
  expect(body.grounded).toBe(true);
});

test.each([
  { who: 'who swims', pace: 1 },
  { who: 'who carries too much to swim', pace: 0 },
])('a diver $who comes up while they hold the key', ({ pace }) => {
  const body = bodyAt(new SolidWorld(), [0, -6, 0]);
  body.waterAt = () => 0;
  // With a pace of 0 the stroke is 0 even while the key is held. #swim() then treats the body as
  // idle and lets it drift up, so both cases must reach the surface.
  body.pace = pace;
  run(body, 20, { rise: 1 });
  expect(body.eye[1]).toBeGreaterThan(0);
});

test('the body climbs out of a harbour basin onto the quay', () => {
  const world = new SolidWorld();
  box(world, 'bed', [-20, -6, -20], [20, -5, 20]);
  box(world, 'quay', [-20, -5, 2], [20, 1.65, 20]);
  const body = bodyAt(world, [0, -1.4, 0]);
  // Swimming cannot lift the body out: near the surface #swim() replaces any upward stroke by the
  // floating speed. Only the guide can bring the feet from below the water to the quay at 1.65 m.
  body.guide = new Climber(body);
  body.waterAt = () => 0;
  run(body, 6, { z: 1 });
  expect(body.pos[1]).toBeCloseTo(1.65, 1);
});

test('with water walking the body stays dry, and rises if the spell begins under water', () => {
  const world = new SolidWorld();
  box(world, 'bed', [-20, -5, -20], [20, -4, 20]);
  const body = bodyAt(world, [0, -1.4, 0]);
  body.waterAt = () => 0;
  run(body, 1, {});
  expect(body.isPlayerSwimming).toBe(true);
  body.walksOnWater = true;
  // The water does not carry the body up at once: #standOnWater() adds a limited rise in each step
  // until the feet are level with the surface.
  run(body, 2, { x: 1 });
  expect(body.pos[1]).toBeCloseTo(0, 1);
  expect([body.isPlayerSwimming, body.grounded]).toEqual([false, true]);
  body.walksOnWater = false;
  run(body, 2, { x: 1 });
  expect(body.isPlayerSwimming).toBe(true);
});

test('a body stays on the deck of a ship while it sits there, and leaves it by walking on the water', () => {
  const world = new SolidWorld();
  box(world, 'bed', [-20, -6, -20], [20, -5, 20]);
  box(world, 'deck', [-2, 0, -2], [2, 0.3, 2]);
  const body = bodyAt(world, [0, 0.3, 0]);
  body.waterAt = () => 0;
  body.walksOnWater = true;
  const sitter = new Sitter(body, new Climber(body));
  body.guide = sitter;
  sitter.sit({ feet: [0, 0.3, 1], yaw: 0, top: 0.46 });
  run(body, 1, {});
  // A guide that answers 'seated' leaves the body grounded and keeps the groundKey it had, whereas
  // a plain true would clear both.
  expect([sitter.seatPose() !== null, body.grounded, body.groundKey]).toEqual([true, true, 'deck']);
  run(body, 3, { x: 1 });
  expect(body.pos[1]).toBeCloseTo(0, 1);
  // Beyond the deck's edge at x = 2 the water carries the feet. It counts as ground but has no
  // key.
  expect([body.grounded, body.groundKey]).toEqual([true, null]);
});

test('a levitating body is above a deck until it leaves it, and on the quay where it comes down', () => {
  const world = new SolidWorld();
  box(world, 'deck', [-2, 0, -2], [2, 0.3, 2]);
  box(world, 'quay', [10, -5, -9], [30, 1, 9]);
  const body = bodyAt(world, [0, 0.3, 0]);
  body.levitating = true;
  run(body, 1, { rise: 1 });
  // A hovering body is not grounded, yet a ray downwards still names what is below it. Over the
  // empty space between x = 2 and x = 10 that ray finds nothing, hence the null further down.
  expect([body.grounded, body.groundKey]).toEqual([false, 'deck']);
  run(body, 2, { x: 1 });
  expect([body.grounded, body.groundKey]).toEqual([false, null]);
  run(body, 3, { x: 1 });
  run(body, 2, { rise: -1 });
  expect([body.grounded, body.groundKey]).toEqual([true, 'quay']);
});

test('a levitating body floats on the water, and rises out of it on request', () => {
  const world = new SolidWorld();
  box(world, 'bed', [-20, -6, -20], [20, -5, 20]);
  const body = bodyAt(world, [0, -3, 0]);
  body.waterAt = () => 0;
  body.levitating = true;
  run(body, 8, {});
  expect(body.isPlayerSwimming).toBe(true);
  // Under water a levitating body swims like others. Its wish to rise lifts the limit that holds
  // swimmers at the surface, and once it is out, #hover() takes over.
  run(body, 2, { rise: 1 });
  expect(body.isPlayerSwimming).toBe(false);
  expect(body.pos[1]).toBeGreaterThan(1);
});

test('a player who sits at a table does not count as crouching', () => {
  const world = new SolidWorld();
  box(world, 'floor', [-5, -1, -5], [5, 0, 5]);
  box(world, 'stool', [-0.25, 0, 0.75], [0.25, 0.46, 1.25]);
  box(world, 'table', [-0.8, 0, 1.3], [0.8, 0.75, 2.2]);
  const body = bodyAt(world, [0, 0, 0]);
  const sitter = new Sitter(body, new Climber(body));
  body.guide = sitter;
  sitter.sit({ feet: [0, 0, 1], yaw: 0, top: 0.46 });
  run(body, 2, {});
  // The motor chooses the height before it asks the guide, and derives `crouching` from it: a body
  // of 1.8 m counts as crouching below 1.4 m.
  expect([sitter.seatPose() !== null, body.crouching]).toEqual([true, false]);
});

test('a sitting body that is put elsewhere stays there', () => {
  const world = new SolidWorld();
  box(world, 'floor', [-20, -1, -20], [20, 0, 20]);
  const body = bodyAt(world, [0, 0, 0]);
  const sitter = new Sitter(body, new Climber(body));
  body.guide = sitter;
  sitter.sit({ feet: [0, 0, 1], yaw: 0, top: 0.46 });
  run(body, 1, {});
  // place() tells the guide to let go. If the sitter kept its seat, it could draw the body back
  // during the next second.
  body.place([10, 0, 0]);
  run(body, 1, {});
  expect(body.pos[0]).toBeCloseTo(10);
});

test('a clinging body climbs a bare wall, stays there, comes down, and lets go with a jump', () => {
  const world = courtyard();
  // Continues the courtyard's wall from 4 m to 12 m, so that the climb does not end at an edge,
  // where the body would pull itself up instead.
  box(world, 'tower', [-20, 4, 10], [20, 12, 10.1]);
  const body = bodyAt(world, [0, 0, 9]);
  const climber = new Climber(body);
  body.guide = climber;
  run(body, 3, { z: 1 });
  // Without `clings`, walking against the bare wall must leave the body on the floor.
  expect(body.pos[1]).toBeLessThan(0.1);
  climber.clings = true;
  run(body, 3, { z: 1 });
  const high = body.pos[1];
  expect(high).toBeGreaterThan(3);
  run(body, 2, {});
  expect(body.pos[1]).toBeCloseTo(high, 3);
  run(body, 4, { z: -1 });
  expect(body.pos[1]).toBeLessThan(0.1);
  run(body, 3, { z: 1 });
  run(body, 0.1, { jump: true });
  run(body, 1.5, {});
  expect(body.grounded).toBe(true);
});

test('a clinging body climbs over the upper storey of a house and onto its sloping roof', () => {
  const world = courtyard();
  // The upper storey projects 0.25 m beyond this one, so the climber has to get around an
  // overhang. The house next door, from x = 0.5, stops the sideways part of the wish.
  box(world, 'house', [-20, 0, 10], [20, 3, 16]);
  box(world, 'upperStorey', [-20, 3, 9.75], [20, 5.9, 16]);
  box(world, 'nextDoor', [0.5, 0, 8], [1, 5, 16]);
  // Bit 0 of a corner picks x, bit 1 picks z and bit 2 the underside, 0.2 m lower. A rise of 0.88
  // m per metre gives the normal a y of about 0.75, just above the 0.7 that a ledge needs. The
  // eaves project 0.35 m beyond the upper storey.
  const roof = [6.2, 6].flatMap((height) =>
    [9.4, 16].flatMap((z) => [-3, 3].flatMap((x) => [x, height + x * 0.88, z])),
  );
  const faces = [0, 1, 2, 1, 3, 2, 4, 6, 5, 5, 6, 7, 0, 4, 1, 1, 4, 5];
  world.addMesh('roof', roof, faces, AT_ORIGIN);
  const body = bodyAt(world, [0, 0, 9]);
  const climber = new Climber(body);
  body.guide = climber;
  climber.clings = true;
  run(body, 5, { x: 0.4, z: 1 });
  // The top of the roof is at 6.2 + 0.88 x, so a body that drifted to x = -0.7 would stand at
  // about 5.6 m.
  expect([body.grounded, body.pos[1] > 5.5]).toEqual([true, true]);
});

test('hands grab a high ledge, move along it, and pull the body up', () => {
  const world = courtyard();
  box(world, 'ledge', [-15, 0, 4], [-9, 2.6, 8]);
  const body = bodyAt(world, [-12, 0, 3]);
  const climber = new Climber(body);
  body.guide = climber;
  run(body, 0.5, { z: 1, jump: true });
  expect(climber.hanging).toBe(true);
  run(body, 1, { x: 1 });
  expect(body.pos[0]).toBeGreaterThan(-11.5);
  expect(climber.hanging).toBe(true);
  run(body, 1.5, { z: 1 });
  expect(body.grounded).toBe(true);
  expect(body.pos[1]).toBeCloseTo(2.6, 2);
  // The hands let go after some time.
  body.place([-12, 0, 3]);
  run(body, 0.5, { z: 1, jump: true });
  run(body, 20, {});
  expect(climber.hanging).toBe(false);
  expect(body.pos[1]).toBeCloseTo(0, 2);
  // With the feet near the floor, a step back is enough.
  body.place([-12, 0, 3]);
  run(body, 0.5, { z: 1, jump: true });
  run(body, 1, { z: -1 });
  expect([climber.hanging, body.grounded, body.pos[2] < 3]).toEqual([false, true, true]);
  // Walking on with the jump key held leads to the top.
  body.place([-12, 0, 3]);
  // `jump` only counts as one press here, so `rise` stands for the key that stays down.
  run(body, 2.5, { z: 1, jump: true, rise: 1 });
  expect(body.pos[1]).toBeCloseTo(2.6, 2);
});

test.each([
  { gap: 1, height: 1 },
  { gap: 0.5, height: 0 },
])('a body climbs through a gap of $gap m up to $height m, as it must be able to come back', (given) => {
  const { gap, height } = given;
  const world = courtyard();
  box(world, 'ledge', [-15, 0, 4], [-9, 1, 8]);
  // Two thin panels stand in front of the ledge, from its top upwards. With a gap of 0.5 the
  // opening runs from x = -12.25 to -11.75: a ray along the middle passes through it as through
  // the wide one, so the width of the body has to decide.
  box(world, 'west', [-15, 1, 3.9], [-12 - gap / 2, 4, 3.95]);
  box(world, 'east', [-12 + gap / 2, 1, 3.9], [-9, 4, 3.95]);
  const body = bodyAt(world, [-12, 0, 3.4]);
  body.guide = new Climber(body);
  run(body, 0.3, { z: 1, jump: true });
  run(body, 1.5, {});
  expect(body.pos[1]).toBeCloseTo(height, 2);
});

test('a body climbs over a thin rim along the edge', () => {
  const world = courtyard();
  box(world, 'ledge', [-15, 0, 4], [-9, 1, 8]);
  // The rim is 0.1 m high, less than RIM_M. The ray over the edge runs at 1 + 0.15 = 1.15 m and
  // clears its top at 1.1 m, and the footing 0.3 m behind the edge lies beyond the rim.
  box(world, 'rim', [-15, 1, 4], [-9, 1.1, 4.1]);
  const body = bodyAt(world, [-12, 0, 2.6]);
  body.guide = new Climber(body);
  run(body, 0.3, { z: 1, jump: true });
  run(body, 1.5, { z: 1 });
  expect(body.pos[1]).toBeCloseTo(1, 2);
});

test.each([{ jump: false }, { jump: true }])(
  'a body that hangs without room returns to where it had some, jumping: $jump',
  ({ jump }) => {
    const world = courtyard();
    const body = bodyAt(world, [-12, 0, 3]);
    for (const level of [0.5, 1, 1.5, 2, 2.5]) box(world, 'shelf', [-8, level, -8], [-4, level + 0.1, -4]);
    // Writes the position directly instead of calling place(), which would also overwrite the last
    // safe position. That one stays at (-12, 0, 3), where the wedged body must return. Only 0.4 m
    // is free between two shelves.
    [body.pos[0], body.pos[1], body.pos[2], body.grounded] = [-6, 0.7, -6, false];
    // Separate runs press the jump key anew every half second, as a wedged body may jump as well.
    for (let half = 0; half < 8; half++) run(body, 0.5, { jump });
    expect(body.pos[0]).toBeCloseTo(-12, 2);
  },
);

test('a body does not step down into a cleft that is too narrow to leave', () => {
  const world = courtyard();
  box(world, 'step', [-15, 0, 2], [-9, 0.4, 4]);
  for (const side of [-1, 1]) {
    const [low, high] = [-12 + side * 0.03, -12 + side * 0.93];
    // The two planes form a V along z, 0.06 m apart at the floor and 1.86 m apart at a height of 3
    // m. At the top of the step, 0.4 m up, they are 0.3 m apart, so stepping down behind it would
    // lower the body into the narrowest part.
    const leaning = [low, 0, 2, high, 3, 2, low, 0, 6, high, 3, 6];
    world.addMesh('rock', leaning, [0, 1, 2, 1, 3, 2], AT_ORIGIN);
  }
  const body = bodyAt(world, [-12, 0.4, 3]);
  run(body, 1, { z: 1 });
  run(body, 1, { z: -1 });
  expect(body.pos[2]).toBeLessThan(3);
});

test('a crouching body can leave a bunk that is almost too low for it', () => {
  const world = courtyard();
  box(world, 'bunk', [-15, 0, 2], [-9, 0.3, 6]);
  // Leaves 1.34 - 0.3 = 1.04 m between the bunks. Getting in is not enough: the way back also
  // leads over the edge.
  box(world, 'upper bunk', [-15, 1.34, 2], [-9, 1.5, 6]);
  const body = bodyAt(world, [-12, 0, 0]);
  run(body, 3, { z: 1, crouch: true });
  run(body, 3, { z: -1, crouch: true });
  expect(body.pos[2]).toBeLessThan(1);
});

test('a body does not squeeze into a gap through which it cannot come back', () => {
  const world = courtyard();
  // The gap narrows slowly and opens at once: from behind, its sides face the body.
  const outline = [
    [0.5, 2],
    [0.3, 3.5],
    [0.5, 3.6],
    [0.5, 4.6],
    [0, 4.6],
  ] as const;
  for (const side of [-1, 1]) {
    const corners = outline.flatMap(([x, z]) => [-12 + side * x, 0, z, -12 + side * x, 3, z]);
    // Each point of the outline gives two corners, the lower one with an even number, so a panel
    // joins the corners `at` to `at + 3`.
    const faces = [0, 2, 4, 6].flatMap((at) => [at, at + 1, at + 2, at + 1, at + 3, at + 2]);
    world.addMesh(`rock${side}`, corners, faces, AT_ORIGIN);
  }
  const body = bodyAt(world, [-12, 0, 1.5]);
  run(body, 2, { z: 1 });
  expect(body.pos[2]).toBeGreaterThan(2.5);
  run(body, 2, { z: -1 });
  expect(body.pos[2]).toBeLessThan(2);
});

test('a body that is stuck between rocks crouches after it has tried all directions', () => {
  const world = courtyard();
  for (const [x, z] of [
    [-6.5, -6],
    [-5.5, -6],
    [-6, -5.5],
    [-6, -6.5],
  ] as const)
    box(world, 'rock', [x - 0.15, 1.3, z - 0.15], [x + 0.15, 3, z + 0.15]);
  const body = bodyAt(world, [-6, 0, -6]);
  // #isPinned() sorts wishes by the signs of x and z into four directions, and these four runs
  // cover each once. The rocks begin at 1.3 m, so a crouching body can pass below them.
  for (const x of [1, -1]) for (const z of [1, -1]) run(body, 0.7, { x, z, jump: true });
  run(body, 1, { x: 1 });
  expect(body.pos[0]).toBeGreaterThan(-5);
  run(body, 1, {});
  expect(body.crouching).toBe(false);
});

test('short steps back and forth on open ground do not make the body crouch', () => {
  const body = bodyAt(courtyard(), [-6, 0, -6]);
  for (let round = 0; round < 10; round++) {
    // A direction that is given up too soon loses its time as soon as another is tried. Otherwise
    // ten rounds of 0.1 s would add up to a full second for each of the four.
    for (const x of [0.7, -0.7]) for (const z of [0.7, -0.7]) run(body, 0.1, { x, z });
    expect(body.crouching).toBe(false);
  }
});

test('a body that was struck while it hung comes down at the foot of the wall', () => {
  const world = courtyard();
  box(world, 'block', [-15, 0, 4], [-9, 2.6, 8]);
  const body = bodyAt(world, [-12, 0, 3]);
  const climber = new Climber(body);
  body.guide = climber;
  run(body, 0.5, { z: 1, jump: true });
  for (let blow = 0; blow < 3; blow++) {
    // While a guide holds the body, step() returns before the motor uses or slows this speed.
    // Three blows could add up to 15 m/s and throw the body far from the wall once it lets go.
    body.velocity[2] -= 5;
    run(body, 0.5, {});
  }
  expect(climber.hanging).toBe(true);
  climber.letGo();
  run(body, 1, {});
  expect(body.pos[2]).toBeGreaterThan(3);
});

test.each([
  ['hanging from a ledge', 7, false],
  ['clinging to a wall', 3, true],
  ['climbing onto a ledge', 8, false],
])('a body saved while %s does not fall after loading', (_, height, clings) => {
  const world = courtyard();
  box(world, 'block', [-15, 0, 4], [-9, 9, 8]);
  // Builds body, climber and sitter in the same way for the saved game and the loaded one, so that
  // only what is handed over below can differ.
  const put = (position: Vec3) => {
    const body = bodyAt(world, position);
    const climber = new Climber(body);
    climber.clings = clings;
    const sitter = new Sitter(body, climber);
    body.guide = sitter;
    return { body, climber, sitter };
  };
  // The block's top is at 9 m: from 7 m the hands reach the edge, from 3 m there is only bare
  // wall, and from 8 m the body is already pulling itself up.
  const saved = put([-12, height, 3.5]);
  run(saved.body, 0.3, { z: 1 });
  const { pos } = saved.body;
  expect(saved.climber.isHolding || saved.climber.move !== null).toBe(true);

  const { body, climber } = put([...saved.sitter.standingPlace]);
  // A position alone does not say that the hands were holding on, so the hold is renewed before
  // the first step, which would otherwise begin a fall.
  if (saved.climber.isHolding) climber.holdAgain(0);
  run(body, 1, {});
  expect(body.pos[1]).toBeGreaterThan(pos[1] - 0.05);
});

test.each([
  { name: 'a beginner jumps over a small gap', gap: 1.6, skill: 10, over: true },
  { name: 'but not over a wide one', gap: 2.8, skill: 10, over: false },
  { name: 'which needs more skill', gap: 2.8, skill: 80, over: true },
])('while running: $name', ({ gap, skill, over }) => {
  const world = new SolidWorld();
  box(world, 'near', [-2, -6, -20], [2, 0, 0]);
  box(world, 'far', [-2, -6, gap], [2, 0.4, 9]);
  const body = bodyAt(world, [0, 0, -2]);
  const climber = new Climber(body);
  climber.skill = skill;
  body.guide = climber;
  run(body, 0.42, { z: 1, gait: 'run' });
  // The key is pressed after the run-up, close to the edge at z = 0. The last two cases differ in
  // skill only, so the climber's choice must come from that.
  run(body, 0.05, { z: 1, gait: 'run', jump: true });
  expect(climber.move?.kind === 'leap').toBe(over);
  if (!over) return;
  run(body, 1.5, {});
  expect(body.pos[1]).toBeCloseTo(0.4, 1);
});

test('never jumps through a wall to the floor behind it', () => {
  const world = new SolidWorld();
  box(world, 'near', [-2, -6, -20], [2, 0, 0]);
  box(world, 'far', [-2, -6, 1.8], [2, 0, 9]);
  box(world, 'wall', [-2, 0, 0.1], [2, 3, 0.2]);
  const body = bodyAt(world, [0, 0, -2]);
  const climber = new Climber(body);
  climber.skill = 80;
  body.guide = climber;
  for (let tries = 0; tries < 20; tries++) {
    body.place([0, 0, -2.2]);
    // Presses the key at twenty moments from 0.30 to 0.49 s, as the distance to the edge decides
    // which move is possible. The wall begins 0.1 m behind the edge.
    run(body, 0.3 + tries * 0.01, { z: 1, gait: 'run' });
    run(body, 1.5, { z: 1, gait: 'run', jump: true });
    expect(body.pos[2]).toBeLessThan(0.1);
  }
});

test('never climbs through a ceiling onto its upper side', () => {
  const world = courtyard();
  // Visible from below only, like the ceilings of rooms.
  const corners = [-9, 2.3, -9, 9, 2.3, -9, 9, 2.3, 9, -9, 2.3, 9];
  // A ray that comes down from above meets the back of these faces, which footingBehind() refuses
  // as a footing.
  world.addMesh('ceiling', corners, [0, 2, 1, 0, 3, 2], AT_ORIGIN);
  const body = bodyAt(world, [-5, 0, 0]);
  body.guide = new Climber(body);
  for (let turn = 0; turn < 12; turn++) {
    run(body, 0.7, { x: Math.sin(turn), z: Math.cos(turn), yaw: turn, jump: true, crouch: turn % 2 === 0 });
    expect(body.pos[1]).toBeLessThan(1.4);
  }
});

test('a giant bends under a door, walks on, and stands up behind it', () => {
  const world = courtyard();
  box(world, 'lintel', [-10, 2.2, -8.2], [10, 4, -8]);
  const body = bodyAt(world, [0, 0, -4]);
  // The body was placed at normal height and grows only in the following steps, where there is
  // room above it.
  body.standCapsule = 2.8;
  run(body, 0.5, {});
  expect(body.eye[1]).toBeGreaterThan(2.3);
  run(body, 1.3, { z: -1 });
  // Bending under the lintel at 2.2 m is not crouching: the limit for that is taken from normal
  // height, not from the giant's 2.8 m.
  expect([body.height < 2, body.crouching]).toEqual([true, false]);
  run(body, 1.2, { z: -1 });
  expect(body.pos[2]).toBeLessThan(-9);
  expect(body.height).toBeGreaterThan(2.5);
});

test('somebody a little taller than most comes down a narrow staircase', () => {
  const world = courtyard();
  // Just enough room for a body of normal height.
  for (let i = 0; i < 12; i++)
    box(world, 'slope', [2, i * 0.2 + 2.37, i * 0.28], [4, i * 0.2 + 2.8, (i + 1) * 0.28]);
  // A slab hangs 2.17 m above its own step but only 1.97 m above the next higher one, so a body
  // coming down has less room in front of its head than above it.
  const body = bodyAt(world, [3, 2.4, 3.2]);
  body.standCapsule = 1.91;
  run(body, 3, { z: -1 });
  expect(body.pos[2]).toBeLessThan(-1);
});

test.each([1.7, 1.78])('the head bends once for a beam at %s m, and the body passes under it', (bottom) => {
  const world = courtyard();
  box(world, 'beam', [-10, bottom, -8], [10, 2.2, -7.6]);
  const body = bodyAt(world, [0, 0, -10]);
  const heights = [body.height];
  for (let t = 0; t < 2; t += MOTOR_STEP) {
    run(body, MOTOR_STEP, { z: 1 });
    // Records changes only, so a head that bobbed up and down at the beam would add entries to the
    // expected 1.8, 1.5, 1.8.
    if (body.height !== heights.at(-1)) heights.push(body.height);
  }
  expect(body.pos[2]).toBeGreaterThan(-6);
  expect(heights).toEqual([1.8, 1.5, 1.8]);
});

test('a crouching body fits under a beam, and stays down until there is room', () => {
  const world = courtyard();
  box(world, 'beam', [-10, 1.3, -10], [10, 1.6, -8]);
  const body = bodyAt(world, [0, 0, -6]);
  run(body, 2, { z: -1 });
  expect(body.pos[2]).toBeGreaterThan(-8);
  run(body, 1.6, { z: -1, crouch: true });
  // The key is released under the beam. #mayRise() finds no room there for either of the greater
  // heights, so the body keeps the one it has.
  run(body, 0.5, {});
  expect(body.crouching).toBe(true);
  run(body, 2, { z: -1 });
  expect(body.crouching).toBe(false);
});

test('a player who stands up under a ceiling of 1.7 m can walk, with the head lowered', () => {
  const world = courtyard();
  box(world, 'ceiling', [-10, 1.7, -19], [10, 4, -2]);
  const body = bodyAt(world, [0, 0, -18]);
  run(body, 0.5, { z: 1, crouch: true });
  run(body, 0.5, { z: 1 });
  // Of the two heights wanted without the crouch key, 1.8 m does not fit under 1.7 m, but the
  // lowered head at 1.5 m does.
  expect([body.crouching, body.height]).toEqual([false, 1.5]);
});

test('a game saved under a low ceiling continues there on all fours, and the body stands up outside', () => {
  const world = courtyard();
  box(world, 'tunnel', [-10, 1.3, -12], [10, 4, -8]);
  // The standing body does not fit here, so #settle() tries again with the crouching height.
  const body = bodyAt(world, [0, 0, -10]);
  expect(body.eye[1]).toBeLessThan(1.3);
  run(body, 3, { z: 1 });
  expect([body.pos[2] > -7, body.crouching]).toEqual([true, false]);
});

test.each([false, true])(
  'hours of random movement never lead out of a closed hall (clinging: %s)',
  (clings) => {
    // A fixed seed makes each run repeat the same hall and the same walk, so a failing frame can
    // be reproduced.
    const random = seededRandom(3);
    const spread = (size: number) => (random() - 0.5) * size;
    const world = new SolidWorld();
    box(world, 'hall', [-9, -0.2, -9], [9, 0, 9]);
    box(world, 'hall', [-9, 5, -9], [9, 5.2, 9]);
    for (const side of [-1, 1]) {
      box(world, 'hall', [side * 9 - 0.05, 0, -9], [side * 9 + 0.05, 5, 9]);
      box(world, 'hall', [-9, 0, side * 9 - 0.05], [9, 5, side * 9 + 0.05]);
    }
    for (let i = 0; i < 60; i++) {
      const turn = random() * Math.PI * 2;
      const lean = spread(1.6);
      const [sin, cos, up] = [Math.sin(turn), Math.cos(turn), Math.cos(lean)];
      // A rotation stored column by column: the box first leans about x by up to 0.8 radians, then
      // turns about the vertical axis.
      const matrix = [
        cos,
        0,
        -sin,
        0,
        sin * Math.sin(lean),
        up,
        cos * Math.sin(lean),
        0,
        sin * up,
        -Math.sin(lean),
        cos * up,
        0,
        0,
        0,
        0,
        1,
      ];
      const half: Vec3 = [0.1 + random(), 0.05 + random() * 0.8, 0.1 + random()];
      // Numbers the corners like box(), so that BOX_FACES fits here too.
      const corners = [0, 1, 2, 3, 4, 5, 6, 7].flatMap((c) =>
        [half[0], half[1], half[2]].map((h, axis) => (c & (1 << axis) ? h : -h)),
      );
      world.addMesh('junk', corners, BOX_FACES, matrix, [spread(17), random() * 2.5, spread(17)]);
    }
    const body = bodyAt(world, [0, 3.5, 0]);
    const climber = new Climber(body);
    climber.clings = clings;
    body.guide = climber;
    const wish = still();
    let standing = 0;
    for (let frame = 0; frame < 25_000; frame++) {
      if (frame % 40 === 0) {
        const angle = random() * Math.PI * 2;
        wish.yaw = angle;
        wish.x = Math.sin(angle);
        wish.z = Math.cos(angle);
        wish.gait = random() < 0.6 ? 'run' : 'walk';
        wish.crouch = random() < 0.2;
      }
      wish.jump = random() < 0.03;
      // One frame in fifty claims to last 10 s, which the motor cuts to 0.25 s, or about 15 steps.
      // The others last up to 0.05 s, so some run no step at all.
      body.advance(random() < 0.02 ? 10 : random() * 0.05, wish);
      const [x, y, z] = body.pos;
      expect(
        Math.abs(x) < 8.9 && Math.abs(z) < 8.9 && y > -0.05 && y < 4,
        `frame ${frame} at ${x},${y},${z}`,
      ).toBe(true);
      if (body.grounded) standing++;
    }
    // Staying inside would also be true of a body stuck in mid-air, so about a third of the frames
    // must find it on the ground.
    expect(standing).toBeGreaterThan(8_000);
  },
);
