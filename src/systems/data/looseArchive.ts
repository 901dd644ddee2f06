/** Loose files (a picked folder, a drop, an unpacked pack) behind one door, whatever their folders and letter case. */

export interface LooseArchive {
  /** Normalised names. */
  readonly names: readonly string[];
  get(name: string): Blob | null;
}

/** A file's own name in upper case: the data folder knows neither sub-folders nor letter case. */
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
