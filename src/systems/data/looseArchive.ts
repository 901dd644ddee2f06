/** A set of files (a chosen folder, a drop, an unpacked archive), accessed by name without folders and letter case. */

export interface LooseArchive {
  /** Normalised names. */
  readonly names: readonly string[];
  get(name: string): Blob | null;
}

/** File name without folders, in upper case. */
export function normalizeName(name: string): string {
  return name.slice(Math.max(name.lastIndexOf('/'), name.lastIndexOf('\\')) + 1).toUpperCase();
}

export function makeLooseArchive(
  files: Iterable<{ readonly name: string; readonly blob: Blob }>,
): LooseArchive {
  const byName = new Map<string, Blob>();
  for (const { name, blob } of files) byName.set(normalizeName(name), blob);
  return { names: [...byName.keys()], get: (name) => byName.get(normalizeName(name)) ?? null };
}
