import { expect, test, vi } from 'vitest';
import { Emitter } from '../../core/emitter';
import { townOf } from '../../quests/machine/testGame';
import { PEOPLE, type Play, start } from '../../quests/machine/testQuest';
import type { Fellow } from '../company/companion';
import type { Company } from '../company/company';
import { testWorld } from '../testWorld';
import { QuestCompany } from './questCompany';

const PAID = '\n_paid_ task:\nclicked npc _giver_\ngive pc _gold_\nend quest\n';

/** The giver lives in a house of town 7, as its resident 3.1. */
function playForResident(logic: string) {
  const play = start(logic);
  const npc = '7:3:42';
  play.quest.questor = npc;
  play.quest.resources.set('_giver', { ...play.quest.getPerson('_giver')!, npc });
  const [recordDeath, noteDeed] = [vi.fn(), vi.fn()];
  const living = {
    *loadTown() {
      return { withSeed: (seed: number) => (seed === 42 ? { id: '3.1' } : undefined) };
    },
    recordDeath,
    noteDeed,
  };
  const maps = { atMapId: () => ({ region: 0, location: 0 }), getLocation: () => ({}) };
  return { play, recordDeath, noteDeed, world: testWorld({ living, data: { maps } } as never) };
}

function companyOf({ engine, quest }: ReturnType<typeof start>, world = testWorld({})) {
  const lost = new Emitter<[who: Fellow]>();
  const company = new QuestCompany(world, engine, { lost } as unknown as Company);
  const { onQuestEnded } = engine.host;
  engine.host.onQuestEnded = (uid, outcome) => {
    onQuestEnded(uid, outcome);
    if (outcome === 'won' || outcome === 'lost') void company.rememberGiver(quest, outcome);
  };
  return { company, lost };
}

/** As if the person of a quest had died beside the player. */
const loseCompanion = (play: ReturnType<typeof start>, symbol: string, world = testWorld({})): void =>
  companyOf(play, world).lost.emit({ id: `${play.quest.uid}:${symbol}` } as Fellow);

test('a quest giver who dies on the way neither comes home nor waits there for the player', async () => {
  const { play, world, recordDeath, noteDeed } = playForResident(`add _giver_ face\n${PAID}`);
  loseCompanion(play, '_giver', world);
  await new Promise((done) => setTimeout(done));
  expect(play.game.outcomes).toHaveLength(1);
  expect(recordDeath).toHaveBeenCalledWith(7, '3.1');
  expect(noteDeed).not.toHaveBeenCalled();
});

test.each([
  ['', []],
  ['log 1010 step 0\n', ['failed']],
])('a giver is disappointed only if the player had promised something: "%s"', (promise, deeds) => {
  const { play, world, noteDeed } = playForResident(`${promise}prompt 1025 yes _fights_ no _leaves_
_fights_ task:
give pc nothing
_leaves_ task:
end quest
`);
  companyOf(play, world);
  play.answer(1);
  expect(play.game.outcomes).toEqual(['lost']);
  expect(noteDeed.mock.calls.map(([, deed]) => deed)).toEqual(deeds);
});

test.each([
  ['is lost if only they could pay', 'clicked npc _giver_', ['lost']],
  ['goes on if somebody else pays', 'clicked npc _friend_', []],
])('a quest whose giver the player has killed %s', (_, condition, outcomes) => {
  const { play, world } = playForResident(PAID.replace('clicked npc _giver_', condition));
  const { company } = companyOf(play, world);
  play.game.place = townOf(7);
  company.slain({ seed: 41 });
  expect(play.game.outcomes).toEqual([]);
  company.slain({ seed: 42 });
  expect(play.game.outcomes).toEqual(outcomes);
});

test('killing a shopkeeper that a quest needs loses the quest', () => {
  const play = start('_met_ task:\nclicked npc _friend_\nend quest\n');
  play.quest.resources.set('_friend', { ...play.quest.getPerson('_friend')!, npc: '1000:3:42' });
  companyOf(play).company.slain({ seed: 42 });
  expect(play.game.outcomes).toHaveLength(1);
});

test('a quest goes on without a companion who would soon have left', () => {
  const logic = 'start timer _soon_\nadd _friend_ face\n_soon_ task:\nsay 1020\ndrop _friend_ face\n';
  const play = start(logic, { people: `${PEOPLE}Clock _soon_ 05:00\n` });
  loseCompanion(play, '_friend');
  play.wait(6);
  expect([play.game.outcomes, play.heard()]).toEqual([[], '']);
});

test('a quest learns that a foe whom the player was bringing back is dead', () => {
  const play = start('add foe _beast_ face\n_dead_ task:\nkilled 1 _beast_\nsay 1020\n');
  loseCompanion(play, '_beast');
  expect([play.game.outcomes, play.heard()]).toEqual([[], '1020']);
});

test('a quest is lost with a foe whom the player was to bring back alive', () => {
  const play = start('add foe _beast_ face\n_home_ task:\nclicked npc _giver_\ngive pc nothing\n');
  loseCompanion(play, '_beast');
  expect(play.game.outcomes).toEqual(['lost']);
});

test.each([
  ['stays beside the player after the reward', '_friend', (play: Play) => play.click('_giver'), true],
  ['has left after the deadline', '_friend', (play: Play) => play.wait(6), false],
  ['is at home again if they are the giver', '_giver', (play: Play) => play.click('_giver'), false],
])('a companion %s', (_, symbol, ends, staysBehind) => {
  const logic = `start timer _late_\nhide npc ${symbol}\nadd ${symbol} face\n_late_ task:\nend quest\n${PAID}`;
  const play = start(logic, { people: `${PEOPLE}Clock _late_ 05:00\n` });
  const keep = vi.fn<Company['keep']>();
  new QuestCompany(testWorld({}), play.engine, { lost: new Emitter(), keep } as never).update();
  const [fellow] = keep.mock.calls[0]![1];
  expect(fellow?.staysBehind?.()).toBe(false);
  ends(play);
  expect(fellow?.staysBehind?.()).toBe(staysBehind);
});
