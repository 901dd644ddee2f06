/*
 * Checks the default keys, the names shown for keys, the storing and staging of the player's
 * changes, and the counting of wheel notches. Tests of stored keys pass their own memory storage,
 * which also bypasses the cache in `readBindings`. The language, the key labels, the device in use
 * and the page's own bindings are shared by the whole module, so a test that changes one of them
 * has to put it back for the tests after it.
 */
import { describe, expect, it } from 'vitest';
import german from '../../../data/strings/de.csv?raw';
import { readStringTable } from '../../text/stringTable';
import { setLanguage } from '../../text/textManager';
import { memoryStorage } from '../pageStorage';
import { clashesWithAction, clashesWithFeature, featureKeys, NO_KEY } from '../settings/featureKeys';
import { modCatalogue } from '../settings/modSettings';
import { ACTIONS, DEFAULT_KEYS } from './actions';
import { comboOf, readBindings, readKeys, storeBindings } from './bindings';
import {
  buttonText,
  keybindCarryNotes,
  keyCodeForToken,
  MODIFIERS,
  replacePromptRows,
  shortcutKeyText,
} from './controlsConfig';
import { Input, input } from './input';
import { readKeyLabels } from './keyLabels';
import { keyOf, keysOf } from './keyOf';
import {
  bindingHolders,
  canShareKey,
  createUnsavedKeybinds,
  stagedDefaults,
  stageReplace,
  stageShare,
} from './unsavedKeybinds';
import { WheelNotches } from './wheelNotches';

it('no two actions that can be available together have the same default key', () => {
  // Gamepad buttons are left out; only the two keyboard and mouse slots are compared.
  const taken = Object.values(DEFAULT_KEYS).flatMap(({ primary, secondary }) => [primary, secondary]);
  // Without this, any two empty slots would count as the same key.
  const codes = taken.filter((code) => code !== null);
  // Leaves every repeated code, so a failure prints the keys concerned. `mayShare` is not asked
  // here: even a pair that may share a key must have different defaults.
  expect(codes.filter((code, place) => codes.indexOf(code) !== place)).toEqual([]);

  // Features bring their own default keys, which come from the catalogue of settings and not from
  // `DEFAULT_KEYS`.
  const keys = featureKeys().map((key) => ({
    ...key,
    code: modCatalogue[key.mod]!.keys[key.setting]!.initial,
  }));
  // Features without a key would otherwise all match each other.
  const given = keys.filter(({ code }) => code !== NO_KEY);
  // Each feature key is compared with all actions and with all feature keys, itself included, so
  // `clashesWithFeature` must be false for a key and itself.
  const clashes = given.flatMap((key) => [
    ...ACTIONS.filter((action) => {
      const { primary, secondary } = DEFAULT_KEYS[action];
      // The same code is not enough for a clash: `clashesWithAction` must also say that the two
      // get in each other's way.
      return [primary, secondary].includes(key.code as string) && clashesWithAction(key, action);
    }),
    ...given.filter((other) => other.code === key.code && clashesWithFeature(key, other)),
  ]);
  expect(clashes).toEqual([]);
});

