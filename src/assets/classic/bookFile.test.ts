/*
 * Checks `readBook` against mixed line endings, repeated and trailing empty lines, and bytes that
 * break UTF-8, whose error must name the file.
 */
import { expect, it } from 'vitest';
import { readBook } from './bookFile';

const book = (text: string) => new TextEncoder().encode(text);

it('reads paragraphs with any line endings, and refuses bytes that are not UTF-8', () => {
  expect(readBook(book('One\nline.\r\n\r\nTwo.\n\n\n\nThree.\n'))).toEqual(['One\nline.', 'Two.', 'Three.']);
  expect(() => readBook(Uint8Array.of(65, 0xff, 0xfe), 'BOK00001.TXT')).toThrow(
    '[books] BOK00001.TXT: it is no text',
  );
});
