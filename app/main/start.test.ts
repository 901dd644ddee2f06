/*
 * These tests run the real startup on a fake runtime, with a new temporary folder as the storage
 * root. A test first writes the config and sets up the runtime, because startup reads both, and
 * only then calls `start`. After that it plays the part of the pages and the system by raising
 * window events. It checks the results in the open windows, the served folder, the message boxes
 * and the config on the disk. Tests about deadlines install fake timers before the shell starts,
 * so that its timers can be moved forward by hand.
 */
import {
  copyFileSync,
  cpSync,
  existsSync,
  mkdirSync,
  mkdtempSync,
  readFileSync,
  rmSync,
  symlinkSync,
  writeFileSync,
} from 'node:fs';
import os from 'node:os';
import path from 'node:path';
import { beforeEach, expect, test, vi } from 'vitest';
import { REQUIRED_KELTH2 } from '../../src/core/shell';
import { ReleaseServer } from '../../tools/drive/releaseServer';
import type { LauncherView } from '../lib/launcherView';
import { FakeRuntime, FakeWindow } from '../runtime/fakeRuntime';
import type { Preparation } from './preparation';
import { handleCorvel } from './scheme';
import { startShell } from './start';

/**
 * Storage root of the current test and parent of its folders. It is new for each test, so no
 * config or window position carries over.
 */
let root = '';
/**
 * A data folder that passes the check. Its files are empty and have lower-case names, whatever
 * case the required list uses.
 */
let whole = '';
beforeEach(() => {
  root = mkdtempSync(path.join(os.tmpdir(), 'corvel-start-'));
  whole = path.join(root, 'KELTH2');
  mkdirSync(whole);
  for (const file of REQUIRED_KELTH2) writeFileSync(path.join(whole, file.toLowerCase()), '');
});

/**
 * A function, because `root` is set only in `beforeEach`. A constant would be computed when the
 * module loads, before the folder exists.
 */
const configFile = () => path.join(root, 'config.json');
/**
 * Reads the disk at each call, so a test sees what was really written and not what the shell holds
 * in memory.
 */
const config = (): Record<string, unknown> => JSON.parse(readFileSync(configFile(), 'utf8'));
/**
 * Replaces the whole file. It has to run before `start`, which loads the config.
 */
const keep = (value: object) => writeFileSync(configFile(), JSON.stringify(value));

/**
 * Starts the shell and returns handles to it. `launcher` is looked up once, after startup: if the
 * game opened directly it is undefined, `act` does nothing and `view` throws. The reference
 * remains usable after the window closes.
 */
async function start(
  runtime: FakeRuntime,
  env: Readonly<Record<string, string>> = {},
  preparation: Preparation | null = null,
) {
  // `CORVEL_USER_DATA` comes after the spread, so `env` cannot direct a test to another storage
  // root.
  const shell = await startShell(runtime, { env: { ...env, CORVEL_USER_DATA: root }, preparation });
  if (!shell) throw new Error('no shell');
  const launcher = runtime.windows.find(({ kind }) => kind === 'launcher');
  /** What the page would show. It requests its view when it loads. */
  const view = (): LauncherView => {
    // The shell answers this message by sending a view before the call returns, so the last
    // message sent is the current state.
    launcher?.options.events.message?.('view');
    const last = launcher?.sent.at(-1) as { view: LauncherView } | undefined;
    if (!last) throw new Error('no view');
    return last.view;
  };
  // Does what a button in the launcher's page does. It does not wait for the work it triggers, so
  // tests follow it with `vi.waitFor`.
  const act = (action: string, arg: unknown = null) => launcher?.options.events.message?.({ action, arg });
  return { shell, launcher, view, act };
}

const kinds = (runtime: FakeRuntime) => runtime.windows.map(({ kind }) => kind);

// The configs are functions because this table is built before `beforeEach` sets `root` and
// `whole`. In the second case the game opens with no folder served, so `served.dir` stays null. In
// the last one the folder fails its check, and the launcher opens in spite of `--play`.
test.each([
  ['with a whole folder plays at once', () => ({ kelth2Path: whole }), 'game', true],
  ['with the own picker chosen plays without one', () => ({ kelth2InGame: true }), 'game', false],
  ['without a folder asks', () => ({}), 'launcher', false],
  ['with a folder that is gone asks', () => ({ kelth2Path: path.join(root, 'gone') }), 'launcher', false],
] as const)('starting with --play %s', async (_, kept, kind, serves) => {
  keep(kept());
  const runtime = new FakeRuntime(['--play']);
  const { shell } = await start(runtime);
  expect(kinds(runtime)).toEqual([kind]);
  expect(shell.served.dir).toBe(serves ? whole : null);
});

