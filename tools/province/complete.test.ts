/*
 * Runs the makers of images and sounds over the tables of the rules, and compares the arm
 * movements there with the names of the clips, so that a new row without its counterpart fails
 * here.
 */
import { expect, it } from 'vitest';
import { FOES } from '../../src/rules/foes/foeTable';
import { ITEM_TEMPLATES } from '../../src/rules/items/templates';
import { MOVE_LOOKS } from '../../src/rules/online/frames';
import { foeFigure } from './art/foes';
import { paintItem } from './art/items';
import { CLIPS } from './bodies/movements/moves';
import { listSounds } from './sound';

it('every row of items.csv and foes.csv has an image, and every sound a clip', () => {
  const makeAll = () => {
    for (const { index } of ITEM_TEMPLATES) paintItem(index);
    for (const { id } of FOES) foeFigure(id);
    listSounds();
  };
  expect(makeAll).not.toThrow();
});

it('bodies have a clip for every arm movement that players see of each other', () => {
  const wanted = Object.values(MOVE_LOOKS).flatMap(({ arms }) => (arms === 'rest' ? [] : [arms]));
  // Comparing with an empty list makes a failure show the missing names.
  expect(wanted.filter((arms) => !CLIPS.some(({ name }) => name === arms))).toEqual([]);
});
