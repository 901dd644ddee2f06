// npm run check: formatting, types, imports between folders, texts and unused code. The checks run in parallel.
import { spawn } from 'node:child_process';
import { installService } from './install.mjs';

/** Tests that compare lists which are only known at run time. */
const COMPLETE = [
  'src/land/weather/chooseWeather.test.ts',
  'src/net/relay/chatCommands.test.ts',
  'src/rules/magic/everyMagic.test.ts',
  'src/text/stringTables.test.ts',
  'src/ui/settings/optionWords.test.ts',
  'src/world/character/ownBearing.test.ts',
  'tools/province/complete.test.ts',
];

const checks = [
  ['biome', 'check', '--error-on-warnings', '.'],
  ['tsc', '-p', 'tsconfig.pure.json'],
  ['tsc', '-p', 'tsconfig.page.json'],
  ['tsc', '-p', 'tsconfig.node.json'],
  ['tsc', '-p', 'service'],
  ['node', 'scripts/stack.mjs'],
  ['node', 'scripts/words.mjs'],
  ['node', 'scripts/texts.mjs'],
  ['vitest', 'run', ...COMPLETE],
  ['node', 'scripts/unread.mjs'],
  ['node', 'scripts/rows.mjs'],
  ['node', 'scripts/docs.mjs'],
];

function run([command, ...args]) {
  return new Promise((resolve) => {
    const child =
      command === 'node'
        ? spawn(process.execPath, args)
        : spawn(`node_modules/.bin/${command}`, args, { shell: process.platform === 'win32' });
    let output = '';
    child.stdout.on('data', (data) => (output += data));
    child.stderr.on('data', (data) => (output += data));
    child.on('close', (code) => resolve({ name: [command, ...args].join(' '), code, output }));
  });
}

// The service has its own packages, and its type check needs them.
await installService();
let failed = false;
for (const { name, code, output } of await Promise.all(checks.map(run))) {
  if (code === 0) continue;
  failed = true;
  console.error(`\n✘ ${name}\n${output}`);
}
if (failed) process.exit(1);
console.log('All checks passed.');
