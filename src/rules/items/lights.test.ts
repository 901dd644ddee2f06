/*
 * Follows lights through lighting, burning, putting out and changing. The light in use stays in
 * the pack as an item without burnsFor, while its minutes are kept in the character's light. Only
 * when it is put away or replaced do the minutes move to the item.
 */
import { expect, test } from 'vitest';
import { testCharacter } from '../testCharacter';
import { burnDown, burningLight, kindle, kindleAny, putAwayLight, putOut, returnLightToPack } from './lights';
import { makeByName } from './makeItem';
import { addItemToList, countOf } from './stacks';

test('a torch burns down, and a partly burnt one is used first', () => {
  const ada = testCharacter();
  const torches = { ...makeByName('Torch'), stackCount: 2 };
  ada.items = [torches];
  expect(kindle(ada, torches)).toBeNull();
  // A torch lasts 180 minutes, so 80 remain.
  expect(burnDown(ada, 100)).toBe(false);
  putOut(ada);
  // Time does not count while the torch is out: the 500 minutes use up nothing.
  expect([burningLight(ada), burnDown(ada, 500)]).toEqual([null, false]);
  expect(kindleAny(ada)).toBe(true);
  // The remaining 80 reach exactly 0, which already ends the light and takes one torch from the
  // stack.
  expect([burnDown(ada, 80), burningLight(ada), countOf(torches)]).toEqual([true, null, 1]);
  // The last one can still be put out and lit again.
  kindle(ada, torches);
  putOut(ada);
  expect([kindle(ada, torches), burningLight(ada)?.index]).toEqual([null, torches.templateIndex]);
  burnDown(ada, 180);
  expect(ada.items).toEqual([]);
});

test('a lantern is kept and uses oil', () => {
  const ada = testCharacter();
  const lantern = makeByName('Lantern');
  ada.items = [lantern];
  // The refusal comes before anything is changed, so the lantern can simply be tried again once
  // there is oil.
  expect(kindle(ada, lantern)).toBe('noFuel');
  ada.items.push(makeByName('Lamp Oil'));
  expect(kindle(ada, lantern)).toBeNull();
  expect(ada.items).toEqual([lantern]);
});

test('a lantern gives light only while it is in the pack', () => {
  const ada = testCharacter({ items: [makeByName('Lantern'), makeByName('Lamp Oil'), makeByName('Torch')] });
  const [lantern] = ada.items;
  kindle(ada, lantern!);
  ada.items.shift();
  // 1000 minutes exceed the lantern's 480, so its light would have ended if absent lanterns still
  // burned.
  expect([burningLight(ada), burnDown(ada, 1000)]).toEqual([null, false]);
  ada.items.push(lantern!);
  expect(burningLight(ada)?.index).toBe(lantern!.templateIndex);
  ada.items.pop();
  // With the lantern gone, the brightest light left is the torch, which has no fuel.
  expect([kindleAny(ada), burningLight(ada)?.fuel]).toEqual([true, null]);
});

test('a torch that is put back on its stack burns only once', () => {
  const ada = testCharacter({ items: [{ ...makeByName('Torch'), burnsFor: 50 }] });
  const found = { ...makeByName('Torch'), burnsFor: 50 };
  const kept = addItemToList(ada.items, found);
  // The found torch merged into the stack, so its own record is not in the pack and is refused.
  // Lighting splits one off the stack of two.
  expect([kindle(ada, found), kindle(ada, kept), countOf(kept)]).toEqual(['noFuel', null, 1]);
});

test('a light that is put away remembers its remaining time, and lighting another one loses nothing', () => {
  const ada = testCharacter({ items: [makeByName('Torch'), makeByName('Candle'), makeByName('Lantern')] });
  const [torch, candle, lantern] = ada.items;
  kindle(ada, torch!);
  burnDown(ada, 60);
  // Lighting the candle puts the torch back with its remaining time.
  kindle(ada, candle!);
  expect(ada.items.map(({ name, burnsFor }) => [name, burnsFor])).toEqual([
    ['Candle', undefined],
    ['Lantern', undefined],
    ['Torch', 120],
  ]);
  // The torch gives up its stored 120 minutes before the candle is put away.
  kindle(ada, ada.items[2]!);
  expect(ada.light).toMatchObject({ kind: torch!.templateIndex, minutesLeft: 120, burning: true });
  // A lantern keeps the rest of its oil.
  lantern!.burnsFor = 30;
  // The pack holds no oil; the 30 minutes left in the lantern are enough to light it.
  expect([kindle(ada, lantern!), ada.light?.minutesLeft]).toEqual([null, 30]);
  const dropped = putAwayLight(ada);
  expect([dropped?.name, dropped?.burnsFor, ada.light]).toEqual(['Lantern', 30, undefined]);
  expect(ada.items.map(({ name }) => name)).toEqual(['Candle', 'Torch']);
});

test('a torch that was lit in an older save returns to the pack once', () => {
  const torch = makeByName('Torch');
  const ada = testCharacter({ light: { kind: torch.templateIndex, minutesLeft: 90, burning: true } });
  ada.items = [];
  returnLightToPack(ada);
  // The first call marks the light as being in the pack, so the second adds no further torch.
  returnLightToPack(ada);
  expect([ada.items.length, burningLight(ada)?.index]).toEqual([1, torch.templateIndex]);
});

test('a light that is put away and taken out again does not use up a new one each time', () => {
  const ada = testCharacter({ items: [{ ...makeByName('Torch'), stackCount: 5 }] });
  for (let minute = 0; minute < 3; minute++) {
    const other = putAwayLight(ada);
    if (other) addItemToList(ada.items, other);
    kindleAny(ada);
    burnDown(ada, 1);
  }
  // Each round relights the partly burnt torch before a new one, so three rounds take 180 down to
  // 177 and the stack is whole again.
  expect([countOf(ada.items[0]!), ada.light?.minutesLeft]).toEqual([5, 177]);
});
