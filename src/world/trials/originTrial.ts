/**
 * Checks that everything moves with the floating origin: shifts it by one map pixel and compares the scene
 * before and after. `?place=square&trial=origin`.
 */

import { flatDistance } from '../../core/maths/points';
import { MAP_PIXEL_METRES, type Vec3 } from '../../core/units';
import type { Thing } from '../../scenes/things';
import type { WorldRuntime } from '../worldRuntime';

/** Frames are compared at this size, because edges may be drawn slightly beside their old position. */
const [WIDTH, HEIGHT] = [64, 40];
/** Colour difference (of 255) above which a pixel counts as changed. */
const MIN_DIFFERENCE = 8;
/** Textures arrive over several frames. The frame is complete when this many in a row are identical. */
const STABLE_FRAMES = 16;
const MAX_FRAMES = 200;
const SECONDS = 3;

export async function originTrial(world: WorldRuntime): Promise<Record<string, number>> {
  const picture = stableFrame(world);
  const before = placesOf(world);
  world.origin.shift(-MAP_PIXEL_METRES, -MAP_PIXEL_METRES);
  const after = placesOf(world);
  const figures = {
    /** Number of changed pixels. */
    changed: changes(picture, renderFrame(world), MIN_DIFFERENCE),
    /** Greatest movement of a person or thing relative to the player, in metres. */
    moved: mostMoved(before, after),
  };
  await pass(world, SECONDS);
  return { ...figures, strayed: mostMoved(after, placesOf(world)), ...(await throughDoor(world)) };
}

function renderFrame(world: WorldRuntime): Uint8ClampedArray {
  world.redraw();
  const context = new OffscreenCanvas(WIDTH, HEIGHT).getContext('2d')!;
  context.imageSmoothingQuality = 'high';
  context.drawImage(world.canvas, 0, 0, WIDTH, HEIGHT);
  return context.getImageData(0, 0, WIDTH, HEIGHT).data;
}

function stableFrame(world: WorldRuntime): Uint8ClampedArray {
  let last = renderFrame(world);
  for (let count = 0, alike = 0; count < MAX_FRAMES; count++) {
    const next = renderFrame(world);
    alike = changes(last, next, 0) === 0 ? alike + 1 : 0;
    if (alike === STABLE_FRAMES) return next;
    last = next;
  }
  throw new Error('[trial] the frames keep changing');
}

/** Number of pixels that differ by more than `most` in one of their colours. */
function changes(one: Uint8ClampedArray, other: Uint8ClampedArray, most: number): number {
  const found = new Set<number>();
  for (const [at, level] of one.entries()) if (Math.abs(level - other[at]!) > most) found.add(at >> 2);
  return found.size;
}

/** Positions of all people and things, relative to the player. */
function placesOf({ body, controller }: WorldRuntime): Map<object, readonly [east: number, north: number]> {
  const { creatures, things } = controller.scene.stage;
  const away = ([x, , z]: Vec3) => [x - body.pos[0], z - body.pos[2]] as const;
  return new Map<object, readonly [number, number]>([
    ...creatures.all.map((creature) => [creature, away(creature.feet)] as const),
    ...[...things].map((thing) => [thing, away(thing.position)] as const),
  ]);
}

/** Only counts what exists in both. */
function mostMoved(before: ReturnType<typeof placesOf>, after: ReturnType<typeof placesOf>): number {
  let most = 0;
  for (const [one, [x, z]] of before) {
    const now = after.get(one);
    if (now) most = Math.max(most, Math.hypot(now[0] - x, now[1] - z));
  }
  return most;
}

function pass(world: WorldRuntime, seconds: number): Promise<void> {
  let left = seconds;
  return new Promise((resolve) => {
    const stop = world.played.on((passed) => {
      left -= passed;
      if (left > 0) return;
      stop();
      resolve();
    });
  });
}

/** Enters the nearest open building and leaves it. Returns the distance from its door in metres. */
async function throughDoor(world: WorldRuntime): Promise<{ readonly fromDoor?: number }> {
  const { body, controller } = world;
  const away = ({ position }: Thing) => flatDistance(position, body.pos);
  const doors = [...controller.scene.stage.things].filter(({ kind }) => kind === 'portal');
  for (const door of doors.sort((a, b) => away(a) - away(b))) {
    door.use();
    if (!controller.changing) continue;
    await world.until(() => !controller.changing);
    await controller.leave();
    return { fromDoor: away(door) };
  }
  return {};
}
