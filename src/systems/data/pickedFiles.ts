/** Files that the player picks or drops: a folder gives all that lies in it. */

import { type LooseArchive, makeLooseArchive } from './looseArchive';
import { readZip, type ZipFile } from './zip';

declare global {
  interface Window {
    /** Not in every browser. */
    showSaveFilePicker?: (options: { readonly suggestedName: string }) => Promise<FileSystemFileHandle>;
  }
}

/** More than any data folder holds; whoever drops a whole disk is not kept waiting for it. */
const MOST_FILES = 20_000;

/** Asks for a folder with the browser's own window; null when the player changed their mind. */
export async function pickFolder(): Promise<LooseArchive | null> {
  const files = await pickFiles('folder');
  return files && archiveOf(files);
}

/**
 * Asks for a folder, or for files with one of the endings (`.zip`); null when the player changed their mind. Some files
 * only work together, such as an archive and its master file: all are picked at once, unless `several` is false.
 */
export function pickFiles(
  wanted: 'folder' | readonly string[],
  several = true,
): Promise<readonly File[] | null> {
  const input = document.createElement('input');
  input.type = 'file';
  if (wanted === 'folder') input.webkitdirectory = true;
  else {
    input.accept = wanted.join();
    input.multiple = several;
  }
  return new Promise((answer) => {
    input.onchange = () => answer([...(input.files ?? [])].slice(0, MOST_FILES));
    input.oncancel = () => answer(null);
    input.click();
  });
}

/** Picked files with their bytes, as far as their names are wanted; a zip archive gives what lies in it. */
export async function unpackPicked(files: readonly File[], wanted: RegExp): Promise<readonly ZipFile[]> {
  const all: ZipFile[] = [];
  for (const file of files) {
    const name = file.webkitRelativePath || file.name;
    const isZip = /\.zip$/i.test(name);
    if (!isZip && !wanted.test(name)) continue;
    const bytes = new Uint8Array(await file.arrayBuffer());
    all.push(...(isZip ? await readZip(bytes) : [{ name, bytes }]));
  }
  return all.filter(({ name }) => wanted.test(name));
}

/** Lets the player keep a file where they like; false when they changed their mind. */
export async function saveFile(name: string, bytes: Uint8Array<ArrayBuffer>): Promise<boolean> {
  if (!window.showSaveFilePicker) {
    const link = document.createElement('a');
    link.href = URL.createObjectURL(new Blob([bytes]));
    link.download = name;
    link.click();
    setTimeout(() => URL.revokeObjectURL(link.href), 60_000);
    return true;
  }
  let file: FileSystemFileHandle;
  try {
    file = await window.showSaveFilePicker({ suggestedName: name });
  } catch {
    return false;
  }
  const writer = await file.createWritable();
  await writer.write(bytes);
  await writer.close();
  return true;
}

const archiveOf = (files: readonly File[]): LooseArchive =>
  makeLooseArchive(files.slice(0, MOST_FILES).map((blob) => ({ name: blob.name, blob })));

/** What a drop brought. Must be asked within the event: its entries are gone afterwards. */
export function droppedEntries(transfer: DataTransfer | null): readonly FileSystemEntry[] {
  return [...(transfer?.items ?? [])].flatMap((item) => item.webkitGetAsEntry() ?? []);
}

/** Every file in the dropped entries, folders within folders too. */
export async function walkDroppedEntries(entries: readonly FileSystemEntry[]): Promise<LooseArchive> {
  const files: File[] = [];
  const waiting = [...entries];
  for (let entry = waiting.pop(); entry && files.length < MOST_FILES; entry = waiting.pop()) {
    if (entry.isFile) files.push(await fileOf(entry as FileSystemFileEntry));
    else waiting.push(...(await listOf(entry as FileSystemDirectoryEntry)));
  }
  return archiveOf(files);
}

const fileOf = (entry: FileSystemFileEntry) =>
  new Promise<File>((resolve, reject) => entry.file(resolve, reject));

async function listOf(folder: FileSystemDirectoryEntry): Promise<readonly FileSystemEntry[]> {
  const reader = folder.createReader();
  const all: FileSystemEntry[] = [];
  // The reader answers in portions, and an empty one at the end.
  for (;;) {
    const some = await new Promise<FileSystemEntry[]>((resolve, reject) =>
      reader.readEntries(resolve, reject),
    );
    if (some.length === 0) return all;
    all.push(...some);
  }
}
