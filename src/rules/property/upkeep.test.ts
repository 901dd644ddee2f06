/*
 * Checks the care factors on a bare record, then uses oats and a repair kit through the registered
 * item uses. The second test steers clock, settings and reach through variables that the hooks
 * read at each use.
 */
import { describe, expect, it } from 'vitest';
import { useRegistered } from '../items/itemUses';
import { makeByName } from '../items/makeItem';
import { testCharacter } from '../testCharacter';
import {
  horseFactor,
  horseState,
  registerUpkeepItems,
  rollWagon,
  upkeepEngine,
  upkeepOf,
  wagonFactor,
} from './upkeep';

const DAY = 1440;

describe('horse and wagon care', () => {
  it('gives bonuses, and neglect only has a penalty under the hard rule', () => {
    // Full bond gives 1 + 100 / 100 * 0.25 = 1.25 while fed; after 7200 minutes, past the 5760 for
    // starving, the bond no longer counts.
    const upkeep = { fedAt: 0, bond: 100, wear: 0 };
    expect([horseFactor(upkeep, 0, 'off'), horseFactor(upkeep, 0, 'boons')]).toEqual([1, 1.25]);
    expect([horseState(upkeep, 5 * DAY), horseFactor(upkeep, 5 * DAY, 'boons')]).toEqual(['starving', 1]);
    expect(horseFactor(upkeep, 5 * DAY, 'hard')).toBeLessThan(1);
    // The huge distance is capped at a wear of 100, which is 'broken': factor 1 with boons, 0
    // under the hard rule.
    rollWagon(upkeep, 1e9);
    expect([wagonFactor(upkeep, 'boons'), wagonFactor(upkeep, 'hard') < 1]).toEqual([1, true]);
  });

  it('uses oats and repair kits only when needed', () => {
    const ada = testCharacter();
    let now = 0;
    let cares = false;
    let near = true;
    registerUpkeepItems(
      upkeepEngine(
        () => ada,
        () => now,
      ),
      { reach: () => ({ horse: near, wagon: near }), horseCare: () => cares, wagonUpkeep: () => cares },
    );
    const oats = { ...makeByName('Oats'), stackCount: 3 };
    ada.items = [oats, makeByName('Wagon Repair Kit')];
    // Creates the record at minute 0; if the first feeding created it, fedAt would equal now and
    // the horse would count as full.
    upkeepOf(ada, now);
    now = 2 * DAY;
    expect(useRegistered(oats, ada.items)).toBeNull();
    cares = true;
    expect(useRegistered(oats, ada.items)?.kind).toBe('upkeep');
    useRegistered(oats, ada.items);
    expect([oats.stackCount, ada.upkeep?.fedAt]).toEqual([2, now]);
    near = false;
    now += DAY;
    useRegistered(oats, ada.items);
    expect(oats.stackCount).toBe(2);
    near = true;
    useRegistered(ada.items[1]!, ada.items);
    expect(ada.items).toHaveLength(2);
    // 60 is 'rickety'; at 0 the wagon was 'sound', so the kit was kept.
    ada.upkeep!.wear = 60;
    useRegistered(ada.items[1]!, ada.items);
    expect([ada.items.length, ada.upkeep?.wear]).toEqual([1, 0]);
  });
});
