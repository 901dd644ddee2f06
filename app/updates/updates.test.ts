/*
 * Runs the whole shell on a fake runtime against a local release server, and checks which game
 * version a player would get and what the launcher, menu and boxes say. A test sets the server's
 * releases and faults first, because `start` may begin a check at once. It then acts through
 * window messages and menu clicks and waits with `soon` for the result. The folder `root` lasts
 * for one test, so a second `start` in the same test behaves like the next launch of the same
 * copy. Updates of the application itself go through `PlayedUpdater`, whose events the test sends
 * by hand.
 */
import { generateKeyPairSync } from 'node:crypto';
import { existsSync, mkdtempSync, readFileSync, writeFileSync } from 'node:fs';
import os from 'node:os';
import path from 'node:path';
import { gunzipSync, gzipSync } from 'node:zlib';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { type Release, ReleaseServer } from '../../tools/drive/releaseServer';
import { packFiles, seedOf } from '../../tools/release/pack';
import type { Faults } from '../../tools/release/service';
import type { LauncherView } from '../lib/launcherView';
import type { Shell } from '../main/shell';
import { startShell } from '../main/start';
import { FakeRuntime, type FakeWindow } from '../runtime/fakeRuntime';
import type { MenuItem, Updater, UpdaterEvents } from '../runtime/runtime';
import { GAME_ENTRY, GAME_PACK } from './gameFormat';
import { NoRoomError } from './gameStaging';
import { DOWNLOAD_FILES } from './releaseFiles';

/**
 * The shell digest of the copy under test. A release with the same value can be installed as game
 * files; one with another value, such as 64 times "b", needs a new application.
 */
const SHELL = 'a'.repeat(64);
/** Random bytes do not compress, so the pack is longer than one chunk of a response. */
function noise(seed: number): Uint8Array {
  // The same seed gives the same bytes, so files written to disk match a seed or pack that is made
  // from a separate call.
  let state = seed;
  return Uint8Array.from({ length: 60_000 }, () => {
    // The state stays below 2^31, so the product is at most about 2.4e15. That is below 2^53, and
    // the arithmetic stays exact.
    state = (state * 1_103_515 + 12_345) % 2 ** 31;
    // The shift leaves a value of up to 32,767, of which the `Uint8Array` keeps the low eight
    // bits.
    return state >> 16;
  });
}

/**
 * The entry page names its version, which is how `page` tells the versions apart. The noise
 * depends on the middle number alone: 0.4.0 and 0.5.0 differ in `a.bin`, but 0.4.0 and 0.4.1 would
 * not.
 */
const pagesOf = (version: string) =>
  new Map([
    [GAME_ENTRY, new TextEncoder().encode(`the game v${version}`)],
    ['a.bin', noise(Number(version.split('.')[1]))],
  ]);

/**
 * A different `update` gives the same version another manifest, and so another digest. The
 * installer can be three bytes long because the tests compare its link and not its content.
 */
function releaseOf(version: string, shell = SHELL, update = ''): Release {
  const { manifest, pack } = packFiles(pagesOf(version), { version, shell, update });
  const files = new Map([
    [GAME_PACK.manifest, manifest],
    [GAME_PACK.pack, pack],
    [DOWNLOAD_FILES.linux, new Uint8Array(3)],
  ]);
  return { version, body: `What ${version} brings`, files };
}

/** A long timeout, because the machine may be busy. */
const soon = (check: () => void) => vi.waitFor(check, { timeout: 20_000 });

let root = '';
let server: ReleaseServer;
beforeEach(async () => {
  root = mkdtempSync(path.join(os.tmpdir(), 'corvel-updates-'));
  // A test that needs other settings replaces this whole file before it calls `start`, so it has
  // to repeat these two.
  writeFileSync(path.join(root, 'config.json'), JSON.stringify({ kelth2InGame: true, launcherSeen: true }));
  server = new ReleaseServer();
  await server.listen();
  // `Releases.latest` warns when it gets no list, which several tests cause on purpose.
  vi.spyOn(console, 'warn').mockImplementation(() => {});
});
// Some tests end while timers are still fake. Without the reset, the next test would wait for a
// clock that nobody moves.
afterEach(() => {
  server.close();
  vi.restoreAllMocks();
  vi.useRealTimers();
});

