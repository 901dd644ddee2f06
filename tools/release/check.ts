/** Reads an uploaded release as copies would: its list, all packs by ranges, and the files that players download. */

import { createHash } from 'node:crypto';
import { mkdtempSync, rmSync } from 'node:fs';
import os from 'node:os';
import path from 'node:path';
import { copyOf, type ReleaseCopy, stageCopy } from '../../app/updates/copyStaging';
import { GAME_PACK, RUNTIME_PACKS } from '../../app/updates/gameFormat';
import {
  type Asset,
  DOWNLOAD_FILES,
  LEGACY_DOWNLOAD_FILES,
  latestDownloadUrl,
  packAssetsOf,
  releaseServiceAt,
} from '../../app/updates/releaseFiles';
import { Releases } from '../../app/updates/releases';
import { versionOfTag } from '../../app/updates/versions';

/**
 * The platform here does not narrow the check: `checkRelease` passes each platform of
 * `RUNTIME_PACKS` to `copyOf` itself.
 */
const ANY_COPY = { packaged: true, portable: false, platform: 'linux' };

/** Null if the file arrives as listed. */
async function faultOf({ name, url, sha256 }: Asset): Promise<string | null> {
  const answer = await fetch(url);
  if (!answer.ok) return `${name} answers ${answer.status}`;
  const hash = createHash('sha256');
  // Hashed chunk by chunk, so that a large download is never held in memory as a whole. An answer
  // without a body counts as an empty file.
  for await (const chunk of answer.body ?? []) hash.update(chunk);
  return hash.digest('hex') === sha256 ? null : `${name} is not the file that is listed`;
}

/** `key` is the public key that copies trust. Returns all faults. */
export async function checkRelease(
  address: string,
  key: string | null,
  log: (line: string) => void,
): Promise<string[]> {
  const service = releaseServiceAt(address);
  if (!service) return [`"${address}" is no https address`];
  const releases = new Releases(service, key, ANY_COPY);
  const release = await releases.latest();
  const version = release && versionOfTag(release.tag);
  // Everything below needs the release's assets and version, so this fault is returned alone.
  if (!release || !version) return [`${service.list} has no release that a copy accepts`];
  log(`v${version}, ${release.assets.length} files${key ? ', signed' : ''}`);

  const faults: string[] = [];
  // Takes null as "no fault", so that results of `faultOf` can be passed on unchecked.
  const add = (fault: string | null) => fault && faults.push(fault);
  const root = mkdtempSync(path.join(os.tmpdir(), 'corvel-check-'));
  // Turns a failed download into a fault instead of throwing, so that one broken pack does not
  // keep the others from being checked.
  const stage = async (name: string, copy: ReleaseCopy | null) => {
    if (!copy) {
      add(`there is no update for ${name}`);
      return;
    }
    try {
      // Packs that were read for another system are not downloaded again.
      const options = { sources: [root], onProgress() {}, stallMs: 30_000, pauseMs: 1000 };
      await stageCopy(copy, { ...options, releases, root });
      log(`${name}: complete`);
    } catch (error) {
      add(`${name}: ${error instanceof Error ? error.message : error}`);
    }
  };
  try {
    const game = packAssetsOf(release.assets, GAME_PACK);
    // Stays null if the release lacks the game packs, which `stage` then reports as a missing
    // update.
    const parts = game && [{ names: GAME_PACK, assets: game, folder: 'game' }];
    await stage('the game channel', parts && { id: game.id, version, parts });
    for (const platform of Object.keys(RUNTIME_PACKS))
      await stage(platform, copyOf(release, version, platform));
  } finally {
    // Staged files are only needed to prove that they arrive, so the folder goes even if a step
    // above throws.
    rmSync(root, { recursive: true, force: true });
  }

  for (const key of Object.keys(DOWNLOAD_FILES) as (keyof typeof DOWNLOAD_FILES)[]) {
    const asset = release.assets.find(({ name }) => name === DOWNLOAD_FILES[key]);
    if (!asset) {
      add(`${DOWNLOAD_FILES[key]} is missing`);
      continue;
    }
    // Both names under the latest release must deliver the bytes of this one asset, since its
    // `sha256` is kept while name and URL are replaced. The prefix `latest/` tells these faults
    // from those of the asset's own URL, which is read next.
    for (const name of [DOWNLOAD_FILES[key], LEGACY_DOWNLOAD_FILES[key]])
      add(await faultOf({ ...asset, name: `latest/${name}`, url: latestDownloadUrl(service, name) }));
    add(await faultOf(asset));
    log(`${asset.name}: read`);
  }
  // Only the status counts here; the page's content is not read.
  const page = await fetch(service.page);
  if (!page.ok) add(`the page ${service.page} answers ${page.status}`);
  return faults;
}
