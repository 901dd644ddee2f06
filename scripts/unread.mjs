// Finds unused code and data: modules, exports, texts, settings and messages that the game does not use, or only its
// tests.
// unread.csv lists exceptions for later features; `node scripts/unread.mjs --tidy` removes those that are used by now.
import { readFileSync, writeFileSync } from 'node:fs';
import { runnerImport } from 'vite';
import { readModules } from './modules.mjs';
import { filesBelow } from './steps.mjs';

const LIST = 'scripts/unread.csv';
/** Tests, benchmarks and test doubles: their use does not count. */
const CASE = /\.test\.tsx?$|^tools\/(bench|drive|live)\/|\/(testing|proof)\/|\/(test|fake)[A-Z]\w*\.ts$/;
/** Pages of settings show every row of the tables, so they do not count as uses. */
const SETTINGS = /^src\/(systems|ui)\/settings\//;
const PREFERENCES = 'src/systems/settings/uiPrefs.ts';
/** Types whose fields have no effect until other code reads them. */
const EFFECTIVE = ['src/render/types.ts', 'src/rules/character/exertion.ts'];

const modules = readModules();
const load = async (name) =>
  (await runnerImport(`./src/systems/settings/${name}.ts`, { configFile: false, logLevel: 'error' })).module;
const { OPTIONS } = await load('options');
const { FEATURES } = await load('features');

/** Modules that programs and pages reach without tests. */
const reached = new Set();
const reach = (file) => {
  if (reached.has(file)) return;
  reached.add(file);
  for (const { target } of modules.get(file).imports) reach(target);
};
for (const [file, { begins }] of modules) if (begins && !CASE.test(file)) reach(file);

function* unreadModules() {
  for (const file of modules.keys()) if (!reached.has(file) && !CASE.test(file)) yield `module ${file}`;
}

function* unreadExports() {
  const taken = new Set();
  const take = (file, name) => {
    const key = `${file} ${name}`;
    if (taken.has(key)) return;
    taken.add(key);
    for (const { name: own, from, as } of modules.get(file).exports) {
      if (name === '*') taken.add(`${file} ${own}`);
      if (from && (own === '*' || own === name || name === '*')) take(from, own === '*' ? name : as);
    }
  };
  for (const file of reached)
    for (const { target, names } of modules.get(file).imports) for (const name of names) take(target, name);
  for (const file of reached) {
    const { code, exports, begins } = modules.get(file);
    if (begins || CASE.test(file)) continue;
    const words = code.replace(/\/\*[\s\S]*?\*\/|\/\/.*/g, '').match(/[\w$]+/g);
    for (const { name } of exports) {
      const isUsedHere = words.indexOf(name) !== words.lastIndexOf(name);
      if (name !== '*' && !taken.has(`${file} ${name}`) && !isUsedHere) yield `export ${file} ${name}`;
    }
  }
}

const cells = (file) =>
  readFileSync(file, 'utf8')
    .split('\n')
    .filter((line) => line !== '' && !line.startsWith('#'))
    .map((line) => line.split(','));
const plain = (word) => word.replace(/[ _]/g, '').toLowerCase();
const words = new Map(
  [...reached].flatMap((file) => {
    const own = modules.get(file).words;
    return own ? [[file, own]] : [];
  }),
);

const mods = Object.keys(FEATURES).filter((name) => FEATURES[name].mod);
const modSettings = cells('data/tables/modSettings.csv').slice(1);
/** Texts that a mod's settings page shows. */
const modTexts = new Set(
  modSettings.flatMap(([mod, setting, part, , kind, , , range]) => [
    `mods.${mod}.${setting}.description`,
    `mods.part.${part}`,
    ...(kind === 'choice' ? range.split(' ') : []).flatMap((word) =>
      ['option', 'skin'].map((form) => `mods.${mod}.${form}.${word}`),
    ),
  ]),
);
const isOfMod = (key) => /^mods\.(?!pane\.)\w+\.(?!Enabled\.)/.test(key);

/** Speech in quests, as opposed to lines of choices (`1:yes`), which name texts. */
const isProse = (text) => text.split(' ').length > 4 && !/\d:\w/.test(text);

