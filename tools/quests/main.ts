/** `npm run quests`: checks quests, plays them, or shows their scripts. */

import { parseArgs } from 'node:util';
import { quests } from '../../scripts/commands.mjs';
import { questFileKey } from '../../src/quests/script/readScript';
import { findCarelessFaults } from './careless';
import { checkPacks } from './checkPacks';
import { judgeQuest } from './judgeQuest';
import { loadPacks } from './packs';
import { playQuest, playToSuccess } from './playQuest';
import { playStory } from './playStory';
import { findSharingFaults } from './playTogether';
import { showQuest } from './showQuest';

const { values, positionals } = parseArgs({ ...quests, allowPositionals: true });
const [command = '', ...args] = positionals;
/**
 * Left undefined without `--seed`, because the commands differ then: `play` searches for a winning
 * seed, while the story uses seed 1.
 */
const seed = values.seed === undefined ? undefined : Number(values.seed);
const { library, files } = loadPacks();

/**
 * Without a seed, plays with seeds from 1 upwards until one wins, and shows the last play if none
 * does. A lost quest still returns true; false means that it could not be set up.
 */
function play(key: string): boolean {
  const story = seed === undefined ? playToSuccess(library, key) : playQuest(library, key, { seed });
  if (!story) return false;
  console.log(story.lines.join('\n'));
  console.log(`\n${story.outcome} after ${story.days.toFixed(1)} days`);
  return true;
}

function runStory(): boolean {
  const { isFinished, lines, days } = playStory(library, seed ?? 1);
  console.log(lines.join('\n'));
  console.log(`\n${isFinished ? 'finished' : 'not finished'} after ${days.toFixed(0)} days`);
  return isFinished;
}

function playAll(): boolean {
  let isValid = true;
  for (const key of library.keys) {
    const { summary, faults: found } = judgeQuest(library, key);
    // Demo quests are only judged; the careless and shared plays are left out for them.
    const faults = key.startsWith('__DEMO')
      ? found
      : [...found, ...findCarelessFaults(library, key), ...findSharingFaults(library, key)];
    console.log([`${key.padEnd(24)} ${summary}`, ...faults].join('\n  '));
    // The loop goes on after a fault, so one run reports on all quests.
    if (faults.length > 0) isValid = false;
  }
  return isValid;
}

const [key] = args;
const COMMANDS: Readonly<Record<string, () => boolean>> = {
  check: () => checkPacks(library, files, args),
  play: () => (key ? play(questFileKey(key)) : playAll()),
  story: runStory,
  show: () => showQuest(library, questFileKey(key ?? '')),
};

// An unknown or missing command gives undefined here and so fails like a command that returns
// false. Setting `exitCode` instead of exiting lets pending output finish.
if (!COMMANDS[command]?.()) process.exitCode = 1;
