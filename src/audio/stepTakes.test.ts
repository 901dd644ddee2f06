/*
 * Checks how clips rotate across sounds that were added together, and how quality selects among
 * them.
 */
import { expect, it } from 'vitest';
import { StepTakes } from './stepTakes';

it('recordings of a step take turns, in the quality that the player has chosen', () => {
  const takes = new StepTakes<string>();
  for (const clip of ['a', 'b', 'c']) takes.add({ sounds: [5, 6], isLowQuality: false }, clip);
  takes.add({ sounds: [5, 6], isLowQuality: true }, 'old');
  const play = (sound: number, old: boolean) => takes.next(sound, old)?.clip;
  // Sounds 5 and 6 share one list, so alternating between them advances a single rotation.
  expect([5, 6, 5, 6].map((sound) => play(sound, false))).toEqual(['a', 'b', 'c', 'a']);
  // The only low-quality clip repeats; 7 was never added.
  expect([play(6, true), play(6, true), play(7, true)]).toEqual(['old', 'old', undefined]);
});
