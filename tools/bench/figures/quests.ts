/** Measures how long quest scripts take to parse, and what running quests cost per game minute. */

import { QuestEngine } from '../../../src/quests/machine/engine';
import { completeHost, TestGame } from '../../../src/quests/machine/testGame';
import { parseQuestScript, questFileKey } from '../../../src/quests/script/readScript';
import { loadPacks } from '../../quests/packs';
import { type Figures, medianMs } from '../figure';

const ALL_SCRIPTS = 294;
const RUNNING = 30;

export const figures: Figures = {
  'quests: all 294 scripts read'() {
    const { files } = loadPacks();
    const scripts = Array.from({ length: ALL_SCRIPTS }, (_, at) => files[at % files.length]!);
    const texts = scripts.map(({ text }) => text).join('\n');
    return {
      value: medianMs(20, () => {
        for (const { path, text } of scripts) parseQuestScript(questFileKey(path), text);
      }),
      unit: 'ms',
      yardstick: medianMs(20, () => texts.split(/\r?\n/).map((line) => line.trim())),
      yardstickIs: 'their lines split and trimmed',
    };
  },

  'quests: a minute of 30 running'() {
    const { library } = loadPacks();
    const game = new TestGame();
    const engine = new QuestEngine(completeHost(game), library);
    const keys = library.keys.filter((key) => !/DEMO(02|05|07|21)/.test(key));
    for (let at = 0; at < RUNNING; at++) engine.startQuest(keys[at % keys.length] ?? '');
    game.questions.length = 0;
    const terms = Array.from({ length: 1000 }, (_, at) => `_${at}`);
    const set = new Map(terms.map((term) => [term, false]));
    return {
      // Game time does not advance, so every run handles the same minute.
      value: medianMs(2000, () => engine.handle()),
      unit: 'ms',
      yardstick: medianMs(2000, () => terms.every((term) => set.get(term) === false)),
      yardstickIs: 'a thousand looks into a map',
    };
  },
};
