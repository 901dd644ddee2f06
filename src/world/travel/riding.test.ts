import { expect, it, vi } from 'vitest';
import { Emitter } from '../../core/emitter';
import { makeByName } from '../../rules/items/makeItem';
import { createLycanthropyCurse, morphSelf } from '../../rules/magic/lycanthropy';
import { testCharacter } from '../../rules/testCharacter';
import type { Fights } from '../fights/fights';
import { testWorld } from '../testWorld';
import { Riding } from './riding';

vi.mock('./team', () => ({
  Team: class {
    update = () => 0;
    hide() {}
    toWorld = (x: number, z: number) => [x, z];
    isDeep = () => false;
  },
}));
vi.mock('../../ui/home/breathBar', () => ({
  BreathBar: class {
    show() {}
  },
}));

it.each([
  { state: 'that walks', stays: true },
  { state: 'that swims', isPlayerSwimming: true, stays: false },
  { state: 'whom a potion lifts', levitating: true, stays: false },
  { state: 'whom the moon turns into a beast', isBeast: true, stays: false },
])('a rider $state stays in the saddle: $stays', ({ isBeast = false, stays, ...state }) => {
  const player = testCharacter({ items: [makeByName('Horse')] });
  if (isBeast) {
    createLycanthropyCurse(player, 'werewolf', 0);
    morphSelf(player, 0, true);
  }
  const played = new Emitter<[number]>();
  const world = testWorld({
    player,
    played,
    body: {
      pos: [0, 0, 0],
      velocity: [0, 0, 0],
      grounded: true,
      hasRoom: () => true,
      collider: { raycast: () => Infinity },
      groundKey: 'road',
      ...state,
    },
    clock: { ownMinutes: 0 },
    control: { camera: { yaw: 0 }, canRun: true },
    controller: { mode: 'exterior', entered: new Emitter(), outsidePosition: [0, 0, 0], inner: null },
    departing: new Emitter(),
    arrived: new Emitter(),
    drawing: new Emitter(),
  });
  const riding = new Riding(world, {} as Fights, {} as HTMLElement);
  riding.transport = 'Horse';
  played.emit(0.1);
  expect(riding.transport === 'Horse').toBe(stays);
});
