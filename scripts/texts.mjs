// Checks that every text key in the code exists, also composed ones: t(`guild.service.${name}`) needs a text for each
// value that the type of `name` allows, and `decor.piece.${key}` one for each row of its table.
import { readFileSync } from 'node:fs';
import path from 'node:path';
import { SyntaxKind } from 'typescript/ast';
import { API, TypeFlags } from 'typescript/sync';

/** Keys composed with a table's column, whose type is just `string`. */
const FROM_TABLES = [
  ['boats', 'name', 'sea.hull.*'],
  ['furnishings', 'key', 'decor.piece.*'],
  ['holidays', 'key', 'holiday.*.name', 'holiday.*.about'],
  ['nimbrelCards', 'id', 'cards.nimbrelSet.*.rules', 'cards.nimbrelSet.*.flavor'],
  ['nimbrelDecks', 'id', 'cards.nimbrel.deck.*'],
  ['roomStyles', 'style', 'decor.style.*'],
  ['seaGoods', 'name', 'sea.good.*'],
  ['stars', 'sign', 'firm.sign.*'],
];

/** Keys that the types allow, but that are never shown. */
const NEVER_SHOWN = [
  // The window closes with this stage.
  /^chargen\.stage\.done$/,
  /^life\.need\.\w+\.0$/,
  /^locks\.locking\.opens$/,
  // Gold itself is never traded.
  /^market\.group\.Currency$/,
  // No recipe of a sculptor can be commissioned, and only two paths have recipes of their own.
  /^prof\.page\.family\.sculptor$/,
  /^prof\.needsPath\.(?!sculptor|transmuter)/,
  // The remains of a node have no name.
  /^prof\.node\.(rubble|stump)$/,
  // Only gathering professions have tools and nodes.
  /^prof\.page\.how\.(building|carpentry|jewelcrafting|outfitting|provisioning|smithing)$/,
  /^prof\.work\.said\.open$/,
  // These pages always have something to offer.
  /^reforge\.nothing\.(codex|hone|salvage|scry)$/,
  // They attack instead of talking.
  /^road\.(greet|hail|who)\.robbers$/,
  // They always have a place of work.
  /^talk\.self\.(courtier|guildsman|keeper|priest)$/,
];

const KNOWN = new Set(readFileSync('data/strings/en.csv', 'utf8').match(/^[\w.-]+(?=,)/gm));
const isMissing = (key) => !KNOWN.has(key) && !NEVER_SHOWN.some((form) => form.test(key));
const faults = new Set();

for (const [table, column, ...forms] of FROM_TABLES) {
  const file = `data/tables/${table}.csv`;
  const [heading, ...rows] = readFileSync(file, 'utf8')
    .split(/\r?\n/)
    .filter((line) => line !== '' && !line.startsWith('#'))
    .map((line) => line.split(','));
  const place = heading.indexOf(column);
  for (const row of rows)
    for (const form of forms) {
      const key = form.replace('*', row[place].replaceAll(' ', ''));
      if (isMissing(key)) faults.add(`${file}: "${row[place]}" has no text ${key}`);
    }
}

const api = new API({ cwd: process.cwd() });
const [{ program, checker }] = api
  .createSnapshot({ openProjects: [path.resolve('tsconfig.page.json')] })
  .getProjects();

/** Returns null for a type that allows any string. */
function valuesOf(type) {
  if (type.flags & TypeFlags.Union) {
    const all = type.getTypes().map(valuesOf);
    return all.includes(null) ? null : all.flat();
  }
  if (type.flags & (TypeFlags.Undefined | TypeFlags.Null)) return [];
  return type.flags & (TypeFlags.StringLiteral | TypeFlags.NumberLiteral) ? [String(type.value)] : null;
}

/** The values of a lookup table in the same file, if its type is just `string`. */
function entriesOf(node) {
  const isTable = ({ name }) => name?.text === node.expression.text;
  const table = node
    .getSourceFile()
    .statements.flatMap(({ declarationList }) => declarationList?.declarations ?? [])
    .find(isTable)?.initializer;
  const texts = table?.properties?.map(({ initializer }) => initializer && textsOf(initializer));
  return texts?.every(Boolean) ? texts.flat() : null;
}

