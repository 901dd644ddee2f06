/*
 * Holds the station texts against the rule tables and the English string table, so that names,
 * ranks and coins in the wording agree with the rules. Some cases compare a finished text. Others
 * collect the rows or keys that break a rule and expect an empty list, so a failure names the
 * culprits.
 */
import { expect, it } from 'vitest';
import english from '../../../data/strings/en.csv?raw';
import { BUILDING } from '../../core/codes/places';
import { NODES } from '../../rules/crafts/nodes';
import { levelOfRank, xpAt } from '../../rules/crafts/professions';
import { RECIPES } from '../../rules/crafts/recipes';
import { STATIONS } from '../../rules/crafts/stations';
import { newWork } from '../../rules/crafts/workRecord';
import { readStringTable } from '../../text/stringTable';
import { t } from '../words';
import { materialName, newRanksText, productText, rankText } from './stationWords';

it.each([
  ['Charcoal', 'Charcoal x3'],
  ['Arrow', 'Arrow x20'],
  ['Iron Bar', 'Iron Bar'],
])('the page of %s says how many one work makes', (name, text) => {
  // A count is added only above 1, which is why the bar has its bare name. The fresh work record
  // keeps practice from influencing the number.
  const recipe = RECIPES.find(({ makes }) => makes.name === name)!;
  expect(productText(recipe, newWork())).toBe(text);
});

it('veins and trees have the name of the material that writs and recipes ask for', () => {
  const named = NODES.filter(({ node, leaves }) => leaves !== null && node !== 'boulder');
  // Compares only the first word of the first material given, since the rest of the two names may
  // differ.
  const strange = named.filter(({ node, gives }) => {
    const [word = ''] = materialName(gives[0]!.index).split(' ');
    return !t(`prof.node.${node}`).startsWith(word);
  });
  expect(strange.map(({ node }) => node)).toEqual([]);
});

it('the professions page names the shops with a station as the town map does', () => {
  const unnamed = STATIONS.flatMap(({ station, buildings }) => {
    const text = t(`prof.page.${station}.away`).toLowerCase();
    // The guild hall is left out, so its name need not appear in the text. Case is ignored.
    return buildings
      .filter((building) => building !== BUILDING.GuildHall)
      .map((building) => t(`world.building.${building}`))
      .filter((shop) => !text.includes(shop.toLowerCase()));
  });
  expect(unnamed).toEqual([]);
});

it("furniture to work at has the station's name, which the professions page tells players to look for", () => {
  // Stations without furniture have no name to compare.
  const rows = STATIONS.filter(({ piece, station }) => piece && station !== 'fire');
  const names = rows.map(({ station }) => t(`prof.page.${station}`));
  expect(rows.map(({ piece }) => t(`decor.piece.${piece}`))).toEqual(names);
});

it('a rank is shown with its name and its first level', () => {
  expect([1, 2, 6].map(rankText)).toEqual([
    'Rank 1 (Novice 1)',
    'Rank 2 (Apprentice 15)',
    'Rank 6 (Master 100)',
  ]);
});

it('work that raises a rank says so, at a station as well', () => {
  const apprentice = xpAt(levelOfRank(2));
  // Smithing lies one point below the second rank and mining exactly on it, so one more point
  // raises the first but not the second.
  const before = { smithing: apprentice - 1, mining: apprentice };
  expect(newRanksText(before, { ...before, smithing: apprentice })).toContain(
    'Smithing: you are now Apprentice.',
  );
  expect(newRanksText(before, { ...before, mining: apprentice + 1 })).toBe('');
});

it("a rank is one of the six of recipes: the crafter's number up to 100 is a level", () => {
  const keys = [...readStringTable(english).keys()].filter((key) => /^prof\.page\.\w+\.odds/.test(key));
  expect(keys.filter((key) => !t(key).startsWith('Your level'))).toEqual([]);
});

it('outside the shared world, the work on notice boards is paid in gold', () => {
  const keys = [...readStringTable(english).keys()].filter((key) => key.startsWith('prof.work.'));
  // The coin is filled in as gold, so any silver found is written into the text itself.
  expect(keys.filter((key) => /silver/i.test(t(key, { coin: 'gold' })))).toEqual([]);
});
