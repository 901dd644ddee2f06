/*
 * Checks what survives when quests are saved, loaded, put aside or passed to an heir. Most tests
 * write the quest section of one engine and load it into a second engine on the same game, then
 * compare what the player hears or which records remain. The script tests go through one helper
 * that swaps in a later script between writing and loading. The tests for resumed quests stay on
 * one engine, and those for heirs filter the written section before loading it.
 */
import { expect, it } from 'vitest';
import { QuestLibrary } from '../script/library';
import { QuestEngine } from './engine';
import { putAside, questSection, questsOfHeir, reclaimQuest } from './questSaves';
import { completeHost } from './testGame';
import { PEOPLE, start } from './testQuest';

/** Saves a quest of one script, and loads it with a later version of the script. */
function loadWith(later: string, earlier: string, begin?: (play: ReturnType<typeof start>) => void) {
  const play = start(earlier);
  begin?.(play);
  // Each message has its own number as text, so a test can tell from what is heard which message
  // was said.
  const texts = [1011, 1012].map((id) => `Message:  ${id}\n${id}\n`).join('\n');
  const library = new QuestLibrary();
  library.loadQuestPack({ scripts: { 'T.txt': `QRC:\n${texts}\nQBN:\n${PEOPLE}\n${later}` } });
  const engine = new QuestEngine(completeHost(play.game), library);
  questSection(engine).load(questSection(play.engine).write());
  // Drops what was heard before the load, so that the first click returns only its own messages.
  play.heard();
  return {
    hear(symbol: string) {
      // The id from the old quest also works in the new engine, as people are saved with the quest
      // and not drawn again.
      engine.clickPerson(play.quest.getPerson(symbol)?.npc ?? '');
      return play.heard();
    },
  };
}

const MET = '_met_ task:\nclicked npc _friend_\n\n_other_ task:\nclicked npc _giver_\n';

// In the first case both tasks are in the save and _told_ still does the same, so the new
// condition replaces the old: _friend_ alone is silent, then _giver_ brings 1011. In the second,
// _new_ is not in the save and has neither conditions nor a flag, so the old condition stays and
// _friend_ brings 1011 at once.
it.each([
  ['a corrected condition counts', 'when _met_ and _other_', '', ['', '1011']],
  ['a condition on a task that nothing would set does not', 'when _new_', '\nvariable _new_\n', ['1011', '']],
])('in a saved quest, %s', (_, condition, more, heard) => {
  const tale = (when: string) => `log 1011 step 0\n\n${MET}\n_told_ task:\n${when}\nsay 1011\n`;
  const { hear } = loadWith(tale(condition) + more, tale('when _met_'));
  expect([hear('_friend'), hear('_giver')]).toEqual(heard);
});

// With _b_ gone from the script, no task takes new conditions, so _a_ still waits for _met_ alone.
// _b_ is made again from its saved lines and answers the second click.
it('a saved quest keeps its conditions if the script has lost a task', () => {
  const earlier = `log 1011 step 0\n\n${MET}\n_a_ task:\nwhen _met_\nsay 1011\n\n_b_ task:\nwhen _other_\nsay 1011\n`;
  const later = `log 1011 step 0\n\n${MET}\n_a_ task:\nwhen _met_\nwhen _other_\nsay 1011\n`;
  const { hear } = loadWith(later, earlier);
  expect([hear('_friend'), hear('_giver')]).toEqual(['1011', '1011']);
});

it('a saved task gets its item even if a new task of the script takes the same item', () => {
  const handover = 'toting _thing_ and _giver_ clicked';
  const start = 'log 1011 step 0\nget item _thing_\n\n';
  // The saved _given_ has one line of work and the new one has two, so it keeps its old condition.
  // _seen_ waits for the same item and person and is removed on loading.
  const { hear } = loadWith(
    `${start}_seen_ task:\n${handover}\nprompt 1012 yes _given_ no _kept_\n\nvariable _kept_\n\n_given_ task:\nsay 1011\ngive pc _gold_\n`,
    `${start}_given_ task:\n${handover} saying 1011\ngive pc _gold_\n`,
  );
  expect(hear('_giver')).toBe('1011');
});

