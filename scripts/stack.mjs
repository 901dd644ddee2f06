// Checks the imports between folders: each folder may import only itself and the ones below it, types included.
import { readFileSync } from 'node:fs';
import path from 'node:path';
import { filesBelow } from './steps.mjs';

const STACK = [
  ...['main', 'world', 'scenes', 'combat', 'player', 'ui', 'net', 'audio', 'render', 'systems'],
  ...['life', 'quests', 'rules', 'land', 'physics', 'assets', 'text', 'core'],
];
/** From here down nothing uses the DOM, so the shell, the service and the tools may import it. */
const FIRST_PURE = 'life';
/** The launcher page shares these with the game page: gamepad navigation and the background picture. */
const SHARED_WITH_SHELL = ['src/ui/parts/pad/menuPad', 'src/ui/parts/pad/padWalk', 'src/ui/menu/nightScene'];
/** Test players and benchmarks talk to the service with the game's own client. */
const CLIENT = /^src\/(net\/|systems\/pageStorage$)/;
/** The sound benchmark plays songs in a page, with the game's own instruments. */
const isPlayed = (from, to) => from.startsWith('tools/bench/sound/') && to.startsWith('src/audio/');

const IMPORT = /\bfrom\s+'(\.[^']+)'|\bimport(?:\.meta\.glob(?:<[^(]*>)?)?\s*\(?\s*'(\.[^']+)'/g;

/** The service has its own node_modules in its folder. */
const sourcesIn = (top) => filesBelow(top).filter((name) => !name.includes('node_modules'));

/** Returns why one file may not import another, or undefined. */
function fault(from, to) {
  const [, source] = from.split('/');
  const [top, target] = to.split('/');
  if (from.startsWith('service/') && ['app', 'tools'].includes(top)) return 'the service runs by itself';
  if (!from.startsWith('src/')) {
    const isClient = /^tools\/(drive|online)\//.test(from) && CLIENT.test(to);
    const isPure = STACK.indexOf(target) >= STACK.indexOf(FIRST_PURE);
    const shared = isPure || isClient || isPlayed(from, to) || SHARED_WITH_SHELL.includes(to);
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
