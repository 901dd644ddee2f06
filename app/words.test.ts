/*
 * Checks the translation of the shell's texts from three sides: single sentences, the tables in
 * `data/shell`, and everything that the shell can show. For the last one, a shell is started on a
 * fake runtime, and its menus, questions and launcher views are collected and translated into
 * Russian. Text that still has Latin words after the names are removed counts as untranslated. A
 * new launcher state or group of texts is covered only if it is added to `launcherViews` or to the
 * list in the last test.
 */
import { mkdtempSync, readdirSync, readFileSync } from 'node:fs';
import os from 'node:os';
import path from 'node:path';
import { afterEach, expect, test } from 'vitest';
import { initialState, type LauncherState } from './lib/launcherState';
import { PAGE_WORDS, viewOf } from './lib/launcherView';
import * as dialogs from './lib/shellDialogs';
import { startShell } from './main/start';
import news from './news.json';
import { PICKER_WORDS } from './runtime/browser/browserRuntime';
import { menuView } from './runtime/browser/overlay';
import { FakeRuntime } from './runtime/fakeRuntime';
import { START_PROBLEMS } from './runtime/startError';
import { UPDATE_BOXES } from './updates/boxes';
import type { Notices } from './updates/notices';
import { speak, translated } from './words';

const { UNLOAD_ASK } = dialogs;

// The language is state of the words module, so without this it would carry over into the next
// test.
afterEach(() => speak('en'));

// The rows cover regional codes, a sentence with a variable part, a path that must stay as it is,
// a text with its button label, and an unsupported language that falls back to English.
test.each([
  ['de-AT', 'Leave the game?', 'Das Spiel verlassen?'],
  ['de', 'Restart to Update (v1.2.3)', 'Für das Update neu starten (v1.2.3)'],
  ['nn-NO', 'Stay', 'Bli'],
  ['zh-TW', 'Version 2.0.0 is out', '2.0.0 版已推出'],
  ['de', '/home/Play/KELTH2', '/home/Play/KELTH2'],
  [
    'de',
    'Still looking on slower drives - they are added here if they turn up. Later',
    'Auf langsameren Laufwerken wird noch gesucht; was auftaucht, kommt hier dazu. Später',
  ],
  ['eo', 'Leave the game?', 'Leave the game?'],
])('in %s, %j is translated as %j', (language, english, text) => {
  speak(language);
  // The number and the null show that values other than text pass through unchanged.
  expect(translated({ list: [english, 3, null] })).toEqual({ list: [text, 3, null] });
});

test('translated questions keep the order of their buttons, and all languages have the same sentences', () => {
  speak('fr');
  expect(translated(UNLOAD_ASK)).toMatchObject({ buttons: ['Quitter', 'Rester'], defaultId: 1 });
  const shapes = readdirSync('data/shell').map((file) => {
    const table = JSON.parse(readFileSync(`data/shell/${file}`, 'utf8')) as Record<string, string>;
    // Sorted, because a translation may put its variable parts in another order. A sentence with
    // `{version}` whose translation lacks it gives '{version}' against '', and its line ends in
    // false.
    const names = (text: string) =>
      text
        .match(/\{\w+\}/g)
        ?.sort()
        .join() ?? '';
    return Object.entries(table).map(([english, text]) => `${english} ${names(text) === names(english)}`);
  });
  // One distinct list means that all files have the same sentences in the same order. As that
  // would also hold if all shared a mistake, the next line looks for false itself.
  expect(new Set(shapes.map((shape) => shape.join('\n'))).size).toBe(1);
  expect(shapes[0]?.filter((line) => line.endsWith('false'))).toEqual([]);
});

/** Not translated: names, keys and formats. */
const NAMES =
  /CVO Zuvuvu|The Osselwyn II|CorvellineGameFiles\.zip|Corvelline|CVU|CORV\/CORVEL|kelth2|GitHub|Steam|GOG|Chrom\w+|Edge|Mac|<[^>]*>|\{\w+\}|F10|Ctrl\+R|Alt\+Enter|OK|RemoteDebuggingAllowed|sudo|v(?=\d)/gi;

/** Fields that the page uses but does not show. */
const CODES = new Set(['id', 'arg', 'type', 'panel', 'badge']);

/**
 * Yields views for combinations of states, so that sentences which appear only in rare ones are
 * collected too.
 */
