// The stack of folders: each may import only itself and the ones below it, types included.
import { readdirSync, readFileSync } from 'node:fs';
import path from 'node:path';

const STACK = [
  ...['main', 'world', 'scenes', 'combat', 'player', 'ui', 'net', 'audio', 'render', 'systems'],
  ...['life', 'quests', 'rules', 'land', 'physics', 'assets', 'text', 'core'],
];
/** The first folder that knows no page: the shell and the tools may use it and all below. */
const FIRST_PURE = 'life';
/** The launcher page shares these with the game page: how a gamepad walks, and the picture behind both. */
const SHARED_WITH_SHELL = ['src/ui/menu/menuPad', 'src/ui/menu/nightScene'];

const IMPORT = /\bfrom\s+'(\.[^']+)'|\bimport(?:\.meta\.glob(?:<[^(]*>)?)?\s*\(?\s*'(\.[^']+)'/g;

/** Why one file may not import another, or nothing. */
function fault(from, to) {
  const [, source] = from.split('/');
  const [top, target] = to.split('/');
  if (!from.startsWith('src/')) {
    const shared = STACK.indexOf(target) >= STACK.indexOf(FIRST_PURE) || SHARED_WITH_SHELL.includes(to);
    return top === 'src' && !shared ? 'the shell and the tools use the pure folders only' : undefined;
  }
  if (top === 'app' || top === 'tools') return 'the game knows no shell and no tools';
  if (top !== 'src') return undefined;
  return STACK.indexOf(target) < STACK.indexOf(source) ? `${source} lies below ${target}` : undefined;
}

let faults = 0;
for (const top of ['src', 'app', 'tools']) {
  for (const name of readdirSync(top, { recursive: true })) {
    const file = path.posix.join(top, name.replaceAll(path.sep, '/'));
    if (!/\.tsx?$/.test(file) || /\.test\.tsx?$/.test(file)) continue;
    if (top === 'src' && !STACK.includes(file.split('/')[1])) {
      console.error(`${file}: its folder has no place in the stack`);
      faults++;
    }
    for (const [, named, called] of readFileSync(file, 'utf8').matchAll(IMPORT)) {
      const target = path.posix.join(path.posix.dirname(file), named ?? called);
      const why = fault(file, target);
      if (!why) continue;
      console.error(`${file} imports ${target}: ${why}`);
      faults++;
    }
  }
}
if (faults > 0) process.exit(1);