describe('names of keys', () => {
  // The columns are the code, the short name and the long name. Short names have at most 14
  // characters: "Launch Application1" has 19, so 13 are kept and the ellipsis is the last one.
  // Combinations are built from short names in both columns and are not cut as a whole.
  it.each([
    [null, 'NONE', 'NONE'],
    ['Digit7', '7', '7'],
    ['Numpad0', 'KPAD0', 'KPAD0'],
    ['NumpadAdd', 'KPAD+', 'KPAD+'],
    ['KeyQ', 'Q', 'Q'],
    ['ArrowUp', 'Up', 'Up'],
    ['F6', 'F6', 'F6'],
    ['ShiftLeft', 'L Shift', 'Left Shift'],
    [comboOf('KeyA', 'KeyB'), 'A + B', 'A + B'],
    ['LaunchApplication1', 'Launch Applic…', 'Launch Application1'],
  ])('%s is %s, in a sentence %s', (code, short, long) => {
    expect([buttonText(code), buttonText(code, true)]).toEqual([short, long]);
  });

  it("follow the player's keyboard", async () => {
    // Pairs the letters by position, so `KeyY` gets the label "z" while `KeyQ` to `KeyT` keep
    // their own. Inside this test, the name hides the imported German texts.
    const german = new Map([...'qwertz'].map((label, at) => [`Key${'QWERTY'[at]}`, label]));
    await readKeyLabels({
      keyboard: {
        getLayoutMap: async () => new Map([...german, ['KeyZ', 'y'], ['Minus', 'ß'], ['Backquote', '`']]),
      },
    });
    // `Backquote` keeps its two signs although the keyboard reports only one. `Comma` is not in
    // the layout and falls back to the printed sign.
    expect(['KeyY', 'KeyZ', 'Minus', 'Backquote', 'Comma'].map((code) => buttonText(code))).toEqual([
      'Z',
      'Y',
      'ß',
      '` ~',
      ',',
    ]);
    // A character token means the key that types the character, not the key at its place on an
    // English keyboard: here "y" is typed with `KeyZ`.
    expect(keyCodeForToken('char:y')).toBe('KeyZ');
    // A browser without a keyboard layout clears the labels, which would otherwise stay for the
    // following tests.
    await readKeyLabels({});
    expect([buttonText('KeyY'), keyCodeForToken('char:y')]).toEqual(['Y', 'KeyY']);
  });

  // A side is named only if exactly one of its two flags is set: 1 + 2 reads "LeftCtrl", but 1 + 2
  // + 4 reads "Ctrl". Alt comes before Shift whatever the order of the flags here. In the last row
  // the general Alt flag is missing, so the side flag alone has no effect.
  it.each([
    [MODIFIERS.Ctrl | MODIFIERS.LeftCtrl, 'KeyS', 'LeftCtrl-KeyS'],
    [MODIFIERS.Ctrl | MODIFIERS.LeftCtrl | MODIFIERS.RightCtrl, 'KeyS', 'Ctrl-KeyS'],
    [MODIFIERS.Shift | MODIFIERS.RightShift | MODIFIERS.Alt, null, 'Alt-RightShift-None'],
    [MODIFIERS.LeftAlt, 'KeyS', 'KeyS'],
  ])('the modifiers %i with %s read %s', (modifiers, code, text) => {
    expect(shortcutKeyText({ modifiers, code })).toBe(text);
  });

  // Only single letters, digits and the space are accepted after `char:`. Tokens without an entry
  // of their own are returned unchanged; `toString` makes sure that the lookup does not find what
  // every object inherits.
  it.each([
    ['char:q', 'KeyQ'],
    ['char:5', 'Digit5'],
    ['char: ', 'Space'],
    ['char:?', null],
    ['char:ab', null],
    ['back', 'Escape'],
    ['F6', 'F6'],
    ['char', 'char'],
    ['toString', 'toString'],
    [7, null],
  ])('the token %j means %s', (token, code) => expect(keyCodeForToken(token)).toBe(code));

  it('texts for a key that is already in use', () => {
    const jump = { action: 'jump', primary: false } as const;
    // The only holder is the action itself, so the question is about moving the key to the other
    // slot, not about taking it away.
    expect(replacePromptRows('jump', 'KeyJ', [jump])).toEqual([
      "J is already Jump's secondary key.",
      'Make it the primary key instead?',
    ]);
    const others = [
      { action: 'run', primary: true } as const,
      jump,
      { action: 'rest', primary: true } as const,
    ];
    // With several holders the text lists all of them, and marks those that use the key in their
    // secondary slot.
    expect(replacePromptRows('crouch', 'PageUp', others)).toEqual([
      'Page Up is used by Run, Jump (secondary), and Rest.',
      'Give it to Crouch instead?',
    ]);
  });

  it('keys and the question about them are in the language of the game', () => {
    setLanguage('de', { table: readStringTable(german) });
    const holders = [{ action: 'activate', primary: true } as const];
    const rows = replacePromptRows('jump', 'Mouse0', holders);
    const combo = buttonText(comboOf('ShiftLeft', 'KeyK'));
    // Switched back before the expectations, so that a failure does not leave the following tests
    // in German.
    setLanguage('en');
    expect(combo).toBe('Umschalt links + K');
    expect(rows).toEqual(['Maus links ist schon belegt: Benutzen.', 'Stattdessen für Springen nutzen?']);
  });

  it('texts for lost keys come before those for kept ones', () => {
    const lost = [{ action: 'rest', code: 'KeyR', holder: 'run' } as const];
    // Without a holder, the note speaks of "another key" instead of naming an action.
    const kept = [{ action: 'jump', code: 'Space', holder: null } as const];
    expect(keybindCarryNotes({ lost, kept })).toEqual([
      "Rest has no key: R is Run's. Set one in Controls.",
      "Jump stays on its new key: Space is another key's. Change it in Controls.",
    ]);
    // The filter goes by the action that lost or kept its key, not by the holder, and applies to
    // both lists.
    expect(keybindCarryNotes({ lost, kept }, (action) => action === 'jump')).toHaveLength(1);
  });
});

