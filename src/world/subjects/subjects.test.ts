import { expect, it } from 'vitest';
import { Subjects } from './subjects';

it('a world in which a required answer is missing does not start, and says which', () => {
  const subjects = new Subjects();
  const isMissing = (name: string) => expect(() => subjects.checkAnswers()).toThrow(name);
  isMissing('mount.pace');
  subjects.mount.pace.answer('riding', () => 1);
  expect(() => subjects.checkAnswers()).not.toThrow('mount.pace');
});
