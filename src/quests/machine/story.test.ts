import { expect, it } from 'vitest';
import { beginsAgain, restartQuest } from '../journal/restart';
import type { Outcome } from '../questHost';
import { start } from './testQuest';
import { isFromHome } from './whereabouts';

it('is not over before the letter that tells of it has come', () => {
  const play = start(`Clock _late_ 1.00:00

start timer _late_

_late_ task:
give pc _thing_ notify 1011
end quest
`);
  let isUnderSky = false;
  Object.assign(play.engine.host, { canBeReached: () => isUnderSky });
  play.wait(48);
  expect([play.heard(), play.game.outcomes]).toEqual(['', []]);
  isUnderSky = true;
  play.wait(1);
  expect([play.heard(), play.game.outcomes.length]).toEqual(['1011', 1]);
});

it('leaves somebody at home whom one quest hides while another one waits for a word with them', () => {
  const people = 'Person _queen_ named Mynisera atHome\n';
  const hides = start('hide npc _queen_\n', { people }).quest;
  const waits = start('_word_ task:\nclicked npc _queen_\nsay 1011\n', { people });
  const { npc } = hides.getPerson('_queen')!;
  expect([isFromHome(npc, [hides]), isFromHome(npc, [hides, waits.quest])]).toEqual([true, false]);
  waits.click('_queen');
  expect(isFromHome(npc, [hides, waits.quest])).toBe(true);
});

it.each([
  ['what was lost', 'S0000003', ['lost'], [true]],
  ['only the last try', 'S0000003', ['lost', 'lost'], [false, true]],
  ['nothing that was done after all', 'S0000003', ['lost', 'won'], [false, false]],
  ['no errand', 'M0B00Y00', ['lost'], [false]],
] as const)('can be begun again: %s', (_, key, outcomes, expected) => {
  const told = { title: '', questor: '', regionName: '', greeting: null, rumours: [], endedAt: 0 };
  const ended = outcomes.map((outcome: Outcome, uid) => ({ ...told, uid, key, outcome }));
  expect(ended.map((one) => beginsAgain(one, ended))).toEqual(expected);
});

it('has whoever was refused at court ask again there', () => {
  const { engine } = start('');
  const offer =
    'QRC:\n\nMessage:  1011\nWell?\n\nQBN:\n\tprompt 1011 yes _yes_ no _no_\n\n_yes_ task:\n\tgive pc nothing\n\n_no_ task:\n\tend quest\n';
  const courts =
    'QRC:\n\nQBN:\n\n_call_ task:\n\twhen Medora is available\n\n_asks_ task:\n\twhen _call_\n\tstart quest 3 3\n\tunset _call_\n';
  engine.library.loadQuestPack({ scripts: { 'S0000003.txt': offer, 'S0000999.txt': courts } });
  engine.startQuest('S0000999');
  const call = () => {
    engine.beginTalk(363);
    return engine.running('S0000003');
  };
  engine.tearDown(call()!);
  expect(call()).toBeUndefined();
  expect(restartQuest(engine, engine.ended[0]!.uid).ok).toBe(true);
  expect([engine.running('S0000003'), engine.ended]).toEqual([undefined, []]);
  expect(call()).toBeDefined();
});
