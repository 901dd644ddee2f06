/*
 * Checks the folder judgement, the search and the parsers of settings, store and registry text.
 * The search tests build real trees with `folder` below a temporary root that is new for each test
 * and deleted after it. The files are empty, because a folder is judged by the names in it alone.
 * Platform, home and environment are passed to `detectKelth2`, so Linux and macOS rules can be
 * tested on one machine without its own settings.
 */
import { mkdirSync, mkdtempSync, rmSync, symlinkSync, writeFileSync } from 'node:fs';
import os from 'node:os';
import path from 'node:path';
import { afterEach, beforeEach, expect, test } from 'vitest';
import { REQUIRED_KELTH2 } from '../../src/core/shell';
import { cvuCorvellinePath, detectKelth2, judgeKelth2, pickKelth2, vdfValues } from './kelth2Detect';
import { regFileValues } from './registry';

let root = '';
beforeEach(() => {
  root = mkdtempSync(path.join(os.tmpdir(), 'corvel-detect-'));
});
afterEach(() => rmSync(root, { recursive: true }));

function folder(name: string, files: readonly string[] = []): string {
  const made = path.join(root, name);
  mkdirSync(made, { recursive: true });
  for (const file of files) writeFileSync(path.join(made, file), '');
  return made;
}
/**
 * Names are converted to upper case before they are compared with the required ones, so these
 * files must count. `lower.slice(1)` drops the first name, which is why the tests expect
 * ARCH3D.QBA as missing.
 */
const lower = REQUIRED_KELTH2.map((name) => name.toLowerCase());

test('a folder is complete with all seven files in any letter case, directly or in its KELTH2 folder', () => {
  const whole = folder('game/kelth2', lower);
  expect(judgeKelth2(whole)).toEqual({ dir: whole });
  expect(judgeKelth2(path.join(root, 'game'))).toEqual({ dir: whole });
  expect(judgeKelth2(folder('most', lower.slice(1)))).toEqual({ missing: ['ARCH3D.QBA'], unreadable: false });
  // With none of the files present the answer is null, not a list of all seven. That tells an
  // unrelated folder from an incomplete one.
  expect(judgeKelth2(folder('wrong', ['readme.txt']))).toEqual({ missing: null, unreadable: false });
  expect(judgeKelth2(path.join(root, 'gone'))).toEqual({ missing: null, unreadable: true });
});

test('a folder above an incomplete data folder is refused with the names of the missing files', () => {
  folder('store/Corvelline/CORV/CORVEL/KELTH2', lower.slice(1));
  expect(pickKelth2(path.join(root, 'store'))).toMatchObject({ missing: ['ARCH3D.QBA'], cut: false });
});

test("the game is found below the store's folder among many others, before the search reaches its limit", () => {
  // These loops make 30 + 600 = 630 folders, more than the 400 that one search opens.
  for (let game = 0; game < 30; game++)
    for (let part = 0; part < 20; part++) folder(`common/a${game}/p${part}`);
  const whole = folder('common/The Osselwyn II Corvelline/CORV/CORVEL/KELTH2', lower);
  // The link leads back to the root. The walk follows links but remembers real paths, so it opens
  // no folder twice.
  symlinkSync(root, path.join(root, 'common', 'a0', 'loop'));
  expect(pickKelth2(path.join(root, 'common'))).toEqual({ dir: whole });
  // With the files gone, the folders named after the game lead nowhere and the walk goes on
  // through the others until it is cut.
  rmSync(whole, { recursive: true });
  expect(pickKelth2(path.join(root, 'common'))).toMatchObject({ missing: null, cut: true });
});

test('the search uses settings, store libraries and unpacked archives, and lists each folder once', () => {
  const own = folder('own', lower);
  const steam = folder('library/steamapps/common/Corvelline/CORV/KELTH2', lower);
  const loose = folder('home/Downloads/corvelline files/kelth2', lower);
  folder('home/.config/unity3d/Corvelline Workshop/Corvelline CVU');
  writeFileSync(
    path.join(root, 'home/.config/unity3d/Corvelline Workshop/Corvelline CVU/Settings-2.ini'),
    `[Video]\r\nMyCorvellinePath=/no\r\n[ corvelline ]\r\nmycorvellinepath = ${own}\r\n`,
  );
  folder('home/.steam/steam/steamapps');
  // Both entries name the same library in different spellings, so its folder is reached twice but
  // must be reported once.
  writeFileSync(
    path.join(root, 'home/.steam/steam/steamapps/libraryfolders.vdf'),
    `"libraryfolders" { "0" { "path" "${path.join(root, 'library')}" } "1" { "Path" "${root}/library/../library" } }`,
  );
  const told: string[] = [];
  const finds = detectKelth2({
    platform: 'linux',
    home: path.join(root, 'home'),
    env: {},
    onFound: ({ dir }) => told.push(dir),
  });
  expect(finds).toEqual([
    { dir: own, source: 'cvu' },
    { dir: steam, source: 'steam' },
    { dir: loose, source: 'folder' },
  ]);
  expect(told).toHaveLength(3);

  // Folders that trigger a permission dialog of the system are searched only if nothing else was found.
  const guarded = { platform: 'darwin', home: path.join(root, 'home'), env: {} };
  // Downloads is guarded on macOS, but nothing else was found, so it is searched.
  expect(detectKelth2(guarded)).toEqual([{ dir: loose, source: 'folder' }]);
  // The Games folder is not guarded and comes first. Its find makes the search skip Downloads.
  const games = folder('home/Games/kelth2', lower);
  expect(detectKelth2(guarded)).toEqual([{ dir: games, source: 'folder' }]);
});

test('files of the stores and of the registry are parsed correctly', () => {
  expect(vdfValues('"InstallDir"\t"C:\\\\Games\\\\a \\"b\\""', 'installdir')).toEqual(['C:\\Games\\a "b"']);
  expect(cvuCorvellinePath('[Corvelline]\nMyCorvellinePath=\n')).toBeNull();
  const text = [
    '\ufeffWindows Registry Editor Version 5.00',
    '[HKEY_LOCAL_MACHINE\\SOFTWARE\\Games]',
    '"PATH"="D:\\\\one"',
    '"number"=dword:00000001',
    '[HKEY_LOCAL_MACHINE\\SOFTWARE\\Games\\2]',
    '"path"="D:\\\\zwei ü"',
    '[HKEY_LOCAL_MACHINE\\SOFTWARE\\Gamesome]',
    '"path"="D:\\\\other"',
  ].join('\r\n');
  // `Gamesome` begins with the same letters but is no subkey, so its value must not appear in
  // either result.
  expect(regFileValues(text, 'HKLM\\Software\\Games', 'path', false)).toEqual(['D:\\one']);
  expect(regFileValues(text, 'HKLM\\Software\\Games', 'path', true)).toEqual(['D:\\one', 'D:\\zwei ü']);
});
