import { expect, test } from 'vitest';
import { makeByName } from '../items/makeItem';
import { readYards, yardsIn } from './yards';

test('a forged save with very many pieces is read quickly', {
  timeout: 3000,
}, () => {
  const pieces = new Array(200_000).fill({});
  const homes = new Array(50_000).fill({ mapId: 7, buildingKey: 3 });
  const yards = yardsIn({
    sections: { holdings: { homes }, furnishing: { houses: { 'yard:7:3': { pieces } } } },
  });
  expect(yards.length).toBeLessThanOrEqual(100);
  expect(yards[0]?.pieces.length).toBe(100);
});

test('valid items in a yard are shown, and forged ones are not', () => {
  const lantern = makeByName('Lantern');
  const forged = { ...lantern, material: { toString: null } };
  const pieces = [lantern, forged].map((item) => ({ key: '', item, position: [1, 0, 2] }));
  const [yard] = readYards({ yards: [{ building: 3, owner: 'Ann', pieces }] });
  expect(yard?.pieces.map(({ item }) => item?.name ?? null)).toEqual(['Lantern', null]);
});
