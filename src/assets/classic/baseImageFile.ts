/** Base class of the data folder's image files, and functions for decoded images. */

import type { Bitmap, Palette, TextureRecord } from '../records';
import { ByteReader, DataFileError } from './bytes';
import { bytes, f32, flag, type Layout, list, record, u16 } from './layout';
import { packMatches, unpackMatches } from './matches';
import { encode, type FileKind, RecordFile, writeRecordFile } from './recordFile';
import { packRuns, unpackRuns } from './runLengths';

/** Compression of an image. This build writes the first four. */
export const COMPRESSION_FORMATS = Object.freeze({
  Uncompressed: 0,
  RleCompressed: 2,
  /** The same as an earlier frame of the picture, whose number is the only byte. */
  Repeated: 3,
  /** The run-length encoded image, without its repeated sequences. */
  Matches: 4,
  ImageRle: 0x0108,
  RecordRle: 0x1108,
});

export const PICTURES_KIND: FileKind = { tag: 'pictures', kind: 'PICT', version: 1 };

/** Images that compress to more than this fraction are stored uncompressed, which loads faster. */
const MAX_PACKED_FRACTION = 0.8;
/** The same for leaving out repeated sequences. */
const MAX_MATCHED_FRACTION = 0.92;

/**
 * What `data` holds depends on `compression`: the pixels, their runs, the matched form of the
 * runs, or the number of an earlier frame. `unpack` handles all but the last, which needs the
 * other frames.
 */
interface StoredFrame {
  readonly compression: number;
  readonly data: Uint8Array;
}

/**
 * The fields before the frames. They can be read alone, so that asking for a size does not touch
 * any pixels.
 */
interface PictureHead {
  readonly framesPerSecond: number;
  readonly worldWidth: number;
  readonly worldHeight: number;
  readonly glows: boolean;
  readonly width: number;
  readonly height: number;
}

interface StoredPicture extends PictureHead {
  readonly frames: readonly StoredFrame[];
}

/** A view into the file: frames are unpacked immediately, so no copy is needed. */
const packedBytes: Layout<Uint8Array> = { ...bytes, read: (from) => from.bytes(from.u32()) };

const frameLayout = record<StoredFrame>('Frame', { compression: u16, data: packedBytes });

/**
 * Shared by both layouts below, which makes the head the exact beginning of a stored picture.
 * `getFrameCount` depends on that, so new fields belong here and not in only one of the layouts.
 */
const headFields = {
  framesPerSecond: f32,
  worldWidth: f32,
  worldHeight: f32,
  glows: flag,
  width: u16,
  height: u16,
};
const headLayout = record<PictureHead>('Picture', headFields);
export const pictureLayout = record<StoredPicture>('Picture', { ...headFields, frames: list(frameLayout) });

/**
 * Has no pixels at all: `data` is null, not an empty array.
 */
export function emptyBitmap(): Bitmap {
  return { width: 0, height: 0, data: null, palette: null };
}

/** A file of numbered images, each with one or more frames. */
export class BaseImageFile {
  readonly #file: RecordFile;
  readonly #palette: Palette | null;
  /**
   * Asked only for numbers that this file does not have. It may have a fallback of its own, so
   * lookups can pass along a chain.
   */
  #fallback: BaseImageFile | null = null;

  constructor(name: string, bytes: Uint8Array, palette: Palette | null) {
    this.#file = new RecordFile(PICTURES_KIND, name, bytes);
    this.#palette = palette;
  }

  get recordCount(): number {
    // The larger of the two counts, not their sum, because both files number their images alike:
    // 10 here and 15 in the fallback give 15.
    return Math.max(this.#file.count, this.#fallback?.recordCount ?? 0);
  }

  /** Takes the images that this file lacks from another one. */
  completeWith(other: BaseImageFile): void {
    this.#fallback = other;
  }

  /** Size in pixels; unpacks nothing. */
  getSize(record: number): { readonly width: number; readonly height: number } {
    const { width, height } = this.#head(record).head;
    return { width, height };
  }

  getFrameCount(record: number): number {
    const { from } = this.#head(record);
    // `#head` leaves the reader just behind the head, where the list of frames begins with its
    // length.
    return this.#file.guard(record, () => from.u32());
  }

  /**
   * Unpacks every frame of the image on each call and keeps none of them, so callers that need it
   * repeatedly should hold on to the result.
   */
  getRecord(record: number): TextureRecord {
    if (this.#fallback && !this.#file.has(record)) return this.#fallback.getRecord(record);
    const { frames, width, height, ...rest } =
      this.#file.read(record, pictureLayout) ?? this.#missing(record);
    return this.#file.guard(record, () => {
      if (frames.length === 0) throw new DataFileError('has no picture');
      const palette = this.#palette;
      const pictures: Bitmap[] = [];
      for (const frame of frames) {
        // A repeated frame gets the very array of the earlier frame, not a copy, so a change to
        // one shows in both. In a picture whose third frame holds the byte 0, frames 0 and 2 share
        // their pixels. Without that byte the index is `pictures.length`, which is not filled yet,
        // and the check below throws.
        const data =
          frame.compression === COMPRESSION_FORMATS.Repeated
            ? pictures[frame.data[0] ?? pictures.length]?.data
            : unpack(frame, width * height);
        if (!data) throw new DataFileError('repeats a frame that comes later');
        pictures.push({ width, height, data, palette });
      }
      return { ...rest, frames: pictures };
    });
  }

