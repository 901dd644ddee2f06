import { afterEach, expect, it } from 'vitest';
import { setLanguage } from '../text/textManager';
import { makeRecipe } from './magic/brewing';
import { POTIONS } from './magic/potions';
import { activeEffectName, nameOf, thingName } from './tableNames';
import { tableWords } from './tableWords';

afterEach(() => setLanguage('en'));

const keyed = (english: string) => [...tableWords()].find(([, word]) => word === english)![0];

it('table names are translated, and proper names stay as they are', () => {
  const table = new Map([
    [keyed('Longsword'), 'Langschwert'],
    [keyed('Steel'), 'Stahl'],
    [keyed('Giant Rat'), 'Riesenratte'],
    [keyed('Ironwood'), 'Eisenholz'],
    [keyed('Sturdy'), 'fest'],
    [keyed('of the Bear'), 'des Bären'],
    [keyed('Nux Vomica'), 'Brechnuss'],
    [keyed('Levitate'), 'Schweben'],
    [keyed('Streetwise'), 'Gassenkunde'],
    [keyed('Light Flail'), 'Leichter Flegel'],
    [keyed('Hardened Leather Greaves'), 'Lederschienen'],
    [keyed(POTIONS[0]!.name), 'Heiltrank'],
    ['brew.recipe', 'Rezept: {name}'],
    ['quest.letterFrom', 'Brief von {name}'],
    [keyed('Potion of Luck'), 'Glückstrank'],
    ['gear.ofMaterial', '{thing} aus {material}'],
    ['gear.calledBefore', '{thing} ({word})'],
    ['gear.calledAfter', '{thing} {word}'],
    ['gear.rarity.exalted', '{name} (erhaben)'],
    ['set.northwatch.name', 'Letzte Wache des Nordens'],
  ]);
  setLanguage('de', { table });
  expect(thingName('Steel Longsword')).toBe('Langschwert aus Stahl');
  expect(thingName('Ironwood Longsword')).toBe('Langschwert aus Eisenholz');
  expect(thingName('Sturdy Steel Longsword of the Bear')).toBe('Langschwert aus Stahl des Bären (fest)');
  expect(thingName('Exalted Steel Longsword of the Bear')).toBe('Langschwert aus Stahl des Bären (erhaben)');
  expect(thingName('Longsword of the Last Watch of the North')).toBe(
    'Langschwert (Letzte Wache des Nordens)',
  );
  expect(thingName('Steel Longsword of Levitate')).toBe('Langschwert aus Stahl (Schweben)');
  expect(thingName('Longsword of Streetwise')).toBe('Langschwert (Gassenkunde)');
  expect(thingName('Steel Light Flail')).toBe('Leichter Flegel aus Stahl');
  expect(thingName('Hardened Leather Greaves')).toBe('Lederschienen');
  expect(thingName(makeRecipe(POTIONS[0]!).name)).toBe('Rezept: Heiltrank');
  expect(thingName('Letter from Orla Fenn')).toBe('Brief von Orla Fenn');
  expect(thingName('Potion of Luck')).toBe('Glückstrank');
  expect(thingName('Steel of Ages')).toBe('Steel of Ages');
  expect(nameOf('foe', 'Giant Rat')).toBe('Riesenratte');
  expect(nameOf('foe', 'Rat-Eater Bryn')).toBe('Rat-Eater Bryn');
  const effects = [
    'Levitate',
    'Nux Vomica: Levitate',
    'Steel Longsword',
    'Last Watch of the North',
    'My Own Spell',
  ];
  expect(effects.map((name) => activeEffectName({ name }))).toEqual([
    'Schweben',
    'Brechnuss: Schweben',
    'Langschwert aus Stahl',
    'Letzte Wache des Nordens',
    'My Own Spell',
  ]);
});

it('only the first word of a composed name has a capital letter', () => {
  const table = new Map([
    [keyed('Longsword'), 'Uzun kılıç'],
    [keyed('Ironwood'), 'İnce ağaç'],
    [keyed('Sturdy'), 'Sağlam'],
    ['gear.ofMaterial', '{material} {thing}'],
    ['gear.calledBefore', '{word} {thing}'],
    ['gear.rarity.gilded', 'Yaldızlı {name}'],
  ]);
  setLanguage('tr', { table });
  expect(thingName('Ironwood Longsword')).toBe('İnce ağaç uzun kılıç');
  expect(thingName('Sturdy Ironwood Longsword')).toBe('Sağlam ince ağaç uzun kılıç');
  expect(thingName('Gilded Ironwood Longsword')).toBe('Yaldızlı ince ağaç uzun kılıç');
});
