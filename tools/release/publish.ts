/** Completes the folder that is uploaded: the list of releases, the page of the latest one and its downloads. */

import { createHash, type KeyObject } from 'node:crypto';
import { createReadStream, linkSync, mkdirSync, readdirSync, statSync, writeFileSync } from 'node:fs';
import path from 'node:path';
import type { NewsItem } from '../../app/updates/patchNotes';
import { DOWNLOAD_FILES, LEGACY_DOWNLOAD_FILES } from '../../app/updates/releaseFiles';
import { LIST_FILE } from '../../app/updates/releaseList';
import { isNewer } from '../../app/updates/versions';
import { HOW_TO } from './archives';
import { versionFolder } from './build';
import { type ListedFile, type ListedRelease, releaseList } from './list';

export interface PublishOptions {
  /** The release's folder. */
  readonly out: string;
  readonly version: string;
  /**
   * Without it, the list names the release by its tag.
   */
  readonly update?: string | undefined;
  /** The address that the folder is uploaded to. */
  readonly service: string;
  /**
   * Without a key the list is written with no signature.
   */
  readonly key?: KeyObject | undefined;
  /** The notes of all versions. Earlier ones are listed without files, for the launcher's news. */
  readonly notes: readonly NewsItem[];
}

/**
 * Hashes the file chunk by chunk, so that a large archive never has to fit into memory as a whole.
 */
async function listedFile(folder: string, name: string): Promise<ListedFile> {
  const file = path.join(folder, name);
  const hash = createHash('sha256');
  for await (const chunk of createReadStream(file)) hash.update(chunk as Uint8Array);
  return { name, size: statSync(file).size, sha256: hash.digest('hex') };
}

/**
 * The order here is the order of the links on the page. Each key must exist in both tables of
 * download names, because `publish` looks it up in both.
 */
const SYSTEMS: readonly (readonly [keyof typeof DOWNLOAD_FILES, string])[] = [
  ['winSetup', 'Windows'],
  ['winPortable', 'Windows, without an installation'],
  ['mac', 'Mac'],
  ['linux', 'Linux'],
];

/**
 * A system whose download was not built gets no line. The links are relative to
 * `releases/latest/`, where the page lies. Sizes are rounded to whole megabytes: 87,600,000 bytes
 * are shown as 88 MB.
 */
function latestPage(version: string, files: readonly ListedFile[]): string {
  const links = SYSTEMS.flatMap(([key, system]) => {
    const file = files.find(({ name }) => name === DOWNLOAD_FILES[key]);
    if (!file) return [];
    const size = Math.round(file.size / 1e6);
    return [`<li><a href="download/${file.name}">${system}</a> (${size} MB)</li>`];
  });
  return `<!doctype html>
<html lang="en">
  <meta charset="utf-8" />
  <meta name="viewport" content="width=device-width" />
  <title>CVO Zuvuvu</title>
  <style>
    body { max-width: 34rem; margin: 12vh auto; padding: 0 1.5rem; background: #0a0c11; color: #e6d4ab; font: 1.1rem/1.7 system-ui, sans-serif; }
    a { color: #e0a84c; }
  </style>
  <h1>CVO Zuvuvu ${version}</h1>
  <ul>${links.join('')}</ul>
  <p><a href="download/${encodeURIComponent(HOW_TO)}">How to start it</a></p>
</html>
`;
}

/**
 * Expects the version's folder to be complete, since each file found there is hashed and listed. A
 * file added afterwards would be missing from the list.
 */
export async function publish(options: PublishOptions): Promise<void> {
  const { out, version, update, service, key, notes } = options;
  const folder = versionFolder(out, version);
  const upload = path.join(out, 'upload');
  const latest = path.join(upload, 'releases', 'latest');
  mkdirSync(path.join(latest, 'download'), { recursive: true });
  const files = await Promise.all(readdirSync(folder).map((name) => listedFile(folder, name)));
  // Hard links give a download a second name without a second copy of its bytes. Both folders must
  // be on the same file system, and linking fails if the name is already taken.
  const link = (from: string, to: string) =>
    linkSync(path.join(folder, from), path.join(latest, 'download', to));
  for (const { name } of files) {
    // Inside this loop `key` is the name of a system, not the signing key.
    const key = SYSTEMS.map(([key]) => key).find((one) => DOWNLOAD_FILES[one] === name);
    if (key || name === HOW_TO) link(name, name);
    // The same file also stays available under its legacy name.
    if (key) link(name, LEGACY_DOWNLOAD_FILES[key]);
  }
  writeFileSync(path.join(latest, 'index.html'), latestPage(version, files));

  // Notes for this version may be missing, which leaves the body empty. An empty date counts as
  // missing too, hence `||`, and the current time takes its place.
  const own = notes.find((item) => item.version === version);
  const release: ListedRelease = {
    version,
    update,
    body: own?.text ?? '',
    publishedAt: own?.date || new Date().toISOString(),
    files,
  };
  // With version 1.2.3, notes of 1.1.0 stay and those of 1.3.0 are dropped. The notes of 1.2.3
  // itself are dropped too, because `release` already carries them.
  const earlier = notes
    // Notes of a version that is not released yet would announce it.
    .filter((item) => isNewer(version, item.version))
    .map(({ version, update, text, date }) => ({
      version,
      update,
      body: text,
      publishedAt: date,
      files: [],
    }));
  // The release itself comes first, before the earlier ones without files.
  writeFileSync(path.join(upload, LIST_FILE), releaseList([release, ...earlier], service, key));
}
