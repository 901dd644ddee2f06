/** Loads the quest packs from the repository. */

import { readdirSync, readFileSync } from 'node:fs';
import path from 'node:path';
import { QuestLibrary, type QuestPack } from '../../src/quests/script/library';

/**
 * Relative to the working directory, so the tool must be started from the root of the repository.
 */
const FOLDER = 'data/quests';
const LIST = /^QuestList-/;
const TABLE = /^Quests-(\w+)\.txt$/;

export interface ScriptFile {
  readonly path: string;
  readonly text: string;
}

/**
 * Sorts the text files of one folder into scripts, tables and an optional list. The returned
 * `files` hold only the scripts, while the pack has all three.
 */
function readPack(folder: string): { pack: QuestPack; files: readonly ScriptFile[] } {
  const files = readdirSync(folder)
    .filter((name) => name.endsWith('.txt'))
    .sort()
    .map((name) => ({ path: path.join(folder, name), text: readFileSync(path.join(folder, name), 'utf8') }));
  const named = (file: ScriptFile) => path.basename(file.path);
  const scripts = files.filter((file) => !LIST.test(named(file)) && !TABLE.test(named(file)));
  const list = files.find((file) => LIST.test(named(file)))?.text;
  const tables = Object.fromEntries(
    files.flatMap((file) => {
      const name = TABLE.exec(named(file))?.[1];
      // Only the first letter changes: `Quests-FooBar.txt` becomes the table `fooBar`.
      return name ? [[(name[0] ?? '').toLowerCase() + name.slice(1), file.text]] : [];
    }),
  );
  const pack = { scripts: Object.fromEntries(scripts.map(({ path: name, text }) => [name, text])), tables };
  // Without a list file the pack has no `list` key at all, rather than one that is undefined.
  return { pack: list === undefined ? pack : { ...pack, list }, files: scripts };
}

export function loadPacks(): { library: QuestLibrary; files: readonly ScriptFile[] } {
  const library = new QuestLibrary();
  const files: ScriptFile[] = [];
  for (const entry of readdirSync(FOLDER, { withFileTypes: true })) {
    // Each other folder is one pack. Files directly in the quest folder are ignored.
    if (!entry.isDirectory() || entry.name === 'tables') continue;
    const read = readPack(path.join(FOLDER, entry.name));
    library.loadQuestPack(read.pack);
    files.push(...read.files);
  }
  return { library, files };
}