interface Started {
  readonly runtime: FakeRuntime;
  readonly shell: Shell;
  readonly view: () => LauncherView;
  readonly act: (action: string) => void;
  readonly menu: () => string[];
  readonly choose: (label: string) => void;
  /** The content that the game's page would get. */
  readonly page: () => string;
}

/** A released copy of v0.3.0. */
async function start(args: string[] = [], updater: Updater | null = null, env = {}): Promise<Started> {
  const runtime = new FakeRuntime(args);
  runtime.updater = updater;
  const { appFolder } = runtime.facts;
  // Each start writes v0.3.0 again as the files that came with the application. If `page` shows
  // another version, it must therefore come from the user data in `root`.
  for (const [name, bytes] of pagesOf('0.3.0')) writeFileSync(path.join(appFolder, 'dist', name), bytes);
  const seed = seedOf(pagesOf('0.3.0'), { version: '0.3.0', shell: SHELL });
  writeFileSync(path.join(appFolder, 'game-seed.json'), JSON.stringify(seed));
  // `env` comes last, so a test can replace the folder, the service or both.
  const settings = { CORVEL_USER_DATA: root, CORVEL_RELEASE_SERVICE: server.origin, ...env };
  // A stall limit of three seconds leaves time for several silent attempts within the 20 seconds
  // of `soon`.
  const shell = await startShell(runtime, { env: settings, timeouts: { stallMs: 3000, pauseMs: 1 } });
  if (!shell) throw new Error('no shell');
  // With `--play` the game opens without a launcher. `view` then throws, and `act` does nothing.
  const launcher = runtime.windows.find(({ kind }) => kind === 'launcher');
  // Read again for each call, because the entries change while an update is found, downloaded and
  // installed. Entries without a label, such as separators, are dropped.
  const items = () =>
    runtime.menus[0]?.items.filter((item): item is MenuItem & { label: string } => 'label' in item);
  return {
    runtime,
    shell,
    // Asks the launcher for its current state and takes the last message sent to its window. This
    // works only because the answer is sent before the message handler returns.
    view() {
      launcher?.options.events.message?.('view');
      const last = launcher?.sent.at(-1) as { view: LauncherView } | undefined;
      if (!last) throw new Error('no view');
      return last.view;
    },
    act: (action) => launcher?.options.events.message?.({ action, arg: null }),
    // Without the first two labelled entries, index 0 is the entry for a waiting update, or "Check
    // for Updates..." if there is none.
    menu: () =>
      items()
        ?.map(({ label }) => label)
        .slice(2) ?? [],
    choose(label) {
      // A beginning is enough: "Restart" finds "Restart to Update (v0.4.0)". The first match wins,
      // so "Check for Updates..." needs its dots to differ from "Check for Updates Automatically".
      const item = items()?.find((one) => one.label.startsWith(label));
      if (!item || !('click' in item)) throw new Error(`no "${label}" in the menu`);
      item.click(null);
    },
    // `siteFile` gives the file of a downloaded version that is in use. Without one, the page
    // comes from the files of the application.
    page: () => readFileSync(shell.updates.siteFile(GAME_ENTRY) ?? path.join(shell.dist, GAME_ENTRY), 'utf8'),
  };
}

/**
 * Sends the message by which the game's page says that it has started. Until then a new version is
 * on trial, and the next start goes back to the old one.
 */
const came = (shell: Shell) => (shell.gameWindow as FakeWindow).options.events.message?.('came-up');

test('a new version is downloaded before Play, runs, and is kept once the game has started', async () => {
  server.releases = [releaseOf('0.4.0')];
  const { shell, view, act, page } = await start();
  await soon(() => expect(view()).toMatchObject({ version: 'v0.4.0', play: { enabled: true } }));
  expect(view().news.items[0]?.text).toBe('What 0.4.0 brings');
  act('play');
  await soon(() => expect(shell.gameWindow).not.toBeNull());
  expect(page()).toBe('the game v0.4.0');
  came(shell);
  // This start uses the same `root`. Without `came` before it, the page would be v0.3.0 again, as
  // in the next test.
  expect((await start()).page()).toBe('the game v0.4.0');
});

