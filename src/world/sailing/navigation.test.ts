/*
 * Sails a boat in two stretches with a jump between them, then reads the voyages from the view
 * passed to a mocked sea chart. The stubs supply just what `update` and `openSeaChart` read.
 */
import { expect, test, vi } from 'vitest';
import { CLIMATE } from '../../core/codes/places';
import { MAP_PIXEL_METRES } from '../../core/units';
import { HULLS } from '../../life/sea/hulls';
import type { SeaChartView } from '../../ui/sea/seaChart';
import { testWorld } from '../testWorld';
import { launch } from './boat';
import type { Fleet } from './fleet';
import type { PrivateerDesk } from './harbour/privateerDesk';
import { Navigation } from './navigation';
import type { ShipWorld } from './ships/shipWorld';

/**
 * Vitest moves `vi.mock` above the imports, so the mock that its factory uses has to be hoisted as
 * well.
 */
const { showSeaChart } = vi.hoisted(() => ({ showSeaChart: vi.fn<(view: SeaChartView) => void>() }));
vi.mock('../../ui/sea/seaChart', () => ({ showSeaChart }));

test('no track leads over land from the last voyage to where the next one begins', () => {
  const boat = launch(1, HULLS[0]!, { x: 0, z: 200 * MAP_PIXEL_METRES, yaw: 0 });
  const fleet = { playersBoat: () => boat, wind: { yaw: 0, speed: 5 }, depthUnder: () => 10 };
  const world = testWorld({
    clock: { hour: 12 },
    data: { maps: { getClimateIndex: () => CLIMATE.Sea } },
    weather: () => 'sunny',
  });
  const navigation = new Navigation(
    world,
    fleet as unknown as Fleet,
    { ships: [] } as unknown as ShipWorld,
    { contracts: [], ports: { all: new Map() } } as unknown as PrivateerDesk,
  );
  const sailTo = (x: number) => {
    boat.x = x * MAP_PIXEL_METRES;
    navigation.update(boat);
  };
  // Steps of 0.6 map pixels exceed the 400 metres between track points but stay under the 1000
  // that split voyages; 100.6 to 140 is far beyond that.
  for (const x of [100, 100.6, 140, 140.6, 141.2]) sailTo(x);
  navigation.openSeaChart();
  const drawn = showSeaChart.mock.lastCall![0].voyages;
  // Rounding to tenths removes floating-point residue from converting to metres and back.
  expect(drawn.map((way) => way.map(([x]) => Math.round(x * 10) / 10))).toEqual([
    [100, 100.6],
    [140, 140.6, 141.2],
  ]);
});
