/** Walks a fixed route from the market through the gate into the hills, and measures the frames. */

import { HEIGHT_COUNT } from '../../core/groundGrid';
import { runToEnd } from '../../core/steps';
import { facing } from '../../core/units';
import type { PathPoint } from '../../life/towns/walkingPath';
import type { MotorWish, PlayerMotor } from '../../player/playerMotor';
import { Footprints, StreetGrid } from '../../scenes/people/streetGrid';
import type { WorldRuntime } from '../worldRuntime';

/** Metres from the gate to the end of the route. */
const HILLS_M = 900;
/** Seconds until the walk is stopped: a slow machine then returns fewer frames. */
const TIMEOUT_S = 240;

export async function walkTrial(world: WorldRuntime, gate: PathPoint): Promise<Record<string, number>> {
  const town = world.townHere();
  if (!town?.corner) throw new Error('[trial] the walk begins in a town');
  const grid = runToEnd(StreetGrid.build(town.plan, new Footprints((modelId) => world.data.mesh(modelId))));
  const [x, , z] = world.body.pos;
  const streets = grid.findWay([x - town.corner[0], z - town.corner[2]], gate);
  const way: PathPoint[] = [...(streets?.pts ?? [gate])];
  way.push([gate[0], gate[1] - 30], [gate[0] + HILLS_M * 0.5, gate[1] - HILLS_M]);

  const scripts: number[] = [];
  let draws = 0;
  let metres = 0;
  const begun = performance.now();
  const stop = world.measured.on((frame) => {
    scripts.push(frame.scriptMs);
    draws = Math.max(draws, frame.draws);
  });
  let stuck = 0;
  let heldUp = 0;
  let arrive = () => {};
  const arrived = new Promise<void>((resolve) => {
    arrive = resolve;
  });
  // Marks the walk in recorded profiles.
  performance.mark('walk');
  world.control.pilot = (wish, camera, seconds) => {
    const corner = town.corner ?? [0, 0, 0];
    const { pos, velocity } = world.body;
    const next = way[0];
    wish.x = 0;
    wish.z = 0;
    wish.jump = false;
    if (!next || performance.now() - begun > TIMEOUT_S * 1000) {
      arrive();
      return;
    }
    const dx = corner[0] + next[0] - pos[0];
    const dz = corner[2] + next[1] - pos[2];
    if (Math.hypot(dx, dz) < 1.5) way.shift();
    // Jumps when stuck, and after a while skips the point.
    const speed = Math.hypot(velocity[0], velocity[2]);
    stuck = speed < 0.5 ? stuck + seconds : 0;
    wish.jump = stuck > 0.7;
    if (stuck > 4) {
      const at = [pos[0] - corner[0], pos[2] - corner[2]].map(Math.round);
      console.error(
        `[trial] held up at ${at} on the way to ${next.map(Math.round)}: ${world.body.groundKey}`,
      );
      heldUp++;
      way.shift();
      stuck = 0;
    }
    const turn = Math.atan2(dx, dz) - camera.yaw;
    camera.yaw += Math.atan2(Math.sin(turn), Math.cos(turn)) * Math.min(1, seconds * 3);
    const [sin, , cos] = facing(Math.atan2(dx, dz));
    wish.x = sin;
    wish.z = cos;
    wish.gait = 'run';
    metres += speed * seconds;
  };
  await arrived;
  world.control.pilot = null;
  performance.mark('walked');
  stop();
  scripts.sort((a, b) => a - b);
  const at = (share: number) =>
    scripts[Math.min(scripts.length - 1, Math.floor(scripts.length * share))] ?? 0;
  return {
    frames: scripts.length,
    metres: Math.round(metres),
    heldUp,
    scriptMedianMs: at(0.5),
    script99Ms: at(0.99),
    script999Ms: at(0.999),
    mostDraws: draws,
    sortMs: sortMs(),
    ...bodySteps(world.body),
  };
}

/** Time per step of the player's body at the end of the walk. */
function bodySteps(body: PlayerMotor): Record<string, number> {
  const wish: MotorWish = { x: 0, z: 1, gait: 'run', crouch: false, jump: false, rise: 0, yaw: 0, pitch: 0 };
  const steps = Array.from({ length: 6000 }, (_, step) => {
    wish.yaw = Math.floor(step / 60) * 2.4;
    wish.x = Math.sin(wish.yaw);
    wish.z = Math.cos(wish.yaw);
    const begun = performance.now();
    // The page's clock is too coarse for a single step.
    for (let i = 0; i < 10; i++) body.step(wish);
    return (performance.now() - begun) / 10;
  }).sort((a, b) => a - b);
  return { bodyStepMs: steps[steps.length >> 1]!, bodyStep99Ms: steps[Math.floor(steps.length * 0.99)]! };
}

/** Time to sort a fixed amount of numbers, to compare results of machines under load. */
function sortMs(): number {
  const heights = Float32Array.from({ length: HEIGHT_COUNT }, () => Math.random());
  const times = Array.from({ length: 15 }, () => {
    const begun = performance.now();
    heights.slice().sort();
    return performance.now() - begun;
  });
  return times.sort((a, b) => a - b)[times.length >> 1]!;
}
