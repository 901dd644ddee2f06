/** Reads parts of a blob in a worker. Only there may reading wait. */

import type { ByteSource } from '../../assets/bundles/sources';

/** Exists in workers only. */
declare class FileReaderSync {
  readAsArrayBuffer(blob: Blob): ArrayBuffer;
}

/** Small reads are served from a larger block, as the next ones are usually near. */
const BLOCK_BYTES = 0x10000;

/** Keeps the `blocks` last used blocks. */
export function blobSource(blob: Blob, blocks = 1): ByteSource {
  const reader = new FileReaderSync();
  const read = (start: number, end: number) =>
    new Uint8Array(reader.readAsArrayBuffer(blob.slice(start, end)));
  /** Last used first. */
  const kept: { readonly from: number; readonly bytes: Uint8Array }[] = [];
  return {
    size: blob.size,
    slice(start, end) {
      if (end - start >= BLOCK_BYTES) return read(start, end);
      const known = kept.findIndex(({ from, bytes }) => start >= from && end <= from + bytes.length);
      const block =
        known < 0 ? { from: start, bytes: read(start, start + BLOCK_BYTES) } : kept.splice(known, 1)[0]!;
      kept.unshift(block);
      kept.length = Math.min(kept.length, blocks);
      return block.bytes.subarray(start - block.from, end - block.from);
    },
  };
}
