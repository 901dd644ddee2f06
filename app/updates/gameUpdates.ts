/**
 * Updates the game's files through the game channel. They are checked, and used from the page's next load on.
 */

import path from 'node:path';
import { DOWNLOAD_STALL_MS } from '../lib/launcherState';
import type { ShellParts } from '../main/shell';
import { GAME_PACK, GameChannelError, type Manifest } from './gameFormat';
import { routeFor } from './gamePlan';
import { NoRoomError } from './gameStaging';
import { type GameStore, loadSeed, openGameStore } from './gameStore';
import type { Notices } from './notices';
import { fetchRange } from './packRange';
import { progressReports } from './progressReports';
import { type PackAssets, packAssetsOf } from './releaseFiles';
import type { Releases } from './releases';
import { isNewerRelease, versionOfTag } from './versions';

const PAUSE_MS = 1000;

/** `game`: the channel has delivered the update or will. `installer`: the channel cannot deliver it. */
export type GameAnswer = 'current' | 'game' | 'installer' | 'offline';

const errorText = (error: unknown) => (error instanceof Error ? error.message : String(error));

export interface GameUpdatesOptions {
  readonly releases: Releases;
  readonly notes: Notices;
  /** The channel failed on a release; the installer has to do it. */
  readonly handOver: () => void;
  /** It will be tried again. `needed`: bytes that must be free if the disk is full; 0 if the connection failed. */
  readonly downloadFailed: (needed: number) => void;
  /** Milliseconds without data after which a download is aborted. */
  readonly stallMs?: number;
  /** Milliseconds before the next attempt. */
  readonly pauseMs?: number;
}

export class GameUpdates {
  store: GameStore | null = null;
  /** The version being downloaded; only one at a time. */
  job: string | null = null;
  /** The newest release found so far. */
  found: string | null = null;
  private asking: Promise<GameAnswer> | null = null;
  private readonly shell: ShellParts;
  private readonly options: GameUpdatesOptions;

  constructor(shell: ShellParts, options: GameUpdatesOptions) {
    this.shell = shell;
    this.options = options;
  }

  get version(): string {
    return this.store?.version() ?? this.shell.runtime.facts.appVersion;
  }

  open(): void {
    const { runtime, storageRoot, dist } = this.shell;
    const { packaged, appFolder, appVersion } = runtime.facts;
    const seed = packaged ? loadSeed(path.join(appFolder, 'game-seed.json'), appVersion) : null;
    if (!seed) return;
    try {
      const store = openGameStore({ root: path.join(storageRoot, 'Game'), seed, dist });
      const { rolledBack } = store.startup();
      if (rolledBack) {
        console.warn(`[game] v${rolledBack} never came up - the version before it plays again`);
      }
      this.store = store;
    } catch (error) {
      const what = "the game store could not be opened - the install's own copy plays";
      console.warn(`[game] ${what}: ${errorText(error)}`);
    }
  }

  /**
   * Records how the game's page starts. Write errors are ignored, so that a full disk does not prevent
   * playing.
   */
  updateStore<T>(change: (store: GameStore) => T): T | null {
    try {
      return this.store && change(this.store);
    } catch (error) {
      console.warn(`[game] the game store could not be written: ${errorText(error)}`);
      return null;
    }
  }

  /**
   * Checks for a newer version and starts its download. The result says who delivers it. A further check while one runs
   * gets the same result.
   */
  ask(): Promise<GameAnswer> {
    this.asking ??= this.check().finally(() => {
      this.asking = null;
    });
    return this.asking;
  }

  private async check(): Promise<GameAnswer> {
    const { store } = this;
    if (!store) return 'installer';
    if (this.job !== null) return 'game';
    const release = await this.options.releases.latest();
    // The installer's check compares with the installed version, which is older than the running one.
    if (!release) return store.active() ? 'offline' : 'installer';
    const version = versionOfTag(release.tag);
    if (version === null || !isNewerRelease(this.version, release.tag)) {
      // The release that it offers was withdrawn.
      this.options.notes.clearManual();
      return 'current';
    }
    this.found = version;
    const assets = packAssetsOf(release.assets, GAME_PACK);
    if (store.ready() === version) {
      this.arrived(store, version, assets?.id ?? '');
      return 'game';
    }
    if (!assets || store.hasFailed(assets.id)) return 'installer';
    return this.startDownload(store, assets, version);
  }

