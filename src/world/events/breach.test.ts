import { expect, test } from 'vitest';
import { MINUTES_PER_DAY } from '../../core/clock';
import { Emitter } from '../../core/emitter';
import { MAP_PIXEL_METRES } from '../../core/units';
import type { Fights } from '../fights/fights';
import { testWorld } from '../testWorld';
import { Breach } from './breach';
import type { LandSites } from './landSites';
import type { OpenFires } from './openFires';

test('a player near the breach is warned, which also stops an automatic journey on foot', () => {
  const middle = MAP_PIXEL_METRES / 2;
  const played = new Emitter<[seconds: number]>();
  const pos: [number, number, number] = [middle, 0, middle - 300];
  const world = testWorld({
    played,
    departing: new Emitter(),
    controller: { mode: 'exterior', left: new Emitter() },
    clock: { worldMinutes: 20.5 * MINUTES_PER_DAY, worldPace: 12 },
    streamer: {
      current: { x: 100, y: 100 },
      pixelTranslation: () => [0, 0, 0],
      isReadyAt: () => true,
      rebuild: () => {},
    },
    body: { pos },
    sky: { omen: 0 },
    player: { level: 3 },
    groundHeight: () => 0,
  });
  const town = { name: 'Town', pixel: { x: 101, y: 101 } };
  const sites = { known: true, isFree: () => true, townNear: () => town };
  new Breach(
    world,
    { stage: null } as unknown as Fights,
    sites as unknown as LandSites,
    { light: () => () => {} } as unknown as OpenFires,
  );
  const noticed: number[][] = [];
  world.events.campNoticed.on((x, z) => noticed.push([x, z]));
  played.emit(2);
  expect(noticed).toEqual([]);
  pos[2] = middle - 250;
  played.emit(2);
  played.emit(2);
  expect(noticed).toEqual([[middle, middle]]);
});