test('a drive that does not respond does not delay the window, and the card names the folder', async () => {
  vi.useFakeTimers();
  const asleep = path.join(root, 'asleep');
  keep({ kelth2Path: asleep });
  const runtime = new FakeRuntime();
  runtime.hanging.add(asleep);
  const { view } = await start(runtime);
  // No fake time has passed yet, so the check of the folder is still open while the launcher
  // already shows its news.
  expect(view().panel).toBe('news');
  await vi.advanceTimersByTimeAsync(5000);
  expect(view().setup).toMatchObject({ title: 'Your Corvelline folder cannot be reached' });
  vi.useRealTimers();
});

test('a saved folder whose drive was asleep is used as soon as the search finds it', async () => {
  vi.useFakeTimers();
  keep({ kelth2Path: whole });
  const runtime = new FakeRuntime();
  runtime.hanging.add(whole);
  // The search returns the same folder whose check hangs. Without this entry nothing would make
  // the folder playable after the deadline.
  runtime.finds.push({ dir: whole, source: 'steam' });
  const { shell, view } = await start(runtime);
  await vi.advanceTimersByTimeAsync(5000);
  expect([view().play.enabled, shell.served.dir]).toEqual([true, whole]);
  vi.useRealTimers();
});

test('Play shows the game before the launcher closes, and a second start is reported to the running one', async () => {
  keep({ kelth2Path: whole });
  const runtime = new FakeRuntime();
  const { shell, launcher, act, view } = await start(runtime);
  await vi.waitFor(() => expect(view().play.enabled).toBe(true));
  act('play');
  await vi.waitFor(() => expect(shell.gameWindow).not.toBeNull());
  // The running version is 0.3.0, so this start only focuses a window. 0.4.0 below is newer and
  // also brings up the message box. Both focus the launcher although a game window exists, because
  // the launcher comes first while it is open.
  runtime.started?.secondStart('0.3.0');
  expect([launcher?.focused, runtime.boxes]).toEqual([1, []]);
  runtime.started?.secondStart('0.4.0');
  expect([launcher?.focused, runtime.boxes[0]?.message]).toEqual([2, 'Close this window to play v0.4.0']);
  const game = shell.gameWindow as FakeWindow;
  // Only the first paint closes the launcher. The game window is open by then, so the application
  // does not quit.
  game.options.events.firstPaint?.();
  expect(kinds(runtime)).toEqual(['game']);
  expect(runtime.hasQuit).toBe(false);
  expect(config()).toMatchObject({ lastPlayed: '0.3.0', launcherSeen: true, kelth2Path: whole });
});

test('closing the launcher while it loads ends the application without an error', async () => {
  const runtime = new FakeRuntime();
  // Applies to one call only, the load of the launcher. The window closes first and then the load
  // rejects, and `start` must still resolve.
  vi.spyOn(FakeWindow.prototype, 'load').mockImplementationOnce(async function (this: FakeWindow) {
    this.close();
    throw new Error('closed while its page loaded');
  });
  await start(runtime);
  expect(runtime.hasQuit).toBe(true);
});

test('on a Mac the application stays without a window, and makes way for the next start', async () => {
  keep({ kelth2Path: whole });
  const runtime = new FakeRuntime(['--play']);
  Object.assign(runtime.facts, { platform: 'darwin' });
  runtime.hanging.add(whole);
  vi.useFakeTimers();
  // Not awaited, since the check of the hanging folder ends only when the fake time moves. The
  // call has already run as far as `runtime.start`, so `started` can be used on the next line.
  const starting = start(runtime);
  // The saved folder is still being checked.
  expect(runtime.started?.secondStart('0.3.0')).toBe(true);
  await vi.advanceTimersByTimeAsync(5000);
  const { launcher } = await starting;
  vi.useRealTimers();
  launcher?.close();
  expect([kinds(runtime), runtime.hasQuit]).toEqual([[], false]);
  // The elements are evaluated in order, so `hasQuit` is read after the second start. That start
  // returns false here because the last window has closed. During the check above no window had
  // been open yet, so it returned true.
  expect([runtime.started?.secondStart('0.3.0'), runtime.hasQuit]).toEqual([false, true]);
});

test.each(['launcher', 'game'] as const)('closing the %s while the game loads ends both', async (closed) => {
  keep({ kelth2Path: whole });
  const runtime = new FakeRuntime();
  const { shell, launcher, act, view } = await start(runtime);
  await vi.waitFor(() => expect(view().play.enabled).toBe(true));
  act('play');
  await vi.waitFor(() => expect(shell.gameWindow).not.toBeNull());
  // The first paint is never raised, so both windows are still open when one of them closes.
  (closed === 'game' ? (shell.gameWindow as FakeWindow) : launcher)?.close();
  expect([kinds(runtime), runtime.hasQuit]).toEqual([[], true]);
});

