/** Reads numbered texts of the world: inscriptions, signs and riddles. */

import { longText } from './layout';
import { encode, type FileKind, RecordFile, writeRecordFile } from './recordFile';

export const TEXTS_FILE = 'TEXT.RSC';
/**
 * The constructor and `write` share this, so that written files are of the kind the reader
 * expects.
 */
export const TEXTS_KIND: FileKind = { tag: 'texts', kind: 'TEXT', version: 1 };

export class TextRsc {
  readonly #file: RecordFile;

  constructor(bytes: Uint8Array, name = TEXTS_FILE) {
    this.#file = new RecordFile(TEXTS_KIND, name, bytes);
  }

  getText(id: number): string | null {
    return this.#file.read(id, longText);
  }

  static write(texts: ReadonlyMap<number, string>): Uint8Array<ArrayBuffer> {
    // Uses the same layout as `getText`; if only one of them changed, written texts could no
    // longer be read back.
    return writeRecordFile(TEXTS_KIND, new Map([...texts].map(([id, text]) => [id, encode(longText, text)])));
  }
}
