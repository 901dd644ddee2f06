/** Starts the open world: the page loads this module when the player enters it, and calls its one export. */

import { WOODS_FILE, WoodsWldReader } from '../assets/classic/woodsFile';
import { MINUTES_PER_DAY } from '../core/clock';
import { MAP_PIXEL_METRES } from '../core/units';
import { DAYS_PER_MONTH } from '../land/weather/season';
import type { ReadFile } from '../scenes/worldData';
import { reportLoaded } from '../systems/pageReport';
import { NamedPlaces, type Spot } from './namedPlaces';
import { WorldRuntime } from './worldRuntime';

/** How the player comes into the world. */
export type StartWish = { readonly kind: 'place'; readonly name: string };

export async function bootExterior(
  canvas: HTMLCanvasElement,
  readFile: ReadFile,
  wish: StartWish,
): Promise<WorldRuntime> {
  const world = await WorldRuntime.open(canvas, readFile);
  const heights = new WoodsWldReader();
  heights.load(await readFile(WOODS_FILE));
  const spot = new NamedPlaces(world.data, heights).find(wish.name);
  if (!spot) throw new Error(`There is no place called ${wish.name}.`);
  const started = performance.now();
  await goTo(world, spot);
  const arrivedMs = performance.now() - started;
  world.waiting = true;
  await world.until(() => world.streamer.whole && !world.controller.changing);
  world.waiting = false;
  reportLoaded({ arrivedMs, wholeMs: performance.now() - started });
  return world;
}

async function goTo(world: WorldRuntime, spot: Spot): Promise<void> {
  world.clock.minutes = spot.month * DAYS_PER_MONTH * MINUTES_PER_DAY + 8 * MINUTES_PER_DAY + spot.hour * 60;
  world.sky.held = true;
  const middle = MAP_PIXEL_METRES / 2;
  await world.arrive(
    spot.pixel,
    ([x, y, z]) => [x + middle + spot.east, y, z + middle + spot.north],
    spot.yaw,
  );
  world.sky.set(spot.weather);
  const town = world.streamer.loaded.get(`${spot.pixel.x},${spot.pixel.y}`)?.town;
  if (spot.inside === 'dungeon') {
    await world.controller.enterDungeon(world.location()!, { position: [...world.body.pos], yaw: spot.yaw });
  } else if (spot.inside !== null) {
    const site = town?.sites.find(({ building }) => building.data.buildingType === spot.inside);
    if (!site) throw new Error('[world] the wanted house does not stand in this town');
    await world.controller.enterInterior(site, { position: [...world.body.pos], yaw: spot.yaw });
  }
}
