import { expect, it } from 'vitest';
import { FOES } from '../../src/rules/foes/foeTable';
import { ITEM_TEMPLATES } from '../../src/rules/items/templates';
import { foeFigure } from './art/foes';
import { paintItem } from './art/items';
import { listSounds } from './sound';

it('every row of items.csv and foes.csv has a picture, and every sound a clip', () => {
  const makeAll = () => {
    for (const { index } of ITEM_TEMPLATES) paintItem(index);
    for (const { id } of FOES) foeFigure(id);
    listSounds();
  };
  expect(makeAll).not.toThrow();
});
