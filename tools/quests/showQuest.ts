/** Prints an overview of a script: what it declares, what its tasks do, and how many versions each message has. */

import type { Declaration } from '../../src/quests/script/definition';
import type { QuestLibrary } from '../../src/quests/script/library';

/**
 * Gives the end of a resource's line in `showQuest`. Each kind has its own fields, so `kind`
 * decides which can be read.
 */
function describe(resource: Declaration): string {
  switch (resource.kind) {
    case 'Item':
      return 'name' in resource.item ? resource.item.name : resource.item.by;
    case 'Person':
      return `${resource.identity} ${resource.name}${resource.scope === 'local' ? ' local' : ''}`;
    case 'Place':
      return `${resource.scope} ${resource.names.join(' or ')}`;
    case 'Foe':
      return `${resource.count} ${resource.name}`;
    case 'Clock':
      // A clock of 30 to 60 without a flag reads `30-60 min`; the days of `range` follow only when
      // `flag` is not null.
      return `${resource.least}-${resource.most} min${resource.flag === null ? '' : `, ${resource.range.join('-')} days over the way`}`;
  }
}

export function showQuest(library: QuestLibrary, key: string): boolean {
  const quest = library.definition(key);
  if (!quest) {
    console.error(`there is no quest "${key}"`);
    return false;
  }
  const row = library.rowOf(key);
  console.log(`${key}  ${quest.displayName}`);
  if (row) console.log(`${row.group} ${row.membership} ${row.minReq} ${row.flag}`);
  console.log('\nMessages');
  // Three versions of message 1010 show as `1010×3`, a single one as the bare `1010`.
  const messages = [...quest.messages].map(([id, { length }]) => (length > 1 ? `${id}×${length}` : `${id}`));
  console.log(`  ${messages.join(' ')}`);
  console.log('\nResources');
  for (const resource of quest.resources) {
    // The longest kind, `Person`, has six letters, so a width of 7 keeps a space before the
    // symbol.
    console.log(`  ${resource.kind.padEnd(7)}${resource.symbol.padEnd(18)}${describe(resource)}`);
  }
  for (const { symbol, head, target, flag, lines } of quest.tasks) {
    // Variables must be skipped before the lookup below, as `names` has no heading for them.
    if (head === 'variable') continue;
    const names = {
      startup: 'At the start',
      task: symbol,
      until: `Until ${target}`,
      flag: `${symbol} = ${flag}`,
    };
    console.log(`\n${names[head]}`);
    for (const { text } of lines) console.log(`  ${text}`);
  }
  return true;
}
