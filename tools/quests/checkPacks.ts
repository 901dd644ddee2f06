/** Checks each script, and all of them against each other and the lists of the packs. */

import path from 'node:path';
import type { QuestLibrary } from '../../src/quests/script/library';
import type { PackRow } from '../../src/quests/script/packList';
import { questFileKey } from '../../src/quests/script/readScript';
import { createStatement } from '../../src/quests/statements/registry';
import { checkScript, type Fault } from './checkScript';
import { ALLOWED, NEVER_RAISED, RAISED_BY_THE_GAME, STARTED_OTHERWISE } from './exceptions';
import type { ScriptFile } from './packs';

/**
 * Rows that ask for more reputation than this count as not offered: a minReq of 100 still passes,
 * 101 does not.
 */
const MAX_REPUTATION = 100;

/** Quests of other rows are not offered by people: they start with a letter, an item or another quest. */
const isOffered = (row?: PackRow): boolean =>
  row !== undefined &&
  row.membership !== 'P' &&
  row.group !== 'Vampires' &&
  row.group !== 'None' &&
  row.minReq <= MAX_REPUTATION;

/** Prints the faults. Returns whether there was no error. */
export function checkPacks(
  library: QuestLibrary,
  files: readonly ScriptFile[],
  wanted: readonly string[],
): boolean {
  // Names are compared as whole strings with the paths of the files, so "./a//b" has to become
  // "a/b" first. An empty list of names chooses all the files.
  const names = wanted.map((name) => path.normalize(name));
  const chosen = names.length === 0 ? files : files.filter(({ path: file }) => names.includes(file));
  let errors = 0;
  // Both kinds of fault are printed, but only errors raise the count, so a run with nothing but
  // warnings still returns true.
  const report = (file: string, { line, text, isWarning }: Fault) => {
    console.log(`${file}:${line}: ${isWarning ? 'warning: ' : ''}${text}`);
    if (!isWarning) errors++;
  };
  for (const { path: file, text } of chosen) {
    const key = questFileKey(file);
    const faults = checkScript(key, text, {
      tables: library.tablesOf(key),
      isOffered: isOffered(library.rowOf(key)),
      hasScript: (name) => library.keys.includes(name),
    });
    // These patterns match the wording of a fault, so a reworded message in `ScriptCheck` also
    // needs its pattern changed. The exceptions cover only the faults of a single script, not
    // those found below.
    const allowed = ALLOWED[key] ?? [];
    for (const fault of faults) {
      if (!allowed.some((pattern) => pattern.test(fault.text))) report(file, fault);
    }
  }
  // These checks need every file in `seen`. On a run with chosen names, quests would wrongly count
  // as not written, so the whole block is left out.
  if (names.length === 0) {
    const seen = new Map<string, string>();
    for (const { path: file } of files) {
      const key = questFileKey(file);
      const other = seen.get(key);
      if (other) report(file, { line: 1, text: `${other} has the same key` });
      // The newest file replaces the one before it, so a third file with the same key is reported
      // against the second.
      seen.set(key, file);
      if (!library.rowOf(key) && !STARTED_OTHERWISE.test(key)) {
        report(file, { line: 1, text: 'nothing starts this quest: no list has it' });
      }
    }
    checkFlags(library, files, report);
    // Rows without a file are only counted and printed. They leave `errors` alone.
    const missing = library.rows.filter(({ name }) => !seen.has(name));
    if (missing.length > 0) console.log(`${missing.length} quests of the lists are not written yet`);
  }
  console.log(`${chosen.length} scripts, ${errors} errors`);
  return errors === 0;
}

/** Reports flags that a task waits for but nothing raises. */
function checkFlags(
  library: QuestLibrary,
  files: readonly ScriptFile[],
  report: (file: string, fault: Fault) => void,
): void {
  // Starting with both lists keeps a task that waits for one of these flags from being reported.
  const raised = new Set([...RAISED_BY_THE_GAME, ...NEVER_RAISED]);
  const read: { flag: string; file: string; line: number }[] = [];
  // Until all 34 quests of the main story are written, some flags cannot have a writer.
  const isComplete = library.keys.filter((key) => /^S\d{7}$/.test(key)).length >= 34;
  for (const { path: file } of files) {
    const definition = library.definition(questFileKey(file));
    for (const { head, flag, symbol, line, lines } of definition?.tasks ?? []) {
      if (head !== 'flag' || !flag) continue;
      // A flag counts as raised if the task that bears it has a trigger condition of its own, or
      // if a task of the same quest names its symbol in StartTask or SetVar.
      const isSet =
        lines.some(({ text }) => createStatement(text)?.isTriggerCondition) ||
        definition?.tasks.some((task) =>
          task.lines.some(({ text }) => {
            const action = createStatement(text);
            return (
              ['StartTask', 'SetVar'].includes(action?.typeName ?? '') && action?.fields['task'] === symbol
            );
          }),
        );
      if (isSet) raised.add(flag);
      // Flags are judged only after the loop, because the quest that raises one may come later in
      // `files` than the quest that waits for it.
      read.push({ flag, file, line });
    }
  }
  if (!isComplete) return;
  for (const { flag, file, line } of read) {
    if (!raised.has(flag)) report(file, { line, text: `nothing ever raises ${flag}` });
  }
}
