// Nothing is sold that does nothing: whatever a spell, a potion or an enchanted thing can do must be read by the game.
import { readdirSync, readFileSync } from 'node:fs';

/** Keys of a table's rows, without those that the code answers as a kind: attributes and skills. */
function keysOf(table) {
  const lines = readFileSync(`data/tables/${table}.csv`, 'utf8').split(/\r?\n/);
  const rows = lines.filter((line) => line !== '' && !line.startsWith('#')).slice(1);
  return rows
    .map((row) => row.split(','))
    .filter(([, , kind]) => kind !== 'attribute' && kind !== 'skill')
    .map(([, key]) => key);
}

/** Whoever only shows an effect does not count. */
const sourceOf = (...folders) =>
  folders
    .flatMap((folder) =>
      readdirSync(`src/${folder}`, { recursive: true })
        .filter((name) => /\.tsx?$/.test(name) && !/\.test\.tsx?$/.test(name))
        .map((name) => readFileSync(`src/${folder}/${name}`, 'utf8')),
    )
    .join('\n');
const game = sourceOf('combat', 'player', 'rules', 'scenes', 'world');
/** Elsewhere a "light" or an "open" that is compared may be anything. */
const character = sourceOf('rules/character', 'rules/combat', 'rules/magic');

const isRead = (key) =>
  new RegExp(`\\b(?:isAffected|totalOf)\\([^()]*'${key}'|\\b(?:effectType|powerType)\\('${key}'\\)`).test(
    game,
  ) || new RegExp(`\\b(?:kind|key) [!=]== '${key}'|\\bcase '${key}':`).test(character);

const idle = ['effects', 'enchantments'].flatMap((table) =>
  keysOf(table)
    .filter((key) => !isRead(key))
    .map((key) => `data/tables/${table}.csv: nothing in the game reads "${key}"`),
);
for (const fault of idle) console.error(fault);
if (idle.length > 0) process.exit(1);
