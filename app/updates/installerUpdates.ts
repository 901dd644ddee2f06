/**
 * Updates of the whole application: by the runtime's updater if there is one, otherwise as a notice with a
 * download link. The installer is started only once.
 */

import { DOWNLOAD_STALL_MS, type Transport } from '../lib/launcherState';
import { goesAhead, installFailedAsk, notStartedAsk } from '../lib/shellDialogs';
import type { ShellParts } from '../main/shell';
import type { DownloadProgress, MessageBox, UpdaterCheck } from '../runtime/runtime';
import { NoRoomError } from './gameStaging';
import type { Notices } from './notices';
import { updateTransport } from './ownCopy';
import type { Releases } from './releases';
import { isNewerRelease, versionOfTag } from './versions';

export interface Notice {
  readonly version: string;
  readonly download: string;
  /** The player has not been notified of it yet. */
  readonly fresh: boolean;
}

export class InstallerUpdates {
  /** True once the installer closes the application: pages are no longer asked about unsaved progress. */
  tookOver = false;
  installStarted = false;
  downloading: UpdaterCheck | null = null;
  private stallTimer: NodeJS.Timeout | null = null;
  private readonly shell: ShellParts;
  private readonly releases: Releases;
  private readonly notes: Notices;

  constructor(shell: ShellParts, releases: Releases, notes: Notices) {
    this.shell = shell;
    this.releases = releases;
    this.notes = notes;
    shell.runtime.updater?.listen({
      failed: () => {
        // Failed checks and downloads are handled where they were started.
        if (this.installStarted && !this.tookOver) void this.installFailed();
      },
      none: () => this.shell.launcher?.dispatch({ type: 'check-none' }),
      available: (version) => this.available(version),
      progress: (progress) => this.progress(progress),
      downloaded: (version) => this.downloaded(version),
      takingOver: () => {
        this.tookOver = true;
      },
    });
  }

  get transport(): Transport {
    const { runtime, env } = this.shell;
    return updateTransport({
      ...runtime.facts,
      portable: Boolean(env['PORTABLE_EXECUTABLE_DIR']),
      configured: runtime.updater !== null,
      appImage: Boolean(env['APPIMAGE']),
    });
  }

  private get launcherDownloads(): boolean {
    return this.shell.launcher?.state.update.status === 'downloading';
  }

  private available(version: string | null): void {
    this.shell.launcher?.dispatch({ type: 'check-available', version });
    if (this.launcherDownloads) this.watchDownload();
  }

  private progress(progress: DownloadProgress): void {
    if (this.stallTimer) this.watchDownload();
    this.shell.launcher?.dispatch({ type: 'progress', ...progress });
  }

  private downloaded(version: string | null): void {
    this.stopStallWatch();
    const installsNow = this.launcherDownloads;
    this.notes.clearManual();
    if (version !== null) this.notes.setReady({ version, game: false }, !installsNow);
    this.shell.launcher?.dispatch({ type: 'downloaded', ...(version === null ? {} : { version }) });
  }

  /** Runs one check, which also starts the download. Null if the updater cannot install the newest release. */
  async askUpdater(): Promise<UpdaterCheck | null> {
    const check = (await this.shell.runtime.updater?.check()) ?? null;
    if (!check?.download) return check;
    // A second check returns the running download.
    const isFirst = this.downloading === null;
    if (isFirst) this.downloading = check;
    const mine = () => isFirst && this.downloading === check;
    const ended = () => {
      if (mine()) this.downloading = null;
    };
    check.download.then(ended, (error: unknown) => {
      if (mine()) this.downloadFailed(error instanceof NoRoomError ? error.needed : 0);
      ended();
    });
    return check;
  }

  /** `needed`: bytes that must be free, if the disk is full. */
  private downloadFailed(needed = 0): void {
    this.stopStallWatch();
    this.shell.launcher?.dispatch({ type: 'download-failed', needed });
  }

  /** The launcher disables Play during a download, so a stalled one must be aborted. */
  private watchDownload(): void {
    this.stopStallWatch();
    this.stallTimer = setTimeout(() => {
      this.downloading?.cancel();
      this.downloadFailed();
    }, DOWNLOAD_STALL_MS).unref();
  }

  stopStallWatch(): void {
    if (this.stallTimer) clearTimeout(this.stallTimer);
    this.stallTimer = null;
  }

  installNow(version: string | null, plays = false): void {
    const { updater } = this.shell.runtime;
    if (this.installStarted || !updater) return;
    this.installStarted = true;
    // The next start uses this to detect a failed installation.
    if (version !== null) this.shell.config.change({ installAttempt: { version } });
    updater.quitAndInstall(plays);
  }

  private async installFailed(): Promise<void> {
    const { shell } = this;
    this.installStarted = false;
    if (shell.launcher) {
      shell.launcher.dispatch({ type: 'install-failed' });
      return;
    }
    await this.offerDownload(installFailedAsk());
  }

  /** Shows why the player has to download the new version. */
  private async offerDownload(why: MessageBox): Promise<void> {
    const { runtime } = this.shell;
    const choice = await runtime.messageBox(runtime.windows[0] ?? null, why);
    const address = this.releases.ownDownloadUrl();
    if (goesAhead(choice) && address !== null) runtime.openAddress(address);
  }

  /** Call once at each start, when a window is open. */
  async windowOpened(): Promise<void> {
    const { updater } = this.shell.runtime;
    updater?.cameUp();
    if (updater?.passedOver) await this.offerDownload(notStartedAsk(updater.passedOver));
  }

  /** Looks for a newer release. False if there is none, null if the service did not respond. */
  async findRelease(): Promise<Notice | false | null> {
    const release = await this.releases.latest();
    if (!release) return null;
    const version = versionOfTag(release.tag);
    if (version === null || !isNewerRelease(this.shell.runtime.facts.appVersion, release.tag)) return false;
    const { download } = release;
    return { version, download, fresh: this.notes.setManual({ version, download }) };
  }

  /** Reports nothing if there is no update or the check fails. */
  async checkInBackground(): Promise<void> {
    if (this.transport === 'updater') {
      const failed = () => true;
      if (await this.askUpdater().catch(failed)) return;
    }
    if (await this.findRelease()) this.notes.notifyManualOnce();
  }
}
