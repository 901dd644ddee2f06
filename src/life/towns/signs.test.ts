/*
 * Checks the naming of buildings through `signsOf`, using rows of one building type made by
 * `street`. The name seeds there repeat after four buildings, so different names must come from
 * the key, the map id and the count of words already worn. That count starts empty in each call,
 * so calls do not influence each other.
 */
import { expect, test } from 'vitest';
import { BUILDING } from '../../core/codes/places';
import { INN_BOARDS, type NamedHouse, signsOf } from './signs';

/** Towns consist of the same few blocks. */
const street = (buildingType: number, count: number): NamedHouse[] =>
  Array.from({ length: count }, (_, index) => ({
    key: index + 1,
    building: { data: { buildingType, nameSeed: index % 4 } as NamedHouse['building']['data'] },
  }));

test('inns of a town have different names and signs, as long as there are enough signs', () => {
  const few = [...signsOf(street(BUILDING.Tavern, 12), 'breton', 1).values()];
  expect(new Set(few.map(({ board }) => board)).size).toBe(12);
  const many = [...signsOf(street(BUILDING.Tavern, 40), 'breton', 1).values()];
  expect(new Set(many.map(({ name }) => name.replace(' Inn', ''))).size).toBe(40);
  const worn = INN_BOARDS.map((word) => many.filter(({ name }) => name.includes(word)).length);
  expect(Math.max(...worn)).toBeLessThan(5);
});

test("an inn's sign shows what the inn is named after, and the name does not change", () => {
  for (const [key, { name, board }] of signsOf(street(BUILDING.Tavern, 9), 'breton', 1)) {
    // The part of `board` after the underscore is the record, which is also the index into
    // `INN_BOARDS`.
    expect(name).toContain(INN_BOARDS[Number(board?.split('_')[1])]);
    expect(signsOf(street(BUILDING.Tavern, 9), 'breton', 1).get(key)?.name).toBe(name);
  }
  expect(signsOf(street(BUILDING.House1, 3), 'breton', 1).size).toBe(0);
});

test('towns with the same houses have different inns', () => {
  // Only the map id differs: each town has one inn with key 1 and name seed 0. Towns do not know
  // each other's names, so a few repeats among the twelve are allowed.
  const names = Array.from({ length: 12 }, (_, town) =>
    signsOf(street(BUILDING.Tavern, 1), 'breton', 1000 + town)
      .get(1)
      ?.name.replace(' Inn', ''),
  );
  expect(new Set(names).size).toBeGreaterThan(8);
});

test.each([
  ['breton', /^(Ald|Bed|Cor|Ed|Ger|Hen|Jos|Lys|Mor|Per|Ros|Theod|Wil)/],
  ['alikri', /^(Ab|Dar|Faz|Haz|Jal|Kas|Mal|Nad|Rash|Sal|Tar|Yaz)/],
])('shops have founders of the people who live there: %s', (people, names) => {
  const signs = [...signsOf(street(BUILDING.Bookseller, 12), people, 1).values()].map(({ name }) => name);
  const founded = signs.filter((name) => name.endsWith("'s Books"));
  expect(founded.length).toBeGreaterThan(0);
  for (const name of founded) expect(name).toMatch(names);
});
