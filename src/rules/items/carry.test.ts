import { expect, it } from 'vitest';
import { entityMaxEncumbrance } from '../combat/characterValues';
import { testCharacter } from '../testCharacter';
import { hasWagon, planCarryTransfer, planWagonTransfer, WAGON_CAPACITY } from './carry';
import type { ItemRecord } from './item';
import { makeByName, makeItem } from './makeItem';
import { layDownGold, pickUp } from './pack';
import { templateNamed } from './templates';
import { burden, carriedWeight, isHeldByGold, itemWeight } from './weight';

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

it('whom gold holds to the spot can lay some down, and take it up again', () => {
  const rich = testCharacter({ gold: 40_000 });
  expect(isHeldByGold(rich)).toBe(true);
  const ground: ItemRecord[] = [];
  layDownGold(rich, 39_000, ground);
  expect([rich.gold, isHeldByGold(rich), burden(rich) < 1]).toEqual([1000, false, true]);
  pickUp(rich, ground[0]!, ground);
  expect([rich.gold, ground]).toEqual([40_000, []]);
});