function* launcherViews(): Generator<unknown> {
  const none = initialState({ current: '1.1.1', hasService: true });
  const found = [{ dir: '/1', source: 'folder' } as const, { dir: '/2', source: 'cvu' } as const];
  // Lays the given fields over the initial ones of each part: `{ update: { status: 'current' } }`
  // changes the status and keeps the other update fields.
  const part = (state: Partial<Record<keyof LauncherState, object>>) =>
    Object.fromEntries(Object.entries(state).map(([key, own]) => [key, { ...none[key as 'setup'], ...own }]));
  const update = { version: '2.2.2', total: 3e6 };
  const updates = [
    'skipped',
    'checking',
    'current',
    'offline',
    'downloading',
    'background',
    'installing',
  ] as const;
  for (const status of [...updates, 'failed', 'stuck', 'notice'] as const)
    for (const kind of ['game', null])
      for (const setup of ['ready', 'none'])
        yield viewOf({ ...none, ...part({ update: { ...update, status, kind }, setup: { status: setup } }) });
  // The loop above has a fixed total and no `needed`, so the unknown size and the lack of space
  // get views of their own.
  yield viewOf({ ...none, ...part({ update: { ...update, status: 'downloading', total: 0 } }) });
  yield viewOf({ ...none, ...part({ update: { ...update, status: 'failed', needed: 1e6 } }) });
  yield viewOf({ ...none, lastPlayed: '1.0.0', ...part({ update: { status: 'current' } }) });
  for (const status of ['loading', 'failed', 'off', 'ready'])
    yield viewOf({ ...none, ...part({ news: { status }, setup: { status: 'skipped' } }) });
  const refusals = [{ unreadable: true }, { missing: ['3', '4'] }, { late: true }, { cut: true }, {}];
  // 2 platforms, 3 lists of finds, 5 refusals, 4 statuses and 2 saved folders make 240 views.
  for (const platform of ['darwin', 'linux'])
    for (const finds of [[], found.slice(1), found])
      for (const refusal of refusals)
        for (const status of ['looking', 'found', 'none', 'bad'])
          for (const saved of [null, { dir: '/5', missing: null, unreadable: false, ...refusal }]) {
            const setup = { ...refusal, status, saved, found: finds, searching: true, province: '/6' };
            yield viewOf({ ...none, platform, ...part({ setup }) });
          }
}

test('every text of the launcher, menus, questions and updates is translated', async () => {
  const runtime = new FakeRuntime();
  const root = mkdtempSync(path.join(os.tmpdir(), 'corvel-words-'));
  // A temporary data folder and a loopback address keep the test apart from the player's files and
  // from a real release service.
  const env = { CORVEL_USER_DATA: root, CORVEL_RELEASE_SERVICE: 'http://127.0.0.1:9' };
  const shell = await startShell(runtime, { env });
  const { notes } = shell!.updates as unknown as { notes: Notices };
  // The menu has its restart and download entries only while these two notices are set.
  notes.setReady({ version: '1.1.1', game: true });
  notes.setManual({ version: '1.1.1', download: '' });
  // Russian is written in Cyrillic, so Latin words that remain stand out.
  speak('ru');
  const { KEPT_FILES: _, ...asked } = dialogs;
  const boxes = [
    ...Object.values(UPDATE_BOXES),
    ...Object.values(asked),
    ...Object.values(START_PROBLEMS),
  ].map((box) =>
    typeof box === 'function' ? (box as (...args: string[]) => unknown)('1.1.1', '0.0.0') : box,
  );
  const said = [
    ...launcherViews(),
    PAGE_WORDS,
    PICKER_WORDS,
    menuView(runtime.menus),
    ...boxes,
    ...news.items,
  ];
  // Collects texts at any depth. Numbers and null have no entries and add nothing, and the fields
  // in CODES are skipped with all that they contain.
  const texts = (value: unknown): string[] =>
    typeof value === 'string'
      ? [value]
      : Object.entries(value ?? {}).flatMap(([key, part]) => (CODES.has(key) ? [] : texts(part)));
  const words = new Set(said.flatMap((one) => texts(translated(one))));
  // Two Latin letters in a row are taken as an English word; single letters pass.
  expect([...words].filter((text) => /[a-z]{2}/i.test(text.replace(NAMES, '')))).toEqual([]);
});
