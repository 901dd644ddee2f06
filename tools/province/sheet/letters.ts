/** Sample text in each font. */

import type { PixelFont } from '../../../src/assets/records';

const LINES = [
  'The quick brown fox jumps over the lazy dog. 0123456789',
  'PACK MY BOX WITH FIVE DOZEN LIQUOR JUGS! (“Why?” – ‘Because.’)',
  'Où est l’île? Größe, çà, señor, Łódź, příliš žluťoučký kůň, İstanbul, ångström, œuvre.',
  'Broadsword of the Wolf   12 gold   87%   [Esc] leave & save; a-z_@#$ <5/10>',
];
const MARGIN = 8;
const PAPER = [38, 34, 30];
const INK = [236, 222, 190];

export function drawLetters(fonts: readonly PixelFont[]): { width: number; height: number; rgb: Uint8Array } {
  const width = 1100;
  const height = fonts.reduce((sum, font) => sum + (font.height + 4) * LINES.length + MARGIN, MARGIN);
  const rgb = Uint8Array.from({ length: width * height * 3 }, (_, at) => PAPER[at % 3] ?? 0);
  let top = MARGIN;
  for (const font of fonts) {
    for (const line of LINES) {
      let left = MARGIN;
      for (const letter of line) {
        const glyph = font.glyphs.get(letter.codePointAt(0) ?? 0);
        if (!glyph) continue;
        for (const [at, dot] of glyph.ink.entries()) {
          const x = left + (at % glyph.width);
          if (dot === 1 && x < width) rgb.set(INK, ((top + Math.floor(at / glyph.width)) * width + x) * 3);
        }
        left += glyph.advance;
      }
      top += font.height + 4;
    }
    top += MARGIN;
  }
  return { width, height, rgb };
}
