// Runs a command of package.json: node scripts/runCommand.mjs NAME [arguments] Wrong arguments end here with the usage,
// before anything is installed or built. Then it installs what is missing, so that any command can be the first one in
// a fresh clone. The imports below need no packages.
import path from 'node:path';
import { pathToFileURL } from 'node:url';
import util from 'node:util';
import * as commands from './commands.mjs';
import { checkNode, installBrowser, installPackages } from './install.mjs';
import { root } from './steps.mjs';

const [name, ...args] = process.argv.slice(2);
const { does, runs, develops, windows, words, fault, options = {} } = { ...commands }[name];

function usage() {
  const rows = Object.entries(options).map(([option, { short, value = '', does, default: usual }]) => [
    `  ${short ? `-${short}, ` : ''}--${option} ${value}`,
    usual ? `${does} (default: ${usual})` : does,
  ]);
  const width = Math.max(...rows.map(([option]) => option.length));
  const takes = [words, rows.length > 0 && '[options]'].filter(Boolean);
  return [
    `${does}\n`,
    `npm run ${name}${takes.length > 0 ? ` -- ${takes.join(' ')}` : ''}`,
    ...rows.map(([option, text]) => `${option.padEnd(width)}  ${text}`),
  ].join('\n');
}

/** Returns why the arguments are invalid, or undefined. */
function faultOf() {
  try {
    // Without defaults: only what was typed is checked. The tools apply the defaults themselves.
    const typed = Object.entries(options).map(([option, { default: _, ...rest }]) => [option, rest]);
    const config = { args, allowPositionals: words !== undefined, options: Object.fromEntries(typed) };
    const { values, positionals } = util.parseArgs(config);
    return fault?.(positionals, values);
  } catch (error) {
    // Drop the hints that Node.js appends.
    return `${error.message.split('. ')[0].replace(/\.$/, '')}.`;
  }
}

try {
  checkNode();
  if (args.includes('--help')) {
    console.log(usage());
    process.exit();
  }
  const why = faultOf();
  if (why) throw new Error(`${why}\n\n${usage()}`);
  if (windows) installBrowser();
  await installPackages(develops);
} catch (error) {
  console.error(error.message);
  process.exit(1);
}
const [script, ...first] = runs;
// The script gets `process.argv` as if Node.js had started it directly.
process.argv.splice(1, Number.POSITIVE_INFINITY, path.join(root, script), ...first, ...args);
await import(pathToFileURL(process.argv[1]).href);
