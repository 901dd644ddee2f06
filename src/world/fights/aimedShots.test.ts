import { expect, test } from 'vitest';
import { makeByName } from '../../rules/items/makeItem';
import { testFight } from '../../scenes/foes/testFights';
import type { Creature } from '../../scenes/people/creatures';
import { AimedShots } from './aimedShots';

test.each([
  ['hits the person that it was aimed at', 0, 1],
  ['misses a person who has stepped aside', 1.5, 0],
])('an arrow %s', (_, aside, times) => {
  const { stage, player, pass } = testFight();
  const mark = { feet: [aside, 0, 8], radius: 0.3, height: 1.8, dead: false } as unknown as Creature;
  const shots = new AimedShots();
  let struck = 0;
  stage.shoot(player, [0, 1.2, 0.5], [0, 0, 1], makeByName('Short Bow'));
  shots.follow(stage, mark, () => struck++);
  for (let frame = 0; frame < 60; frame++) {
    pass(1 / 60);
    shots.update(stage, 1 / 60);
  }
  expect(struck).toBe(times);
});
