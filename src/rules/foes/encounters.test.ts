import { expect, it } from 'vitest';
import { DUNGEON } from '../../core/codes/places';
import { seededRandom } from '../../core/random';
import { meetFoe, meetMaster } from './encounters';

const KINDS = Object.entries(DUNGEON);
const LEVELS = [1, 6, 15, 25];

it('lets a beginner meet those who belong to the place, and no stronger than one can bear', () => {
  const met = KINDS.map(([name, place]) => {
    const random = seededRandom(place + 1);
    const foes = Array.from({ length: 60 }, (_, at) => meetFoe(place, 1, random, at / 60));
    const strongest = Math.max(...foes.map(({ level }) => level));
    const strangers = foes.filter(({ careerIndex }) => careerIndex === 0 || careerIndex === 3).length;
    return { name, strongest, mostlyRats: strangers > foes.length * 0.7 };
  });
  expect(met.filter(({ strongest, mostlyRats }) => strongest > 6 || mostlyRats)).toEqual([]);
});

it('puts whoever rules a dungeon above its visitor, at any level', () => {
  const below = KINDS.flatMap(([name, place]) =>
    LEVELS.filter((level) => (meetMaster(place, level, seededRandom(level))?.level ?? 0) <= level).map(
      (level) => `${name} at ${level}`,
    ),
  );
  expect(below).toEqual([]);
});
