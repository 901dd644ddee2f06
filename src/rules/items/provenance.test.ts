/*
 * Lays one change at a time over a Broadsword with a provenance and checks whether
 * isProvenanceIntact still accepts it. Enchantments and set gems spoil it, while rarity and bare
 * affixes do not.
 */
import { expect, test } from 'vitest';
import { powerType } from './artifacts';
import type { ItemRecord } from './item';
import { makeByName } from './makeItem';
import { isProvenanceIntact } from './provenance';

const sharp = { type: powerType('Sharp'), param: 2 };
const provenance = { from: 'Orc', place: 'the crypt' };

test.each<{ name: string; changes: Partial<ItemRecord>; intact: boolean }>([
  { name: 'is plain', changes: {}, intact: true },
  { name: 'has an enchantment', changes: { enchantments: [sharp] }, intact: false },
  { name: 'is rare, as it was found', changes: { rarity: 'rare', affixes: [{ id: 'keen' }] }, intact: true },
  { name: 'holds a gem', changes: { rarity: 'rare', affixes: [{ id: 'keen', gem: 1 }] }, intact: false },
  { name: 'was enchanted by an enchanter', changes: { customEnchantments: [sharp] }, intact: false },
])('provenance of an item that $name: intact is $intact', ({ changes, intact }) => {
  // The changes are spread last, so they override the plain blade.
  const blade = { ...makeByName('Broadsword'), provenance, ...changes };
  expect(isProvenanceIntact(blade)).toBe(intact);
  // Without a provenance, even an unchanged blade is not intact, so this holds in every row.
  expect(isProvenanceIntact({ ...blade, provenance: undefined } as unknown as ItemRecord)).toBe(false);
});
