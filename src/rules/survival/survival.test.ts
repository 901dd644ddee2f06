/*
 * Checks resting, the poison warning, the repair of the survival record, bandages and extra loot.
 * Rest is tested in three parts: the preview estimates from plain numbers, `recoverHour` changes
 * an entity, and `RestSession` only counts hours. The other tests often call a function repeatedly
 * on one entity or pack, so the order of their calls matters. Random draws are replaced by fixed
 * numbers to place results on either side of a limit.
 */
import { describe, expect, it } from 'vitest';
import { BUILDING } from '../../core/codes/places';
import { loadCharacter } from '../character/savedCharacter';
import { extraLoot, extraLootCount } from '../crafts/foragingLaw';
import type { Entity } from '../entity';
import { makeByName } from '../items/makeItem';
import { addEffect } from '../magic/activeEffects';
import { poisonWarning } from '../magic/poisons';
import { testCharacter } from '../testCharacter';
import { bandage } from './bandage';
import { recoverHour } from './recovery';
import { RestSession, restPreview } from './rest';
import { ensureSurvival } from './survivalRecord';

describe('a rest', () => {
  // Fatigue is above its maximum on purpose, and `maxMagicka` is missing, which makes the preview
  // return null for magicka.
  const tired = { health: 41, maxHealth: 100, fatigue: 130, maxFatigue: 100, magicka: 0 };

  it('has a preview that depends on the place and lowers nothing', () => {
    expect(restPreview(tired, { bed: true })).toEqual({
      health: { from: 41, to: 100 },
      fatigue: { from: 130, to: 130 },
      magicka: null,
    });
    // Half of the missing 59 is 29.5, and 70.5 rounds up to 71.
    expect(restPreview(tired, {})?.health).toEqual({ from: 41, to: 71 });
    // Missing current values count as 0, so half the rate gives half of each maximum.
    expect(restPreview({ maxHealth: 100, maxMagicka: 10 }, {})).toMatchObject({
      health: { to: 50 },
      magicka: { to: 5 },
    });
    expect(restPreview(null)).toBeNull();
  });

  it('of a night restores everything', () => {
    const ada = testCharacter({ health: 1, fatigue: 0, magicka: 0 });
    // The rate defaults to 1, so each hour restores an eighth of the maximum fatigue and magicka.
    for (let hour = 0; hour < 8; hour++) recoverHour(ada);
    expect([ada.health, ada.fatigue, ada.magicka]).toEqual([ada.maxHealth, ada.maxFatigue, ada.maxMagicka]);
  });

  it('heals more with a fortified endurance', () => {
    // Starts at 1 of 50 health so that neither run reaches the maximum, which would hide the
    // difference.
    const healed = (points: number) => {
      const ada = testCharacter({ health: 1, maxHealth: 50 });
      const fortified = { kind: 'fortify', stat: 'endurance', source: 'worn:1', name: '' } as const;
      addEffect(ada, { ...fortified, magnitude: points, minutesLeft: null });
      recoverHour(ada);
      return ada.health;
    };
    // 40 points of endurance are worth 4 health an hour. Everything else in the hourly rate is
    // equal in both runs and cancels out.
    expect(healed(40) - healed(0)).toBeCloseTo(4);
  });

  it.each([
    ['rest', 6, true],
    ['rest', 5, false],
    ['loiter', 8, false],
    ['meditate', 8, false],
  ] as const)('as %s of %i hours counts as a night: %j', (kind, hours, wasNight) => {
    // Six hours is the lowest count for a night. Waiting and meditating report 0 hours slept,
    // however long they last.
    const session = new RestSession(kind);
    for (let hour = 0; hour < hours; hour++) session.hourPassed();
    expect(session.wasNight).toBe(wasNight);
  });
});

it('warns before resting with a deadly poison, and does not revive the dead', () => {
  const ada = testCharacter({ health: 20 });
  const arsenic = {
    kind: 'continuousDamage',
    source: 'poison:1',
    name: 'Arsenic',
    target: 'health',
  } as const;
  // The numbers enclose the deadly limit: 1 × 24 is 24, more than the 20 health here but less than
  // the 25 of the copy below.
  addEffect(ada, { ...arsenic, magnitude: 1, minutesLeft: 24 });
  // 24 game minutes.
  expect(poisonWarning(ada)).toContain('2 minutes');
  expect(poisonWarning({ ...ada, health: 25 })).toBeNull();
  ada.health = 0;
  // Depends on the early return for the dead, because an hour of rest is otherwise worth at least
  // 1 health at the full rate.
  recoverHour(ada);
  expect(ada.health).toBe(0);
});

