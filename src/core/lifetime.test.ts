/*
 * Checks that a lifetime runs its end callbacks once, and that work finishing after the end
 * neither delivers its result nor raises its error.
 */
import { expect, it } from 'vitest';
import { Lifetime } from './lifetime';

it('ends once, calls the latest callback first, and ends its parts', () => {
  const done: string[] = [];
  const note = (what: string) => () => void done.push(what);
  const life = new Lifetime();
  life.onEnd(note('first'));
  const [short, long] = [life.part(), life.part()];
  short.onEnd(note('short'));
  long.onEnd(note('long'));
  short.end();
  life.end();
  life.end();
  life.onEnd(note('late'));
  expect(done).toEqual(['short', 'long', 'first', 'late']);
  // A part made after the end is over at once, because `onEnd` calls its callback immediately.
  expect([life.part().over, long.over]).toEqual([true, true]);
});

it('after() passes on a result or an error only if the lifetime has not ended', async () => {
  const life = new Lifetime();
  const used: number[] = [];
  const use = (value: number) => void used.push(value);
  await life.after(Promise.resolve(1), use);
  await expect(life.after(Promise.reject(new Error('no file')), use)).rejects.toThrow('no file');
  // Both promises are settled already, but `after` resumes in a microtask, so the synchronous
  // `end()` below still comes first.
  const late = [life.after(Promise.resolve(2), use), life.after(Promise.reject(new Error('no file')), use)];
  life.end();
  await Promise.all(late);
  expect(used).toEqual([1]);
});