test('a version that does not start is reverted at the next start, and the installer is offered', async () => {
  server.releases = [releaseOf('0.4.0')];
  const first = await start(['--play']);
  await soon(() => expect(first.menu()[0]).toBe('Restart to Update (v0.4.0)'));
  first.choose('Restart');
  expect(first.page()).toBe('the game v0.4.0');
  // `came` was not called for v0.4.0, so this start counts it as failed. The page is the old one
  // straight away, before any answer from the service.
  const { view, page } = await start();
  expect(page()).toBe('the game v0.3.0');
  await soon(() => expect(view().status).toBe('Version 0.4.0 is out'));
});

test('an update during the game is reported once, and used from the next page load on', async () => {
  server.releases = [releaseOf('0.4.0')];
  const { runtime, shell, page, menu, choose } = await start(['--play']);
  const game = shell.gameWindow as FakeWindow;
  // `toEqual` on the whole list also proves that nothing else was sent. `manual: false` means that
  // the update needs no download by the player.
  await soon(() => expect(game.sent).toEqual([{ updateLine: { version: '0.4.0', manual: false } }]));
  expect(page()).toBe('the game v0.3.0');

  choose('Check for Updates...');
  await soon(() => expect(runtime.boxes.at(-1)?.message).toBe('Version 0.4.0 is ready'));
  // The manual check answered with a box. The line in the game must not appear a second time for
  // the same version.
  expect(game.sent).toHaveLength(1);

  choose('Restart to Update');
  expect(page()).toBe('the game v0.4.0');
  expect(menu()).toEqual(['Check for Updates...', 'Check for Updates Automatically']);
  came(shell);
  choose('Check for Updates...');
  await soon(() => expect(runtime.boxes.at(-1)?.message).toBe("You're up to date"));
  expect(runtime.boxes.at(-1)?.detail).toBe('CVO Zuvuvu v0.4.0 is the latest release.');
});

const ON_PACK = GAME_PACK.pack;
// Both faults give the client more bytes than it asked for. They count against the release itself,
// unlike the error codes further down, which may pass.
test.each<[string, string, Faults]>([
  ['sends the whole pack for a part', ON_PACK, { ignoresRange: true }],
  ['sends more than was asked for', ON_PACK, { extraBytes: 30_000_000 }],
])(
  'if the service %s, the old version still runs and the new one is offered as a download',
  async (_, file, trouble) => {
    server.releases = [releaseOf('0.4.0')];
    server.faultsFor = (asked) => (asked.endsWith(file) ? trouble : undefined);
    const { runtime, view, act, page } = await start();
    await soon(() => expect(view().status).toBe('Version 0.4.0 is out'));
    expect([page(), view().play.enabled]).toEqual(['the game v0.3.0', true]);
    // With 30,000,000 extra bytes on offer, a total below 20,000,000 proves that the client
    // stopped reading early.
    expect(server.sent).toBeLessThan(20_000_000);
    act('download');
    // The link is the one in the release's own entry. The general link to the latest release would
    // serve only if the list had no file for this copy.
    expect(runtime.opened).toEqual([`${server.origin}/releases/download/app-v0.4.0/${DOWNLOAD_FILES.linux}`]);

    // It is not tried again until there is another release.
    const before = server.requests.length;
    const next = await start();
    await soon(() => expect(next.view().status).toBe('Version 0.4.0 is out'));
    // The list is still requested, as it must be to notice a later release. No file of v0.4.0 is
    // requested, because its failure was remembered in `root`.
    expect(server.requests.slice(before).filter((asked) => asked.includes('/download/'))).toEqual([]);
    server.faultsFor = () => undefined;
    // The faulty v0.4.0 stays in the list. The release with the highest version is chosen, so
    // v0.5.0 gets its chance.
    server.releases.push(releaseOf('0.5.0'));
    const last = await start();
    await soon(() => expect(last.view().version).toBe('v0.5.0'));
  },
);

// The fault applies to each request for the pack, and the noise alone is 60,000 bytes. If each
// answer ends after 7000 bytes, at least nine are needed, so the download can finish only by
// continuing where it stopped.
test.each<[string, Faults]>([
  ['breaks', { breaksAfter: 7000 }],
  ['falls silent', { stallsAfter: 25_000 }],
])('over a connection that %s repeatedly, the new version still arrives complete', async (_, trouble) => {
  server.releases = [releaseOf('0.4.0')];
  server.faultsFor = (asked) => (asked.endsWith(ON_PACK) ? trouble : undefined);
  const { view, page } = await start();
  await soon(() => expect(view()).toMatchObject({ version: 'v0.4.0', play: { enabled: true } }));
  expect(page()).toBe('the game v0.4.0');
});

