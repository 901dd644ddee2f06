/**
 * The master file: what the models of the archive are used for. A record is four letters for its kind, then fields,
 * each with a tag of four letters and a length. Unknown fields are skipped.
 */

import { ByteReader, DataFileError } from '../classic/bytes';
import { type FileKind, RecordFile } from '../classic/recordFile';

export const TARNWICK_MASTER = 'TARNWICK.QSM';
export const MASTER_KIND: FileKind = { tag: 'tarn', kind: 'TREC', version: 1 };

/** Position of a record within the file. */
export interface MasterRecord {
  readonly kind: string;
  readonly start: number;
  readonly end: number;
}

export function masterRecords(bytes: Uint8Array, name = TARNWICK_MASTER): readonly MasterRecord[] {
  const file = new RecordFile(MASTER_KIND, name, bytes);
  return Array.from({ length: file.count }, (_, index) => {
    const data = file.slice(file.idAt(index)) ?? file.fail('its directory is in no order');
    const start = data.byteOffset - bytes.byteOffset;
    if (data.length < 4) file.fail(`record ${index} ends too early`);
    return { kind: letters(data), start: start + 4, end: start + data.length };
  });
}

const letters = (bytes: Uint8Array): string =>
  String.fromCharCode(bytes[0]!, bytes[1]!, bytes[2]!, bytes[3]!);

export interface SubRecord {
  readonly tag: string;
  readonly data: Uint8Array;
}

export function* subRecords(bytes: Uint8Array, { kind, start, end }: MasterRecord): Generator<SubRecord> {
  const from = new ByteReader(bytes.subarray(start, end));
  while (from.remaining > 0) {
    if (from.remaining < 8) throw new DataFileError(`[tarn] ${kind}: ends in the middle of a field`);
    const tag = letters(from.bytes(4));
    const length = from.u32();
    if (length > from.remaining) throw new DataFileError(`[tarn] ${kind}: ${tag} ends past its record`);
    yield { tag, data: from.bytes(length) };
  }
}

const decoder = new TextDecoder();
export const textOf = ({ data }: SubRecord): string => decoder.decode(data);
