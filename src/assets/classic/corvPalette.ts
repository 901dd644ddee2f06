/** The palette of 256 colours of all images in the data folder. */

import type { Palette } from '../records';
import type { Layout } from './layout';
import { type FileKind, RecordFile, writeRecordFile } from './recordFile';

export const PALETTE_FILE = 'ART_PAL.COL';
/**
 * The tag opens the error messages of this reader, as in `[palette] ART_PAL.COL: `.
 */
export const PALETTE_KIND: FileKind = { tag: 'palette', kind: 'PALT', version: 1 };

/** 256 × red, green, blue. */
export const paletteLayout: Layout<Uint8Array> = {
  name: '768 bytes: red, green and blue of each colour',
  minBytes: 768,
  fixed: true,
  // `from.bytes` returns a view into the file, so the slice gives a plain Uint8Array's colours
  // memory of their own.
  read: (from) => from.bytes(768).slice(),
  write: (to, value) => to.bytes(value),
};

export class CORVPalette implements Palette {
  readonly rgb: Uint8Array;

  constructor(bytes: Uint8Array, name = PALETTE_FILE) {
    const file = new RecordFile(PALETTE_KIND, name, bytes);
    // The whole palette is record 0; without it there is nothing to fall back on.
    this.rgb = file.read(0, paletteLayout) ?? file.fail('has no colours');
  }

  static write(palette: Palette): Uint8Array<ArrayBuffer> {
    // The record is the bare 768 bytes, so `rgb` must already have that length.
    return writeRecordFile(PALETTE_KIND, new Map([[0, Uint8Array.from(palette.rgb)]]));
  }
}
