/*
 * Checks which folder's files findFolder returns, using objects that carry nothing but a name.
 */
import { expect, it } from 'vitest';
import { findFolder } from './looseArchive';

it('a chosen install folder gives only the data folder in it, and not a mixture of two copies', () => {
  const files = [
    'a/KELTH2/maps.qba',
    'backup/MAPS.QBA',
    'backup/WOODS.WLD',
    'a/KELTH2/Woods.wld',
    'a/setup.exe',
  ];
  const named = (names: readonly string[]) => names.map((name) => ({ name }));
  const required = ['MAPS.QBA', 'WOODS.WLD'];
  // The backup folder is complete too; a/KELTH2/ wins because its first file comes earlier in the
  // list.
  expect(findFolder(named(files), required)).toEqual(named(['a/KELTH2/maps.qba', 'a/KELTH2/Woods.wld']));
  // WOODS.WLD is missing, so the input comes back unchanged.
  expect(findFolder(named(['MAPS.QBA']), required)).toEqual(named(['MAPS.QBA']));
  const withBook = named([...files, 'a/KELTH2/BOOKS/BOK00001.TXT']);
  expect(findFolder(withBook, required)).toContain(withBook.at(-1));
});
