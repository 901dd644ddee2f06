/*
 * Ends a quest through the answer to its opening prompt and compares the lines that endingNews
 * returns. The court's script runs beside it, since whether a main quest can begin again depends
 * on more than the quest itself.
 */
import { expect, it } from 'vitest';
import { start } from '../../quests/machine/testQuest';
import { endingNews } from './questNews';

const OFFER = `prompt 1011 yes _yes_ no _no_

_yes_ task:
log 1030 step 0
give pc nothing
end quest

_no_ task:
end quest
`;

/** The court no longer offers quest 6, as the flag is set. */
const COURT = `QRC:

QBN:
	start task _late_

variable _asks_

LiftedCurse _late_

_offers_ task:
	when _asks_ and not _late_
	start quest 6 6
`;

// Answer 0 takes the yes task, which writes a log entry; answer 1 takes the no task, which leaves
// the log empty.
it.each([
  ['a refused errand', 'M0B00Y00', 1, []],
  ['a refused main quest', 'S0000004', 1, ['You can begin again in the journal: Tails']],
  ['a main quest that the court no longer offers', 'S0000006', 1, []],
  ['a main quest that was won', 'S0000004', 0, ['Done: Tails']],
])('the news when a quest ends: %s', (_, key, answer, news) => {
  const { engine, game, quest } = start(OFFER);
  engine.library.loadQuestPack({ scripts: { 'S0000999.txt': COURT } });
  engine.startQuest('S0000999');
  // One script serves all rows, so title and key are put in afterwards.
  Object.assign(quest, { definition: { ...quest.definition, displayName: 'Tails', key } });
  game.questions.shift()!.answer(answer);
  expect(endingNews(engine, quest, game.outcomes[0] ?? 'won')).toEqual(news);
});
