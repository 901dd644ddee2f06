/** Enters and leaves the nearest buildings, and measures how long the player waits at each door. */

import type { WorldRuntime } from '../worldRuntime';

const HOUSES = 12;
/** Milliseconds outside between two doors, so that pending downloads do not count for the next one. */
const PAUSE_MS = 600;

export async function doorTrial(world: WorldRuntime): Promise<Record<string, number>> {
  const { controller, body } = world;
  const away = ({ position }: { position: readonly number[] }) =>
    Math.hypot(position[0]! - body.pos[0], position[2]! - body.pos[2]);
  const doors = [...controller.scene.stage.things]
    .filter(({ kind }) => kind === 'portal')
    .sort((a, b) => away(a) - away(b));
  const waits: number[] = [];
  for (const door of doors) {
    if (waits.length === HOUSES) break;
    const begun = performance.now();
    door.use();
    // Some are locked at this hour.
    if (!controller.changing) continue;
    await nextFrame(world);
    waits.push(performance.now() - begun);
    await world.until(() => !controller.changing);
    await controller.leave();
    await new Promise((resolve) => setTimeout(resolve, PAUSE_MS));
  }
  waits.sort((a, b) => a - b);
  return { rooms: waits.length, roomMs: waits[waits.length >> 1] ?? 0, roomMostMs: waits.at(-1) ?? 0 };
}

function nextFrame(world: WorldRuntime): Promise<void> {
  return new Promise((resolve) => {
    const stop = world.drawn.on(() => {
      stop();
      resolve();
    });
  });
}
