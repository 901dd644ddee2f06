// Checks rows of tables that need code or other rows: the game must read each kind of effect, draw each piece of furniture,
// and have a guild for each service; a bed must be one to sleep in.
import { readFileSync } from 'node:fs';
import { filesBelow } from './steps.mjs';

const rowsOf = (table) =>
  readFileSync(`data/tables/${table}.csv`, 'utf8')
    .split(/\r?\n/)
    .filter((line) => line !== '' && !line.startsWith('#'))
    .slice(1)
    .map((row) => row.split(','));

const HANDLED_BY_KIND = ['attribute', 'attributes', 'skill'];
const keysOf = (table) =>
  rowsOf(table).flatMap(([, key, kind]) => (HANDLED_BY_KIND.includes(kind) ? [] : [key]));

/** The source of folders that act on effects. Code that only displays them (`ui`) does not count. */
const sourceOf = (...folders) =>
  folders
    .flatMap((folder) =>
      filesBelow(`src/${folder}`)
        .filter((name) => /\.tsx?$/.test(name) && !/\.test\.tsx?$/.test(name))
        .map((name) => readFileSync(`src/${folder}/${name}`, 'utf8')),
    )
    .join('\n');
const game = sourceOf('combat', 'player', 'rules', 'scenes', 'world');
/** A comparison with "light" or "open" elsewhere need not be about effects. */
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
const DRAWINGS = 'tools/province/architecture/interiors/furniture.ts';
const drawings = readFileSync(DRAWINGS, 'utf8');
const undrawn = rowsOf('furnishings')
  .filter(([key, , , model]) => model !== '-' && !new RegExp(`^  ${key}[:(,]`, 'm').test(drawings))
  .map(([key]) => `data/tables/furnishings.csv: ${DRAWINGS} has no drawing for "${key}"`);

const GIVES = { seats: 'seat', beds: 'bed', storage: 'storage', lights: 'light' };
const useless = rowsOf('furnishings')
  .filter(([, type, , , , , gives]) => GIVES[type] && gives.split(':')[0] !== GIVES[type])
  .map(
    ([key, type]) =>
      `data/tables/furnishings.csv: "${key}" is one of the ${type}, but gives no ${GIVES[type]}`,
  );

const SERVICES = 'src/rules/guilds/guilds.ts';
const [, services] = /GUILD_SERVICES = \[(.*?)\]/s.exec(readFileSync(SERVICES, 'utf8'));
const offered = new Set(
  rowsOf('guilds').flatMap((row) => row[5].split(' ').map((cell) => cell.split(':')[0])),
);
const unoffered = [...services.matchAll(/'(\w+)'/g)]
  .filter(([, service]) => !offered.has(service))
  .map(([, service]) => `data/tables/guilds.csv: no guild offers the service "${service}"`);

const faults = [...idle, ...undrawn, ...useless, ...unoffered];
for (const fault of faults) console.error(fault);
if (faults.length > 0) process.exit(1);