/** A text is used if its key is in the code or the tables, or if a template string can produce it from known names. */
function* unreadTexts() {
  const texts = new Set([...words.values()].flatMap((own) => [...own.texts]));
  for (const folder of ['data/tables', 'data/quests']) {
    const files = filesBelow(folder).filter((name) => /^(?!mod).*\.\w+$/.test(name));
    for (const name of files) for (const cell of cells(`${folder}/${name}`).flat()) texts.add(cell.trim());
  }
  // Speech is not split: it would make every word a known name.
  const known = new Set(
    [...texts].flatMap((text) => [plain(text), ...(isProse(text) ? [] : text.split(/\W+/).map(plain))]),
  );
  const isName = (word) => word === '' || known.has(plain(word));
  const isKnown = (hole) => hole.split('.').every((word) => isName(word) || isName(word.replace(/\d+$/, '')));
  const templates = [
    ...new Set([...words.values()].flatMap((own) => own.templates.map((parts) => parts.join('\0')))),
  ]
    .map((joined) => joined.split('\0'))
    .filter((parts) => parts.length > 1 && /^[\w.-]+$/.test(parts.join('')));
  const ends = templates
    .filter(([start, , more]) => start === '' && more === undefined)
    .map(([, end]) => end);
  const keyed = templates
    .filter(([start]) => start !== '')
    .map((parts) => ({
      start: parts[0],
      form: new RegExp(
        `^${parts
          .map((part) => part.replaceAll('.', '\\.'))
          .join('(.+?)')
          .replaceAll('(.+?)(.+?)', '(.+?)')}$`,
      ),
    }));
  const isRead = (key) => texts.has(key) || (isOfMod(key) ? modTexts.has(key) : isReadByForm(key));
  const isReadByForm = (key) =>
    ends.some((end) => key.endsWith(end) && texts.has(key.slice(0, -end.length))) ||
    keyed.some(({ start, form }) => key.startsWith(start) && form.exec(key)?.slice(1).every(isKnown));
  const keys = new Set(
    [...readFileSync('data/strings/en.csv', 'utf8').matchAll(/^([a-z][\w.-]*),/gm)].map(([, key]) => key),
  );
  // `raid.rumour.2` is another wording of `raid.rumour`, or of `raid.rumour.0`.
  const isWording = (key) => {
    const first = key.replace(/\.\d+$/, '');
    return first !== key && (keys.has(first) || keys.has(`${first}.0`)) && isRead(first);
  };
  for (const key of keys) if (!isRead(key) && !isWording(key)) yield `text ${key}`;
}

/** A mod's setting is used if its name is in a module that also names the mod. */
function* unreadModSettings() {
  const readers = [...words].flatMap(([file, { texts, templates }]) => {
    if (SETTINGS.test(file)) return [];
    const near = modules.get(file).imports.flatMap(({ target }) => [...(words.get(target)?.texts ?? [])]);
    const around = new Set([...texts, ...near]);
    return mods.some((mod) => around.has(mod)) ? [{ texts, around, templates }] : [];
  });
  const isRead = ([mod, setting]) => {
    const [section, ...name] = setting.split('.');
    return readers.some(
      ({ texts, around, templates }) =>
        around.has(mod) &&
        (around.has(setting) ||
          (texts.has(name.join('.')) && templates.some(([start]) => start === `${section}.`))),
    );
  };
  for (const row of modSettings) if (!isRead(row)) yield `setting ${row[0]} ${row[1]}`;
}

