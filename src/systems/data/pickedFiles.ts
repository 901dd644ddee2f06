/** Files that the player picks or drops: a folder gives all that lies in it. */

import { type LooseArchive, makeLooseArchive } from './looseArchive';

/** More than any data folder holds; whoever drops a whole disk is not kept waiting for it. */
const MOST_FILES = 20_000;

/** Asks for a folder with the browser's own window; null when the player changed their mind. */
export function pickFolder(): Promise<LooseArchive | null> {
  const input = document.createElement('input');
  input.type = 'file';
  input.webkitdirectory = true;
  return new Promise((answer) => {
    input.onchange = () => answer(archiveOf([...(input.files ?? [])]));
    input.oncancel = () => answer(null);
    input.click();
  });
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
