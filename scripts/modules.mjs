// Parses every module once: its imports, exports and texts.
import { existsSync, readFileSync } from 'node:fs';
import path from 'node:path';
import { parseSync } from 'vite';
import { filesBelow } from './steps.mjs';

const FOLDERS = ['src', 'app', 'tools', 'service'];
/** Entry points of programs and pages. Others are found in the build script. */
const BEGINS = /^(tools\/\w+|service)\/(main|.*\.worker)\.ts$|^app\/launcher\/launcher\.ts$/;
/** Modules whose texts may be shown to players. Other tools only print for engineers. */
const SPEAKS = /^(src|app|service|tools\/online)\/.*(?<!\.test\.tsx?)$/;
const NAMED = /\b(?:src|app|service)\/[\w./-]+?\.tsx?\b/g;

/** The exports that code uses of a namespace import, or `*` if it may use any. */
function namesOf(code, holder) {
  // The first match is the import itself, `* as holder`, so it is left out. `holder.a` and
  // `holder?.b` give a and b, but a bare `holder`, say as an argument, could lead to any export
  // and gives `*`.
  const uses = [...code.matchAll(new RegExp(`(?<![.\\w])${holder}\\b(?:\\??\\.(\\w+))?`, 'g'))].slice(1);
  return uses.some(([, name]) => !name) ? ['*'] : uses.map(([, name]) => name);
}

/** `const { a, b: c } = await import('./x')` and `import('./x').then(({ a }) => …`. */
function namesOfCall(code, { start, end }) {
  // Looks at no more than 300 characters on either side of the call. A pattern that is longer, or
  // a result that is kept whole, counts as using everything.
  const before = /\{([^{}]*)\}\s*=\s*await\s*$/.exec(code.slice(Math.max(0, start - 300), start));
  const taken = before ?? /^\s*\.then\(\s*\(\{([^{}]*)\}/.exec(code.slice(end, end + 300));
  if (!taken) return ['*'];
  // The part before the colon is the exported name: `{ a, b: c }` gives a and b. The empty piece
  // after a trailing comma becomes an empty list, which flatMap drops.
  return taken[1].split(',').flatMap((part) => part.split(':')[0].trim() || []);
}

function importsOf(file, code, module, resolve) {
  const imports = [];
  const take = (request, names) => {
    for (const target of resolve(file, request)) imports.push({ target, names });
  };
  for (const { moduleRequest, entries } of module.staticImports) {
    // An import for its side effects has no entries and so uses no names, yet still leads to its
    // target. A default import has no name of its own and becomes 'default'.
    const names = entries.flatMap(({ importName, localName }) =>
      importName.kind === 'NamespaceObject' ? namesOf(code, localName.value) : (importName.name ?? 'default'),
    );
    take(moduleRequest.value, names);
  }
  for (const call of module.dynamicImports) {
    // The range includes the quotes, hence one character less at both ends.
    take(code.slice(call.moduleRequest.start + 1, call.moduleRequest.end - 1), namesOfCall(code, call));
  }
  // A file that is loaded by its URL, such as a worker, is reached, but nobody takes its exports.
  for (const [, request] of code.matchAll(/new URL\('(\.[^']+\.ts)', import\.meta\.url\)/g))
    take(request, []);
  for (const [, request] of code.matchAll(/import\.meta\.glob[^']*'([^']+\.(?:ts|\{ts,tsx\}))'/g))
    take(request, ['*']);
  return imports;
}

/** All modules by path. `begins` marks entry points. */
export function readModules() {
  const files = new Set();
  for (const folder of FOLDERS.filter(existsSync)) {
    for (const name of filesBelow(folder)) {
      if (/^(?!.*node_modules).*(?<!\.d)\.tsx?$/.test(name))
        files.add(path.posix.join(folder, name.replaceAll(path.sep, '/')));
    }
  }
  // Gives paths that are among the known files, or an empty list for packages. A request whose
  // last part begins with `*` stands for every file directly in that folder. Anything else is
  // tried as written, with both extensions, and as a folder with an index.
  const resolve = (from, request) => {
    if (!request.startsWith('.')) return [];
    const plain = path.posix.join(path.posix.dirname(from), request);
    if (path.posix.basename(plain).startsWith('*'))
      return [...files].filter((file) => path.posix.dirname(file) === path.posix.dirname(plain));
    return [plain, `${plain}.ts`, `${plain}.tsx`, `${plain}/index.ts`].filter((file) => files.has(file));
  };
  const named = ['scripts/build.mjs', 'play/index.html'].flatMap((file) =>
    readFileSync(file, 'utf8').match(NAMED),
  );
  const read = (file) => {
    const code = readFileSync(file, 'utf8');
    const parsed = parseSync(file, code);
    const imports = importsOf(file, code, parsed.module, resolve);
    // `export { a as b } from './x'` gives the name b, the path of x and `as` a, so a reader can
    // follow it to its source. `export *` has `*` for both names, and `from` stays undefined for
    // what the module declares itself.
    const exports = parsed.module.staticExports.flatMap(({ entries }) =>
      entries.map(({ exportName, importName, moduleRequest }) => ({
        name: exportName.kind === 'Default' ? 'default' : (exportName.name ?? '*'),
        from: moduleRequest ? resolve(file, moduleRequest.value)[0] : undefined,
        as: importName.name ?? '*',
      })),
    );
    // Passing something on reaches the other module without using its exports, hence no names.
    for (const { from } of exports) if (from) imports.push({ target: from, names: [] });
    const words = SPEAKS.test(file) ? wordsOf(parsed.program) : undefined;
    return { code, words, imports, exports, begins: BEGINS.test(file) || named.includes(file) };
  };
  // Sorted, so that the order does not depend on the file system.
  return new Map([...files].sort().map((file) => [file, read(file)]));
}

/** The strings in a module, its template strings as lists of their fixed parts, the fields that it reads, and its public methods. */
function wordsOf(program) {
  const texts = new Set();
  const templates = [];
  const fields = new Set();
  const methods = new Set();
  // Walks every object and list below a node. Import declarations are skipped, or their paths
  // would count as texts. Keys of objects count as texts as well as strings do, and `Day ${n} of
  // ${m}` is kept as ['Day ', ' of ', ''].
  const visit = (node) => {
    if (!node || typeof node !== 'object' || node.type === 'ImportDeclaration') return;
    if (node.type === 'Literal' && typeof node.value === 'string') texts.add(node.value);
    if (node.type === 'TemplateLiteral') templates.push(node.quasis.map(({ value }) => value.cooked));
    if (node.type === 'Property' && node.key.type === 'Identifier') texts.add(node.key.name);
    if (node.type === 'MemberExpression' && !node.computed) fields.add(node.property.name);
    if (node.type === 'ObjectPattern') for (const { key } of node.properties) fields.add(key?.name);
    if (node.type === 'MethodDefinition' && node.key.type === 'Identifier') methods.add(node.key.name);
    // Writing a field does not read it.
    const isWritten = node.type === 'AssignmentExpression' && node.operator === '=' && !node.left.computed;
    // For `a.b.title = x` only `a.b` and `x` are visited, so b counts as read and title does not.
    // `+=` reads the old value, so it is walked in full.
    const children = isWritten ? [node.left.object ?? node.left, node.right] : node;
    for (const child of Array.isArray(children) ? children : Object.values(children)) visit(child);
  };
  visit(program.body);
  return { texts, templates, fields, methods };
}
