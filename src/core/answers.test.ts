/*
 * Checks that `Answers` goes by rank instead of joining order and stops at the first answer, and
 * that a second claim to one rank or one hook throws.
 */
import { describe, expect, it } from 'vitest';
import { Answers, answeredOnce } from './answers';

describe('questions to several features', () => {
  it('goes by what matters, whoever joined first, and asks nobody before their turn', () => {
    const asked: string[] = [];
    const rumour = new Answers<[town: string], string>();
    const say = (who: string, answer: string | null) => () => {
      asked.push(who);
      return answer;
    };
    rumour.add('usual', say('anybody', 'fine weather'));
    rumour.add('danger', say('raids', null));
    rumour.add('quest', say('quests', 'a letter'));
    expect(rumour.ask('Dunfield')).toBe('a letter');
    // This has to come before the `each` below, which asks all three again and adds to `asked`.
    expect(asked).toEqual(['raids', 'quests']);
    expect([...rumour.each('Dunfield')]).toEqual(['a letter', 'fine weather']);
  });

  it('refuses a second answer of one rank, and a second hand on what one feature answers', () => {
    const door = new Answers<[], 'open'>();
    door.add('own', () => null);
    expect(() => door.add('own', () => 'open')).toThrow(/own/);

    class Hooks {
      pace = () => 1;
      constructor() {
        // Runs after the field above is set: `answeredOnce` finds only members that the object
        // itself already has.
        answeredOnce(this);
      }
    }
    const hooks = new Hooks();
    hooks.pace = () => 2;
    expect(hooks.pace()).toBe(2);
    expect(() => {
      hooks.pace = () => 3;
    }).toThrow(/pace/);
  });
});
