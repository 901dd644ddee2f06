import { expect, test } from 'vitest';
import { powerType } from './artifacts';
import type { ItemRecord } from './item';
import { makeByName } from './makeItem';
import { isProvenanceIntact } from './provenance';

const sharp = { type: powerType('Sharp'), param: 2 };
const provenance = { from: 'Orc', place: 'the crypt' };

test.each<{ name: string; changes: Partial<ItemRecord>; intact: boolean }>([
  { name: 'a plain blade', changes: {}, intact: true },
  { name: 'one with a power in it', changes: { enchantments: [sharp] }, intact: false },
  { name: 'a rare one as it is made', changes: { rarity: 'rare', enchantments: [sharp] }, intact: true },
  {
    name: 'a rare one with more than that',
    changes: { rarity: 'rare', enchantments: [{ ...sharp, param: 3 }] },
    intact: false,
  },
  { name: 'one that an enchanter had', changes: { customEnchantments: [sharp] }, intact: false },
])('provenance of an item that $name: intact is $intact', ({ changes, intact }) => {
  const blade = { ...makeByName('Broadsword'), provenance, ...changes };
  expect(isProvenanceIntact(blade)).toBe(intact);
  expect(isProvenanceIntact({ ...blade, provenance: undefined } as unknown as ItemRecord)).toBe(false);
});
