/** Plays randomly and very fast, and reports whether the player ever left the world. */

import { type RandomSource, seededRandom } from '../../core/random';
import type { WorldRuntime } from '../worldRuntime';

/**
 * Drives the player with seeded random wishes in fixed time steps, and counts scene changes and
 * the checks that found the body outside the world. The pilot callback writes the wishes, the loop
 * simulates in slices, and after each slice the position is checked and the page gets time to
 * load. The pilot and the use of things draw from one random source, so an extra draw in either
 * shifts all later choices of a seed.
 */
const STEP = 1 / 30;
/** Simulated seconds between two pauses, in which the land can be built and doors can open. */
const PAUSE_INTERVAL_S = 2;
/** Metres below the ground that count as left the world. */
const SUNK_M = 2;

export async function randomPlay(
  world: WorldRuntime,
  seconds: number,
  seed = 1,
): Promise<Record<string, number>> {
  const random = seededRandom(seed);
  const lost: string[] = [];
  let scenes = 0;
  const stop = world.controller.entered.on(() => scenes++);
  let wayLeft = 0;
  world.control.pilot = (wish, camera, passed) => {
    wayLeft -= passed;
    wish.jump = random() < 0.01;
    if (wayLeft > 0) return;
    wayLeft = random() * 4;
    camera.yaw = random() * Math.PI * 2;
    camera.pitch = (random() - 0.5) * 1.2;
    const ahead = random() < 0.85 ? 1 : 0;
    wish.x = Math.sin(camera.yaw) * ahead;
    wish.z = Math.cos(camera.yaw) * ahead;
    wish.gait = random() < 0.7 ? 'run' : 'walk';
    wish.crouch = random() < 0.1;
    wish.rise = random() < 0.2 ? 1 : 0;
  };
  world.skipsDrawing = true;
  world.landIsAwaited = true;
  const begun = performance.now();
  for (let played = 0; played < seconds; played += PAUSE_INTERVAL_S) {
    // A scene change cuts the slice short, yet it still counts as two seconds. For 5 seconds the
    // outer loop runs at 0, 2 and 4.
    for (let passed = 0; passed < PAUSE_INTERVAL_S && !world.controller.changing; passed += STEP) {
      world.simulate(STEP);
      useSomething(world, random);
    }
    const fault = leftTheWorld(world);
    if (fault) {
      lost.push(fault);
      console.error(`[trial] after ${Math.round(played)} s: ${fault}`);
      // A body that stays lost is counted again after each slice, so the sixth fault ends the run.
      if (lost.length > 5) break;
    }
    await new Promise((resolve) => setTimeout(resolve));
    if (world.controller.changing || !world.groundIsLoaded) {
      await world.until(() => !world.controller.changing && world.groundIsLoaded);
    }
  }
  stop();
  world.skipsDrawing = false;
  world.landIsAwaited = false;
  world.control.pilot = null;
  return { played: seconds, scenes, lost: lost.length, realMs: performance.now() - begun };
}

function useSomething(world: WorldRuntime, random: RandomSource): void {
  if (random() > 0.02) return;
  const aim = world.lookedAt();
  if (aim && aim.distance <= aim.thing.reach) aim.thing.use();
}

function leftTheWorld(world: WorldRuntime): string | null {
  const { body, controller } = world;
  const at = body.pos.map((metres) => metres.toFixed(1)).join(', ');
  // Must come before the comparisons below, which are false for NaN and would report no fault.
  if (!body.pos.every(Number.isFinite)) return `the body is nowhere: ${at}`;
  const { scene } = controller;
  if (scene.mode === 'exterior') {
    const ground = scene.stage.collider.groundHeight(body.pos[0], body.pos[2]);
    return body.pos[1] < ground - SUNK_M
      ? `the body is under the ground: ${at}, ground ${ground.toFixed(1)}`
      : null;
  }
  // Starts half a metre above the body's position, so that a floor at exactly that height is still
  // hit.
  const below = scene.stage.collider.raycast([body.pos[0], body.pos[1] + 0.5, body.pos[2]], [0, -1, 0], 200);
  return below === Infinity ? `the body fell out of ${scene.location?.storedName}: ${at}` : null;
}
