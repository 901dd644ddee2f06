/**
 * The game versions on this computer: the installed pages, and a folder for each downloaded version with the
 * files that differ. A new version is written completely, then runs on trial. The previous one is deleted
 * only after the game has started with the new one. `state.json` always names a complete version.
 */

import { readdirSync, readFileSync, rmSync, statSync } from 'node:fs';
import path from 'node:path';
import { writeAtomic } from '../lib/atomicFile';
import {
  GAME_CHANNEL,
  GAME_ENTRY,
  GameChannelError,
  isSafeGamePath,
  type Manifest,
  readSeed,
  type Seed,
} from './gameFormat';
import { type Digests, planUpdate, type UpdatePlan } from './gamePlan';
import { asNoRoomError, checkRoom, type StageOptions, stageFiles } from './gameStaging';
import { isNewerRelease } from './versions';

/** The number of failed manifests that are stored. */
export const FAILED_KEEP = 20;

/** Versions are used as names of folders that are written and deleted, so nothing else is accepted. */
const VERSION = /^\d+\.\d+\.\d+$/;
/** Only these may be deleted: version folders, and temporary files of an interrupted write. */
const DELETABLE = /^(?:v\d+\.\d+\.\d+|state\.json\.~\d+)$/;

export interface GameState {
  readonly channel: number;
  /** The installed version that this state belongs to. */
  readonly seed: string;
  /** Null if the installed pages are used. */
  readonly current: string | null;
  /** The version to return to if `current` does not start. */
  readonly previous: string | null;
  readonly trial: boolean;
  readonly tries: number;
  /** Becomes active at the page's next load, or at the next start. */
  readonly ready: string | null;
  /** Manifests by their `id`, oldest first. A corrected upload of the same version counts as new. */
  readonly failed: readonly string[];
}

interface VersionIndex {
  readonly version: string;
  /** The manifest's `id`. */
  readonly manifest: string;
  readonly files: ReadonlyMap<string, { readonly sha256: string; readonly own: boolean }>;
}

function readJson(file: string): unknown {
  return JSON.parse(readFileSync(file, 'utf8'));
}

function newer(version: string | null, than: string): version is string {
  return version !== null && isNewerRelease(than, `app-v${version}`);
}

/**
 * The index of the installed pages; null if it is missing or belongs to another version of the application.
 */
export function loadSeed(file: string, appVersion: string): Seed | null {
  try {
    const seed = readSeed(readJson(file));
    return seed.version === appVersion ? seed : null;
  } catch {
    return null;
  }
}

export interface GameStoreOptions {
  readonly root: string;
  readonly seed: Seed;
  /** The folder of the installed pages. */
  readonly dist: string;
}

export function openGameStore(options: GameStoreOptions): GameStore {
  return new GameStore(options);
}

export class GameStore {
  readonly root: string;
  readonly seed: Seed;
  private readonly dist: string;
  private readonly seedFiles: Digests;
  private readonly staging = new Set<string>();
  private saved: GameState;
  /** The running version's index; null while the installed pages are used. */
  private index: VersionIndex | null = null;

  constructor({ root, seed, dist }: GameStoreOptions) {
    this.root = root;
    this.seed = seed;
    this.dist = dist;
    this.seedFiles = new Map(seed.files.map((file) => [file.path, file.sha256]));
    this.saved = this.readState() ?? this.startOver();
    const { current, previous, ready } = this.saved;
    if (current !== null) {
      this.index = newer(current, seed.version) ? this.readIndex(current) : null;
      if (!this.index) this.fallBack(newer(previous, seed.version) ? previous : null);
    }
    this.sweep(this.saved.current, this.saved.previous, ready);
  }

  version(): string {
    return this.index?.version ?? this.seed.version;
  }

  /** Whether a downloaded version is in use. */
  active(): boolean {
    return this.index !== null;
  }

  ready(): string | null {
    return this.saved.ready;
  }

  /** `manifest` is a manifest's `id`. */
  hasFailed(manifest: string): boolean {
    return this.saved.failed.includes(manifest);
  }

  failed(): string[] {
    return [...this.saved.failed];
  }

  state(): GameState {
    return { ...this.saved, failed: this.failed() };
  }

  /** The path of a file of the running version; null if it has no such file. */
  resolve(rel: string): string | null {
    const file = this.index?.files.get(rel);
    if (!this.index || !file) return null;
    return file.own ? path.join(this.filesOf(this.index.version), rel) : path.join(this.dist, rel);
  }

