/*
 * Checks for each preset that the finished pack is complete yet light enough to carry.
 */
import { expect, it } from 'vitest';
import { ITEM_TEMPLATES } from '../items/templates';
import { burden } from '../items/weight';
import { TEST_PRESETS, testCharacter } from './testCharacter';

it.each(TEST_PRESETS)(
  'the test character of the class %s has every weapon, every shield and many materials, and can walk',
  (preset) => {
    const character = testCharacter(preset);
    expect(burden(character)).toBeLessThan(1);
    const { items } = character;
    const kinds = new Set(items.map(({ templateIndex }) => templateIndex));
    // Compares template indexes, so a failure lists the very templates that were not handed out.
    const missing = ITEM_TEMPLATES.filter(
      ({ group, worn, index }) => worn && (group === 'Weapons' || group === 'Armor') && !kinds.has(index),
    );
    expect(missing).toEqual([]);
    const materials = new Set(items.filter(({ group }) => group === 'Armor').map(({ material }) => material));
    // Armour materials cycle with the template's position, so several must turn up.
    expect(materials.size).toBeGreaterThan(5);
  },
);
