/** Books in the game. An item's `message` is the number of its text in the data folder. */

import booksSource from '../../../data/tables/books.csv?raw';
import { pick, type RandomSource } from '../../core/random';
import { optional, readTable, text, whole } from '../../core/table';
import type { ItemRecord } from './item';
import { makeItem } from './makeItem';
import { ITEM_TEMPLATES } from './templates';

export const BOOKS = readTable('books', booksSource, {
  number: whole,
  value: whole,
  title: text,
  author: optional(text),
});

const BINDINGS = ITEM_TEMPLATES.filter(({ group }) => group === 'Books');

/** All copies of a book are bound alike, so that they stack. */
export function drawBook(random: RandomSource): ItemRecord {
  const { number, title, value } = pick(random, BOOKS);
  const { index } = BINDINGS[number % BINDINGS.length]!;
  return { ...makeItem(index), name: title, value, message: number };
}
