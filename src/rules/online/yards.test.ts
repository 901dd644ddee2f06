/*
 * Feeds forged saves and answers to the yard readers, which must limit the work and drop bad items
 * without throwing.
 */
import { expect, test } from 'vitest';
import { makeByName } from '../items/makeItem';
import { readYards, yardsIn } from './yards';

test('a forged save with very many houses and pieces is read quickly, and fills one yard of a town', {
  timeout: 3000,
}, () => {
  const pieces = new Array(200_000).fill({});
  // All homes are in town 7, so one yard remains, cut from 200,000 pieces to 100.
  const homes = Array.from({ length: 50_000 }, (_, buildingKey) => ({ mapId: 7, buildingKey }));
  const houses = Object.fromEntries(
    homes.slice(0, 200).map(({ buildingKey }) => [`yard:7:${buildingKey}`, { pieces }]),
  );
  const yards = yardsIn({ sections: { holdings: { homes }, furnishing: { houses } } });
  expect(yards.map((yard) => yard.pieces.length)).toEqual([100]);
});

test('valid items in a yard are shown, and forged ones are not', () => {
  const lantern = makeByName('Lantern');
  // Turning this object into a string throws. The piece stays in the yard, but its item becomes
  // null.
  const forged = { ...lantern, material: { toString: null } };
  const pieces = [lantern, forged].map((item) => ({ key: '', item, position: [1, 0, 2] }));
  const [yard] = readYards({ yards: [{ building: 3, owner: 'Ann', pieces }] });
  expect(yard?.pieces.map(({ item }) => item?.name ?? null)).toEqual(['Lantern', null]);
});