test('a game that crashes before it is visible restarts, and the launcher still closes for it', async () => {
  keep({ kelth2Path: whole });
  const runtime = new FakeRuntime();
  const { shell, act, view } = await start(runtime);
  await vi.waitFor(() => expect(view().play.enabled).toBe(true));
  act('play');
  await vi.waitFor(() => expect(shell.gameWindow).not.toBeNull());
  const first = shell.gameWindow as FakeWindow;
  // The shared world keeps its saves itself, and takes them from the device.
  first.options.events.ask?.('set', 'corvel.realm.ada', '{}');
  first.options.events.ask?.('remove', 'corvel.realm.ada', '');
  first.options.events.failed?.('process');
  // `gameWindow` may be null between the crash and the restart. The fallback to `first` makes that
  // count as not yet restarted.
  await vi.waitFor(() => expect(shell.gameWindow ?? first).not.toBe(first));
  expect(runtime.boxes[0]).toMatchObject({
    message: 'The game has stopped',
    detail: expect.stringContaining('Your last save is of'),
  });
  (shell.gameWindow as FakeWindow).options.events.firstPaint?.();
  expect(kinds(runtime)).toEqual(['game']);
});

test('if the game window cannot open, an error is shown and the process ends, so that later starts work', async () => {
  keep({ kelth2Path: whole });
  const runtime = new FakeRuntime(['--play']);
  runtime.noWindow = new Error('no screen');
  await start(runtime);
  await vi.waitFor(() => expect(runtime.hasQuit).toBe(true));
  expect(runtime.boxes[0]).toMatchObject({
    message: 'The game window could not be opened',
    detail: 'no screen',
  });
});

test('a folder chosen for the game is saved, and the stored copy of the old one is marked for clearing', async () => {
  keep({ kelth2InGame: true, theirs: 1 });
  const runtime = new FakeRuntime();
  const { shell, act, view } = await start(runtime);
  // The parent of the data folder is picked, and the shell settles on `whole` inside it.
  runtime.picked = root;
  act('choose-folder');
  await vi.waitFor(() => expect(view().options.files.path).toBe(whole));
  expect(shell.served.dir).toBe(whole);
  // An exact comparison: `kelth2InGame` must be gone, while the unknown key `theirs` must survive
  // the change.
  expect(config()).toEqual({ theirs: 1, launcherSeen: true, kelth2Path: whole, kelth2IngestClear: true });

  const other = path.join(root, 'other');
  cpSync(whole, other, { recursive: true });
  runtime.picked = other;
  act('choose-folder');
  await vi.waitFor(() => expect(config()).toMatchObject({ kelth2Path: other, kelth2Before: whole }));

  // An empty folder is refused with a message box, and the folder chosen before stays in use.
  runtime.picked = path.join(root, 'nothing');
  mkdirSync(runtime.picked);
  act('choose-folder');
  await vi.waitFor(() => expect(runtime.boxes).toHaveLength(1));
  expect(shell.served.dir).toBe(other);
});

/** A copy that includes a province. */
function withProvince(args: readonly string[] = []) {
  // The province must be in place before `start`, because the shell looks for it once, when its
  // parts are created.
  const runtime = new FakeRuntime(args);
  const province = path.join(runtime.facts.appFolder, 'province');
  cpSync(whole, province, { recursive: true });
  return { runtime, province };
}

test('one press on the included province starts the game, even during an update check', async () => {
  const service = new ReleaseServer();
  // The delay keeps the update check open long enough to see the disabled Play button. The game
  // then opens without a second press.
  service.faultsFor = () => ({ delayMs: 200 });
  const env = { CORVEL_RELEASE_SERVICE: await service.listen() };
  const { runtime, province } = withProvince();
  const { shell, act, view } = await start(runtime, env);
  act('use-province');
  await vi.waitFor(() => expect(view().options.files.path).toBe(province));
  expect([view().status, view().play.enabled]).toEqual(['Checking for updates', false]);
  await vi.waitFor(() => expect(shell.gameWindow).not.toBeNull());
  service.close();
});

test('a player who chose to pick files in the game can switch to the included province permanently', async () => {
  keep({ kelth2InGame: true });
  const { runtime, province } = withProvince(['--play']);
  const { shell } = await start(runtime);
  const ask = (runtime.windows[0] as FakeWindow).options.events.ask!;
  expect(JSON.parse(ask('start', '', '')!)).toMatchObject({ province: true });
  ask('province', '', '');
  expect([shell.served.dir, shell.config.kelth2Path]).toEqual([province, province]);
  expect(config()).not.toHaveProperty('kelth2InGame');
});

