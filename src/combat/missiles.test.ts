/*
 * Flings three items and checks what each `lands` callback reports: a wall, the floor, or nothing
 * when flight time runs out.
 */
import { expect, it } from 'vitest';
import { makeByName } from '../rules/items/makeItem';
import { testFight } from '../scenes/foes/testFights';
import type { MissileHit } from './missiles';

it('a thrown item falls, and its callback receives what it hit and the surface normal', () => {
  const { stage, player, pass } = testFight(1, [
    [
      [-5, 0, 6],
      [5, 4, 7],
    ],
  ]);
  const hits: MissileHit[] = [];
  const fling = (forwards: number, falls = 9.8) =>
    stage.missiles.add({
      position: [0, 1.5, 0],
      velocity: [0, 0, forwards],
      owner: player,
      load: { kind: 'thrown', item: makeByName('Torch'), falls, lands: (hit) => hits.push(hit) },
      age: 0,
      spent: false,
    });
  fling(20);
  // Drops 1.5 m in about 0.55 s, so it lands near z = 1.66, rounded to 2.
  fling(3);
  pass(1);
  // Without gravity it would fly for ever.
  fling(-3, 0);
  // Outlasts the 8 s limit: at 3 m/s the item ends at z = -24.
  pass(9);
  expect(
    hits.map(({ key, normal, missile }) => [key, normal?.map(Math.abs), Math.round(missile.position[2])]),
  ).toEqual([
    ['wall0', [0, 0, 1], 6],
    ['floor', [0, 1, 0], 2],
    [null, undefined, -24],
  ]);
});
