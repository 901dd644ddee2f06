import { expect, test } from 'vitest';
import { testCharacter } from '../testCharacter';
import { burnDown, burningLight, kindle, kindleAny, putOut, takeDown } from './lights';
import { makeByName } from './makeItem';
import { addItemToList, countOf } from './stacks';

test('a torch burns up, and what is left of one that was put out burns first', () => {
  const ada = testCharacter();
  const torches = { ...makeByName('Torch'), stackCount: 2 };
  ada.items = [torches];
  expect(kindle(ada, torches)).toBeNull();
  expect(burnDown(ada, 100)).toBe(false);
  putOut(ada);
  expect([burningLight(ada), burnDown(ada, 500)]).toEqual([null, false]);
  expect(kindleAny(ada)).toBe(true);
  expect(countOf(torches)).toBe(1);
  expect([burnDown(ada, 80), burningLight(ada)]).toEqual([true, null]);
  kindleAny(ada);
  expect(ada.items).toEqual([]);
});

test('a lantern stays and drinks oil', () => {
  const ada = testCharacter();
  const lantern = makeByName('Lantern');
  ada.items = [lantern];
  expect(kindle(ada, lantern)).toBe('noFuel');
  ada.items.push(makeByName('Lamp Oil'));
  expect(kindle(ada, lantern)).toBeNull();
  expect(ada.items).toEqual([lantern]);
});

test('a torch that is on a stack already burns once', () => {
  const ada = testCharacter({ items: [{ ...makeByName('Torch'), burnsFor: 50 }] });
  const found = { ...makeByName('Torch'), burnsFor: 50 };
  const kept = addItemToList(ada.items, found);
  expect([kindle(ada, found), kindle(ada, kept), countOf(kept)]).toEqual(['noFuel', null, 1]);
});

test('whatever is taken out of the hand knows how long it burns, and nothing is lost for another light', () => {
  const ada = testCharacter({ items: [makeByName('Torch'), makeByName('Candle'), makeByName('Lantern')] });
  const [torch, candle, lantern] = ada.items;
  kindle(ada, torch!);
  burnDown(ada, 60);
  // The candle burns instead: the torch goes back with what is left of it.
  kindle(ada, candle!);
  expect(ada.items.map(({ name, burnsFor }) => [name, burnsFor])).toEqual([
    ['Lantern', undefined],
    ['Torch', 120],
  ]);
  kindle(ada, ada.items[1]!);
  expect(ada.light).toEqual({ kind: torch!.templateIndex, minutesLeft: 120, burning: true });
  // A lantern keeps its oil.
  lantern!.burnsFor = 30;
  expect([kindle(ada, lantern!), ada.light?.minutesLeft]).toEqual([null, 30]);
  const dropped = takeDown(ada);
  expect([dropped?.name, dropped?.burnsFor, ada.light]).toEqual(['Lantern', 30, undefined]);
  expect(ada.items.map(({ name }) => name)).toEqual(['Candle', 'Torch']);
});