// These failures say nothing about the release's content, so the version is not ruled out. The
// status depends on the step: the manifest is read during the check, and the pack during the
// download.
test.each([
  ['the service is busy', ON_PACK, 503, 'Could not download v0.4.0'],
  ['a proxy refuses the download', ON_PACK, 403, 'Could not download v0.4.0'],
  ['the pack is not uploaded yet', ON_PACK, 404, 'Could not download v0.4.0'],
  ['the manifest is not uploaded yet', GAME_PACK.manifest, 404, 'Could not check for updates'],
])('if %s, the next start tries again', async (_, file, code, status) => {
  server.releases = [releaseOf('0.4.0')];
  server.faultsFor = (asked) => (asked.endsWith(file) ? { status: code } : undefined);
  const { view, page } = await start();
  await soon(() => expect(view().status).toBe(status));
  expect([page(), view().play.enabled]).toEqual(['the game v0.3.0', true]);
  server.faultsFor = () => undefined;
  const next = await start();
  await soon(() => expect(next.view().version).toBe('v0.4.0'));
});

test('a faulty release is not downloaded again, but its corrected upload is', async () => {
  const whole = releaseOf('0.4.0');
  // The pack keeps its length, so the size comparison in `Releases.manifest` passes and the fault
  // shows only in the content. The map is copied to leave `whole` intact.
  const files = new Map(whole.files).set(ON_PACK, new Uint8Array(whole.files.get(ON_PACK)!.length));
  server.releases = [{ ...whole, files }];
  const { view } = await start();
  await soon(() => expect(view().status).toBe('Version 0.4.0 is out'));
  // The pack is right now, but the manifest is the same as before, and so is its digest. The
  // release still counts as the faulty one.
  server.releases = [whole];
  const { requests } = server;
  // Empties the server's own array in place; a new array would not receive later requests.
  requests.length = 0;
  const next = await start();
  await soon(() => expect(next.view().status).toBe('Version 0.4.0 is out'));
  expect(requests.filter((asked) => asked.includes('/download/'))).toEqual([]);

  // The other `update` text changes the manifest's digest, which makes this a different upload of
  // the same version.
  server.releases = [releaseOf('0.4.0', SHELL, 'again')];
  const last = await start();
  await soon(() => expect(last.view().version).toBe('v0.4.0'));
});

test('a copy with a key accepts only releases signed with it', async () => {
  const [ours, theirs] = [generateKeyPairSync('ed25519'), generateKeyPairSync('ed25519')];
  // Base64 of the DER form, which is what `readReleaseList` decodes.
  const key = ours.publicKey.export({ format: 'der', type: 'spki' }).toString('base64');
  // Each version is higher than the one before, so staying on v0.3.0 can only mean that the list
  // was refused. The accepted one comes last because all rounds share one `root`.
  for (const [version, by, plays] of [
    ['0.4.0', undefined, 'v0.3.0'],
    ['0.5.0', theirs.privateKey, 'v0.3.0'],
    ['0.6.0', ours.privateKey, 'v0.6.0'],
  ] as const) {
    server.releases = [releaseOf(version)];
    server.key = by;
    const { view } = await start([], null, { CORVEL_RELEASE_KEY: key });
    await soon(() => expect(view().play.enabled).toBe(true));
    // The offered version is on both sides, so that a failure shows which round it was.
    expect([version, view().version]).toEqual([version, plays]);
  }
});

test('a release that needs a new application is only announced; a later one without that need is installed', async () => {
  server.releases = [releaseOf('0.4.0', 'b'.repeat(64))];
  const { runtime, shell, menu, choose } = await start(['--play']);
  const game = shell.gameWindow as FakeWindow;
  await soon(() => expect(game.sent).toEqual([{ updateLine: { version: '0.4.0', manual: true } }]));
  expect(menu()[0]).toBe('Download v0.4.0...');
  choose('Check for Updates...');
  await soon(() => expect(runtime.opened).toHaveLength(1));
  expect(runtime.boxes[0]).toMatchObject({ message: 'Version 0.4.0 is out', buttons: ['Download', 'Later'] });

  // v0.5.0 has the copy's own shell digest again, so it can be installed although v0.4.0 in
  // between could not.
  server.releases.push(releaseOf('0.5.0'));
  choose('Check for Updates...');
  await soon(() => expect(menu()[0]).toBe('Restart to Update (v0.5.0)'));
  choose('Restart');
  expect(menu()).toEqual(['Check for Updates...', 'Check for Updates Automatically']);
  expect(game.sent.at(-1)).toEqual({ updateLine: { version: '0.5.0', manual: false } });

  server.releases.push(releaseOf('0.6.0', 'c'.repeat(64)));
  choose('Check for Updates...');
  await soon(() => expect(runtime.boxes.at(-1)?.message).toBe('Version 0.6.0 is out'));
  // The version named is that of the game files in use, not the v0.3.0 that the application
  // brought.
  expect(runtime.boxes.at(-1)?.detail).toContain('You have v0.5.0.');
});

