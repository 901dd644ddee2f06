import { expect, it } from 'vitest';
import { FOE } from '../../core/codes/foes';
import { makeByName } from '../../rules/items/makeItem';
import { DROPPED } from '../../scenes/foes/itemPiles';
import { testFight } from '../../scenes/foes/testFights';
import { Homes } from '../subjects/homes';
import { testWorld } from '../testWorld';
import { FoeMemory } from './foeMemory';

const world = testWorld({
  streamer: { current: { x: 1, y: 1 } },
  clock: { ownMinutes: 100 },
  homes: new Homes(),
  sceneAnchor: () => [0, 0, 0],
});
world.homes.keepsScene.answer('holdings', () => false);
const NEVER = new Promise<void>(() => {});

it.each([
  ['a known rat has come back', true],
  ['unknown inhabitants have appeared', false],
])('leaving a scene before %s keeps its piles, without duplicates', async (_, isKnown) => {
  const memory = new FoeMemory(world);
  const visit = (footing: Promise<void> | null) => {
    const { stage, add } = testFight();
    const coming = memory.restore('cave', stage, footing);
    const lay = (name: string) => stage.piles.seedPile([makeByName(name)], [0, 0, 0], { owner: DROPPED });
    const lying = () => [...stage.piles.all].flatMap(({ items }) => items.map(({ name }) => name));
    return { stage, add, coming, lay, lying };
  };
  const first = visit(null);
  first.lay('Torch');
  if (isKnown) first.add(FOE.GiantRat, 0, 5).saved = true;
  memory.save('cave', first.stage, isKnown);

  const second = visit(NEVER);
  expect(second.lying()).toEqual(['Torch']);
  for (const pile of [...second.stage.piles.all]) second.stage.piles.removePile(pile);
  second.lay('Candle');
  memory.save('cave', second.stage, false);

  const third = visit(null);
  await third.coming;
  expect(third.lying()).toEqual(['Candle']);
  expect(third.stage.foes.length).toBe(Number(isKnown));
  // An unknown scene has to be populated as on a first visit.
  expect(third.coming === null).toBe(!isKnown);
});
