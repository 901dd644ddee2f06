/*
 * Checks how needs grow, hurt and are met by letting test characters live through game hours and
 * reading their stages, effects and vitals. Time is in game minutes from 0, so a test that goes on
 * after `livedFor` passes `hours * 60` as the current minute. Eating, drinking and sleeping change
 * the survival record, and the next `updateNeeds` turns the record into effects and fatigue. The
 * rule in `switches.needs` is shared state that stays set until the next assignment or the hook
 * after each test.
 */
import { afterEach, describe, expect, it } from 'vitest';
import { CLIMATE } from '../../core/codes/places';
import { seededRandom } from '../../core/random';
import { attributeOf } from '../character/attributes';
import type { Entity } from '../entity';
import { equipItem } from '../items/equip';
import { makeByName } from '../items/makeItem';
import { createVampirism } from '../magic/vampirism';
import { type NeedsRule, switches } from '../switches';
import { testCharacter } from '../testCharacter';
import { drinkFromSkin, eat, eatOnTheRoad } from './eat';
import { foodOf } from './food';
import { hoursToSleepOff, type Need, sleptFor, stageOf, updateNeeds } from './needs';
import { discomfort, feltTemperature, type WeatherExposure } from './warmth';

/**
 * Shelter without water keeps wetness at 0, and this climate leaves thirst at one hour per hour.
 * Tests spread this object and override only what they examine.
 */
const mild: WeatherExposure = {
  climate: CLIMATE.Woodlands,
  winter: false,
  hour: 12,
  rain: 0,
  sheltered: true,
  inWater: false,
  byFire: false,
};
/**
 * Prevents diseases at the last stage: an hourly step draws against 0.03. Under the hard rule, one
 * step of 34 hours or more would pass 0.999, since 34 × 0.03 is 1.02.
 */
const never = () => 0.999;

// Tests that set no rule themselves, such as the one about the vampire, rely on this value.
afterEach(() => {
  switches.needs = 'boons';
});

/**
 * Leaves `rule` switched on, so later calls in the same test follow it too.
 */
function livedFor(hours: number, rule: NeedsRule, airs: WeatherExposure = mild): Entity {
  switches.needs = rule;
  const ada = testCharacter();
  // The stage is judged at the end of a step, and harm counts for the whole step. Hourly steps
  // therefore charge health only for hours that end at the last stage.
  for (let hour = 0; hour < hours; hour++) updateNeeds(ada, hour * 60, (hour + 1) * 60, airs, never);
  return ada;
}

