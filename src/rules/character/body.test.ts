/*
 * Checks exertion, falls, breath, lock picking and visibility on characters built fresh for each
 * case, comparing returned figures with fixed numbers or with each other. A helper puts a single
 * effect on a new character, so paralysis, slow falling, water breathing and invisibility all
 * enter the rules in the same way. The gills option is shared by the tests, so the one that turns
 * it off has to put it back.
 */
import { describe, expect, it } from 'vitest';
import { makeByName } from '../items/makeItem';
import { addEffect } from '../magic/activeEffects';
import type { EffectKind } from '../magic/effectKeys';
import { switches } from '../switches';
import { testCharacter } from '../testCharacter';
import { applyFall, breathSeconds, exert, paceOf } from './exertion';
import { lockpickingChance } from './locks';
import { visibilityFactor } from './stealth';

const under = (kind: EffectKind, magnitude = 0) => {
  const ada = testCharacter();
  addEffect(ada, { kind, source: 'x', name: '', magnitude, minutesLeft: 9 });
  return ada;
};

describe('exertion', () => {
  it('a load slows the character, and one that is too heavy stops it', () => {
    const laden = (kilograms: number) => {
      // The stack holds two pieces for each kilogram, so 0.5 is one piece and 40 is 80. Gold is
      // zero, so that the stones are the whole load.
      const stones = { ...makeByName('Lead'), stackCount: kilograms * 2 };
      return paceOf(testCharacter({ gold: 0, items: [stones] }));
    };
    expect([laden(0.5), laden(40)]).toEqual([1, 1]);
    expect(laden(70)).toBeLessThan(0.7);
    expect([laden(80), paceOf(under('paralyze'))]).toEqual([0, 0]);
  });

  it('a high fall hurts, unless magic or water softens it', () => {
    const fall = (metres: number, intoWater = false) => {
      const ada = testCharacter();
      ada.skills.Jumping = 0;
      return applyFall(ada, metres, intoWater);
    };
    expect([fall(3), fall(12), fall(12, true)]).toEqual([0, 32, 0]);
    expect(applyFall(under('slowfall'), 50)).toBe(0);
  });

  it('reports exhaustion once', () => {
    const ada = testCharacter({ fatigue: 1 });
    // The elements run in order on one character: half a jump leaves some fatigue, the next uses
    // it up and reports it, and the third has nothing new to report.
    expect([exert(ada, 'jump', 0.5), exert(ada, 'jump'), exert(ada, 'jump')]).toEqual([false, true, false]);
  });

  it('a practised runner tires half as fast', () => {
    const tired = (Running: number) => {
      const ada = testCharacter();
      ada.skills = { ...ada.skills, Running };
      exert(ada, 'run', 60);
      return ada.maxFatigue - ada.fatigue;
    };
    expect(tired(100)).toBeCloseTo(tired(0) / 2);
  });

  it('argonians hold their breath longer, and with the gills option for ever', () => {
    const breaths = () => breathSeconds(testCharacter({ race: 'argonian' })) / breathSeconds(testCharacter());
    expect([breaths(), breathSeconds(under('waterBreathing'))]).toEqual([Infinity, Infinity]);
    switches.gills = false;
    const longer = breaths();
    // Restored before the expectation, since a failure there would otherwise leave the option off
    // for later tests.
    switches.gills = true;
    expect(longer).toBeCloseTo(3, 0);
  });

  it('an invisible character cannot be seen, and a shadowed one hardly in the dark', () => {
    const dark = { gait: 'sneak', crouching: true, light: 0 } as const;
    expect(visibilityFactor(under('invisibility'), { gait: 'run' })).toBe(0);
    expect(visibilityFactor(testCharacter(), dark)).toBeLessThan(
      visibilityFactor(testCharacter(), { ...dark, light: 1 }) / 2,
    );
  });
});

it('a magically held lock only opens with its key, and every other has a chance', () => {
  const ada = testCharacter();
  ada.skills.Lockpicking = 0;
  expect([lockpickingChance(ada, 20), lockpickingChance(ada, 21)]).toEqual([2, 0]);
});
