import { expect, test } from 'vitest';
import { WILDERNESS_LAYOUT_NAMES, wildernessLayout } from '../../land/wilderness/catalogue';
import { SolidWorld } from '../../physics/solidWorld';
import { FOES } from '../../rules/foes/foeTable';
import { rollLoot } from '../../rules/loot/lootTables';
import type { Stage } from '../stage';
import { WILD_FLATS, WildStage } from './wildStage';

test('the table has all flats of the layouts, and only existing foes and loot', () => {
  const named = new Set(
    WILDERNESS_LAYOUT_NAMES.flatMap((name) => wildernessLayout(name).objects)
      .filter(({ type }) => type === 1)
      .map(({ name }) => name),
  );
  expect([...named].filter((name) => !WILD_FLATS.has(name))).toEqual([]);
  for (const { kind, who } of WILD_FLATS.values()) {
    if (kind === 'foe') expect(who.every((id) => FOES.some((foe) => foe.id === Number(id)))).toBe(true);
    if (kind === 'loot') for (const row of who) expect(() => rollLoot(row, { level: 3 })).not.toThrow();
  }
});

/** A ridge tent that is open to the east. Its cloth can be seen from both sides. */
const TENT = {
  positions: [
    [-2.2, 0, -1.7],
    [2.2, 0, -1.7],
    [2.2, 2.3, 0],
    [-2.2, 2.3, 0],
    [-2.2, 0, 1.7],
    [2.2, 0, 1.7],
  ].flat(),
  indices: [
    [0, 1, 2],
    [0, 2, 3],
    [4, 5, 2],
    [4, 2, 3],
    [0, 4, 3],
  ].flatMap(([a, b, c]) => [a!, b!, c!, a!, c!, b!]),
  uvs: [],
  subMeshes: [],
};
const NOTHING = { positions: [], indices: [], uvs: [], subMeshes: [] };

test('bandits beside their tents do not stand in the cloth', () => {
  const collider = new SolidWorld();
  const shown = () => [].values();
  const renderer = { createStatics: shown, createFlats: shown, createLight: () => null };
  const data = { mesh: (id: number) => (id === 41734 ? TENT : NOTHING) };
  const camp = new WildStage(
    { collider, art: { data, renderer } } as unknown as Stage,
    'wild:1,1',
    { layoutName: 'WOX_BanditCamp_02', position: [0, 0, 0], drapes: false },
    { plants: 504, ground: 302 },
    [0, 0, 0],
    () => 0,
  );
  for (const _ of camp.putUp());
  const foes = camp.posts.filter(({ kind }) => kind === 'foe').map(({ position }) => position);
  expect(foes).toHaveLength(5);
  for (const [x, y, z] of foes) {
    expect(y).toBe(0);
    expect(collider.sphereOverlaps([x, 0.8, z], 0.4)).toEqual([]);
  }
});
