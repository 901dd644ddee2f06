/** Keeps the quests sound: `npm run quests -- check [files]`, `play [KEY] [--seed N]`, `story [--seed N]`, `show KEY`. */

import { questFileKey } from '../../src/quests/script/readScript';
import { checkPacks } from './checkPacks';
import { judge } from './judge';
import { loadPacks } from './packs';
import { playQuest, playToSuccess } from './playQuest';
import { playStory } from './playStory';
import { showQuest } from './showQuest';

const [command = '', ...args] = process.argv.slice(2);
const { library, files } = loadPacks();

function seedOf(): number | undefined {
  const at = args.indexOf('--seed');
  return at < 0 ? undefined : Number(args[at + 1]);
}

function play(key: string): boolean {
  const seed = seedOf();
  const story = seed === undefined ? playToSuccess(library, key) : playQuest(library, key, { seed });
  if (!story) return false;
  console.log(story.lines.join('\n'));
  console.log(`\n${story.outcome} after ${story.days.toFixed(1)} days`);
  return true;
}

function tellStory(): boolean {
  const { isTold, lines, days } = playStory(library, seedOf() ?? 1);
  console.log(lines.join('\n'));
  console.log(`\n${isTold ? 'told' : 'not told'} after ${days.toFixed(0)} days`);
  return isTold;
}

function playAll(): boolean {
  let isSound = true;
  for (const key of library.keys) {
    const { tells, faults } = judge(library, key);
    console.log([`${key.padEnd(24)} ${tells}`, ...faults].join('\n  '));
    if (faults.length > 0) isSound = false;
  }
  return isSound;
}

const [key] = args.filter((arg, at) => !arg.startsWith('--') && args[at - 1] !== '--seed');
const COMMANDS: Readonly<Record<string, () => boolean>> = {
  check: () => checkPacks(library, files, args),
  play: () => (key ? play(questFileKey(key)) : playAll()),
  story: tellStory,
  show: () => showQuest(library, questFileKey(key ?? '')),
};

const run = COMMANDS[command];
if (!run)
  console.error('npm run quests -- check [files] | play [KEY] [--seed N] | story [--seed N] | show KEY');
if (!run?.()) process.exitCode = 1;
