/*
 * Replays sequences of events through the launcher's state machine and checks what follows from
 * the last state. `after` starts from `initialState` and feeds each event to `reduce`; the tables
 * then compare the update status, `canPlay` and `nextStep`, or the setup card that `viewOf` makes.
 * The remaining tests call the helpers for refusals, news, versions and direct start with plain
 * values. No clock, disk or network is involved, so a timeout is just another event.
 */
import { expect, test } from 'vitest';
import { newsFrom } from '../updates/patchNotes';
import {
  canPlay,
  directPlay,
  type InitialOptions,
  initialState,
  installAttemptFor,
  justUpdated,
  type LauncherEvent,
  nextStep,
  reduce,
} from './launcherState';
import { newsView, notKelth2Detail, viewOf } from './launcherView';

const FOLDER = '/games/KELTH2';
const FIND = { dir: FOLDER, source: 'steam' } as const;
/**
 * The folder counts as checked, so setup is `ready` at once and only the update check, which
 * starts as `checking`, still holds Play back.
 */
const READY: InitialOptions = { current: '1.2.0', checkEnabled: true, kelth2Dir: FOLDER };
/**
 * Without a folder, setup starts as `looking`, so the next step is `detect` until a `found` event
 * arrives.
 */
const FIRST: InitialOptions = { ...READY, kelth2Dir: null };
/**
 * The transport has to be given, because `initialState` falls back to `notice`, which never
 * downloads by itself.
 */
const UPDATER: InitialOptions = { ...READY, transport: 'updater' };
const FOUND: LauncherEvent = { type: 'check-available', version: '1.3.0', download: 'https://here' };

/**
 * A bare string stands for an event without further fields. The cast hides missing fields from the
 * type check, so events that need data, such as `found`, have to be written as objects.
 */
function after(options: InitialOptions, ...events: (LauncherEvent | LauncherEvent['type'])[]) {
  return events.reduce(
    (state, event) => reduce(state, typeof event === 'string' ? ({ type: event } as LauncherEvent) : event),
    initialState(options),
  );
}

/** Options and events, then the expected update status, whether Play is enabled, and the next step. */
test.each([
  ['a late answer is still used', READY, ['check-timeout', 'check-none'], 'current', true, 'wait'],
  ['a notice does not disable Play', READY, [FOUND], 'notice', true, 'wait'],
  ['a download disables Play', UPDATER, [FOUND], 'downloading', false, 'wait'],
  ['Play can be chosen during a download', UPDATER, [FOUND, 'play-now'], 'background', false, 'launch'],
  [
    'an update found after Play is not installed',
    READY,
    ['check-none', 'play', FOUND],
    'current',
    false,
    'launch',
  ],
  ['a complete download is installed', UPDATER, [FOUND, 'downloaded'], 'installing', false, 'install'],
  [
    'a version whose install failed is not tried again',
    { ...UPDATER, installFailedFor: '1.3.0' },
    [FOUND, 'downloaded'],
    'stuck',
    true,
    'wait',
  ],
  [
    'an install waits for the choice of the game files',
    { ...FIRST, transport: 'updater' },
    [FOUND, 'downloaded'],
    'installing',
    false,
    'detect',
  ],
  [
    'an install waits until the player has chosen a folder',
    { ...FIRST, transport: 'updater' },
    [FOUND, 'downloaded', { type: 'found', found: [FIND], searching: false }],
    'installing',
    false,
    'wait',
  ],
  [
    'a game update needs no install',
    READY,
    [{ type: 'game-available', version: '1.3.0' }, 'downloaded'],
    'downloading',
    false,
    'wait',
  ],
  [
    "a release that follows a broken download of the game's files is installed",
    UPDATER,
    [{ type: 'game-available', version: '1.2.1' }, 'download-failed', FOUND, 'downloaded'],
    'installing',
    false,
    'install',
  ],
  [
    'an applied game update enables Play',
    READY,
    [
      { type: 'game-available', version: '1.3.0' },
      { type: 'game-applied', version: '1.3.0' },
    ],
    'current',
    true,
    'wait',
  ],
  [
    'after a failed game update the installer is checked',
    READY,
    [{ type: 'game-available', version: '1.3.0' }, 'game-failed'],
    'checking',
    false,
    'wait',
  ],
] as [string, InitialOptions, (LauncherEvent | LauncherEvent['type'])[], string, boolean, string][])(
  '%s',
  (_, options, events, status, playable, step) => {
    const state = after(options, ...events);
    // For example, a download followed by `play-now` goes to `background`, which no longer holds
    // Play, so the launch is requested at once. `canPlay` is then false, because a launch is
    // already pending, and the next step is `launch`. In the row with the failed install, 1.3.0 is
    // not above the failed 1.3.0, so the status is `stuck`, which leaves Play enabled.
    expect([state.update.status, canPlay(state), nextStep(state)]).toEqual([status, playable, step]);
  },
);

