/**
 * Writes a complete copy of a release into its own folder. Files that this computer already has are linked, the others
 * downloaded. If it is interrupted, the next attempt continues with the files that are there.
 */

import {
  chmodSync,
  linkSync,
  mkdirSync,
  readdirSync,
  readFileSync,
  rmSync,
  type Stats,
  statSync,
} from 'node:fs';
import path from 'node:path';
import { makeFolder, writeAtomic } from '../lib/atomicFile';
import { copyFolder } from './copies';
import { APP_PACK, fail, type Manifest, type PackNames, RUNTIME_PACKS, sha256 } from './gameFormat';
import { asNoRoomError, checkRoom, NoRoomError, stageFiles } from './gameStaging';
import { fetchRange } from './packRange';
import { type PackAssets, packAssetsOf } from './releaseFiles';
import type { LatestRelease, Releases } from './releases';

/** A pack that belongs to the copy. */
interface Part {
  readonly names: PackNames;
  readonly assets: PackAssets;
  /** Below the copy's folder. */
  readonly folder: string;
}

export interface ReleaseCopy {
  readonly id: string;
  readonly version: string;
  readonly parts: readonly Part[];
}

/** What a copy for this platform consists of. Null if the release does not have all of it. */
export function copyOf(release: LatestRelease, version: string, platform: string): ReleaseCopy | null {
  const runtime = RUNTIME_PACKS[platform];
  const app = packAssetsOf(release.assets, APP_PACK);
  const beside = runtime && packAssetsOf(release.assets, runtime);
  if (!runtime || !app || !beside) return null;
  const parts = [
    { names: APP_PACK, assets: app, folder: 'app' },
    { names: runtime, assets: beside, folder: '' },
  ];
  return { id: sha256(Buffer.from(app.id + beside.id)), version, parts };
}

export interface CopyStagingOptions {
  readonly releases: Releases;
  /** The folder of all copies. */
  readonly root: string;
  /** Files, and folders with files, whose content may be reused. */
  readonly sources: readonly string[];
  readonly onProgress: (progress: { transferred: number; total: number }) => void;
  readonly stallMs: number;
  readonly pauseMs: number;
}

function statOf(file: string): Stats | null {
  try {
    return statSync(file, { throwIfNoEntry: false }) ?? null;
  } catch {
    return null;
  }
}

function filesBelow(source: string): string[] {
  if (statOf(source)?.isFile()) return [source];
  try {
    const entries = readdirSync(source, { recursive: true, withFileTypes: true });
    return entries
      .filter((entry) => entry.isFile())
      .map((entry) => path.join(entry.parentPath ?? entry.path, entry.name));
  } catch {
    return [];
  }
}

/** Paths of existing files by digest. Only files with a wanted size are read. */
function findContent(manifests: readonly Manifest[], sources: readonly string[]): Map<string, string> {
  const sizes = new Set(manifests.flatMap(({ files }) => files.map(({ size }) => size)));
  const found = new Map<string, string>();
  for (const file of new Set(sources.flatMap(filesBelow))) {
    const size = statOf(file)?.size;
    if (!size || !sizes.has(size)) continue;
    try {
      const digest = sha256(readFileSync(file));
      if (!found.has(digest)) found.set(digest, file);
    } catch {
      // It is downloaded instead.
    }
  }
  return found;
}

/**
 * A link needs no room, and stays when the other copy is deleted. Returns false if the file has to be copied: it is on
 * another disk, or the file system has no links.
 */
function link(source: string, target: string): boolean {
  rmSync(target, { force: true });
  try {
    makeFolder(path.dirname(target));
    linkSync(source, target);
    return true;
  } catch {
    return false;
  }
}

/** Deletes what an earlier attempt has left and the release does not contain. */
function deleteOthers(folder: string, wanted: ReadonlySet<string>): void {
  for (const file of filesBelow(folder)) if (!wanted.has(file)) rmSync(file, { force: true });
}

export async function stageCopy(copy: ReleaseCopy, options: CopyStagingOptions): Promise<string> {
  const { releases, root, sources, onProgress, stallMs, pauseMs } = options;
  const folder = copyFolder(root, copy);
  const manifests = await Promise.all(
    copy.parts.map(({ assets, names }) => releases.manifest(assets, names, copy.version)),
  );
  mkdirSync(folder, { recursive: true, mode: 0o700 });
  // First the copy's own folder: its files from an earlier attempt are complete.
  const content = findContent(manifests, [folder, ...sources]);
  const wanted = new Set<string>();
  const plans = copy.parts.map((part, index) => {
    const manifest = manifests[index]!;
    const placed = manifest.files.map((file) => {
      const target = path.join(folder, part.folder, file.path);
      if (wanted.has(target)) fail('path', `two packs have ${file.path}`);
      wanted.add(target);
      return { file, target, source: content.get(file.sha256) };
    });
    return { part, manifest, placed, fetch: placed.flatMap((one) => (one.source ? [] : [one.file])) };
  });

  const toCopy = plans.flatMap(({ placed }) =>
    placed.flatMap(({ file, source, target }) =>
      source && source !== target && !link(source, target) ? [{ file, source, target }] : [],
    ),
  );
  const toFetch = plans.flatMap(({ fetch }) => fetch);
  const needed = checkRoom(root, [...toFetch, ...toCopy.map(({ file }) => file)]);

  const totals = plans.map(() => ({ transferred: 0, total: 0 }));
  totals.forEach((part, index) => {
    part.total = plans[index]!.fetch.reduce((sum, { length }) => sum + length, 0);
  });
  const report = () =>
    onProgress({
      transferred: totals.reduce((sum, { transferred }) => sum + transferred, 0),
      total: totals.reduce((sum, { total }) => sum + total, 0),
    });
  report();
  try {
    for (const { source, target } of toCopy) writeAtomic(target, readFileSync(source));
    for (const [index, { part, manifest, fetch }] of plans.entries()) {
      const target = path.join(folder, part.folder);
      const plan = { seed: [], carry: [], fetch, bytes: 0 };
      await stageFiles(
        manifest,
        plan,
        { folder: target, sourceOf: () => '' },
        {
          fetchRange: (start, end, onBytes) => {
            const ask = (wishes: RequestInit) => releases.download(part.assets.pack, wishes);
            return fetchRange({ start, end, onBytes, ask, stallMs, pauseMs });
          },
          onProgress: (progress) => {
            totals[index] = { ...progress };
            report();
          },
        },
      );
      // Programs must be executable; other systems ignore it.
      const program = path.join(target, part.names.entry);
      if (part.folder === '' && !(statSync(program).mode & 0o100)) chmodSync(program, 0o755);
    }
  } catch (error) {
    const told = asNoRoomError(error, needed);
    if (told instanceof NoRoomError) rmSync(folder, { recursive: true, force: true });
    throw told;
  }
  deleteOthers(folder, wanted);
  return folder;
}
