/*
 * Draws foes with seeded random sources and checks their levels, kinds and health, so a result
 * changes only when the tables or the rules do. The dungeon tests go through each type in DUNGEON,
 * and two of them collect offenders in a list that must stay empty, so a failure shows which place
 * broke the rule.
 */
import { expect, it } from 'vitest';
import { FOE } from '../../core/codes/foes';
import { DUNGEON } from '../../core/codes/places';
import { seededRandom } from '../../core/random';
import { createFoe } from './createFoe';
import { createRaider, drawAnyFoe, drawFoe, drawMaster } from './encounters';
import { grownForce, growthTo } from './foeTable';

const KINDS = Object.entries(DUNGEON);
const LEVELS = [1, 6, 15, 25];

it('a beginner meets foes that belong to the place and are not too strong', () => {
  const met = KINDS.map(([name, place]) => {
    const random = seededRandom(place + 1);
    // Depth runs from 0 at the entrance to 59/60, so one sample covers the whole length of a
    // place.
    const foes = Array.from({ length: 60 }, (_, at) => drawFoe(place, 1, random, at / 60));
    const strongest = Math.max(...foes.map(({ level }) => level));
    const strangers = foes.filter(({ careerIndex }) => careerIndex === 0 || careerIndex === 3).length;
    return { name, strongest, mostlyRats: strangers > foes.length * 0.7 };
  });
  expect(met.filter(({ strongest, mostlyRats }) => strongest > 6 || mostlyRats)).toEqual([]);
});

it("the master of a dungeon is above the player's level", () => {
  // A place without a master counts as level 0, so it is listed as a failure too.
  const below = KINDS.flatMap(([name, place]) =>
    LEVELS.filter((level) => (drawMaster(place, level, seededRandom(level))?.level ?? 0) <= level).map(
      (level) => `${name} at ${level}`,
    ),
  );
  expect(below).toEqual([]);
});

it("where any foe may appear, they match the player's level, and rare kinds are among them", () => {
  const kindsOf = (meet: typeof drawFoe, place: number) => {
    const random = seededRandom(place + 5);
    return new Set(Array.from({ length: 200 }, () => meet(place, 12, random).careerIndex)).size;
  };
  // More than two kinds per place on average; a single place may have fewer.
  const varied = KINDS.reduce((sum, [, place]) => sum + kindsOf(drawAnyFoe, place), 0);
  expect(varied).toBeGreaterThan(KINDS.length * 2);
  const beginners = KINDS.map(([, place]) => drawAnyFoe(place, 1, seededRandom(place)).level);
  expect(Math.max(...beginners)).toBeLessThan(8);
});

it('orcs and giants of camps and raids grow with strong players, rats do not', () => {
  const levelsAt = (level: number) =>
    [FOE.Orc, FOE.Giant, FOE.GiantRat].map((id) => createRaider(id, level, seededRandom(1)).level);
  // At player level 5 the target is 5 - 8 = -3, so growth stays 1 and the orc keeps its own 5. At
  // 25 the target is 17, which orc and giant both reach.
  expect([levelsAt(5), levelsAt(25)]).toEqual([
    [5, 11, 1],
    [17, 17, 1],
  ]);
});

it('a creature that grows to a level gets its health and damage, not more', () => {
  const grown = (id: number) => createFoe(id, 22, seededRandom(1), growthTo(id, 22));
  const spider = grown(FOE.Spider);
  const vampire = grown(FOE.AncientVampire);
  expect([spider.level, vampire.level]).toEqual([22, 22]);
  expect(spider.maxHealth).toBeLessThan(vampire.maxHealth * 1.2);
  // A spider's blow does 3 or 4 points, an ancient vampire's up to 25.
  expect(4 * grownForce(spider)).toBeLessThan(25);
});
