/** The archive of bodies: files by name, each compressed separately, so that only the needed ones are decompressed. */

import { DataFileError } from '../classic/bytes';
import { list, record, text, u32 } from '../classic/layout';
import { type FileKind, RecordFile } from '../classic/recordFile';
import { inflate } from '../inflate';

export const TARNWICK_ARCHIVE = 'TARNWICK.QBA';
export const ARCHIVE_KIND: FileKind = { tag: 'tarn', kind: 'TARN', version: 1 };

export interface ArchiveEntry {
  readonly name: string;
  /** Decompressed size. */
  readonly bytes: number;
}

/** Record 0 is the index; the entries follow from record 1 on, in this order. */
export const indexLayout = list(record<ArchiveEntry>('ArchiveEntry', { name: text, bytes: u32 }));

/** Larger than any model. Limits the memory that a forged file can take. */
const MAX_BYTES = 1 << 25;

export class TarnQbaFile {
  readonly entries: readonly ArchiveEntry[];
  readonly #file: RecordFile;
  readonly #places: ReadonlyMap<string, number>;

  constructor(bytes: Uint8Array, name = TARNWICK_ARCHIVE) {
    this.#file = new RecordFile(ARCHIVE_KIND, name, bytes);
    this.entries = this.#file.read(0, indexLayout) ?? this.#file.fail('has no list of what it holds');
    this.#places = new Map(this.entries.map((entry, index) => [entry.name, index]));
  }

  has(name: string): boolean {
    return this.#places.has(name);
  }

  async read(name: string): Promise<Uint8Array<ArrayBuffer>> {
    const place = this.#places.get(name);
    const packed = place === undefined ? null : this.#file.slice(place + 1);
    if (!packed) return this.#file.fail(`does not hold ${name}`);
    const { bytes } = this.entries[place!]!;
    if (bytes > MAX_BYTES) this.#file.fail(`${name} is too large`);
    try {
      return await inflate(packed, bytes);
    } catch (error) {
      if (error instanceof DataFileError) this.#file.fail(`${name} ${error.message}`);
      throw error;
    }
  }
}