it('a block does not run again because the script has a new task before it', () => {
  const block = `until _met_ performed:\nsay 1012\n\n${MET}`;
  // The click sets _met_ before the save. The block's name ends in its position, which _new_
  // shifts, so it is found by its beginning; as an unknown task it would lose its saved state.
  const { hear } = loadWith(
    `log 1011 step 0\n\n_new_ task:\nkilled _beast_\n\n${block}`,
    `log 1011 step 0\n\n${block}`,
    (play) => play.click('_friend'),
  );
  expect(hear('_giver')).toBe('');
});

it('foes that a quest has sent come again if the player gives it up and continues it later', () => {
  // Two foes come at the start and two more after the quest is reclaimed, which makes four.
  const { engine, game, quest } = start(
    `log 1011 step 0\ncreate foe _beast_ every 0 minutes 2 times with 100% success\n\n_done_ task:\nkilled 2 _beast_\n`,
  );
  putAside(engine, quest);
  reclaimQuest(engine, quest.uid);
  engine.handle();
  expect(game.spawns.length).toBe(4);
});

// The spawner needs 600 minutes, or 10 hours. One hour passes before the pause and one after it,
// so 8 remain, and the 30 days between must not count.
it('spawners of a resumed quest continue with the time that was left', () => {
  const play = start('create foe _beast_ every 600 minutes 1 times with 100% success\n');
  play.live(1);
  putAside(play.engine, play.quest);
  play.wait(30 * 24);
  reclaimQuest(play.engine, play.quest.uid);
  play.live(1);
  expect(play.game.spawns).toEqual([]);
  play.live(10);
  expect(play.game.spawns).toHaveLength(1);
});

it('after a quest its people stay at home, its guests leave, and its houses keep their names', () => {
  const people = `${PEOPLE}Person _guest_ group Resident1 local
Person _dead_ group Resident1 local
Person _slain_ group Resident1 local
Place _inn_ local tavern
Foe _fighter_ is Knight as _slain_
`;
  const play = start(
    `create npc _friend_
place npc _guest_ at _inn_
create npc _dead_
destroy _dead_
create npc _slain_
place foe _fighter_ at _inn_
kill foe _fighter_
log 1099 step 0
say 1099
end quest
`,
    { people, says: 'Ask at ___house_.' },
  );
  const engine = new QuestEngine(completeHost(play.game), play.engine.library);
  questSection(engine).load(questSection(play.engine).write());
  const [{ houses, settlers } = {}] = engine.ended;
  const houseOf = (site?: { mapId: number; buildingKey: number } | null) => [site?.mapId, site?.buildingKey];
  const { name, home } = play.quest.getPerson('_friend') ?? {};
  // An array must also match in length here, so this shows that the guest, the dead and the slain
  // are not among the settlers.
  expect(settlers).toMatchObject([{ name, house: houseOf(home) }]);
  expect(houses).toEqual([houseOf(play.quest.getPlace('_house')?.siteDetails)]);
});

it('the main story begins again for an heir, unless the parent has finished it', () => {
  const scripts = { 'S0000999.txt': 'QRC:\nQBN:\n\tstart timer _week_\nClock _week_ 7.00:00\n' };
  const play = start('');
  play.engine.library.loadQuestPack({ scripts });
  const begun = (flags: number[]) => {
    // The flags are cleared so that the second run does not see those of the first.
    play.engine.flags.clear();
    for (const flag of flags) play.engine.flags.add(flag);
    const heirs = new QuestEngine(completeHost(play.game), play.engine.library);
    questSection(heirs).load(questsOfHeir(questSection(play.engine).write()));
    heirs.handle();
    return [...heirs.quests.values()].map(({ definition }) => definition.key);
  };
  expect([begun([1]), begun([36])]).toEqual([['S0000999'], []]);
});

it('things that refer to the quests of a parent are free for the heir, and no later quest claims them', () => {
  const play = start('');
  const heirs = new QuestEngine(completeHost(play.game), play.engine.library);
  questSection(heirs).load(questsOfHeir(questSection(play.engine).write()));
  // The quest was still running for the parent, yet its uid must count as over for the heir.
  expect(heirs.isOver(play.quest.uid)).toBe(true);
});