  planFor(manifest: Manifest): UpdatePlan {
    const files = [...(this.index?.files ?? [])].filter(([, { own }]) => own);
    const own = new Map(files.map(([rel, file]) => [rel, file.sha256]));
    return planUpdate(manifest, { seed: this.seedFiles, own });
  }

  /** Writes a version's files. It is not used until `activate` or `markReady` is called. */
  async stage(
    manifest: Manifest,
    options: StageOptions,
  ): Promise<{ version: string; bytes: number; files: number }> {
    const { version } = manifest;
    if (!VERSION.test(version)) throw new GameChannelError('state', `v${version} is no version`);
    if (version === this.version() || this.staging.has(version)) {
      throw new GameChannelError('state', `v${version} is in use here`);
    }
    const plan = this.planFor(manifest);
    const from = this.version();
    this.staging.add(version);
    let needed = 0;
    try {
      // Deleted first: an old index would make incomplete files look valid.
      rmSync(this.folderOf(version), { recursive: true, force: true });
      needed = checkRoom(this.root, [...plan.carry, ...plan.fetch]);
      const folder = this.filesOf(version);
      const sourceOf = (file: UpdatePlan['carry'][number]) =>
        path.join(file.from.own ? this.filesOf(from) : this.dist, file.from.path);
      const { bytes, own } = await stageFiles(manifest, plan, { folder, sourceOf }, options);
      const files = manifest.files.map(({ path: rel, size, sha256 }) => {
        return { path: rel, size, sha256, own: own.has(rel) };
      });
      // Written last: a folder without an index is not a version.
      this.writeJson(this.indexOf(version), { channel: GAME_CHANNEL, version, manifest: manifest.id, files });
      if (!this.readIndex(version)) {
        throw new GameChannelError('state', `v${version} did not read back whole`);
      }
      return { version, bytes, files: own.size };
    } catch (error) {
      this.discard(`v${version}`);
      throw asNoRoomError(error, needed);
    } finally {
      this.staging.delete(version);
    }
  }

  /** Switches to a staged version, on trial. */
  activate(version: string): void {
    const index = this.staged(version);
    const { current, trial, previous, ready } = this.saved;
    const unproved = trial && current !== version ? current : null;
    this.save({
      current: version,
      previous: trial || current === version ? previous : current,
      trial: true,
      tries: 0,
      ready: ready === version ? null : ready,
    });
    this.index = index;
    if (unproved !== null) this.discard(`v${unproved}`);
  }

  /** Schedules a staged version for the page's next load or the next start. */
  markReady(version: string): void {
    this.staged(version);
    const { ready } = this.saved;
    this.save({ ready: version });
    if (ready !== version) this.dropUnnamed(ready);
  }

  /** Excludes a manifest, by its `id`, from further downloads. */
  fail(manifest: string): void {
    if (manifest === '' || this.hasFailed(manifest)) return;
    this.save({ failed: this.failedWith(manifest) });
  }

  /** Call once at each start, before any page is served. */
  startup(): { rolledBack?: string; activated?: string } {
    const { trial, tries } = this.saved;
    const rolledBack = trial && tries > 0 ? this.rollback() : null;
    const { ready } = this.saved;
    let activated: string | null = null;
    const waiting = newer(ready, this.version()) ? this.readIndex(ready) : null;
    if (ready !== null && waiting && !this.hasFailed(waiting.manifest)) {
      this.activate(ready);
      activated = ready;
    } else if (ready !== null) {
      this.save({ ready: null });
      this.dropUnnamed(ready);
    }
    return { ...(rolledBack ? { rolledBack } : {}), ...(activated ? { activated } : {}) };
  }

  /** Called when the game's page starts to load. */
  bootStarting(): void {
    if (this.saved.trial && this.saved.tries === 0) this.save({ tries: 1 });
  }

  /** Called when the game has started: ends the trial and deletes the previous version. */
  bootDone(): boolean {
    if (!this.saved.trial) return false;
    this.save({ trial: false, tries: 0, previous: null });
    this.sweep(this.saved.current, this.saved.ready);
    return true;
  }

  /** Returns to the previous version because the one on trial does not start. Returns the failed version. */
  rollback(): string | null {
    const { current, previous, trial } = this.saved;
    if (current === null || !trial) return null;
    this.fallBack(previous, this.index ? this.failedWith(this.index.manifest) : this.saved.failed);
    this.discard(`v${current}`);
    return current;
  }

