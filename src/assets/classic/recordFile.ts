/**
 * Container of most files in the data folder: a header, a directory of numbered records, the records. Opening a file
 * reads only its header; records are read on demand.
 */

import { ByteReader, ByteWriter, DataFileError, plainBytes } from './bytes';
import type { Layout } from './layout';

const MAGIC = 'CORVDATA';
const HEAD_BYTES = 24;
const ROW_BYTES = 12;

/** Four letters for the kind of file, and the supported versions. */
export interface FileKind {
  /** Prefix of all error messages about such a file. */
  readonly tag: string;
  readonly kind: string;
  readonly version: number;
  /** Oldest supported version; without it only `version` is supported. */
  readonly oldest?: number;
}

export class RecordFile {
  readonly count: number;
  readonly version: number;
  readonly #kind: FileKind;
  readonly #name: string;
  readonly #bytes: Uint8Array;
  readonly #view: DataView;

  constructor(kind: FileKind, name: string, bytes: Uint8Array) {
    this.#kind = kind;
    this.#name = name;
    this.#bytes = plainBytes(bytes);
    this.#view = new DataView(bytes.buffer, bytes.byteOffset, bytes.byteLength);
    if (!hasKnownLayout(kind, bytes)) this.fail('layout not known to this build');
    this.version = this.#view.getUint16(12, true);
    this.count = this.#view.getUint32(16, true);
    if (!hasWholeLength(bytes)) this.fail('its length is not the one it was written with');
    if (HEAD_BYTES + this.count * ROW_BYTES > bytes.length) this.fail('its directory ends past the file');
  }

  fail(fault: string): never {
    throw new DataFileError(`[${this.#kind.tag}] ${this.#name}: ${fault}`);
  }

  /** The record id at an index of the directory. */
  idAt(index: number): number {
    return this.#view.getUint32(HEAD_BYTES + index * ROW_BYTES, true);
  }

  has(id: number): boolean {
    return this.#find(id) >= 0;
  }

  /** The record's bytes within the file, or null if there is no such id. */
  slice(id: number): Uint8Array | null {
    const index = this.#find(id);
    if (index < 0) return null;
    const row = HEAD_BYTES + index * ROW_BYTES;
    const start = this.#view.getUint32(row + 4, true);
    const length = this.#view.getUint32(row + 8, true);
    if (start + length > this.#bytes.length) this.fail(`record ${id} ends past the file`);
    return this.#bytes.subarray(start, start + length);
  }

  /** Reads a complete record. Null if there is no such id. */
  read<T>(id: number, layout: Layout<T>): T | null {
    const bytes = this.slice(id);
    if (!bytes) return null;
    const from = new ByteReader(bytes);
    return this.guard(id, () => {
      const value = layout.read(from);
      if (from.remaining > 0) throw new DataFileError(`has ${from.remaining} bytes too many`);
      return value;
    });
  }

  /** Runs `read`; a DataFileError then names the file and the record. */
  guard<T>(id: number, read: () => T): T {
    try {
      return read();
    } catch (error) {
      if (error instanceof DataFileError) this.fail(`record ${id} ${error.message}`);
      throw error;
    }
  }

  /** Index of an id in the directory, or a negative number. Ids are sorted and mostly consecutive. */
  #find(id: number): number {
    const guess = id - (this.count > 0 ? this.idAt(0) : 0);
    if (guess >= 0 && guess < this.count && this.idAt(guess) === id) return guess;
    let low = 0;
    let high = this.count - 1;
    while (low <= high) {
      const middle = (low + high) >> 1;
      const found = this.idAt(middle);
      if (found === id) return middle;
      if (found < id) low = middle + 1;
      else high = middle - 1;
    }
    return -1;
  }
}

export function hasKnownLayout(kind: FileKind, bytes: Uint8Array): boolean {
  if (bytes.length < HEAD_BYTES) return false;
  const head = String.fromCharCode(...bytes.subarray(0, 12));
  const version = (bytes[12] ?? 0) + (bytes[13] ?? 0) * 256;
  return head === MAGIC + kind.kind && version <= kind.version && version >= (kind.oldest ?? kind.version);
}

/** False for a file that was cut, for instance when a copy was interrupted. */
export function hasWholeLength(bytes: Uint8Array): boolean {
  if (bytes.length < HEAD_BYTES) return false;
  return new DataView(bytes.buffer, bytes.byteOffset).getUint32(20, true) === bytes.length;
}

/** Writes records in the order of their ids. */
export function writeRecordFile(
  kind: FileKind,
  records: ReadonlyMap<number, Uint8Array>,
): Uint8Array<ArrayBuffer> {
  const rows = [...records].sort(([a], [b]) => a - b);
  const to = new ByteWriter();
  for (const letter of MAGIC + kind.kind) to.u8(letter.charCodeAt(0));
  to.u16(kind.version);
  to.u16(0);
  to.u32(rows.length);
  const align = (length: number) => Math.ceil(length / 4) * 4;
  let start = HEAD_BYTES + rows.length * ROW_BYTES;
  to.u32(rows.reduce((end, [, bytes]) => end + align(bytes.length), start));
  for (const [id, bytes] of rows) {
    to.u32(id);
    to.u32(start);
    to.u32(bytes.length);
    start += align(bytes.length);
  }
  for (const [, bytes] of rows) {
    to.bytes(bytes);
    to.align(4);
  }
  return to.finish();
}

export function encode<T>(layout: Layout<T>, value: T): Uint8Array<ArrayBuffer> {
  const to = new ByteWriter();
  layout.write(to, value);
  return to.finish();
}
