/**
 * Decides when to check for updates. The game channel comes first; what it cannot deliver is left to the
 * installer. Automatic checks fail silently.
 */

import { CHECK_TIMEOUT_MS, type LauncherEvent, RECHECK_MS } from '../lib/launcherState';
import { goesAhead, restartAsk } from '../lib/shellDialogs';
import { markLeaving } from '../main/leaving';
import type { ShellParts, Updates } from '../main/shell';
import type { MenuItem } from '../runtime/runtime';
import { GameUpdates } from './gameUpdates';
import { InstallerUpdates, type Notice } from './installerUpdates';
import { checkManually } from './manualCheck';
import { saveNews } from './newsCache';
import { Notices } from './notices';
import { releaseServiceAt } from './releaseFiles';
import { Releases } from './releases';

export interface UpdateTimeouts {
  /** Milliseconds without data after which a download is aborted. */
  readonly stallMs?: number;
  /** Milliseconds before the next attempt. */
  readonly pauseMs?: number;
}

/** `menuChanged` is called when the menu's update entries have changed. */
export function createUpdates(
  shell: ShellParts,
  menuChanged: () => void,
  patience: UpdateTimeouts = {},
): Updates {
  return new ShellUpdates(shell, menuChanged, patience);
}

/**
 * Ties the parts together: `game` is asked first, and its answer decides whether `installer` is
 * asked at all. Both get the same `releases` and `notes`, so they share one release service and
 * one set of notices, from which the menu entries are built.
 */
class ShellUpdates implements Updates {
  private readonly shell: ShellParts;
  private readonly menuChanged: () => void;
  readonly releases: Releases;
  readonly notes: Notices;
  readonly game: GameUpdates;
  readonly installer: InstallerUpdates;
  /**
   * Set once by startRechecks and not cleared. Turning automatic checks off leaves it running, and
   * recheck then returns without asking.
   */
  private recheckTimer: NodeJS.Timeout | null = null;
  /**
   * True while the restart question is open, so a second click on the menu entry does not open
   * another one.
   */
  private restartAsking = false;
  private manualCheck: Promise<void> | null = null;
  /**
   * Set by the first windowOpened, which pageLoaded calls too, so the installer hears of the first
   * opening only.
   */
  private hasOpened = false;

  constructor(shell: ShellParts, menuChanged: () => void, patience: UpdateTimeouts) {
    const { env, runtime } = shell;
    this.shell = shell;
    this.menuChanged = menuChanged;
    const key = env['CORVEL_RELEASE_KEY'] ?? null;
    // Created before the installer and the game part, as both receive it. A missing key is passed
    // on as null.
    this.releases = new Releases(releaseServiceAt(env['CORVEL_RELEASE_SERVICE']), key, {
      ...runtime.facts,
      portable: Boolean(env['PORTABLE_EXECUTABLE_DIR']),
    });
    this.notes = new Notices(shell, menuChanged);
    this.installer = new InstallerUpdates(shell, this.releases, this.notes);
    // An arrow function, so that `this` is still this object when the game part calls it later.
    const handOver = () => this.gameFailed();
    const downloadFailed = (needed: number) => shell.launcher?.dispatch({ type: 'download-failed', needed });
    this.game = new GameUpdates(shell, {
      ...patience,
      releases: this.releases,
      notes: this.notes,
      handOver,
      downloadFailed,
    });
  }

  open(): void {
    this.game.open();
  }

  get gameVersion(): string {
    return this.game.version;
  }

  get transport(): Updates['transport'] {
    return this.installer.transport;
  }

  get hasService(): boolean {
    return this.releases.service !== null;
  }

  /**
   * Reads the setting and the environment at each use, so a change counts from the next check on.
   * A setting that was never stored is undefined and counts as on; only an explicit false turns
   * checks off.
   */
  get checksEnabled(): boolean {
    const { config, env } = this.shell;
    return this.hasService && config.load().updateCheck !== false && !env['CORVEL_NO_UPDATE_CHECK'];
  }