describe('changing keys', () => {
  it('takes a key from other actions, or shares it if both are never available together', () => {
    const unsaved = createUnsavedKeybinds(DEFAULT_KEYS);
    const holders = bindingHolders(unsaved, 'Space');
    expect(holders).toEqual([{ action: 'jump', primary: true }]);
    // Jumping and floating up are a pair in `NEVER_TOGETHER`; running has no such partner.
    expect([canShareKey('floatUp', holders), canShareKey('run', holders)]).toEqual([true, false]);
    stageShare(unsaved, 'floatUp', 'Space');
    expect(bindingHolders(unsaved, 'Space')).toHaveLength(2);
    // From here on changes go to the secondary slot, so `run` gets Space there, and both earlier
    // holders lose it.
    unsaved.usingPrimary = false;
    stageReplace(unsaved, 'run', 'Space', bindingHolders(unsaved, 'Space'));
    expect(bindingHolders(unsaved, 'Space')).toEqual([{ action: 'run', primary: false }]);
    // Going back to the defaults resets the keys but not the choice of the slot.
    expect(stagedDefaults(unsaved)).toEqual({ bindings: DEFAULT_KEYS, usingPrimary: false });
  });

  it("stores only the player's changes, and ignores damaged entries", () => {
    const storage = memoryStorage();
    // `null` is a choice of the player, the removal of a key. It must be stored, because a missing
    // slot means the default.
    const changed = { ...DEFAULT_KEYS, rest: { ...DEFAULT_KEYS.rest, primary: null } };
    storeBindings(changed, storage);
    expect(storage.getItem('corvel.keybinds')).toBe('{"rest":{"primary":null}}');
    expect(readBindings(storage)).toEqual(changed);
    // A number instead of slots, a list instead of a code, and a name that is no action: each is
    // skipped on its own, so the defaults remain.
    const damaged = memoryStorage([['corvel.keybinds', '{"rest":7,"jump":{"primary":["x"]},"gone":null}']]);
    expect(readBindings(damaged)).toEqual(DEFAULT_KEYS);
  });

  it('the player keeps a key that is also the default of a new action', () => {
    // `KeyM` is the default of `automap`, which therefore loses it to `rest`. Space is the default
    // of `jump`, which keeps it, because `floatUp` may share it.
    const storage = memoryStorage([
      ['corvel.keybinds', '{"rest":{"primary":"KeyM"},"floatUp":{"primary":"Space"}}'],
    ]);
    const { bindings, lost } = readKeys(storage);
    expect(lost).toEqual([{ action: 'automap', code: 'KeyM', holder: 'rest' }]);
    expect([bindings.automap.primary, bindings.jump.primary]).toEqual([null, 'Space']);
  });
});

it('Escape first puts away a held item, and only the next press opens the menu', () => {
  const own = new Input();
  let holds = true;
  // The handler returns whether it used the key press. It would return false if it were asked
  // again at 1010, so the expected true shows that the first answer is repeated.
  own.onEscape(() => {
    const had = holds;
    holds = false;
    return had;
  });
  // The second call is the same key press, reported by the released pointer.
  expect([own.escape(1000), own.escape(1010), own.escape(2000)]).toEqual([true, true, false]);
});

// One row for each step of the search: a button, a direction of the stick, a way through the menu,
// and the keyboard's key if the menu has no button for the action either.
it.each([
  ['jump', 'A'],
  ['moveLeft', 'LS ←'],
  ['rest', 'Menu › Rest'],
  ['switchHand', 'H'],
] as const)('with a gamepad the key of %s is %s', (action, name) => {
  input.use('pad');
  expect(keyOf(action)).toBe(name);
  input.use('keys');
});

it('a stick that does all of several actions is named once', () => {
  const ways = ['moveForwards', 'moveLeft'] as const;
  input.use('pad');
  const onPad = [keysOf(ways), keysOf([...ways, 'jump'])];
  input.use('keys');
  // The stick is named as a whole only if nothing else is asked for; together with `jump`, each
  // direction is named.
  expect([...onPad, keysOf(ways)]).toEqual([['LS'], ['LS ↑', 'LS ←', 'A'], ['W', 'A']]);
});

it('an action whose key the player has given away is named by its way in the menu', () => {
  // Without a storage argument this changes the page's own bindings and drops their cached copy,
  // which is what `keyOf` has to notice.
  storeBindings({ ...DEFAULT_KEYS, rest: { ...DEFAULT_KEYS.rest, primary: null } });
  const names = (['rest', 'jump'] as const).map(keyOf);
  storeBindings(DEFAULT_KEYS);
  expect(names).toEqual(['Esc › Rest', 'Space']);
});

// The numbers are the turns, the pixels per turn, the milliseconds between turns and the expected
// notches. Five turns of a mouse are five notches even at 4 pixels each, while 40 small turns of a
// touchpad, 320 pixels in all, are only four.
it.each([
  ['a mouse', 5, 100, 20, 5],
  ['a slow mouse on a Mac', 5, 4, 100, 5],
  ['a touchpad', 40, 8, 16, 4],
  ['a touchpad to the side', 40, 0, 16, 0],
])('counts the notches of %s: %i turns of %i pixels', (_, turns, deltaY, everyMs, wanted) => {
  const wheel = new WheelNotches();
  const notches = Array.from({ length: turns }, (_, at) =>
    wheel.turn({ deltaMode: 0, deltaX: 0, deltaY, shiftKey: false, timeStamp: at * everyMs }),
  );
  expect(notches.filter((notch) => notch !== 0)).toHaveLength(wanted);
});

it('a wheel that a Mac turns to the side counts, too', () => {
  const turn = { deltaMode: 0, deltaX: 100, deltaY: 0, timeStamp: 0 };
  // With Shift held, the sideways distance counts as a normal turn; without it, it is a real
  // movement to the side. Each call has its own counter, so nothing carries over.
  expect(new WheelNotches().turn({ ...turn, shiftKey: true })).toBe(1);
  expect(new WheelNotches().turn({ ...turn, shiftKey: false })).toBe(0);
});
