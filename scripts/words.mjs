// Finds English outside the string table: texts in the code that a player would read but no translator would see, and
// keys of texts that do not exist. texts.mjs checks the arguments of `t`.
import { readFileSync } from 'node:fs';
import path from 'node:path';
import { parseAst } from 'vite';
import { filesBelow } from './steps.mjs';

/** Modules whose texts are the same in every language, and why. */
const FIXED = {
  'src/systems/settings/features.ts': 'names of mods',
  'src/ui/menu/credits.ts': 'names of works and their makers',
};
/** Lab pages, file formats and scripts: only engineers read their texts. */
const UNSEEN = ['src/main/lab/', 'src/world/trials/', 'src/assets/', 'src/quests/', 'src/render/'];

/** Properties, attributes and arguments whose text is shown to the player. */
const SHOWN =
  /^(label|title|note|text|name|alt|placeholder|heading|message|aria-?label|aria-?valuetext|textContent|innerText)$/i;
const LABELS = new Set(['label', 'title', 'note', 'heading']);
const TELLS = new Set(['say', 'hudText', 'messageBox', 'addNext', 'alert', 'confirm']);
/** Calls whose texts are for engineers, or names of texts. The message of an Error is only shown inside a translated sentence. */
const SILENT = /^(console|Error|warn|warnOnce|fail|fault|t|translate|hasText|engineText|showStage)$/;

/** Text with braces is CSS. Text with a dot but no space is a file name. */
const isWord = (text) => /\p{L}{2,}/u.test(text) && !/\{|^\S+\.\w+$/.test(text);
/** Three words in a row make a sentence. */
const isSentence = (text) =>
  /(^|[^\w.#-])[A-Za-z][a-z']*,? [a-z']+ [a-z']+/.test(text) &&
  !/[{}=<>!]|var\(|\b\d+(px|rem|ms|%)/.test(text);

const keys = readFileSync('data/strings/en.csv', 'utf8').match(/^[\w.-]+(?=,)/gm);
/** All keys, with all their prefixes and suffixes, since some are composed. */
const parts = new Set(
  keys.flatMap((key) => {
    const words = key.split('.');
    return words.flatMap((_, at) => [words.slice(0, at + 1).join('.'), words.slice(at).join('.')]);
  }),
);
/** Neither a file name nor a key of `rules/tableWords`, whose English is in the tables. */
const isKey = (text) => /^[a-z]\w*(\.\w+)+$/.test(text) && !/\.json$|^race\./.test(text);
const isMissingKey = (text) => isKey(text) && parts.has(text.split('.')[0]) && !parts.has(text);

const calleeOf = ({ callee }) => callee?.name ?? callee?.property?.name ?? callee?.object?.name ?? '';

/** Yields every text below a node that a player might read. */
function* textsIn(node, place) {
  if (!node || typeof node !== 'object') return;
  if (Array.isArray(node)) {
    for (const child of node) yield* textsIn(child, place);
    return;
  }
  switch (node.type) {
    case 'ImportDeclaration':
    case 'ExportNamedDeclaration':
      if (node.source) return;
      break;
    case 'ThrowStatement':
    case 'TSLiteralType':
    case 'TSTypeAliasDeclaration':
    case 'TSInterfaceDeclaration':
      return;
    case 'JSXText':
      if (isWord(node.value)) yield { text: node.value.trim(), at: node.start };
      return;
    case 'Literal':
      if (typeof node.value !== 'string') return;
      if (isMissingKey(node.value)) yield { text: node.value, at: node.start };
      if (place === 'shown' ? isWord(node.value) : isSentence(node.value))
        yield { text: node.value, at: node.start };
      return;
    case 'TemplateLiteral': {
      const text = node.quasis.map(({ value }) => value.cooked).join('…');
      if (place === 'shown' ? isWord(text) : isSentence(text)) yield { text, at: node.start };
      yield* textsIn(node.expressions, undefined);
      return;
    }
    case 'CallExpression':
    case 'NewExpression': {
      const name = calleeOf(node);
      if (SILENT.test(name) || node.callee?.object?.name === 'console') return;
      yield* textsIn(node.callee, undefined);
      yield* textsIn(node.arguments, TELLS.has(name) ? 'shown' : undefined);
      return;
    }
    case 'JSXAttribute':
      if (/^class/.test(node.name.name)) return;
      yield* textsIn(node.value, SHOWN.test(node.name.name) ? 'shown' : undefined);
      return;
    case 'Property':
      yield* textsIn(node.value, LABELS.has(node.key.name) ? 'shown' : undefined);
      return;
    case 'AssignmentExpression':
      yield* textsIn(
        node.right,
        SHOWN.test(node.left.property?.name ?? '') && node.left.property?.name !== 'name'
          ? 'shown'
          : undefined,
      );
      return;
  }
  for (const child of Object.values(node)) {
    if (child && typeof child === 'object') yield* textsIn(child, undefined);
  }
}

let faults = 0;
for (const name of filesBelow('src')) {
  const file = path.posix.join('src', name.replaceAll(path.sep, '/'));
  if (!/\.tsx?$/.test(file) || /\.(test|d)\.tsx?$/.test(file)) continue;
  if (file in FIXED || UNSEEN.some((folder) => file.startsWith(folder))) continue;
  const source = readFileSync(file, 'utf8');
  for (const { text, at } of textsIn(parseAst(source, { lang: file.endsWith('x') ? 'tsx' : 'ts' }).body)) {
    console.error(`${file}:${source.slice(0, at).split('\n').length}: "${text}" is no text of data/strings`);
    faults++;
  }
}
if (faults > 0) process.exit(1);
