/** Files that the player chooses or drops. A folder gives all files in it. */

import { REQUIRED_KELTH2 } from '../../core/shell';
import { asUserGesture } from '../userGesture';
import { findFolder, type LooseArchive, makeLooseArchive } from './looseArchive';
import { readZip, type ZipFile } from './zip';

declare global {
  interface Window {
    /** Missing in some browsers. */
    showSaveFilePicker?: (options: { readonly suggestedName: string }) => Promise<FileSystemFileHandle>;
  }
}

/** More than any data folder has. Limits the time if somebody drops a whole disk. */
const MAX_FILES = 20_000;
const IS_ZIP = /\.zip$/i;

/** Shows the browser's folder dialog. Null if the player cancels. */
export async function pickFolder(): Promise<LooseArchive | null> {
  const files = await pickFiles('folder');
  return files && archiveOf(files.map((blob) => ({ name: blob.webkitRelativePath || blob.name, blob })));
}

/**
 * Shows a dialog for a folder, or for files with given endings such as `.zip`. Null if the player cancels. Several
 * files can be chosen unless `several` is false, as some belong together.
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
  // Outside the page, the browser may free it before the player has chosen.
  input.hidden = true;
  document.body.append(input);
  return new Promise<readonly File[] | null>((answer, fail) => {
    input.onchange = () => answer([...(input.files ?? [])].slice(0, MAX_FILES));
    input.oncancel = () => answer(null);
    asUserGesture(() => input.click()).catch(fail);
  }).finally(() => input.remove());
}

/** Reads the chosen files whose names match `wanted`, including those inside zip archives. */
export async function unpackPicked(files: readonly File[], wanted: RegExp): Promise<readonly ZipFile[]> {
  const all: ZipFile[] = [];
  for (const file of files) {
    const name = file.webkitRelativePath || file.name;
    const isZip = IS_ZIP.test(name);
    if (!isZip && !wanted.test(name)) continue;
    const bytes = new Uint8Array(await file.arrayBuffer());
    all.push(...(isZip ? await readZip(bytes) : [{ name, bytes }]));
  }
  return all.filter(({ name }) => wanted.test(name));
}

/** Saves a file where the player chooses. False if the player cancels. */
export async function saveFile(name: string, bytes: Uint8Array<ArrayBuffer>): Promise<boolean> {
  const { showSaveFilePicker } = window;
  if (!showSaveFilePicker) {
    const link = document.createElement('a');
    link.href = URL.createObjectURL(new Blob([bytes]));
    link.download = name;
    link.click();
    setTimeout(() => URL.revokeObjectURL(link.href), 60_000);
    return true;
  }
  let file: FileSystemFileHandle;
  try {
    file = await asUserGesture(() => showSaveFilePicker.call(window, { suggestedName: name }));
  } catch {
    return false;
  }
  const writer = await file.createWritable();
  await writer.write(bytes);
  await writer.close();
  return true;
}

interface NamedBlob {
  /** With its folders. */
  readonly name: string;
  readonly blob: Blob;
}

/** The data folder among the files. Zip archives are opened only without one: others may be large or damaged. */
async function archiveOf(files: readonly NamedBlob[]): Promise<LooseArchive> {
  const few = files.slice(0, MAX_FILES);
  const folder = findFolder(few, REQUIRED_KELTH2);
  const isMissing = folder === few;
  return makeLooseArchive(isMissing ? findFolder(await unpackArchives(few), REQUIRED_KELTH2) : folder);
}

async function unpackArchives(files: readonly NamedBlob[]): Promise<readonly NamedBlob[]> {
  const all: NamedBlob[] = [];
  for (const file of files) {
    if (!IS_ZIP.test(file.name)) all.push(file);
    else
      for (const { name, bytes } of await readZip(new Uint8Array(await file.blob.arrayBuffer())))
        all.push({ name: `${file.name}/${name}`, blob: new Blob([bytes]) });
  }
  return all;
}

/** Files that the player dropped, with those inside zip archives. */
export async function unpackFiles(files: readonly File[]): Promise<readonly File[]> {
  const all = await unpackArchives(files.map((blob) => ({ name: blob.name, blob })));
  return all.map(({ name, blob }) =>
    blob instanceof File ? blob : new File([blob], name.slice(name.lastIndexOf('/') + 1)),
  );
}

/** The dropped entries. Call it during the event, as they are not available afterwards. */
export function droppedEntries(transfer: DataTransfer | null): readonly FileSystemEntry[] {
  return [...(transfer?.items ?? [])].flatMap((item) => item.webkitGetAsEntry() ?? []);
}

/** All files of the dropped entries, including subfolders. */
export async function walkDroppedEntries(entries: readonly FileSystemEntry[]): Promise<LooseArchive> {
  const files: NamedBlob[] = [];
  const waiting = [...entries];
  for (let entry = waiting.pop(); entry && files.length < MAX_FILES; entry = waiting.pop()) {
    if (entry.isFile) files.push({ name: entry.fullPath, blob: await fileOf(entry as FileSystemFileEntry) });
    else waiting.push(...(await listOf(entry as FileSystemDirectoryEntry)));
  }
  return archiveOf(files);
}

const fileOf = (entry: FileSystemFileEntry) =>
  new Promise<File>((resolve, reject) => entry.file(resolve, reject));

async function listOf(folder: FileSystemDirectoryEntry): Promise<readonly FileSystemEntry[]> {
  const reader = folder.createReader();
  const all: FileSystemEntry[] = [];
  // The reader returns the entries in parts, with an empty one at the end.
  for (;;) {
    const some = await new Promise<FileSystemEntry[]>((resolve, reject) =>
      reader.readEntries(resolve, reject),
    );
    if (some.length === 0) return all;
    all.push(...some);
  }
}
