import { expect, it, onTestFinished, vi } from 'vitest';
import { Emitter } from '../../core/emitter';
import { WORLD_HEIGHT, WORLD_WIDTH } from '../../core/units';
import { input } from '../../systems/input/input';
import { t } from '../../text/textManager';
import { onHudText } from '../../ui/notify';
import type { Fights } from '../fights/fights';
import { testWorld } from '../testWorld';
import { RoadJourney } from './roadJourney';

vi.mock('../../ui/hud/keyBar', () => ({ KeyBar: class {} }));
vi.mock('../../ui/map/junctionMap', () => ({ JunctionMap: class {} }));

it.each([
  { state: 'after it has emptied a heap', loots: true, follows: false },
  { state: 'with nothing to take', loots: false, follows: true },
])('the key that takes everything follows the road $state: $follows', ({ loots, follows }) => {
  const played = new Emitter<[seconds: number]>();
  const noWays = new Uint8Array(WORLD_WIDTH * WORLD_HEIGHT);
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
