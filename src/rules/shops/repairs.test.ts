/*
 * Follows damaged pieces from the customer's items into atSmiths and back. Time is passed in as
 * plain minutes, so waiting means calling with a later number. The tests cover pieces still in
 * work, refusal without gold, excluded items, and a save made while a piece is away.
 */
import { expect, it } from 'vitest';
import { MINUTES_PER_DAY } from '../../core/clock';
import { loadCharacter, writeCharacter } from '../character/savedCharacter';
import type { Entity } from '../entity';
import { equipItem } from '../items/equip';
import type { ItemRecord } from '../items/item';
import { makeByName } from '../items/makeItem';
import { testCharacter } from '../testCharacter';
import { fetchRepaired, leaveForRepair, piecesWith, repairable, repairDone } from './repairs';

const SMITH = { key: '7/1', name: 'The Anvil, Ravenfield', quality: 8 };
/**
 * Differs from SMITH only in its key, so the key alone decides whose pieces are listed.
 */
const OTHER = { ...SMITH, key: '9/4' };
const worn = (name: string, left: number): ItemRecord => {
  const item = makeByName(name);
  item.currentCondition = Math.floor((item.maxCondition ?? 0) * left);
  return item;
};
const customerWith = (gold: number, ...items: ItemRecord[]): Entity => testCharacter({ gold, items });

it('keeps pieces until they are done: broken ones longest', () => {
  const [mace, helm] = [worn('Iron:Mace', 0), worn('Steel:Helm', 0.9)];
  const customer = customerWith(10_000, mace, helm);
  // The helm is worn when handed over; it must leave its slot too, and comes back with equipSlot
  // null.
  equipItem(customer, helm);
  expect(leaveForRepair(customer, [mace, helm], SMITH, 100)).toBe(true);
  expect(customer).toMatchObject({ items: [], atSmiths: [{ name: mace.name }, { name: helm.name }] });
  // 120 minutes after the handover the helm at 0.9 is done, but the broken mace is not.
  const later = 100 + 120;
  expect(piecesWith(customer, SMITH, later).map((item) => repairDone(item, later))).toEqual([false, true]);
  expect(piecesWith(customer, OTHER, later)).toEqual([]);
  expect([fetchRepaired(customer, mace, later), fetchRepaired(customer, helm, later)]).toEqual([
    'inWork',
    null,
  ]);
  expect(customer.items).toEqual([helm]);
  expect(helm).toMatchObject({ currentCondition: helm.maxCondition, equipSlot: null });
  expect(helm.repair).toBeUndefined();
});

it('takes nothing from those who cannot pay, and neither quest items nor what was lent', () => {
  const mace = worn('Iron:Mace', 0.2);
  const poor = customerWith(0, mace);
  expect(leaveForRepair(poor, [mace], SMITH, 0)).toBe(false);
  expect([poor.items, poor.atSmiths]).toEqual([[mace], undefined]);
  // Copies keep the flags off the shared mace. Both are badly worn, so only questItem and lent can
  // be what excludes them.
  const kept = customerWith(9000, { ...mace, questItem: true }, { ...mace, lent: true });
  expect(repairable(kept, SMITH.quality)).toEqual([]);
});

it('loses nothing in a save, nor if the player never returns to the smith', () => {
  const mace = worn('Iron:Mace', 0.5);
  const customer = customerWith(9000, mace);
  leaveForRepair(customer, [mace], SMITH, 0);
  const loaded = loadCharacter(writeCharacter(customer))!;
  expect(loaded.atSmiths).toEqual(customer.atSmiths);
  // After 30 days another smith lists the piece as well, unlike after 120 minutes in the first
  // test, and it can be fetched there.
  const [piece] = piecesWith(loaded, OTHER, 30 * MINUTES_PER_DAY);
  expect(fetchRepaired(loaded, piece!, 30 * MINUTES_PER_DAY)).toBeNull();
  expect(loaded.items).toHaveLength(1);
});