test('a release that was withdrawn is not offered any more', async () => {
  server.releases = [releaseOf('0.4.0', 'b'.repeat(64))];
  const { menu, choose } = await start(['--play']);
  await soon(() => expect(menu()[0]).toBe('Download v0.4.0...'));
  // The newest release is now the version that the copy already has, so the download entry has to
  // disappear.
  server.releases = [releaseOf('0.3.0')];
  choose('Check for Updates...');
  await soon(() => expect(menu()[0]).toBe('Check for Updates...'));
});

test('a player who checks twice while the game itself does gets one right answer', async () => {
  server.releases = [releaseOf('0.4.0', 'b'.repeat(64))];
  const { runtime, choose } = await start(['--play']);
  // Both clicks come before the automatic check has its answer. Requests for the list that overlap
  // share one promise in `Releases`, and the player must get one box and one opened page, not two.
  choose('Check for Updates...');
  choose('Check for Updates...');
  await soon(() => expect(runtime.opened).toHaveLength(1));
  expect(runtime.boxes.map(({ message }) => message)).toEqual(['Version 0.4.0 is out']);
});

test('a release during the game is reported once, within an hour', async () => {
  // Only intervals are fake. The network and the short wait at the end of the test need real
  // timeouts.
  vi.useFakeTimers({ toFake: ['setInterval', 'clearInterval'] });
  const { shell } = await start(['--play']);
  const { sent } = shell.gameWindow as FakeWindow;
  const asked = () => server.requests.length;
  // The release is added after these two requests, so that an hourly check finds it and not the
  // one at the start.
  await soon(() => expect(asked()).toBe(2));
  server.releases = [releaseOf('0.4.0', 'b'.repeat(64))];
  vi.advanceTimersByTime(3_600_000);
  await soon(() => expect(sent).toHaveLength(1));
  const before = asked();
  vi.advanceTimersByTime(3_600_000);
  await soon(() => expect(asked()).toBeGreaterThanOrEqual(before + 3));
  // Gives a second, unwanted message time to arrive. Without this wait the comparison could pass
  // too early.
  await new Promise((resolve) => setTimeout(resolve, 50));
  expect(sent).toEqual([{ updateLine: { version: '0.4.0', manual: true } }]);
});

test('if the service does not answer, the game starts, and only a manual check reports it', async () => {
  server.faultsFor = () => ({ status: 500 });
  const { runtime, view, choose } = await start();
  await soon(() => expect(view().status).toBe('Could not check for updates'));
  // The automatic check failed without a box, and Play is enabled all the same.
  expect([view().play.enabled, runtime.boxes]).toEqual([true, []]);
  choose('Check for Updates...');
  await soon(() => expect(runtime.boxes).toHaveLength(1));
  expect(runtime.boxes[0]?.detail).toBe(
    `GitHub was unreachable. The releases page is ${server.origin}/releases/latest/.`,
  );
  // A failed request must not leave an empty cache of news behind.
  expect(existsSync(path.join(root, 'news.json'))).toBe(false);
});

test.each([
  ['a copy without a service', { CORVEL_RELEASE_SERVICE: '' }, 'Ready to play', 'This copy gets no updates'],
  [
    'a copy whose service has no https',
    { CORVEL_RELEASE_SERVICE: 'http://releases.example' },
    'Ready to play',
    'This copy gets no updates',
  ],
  [
    'an automated run',
    { CORVEL_NO_UPDATE_CHECK: '1' },
    'Update checks are off',
    'Could not check for updates',
  ],
])('%s never checks automatically, and answers the player', async (_, env, status, message) => {
  const { runtime, shell, view, choose } = await start([], null, env);
  // Read without waiting, because no check is running that could change the status.
  expect(view().status).toBe(status);
  expect([shell.updates.checksEnabled, server.requests]).toEqual([false, []]);
  choose('Check for Updates...');
  await soon(() => expect(runtime.boxes[0]?.message).toBe(message));
});

