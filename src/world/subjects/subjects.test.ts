/*
 * Checks that the required answers are tested as a whole, and that a question is named by subject
 * and name until answered.
 */
import { expect, it } from 'vitest';
import { Subjects } from './subjects';

it('the start fails and names the question if a required answer is missing', () => {
  const subjects = new Subjects();
  const isMissing = (name: string) => expect(() => subjects.checkAnswers()).toThrow(name);
  isMissing('mount.pace');
  subjects.mount.pace.answer('riding', () => 1);
  // Other questions are still open, so the check may throw; only this name must be gone from the
  // message.
  expect(() => subjects.checkAnswers()).not.toThrow('mount.pace');
});
