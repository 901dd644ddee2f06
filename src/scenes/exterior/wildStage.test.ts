import { expect, test } from 'vitest';
import { WILDERNESS_LAYOUT_NAMES, wildernessLayout } from '../../land/wilderness/catalogue';
import { FOES } from '../../rules/foes/foeTable';
import { rollLoot } from '../../rules/loot/lootTables';
import { WILD_FLATS } from './wildStage';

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