test('turning automatic checks on in the menu starts one at once', async () => {
  // Replaces the settings from `beforeEach` with the same ones plus the switched-off check.
  writeFileSync(
    path.join(root, 'config.json'),
    JSON.stringify({ kelth2InGame: true, launcherSeen: true, updateCheck: false }),
  );
  server.releases = [releaseOf('0.3.0')];
  const { view, choose } = await start();
  expect([view().status, server.requests]).toEqual(['Update checks are off', []]);
  choose('Check for Updates Automatically');
  await soon(() => expect(view()).toMatchObject({ status: 'Up to date', options: { checkOnLaunch: true } }));
  // The choice has to be on disk, or the next start would not check.
  expect(JSON.parse(readFileSync(path.join(root, 'config.json'), 'utf8')).updateCheck).toBe(true);
});

/** An updater controlled by the test. */
class PlayedUpdater implements Updater {
  passedOver: string | null = null;
  /** It cannot install the newest release. */
  refuses = false;
  /**
   * Set by `listen` during the start, so a test can use it only after `start` has returned.
   */
  events!: UpdaterEvents;
  installs = 0;
  plays = false;
  cancelled = 0;
  /**
   * Settles the promise of the running download. It is null until `check` has offered one.
   */
  end: { resolve(): void; reject(error: Error): void } | null = null;

  cameUp(): void {}
  listen(events: UpdaterEvents): void {
    this.events = events;
  }
  /**
   * Announces v0.4.0 and returns while the download is still open. It stays open until the test
   * settles it through `end` or sends an event.
   */
  async check() {
    if (this.refuses) return null;
    const download = new Promise<void>((resolve, reject) => {
      this.end = { resolve, reject };
    });
    this.events.available('0.4.0');
    return { version: '0.4.0', download, cancel: () => this.cancelled++ };
  }
  quitAndInstall(plays: boolean): void {
    this.plays = plays;
    this.installs++;
  }
}
/**
 * An AppImage finds its own path in `APPIMAGE`, so this copy looks like one that can be replaced
 * on disk.
 */
const INSTALLED = { APPIMAGE: '/games/zuvuvu', CORVEL_RELEASE_SERVICE: '' };

test('an update downloaded while the launcher waits is installed before play, and a failure is reported', async () => {
  server.releases = [releaseOf('0.4.0', 'b'.repeat(64))];
  const updater = new PlayedUpdater();
  const { view } = await start([], updater, { APPIMAGE: '/games/zuvuvu' });
  await soon(() => expect(view().status).toBe('Downloading v0.4.0'));
  // Faked only now, because the steps before it need the real network. The message "Installing" is
  // shown for a moment before the install, and 1500 ms are enough to pass it.
  vi.useFakeTimers();
  updater.events.downloaded('0.4.0');
  expect(view().status).toBe('Installing v0.4.0');
  vi.advanceTimersByTime(1500);
  expect(updater.installs).toBe(1);
  updater.events.failed();
  expect(view().status).toBe('v0.4.0 did not install');
  // The attempt stays on record after the failure, so a later start can know about it.
  expect(JSON.parse(readFileSync(path.join(root, 'config.json'), 'utf8')).installAttempt).toEqual({
    version: '0.4.0',
  });
});

test('a player who chose to play during the download plays after the install', async () => {
  server.releases = [releaseOf('0.4.0', 'b'.repeat(64))];
  const updater = new PlayedUpdater();
  const { shell, view } = await start([], updater, { APPIMAGE: '/games/zuvuvu' });
  await soon(() => expect(view().status).toBe('Downloading v0.4.0'));
  // The wish to play is stored during the download and has to reach `quitAndInstall` as `plays`.
  shell.launcher?.playWhenFree();
  updater.events.downloaded('0.4.0');
  await soon(() => expect([updater.installs, updater.plays]).toEqual([1, true]));
});

