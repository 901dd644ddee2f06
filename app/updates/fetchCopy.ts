/** Looks for a newer release, downloads a complete copy of it, and deletes copies that are no longer needed. */

import { existsSync, readdirSync, rmSync } from 'node:fs';
import path from 'node:path';
import type { DownloadProgress } from '../runtime/runtime';
import { COPY_FOLDER, type Copy, copyFolder, hasFailed, newCopy, readCopies, writeCopies } from './copies';
import { copyOf, stageCopy } from './copyStaging';
import { GameChannelError } from './gameFormat';
import { NoRoomError } from './gameStaging';
import type { CopyFacts } from './ownCopy';
import { progressReports } from './progressReports';
import { releaseServiceAt } from './releaseFiles';
import { Releases } from './releases';
import { isNewer, isNewerRelease, versionOfTag } from './versions';

export interface FetchRequest {
  readonly service: string;
  /** The public key that releases must be signed with. */
  readonly key: string | null;
  readonly facts: CopyFacts;
  readonly version: string;
  /** The folder of all copies. */
  readonly root: string;
  /** The folder of the running copy. It is never changed. */
  readonly running: string;
  /** Files, and folders with files, whose content may be reused. */
  readonly sources: readonly string[];
  readonly stallMs: number;
  readonly pauseMs: number;
}

export type FetchReport =
  | { readonly type: 'none' }
  /** The release cannot be installed this way: it lacks the packs, is faulty, or did not start. */
  | { readonly type: 'refused' }
  | { readonly type: 'available' | 'downloaded'; readonly version: string }
  | ({ readonly type: 'progress' } & DownloadProgress)
  /** `needed`: bytes that must be free, if the disk is full. */
  | { readonly type: 'failed'; readonly why: string; readonly needed: number | null };

type Report = (report: FetchReport) => void;

/** Deletes all copies but these and the running one. Call it only with the instance lock held. */
function keepOnly(request: FetchRequest, copies: readonly Copy[]): void {
  const { root, running } = request;
  const { copies: before, failed } = readCopies(root);
  if (JSON.stringify(copies) !== JSON.stringify(before)) writeCopies(root, { copies, failed });
  const kept = new Set([running, ...copies.map((copy) => copyFolder(root, copy))]);
  for (const name of existsSync(root) ? readdirSync(root) : []) {
    const folder = path.join(root, name);
    if (!COPY_FOLDER.test(name) || kept.has(folder)) continue;
    try {
      rmSync(folder, { recursive: true, force: true });
    } catch {
      // Another program has a file open. A later check deletes the rest.
    }
  }
}

export async function fetchCopy(request: FetchRequest, report: Report): Promise<void> {
  const { root, running, version: own } = request;
  const releases = new Releases(releaseServiceAt(request.service), request.key, request.facts);
  const release = await releases.latest();
  if (!release) return report({ type: 'failed', why: 'no list of releases', needed: null });
  const version = versionOfTag(release.tag);
  if (version === null || !isNewerRelease(own, release.tag)) {
    const { copies } = readCopies(root);
    const isCopy = copies.some((one) => copyFolder(root, one) === running);
    // Otherwise the player has downloaded this version by hand, and no start chooses older copies any more.
    keepOnly(request, isCopy ? copies : copies.filter((one) => isNewer(one.version, own)));
    return report({ type: 'none' });
  }
  const copy = copyOf(release, version, request.facts.platform);
  if (!copy || hasFailed(readCopies(root), copy.id)) {
    keepOnly(request, readCopies(root).copies);
    return report({ type: 'refused' });
  }
  try {
    report({ type: 'available', version });
    await stageCopy(copy, {
      ...request,
      releases,
      sources: [...request.sources, root],
      onProgress: progressReports((progress) => report({ type: 'progress', ...progress })),
    });
    // The running copy stays as well, for the case that the new one does not start.
    const own = readCopies(root).copies.filter((one) => copyFolder(root, one) === running);
    keepOnly(request, [newCopy(version, copy.id), ...own]);
    report({ type: 'downloaded', version });
  } catch (error) {
    if (error instanceof GameChannelError) {
      const { copies, failed } = readCopies(root);
      writeCopies(root, { copies, failed: [...failed, copy.id] });
    }
    const why = error instanceof Error ? error.message : String(error);
    report({ type: 'failed', why, needed: error instanceof NoRoomError ? error.needed : null });
  }
}