it('repairs the record of needs field by field', () => {
  // Starts without a record: `ensureSurvival` creates one, attaches it to the entity and returns
  // that same object, so changes to `fresh` below reach `ada`.
  const ada: Pick<Entity, 'survival'> = {};
  const fresh = ensureSurvival(ada, 500);
  expect([fresh.lastAte, fresh.awakeSince, ada.survival]).toEqual([500, 500, fresh]);
  const notes = { seen: true };
  Object.assign(fresh, { thirst: Number.NaN, wet: 7, notes });
  // The time passed in only fills gaps. The valid `lastAte` stays 500 although it is now 900,
  // while the broken thirst becomes 0.
  expect(ensureSurvival(ada, 900)).toMatchObject({ thirst: 0, wet: 7, lastAte: 500, notes });
  (ada as { survival: unknown }).survival = 3;
  // A value that is no record at all is replaced as a whole, so its times start now.
  expect(ensureSurvival(ada, 900).lastAte).toBe(900);
  // JSON drops the undefined `lastAte` but keeps `awakeSince` as null, so this covers both a
  // missing and an empty field.
  const saved = JSON.parse(
    JSON.stringify({ survival: { ...fresh, lastAte: undefined, awakeSince: null, wet: 3 } }),
  );
  const loaded = loadCharacter(saved)!;
  // Time 0 would mean no meal since the start of the game.
  expect(ensureSurvival(loaded, 900)).toMatchObject({ lastAte: 900, awakeSince: 900, wet: 3 });
});

it('a bandage heals once, and only if it is in the pack', () => {
  const bandages = { ...makeByName('Bandage'), stackCount: 2 };
  const ada = testCharacter({ health: 1, items: [bandages] });
  // Both calls finish before the pack is checked. They use up the stack of two, which removes the
  // item.
  const [first, second] = [bandage(bandages, ada.items, ada), bandage(bandages, ada.items, ada)];
  expect([first, ada.items]).toEqual([second, []]);
  const { health } = ada;
  // The caller still holds the `bandages` object, but it is no longer in the pack, so the result
  // is 0 healed instead of an error.
  expect([bandage(bandages, ada.items, ada), ada.health]).toEqual([{ kind: 'bandaged', healed: 0 }, health]);
  expect([health, bandage(bandages, ada.items, ada, false)]).toEqual([1 + 2 * first!.healed, null]);
});

// The last two columns are the expected count and the number of draws used. A general store gains
// an item from 0.5 upwards. In `House1` a first draw of 0.2 ends the matter, while 0.1 leads to a
// second draw; the palace makes both draws even with 0.2.
it.each<[string, number, number[], number, number]>([
  ['ShopShelves', BUILDING.PawnShop, [0.99], 0, 1],
  ['ShopShelves', BUILDING.GeneralStore, [0.5], 1, 1],
  ['ShopShelves', BUILDING.GeneralStore, [0.49], 0, 1],
  ['ShopShelves', BUILDING.Armorer, [0.99], 0, 0],
  ['HouseContainers', BUILDING.Palace, [0.2, 0.99], 0, 2],
  ['HouseContainers', BUILDING.House1, [0.2, 0.99], 0, 1],
  ['HouseContainers', BUILDING.House1, [0.1, 0.99], 1, 2],
  ['CorpseMarker', BUILDING.House1, [0], 0, 0],
])('%s of building %i: extra loot for the draws %j', (containerType, buildingType, draws, count, drawn) => {
  let used = 0;
  // Counts a draw even past the end of the list, so one too many shows up in `used`.
  const random = () => draws[used++] ?? 0;
  expect(extraLootCount({ containerType, buildingType }, random)).toEqual({ table: 'common', count });
  // The number of draws matters as well as the result: an extra one would shift whatever a shared
  // random source gives next.
  expect(used).toBe(drawn);
});

it('the additional goods of a general store are from the common table', () => {
  const fill = { containerType: 'ShopShelves', buildingType: BUILDING.GeneralStore };
  // 0.99 is above the 0.5 that a general store needs for its one additional item.
  expect(extraLoot(fill, () => 0.99).map(({ name }) => name)).toEqual(['Rope']);
});
