/*
 * Runs a Breach on a stubbed world and watches what it does to its surroundings: the warning near
 * the fires, and the rebuilding of burnt ground. Time passes when a test emits on `played`, and
 * the player moves when it changes the position or the current pixel in place. Nothing is called
 * on the Breach itself.
 */
import { expect, test } from 'vitest';
import { MINUTES_PER_DAY } from '../../core/clock';
import { Emitter } from '../../core/emitter';
import { MAP_PIXEL_METRES } from '../../core/units';
import type { Fights } from '../fights/fights';
import type { LoadedPixel } from '../streaming/loadedPixel';
import { testWorld } from '../testWorld';
import type { WorldRuntime } from '../worldRuntime';
import { Breach } from './breach';
import type { LandSites } from './landSites';
import type { OpenFires } from './openFires';

const TOWN = { name: 'Town', pixel: { x: 101, y: 101 } };

/** A world with a breach in it, on the day of its clock. */
function breachIn(
  parts: Partial<Parameters<typeof testWorld>[0]>,
  isFree: LandSites['isFree'] = () => true,
): WorldRuntime {
  const world = testWorld({
    played: new Emitter<[seconds: number]>(),
    departing: new Emitter(),
    controller: { mode: 'exterior', left: new Emitter() },
    sky: { omen: 0 },
    player: { level: 3 },
    groundHeight: () => 0,
    ...parts,
  });
  // The instance need not be kept, since its constructor subscribes to the world's emitters and
  // replaces world.isBurnt. With no stage, neither lord nor cultists are added.
  new Breach(
    world,
    { stage: null } as unknown as Fights,
    { known: true, isFree, townNear: () => TOWN } as unknown as LandSites,
    { light: () => () => {} } as unknown as OpenFires,
  );
  return world;
}

test('a player near the breach is warned, which also stops an automatic journey on foot', () => {
  const middle = MAP_PIXEL_METRES / 2;
  // The body holds this same array, so changing pos[2] later moves the player. The start is 300 m
  // from the breach, outside the 260 m of the warning.
  const pos: [number, number, number] = [middle, 0, middle - 300];
  const world = breachIn({
    clock: { worldMinutes: 20.5 * MINUTES_PER_DAY, worldPace: 12 },
    streamer: {
      current: { x: 100, y: 100 },
      loaded: new Map(),
      pixelTranslation: () => [0, 0, 0],
      isReadyAt: () => true,
    },
    body: { pos },
  });
  const noticed: number[][] = [];
  world.events.campNoticed.on((x, z) => noticed.push([x, z]));
  // Two seconds exceed the check interval of 1 s, so one emit is enough for a look at the site.
  world.played.emit(2);
  expect(noticed).toEqual([]);
  pos[2] = middle - 250;
  world.played.emit(2);
  // Still within 260 m, but the site's key is remembered as warned, so no second notice follows.
  world.played.emit(2);
  expect(noticed).toEqual([[middle, middle]]);
});

test('the land is not built again while the player walks from breach to breach', () => {
  const rebuilt: string[] = [];
  const current = { x: 103, y: 100 };
  const pixels = Array.from({ length: 8 }, (_, at) => ({ px: 100 + at, py: 100 }) as LoadedPixel);
  const clock = { worldMinutes: 20.5 * MINUTES_PER_DAY, worldPace: 12 };
  // One place for a breach on each side of the border between two parts of the land.
  const world = breachIn(
    {
      clock,
      streamer: {
        current,
        loaded: new Map(pixels.map((pixel) => [`${pixel.px}`, pixel])),
        // Puts the breach over 9 km away. Ground is burnt before the distance is checked, while
        // the fires, which need more of the streamer than is stubbed here, are skipped.
        pixelTranslation: () => [9000, 0, 0],
        rebuild: (px) => rebuilt.push(`${px}`),
      },
      body: { pos: [0, 0, 0] },
    },
    (px, py) => py === 100 && (px === 102 || px === 105),
  );
  world.played.emit(2);
  expect(rebuilt).toEqual(['102', '105']);
  // Crosses into the other part of the land on the same day. Both places burned at the first
  // check, so nothing changes here.
  current.x = 104;
  world.played.emit(2);
  expect(rebuilt).toHaveLength(2);
  expect(pixels.filter(({ px, py }) => world.isBurnt(px, py)).map(({ px }) => px)).toEqual([102, 105]);
});
