/** Reads asset bundles in a worker, only as far as needed. */

import type { RgbaImage } from '../../assets/bundles/downscale';
import type { ByteSource } from '../../assets/bundles/sources';
import { type BundleContents, type PicturePlace, UnityBundle } from '../../assets/bundles/unityBundle';
import { serveCalls } from './calls';

/** Exists in workers only. */
declare class FileReaderSync {
  readAsArrayBuffer(blob: Blob): ArrayBuffer;
}

export interface WantedPictures {
  /** Unique id of the bundle's current content. */
  readonly bundle: string;
  readonly file: Blob;
  readonly places: readonly PicturePlace[];
  /** Maximum side length in pixels. */
  readonly maxSize: number;
}

/** Small reads are served from a larger block, as they are usually sequential. */
const BLOCK_BYTES = 0x10000;
const MAX_OPEN = 4;

function blobSource(blob: Blob): ByteSource {
  const reader = new FileReaderSync();
  const read = (start: number, end: number) =>
    new Uint8Array(reader.readAsArrayBuffer(blob.slice(start, end)));
  let [from, piece] = [0, new Uint8Array()];
  return {
    size: blob.size,
    slice(start, end) {
      if (end - start >= BLOCK_BYTES) return read(start, end);
      if (start < from || end > from + piece.length)
        [from, piece] = [start, read(start, start + BLOCK_BYTES)];
      return piece.subarray(start - from, end - from);
    },
  };
}

/** Cache of open bundles, least recently used first. */
const open = new Map<string, UnityBundle>();

function bundleOf({ bundle, file }: WantedPictures): UnityBundle {
  const known = open.get(bundle) ?? new UnityBundle(blobSource(file));
  open.delete(bundle);
  open.set(bundle, known);
  for (const oldest of open.keys()) if (open.size > MAX_OPEN) open.delete(oldest);
  return known;
}

const calls = {
  look: (file: Blob): BundleContents => new UnityBundle(blobSource(file)).contents(),
  /** Returns the error message instead of an image that cannot be decoded. */
  decode: (wanted: WantedPictures): readonly (RgbaImage | string)[] =>
    Array.from(bundleOf(wanted).decode(wanted.places, wanted.maxSize), (picture) =>
      picture instanceof Error ? picture.message : picture,
    ),
};
export type BundleCalls = typeof calls;

serveCalls(calls);
