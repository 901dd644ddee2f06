import { expect, test } from 'vitest';
import { makeByName } from '../../rules/items/makeItem';
import { testFight } from '../../scenes/foes/testFights';
import type { Creature } from '../../scenes/people/creatures';
import { AimedShots } from './aimedShots';

const standing = (x: number, z: number) =>
  ({ feet: [x, 0, z], radius: 0.3, height: 1.8, dead: false }) as unknown as Creature;

/** Shoots an arrow along z and returns who was hit. */
function shoot(
  mark: Creature | null,
  rivals: readonly Creature[],
  framesPerSecond = 60,
): readonly Creature[] {
  const { stage, player, pass } = testFight(1, [
    [
      [-3, 0, 12],
      [3, 3, 12.2],
    ],
  ]);
  const shots = new AimedShots(() => rivals);
  const hit: Creature[] = [];
  stage.shoot(player, [0, 1.2, 0.5], [0, 0, 1], makeByName('Short Bow'));
  shots.follow(stage, mark, (on) => hit.push(on));
  for (let frame = 0; frame < framesPerSecond; frame++) {
    pass(1 / framesPerSecond);
    shots.update(stage);
  }
  return hit;
}

test('an arrow hits the person that it was aimed at, unless they step aside', () => {
  const [ahead, aside] = [standing(0, 8), standing(1.5, 8)];
  expect(shoot(ahead, [])).toEqual([ahead]);
  expect(shoot(aside, [])).toEqual([]);
});

test('an arrow hits an opponent in its way who was not at the crosshair, also at 5 frames a second', () => {
  const [near, far] = [standing(0, 1.5), standing(0, 8)];
  for (const framesPerSecond of [60, 5]) {
    expect(shoot(null, [far], framesPerSecond)).toEqual([far]);
    expect(shoot(null, [far, near], framesPerSecond)).toEqual([near]);
  }
});

test('an arrow stops at a wall before the opponent', () => {
  for (const framesPerSecond of [60, 5]) expect(shoot(null, [standing(0, 13)], framesPerSecond)).toEqual([]);
});
