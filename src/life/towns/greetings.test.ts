/*
 * Checks which groups of greeting texts a person draws from, given their look, job, place and the
 * weather. Each case overrides a few fields of a neutral meeting; the keys from `greetingsFor` are
 * cut down to group names and compared as sets, so neither their order nor the threefold listing
 * matters.
 */
import { expect, test } from 'vitest';
import { greetingsFor, type Meeting } from './greetings';

/**
 * Mood 2 and hour 12 select no texts of their own, but the null standing adds the stranger group
 * unless a case sets it.
 */
const AT_NOON: Meeting = {
  look: 'northWomanA',
  job: 'hand',
  isVisitor: false,
  where: 'street',
  isRural: false,
  mood: 2,
  standing: null,
  hour: 12,
  fall: null,
};

/** The groups of texts that somebody chooses from. */
const groupsOf = (meeting: Partial<Meeting>) =>
  new Set(
    greetingsFor({ ...AT_NOON, ...meeting }, () => 0.9).map((key) =>
      key.replace('talk.greet.', '').replace(/\.\d+$/, ''),
    ),
  );

// The fixed random value 0.9 fails the 0.5 chance of the 'known' texts, so acquaintances still use
// their voice.
test.each<[who: string, meeting: Partial<Meeting>, groups: string[]]>([
  ['a worker in the snow', { fall: 'snow' }, ['worker', 'worker.snow', 'worker.stranger']],
  ['a worker in a shop while it snows', { fall: 'snow', where: 'indoors' }, ['worker', 'worker.stranger']],
  ['a worker who knows the player', { standing: 'known' }, ['worker']],
  [
    'a smith at work',
    { look: 'smithMan', job: 'keeper', where: 'indoors', fall: 'snow' },
    ['smith', 'smith.snow'],
  ],
  ['a smith at home', { look: 'smithMan', where: 'home', hour: 22 }, ['home', 'home.night']],
  ['a scholar who serves at an inn', { look: 'scholarMan', where: 'indoors', standing: 'known' }, ['worker']],
  ['a farmer in a city', { look: 'farmerMan', standing: 'known' }, ['worker']],
  ['a sailor on the quay', { look: 'sailorMan', job: null, standing: 'known' }, ['worker']],
  ['a stallkeeper', { look: 'farmerWoman', job: null, keepsStall: true, standing: 'known' }, ['stallkeeper']],
  ['a witch at her coven', { look: 'witch', job: null, fall: 'rain' }, ['witch', 'witch.rain']],
])('%s speaks of what is true there', (_, meeting, groups) => {
  expect(groupsOf(meeting)).toEqual(new Set(groups));
});
