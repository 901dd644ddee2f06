/*
 * Checks the folder lookup against registry text held in a string, so no real registry is read.
 */
import { expect, test } from 'vitest';
import { windowsFolder } from './places';

test('on Windows folders that OneDrive has moved are found where they are', () => {
  const registry = [
    '[HKEY_CURRENT_USER\\Software\\Microsoft\\Windows\\CurrentVersion\\Explorer\\Shell Folders]',
    '"Desktop"="C:\\\\Users\\\\a\\\\OneDrive\\\\Desktop"',
    '"Personal"="C:\\\\Users\\\\a\\\\OneDrive\\\\Dokumente"',
  ].join('\r\n');
  // The text has no entry for downloads, so that lookup gives null, and folderNamed would fall
  // back to the home folder.
  const names = ['desktop', 'documents', 'downloads'] as const;
  expect(names.map((name) => windowsFolder(name, registry))).toEqual([
    'C:\\Users\\a\\OneDrive\\Desktop',
    'C:\\Users\\a\\OneDrive\\Dokumente',
    null,
  ]);
});
