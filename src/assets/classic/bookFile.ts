/**
 * Reads the books of the data folder: plain text, paragraphs separated by empty lines, *emphasis* between asterisks.
 */

import { DataFileError, plainBytes } from './bytes';

/** Longer than any book, so that a wrong file does not fill the window. */
const MAX_BYTES = 1e6;

export function bookName(number: number): string {
  return `BOK${String(number).padStart(5, '0')}.TXT`;
}

export function readBook(bytes: Uint8Array, name = 'a book'): readonly string[] {
  if (bytes.length > MAX_BYTES) throw new DataFileError(`[books] ${name}: it is too long for a book`);
  let text: string;
  try {
    text = new TextDecoder('utf-8', { fatal: true }).decode(plainBytes(bytes));
  } catch {
    throw new DataFileError(`[books] ${name}: it is no text`);
  }
  return text
    .split(/(?:\r?\n){2,}/)
    .map((paragraph) => paragraph.trim())
    .filter((paragraph) => paragraph !== '');
}
