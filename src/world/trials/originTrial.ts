/**
 * Moves the scene's origin by one map pixel, as a walk of a kilometre does, and compares what is there before and after:
 * `?place=square&trial=origin`. Whoever forgets to move a position shows here.
 */

import { flatDistance } from '../../core/maths/points';
import { MAP_PIXEL_METRES, type Vec3 } from '../../core/units';
import type { Thing } from '../../scenes/things';
import type { WorldRuntime } from '../worldRuntime';

/** Each pixel is the mean of a square of the picture: edges may be drawn a hair's breadth beside where they were. */
const [WIDE, HIGH] = [64, 40];
/** Levels, of 255, by which a square has changed. */
const CHANGED = 8;
/** Textures arrive a few in a frame: the picture stands still when so many in a row are alike. */
const ALIKE = 16;
const MOST_PICTURES = 200;
const SECONDS = 3;

export async function originTrial(world: WorldRuntime): Promise<Record<string, number>> {
  const picture = stillPicture(world);
  const before = placesOf(world);
  world.origin.shift(-MAP_PIXEL_METRES, -MAP_PIXEL_METRES);
  const after = placesOf(world);
  const figures = {
    /** Squares of the picture that have changed. */
    changed: changes(picture, pictureOf(world), CHANGED),
    /** Metres by which somebody or something has moved against the player. */
    moved: mostMoved(before, after),
  };
  await pass(world, SECONDS);
  return { ...figures, strayed: mostMoved(after, placesOf(world)), ...(await throughDoor(world)) };
}

function pictureOf(world: WorldRuntime): Uint8ClampedArray {
  world.redraw();
  const context = new OffscreenCanvas(WIDE, HIGH).getContext('2d')!;
  context.imageSmoothingQuality = 'high';
  context.drawImage(world.canvas, 0, 0, WIDE, HIGH);
  return context.getImageData(0, 0, WIDE, HIGH).data;
}

function stillPicture(world: WorldRuntime): Uint8ClampedArray {
  let last = pictureOf(world);
  for (let count = 0, alike = 0; count < MOST_PICTURES; count++) {
    const next = pictureOf(world);
    alike = changes(last, next, 0) === 0 ? alike + 1 : 0;
    if (alike === ALIKE) return next;
    last = next;
  }
  throw new Error('[trial] the picture does not stand still');
}

/** Squares that differ by more than so many levels in one of their colours. */
function changes(one: Uint8ClampedArray, other: Uint8ClampedArray, most: number): number {
  const found = new Set<number>();
  for (const [at, level] of one.entries()) if (Math.abs(level - other[at]!) > most) found.add(at >> 2);
  return found.size;
}

/** Everybody and everything, as far from the player as it is. */
function placesOf({ body, controller }: WorldRuntime): Map<object, readonly [east: number, north: number]> {
  const { creatures, things } = controller.scene.stage;
  const away = ([x, , z]: Vec3) => [x - body.pos[0], z - body.pos[2]] as const;
  return new Map<object, readonly [number, number]>([
    ...creatures.all.map((creature) => [creature, away(creature.feet)] as const),
    ...[...things].map((thing) => [thing, away(thing.position)] as const),
  ]);
}

/** Of those that are there both times. */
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

/** Into the nearest house that is open, and out again: metres from its door. */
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