const both = (one, other) => one && other && [...one, ...other];

/**
 * All strings that an expression can evaluate to, or null if unknown. `given` has the arguments of the enclosing
 * function's call.
 */
function textsOf(node, given = {}) {
  switch (node.kind) {
    case SyntaxKind.ElementAccessExpression:
      return valuesOf(checker.getTypeAtLocation(node)) ?? entriesOf(node);
    case SyntaxKind.BinaryExpression:
      if (node.operatorToken.kind === SyntaxKind.QuestionQuestionToken)
        return both(textsOf(node.left, given), textsOf(node.right, given));
      break;
    case SyntaxKind.StringLiteral:
    case SyntaxKind.NoSubstitutionTemplateLiteral:
      return [node.text];
    case SyntaxKind.NonNullExpression:
    case SyntaxKind.ParenthesizedExpression:
      return textsOf(node.expression, given);
    case SyntaxKind.ConditionalExpression: {
      const { left, operatorToken, right } = node.condition;
      const asked = operatorToken?.kind === SyntaxKind.EqualsEqualsEqualsToken && given[left.text];
      if (asked?.length === 1)
        return textsOf(asked[0] === right.text ? node.whenTrue : node.whenFalse, given);
      return both(textsOf(node.whenTrue, given), textsOf(node.whenFalse, given));
    }
    case SyntaxKind.TemplateExpression: {
      let texts = [node.head.text];
      for (const { expression, literal } of node.templateSpans) {
        const values = textsOf(expression, given);
        if (!values) return null;
        texts = texts.flatMap((start) => values.map((value) => start + value + literal.text));
      }
      return texts;
    }
    case SyntaxKind.Identifier:
      if (given[node.text]) return given[node.text];
  }
  return valuesOf(checker.getTypeAtLocation(node));
}

function* callsIn(node) {
  if (node.kind === SyntaxKind.CallExpression) yield node;
  const children = [];
  node.forEachChild((child) => void children.push(child));
  for (const child of children) yield* callsIn(child);
}

/** The named function around a node. Its callers may pass a part of the key. */
function functionAround(node) {
  let around = node;
  while (around && around.kind !== SyntaxKind.FunctionDeclaration && around.kind !== SyntaxKind.ArrowFunction)
    around = around.parent;
  const name = (around?.name ?? around?.parent.name)?.text;
  return name === undefined ? null : { name, parameters: around.parameters };
}

const SOURCE = `${path.resolve('src').replaceAll(path.sep, '/')}/`;
for (const name of program.getSourceFileNames()) {
  if (!name.startsWith(SOURCE) || !/\bt\(/.test(readFileSync(name, 'utf8'))) continue;
  const file = program.getSourceFile(name);
  const calls = [...callsIn(file)];
  const look = (node, texts) => {
    for (const key of texts ?? []) {
      if (!isMissing(key)) continue;
      const line = file.text.slice(0, node.getStart(file)).split('\n').length;
      faults.add(`${path.relative('.', name)}:${line}: there is no text ${key}`);
    }
  };
  for (const call of calls) {
    const [key] = call.arguments;
    if (call.expression.text !== 't' || !key) continue;
    const texts = textsOf(key);
    look(call, texts);
    const wrapper = texts ? null : functionAround(call);
    if (!wrapper) continue;
    for (const outer of calls.filter(({ expression }) => expression.text === wrapper.name)) {
      const given = wrapper.parameters.map((parameter, place) => {
        const argument = outer.arguments[place] ?? parameter.initializer;
        return [parameter.name.text, argument && textsOf(argument)];
      });
      look(outer, textsOf(key, Object.fromEntries(given)));
    }
  }
}
api.close();

for (const fault of faults) console.error(fault);
if (faults.size > 0) process.exitCode = 1;
