/** Reads and writes the pixel fonts of the classic windows. */

import type { Glyph, PixelFont } from '../records';
import { DataFileError } from './bytes';
import { bytes, list, record, u8, u32 } from './layout';
import { encode, type FileKind, RecordFile, writeRecordFile } from './recordFile';

export const FONT_KIND: FileKind = { tag: 'fonts', kind: 'FONT', version: 1 };

/**
 * The glyph map as a list, each glyph carrying its own key.
 */
interface StoredFont {
  readonly height: number;
  readonly baseline: number;
  readonly glyphs: readonly (Glyph & { readonly codePoint: number })[];
}

/**
 * The order of the fields is their order in the file. A glyph takes at least 4 + 1 + 1 + 4 = 10
 * bytes, so a count of 5 is refused with fewer than 50 bytes left.
 */
export const fontLayout = record<StoredFont>('Font', {
  height: u8,
  baseline: u8,
  glyphs: list(
    record<StoredFont['glyphs'][number]>('Glyph', { codePoint: u32, advance: u8, width: u8, ink: bytes }),
  ),
});

export class FntFile implements PixelFont {
  height = 0;
  baseline = 0;
  glyphs: ReadonlyMap<number, Glyph> = new Map();

  load(bytes: Uint8Array, name = 'a font'): this {
    const file = new RecordFile(FONT_KIND, name, bytes);
    const font = file.read(0, fontLayout) ?? file.fail('has no letters');
    file.guard(0, () => {
      // Ink has one byte per pixel: a glyph 3 wide in a font 7 high needs 21.
      if (font.glyphs.some(({ ink, width }) => ink.length !== width * font.height)) {
        throw new DataFileError('has a letter that does not fill its size');
      }
    });
    // Assigned only after the checks, so a failed load leaves the previous font in place.
    this.height = font.height;
    this.baseline = font.baseline;
    // If a code point occurs twice, the later glyph wins.
    this.glyphs = new Map(font.glyphs.map(({ codePoint, ...glyph }) => [codePoint, glyph]));
    return this;
  }

  static write(font: PixelFont): Uint8Array<ArrayBuffer> {
    const glyphs = [...font.glyphs].map(([codePoint, glyph]) => ({ codePoint, ...glyph }));
    return writeRecordFile(FONT_KIND, new Map([[0, encode(fontLayout, { ...font, glyphs })]]));
  }
}
