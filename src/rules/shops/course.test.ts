/*
 * Takes the same course twice, first with just enough room below the ceiling, then with too
 * little.
 */
import { expect, it } from 'vitest';
import { testCharacter } from '../testCharacter';
import { COURSE_DAYS, coursePrice, lessonTerms, takeCourse } from './services';

it("a course gives a point for each day, and is refused if the skill is near the trainer's limit", () => {
  const ada = testCharacter({ gold: 100_000 });
  const { ceiling } = lessonTerms(0, 10);
  ada.skills.Medical = ceiling - COURSE_DAYS;
  const price = coursePrice(ada, 'Medical', 10);
  expect([takeCourse(ada, 'Medical', 10), ada.skills.Medical, ada.gold]).toEqual([
    true,
    ceiling,
    100_000 - price,
  ]);
  // Room for one point is not enough for the whole course, so the gold still lacks only the first
  // price.
  ada.skills.Medical = ceiling - 1;
  expect([takeCourse(ada, 'Medical', 10), ada.skills.Medical, ada.gold]).toEqual([
    false,
    ceiling - 1,
    100_000 - price,
  ]);
});
