/** Reads and writes the sounds, by the numbers that quests and scenes use. */

import { runToEnd, type Steps } from '../../core/steps';
import type { SoundClip } from '../records';
import { DataFileError } from './bytes';
import { bytes, flag, record, text, u32 } from './layout';
import { packSamples, unpackSamples } from './packedSamples';
import { encode, type FileKind, RecordFile, writeRecordFile } from './recordFile';

export const SOUNDS_FILE = 'SOUNDS.QBA';
export const SOUNDS_KIND: FileKind = { tag: 'sounds', kind: 'SNDS', version: 2, oldest: 1 };
/** Since this version, samples are packed. */
const PACKED_VERSION = 2;

interface StoredClip extends Omit<SoundClip, 'id' | 'samples'> {
  /** Packed, see `packedSamples`. */
  readonly samples: Uint8Array;
}
export const clipLayout = record<StoredClip>('Sound', {
  name: text,
  samplesPerSecond: u32,
  loops: flag,
  samples: bytes,
});

/** Reads a sound by its number. */
export type ReadSound = (id: number) => Steps<SoundClip | null>;

export class SoundFile {
  readonly #file: RecordFile;

  constructor(bytes: Uint8Array, name = SOUNDS_FILE) {
    this.#file = new RecordFile(SOUNDS_KIND, name, bytes);
  }

  get ids(): number[] {
    return Array.from({ length: this.#file.count }, (_, index) => this.#file.idAt(index));
  }

  /** Null if there is no such sound. */
  getSound(id: number): SoundClip | null {
    return runToEnd(this.readSound(id));
  }

  /** As `getSound`, in steps: the longest sounds take several milliseconds. */
  *readSound(id: number): Steps<SoundClip | null> {
    const stored = this.#file.read(id, clipLayout);
    if (!stored) return null;
    try {
      if (stored.samplesPerSecond < 4000 || stored.samplesPerSecond > 96000) {
        throw new DataFileError(`plays ${stored.samplesPerSecond} samples a second`);
      }
      const isPacked = this.#file.version >= PACKED_VERSION;
      const samples = isPacked ? yield* unpackSamples(stored.samples) : plainSamples(stored.samples);
      return { ...stored, id, samples };
    } catch (error) {
      return this.#file.guard(id, () => {
        throw error;
      });
    }
  }

  static write(records: ReadonlyMap<number, Uint8Array>): Uint8Array<ArrayBuffer> {
    return writeRecordFile(SOUNDS_KIND, records);
  }
}

function plainSamples(bytes: Uint8Array): Int16Array {
  if (bytes.length % 2 !== 0) throw new DataFileError('ends within a sample');
  return new Int16Array(bytes.buffer as ArrayBuffer);
}

/** Encodes one sound for the file. */
export function encodeClip({ samples, ...rest }: SoundClip): Uint8Array<ArrayBuffer> {
  return encode(clipLayout, { ...rest, samples: packSamples(samples) });
}
