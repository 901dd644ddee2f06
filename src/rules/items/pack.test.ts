/*
 * Checks which items may leave a character's pack, and how. The first test runs each use twice, on
 * an ordinary item and on one that a quest needs, and counts what is left. The others send items
 * through putAway, which refuses by group, quest flag or loan, and then look at the pack and the
 * destination.
 */
import { expect, it } from 'vitest';
import { lendPitArms, takeBackLent } from '../arena/lentGear';
import { fletchArrows } from '../crafts/fletching';
import type { Entity } from '../entity';
import { brew } from '../magic/brewing';
import { payWithLetters } from '../property/accounts';
import { eatOnTheRoad } from '../survival/eat';
import { testCharacter } from '../testCharacter';
import type { ItemRecord } from './item';
import { burnDown, kindle, kindleAny } from './lights';
import { makeByName } from './makeItem';
import { putAway } from './pack';
import { addItemToList } from './stacks';

/**
 * Each deed gets a character whose first item is the named thing. Deeds that need more, such as
 * the lantern for the oil, add it themselves.
 */
const USES: readonly (readonly [use: string, thing: string, deed: (who: Entity) => unknown])[] = [
  ['lighting any light', 'Torch', (who) => kindleAny(who) && burnDown(who, 1000)],
  ['lighting it', 'Candle', (who) => kindle(who, who.items[0]!) ?? burnDown(who, 1000)],
  ['filling a lantern', 'Lamp Oil', (who) => kindle(who, addItemToList(who.items, makeByName('Lantern')))],
  ['eating on a journey', 'Bread', (who) => eatOnTheRoad(who, 3)],
  ['making arrows', 'Firewood', (who) => fletchArrows(who.items[0]!, who.items)],
  ['brewing', 'Clover', (who) => brew(who, who.items)],
  ['paying', 'Letter of Credit', (who) => payWithLetters(who, 50)],
];

it.each(USES)('%s uses up an item, but not one that a quest needs', (_, name, deed) => {
  const left = (questItem: boolean) => {
    // Without gold, only the letter can pay, and its value of 100 covers the 50 asked.
    const who = testCharacter({ gold: 0, items: [{ ...makeByName(name), value: 100, questItem }] });
    deed(who);
    return who.items.filter((item) => item.name === makeByName(name).name).length;
  };
  // The ordinary item is gone, the quest item remains.
  expect([left(false), left(true)]).toEqual([0, 1]);
});

it('a wagon takes what a quest needs. Horse and wagon are put neither there nor on the ground', () => {
  const items = ['Torch', 'Cart', 'Horse'].map(makeByName);
  const who = testCharacter({
    items: [{ ...items[0]!, questItem: true }, ...items.slice(1)],
    wagonItems: [],
  });
  // Loops over a copy, because putAway removes items from the pack on the way. The wagon's own
  // list must be passed: putAway recognises it by identity and lets quest items into it.
  for (const item of [...who.items]) putAway(who, item, who.wagonItems!);
  // The fresh array stands for the ground. Only cart and horse are left to try by now, and both
  // are refused again.
  for (const item of [...who.items]) putAway(who, item, []);
  expect(who.wagonItems?.map(({ name }) => name)).toEqual(['Torch']);
  expect(who.items).toHaveLength(2);
});

it('prisoners cannot hide the arms that are lent to them for a bout', () => {
  const who = testCharacter();
  const ground: ItemRecord[] = [];
  for (const item of lendPitArms(who)) putAway(who, item, ground);
  takeBackLent(who, 'arms');
  // Both lists count: arms that had reached the ground would have escaped takeBackLent.
  expect([...who.items, ...ground]).toEqual([]);
});