  get installerTookOver(): boolean {
    return this.installer.tookOver;
  }

  /**
   * Undefined means that the store is missing or has no active version; otherwise the result is
   * what the store resolves, which can be null. Callers must keep the two apart.
   */
  siteFile(path: string): string | null | undefined {
    const { store } = this.game;
    return store?.active() ? store.resolve(path) : undefined;
  }

  documentStarts(): void {
    this.game.activateReady();
  }

  bootStarts(): void {
    this.game.updateStore((store) => store.bootStarting());
  }

  bootDone(): void {
    this.game.updateStore((store) => store.bootDone());
  }

  bootFailed(): string | null {
    return this.game.updateStore((store) => store.rollback());
  }

  pageLoaded(): void {
    this.notes.pageLoaded();
    this.windowOpened();
  }

  windowOpened(): void {
    if (this.hasOpened) return;
    this.hasOpened = true;
    void this.installer.windowOpened();
  }

  stopStallWatch(): void {
    this.installer.stopStallWatch();
  }

  installNow(version: string | null, plays: boolean): void {
    this.installer.installNow(version, plays);
  }

  ownDownloadUrl(): string | null {
    return this.releases.ownDownloadUrl();
  }

  launcherOpened(): void {
    void this.checkAtLaunch();
    void this.fetchNews();
    this.startRechecks();
  }

  /**
   * Start without the launcher: the installer is asked only if the game channel answers
   * 'installer', and no result is dispatched from here.
   */
  directStarted(): void {
    void this.game
      .ask()
      .then((answer) => (answer === 'installer' ? this.installer.checkInBackground() : undefined));
    this.startRechecks();
  }

  /** The launcher disables Play until the check has finished, but not longer than the timeout. */
  private async checkAtLaunch(): Promise<void> {
    const dispatch = (event: LauncherEvent) => this.shell.launcher?.dispatch(event);
    // Not cancelled when the check ends, so the event also comes after a quick answer. `unref`
    // keeps the timer from holding the process open.
    setTimeout(() => dispatch({ type: 'check-timeout' }), CHECK_TIMEOUT_MS).unref();
    const answer = await this.game.ask();
    if (answer === 'current') dispatch({ type: 'check-none' });
    else if (answer === 'offline') dispatch({ type: 'check-failed' });
    // The answers 'current' and 'offline' were reported above, and any other except 'installer'
    // ends here without an event.
    if (answer !== 'installer') return;
    if (this.transport === 'updater') {
      // Three outcomes: a truthy answer leaves the reporting to the updater, a falsy one goes on
      // to the search for a release below, and an exception reports a failed check without that
      // search.
      try {
        // Results are reported by the updater's events.
        if (await this.installer.askUpdater()) return;
      } catch {
        dispatch({ type: 'check-failed' });
        return;
      }
    }
    // The result has three states: a notice is a newer release to download by hand, false means
    // that there is none, and any other empty value means that the search failed.
    const notice = await this.installer.findRelease();
    if (notice) {
      const { version, download } = notice;
      dispatch({ type: 'check-available', version, download, byHand: true });
      this.notes.notifyManualOnce();
    } else dispatch({ type: notice === false ? 'check-none' : 'check-failed' });
  }

  private async fetchNews(): Promise<void> {
    const items = await this.releases.news();
    if (items) saveNews(this.shell.storageRoot, items);
    this.shell.launcher?.dispatch(items ? { type: 'news', items } : { type: 'news-failed' });
  }

  private gameFailed(): void {
    const { launcher } = this.shell;
    // Without a launcher this compares undefined with null and is false, so the background check
    // is used. With a launcher in which no launch has begun, the whole launch check runs again and
    // reports there.
    if (launcher?.state.launch === null) {
      launcher.dispatch({ type: 'game-failed' });
      void this.checkAtLaunch();
    } else if (this.checksEnabled) void this.installer.checkInBackground();
  }