describe("a character's needs", () => {
  it.each<[Need, number, number]>([
    ['food', 5, 0],
    ['food', 7, 1],
    ['food', 50, 3],
    ['water', 15, 2],
    ['sleep', 16, 0],
    ['sleep', 30, 2],
  ])('%s after %i hours is at stage %i', (need, hours, stage) => {
    // The minute must match the end of the life just lived: hunger and sleep are measured back
    // from it, while thirst is a sum kept in the record.
    expect(stageOf(livedFor(hours, 'casual'), need, hours * 60)).toBe(stage);
  });

  it('cost nothing, some fatigue, or attributes and health, depending on the setting', () => {
    const own = testCharacter().attributes.endurance;
    const fed = livedFor(1, 'boons');
    // The bonus belongs to stage 0 under `boons`, so one hour is short enough to still have it.
    expect(attributeOf(fed, 'endurance')).toBe(own + 5);
    expect(fed.fatigue).toBe(fed.maxFatigue);
    const figures = (rule: NeedsRule) => {
      const { health, maxHealth, fatigue, maxFatigue, ...ada } = livedFor(60, rule);
      const endurance = attributeOf({ ...ada, health, maxHealth, fatigue, maxFatigue }, 'endurance');
      // After 60 hours the casual stages add up to at least 7, which would be 0.7 of the fatigue.
      // The limit of 0.5 leaves half, hence the bound of 0.6.
      return [health < maxHealth, fatigue / maxFatigue < 0.6, endurance < own];
    };
    expect(figures('boons')).toEqual([false, false, false]);
    expect(figures('casual')).toEqual([false, true, false]);
    expect(figures('hard')).toEqual([true, false, true]);
    expect(livedFor(60, 'off').activeEffects).toEqual([]);
  });

  it('start with a sober character when they are switched on, whatever was drunk before', () => {
    const ada = livedFor(1, 'off');
    ada.items = [{ ...makeByName('Bottle of Wine'), stackCount: 20 }];
    // Ends only because `eat` takes a bottle from the stack each time and finally removes the
    // item.
    while (ada.items.length > 0) eat(ada, ada.items[0]!, 60, never);
    // This update under `off` is what sets `drunk` to 0. The minute that follows under `boons`
    // would wear off only 1/120 of a drink.
    updateNeeds(ada, 60, 120, mild, never);
    switches.needs = 'boons';
    updateNeeds(ada, 120, 121, mild, never);
    expect(ada.activeEffects.map(({ name }) => name)).not.toContain('Drunk');
  });

  it('return the fatigue that they have taken when they are switched off', () => {
    const ada = livedFor(60, 'casual');
    switches.needs = 'off';
    // The amount to return is in the note `tired`, so `updateNeeds` has to give the fatigue back
    // before it empties the notes.
    updateNeeds(ada, 60 * 60, 60 * 60 + 1, mild, never);
    expect(ada.fatigue).toBe(ada.maxFatigue);
  });

  it('do not make a vampire hungry or thirsty', () => {
    const ada = testCharacter();
    createVampirism(ada, 0);
    // A single step of 60 hours adds 60 to thirst before the vampire branch clears it and moves
    // the last meal to the end of the step.
    updateNeeds(ada, 0, 60 * 60, mild, never);
    expect((['food', 'water'] as const).map((need) => stageOf(ada, need, 60 * 60))).toEqual([0, 0]);
    expect(ada.activeEffects.map(({ name }) => name)).not.toContain('Well fed');
  });

  it('are satisfied by bread, water and a bed, which ends their effects', () => {
    const ada = livedFor(20, 'casual');
    const now = 20 * 60;
    ada.items = [makeByName('Bread'), makeByName('Waterskin')];
    const tired = ada.fatigue;
    expect(eat(ada, ada.items[0]!, now, never)).toBe('eaten');
    // Index 0 is the waterskin by now, because the eaten bread has left the pack.
    for (const draught of [true, true, true, true, false])
      expect(drinkFromSkin(ada, ada.items[0]!, now)).toBe(draught);
    // 20 hours awake less 8 asleep leave 12, and the sleep makes up for 8 × 2.5 = 20, so no debt
    // remains.
    sleptFor(ada, 8, now);
    // `sleptFor` only writes to the record. The fatigue comes back when this update counts the
    // stages again.
    updateNeeds(ada, now, now + 1, mild, never);
    expect((['food', 'water', 'sleep'] as const).map((need) => stageOf(ada, need, now))).toEqual([0, 0, 0]);
    expect(ada.fatigue).toBeGreaterThan(tired);
  });

  it('need one waterskin and at most a day of sleep, also after a week without', () => {
    const ada = livedFor(7 * 24, 'casual');
    const now = 7 * 24 * 60;
    ada.items = [makeByName('Waterskin')];
    while (drinkFromSkin(ada, ada.items[0]!, now));
    expect(stageOf(ada, 'water', now)).toBe(0);
    // Without the limit on needs, 168 hours awake would take 168 / 2.5, rounded up to 68 hours of
    // sleep.
    expect(hoursToSleepOff(ada, now)).toBeLessThanOrEqual(24);
  });

  it.each(['Hearth Feast', "Hunter's Stew", 'Bottle of Ale'])('are met as long as it says on: %s', (name) => {
    const ada = testCharacter({ items: [makeByName(name)] });
    const { fills, quenches } = foodOf(ada.items[0]!)!;
    eat(ada, ada.items[0]!, 0, never);
    // Stops a minute before the drink's hours run out. The 0 passed for water below does no harm,
    // as thirst does not depend on the current minute.
    updateNeeds(ada, 0, quenches * 60 - 1, mild, never);
    expect([stageOf(ada, 'food', fills * 60), stageOf(ada, 'water', 0)]).toEqual([0, 0]);
  });

  it('give the hours of sleep needed, and single hours rest as well as a night', () => {
    const ada = livedFor(20, 'casual');
    const hours = hoursToSleepOff(ada, 20 * 60);
    // 20 hours awake / 2.5 = 8.
    expect(hours).toBe(8);
    // The clock moves on with each hour slept, so that hour cancels out and the debt falls by 2.5:
    // 20, 17.5, 15, down to 0.
    for (let hour = 1; hour <= hours; hour++) sleptFor(ada, 1, (20 + hour) * 60);
    // Sleep begins to count somewhere above 16 and up to 17 hours awake; these two lines enclose
    // that limit.
    expect(hoursToSleepOff(ada, (28 + 16) * 60)).toBe(0);
    expect(hoursToSleepOff(ada, (28 + 17) * 60)).toBeGreaterThan(0);
  });

  it('grow in the cold and the heat, but not at a fire or in the shade', () => {
    const night = { ...mild, climate: CLIMATE.Mountains, winter: true, hour: 2, sheltered: false };
    expect(stageOf(livedFor(10, 'hard', night), 'cold', 600)).toBeGreaterThan(0);
    // The fire factor speeds up only drying and recovery, not the growth of exposure. The fire has
    // to work through the felt temperature.
    expect(stageOf(livedFor(10, 'hard', { ...night, byFire: true }), 'cold', 600)).toBe(0);
    const noon = { ...mild, climate: CLIMATE.Desert, hour: 14, sheltered: false };
    // Gives 1 for too hot, -1 for too cold and 0 for comfortable, the same signs that make
    // exposure grow towards heat or cold.
    const felt = (race: string, airs: WeatherExposure) => {
      const entity = testCharacter({}, race);
      return Math.sign(discomfort(entity, feltTemperature(entity, airs, 0)));
    };
    expect([felt('breton', noon), felt('duskelf', noon)]).toEqual([1, 0]);
    expect(felt('breton', { ...noon, shaded: true })).toBe(0);
    const frost = { ...mild, climate: CLIMATE.Mountains, hour: 2, sheltered: false };
    expect([felt('breton', frost), felt('nord', frost)]).toEqual([-1, 0]);
    expect(felt('breton', { ...mild, sheltered: false })).toBe(0);
  });

  it('a cloak is as warm under a name that the player gave it', () => {
    const ada = testCharacter();
    const cloak = makeByName('Plain Cloak');
    ada.items.push(cloak);
    equipItem(ada, cloak);
    const felt = () => feltTemperature(ada, { ...mild, winter: true, hour: 2, sheltered: false }, 0);
    const before = felt();
    // Renamed while worn: warmth must not depend on the name shown to the player.
    cloak.name = 'Grey Company';
    expect(felt()).toBe(before);
  });

  it('are met on a journey from the pack, while the food lasts', () => {
    const ada = testCharacter();
    ada.items = [{ ...makeByName('Bread'), stackCount: 2 }, makeByName('Bottle of Wine')];
    // The calls run from left to right on one pack. Two loaves cover the first two days, the next
    // three days go hungry, and the wine is left over.
    expect([eatOnTheRoad(ada, 2), eatOnTheRoad(ada, 3), ada.items.length]).toEqual([0, 3, 1]);
  });

  it('food spoils, but only the kinds that can', () => {
    // Any rule except `off` would do, since food does not age under that one.
    switches.needs = 'hard';
    const ada = testCharacter();
    ada.items = [makeByName('Bread'), makeByName('Dried Meat')];
    // Nine steps of a day age food as much as one step of nine days, because `spoil` counts the
    // multiples of `keeps` that were crossed. Dried meat has no such number and never gets a
    // stage.
    for (let day = 0; day < 9; day++) updateNeeds(ada, day * 1440, (day + 1) * 1440, mild, seededRandom(1));
    expect(ada.items.map(({ foodStage }) => foodStage)).toEqual([2, undefined]);
  });
});
