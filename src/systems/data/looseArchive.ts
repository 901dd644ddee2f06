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

/**
 * The files of the one folder that has all `required` files, and of its sub-folders, as a chosen folder may also have
 * installers, backups or a second copy of the game. All files if there is no such folder.
 */
export function findFolder<File extends { readonly name: string }>(
  files: readonly File[],
  required: readonly string[],
): readonly File[] {
  const folderOf = ({ name }: File) => name.slice(0, -normalizeName(name).length);
  const folders = new Map<string, File[]>();
  for (const file of files) {
    const folder = folders.get(folderOf(file));
    if (folder) folder.push(file);
    else folders.set(folderOf(file), [file]);
  }
  const isComplete = (own: readonly File[]) => {
    const names = new Set(own.map(({ name }) => normalizeName(name)));
    return required.every((name) => names.has(name));
  };
  const [folder, own] = [...folders].find(([, inside]) => isComplete(inside)) ?? [];
  if (folder === undefined || !own) return files;
  const below = files.filter((file) => file.name.startsWith(folder) && folderOf(file) !== folder);
  // If a name occurs twice, the archive keeps the last file.
  return [...below, ...own];
}

export function makeLooseArchive(
  files: Iterable<{ readonly name: string; readonly blob: Blob }>,
): LooseArchive {
  const byName = new Map<string, Blob>();
  for (const { name, blob } of files) byName.set(normalizeName(name), blob);
  return { names: [...byName.keys()], get: (name) => byName.get(normalizeName(name)) ?? null };
}
