/** Decompresses deflate data of zip archives and of our own archives. */

import { DataFileError } from './classic/bytes';

/** Returns exactly `size` bytes. Throws if there are more or fewer: the data is damaged or forged. */
export async function inflate(packed: Uint8Array, size: number): Promise<Uint8Array<ArrayBuffer>> {
  const bytes = new Uint8Array(size);
  const blob = new Blob([packed as Uint8Array<ArrayBuffer>]);
  const reader = blob.stream().pipeThrough(new DecompressionStream('deflate-raw')).getReader();
  let at = 0;
  try {
    for (let part = await reader.read(); !part.done; part = await reader.read()) {
      if (at + part.value.length > size) {
        void reader.cancel();
        break;
      }
      bytes.set(part.value, at);
      at += part.value.length;
    }
  } catch {
    throw new DataFileError('is packed in a damaged way');
  }
  if (at !== size) throw new DataFileError('is packed in a damaged way');
  return bytes;
}
