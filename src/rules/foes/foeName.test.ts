/*
 * Builds foes with fixed rolls and checks what follows from their kind: the displayed name, the
 * gender and the hide. Names are looked up in a small German table that the test itself installs.
 */
import { afterEach, expect, it } from 'vitest';
import { FOE } from '../../core/codes/foes';
import { setLanguage } from '../../text/textManager';
import { hideOf } from '../crafts/catches';
import { giveRank } from './captains';
import { createFoe } from './createFoe';
import { foeName } from './foeName';

// The language outlives a single test, so it is set back each time.
afterEach(() => setLanguage('en'));

const bear = (grown = 1) => createFoe(FOE.GrizzleyBear, 3, () => 0.5, grown);
const rogue = () => createFoe(FOE.Rogue, 3, () => 0.5);

// Rank goes before age: the bear grown to 2 is called old until it is a captain. A changed name is
// shown as it is, without age.
it.each([
  [bear(), 'Grizzlybär'],
  [bear(0.4), 'Grizzlybär (jung)'],
  [bear(2), 'Grizzlybär (wuchtig)'],
  [giveRank(bear(2), 'captain'), 'Grizzlybär (Anführer)'],
  [giveRank(rogue(), 'captain'), 'Schurke (Hauptmann)'],
  [{ ...rogue(), rank: 5 }, 'Schurke (Hauptmann)'],
  [{ ...bear(0.4), name: 'Bryn' }, 'Bryn'],
])('a foe is called by its kind, age and rank in the language of the player (%#)', (foe, name) => {
  const table = new Map([
    [`foe.${FOE.GrizzleyBear}.name`, 'Grizzlybär'],
    [`foe.${FOE.Rogue}.name`, 'Schurke'],
    ['foe.young.animal', '{name} (jung)'],
    ['foe.old.animal', '{name} (wuchtig)'],
    ['foe.rank.leader', '{name} (Anführer)'],
    ['foe.rank.captain', '{name} (Hauptmann)'],
  ]);
  setLanguage('de', { table });
  expect(foeName(foe)).toBe(name);
});

it.each([
  [FOE.Archer, 'male'],
  [FOE.Ranger, 'female'],
])('foe %i is always %s, as in its picture: names and voices follow from it', (id, gender) => {
  // A low and a high roll must agree, since gender comes from the id.
  expect([0.1, 0.9].map((rolled) => createFoe(id, 3, () => rolled).gender)).toEqual([gender, gender]);
});

it('an animal has its hide, whatever it is called', () => {
  expect(hideOf({ ...bear(0.4), name: 'Young Grizzly Bear' })).toBe(hideOf(bear()));
  // Without this, two undefined hides would pass as equal.
  expect(hideOf(bear())).toBeDefined();
});
