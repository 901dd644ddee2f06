import { expect, it } from 'vitest';
import { testCharacter } from '../testCharacter';
import { COURSE_DAYS, coursePrice, lessonTerms, takeCourse } from './services';

it('a course brings a point for each of its days, and nobody pays for what no trainer knows', () => {
  const ada = testCharacter({ gold: 100_000 });
  const { ceiling } = lessonTerms(0, 10);
  ada.skills.Medical = ceiling - COURSE_DAYS;
  const price = coursePrice(ada, 'Medical', 10);
  expect([takeCourse(ada, 'Medical', 10), ada.skills.Medical, ada.gold]).toEqual([
    true,
    ceiling,
    100_000 - price,
  ]);
  ada.skills.Medical = ceiling - 1;
  expect([takeCourse(ada, 'Medical', 10), ada.skills.Medical, ada.gold]).toEqual([
    false,
    ceiling - 1,
    100_000 - price,
  ]);
});
