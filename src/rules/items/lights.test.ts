import { expect, test } from 'vitest';
import { testCharacter } from '../testCharacter';
import { burnDown, burningLight, kindle, kindleAny, putOut, readLight } from './lights';
import { makeByName } from './makeItem';
import { countOf } from './stacks';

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

test('a save cannot make a torch that burns for ever', () => {
  const torch = makeByName('Torch').templateIndex;
  expect(readLight({ kind: torch, minutesLeft: 1e9, burning: true })?.minutesLeft).toBeLessThan(1000);
  for (const broken of [null, {}, { kind: 3, minutesLeft: 5 }, { kind: torch, minutesLeft: Number.NaN }]) {
    expect(readLight(broken)).toBeUndefined();
  }
});
