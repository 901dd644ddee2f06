/** Reads asset bundles away from the page's own thread, and never more of them than is asked for. */

import type { RgbaImage } from '../../assets/bundles/downscale';
import type { ByteSource } from '../../assets/bundles/sources';
import { type BundleContents, type PicturePlace, UnityBundle } from '../../assets/bundles/unityBundle';
import { serveCalls } from './calls';

/** Only workers have it. */
declare class FileReaderSync {
  readAsArrayBuffer(blob: Blob): ArrayBuffer;
}

export interface WantedPictures {
  /** Names the bundle while it stays the same. */
  readonly bundle: string;
  readonly file: Blob;
  readonly places: readonly PicturePlace[];
  /** Pixels along the longer side. */
  readonly maxSize: number;
}

/** Small pieces come one after the other: they are cut from a larger one. */
const PIECE = 0x10000;
const MOST_OPEN = 4;

function blobSource(blob: Blob): ByteSource {
  const reader = new FileReaderSync();
  const read = (start: number, end: number) =>
    new Uint8Array(reader.readAsArrayBuffer(blob.slice(start, end)));
  let [from, piece] = [0, new Uint8Array()];
  return {
    size: blob.size,
    slice(start, end) {
      if (end - start >= PIECE) return read(start, end);
      if (start < from || end > from + piece.length) [from, piece] = [start, read(start, start + PIECE)];
      return piece.subarray(start - from, end - from);
    },
  };
}

/** Whichever was asked for last stands last. */
const open = new Map<string, UnityBundle>();

function bundleOf({ bundle, file }: WantedPictures): UnityBundle {
  const known = open.get(bundle) ?? new UnityBundle(blobSource(file));
  open.delete(bundle);
  open.set(bundle, known);
  for (const oldest of open.keys()) if (open.size > MOST_OPEN) open.delete(oldest);
  return known;
}

const calls = {
  look: (file: Blob): BundleContents => new UnityBundle(blobSource(file)).contents(),
  /** Instead of a picture that cannot be decoded comes the reason. */
  decode: (wanted: WantedPictures): readonly (RgbaImage | string)[] =>
    Array.from(bundleOf(wanted).decode(wanted.places, wanted.maxSize), (picture) =>
      picture instanceof Error ? picture.message : picture,
    ),
};
export type BundleCalls = typeof calls;

serveCalls(calls);
