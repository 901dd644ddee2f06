/*
 * Checks both kinds of question: one that asks several features in a listed order, and one with a
 * single answering feature.
 */
import { describe, expect, it } from 'vitest';
import { answeredBy, query } from './query';

describe('questions between features', () => {
  it('are answered in the listed order, and later features are called only when needed', () => {
    const called: string[] = [];
    const rumour = query<[town: string], string>()('raids', 'quest', 'weather');
    const say = (who: string, answer: string | null) => () => {
      called.push(who);
      return answer;
    };
    // Registered in another order than listed, to show that only the list decides.
    rumour.answer('weather', say('weather', 'fine weather'));
    rumour.answer('raids', say('raids', null));
    rumour.answer('quest', say('quest', 'a letter'));
    expect(rumour.first('Dunfield')).toBe('a letter');
    expect(called).toEqual(['raids', 'quest']);
    // The null from 'raids' is left out.
    expect(rumour.all('Dunfield')).toEqual(['a letter', 'fine weather']);
  });

  it('refuse a name that is not listed, and a second answer under one name', () => {
    const door = query<[], 'open'>()('owner', 'giant');
    door.answer('owner', () => null);
    expect(() => door.answer('owner', () => 'open')).toThrow(/owner/);
    // @ts-expect-error: misspelt
    door.answer('gaint', () => 'open');
    // The misspelt name is refused only by the type check. At run time its answer is stored, but
    // never asked, because the name is not in the order.
    expect(door.first()).toBeNull();

    const pace = answeredBy<[], number>()('riding');
    // Called before anyone has answered, so it throws.
    expect(pace).toThrow(/riding/);
    pace.answer('riding', () => 2);
    expect(pace()).toBe(2);
    expect(() => pace.answer('riding', () => 3)).toThrow(/riding/);
  });
});