  private startRechecks(): void {
    // Called from several places, so an existing timer is kept; a second one would double the
    // checks.
    if (this.recheckTimer || !this.checksEnabled) return;
    this.recheckTimer = setInterval(() => void this.recheck(), RECHECK_MS).unref();
  }

  private async recheck(): Promise<void> {
    const { installer, notes } = this;
    // The setting is tested again because it may have changed since the timer was started.
    if (!this.checksEnabled || (await this.game.ask()) !== 'installer') return;
    if (this.transport === 'updater') {
      // Does not ask the updater again while a version is ready, downloading or being installed.
      if (!notes.ready && !installer.installStarted && !installer.downloading)
        await installer.checkInBackground();
      return;
    }
    const notice = await installer.findRelease();
    if (notice) this.notifyFresh(notice);
  }

  /** Reports a release only once, although it is found again every hour. */
  private notifyFresh({ version, download, fresh }: Notice): void {
    if (!fresh) return;
    this.shell.launcher?.dispatch({ type: 'check-available', version, download });
    this.notes.notifyManualOnce();
  }

  setCheckOnLaunch(on: boolean): void {
    const { shell } = this;
    shell.config.change({ updateCheck: on });
    this.menuChanged();
    // Must follow the change of the setting, because startRechecks does nothing while checks are
    // disabled.
    if (on) this.startRechecks();
    shell.launcher?.dispatch({ type: 'check-on-launch', on });
    // Catches up on the check and the news that were left out at launch. With any other update
    // status, switching on only starts the timer.
    if (on && this.checksEnabled && shell.launcher?.state.update.status === 'skipped') {
      shell.launcher.dispatch({ type: 'check-start' });
      void this.checkAtLaunch();
      void this.fetchNews();
    }
  }

  menuItems(): readonly MenuItem[] {
    const { ready, manual } = this.notes;
    const { runtime, config } = this.shell;
    const on = config.load().updateCheck !== false;
    return [
      ...(ready ? [{ label: `Restart to Update (v${ready.version})`, click: () => this.restart() }] : []),
      ...(manual
        ? [{ label: `Download v${manual.version}...`, click: () => runtime.openAddress(manual.download) }]
        : []),
      { label: 'Check for Updates...', click: () => this.checkManually() },
      {
        label: 'Check for Updates Automatically',
        checked: on,
        // Uses the value read when the menu was built, so the menu must be built anew after each
        // change, which `menuChanged` asks for.
        click: () => this.setCheckOnLaunch(!on),
      },
    ];
  }

  /** Clicks during a running check share its result: with a slow service it takes seconds. */
  private checkManually(): Promise<void> {
    // Cleared in `finally`, so that a failed check does not block later ones.
    this.manualCheck ??= checkManually(this.shell, this).finally(() => {
      this.manualCheck = null;
    });
    return this.manualCheck;
  }

  private async restart(): Promise<void> {
    const { notes, installer, shell } = this;
    const { ready } = notes;
    if (!ready) return;
    // A game update needs only a reload of the page; any other goes through the installer after a
    // question.
    if (ready.game) {
      const { gameWindow } = shell;
      if (!gameWindow || gameWindow.isClosed) return;
      // Reloading asks about unsaved progress, and the next document is from the new version.
      markLeaving(gameWindow);
      await gameWindow.reload();
      return;
    }
    if (this.restartAsking || installer.installStarted) return;
    this.restartAsking = true;
    try {
      // While the box is open, `ready` still holds the version that was asked about. If 1.2.0 was
      // offered and `notes.ready` is 1.3.0 by now, nothing is installed.
      const choice = await shell.runtime.messageBox(shell.gameWindow, restartAsk(ready.version));
      // Another version may have arrived while the question was open.
      if (goesAhead(choice) && notes.ready?.version === ready.version) installer.installNow(ready.version);
    } finally {
      this.restartAsking = false;
    }
  }
}
