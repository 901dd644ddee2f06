/** Bytes that are read by range, because a bundle may be too large for memory. */

import { bundleFault } from './unityByteReader';

/** A complete bundle. */
export interface ByteSource {
  readonly size: number;
  /** Ranges are cut at the end of the data. */
  slice(start: number, end: number): Uint8Array;
}

/** A file within a bundle. */
export interface FileSource {
  readonly size: number;
  read(offset: number, length: number): Uint8Array;
}

export function byteSourceOf(from: unknown): ByteSource {
  if (from instanceof Uint8Array) {
    return { size: from.length, slice: (start, end) => from.subarray(start, end) };
  }
  // This folder has no page types, so a Blob is recognised by its name.
  if (/Blob|File/.test(Object.prototype.toString.call(from))) {
    throw bundleFault('a Blob is read by range in the worker (blobSource), not here');
  }
  const { size, slice } = (from ?? {}) as Partial<ByteSource>;
  if (!Number.isFinite(size) || typeof slice !== 'function') throw bundleFault('not a byte source');
  return from as ByteSource;
}

export function fileSourceOf(from: Uint8Array | FileSource): FileSource {
  if (!(from instanceof Uint8Array)) return from;
  return { size: from.length, read: (offset, length) => from.subarray(offset, offset + length) };
}