  /**
   * Returns the reader together with the head because its position is needed to go on reading. For
   * an image from the fallback, the reader is over the bytes of that file.
   */
  #head(record: number): { readonly head: PictureHead; readonly from: ByteReader } {
    if (this.#fallback && !this.#file.has(record)) return this.#fallback.#head(record);
    const from = new ByteReader(this.#file.slice(record) ?? this.#missing(record));
    return { head: this.#file.guard(record, () => headLayout.read(from)), from };
  }

  #missing(record: number): never {
    return this.#file.fail(`has no picture ${record}`);
  }
}

/**
 * `length` is the number of pixels, at one byte each. The steps of `encodePicture` are undone in
 * reverse: first the matches, then the runs.
 */
function unpack(frame: StoredFrame, length: number): Uint8Array {
  if (frame.compression === COMPRESSION_FORMATS.RleCompressed) return unpackRuns(frame.data, length);
  if (frame.compression === COMPRESSION_FORMATS.Matches)
    return unpackRuns(unpackMatches(frame.data, length), length);
  if (frame.compression !== COMPRESSION_FORMATS.Uncompressed) {
    throw new DataFileError(`is packed in the unknown way ${frame.compression}`);
  }
  if (frame.data.length !== length) throw new DataFileError('does not fill its size');
  // Copied because `frame.data` is a view into the file; the bitmap would otherwise share its
  // memory.
  return frame.data.slice();
}

/** Encodes one image for the file. */
export function encodePicture(picture: TextureRecord): Uint8Array<ArrayBuffer> {
  const { frames, ...rest } = picture;
  // A picture without frames is given the size 0 × 0.
  const first = frames[0] ?? emptyBitmap();
  // Comparing the arrays themselves first spares the walk over the pixels when frames share one.
  // Lengths need no test, as the frames up to this one have already passed the size check.
  const isSame = (a: Uint8Array, b: Uint8Array | null) =>
    a === b || (b !== null && a.every((index, at) => index === b[at]));
  const stored = frames.map(({ width, height, data }, frame) => {
    if (!data || width !== first.width || height !== first.height || data.length !== width * height) {
      throw new RangeError('frames of one picture must be whole and of one size');
    }
    // Ends at the frame itself at the latest, so the result is never -1, and anything smaller than
    // `frame` is a true repetition.
    const same = frames.findIndex((earlier) => isSame(data, earlier.data));
    // The number has to fit in one byte. A frame that first occurred at 260 is therefore packed
    // again, while one that first occurred at 3 is stored as the byte 3.
    if (same < Math.min(frame, 256)) {
      return { compression: COMPRESSION_FORMATS.Repeated, data: Uint8Array.of(same) };
    }
    const packed = packRuns(data);
    // Of 100 pixels, runs of 80 bytes or more are dropped in favour of the plain pixels.
    if (packed.length >= data.length * MAX_PACKED_FRACTION)
      return { compression: COMPRESSION_FORMATS.Uncompressed, data };
    const matched = packMatches(packed);
    // Matches are sought in the runs, not in the pixels, and have to save more than 8 percent of
    // them: 100 bytes of runs must shrink to less than 92.
    return matched.length < packed.length * MAX_MATCHED_FRACTION
      ? { compression: COMPRESSION_FORMATS.Matches, data: matched }
      : { compression: COMPRESSION_FORMATS.RleCompressed, data: packed };
  });
  return encode(pictureLayout, { ...rest, width: first.width, height: first.height, frames: stored });
}

/**
 * Takes records from `encodePicture`. The position in the list becomes the number of the image.
 */
export function writePictures(records: readonly Uint8Array[]): Uint8Array<ArrayBuffer> {
  return writeRecordFile(PICTURES_KIND, new Map(records.map((record, index) => [index, record])));
}
