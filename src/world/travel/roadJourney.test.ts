import { expect, it, onTestFinished, vi } from 'vitest';
import { WorldClock } from '../../core/clock';
import { Emitter } from '../../core/emitter';
import { WORLD_HEIGHT, WORLD_WIDTH } from '../../core/units';
import { testCharacter } from '../../rules/testCharacter';
import { input } from '../../systems/input/input';
import { t } from '../../text/textManager';
import { onHudText } from '../../ui/notify';
import type { Fights } from '../fights/fights';
import { testWorld } from '../testWorld';
import { RoadJourney } from './roadJourney';

const shown = vi.hoisted(() => vi.fn<(rows: readonly (readonly string[])[]) => void>());
vi.mock('../../ui/hud/keyBar', () => ({
  KeyBar: class {
    show = shown;
  },
}));
vi.mock('../../ui/map/junctionMap', () => ({
  JunctionMap: class {
    show() {}
  },
}));
vi.mock('./travelView', () => ({
  hideForJourney: () => () => {},
  TravelView: class {
    begin() {}
    follow() {}
  },
}));
vi.mock('./wayAhead', () => ({
  WayAhead: class {
    pixelsLeft = 30;
    away = 10;
    begin() {}
  },
}));

const noWays = new Uint8Array(WORLD_WIDTH * WORLD_HEIGHT);

it.each([
  { state: 'after it has emptied a heap', loots: true, follows: false },
  { state: 'with nothing to take', loots: false, follows: true },
])('the key that takes everything follows the road $state: $follows', ({ loots, follows }) => {
  const played = new Emitter<[seconds: number]>();
  const world = testWorld({
    played,
    departing: new Emitter(),
    control: { camera: { yaw: 0 } },
    controller: { mode: 'exterior', entered: new Emitter() },
    data: { maps: { planes: { roads: noWays, tracks: noWays }, placeOn: () => null } },
    streamer: { current: { x: 5, y: 5 } },
    // The heap is gone, but its name is still shown.
    target: loots ? 'Heap' : '',
    lookedAt: () => null,
  });
  world.hands.wheelTaken.answer('quickLoot', () => loots);
  world.sea.steers.answer('helm', () => false);
  world.sea.atGuns.answer('gunDeck', () => false);
  new RoadJourney(world, { struck: new Emitter() } as unknown as Fights, {} as HTMLElement);
  const key = vi.spyOn(input, 'pressedKey').mockReturnValue(true);
  const told: string[] = [];
  const stop = onHudText((line) => told.push(line));
  onTestFinished(() => {
    stop();
    key.mockRestore();
  });
  played.emit(0.1);
  expect(told).toEqual(follows ? [t('walk.noRoad')] : []);
});

it('the hours left count what slows the traveller', () => {
  const hoursAt = (pace: number) => {
    const played = new Emitter<[seconds: number]>();
    const world = testWorld({
      played,
      departing: new Emitter(),
      player: testCharacter(),
      body: { pace, pos: [0, 0, 0] },
      clock: new WorldClock(0),
      control: { camera: { yaw: 0 } },
      controller: { mode: 'exterior', entered: new Emitter() },
      data: { maps: { planes: { roads: noWays, tracks: noWays } } },
      streamer: { current: { x: 5, y: 5 }, pixelAt: () => ({ x: 5, y: 5 }) },
      townOn: () => null,
    });
    world.mount.pace.answer('riding', () => 1);
    const journey = new RoadJourney(world, { struck: new Emitter() } as unknown as Fights, {} as HTMLElement);
    const place = { name: 'Yarbridge', region: '', kind: 'towns', rank: 1, pixel: { x: 9, y: 5 } } as const;
    journey.begin(place, false, [place.pixel]);
    played.emit(0.1);
    return Number(/about (\d+) hours/.exec(shown.mock.lastCall?.[0][0]?.[1] ?? '')?.[1]);
  };
  expect(hoursAt(0.5) / hoursAt(1)).toBeCloseTo(2, 1);
});
