/*
 * Checks how many items `plan` lets a character or the wagon take for the weight still free, and
 * when gold is what holds a character in place. Expected amounts come from the character's own
 * limit, not from fixed numbers.
 */
import { expect, it } from 'vitest';
import { entityMaxEncumbrance } from '../combat/characterValues';
import { testCharacter } from '../testCharacter';
import { hasWagon, planCarryTransfer, planWagonTransfer, WAGON_CAPACITY } from './carry';
import type { ItemRecord } from './item';
import { makeByName, makeItem } from './makeItem';
import { dropGold, pickUp } from './pack';
import { templateNamed } from './templates';
import { burden, carriedWeight, isHeldByGold, itemWeight } from './weight';

it('takes as much of a stack as the carrying limit allows', () => {
  const entity = testCharacter();
  const room = entityMaxEncumbrance(entity) - carriedWeight(entity);
  const tents = makeItem(templateNamed('Tent').index, 40);
  const each = itemWeight(tents) / 40;
  // The default request is the whole stack, so `short` is true only while 40 tents weigh more than
  // the room left.
  expect(planCarryTransfer(entity, tents)).toEqual({ amount: Math.floor(room / each), short: true });
  expect(planCarryTransfer(entity, tents, 2)).toEqual({ amount: 2, short: false });
});

it('a wagon needs a cart, and has a weight limit', () => {
  const entity = testCharacter();
  expect(hasWagon(entity)).toBe(false);
  entity.items.push(makeByName('Cart'));
  expect(hasWagon(entity)).toBe(true);
  // At 6 kg a tent, 750 / 6 = 125 tents fill the wagon exactly, so not one more fits.
  const tents = makeItem(templateNamed('Tent').index, Math.floor(WAGON_CAPACITY / 6));
  expect(planWagonTransfer([tents], makeByName('Tent')).amount).toBe(0);
});

it('a character who cannot walk because of gold can put some down and pick it up again', () => {
  const rich = testCharacter({ gold: 40_000 });
  expect(isHeldByGold(rich)).toBe(true);
  const ground: ItemRecord[] = [];
  dropGold(rich, 39_000, ground);
  expect([rich.gold, isHeldByGold(rich), burden(rich) < 1]).toEqual([1000, false, true]);
  // `pickUp` has to take the pile out of `ground` as well, or the gold would exist twice.
  pickUp(rich, ground[0]!, ground);
  expect([rich.gold, ground]).toEqual([40_000, []]);
});

it('a heavy pack is not blamed on a little gold', () => {
  // The rich character could walk with 1000 gold, so here the overload must come from the 100
  // tents.
  const laden = testCharacter({ gold: 1000, items: [makeItem(templateNamed('Tent').index, 100)] });
  expect([burden(laden) > 1, isHeldByGold(laden)]).toEqual([true, false]);
});
