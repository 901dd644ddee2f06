// The stack of folders: each may import only itself and the ones below it, types included.
import { readdirSync, readFileSync } from 'node:fs';
import path from 'node:path';

const STACK = [
  ...['main', 'world', 'scenes', 'combat', 'player', 'ui', 'net', 'audio', 'render', 'systems'],
  ...['life', 'quests', 'rules', 'land', 'physics', 'assets', 'text', 'core'],
];
/** The first folder that knows no page: the shell, the service and the tools may use it and all below. */
const FIRST_PURE = 'life';
/** The launcher page shares these with the game page: how a gamepad walks, and the picture behind both. */
const SHARED_WITH_SHELL = ['src/ui/parts/pad/menuPad', 'src/ui/parts/pad/padWalk', 'src/ui/menu/nightScene'];
/** Players without a game speak to the service as the game does. */
const CLIENT = /^src\/(net\/|systems\/pageStorage$)/;

const IMPORT = /\bfrom\s+'(\.[^']+)'|\bimport(?:\.meta\.glob(?:<[^(]*>)?)?\s*\(?\s*'(\.[^']+)'/g;

/** Packages of the service's own lie beside its code. */
const sourcesIn = (top) =>
  readdirSync(top, { recursive: true }).filter((name) => !name.includes('node_modules'));

/** Why one file may not import another, or nothing. */
function fault(from, to) {
  const [, source] = from.split('/');
  const [top, target] = to.split('/');
  if (from.startsWith('service/') && ['app', 'tools'].includes(top)) return 'the service runs by itself';
  if (!from.startsWith('src/')) {
    const isClient = /^tools\/(drive|online)\//.test(from) && CLIENT.test(to);
    const isPure = STACK.indexOf(target) >= STACK.indexOf(FIRST_PURE);
    const shared = isPure || isClient || SHARED_WITH_SHELL.includes(to);
    return top === 'src' && !shared ? 'what stands beside src uses the pure folders only' : undefined;
  }
  if (['app', 'service', 'tools'].includes(top)) return 'the game knows no shell, no service and no tools';
  if (top !== 'src') return undefined;
  return STACK.indexOf(target) < STACK.indexOf(source) ? `${source} lies below ${target}` : undefined;
}

let faults = 0;
for (const top of ['src', 'app', 'service', 'tools']) {
  for (const name of sourcesIn(top)) {
    const file = path.posix.join(top, name.replaceAll(path.sep, '/'));
    if (!/\.tsx?$/.test(file) || /\.test\.tsx?$|\/testing\//.test(file)) continue;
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
