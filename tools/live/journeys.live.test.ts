/** "Go there yourself": journeys over land between neighbouring towns. */

import { readFileSync } from 'node:fs';
import path from 'node:path';
import { afterEach, expect, test } from 'vitest';
import { MapsFile } from '../../src/assets/classic/mapsFile';
import type { MapPixel } from '../../src/core/units';
import type { WorldData } from '../../src/scenes/worldData';
import { beforeTown } from '../../src/world/landings';
import { wayOverLand } from '../../src/world/travel/overland';
import { townsOf, tripsBetween } from '../../src/world/trials/journeyTrial';
import { App, value } from '../drive/app';

const dataFolder = path.resolve('build/province');
/** The rest are on islands, or separated by a bay that no road goes around. */
const BY_LAND = 0.97;

let app: App | undefined;
afterEach(() => app?.close());

test('a way over land leads from nearly every town to its nearest neighbours', () => {
  const data = { maps: new MapsFile(readFileSync(path.join(dataFolder, 'MAPS.QBA'))) } as WorldData;
  const trips = tripsBetween(townsOf(data.maps));
  const byLand = trips.filter(([from, to]) => wayOverLand(data, from.mapPixel, to.mapPixel));
  expect(byLand.length / trips.length).toBeGreaterThan(BY_LAND);
});

// `npm run journeys` plays more of them.
test('journeys from inns in cities and villages arrive in the next town', async () => {
  const query = 'place=square&trial=journeys&count=2&seed=1';
  app = await App.start({ play: true, dataFolder, query });
  const window = await app.window('game');
  const { figures } = await app.loaded(window, 400);
  expect(figures['arrived'], app.errors.join('\n')).toBe(figures['played']);
}, 420_000);

test('a journey ends although another window covers the game, and browsers request no frames', async () => {
  app = await App.start({ play: true, dataFolder, query: 'hands&place=square' });
  const window = await app.window('game');
  await app.loaded(window, 200);
  const travel = `
    window.requestAnimationFrame = () => 1;
    Object.defineProperty(document, 'hidden', { get: () => true });
    const { x, y } = hands.world.streamer.current;
    hands.world.moveTo({ pixel: { x: x + 12, y }, outside: [400, 0, 400], yaw: 0 }).then(() => 'arrived')`;
  expect(await value(window.page, travel)).toBe('arrived');
}, 300_000);

test('travellers to a ruin in the wild arrive in front of it', async () => {
  app = await App.start({ play: true, dataFolder, query: 'hands&place=WOX_Ruins' });
  const window = await app.window('game');
  await app.loaded(window, 200);
  const pixel = await value<MapPixel>(window.page, 'hands.world.streamer.current');
  const landing = beforeTown({ maps: { placeOn: () => null } } as unknown as WorldData, pixel);
  const travel = `
    hands.world.moveTo(${JSON.stringify(landing)}).then(() => {
      const { streamer, body } = hands.world;
      const ruin = streamer.at(${pixel.x}, ${pixel.y}).wild;
      const [x, , z] = ruin.toScene(ruin.middle);
      return [x - body.pos[0], z - body.pos[2]];
    })`;
  const [east = 0, north = 0] = await value<number[]>(window.page, travel);
  expect(Math.abs(east)).toBeLessThan(10);
  expect(north).toBeGreaterThan(50);
  expect(north).toBeLessThan(90);
}, 300_000);