test('while the game is being built, the launcher shows the progress; then the game starts', async () => {
  const province = path.join(root, 'province');
  keep({ kelth2Path: province });
  // Placeholders. The promise below sets `finish` at once, and `progress` becomes the shell's
  // listener when the shell calls `listen`.
  let [progress, finish] = [(_share: number) => {}, () => {}];
  const done = new Promise<void>((resolve) => {
    finish = resolve;
  });
  const listen = (listener: typeof progress) => {
    progress = listener;
  };
  const { shell, view } = await start(new FakeRuntime(['--play']), {}, { listen, done });
  // 0.425 is 42.5 percent and must appear as 42, not 43. The launcher opens despite `--play`,
  // because a preparation always leads there.
  progress(0.425);
  expect(view()).toMatchObject({ panel: 'news', progress: { label: '42 %' }, play: { enabled: false } });
  // The files must be complete before `finish`, since the game starts from this folder once the
  // preparation is done.
  cpSync(whole, province, { recursive: true });
  finish();
  await vi.waitFor(() => expect(shell.gameWindow).not.toBeNull());
  expect(shell.served.dir).toBe(province);
});

test('a build does not change the page that is open, only the next one', async () => {
  keep({ kelth2InGame: true });
  const runtime = new FakeRuntime(['--play']);
  const link = path.join(runtime.facts.appFolder, 'dist');
  // Copies the current build under a new name, adds a part, and points the `dist` link at the
  // copy. The earlier build stays on the disk, so an open page can still load from it.
  const publish = (build: string) => {
    cpSync(link, path.join(root, build), { recursive: true, dereference: true });
    writeFileSync(path.join(root, build, 'part.js'), '');
    rmSync(link, { recursive: true });
    symlinkSync(path.join(root, build), link, 'junction');
  };
  publish('first');
  const { shell } = await start(runtime);
  const part = () => handleCorvel(shell, 'corvel://game/part.js');
  publish('second');
  expect(part()).toMatchObject({ file: path.join(root, 'first', 'part.js') });
  // The reload requests a new document, and only then does the shell move to the folder behind the
  // link.
  await shell.gameWindow?.reload();
  expect(part()).toMatchObject({ file: path.join(root, 'second', 'part.js') });
});

test('the launcher shows the notes that came with this copy before those loaded earlier', async () => {
  keep({ updateCheck: false });
  const runtime = new FakeRuntime();
  const write = (folder: string, ...versions: string[]) =>
    writeFileSync(
      path.join(folder, 'news.json'),
      JSON.stringify({ items: versions.map((version) => ({ version, text: `Notes of ${version}` })) }),
    );
  write(root, '0.2.0', '0.1.0');
  write(runtime.facts.appFolder, '0.3.0', '0.2.0');
  const { view } = await start(runtime);
  // Version 0.2.0 is in both files but must be listed once.
  expect(view().news.items.map(({ version }) => version)).toEqual(['0.3.0', '0.2.0', '0.1.0']);
});

test('the launcher opens where it was at the last start', async () => {
  const place = { left: 203, top: 84, width: 960, height: 600, state: 'normal' } as const;
  const first = await start(new FakeRuntime());
  first.launcher?.options.events.placed?.(place);
  // A new runtime on the same storage root, so the position has to come from what the first start
  // saved.
  const second = await start(new FakeRuntime());
  expect(second.launcher?.options.place).toEqual(place);
});

test('a launcher button opens only known addresses', async () => {
  const runtime = new FakeRuntime();
  const { act } = await start(runtime);
  // `toString` and `__proto__` exist on every plain object, so a simple property lookup would find
  // something for them. Only the last key may open an address.
  for (const key of ['https://example.org', 'toString', '__proto__', null, 'gog']) act('open', key);
  expect(runtime.opened).toEqual([expect.stringContaining('gog.com')]);
});

test('a damaged config is backed up and replaced; an unreadable one is not replaced', async () => {
  writeFileSync(configFile(), '{"kelth2Path": "/ga');
  const { shell } = await start(new FakeRuntime());
  expect(readFileSync(`${configFile()}.bad`, 'utf8')).toBe('{"kelth2Path": "/ga');
  // Nothing is recovered from the cut-off file: the new config holds only what this start wrote.
  expect(config()).toEqual({ launcherSeen: true });

  const warn = vi.spyOn(console, 'warn').mockImplementation(() => {});
  copyFileSync(configFile(), `${configFile()}.kept`);
  rmSync(configFile());
  // A folder in its place cannot be read as a file.
  mkdirSync(configFile());
  // The write fails because a folder has the file's name. `change` must not throw, but warn and
  // leave the folder there.
  shell.config.change({ updateCheck: false });
  expect(warn).toHaveBeenCalledWith(expect.stringContaining('[shell] config write failed:'));
  expect(existsSync(configFile())).toBe(true);
  warn.mockRestore();
});