/** An option is used through `readSetting`, `watchSetting` or its feature, or by the shell in the stored settings. */
function* unreadOptions() {
  const read = new Set();
  for (const file of reached) {
    if (SETTINGS.test(file)) continue;
    const { code } = modules.get(file);
    // If the key is not a literal, any string of the same module may be it.
    for (const [, section, key] of code.matchAll(/\b(?:read|watch)Setting\('(\w+)', (?:'(\w+)')?/g))
      for (const name of key ? [key] : words.get(file).texts) read.add(`${section}.${name}`);
    for (const [, section, key] of code.matchAll(/\bsettings\.(\w+)\?\.(\w+)/g))
      read.add(`${section}.${key}`);
    for (const [, name] of code.matchAll(/\bisActive\('([\w-]+)'\)/g)) read.add(FEATURES[name]?.stored);
  }
  for (const [section, options] of Object.entries(OPTIONS))
    for (const key of Object.keys(options))
      if (!read.has(`${section}.${key}`)) yield `option ${section}.${key}`;
}

/** Preferences are read by `getPref` or `watchPref`. */
function* unreadPreferences() {
  const read = new Set();
  for (const file of reached) {
    const { code } = modules.get(file);
    for (const [, key, constant] of code.matchAll(/\b(?:get|watch)Pref\(\s*(?:'(\w+)'|([A-Z_]+)\b)/g))
      read.add(key ?? new RegExp(`\\b${constant} = '(\\w+)'`).exec(code)?.[1]);
  }
  const { code } = modules.get(PREFERENCES);
  const [, table] = /^const PREFS = \{(.*?)^\};/ms.exec(code);
  for (const [, key] of table.matchAll(/^ {2}(\w+): /gm)) if (!read.has(key)) yield `preference ${key}`;
}

/** Fields of `EFFECTIVE` that are only set, and flags of figures that the shader does not read. */
function* unreadFields() {
  const read = new Set([...words.values()].flatMap(({ fields }) => [...fields]));
  for (const file of EFFECTIVE)
    for (const [, field] of modules.get(file).code.matchAll(/^ {2}(?:readonly )?(\w+)\??: .*;$/gm))
      if (!read.has(field)) yield `field ${file} ${field}`;
  const { code } = modules.get('src/render/figures/spriteGlsl.ts');
  const [, flags] = /SPRITE_FLAGS = \{(.*?)^\}/ms.exec(modules.get('src/render/figures/sprites.ts').code);
  for (const [, flag] of flags.matchAll(/^ {2}(\w+): /gm))
    if (!code.includes(`SPRITE_FLAGS.${flag}}`)) yield `flag SPRITE_FLAGS.${flag}`;
}

/** Methods of features that no code calls. Hands of `trials` are called from outside the page. */
function* unreadMethods() {
  const called = new Set(['constructor', ...[...words.values()].flatMap(({ fields }) => [...fields])]);
  for (const [file, { methods }] of words)
    if (/^src\/world\/(?!trials\/)/.test(file))
      for (const method of methods) if (!called.has(method)) yield `method ${file} ${method}`;
}

/** Style properties that code sets, but no style uses. */
function* unreadStyles() {
  const sheets = filesBelow('src').filter((name) => name.endsWith('.css'));
  const all = [
    ...sheets.map((name) => readFileSync(`src/${name}`, 'utf8')),
    ...[...modules.values()].map(({ code }) => code),
  ].join('\n');
  for (const file of reached)
    for (const [, name] of file.startsWith('src/') ? modules.get(file).code.matchAll(/'(--[\w-]+)'/g) : [])
      if (!new RegExp(`var\\(${name}\\b(?!-)`).test(all)) yield `style property ${file} ${name}`;
}

/** A message between players that is never sent, or has no listener. */
function* unheardMessages() {
  const { code } = modules.get('src/rules/online/messages.ts');
  const [, table] = /\bMESSAGES = \{(.*?)^\} as const/ms.exec(code);
  const all = [...reached].map((file) => modules.get(file).code).join('\n');
  for (const [, kind] of table.matchAll(/^ {2}(\w+): \{/gm))
    for (const call of ['send', 'on'])
      if (!new RegExp(`\\.${call}\\(\\s*'${kind}'`).test(all))
        yield `message ${kind}: there is no .${call}('${kind}', …)`;
}

const [head, ...rows] = readFileSync(LIST, 'utf8')
  .trimEnd()
  .split(/\n(?=(?:module|export|text|field) )/);
const waiting = rows.map((row) => ({ row, what: row.slice(0, row.indexOf(',')), isUsed: false }));
const faults = [
  ...unreadModules(),
  ...unreadExports(),
  ...unreadTexts(),
  ...unreadModSettings(),
  ...unreadOptions(),
  ...unreadPreferences(),
  ...unreadFields(),
  ...unreadMethods(),
  ...unreadStyles(),
  ...unheardMessages(),
].filter((fault) => {
  const rules = waiting.filter(({ what }) => (/[/.]$/.test(what) ? fault.startsWith(what) : fault === what));
  for (const rule of rules) rule.isUsed = true;
  return rules.length === 0;
});
for (const fault of faults) console.error(fault.includes(':') ? fault : `${fault}: unused`);
if (faults.length > 0) process.exitCode = 1;
if (process.argv.includes('--tidy')) {
  const left = waiting.filter(({ isUsed }) => isUsed).map(({ row }) => row);
  writeFileSync(LIST, `${[head, ...left].join('\n')}\n`);
}