  private async startDownload(store: GameStore, assets: PackAssets, version: string): Promise<GameAnswer> {
    this.job = version;
    try {
      const manifest = await this.options.releases.manifest(assets, GAME_PACK, version);
      const { route, why } = routeFor({ seed: store.seed, manifest, failed: store.failed() });
      if (route === 'game') {
        void this.download(store, manifest, assets.pack);
        return 'game';
      }
      console.warn(`[game] v${version} is the installer's: ${why}`);
    } catch (error) {
      this.job = null;
      return this.excludeIfFaulty(store, assets.id, version, error) ? 'installer' : 'offline';
    }
    this.job = null;
    return 'installer';
  }

  /** Returns true if the release itself is faulty: it is not tried again. Connection errors may pass. */
  private excludeIfFaulty(store: GameStore, manifest: string, version: string, error: unknown): boolean {
    const isToBlame = error instanceof GameChannelError;
    if (isToBlame) this.exclude(store, manifest);
    const next = isToBlame ? "the installer's path takes it" : 'it is tried again later';
    console.warn(`[game] the channel could not bring v${version} - ${next}: ${errorText(error)}`);
    return isToBlame;
  }

  private async download(store: GameStore, manifest: Manifest, pack: string): Promise<void> {
    const { version } = manifest;
    const { launcher } = this.shell;
    const { releases, stallMs = DOWNLOAD_STALL_MS, pauseMs = PAUSE_MS } = this.options;
    try {
      launcher?.dispatch({ type: 'game-available', version, total: 0 });
      await store.stage(manifest, {
        fetchRange: (start, end, onBytes) => {
          const ask = (wishes: RequestInit) => releases.download(pack, wishes);
          return fetchRange({ start, end, onBytes, ask, stallMs, pauseMs });
        },
        onProgress: progressReports((progress) => launcher?.dispatch({ type: 'progress', ...progress })),
      });
      this.job = null;
    } catch (error) {
      this.job = null;
      this.failed(store, manifest.id, version, error);
      return;
    }
    this.arrived(store, version, manifest.id);
  }

  private arrived(store: GameStore, version: string, manifest: string): void {
    const { gameWindow, launcher } = this.shell;
    this.options.notes.clearManual();
    try {
      if (!gameWindow || gameWindow.isClosed) {
        store.activate(version);
        launcher?.dispatch({ type: 'game-applied', version });
        return;
      }
      // Activated only at the next load, not while a page is running.
      if (store.ready() !== version) store.markReady(version);
    } catch (error) {
      this.failed(store, manifest, version, error);
      return;
    }
    this.options.notes.setReady({ version, game: true });
  }

  private failed(store: GameStore, manifest: string, version: string, error: unknown): void {
    if (this.excludeIfFaulty(store, manifest, version, error)) this.options.handOver();
    else this.options.downloadFailed(error instanceof NoRoomError ? error.needed : 0);
  }

  private exclude(store: GameStore, manifest: string): void {
    try {
      store.fail(manifest);
    } catch {
      // The disk may be full; the next check tries again.
    }
  }

  /**
   * Called when a new document is requested: switches to a waiting version, unless a download is copying
   * files from the current one.
   */
  activateReady(): void {
    const version = this.store?.ready() ?? null;
    if (!this.store || version === null || this.job !== null) return;
    try {
      this.store.activate(version);
      this.store.bootStarting();
    } catch (error) {
      console.warn(`[game] v${version} could not be played: ${errorText(error)}`);
    }
    if (this.options.notes.ready?.game) this.options.notes.clearReady();
  }
}
