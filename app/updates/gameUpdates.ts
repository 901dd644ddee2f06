/**
 * Updates the game's files through the game channel. They are checked, and used from the page's next load on.
 */

import path from 'node:path';
import { DOWNLOAD_STALL_MS } from '../lib/launcherState';
import type { ShellParts } from '../main/shell';
import { checkSignature, fail, GameChannelError, type Manifest, parseManifestFile } from './gameFormat';
import { routeFor } from './gamePlan';
import { type GameStore, loadSeed, openGameStore } from './gameStore';
import { readBody } from './httpBody';
import type { Notices } from './notices';
import { fetchRange } from './packRange';
import type { GameAssets } from './releaseFiles';
import type { LatestRelease, Releases } from './releases';
import { isNewerRelease, versionOfTag } from './versions';

const MANIFEST_MS = 30_000;
const MANIFEST_MAX = 64_000_000;
const MANIFEST_TRIES = 3;
const PAUSE_MS = 1000;

/** `game`: the channel has delivered the update or will. `installer`: the channel cannot deliver it. */
export type GameAnswer = 'current' | 'game' | 'installer' | 'offline';

const errorText = (error: unknown) => (error instanceof Error ? error.message : String(error));

export interface GameUpdatesOptions {
  readonly releases: Releases;
  readonly notes: Notices;
  /** The channel failed on a release; the installer has to do it. */
  readonly handOver: () => void;
  /** The connection failed, not the release: it will be tried again. */
  readonly connectionFailed: () => void;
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

  /** Checks for a newer version and starts its download. The result says who delivers it. */
  async ask(): Promise<GameAnswer> {
    const { store } = this;
    if (!store) return 'installer';
    if (this.job !== null) return 'game';
    const release = await this.options.releases.latest();
    if (this.job !== null) return 'game';
    // The installer's check compares with the installed version, which is older than the running one.
    if (!release) return store.active() ? 'offline' : 'installer';
    const version = versionOfTag(release.tag);
    if (version === null || !isNewerRelease(this.version, release.tag)) return 'current';
    this.found = version;
    if (store.ready() === version) {
      this.arrived(store, version);
      return 'game';
    }
    return store.hasFailed(version) ? 'installer' : this.startDownload(store, release, version);
  }

  private async startDownload(
    store: GameStore,
    release: LatestRelease,
    version: string,
  ): Promise<GameAnswer> {
    this.job = version;
    try {
      const { game } = release;
      if (!game) fail('pack', 'the release carries no game');
      const manifest = await this.readManifest(game, version);
      if (manifest.pack.size !== game.packSize) {
        fail('pack', "the release's pack is not the one its manifest names");
      }
      const { route, why } = routeFor({ seed: store.seed, manifest, failed: store.failed() });
      if (route === 'game') {
        void this.download(store, manifest, game.pack);
        return 'game';
      }
      console.warn(`[game] v${version} is the installer's: ${why}`);
    } catch (error) {
      this.job = null;
      return this.excludeIfFaulty(store, version, error) ? 'installer' : 'offline';
    }
    this.job = null;
    return 'installer';
  }

  /** Returns true if the release itself is faulty: it is not tried again. Connection errors may pass. */
  private excludeIfFaulty(store: GameStore, version: string, error: unknown): boolean {
    const isToBlame = error instanceof GameChannelError;
    if (isToBlame) this.excludeVersion(store, version);
    const next = isToBlame ? "the installer's path takes it" : 'it is tried again later';
    console.warn(`[game] the channel could not bring v${version} - ${next}: ${errorText(error)}`);
    return isToBlame;
  }

  private async readManifest(game: GameAssets, version: string): Promise<Manifest> {
    const { releases } = this.options;
    const bytes = await this.readWhole(game.manifest);
    if (releases.key !== null) {
      if (game.signature === undefined) fail('signature', 'the release is not signed');
      checkSignature(bytes, await this.readWhole(game.signature), releases.key);
    }
    return parseManifestFile(bytes, { version });
  }

  private async readWhole(link: string): Promise<Uint8Array> {
    for (let tries = 1; ; tries++) {
      try {
        const signal = AbortSignal.timeout(MANIFEST_MS);
        const answer = await this.options.releases.download(link, { signal });
        if (answer.status === 404) fail('shape', 'the release lists what it does not have');
        if (!answer.ok) throw new Error(`its manifest answered HTTP ${answer.status}`);
        return await readBody(answer, MANIFEST_MAX);
      } catch (error) {
        if (error instanceof GameChannelError || tries >= MANIFEST_TRIES) throw error;
      }
    }
  }

  private async download(store: GameStore, manifest: Manifest, pack: string): Promise<void> {
    const { version } = manifest;
    const { launcher } = this.shell;
    const { releases, stallMs = DOWNLOAD_STALL_MS, pauseMs = PAUSE_MS } = this.options;
    let shown = -1;
    try {
      await store.stage(manifest, {
        fetchRange: (start, end, onBytes) => {
          const ask = (wishes: RequestInit) => releases.download(pack, wishes);
          return fetchRange({ start, end, onBytes, ask, stallMs, pauseMs });
        },
        onProgress: ({ transferred, total }) => {
          const percent = total > 0 ? (100 * transferred) / total : 100;
          if (shown < 0) launcher?.dispatch({ type: 'game-available', version, total });
          // Reports only whole percents, because each report redraws the launcher.
          if (Math.floor(percent) === shown) return;
          shown = Math.floor(percent);
          launcher?.dispatch({ type: 'progress', percent, transferred, total });
        },
      });
      this.job = null;
    } catch (error) {
      this.job = null;
      this.failed(store, version, error);
      return;
    }
    this.arrived(store, version);
  }

  private arrived(store: GameStore, version: string): void {
    const { gameWindow, launcher } = this.shell;
    try {
      if (!gameWindow || gameWindow.isClosed) {
        store.activate(version);
        launcher?.dispatch({ type: 'game-applied', version });
        return;
      }
      // Activated only at the next load, not while a page is running.
      if (store.ready() !== version) store.markReady(version);
    } catch (error) {
      this.failed(store, version, error);
      return;
    }
    this.options.notes.setReady({ version, game: true });
  }

  private failed(store: GameStore, version: string, error: unknown): void {
    if (this.excludeIfFaulty(store, version, error)) this.options.handOver();
    else this.options.connectionFailed();
  }

  private excludeVersion(store: GameStore, version: string): void {
    try {
      store.fail(version);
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
