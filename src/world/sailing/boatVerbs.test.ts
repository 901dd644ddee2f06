/*
 * Checks each answer of pressBoatVerb in turn; say and activate write to one shared list, so an
 * empty list proves that neither ran.
 */
import { expect, it } from 'vitest';
import { pressBoatVerb } from './boatVerbs';

/**
 * The flag has a model but no row, which gives 'none'.
 */
type Verb = 'helm' | 'chest' | 'flag';

it.each<readonly [string, Verb, number, ReturnType<typeof pressBoatVerb>, readonly unknown[]]>([
  ['out of reach', 'helm', 6, 'far', []],
  ['that she does not have', 'flag', 3, 'none', []],
  ['that is disabled', 'helm', 3, 'refused', ['First the deck']],
  ['within reach', 'chest', 5, 'pressed', ['opens hull chest 5 use']],
])('a part %s', (_, verb, distance, answer, done) => {
  const seen: string[] = [];
  // Distance 5 equals the reach and still counts, and the chest's own mode 'use' wins over
  // 'steal'.
  const pressed = pressBoatVerb<Verb, string, string, string, string>({
    distance,
    reach: 5,
    rows: [{ id: 'helm', disabled: true, why: 'First the deck' }, { id: 'chest' }],
    verb,
    boxes: { helm: { part: 'wheel' }, chest: { part: 'chest', mode: 'use' } },
    at: [0, 0, 0],
    models: { helm: 'steers', chest: 'opens', flag: 'strikes' },
    hit: 'hull',
    mode: 'steal',
    say: (text) => seen.push(text),
    posOf: () => [0, 0, 0],
    aimed: ({ part }) => part,
    activate: (...all) => seen.push(all.join(' ')),
  });
  expect([pressed, seen]).toEqual([answer, done]);
});
