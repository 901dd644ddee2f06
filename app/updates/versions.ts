/** Parses and compares versions. Invalid versions are never newer. */

export type Version = readonly [major: number, minor: number, patch: number];

/**
 * Null and undefined become an empty text, which matches neither shape and gives null. The parts
 * become numbers, so that 10 counts as more than 9.
 */
function parse(text: unknown, shape: RegExp): Version | null {
  const [, major, minor, patch] = shape.exec(String(text ?? '').trim()) ?? [];
  if (major === undefined || minor === undefined || patch === undefined) return null;
  return [Number(major), Number(minor), Number(patch)];
}

export function parseReleaseTag(tag: unknown): Version | null {
  return parse(tag, /^app-v(\d+)\.(\d+)\.(\d+)$/);
}

export function parseVersion(version: unknown): Version | null {
  return parse(version, /^(\d+)\.(\d+)\.(\d+)$/);
}

/** Negative if `a` is older. */
export function compareVersions(a: Version, b: Version): number {
  // A difference of 0 lets `||` go on to the next part: 1.10.0 against 1.9.3 gives 0, then 1, so
  // the patch numbers are not looked at.
  return a[0] - b[0] || a[1] - b[1] || a[2] - b[2];
}

export function isNewer(version: unknown, than: unknown): boolean {
  const [a, b] = [parseVersion(version), parseVersion(than)];
  return a !== null && b !== null && compareVersions(a, b) > 0;
}

/**
 * The two sides have different forms: '1.2.0' and 'app-v1.2.1' give true, but a tag without its
 * prefix gives false.
 */
export function isNewerRelease(currentVersion: unknown, tag: unknown): boolean {
  const current = parseVersion(currentVersion);
  const release = parseReleaseTag(tag);
  return current !== null && release !== null && compareVersions(release, current) > 0;
}

/**
 * ' app-v1.2.3 ' gives '1.2.3', and a tag that does not parse gives null.
 */
export function versionOfTag(tag: unknown): string | null {
  return parseReleaseTag(tag) && String(tag).trim().slice('app-v'.length);
}
