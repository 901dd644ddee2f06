import { expect, it } from 'vitest';
import { Emitter } from '../../core/emitter';
import { FloatingOrigin } from '../../core/floatingOrigin';
import type { ItemRecord } from '../../rules/items/item';
import { makeByName } from '../../rules/items/makeItem';
import { testCharacter } from '../../rules/testCharacter';
import type { Fights } from '../fights/fights';
import { testWorld } from '../testWorld';
import { RoadRemains } from './roadRemains';

it.each([
  { takes: 'a stack', left: [], searched: ['wagon'] },
  { takes: 'a part of a stack', left: [{ ...makeByName('Arrow'), stackCount: 4 }], searched: ['wagon'] },
  { takes: 'nothing', left: [{ ...makeByName('Arrow'), stackCount: 5 }], searched: [] },
])('a player who takes $takes and leaves at once has searched $searched', ({ left, searched }) => {
  const piles: ItemRecord[][] = [];
  const seedPile = (items: ItemRecord[]) => {
    items.splice(0, items.length, { ...makeByName('Arrow'), stackCount: 5 });
    piles.push(items);
    return { items };
  };
  const fights = { stage: { piles: { seedPile, removePile: () => {} } } } as unknown as Fights;
  const art = { prepareModels: async () => {} };
  const stage = { art, collider: { addMesh: () => {}, removeBucket: () => {} } };
  const world = testWorld({
    drawing: new Emitter(),
    origin: new FloatingOrigin(),
    player: testCharacter({ level: 5 }),
    body: { pos: [0, 0, 0] },
    streamer: { isReadyAt: () => true, pixelAt: () => ({ x: 0, y: 0 }) },
    townOn: () => null,
    controller: { scene: { stage, waterAt: () => null } },
    data: { mesh: () => ({ positions: new Float32Array(3), indices: new Uint32Array(1) }) },
    groundHeight: () => 0,
  });
  const told: string[] = [];
  const remains = new RoadRemains(world, fights, ({ key }) => told.push(key));
  remains.update([{ key: 'wagon', x: 10, z: 0, yaw: 0 }], [0, 0, 0]);
  piles[0]?.splice(0, 1, ...left);
  remains.remove();
  expect(told).toEqual(searched);
});
