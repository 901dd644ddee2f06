/*
 * Tries items on through `compareWorn` and checks which figures rise or fall, what leaves the
 * hands, and that the wearer's own equipment stays as it was. The table cases share the items in
 * `things`, while the second test also covers the refusal and the null result.
 */
import { expect, it } from 'vitest';
import { testCharacter } from '../testCharacter';
import { powerType } from './artifacts';
import { compareWorn, type Figure } from './compare';
import { equipItem } from './equip';
import { makeByName } from './makeItem';

/** The wearer has an iron blade and a shield; these are the items to compare. */
const things = Object.fromEntries(
  ['Iron:Broadsword', 'Iron:Round Shield', 'Steel:Greatsword', 'Steel:Helm', 'Ring'].map((name) => [
    name,
    makeByName(name),
  ]),
);

// Gains may include more figures than listed, but losses must match exactly and in display order.
// The greatsword needs both hands, so it costs the shield's armour.
it.each<[what: string, up: Figure[], down: Figure[]]>([
  ['Steel:Helm', ['armour'], []],
  ['Steel:Greatsword', ['damage'], ['blows', 'armour']],
  ['Ring', ['strength'], []],
])('compares %s without putting it on', (what, up, down) => {
  const [blade, shield] = [things['Iron:Broadsword']!, things['Iron:Round Shield']!];
  const wearer = testCharacter({ items: [blade, shield] });
  for (const item of wearer.items) equipItem(wearer, item);
  // The spread makes a copy, so the shared ring does not get the enchantment.
  const ring = { ...things[what]!, enchantments: [{ type: powerType('Strength'), param: 4 }] };
  const item = what === 'Ring' ? ring : things[what]!;
  const { changes } = compareWorn(wearer, item)!;
  expect(changes.filter(({ now, then }) => then > now).map(({ figure }) => figure)).toEqual(
    expect.arrayContaining(up),
  );
  expect(changes.filter(({ now, then }) => then < now).map(({ figure }) => figure)).toEqual(down);
  expect(wearer.equip.slots.filter(Boolean)).toEqual([blade, shield]);
});

it('says what leaves the other hand, and why an item cannot be worn', () => {
  const staff = makeByName('Quarterstaff');
  const mage = testCharacter({ items: [staff] }, 'breton', 'Mage');
  equipItem(mage, staff);
  const { displaced, changes } = compareWorn(mage, makeByName('Leather:Buckler'))!;
  expect(displaced).toEqual([staff]);
  // Damage comes first in display order, so `changes[0]` is its change. Without the staff the mage
  // has bare fists.
  expect(changes.find(({ figure }) => figure === 'damage')!.then).toBeLessThan(changes[0]!.now);
  expect(compareWorn(mage, makeByName('Iron:Greaves'))?.refusal).toBe('forbidden');
  // Bread fits no slot, which gives null before a refusal is worked out.
  expect(compareWorn(mage, makeByName('Bread'))).toBeNull();
});
