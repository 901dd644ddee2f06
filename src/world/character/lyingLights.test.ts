/*
 * Checks how burning lights on the ground end and how they survive saving. The first test lays a
 * light, moves the game clock past its fuel and looks at the piles; the second saves a torch in
 * flight and loads it into a fresh stage.
 */
import { expect, test } from 'vitest';
import { makeByName } from '../../rules/items/makeItem';
import { loadPiles, writeFoes } from '../../scenes/foes/savedFoes';
import { testFight } from '../../scenes/foes/testFights';
import type { Fights } from '../fights/fights';
import { testWorld } from '../testWorld';
import { LyingLights } from './lyingLights';

const burning = (name: string) => ({ ...makeByName(name), burnsFor: 30, alight: true });

test.each([
  ['a burnt-out torch disappears', 'Torch', []],
  ['a burnt-out lantern stays, without oil', 'Lantern', [['Lantern', undefined, undefined]]],
])('%s', (_, name, left) => {
  const { stage } = testFight();
  const clock = { ownMinutes: 0 };
  const world = testWorld({ clock, renderer: stage.stage.art.renderer, playAt: () => {} });
  const fights = { stage, peopled: Promise.resolve() };
  const lights = new LyingLights(world, fights as unknown as Fights, () => 1);
  // Binds the lights to the stage first. Otherwise the later update would enter it, drop the laid
  // light and start counting fuel at minute 31.
  lights.update(1);
  lights.lay(burning(name), [0, 1, 0]);
  // 30 minutes of fuel less 31 leaves -1, so the light burns out.
  clock.ownMinutes = 31;
  lights.update(1);
  const items = [...stage.piles.all].flatMap((pile) => pile.items);
  expect(items.map((item) => [item.name, item.burnsFor, item.alight])).toEqual(left);
});

test('a torch that is in the air when the game is saved burns on the ground after loading', () => {
  const { stage, player } = testFight();
  stage.missiles.add({
    position: [0, 3, 2],
    velocity: [0, 5, 0],
    owner: player,
    load: { kind: 'thrown', item: burning('Torch'), falls: 9.8, lands: () => {} },
    age: 0,
    spent: false,
  });
  const { stage: later } = testFight();
  loadPiles(later, writeFoes(stage, [0, 0, 0], 0), [0, 0, 0]);
  const [pile] = later.piles.all;
  expect([pile?.position, pile?.items]).toEqual([[0, 0, 2], [burning('Torch')]]);
});
