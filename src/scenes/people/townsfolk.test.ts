import { expect, test } from 'vitest';
import { SOUND } from '../../core/codes/sounds';
import type { Stage } from '../stage';
import { petThing } from './townsfolk';

test('a dog barks at a player who uses it, and a cat mews', () => {
  const heard: unknown[] = [];
  const stage = { services: { playAt: (sound: number) => heard.push(sound) } } as unknown as Stage;
  for (const kind of ['dog', 'cat'] as const) petThing(stage, kind, { animalName: () => kind }).use();
  expect(heard).toEqual([SOUND.BarkLoud, SOUND.MeowLoud]);
});
