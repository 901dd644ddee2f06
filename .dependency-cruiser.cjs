// The stack of folders: each may import only the ones below it, types included.
const stack = [
  'main',
  'world',
  'scenes',
  'combat',
  'player',
  'ui',
  'net',
  'audio',
  'render',
  'systems',
  'life',
  'quests',
  'rules',
  'land',
  'physics',
  'assets',
  'text',
  'core',
];
/**
 * Holds the folders from `life` down to `core`. Moving a folder across that border in `stack`
 * changes what app/ and tools/ may import: `systems`, directly above it, is left out.
 */
const pure = stack.slice(stack.indexOf('life'));

/**
 * slice(1) drops `main`, so each index points at the folder directly above: `scenes` has index 1,
 * gets the name scenes-stays-below-world and may import neither main nor world. `main` needs no
 * rule, as nothing stands above it. A folder that is missing from `stack` gets no rule here.
 */
const noImportsUpwards = stack.slice(1).map((folder, index) => ({
  name: `${folder}-stays-below-${stack[index]}`,
  severity: 'error',
  from: { path: `^src/${folder}/` },
  to: { path: `^src/(${stack.slice(0, index + 1).join('|')})/` },
}));

module.exports = {
  forbidden: [
    ...noImportsUpwards,
    {
      name: 'shell-and-tools-use-pure-folders-only',
      comment: 'The launcher page shares the menu pad with the game page.',
      severity: 'error',
      from: { path: '^(app|tools)/' },
      to: { path: '^src/', pathNot: `^src/(${pure.join('|')})/|^src/ui/menu/menuPad` },
    },
    {
      name: 'the-game-knows-no-shell',
      severity: 'error',
      from: { path: '^src/' },
      to: { path: '^(app|tools)/' },
    },
    { name: 'not-to-unresolvable', severity: 'error', from: {}, to: { couldNotResolve: true } },
  ],
  options: {
    parser: 'swc',
    tsPreCompilationDeps: true,
    doNotFollow: { path: 'node_modules' },
    exclude: { path: '(^|/)(build|node_modules)/|\\.test\\.tsx?$' },
    enhancedResolveOptions: { extensions: ['.ts', '.tsx', '.mjs', '.js', '.json'] },
  },
};