test('a stalled download enables Play again', async () => {
  server.releases = [releaseOf('0.4.0', 'b'.repeat(64))];
  const updater = new PlayedUpdater();
  const { view } = await start([], updater, { APPIMAGE: '/games/zuvuvu' });
  await soon(() => expect(view().status).toBe('Downloading v0.4.0'));
  vi.useFakeTimers();
  // A stall timer that was started on the real clock would not move with the fake one. These two
  // events make the launcher start it again after the switch.
  updater.events.available('0.4.0');
  updater.events.progress({ percent: 10, transferred: 1, total: 10 });
  vi.advanceTimersByTime(45_000);
  expect([updater.cancelled, view().status]).toEqual([1, 'Could not download v0.4.0']);
  expect(view().play.enabled).toBe(true);
});

test('a new version that did not start is reported once, and offered as a download', async () => {
  server.releases = [releaseOf('0.4.0', 'b'.repeat(64))];
  const updater = new PlayedUpdater();
  updater.passedOver = '0.4.0';
  updater.refuses = true;
  const { runtime, view, menu } = await start([], updater, { APPIMAGE: '/games/zuvuvu' });
  await soon(() => expect(view()).toMatchObject({ status: 'Version 0.4.0 is out', play: { enabled: true } }));
  expect(runtime.boxes.map(({ message }) => message)).toEqual(['Version 0.4.0 did not start']);
  expect(runtime.opened).toEqual([expect.stringContaining(DOWNLOAD_FILES.linux)]);

  expect(menu()[0]).toBe('Download v0.4.0...');
  // A version that is ready to install replaces the entry for the manual download, and the check
  // entry follows directly.
  updater.events.downloaded('0.5.0');
  expect(menu().slice(0, 2)).toEqual(['Restart to Update (v0.5.0)', 'Check for Updates...']);
});

test('if the disk is too full for an update, the launcher says how much room it needs', async () => {
  server.releases = [releaseOf('0.4.0', 'b'.repeat(64))];
  const updater = new PlayedUpdater();
  const { view } = await start([], updater, { APPIMAGE: '/games/zuvuvu' });
  await soon(() => expect(view().status).toBe('Downloading v0.4.0'));
  // The error carries bytes, and the launcher shows decimal megabytes: 180,000,000 becomes 180 MB.
  updater.end?.reject(new NoRoomError(180_000_000));
  await soon(() => expect(view().detail).toContain('180 MB must be free'));
  expect(view().play.enabled).toBe(true);
});

test('a game version that does not fit on the disk is not downloaded, and the launcher says why', async () => {
  const whole = releaseOf('0.4.0');
  const manifest = JSON.parse(gunzipSync(whole.files.get(GAME_PACK.manifest)!).toString());
  // Each file claims 1e15 bytes once unpacked, more than the disk has free. The pack itself is
  // unchanged, so its size still agrees with the manifest.
  for (const file of manifest.files) Object.assign(file, { encoding: 'br', size: 1e15 });
  const files = new Map(whole.files).set(GAME_PACK.manifest, gzipSync(JSON.stringify(manifest)));
  server.releases = [{ ...whole, files }];
  const { view } = await start();
  await soon(() => expect(view().detail).toContain('MB must be free'));
  expect(view().play.enabled).toBe(true);
  // The room is judged from the manifest alone, before the first byte of the pack is requested.
  expect(server.requests.filter((asked) => asked.endsWith(GAME_PACK.pack))).toEqual([]);
});

test('an install requested in the game happens once, and only for the version that was shown', async () => {
  const updater = new PlayedUpdater();
  const { runtime, menu, choose } = await start(['--play'], updater, INSTALLED);
  updater.events.downloaded('0.4.0');
  // The same event twice must lead to a single line in the game.
  updater.events.downloaded('0.4.0');
  expect((runtime.windows[0] as FakeWindow).sent).toEqual([
    { updateLine: { version: '0.4.0', manual: false } },
  ]);
  choose('Restart to Update (v0.4.0)');
  // v0.5.0 arrives while the box still asks about v0.4.0. The answer holds only for the version in
  // the box, so nothing is installed and the player has to choose again.
  updater.events.downloaded('0.5.0');
  await soon(() => expect(menu()[0]).toBe('Restart to Update (v0.5.0)'));
  expect([updater.installs, runtime.boxes[0]?.message]).toEqual([0, 'Restart to install v0.4.0?']);
  choose('Restart to Update');
  await soon(() => expect(updater.installs).toBe(1));
  choose('Restart to Update');
  // One box for each version. The third choice opens none, because the install has already begun.
  expect(runtime.boxes).toHaveLength(2);
});
