/*
 * Builds a small pack in memory and checks how it is recognised, counted and merged into tables.
 */
import { expect, it } from 'vitest';
import { isTranslationPack, packContents, packNameOf, packTables } from './translationPacks';

const file = (name: string, text: string) => ({ name, bytes: new TextEncoder().encode(text) });
/**
 * The order of the files matters: the rows are expected in file order, and `slice(1)` drops the
 * manifest.
 */
const pack = [
  file('Deutsch/pack.json', '{"kind":"corvel-translation","name":"Die Bucht","language":"de"}'),
  file('Deutsch/ui.csv', 'Key,Value\naffiliation,"Zugehörigkeit"\nmenu.rail.new,"Neu"\n'),
  file(
    'Deutsch/sheet.csv',
    '\uFEFFKey;Value\r\nmenu.rail.load;Laden\r\nbad;"row"x\r\n\r\ntry.say;"""Ja"",\r\nsagt er; sie nicht"',
  ),
  file('Deutsch/broken.csv', 'no table'),
  file('Deutsch/BOK00001.TXT', 'Es war einmal.'),
  file('Deutsch/quests/A0C00Y01.txt', 'Quest: A0C00Y01'),
  file('Deutsch/display.woff2', ''),
  file('Deutsch/readme.md', ''),
];

it('is recognised by its pack.json, and lists its contents', () => {
  expect([
    isTranslationPack(pack, 'de'),
    isTranslationPack(pack, 'fr'),
    isTranslationPack(pack.slice(1)),
  ]).toEqual([true, false, false]);
  // Three files end in `.csv`, but `broken.csv` yields no rows and does not count. `BOK00001.TXT`
  // is a book and not also a quest, so each of those counts is 1.
  expect([packNameOf(pack), packContents(pack)]).toEqual(['Die Bucht', { tables: 2, quests: 1, books: 1 }]);
  const { table, engine } = packTables(pack);
  expect([...engine]).toEqual([['affiliation', 'Zugehörigkeit']]);
  expect([...table]).toEqual([
    ['menu.rail.new', 'Neu'],
    ['menu.rail.load', 'Laden'],
    ['try.say', '"Ja",\r\nsagt er; sie nicht'],
  ]);
});
