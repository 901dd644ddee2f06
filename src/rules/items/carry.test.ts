import { expect, it } from 'vitest';
import { entityMaxEncumbrance } from '../combat/characterValues';
import { testCharacter } from '../testCharacter';
import { hasWagon, planCarryTransfer, planWagonTransfer, WAGON_CAPACITY } from './carry';
import { makeByName, makeItem } from './makeItem';
import { templateNamed } from './templates';
import { carriedWeight, itemWeight } from './weight';

it('takes of a stack as many as the back still bears', () => {
  const entity = testCharacter();
  const room = entityMaxEncumbrance(entity) - carriedWeight(entity);
  const tents = makeItem(templateNamed('Tent').index, 40);
  const each = itemWeight(tents) / 40;
  expect(planCarryTransfer(entity, tents)).toEqual({ amount: Math.floor(room / each), short: true });
  expect(planCarryTransfer(entity, tents, 2)).toEqual({ amount: 2, short: false });
});

it('a wagon is had with a cart, and is full some day', () => {
  const entity = testCharacter();
  expect(hasWagon(entity)).toBe(false);
  entity.items.push(makeByName('Cart'));
  expect(hasWagon(entity)).toBe(true);
  const tents = makeItem(templateNamed('Tent').index, Math.floor(WAGON_CAPACITY / 6));
  expect(planWagonTransfer([tents], makeByName('Tent')).amount).toBe(0);
});