  private fallBack(previous: string | null, failed = this.saved.failed): void {
    const index = previous === null ? null : this.readIndex(previous);
    this.save({ current: index?.version ?? null, previous: null, trial: false, tries: 0, failed });
    this.index = index;
  }

  private failedWith(manifest: string): string[] {
    return [...this.saved.failed.filter((one) => one !== manifest), manifest].slice(-FAILED_KEEP);
  }

  private folderOf(version: string): string {
    return path.join(this.root, `v${version}`);
  }

  private filesOf(version: string): string {
    return path.join(this.folderOf(version), 'files');
  }

  private indexOf(version: string): string {
    return path.join(this.folderOf(version), 'index.json');
  }

  private writeJson(file: string, value: unknown): void {
    writeAtomic(file, JSON.stringify(value));
  }

  /** Changes the state in memory only after it was written to the disk. */
  private save(changes: Partial<GameState>, before = this.saved): GameState {
    const state = { ...before, ...changes };
    this.writeJson(path.join(this.root, 'state.json'), state);
    this.saved = state;
    return state;
  }

  /** The saved state; null if there is none for these installed pages. */
  private readState(): GameState | null {
    let stored: Readonly<Record<string, unknown>>;
    try {
      stored = readJson(path.join(this.root, 'state.json')) as Readonly<Record<string, unknown>>;
      if (stored['channel'] !== GAME_CHANNEL || stored['seed'] !== this.seed.version) return null;
    } catch {
      return null;
    }
    const version = (key: string) => {
      const value = stored[key];
      return typeof value === 'string' && VERSION.test(value) ? value : null;
    };
    const failed = Array.isArray(stored['failed']) ? stored['failed'] : [];
    return {
      ...stored,
      channel: GAME_CHANNEL,
      seed: this.seed.version,
      current: version('current'),
      previous: version('previous'),
      trial: stored['trial'] === true,
      tries: stored['tries'] === 1 ? 1 : 0,
      ready: version('ready'),
      failed: failed.filter((one): one is string => typeof one === 'string').slice(-FAILED_KEEP),
    };
  }

  /** A new installation is at least as new as any version downloaded before. */
  private startOver(): GameState {
    const fresh: GameState = {
      channel: GAME_CHANNEL,
      seed: this.seed.version,
      current: null,
      previous: null,
      trial: false,
      tries: 0,
      ready: null,
      failed: [],
    };
    return this.save({}, fresh);
  }

  private staged(version: string): VersionIndex {
    const index = VERSION.test(version) ? this.readIndex(version) : null;
    if (!index) throw new GameChannelError('state', `v${version} is not staged here`);
    return index;
  }

  /** Null unless all files of the version exist. */
  private readIndex(version: string): VersionIndex | null {
    try {
      const {
        channel,
        version: named,
        manifest,
        files,
      } = readJson(this.indexOf(version)) as Record<string, unknown>;
      if (channel !== GAME_CHANNEL || named !== version || !Array.isArray(files)) return null;
      if (typeof manifest !== 'string') return null;
      const read = new Map<string, { sha256: string; own: boolean }>();
      // Kept fast, because it checks thousands of files before the first window opens.
      const folder = this.filesOf(version);
      for (const { path: rel, size, sha256, own } of files as Readonly<Record<string, unknown>>[]) {
        if (!isSafeGamePath(rel) || typeof sha256 !== 'string') return null;
        const inPlace =
          own === true ? statSync(`${folder}/${rel}`).size === size : this.seedFiles.get(rel) === sha256;
        if (!inPlace) return null;
        read.set(rel, { sha256, own: own === true });
      }
      return read.has(GAME_ENTRY) ? { version, manifest, files: read } : null;
    } catch {
      return null;
    }
  }

  /** If another program has a file open, a later sweep deletes the rest. */
  private discard(entry: string): void {
    try {
      rmSync(path.join(this.root, entry), { recursive: true, force: true });
    } catch {
      // The state no longer refers to it.
    }
  }

  private dropUnnamed(version: string | null): void {
    const { current, previous } = this.saved;
    if (version !== null && version !== current && version !== previous) this.discard(`v${version}`);
  }

  private sweep(...kept: readonly (string | null)[]): void {
    const names = new Set([...kept, ...this.staging].map((version) => `v${version}`));
    let entries: string[];
    try {
      entries = readdirSync(this.root);
    } catch {
      return;
    }
    for (const entry of entries) {
      if (DELETABLE.test(entry) && !names.has(entry)) this.discard(entry);
    }
  }
}