/** The card on the first run: events, then the expected title and the button for Enter. */
test.each([
  ['a running search', [], 'Looking for your Corvelline files', undefined],
  ['one find', [{ type: 'found', found: [FIND], searching: false }], 'Found your Corvelline files', 'find'],
  [
    'a late find',
    [
      { type: 'found', found: [], searching: true },
      { type: 'found-more', found: FIND },
      { type: 'found-more', found: FIND },
    ],
    'Found your Corvelline files',
    'find',
  ],
  [
    'a search without a find',
    [{ type: 'found', found: [], searching: false }],
    'Where is Corvelline?',
    'choose-folder',
  ],
  [
    'a rejected folder',
    [
      { type: 'found', found: [FIND], searching: false },
      { type: 'picked-bad', missing: ['MAPS.QBA'] },
    ],
    'That folder is not a whole KELTH2',
    'choose-folder',
  ],
  [
    'a rejected folder of a player who also has a province',
    [
      { type: 'found', found: [], searching: false },
      { type: 'picked-bad', missing: null },
    ],
    'That folder is not a whole KELTH2',
    'choose-folder',
    '/province',
  ],
  [
    'an unreachable saved folder',
    [
      { type: 'saved-judged', unreadable: true },
      { type: 'found', found: [], searching: false },
    ],
    'Your Corvelline folder cannot be reached',
    'retry-saved',
  ],
] as [string, LauncherEvent[], string, string | undefined, string?][])(
  'the card for %s',
  (_, events, title, primary, province = '') => {
    // `saved-judged` has an effect only while setup is `checking`, and setup starts that way only
    // with a saved folder. Rows with this event therefore need `savedDir`.
    const hasSaved = events.some(({ type }) => type === 'saved-judged');
    const options = { ...FIRST, province: province || null, ...(hasSaved ? { savedDir: FOLDER } : {}) };
    const { panel, setup } = viewOf(after(options, ...events));
    expect([panel, setup?.title]).toEqual(['setup', title]);
    // A marked find takes precedence over the marked action. While the search runs there is
    // neither, so the result is undefined.
    const marked = setup?.found.some((find) => find.primary)
      ? 'find'
      : setup?.actions.find((one) => one.primary)?.id;
    expect(marked).toBe(primary);
  },
);

test('reducing a state does not change the original', () => {
  // `picked` would replace the status, the folder and the list of finds, so a change made in place
  // would show in the comparison.
  const state = after(FIRST, { type: 'found', found: [FIND], searching: true });
  const before = structuredClone(state);
  // The result is dropped on purpose; only the state passed in matters here.
  reduce(state, { type: 'picked', dir: FOLDER });
  expect(state).toEqual(before);
});

test.each([
  [{ late: true, unreadable: true }, 'It did not answer in time'],
  [{ missing: ['MAPS.QBA', 'TEXT.RSC'], cut: true }, 'It has no MAPS.QBA, TEXT.RSC.'],
  [{ cut: true }, 'It holds too many folders'],
  [{}, 'It holds no Corvelline files.'],
])('the reason for rejecting a folder is explained: %j', (refusal, words) => {
  // Rows without `missing` get null, since the spread that follows replaces it only where a row
  // has its own. The second row shows that missing names are reported even if the search was cut.
  const { missing, ...rest } = { missing: null, ...refusal };
  expect(notKelth2Detail(missing, rest)).toContain(words);
});

test('news is sorted by version, without generated lists and empty entries', () => {
  const release = (version: string, body: string, more = {}) => ({
    tag_name: `app-v${version}`,
    body,
    ...more,
  });
  // The older release comes first in the input, so the expected order proves the sorting. A
  // comparison as text would put 0.9.9 above 0.10.0.
  const items = newsFrom([
    release('0.9.9', 'Fixes and improvements.'),
    release('0.10.0', 'Ships\r\n\r\n## What’s Changed\r\n* a merge', {
      name: ' Update 0.0.4 ',
      published_at: '2026-09-29T14:03:11Z',
    }),
    release('0.11.0', 'A draft', { draft: true }),
    { tag_name: 'site-v9.0.0', body: 'no release of the game' },
    null,
  ]);
  // The draft, the tag with another prefix and the null entry are left out.
  expect(items.map(({ version }) => version)).toEqual(['0.10.0', '0.9.9']);
  const view = newsView(initialState({ current: '0.10.0', lastPlayed: '0.9.9', news: items }));
  // Only the release after the last played version is listed. Its text ends before the generated
  // heading, and the update number comes from the release's name.
  expect(view.items).toEqual([
    { version: '0.10.0', date: '29 Sep 2026', text: 'Ships', badge: 'new', update: '0.0.4' },
  ]);
});

test('versions are compared by number, and invalid ones are never newer', () => {
  // The middle numbers decide: 10 is greater than 9.
  expect(justUpdated(initialState({ current: '0.10.0', lastPlayed: '0.9.9' }))).toBe(true);
  expect(justUpdated(initialState({ current: '0.10.0-beta', lastPlayed: '0.9.9' }))).toBe(false);
  // The attempted 1.4.0 is still newer than the running 1.3.9, so the install failed and the
  // record is kept. In the next case both are equal, so it is dropped.
  expect(installAttemptFor({ version: '1.4.0' }, '1.3.9')).toEqual({ failed: '1.4.0', keep: true });
  expect(installAttemptFor({ version: '1.4.0' }, '1.4.0')).toEqual({ failed: null, keep: false });
  // An empty path does not count as a folder, so the choice to pick files in the game decides and
  // gives an empty string.
  expect(directPlay(['--play'], { kelth2Path: '', kelth2InGame: true })).toBe('');
  // The switch must match a whole argument; a longer word that begins with it does not start the
  // game.
  expect(directPlay(['--played'], { kelth2Path: FOLDER })).toBeNull();
});
