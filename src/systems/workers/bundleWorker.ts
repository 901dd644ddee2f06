/** Reads asset bundles in a worker, only as far as needed. */

import type { RgbaImage } from '../../assets/bundles/downscale';
import { type BundleContents, type PicturePlace, UnityBundle } from '../../assets/bundles/unityBundle';
import { blobSource } from './blobSource';
import { serveCalls } from './calls';

export interface WantedPictures {
  /** Unique id of the bundle's current content. */
  readonly bundle: string;
  readonly file: Blob;
  readonly places: readonly PicturePlace[];
  /** Maximum side length in pixels. */
  readonly maxSize: number;
}

const MAX_OPEN = 4;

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
