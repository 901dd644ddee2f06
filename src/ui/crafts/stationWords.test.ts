import { expect, it } from 'vitest';
import { RECIPES } from '../../rules/crafts/recipes';
import { newWork } from '../../rules/crafts/workRecord';
import { productText } from './stationWords';

it.each([
  ['Charcoal', 'Charcoal x3'],
  ['Arrow', 'Arrow x20'],
  ['Iron Bar', 'Iron Bar'],
])('the page of %s says how many one work makes', (name, text) => {
  const recipe = RECIPES.find(({ makes }) => makes.name === name)!;
  expect(productText(recipe, newWork())).toBe(text);
});
