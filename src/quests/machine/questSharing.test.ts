/*
 * Runs one shared quest in two engines, each with its own game, and checks that state, pay and
 * messages agree, or differ just where the friends' situations do. Each QuestSharing drops its
 * news into an array, and `meet` carries the arrays across, so a test decides how long the friends
 * act without hearing of each other. Set-up and news go through JSON and their readers first, as
 * they would between two machines. Several cases also save an engine and load it into a new one,
 * to check what survives without the other player.
 */
import { describe, expect, it, vi } from 'vitest';
import { nextStep } from '../journal/nextStep';
import { QuestEngine } from './engine';
import { questSection } from './questSaves';
import { QuestSharing } from './questSharing';
import { readSetUp } from './sharedSetUp';
import { completeHost, insideOf, TestGame } from './testGame';
import { start } from './testQuest';
import { type QuestNews, readNews } from './together';

/**
 * Payment waits for both the kills and the click, so one friend can do part of the work and the
 * other the rest. The gold and the repute are what the tests compare between the two games.
 */
const HUNT = `
	place foe _beast_ at _cave_
	log 1010 step 0

_dead_ task:
	killed 3 _beast_ saying 1011

_click_ task:
	clicked npc _giver_

_paid_ task:
	when _click_ and _dead_
	change repute with _giver_ by 7
	give pc _gold_
	end quest
`;
/**
 * HUNT does not use `_friend_`; other scripts click on this person when they need a trigger apart
 * from the giver.
 */
const PEOPLE = `Item _gold_ gold
Person _giver_ group Questor
Person _friend_ group Resident1 local
Place _cave_ remote dungeon
Foe _beast_ is 3 Giant_rat
`;

/** Ann has the quest and shares it with Ben. Messages reach the other only by `meet`. */
function friends(logic = HUNT, people = PEOPLE) {
  const ann = start(logic, { people });
  const bensGame = new TestGame(2);
  const post: Record<'ann' | 'ben', QuestNews[]> = { ann: [], ben: [] };
  // `push` returns the new length, so the callback answers true each time, as for news that was
  // delivered.
  const sharing = (engine: QuestEngine, name: 'ann' | 'ben') =>
    new QuestSharing(
      engine,
      name,
      (news) => post[name].push(readNews(JSON.parse(JSON.stringify(news)))!) > 0,
    );
  const ben = { engine: new QuestEngine(completeHost(bensGame), ann.engine.library), game: bensGame };
  // Each game numbers its own quests.
  ben.engine.nextUid = 7;
  const [anns, bens] = [sharing(ann.engine, 'ann'), sharing(ben.engine, 'ben')];
  const offer = anns.share(ann.quest)!;
  const quest = bens.join({ ...offer, setUp: readSetUp(JSON.parse(JSON.stringify(offer.setUp)))! })!;
  // Both sides flush before either takes anything, so news can cross on the way. Four rounds let
  // news that arises from taking other news travel as well, and `splice(0)` empties the arrays so
  // that nothing is delivered twice. Tests that load a save pass in the new pair.
  const meet = (hers = anns, his = bens) => {
    for (let round = 0; round < 4; round++) {
      hers.flush();
      his.flush();
      for (const news of post.ann.splice(0)) his.take(news);
      for (const news of post.ben.splice(0)) hers.take(news);
    }
  };
  // The news is exchanged once, after the last minute. During `pass(10)` both engines run ten
  // minutes without hearing of each other.
  const pass = (minutes: number) => {
    for (let minute = 0; minute < minutes; minute++)
      for (const { game, engine } of [ann, ben]) {
        game.minutes++;
        engine.passTime();
      }
    meet();
  };
  return { ann, ben, anns, bens, quest, offer, meet, pass, sharing };
}

/**
 * The uid must come from the quest in the same engine, because the two copies are numbered
 * independently. Symbols lose their last underscore when a script is read: `_beast_` becomes
 * `_beast`.
 */
const kill = ({ engine }: { engine: QuestEngine }, uid: number, times: number) => {
  for (let time = 0; time < times; time++) engine.handle({ kind: 'killed', uid, symbol: '_beast' });
};

describe('a quest that friends do together', () => {
  it('has the same people and places for both', () => {
    const { ann, quest } = friends();
    for (const [symbol, hers] of ann.quest.resources) {
      const his = quest.resources.get(symbol)!;
      if (hers.kind === 'Place') expect(his).toEqual(hers);
      if (hers.kind === 'Person') expect(his).toMatchObject({ name: hers.name, home: hers.home });
    }
    // The log text names people and places, so equal lines show that both games fill it in alike.
    expect(quest.log.get(0)?.lines).toEqual(ann.quest.log.get(0)?.lines);
  });

  // Ben passes on a copy that he joined himself. Its persons have to match those of Ann's first
  // offer, not be described anew from his game.
  it('keeps the looks of its people for a friend of a friend', () => {
    const { bens, quest, offer } = friends();
    const peopleOf = (setUp = offer.setUp) => setUp.things.filter(({ kind }) => kind === 'Person');
    expect(peopleOf(bens.share(quest)?.setUp)).toEqual(peopleOf());
  });

  it('counts foes that both kill at the same moment, and pays both once', () => {
    const { ann, ben, quest, meet } = friends();
    // Neither reaches the 3 kills alone: 2 for Ann and 1 for Ben give 3 only once the news has
    // crossed. Ben then makes the click, so the last step comes from the friend with fewer kills.
    kill(ann, ann.quest.uid, 2);
    kill(ben, quest.uid, 1);
    meet();
    expect([ann.quest.isSet('_dead'), quest.isSet('_dead')]).toEqual([true, true]);
    ben.engine.clickPerson('smith');
    meet();
    expect([ann.game.outcomes, ben.game.outcomes]).toEqual([['won'], ['won']]);
    expect(ann.game.earned).toBeGreaterThan(0);
    expect([ben.game.earned, ben.game.liked]).toEqual([ann.game.earned, ann.game.liked]);
  });

  it('adds up the foes that were sent to each of them, and lets the others live', () => {
    const { ann, ben, quest, meet } = friends(`
	create foe _beast_ every 0 minutes 3 times with 100% success

_dead_ task:
	killed 3 _beast_
`);
    // Each game sends its own foes, so some are still alive when the shared count reaches 3. The
    // spy shows that completing the task does not kill the rest in Ann's game.
    const killFoes = vi.fn();
    Object.assign(ann.engine.host, { killFoes });
    meet();
    kill(ann, ann.quest.uid, 2);
    kill(ben, quest.uid, 1);
    meet();
    expect([ann.quest.isSet('_dead'), quest.isSet('_dead')]).toEqual([true, true]);
    expect(killFoes).not.toHaveBeenCalled();
  });

  it('shows both of them a place for which one of them has asked', () => {
    const { ann, quest, meet, pass } = friends();
    meet();
    // Ann's knowledge is set directly, without an event that could tell Ben. It has to be found by
    // comparing state.
    ann.quest.known.add('_cave');
    pass(1);
    expect(quest.known.has('_cave')).toBe(true);
  });

  it('shows neither of them the letter that the other reads again, nor the impatience of the giver', () => {
    const people = `${PEOPLE}Item _note_ letter used 1050\n`;
    // The task clears the click and itself, so an early visit to the giver does not count as the
    // click that `_paid_` needs later.
    const early = '_early_ task:\nwhen _click_ and not _dead_\nsay 1003\nclear _click_ _early_\n';
    const { ann, ben, meet } = friends(`get item _note_\n${HUNT}\n${early}`, people);
    meet();
    // Forgets what the start of the quest told Ben, so the last check covers only what follows
    // from Ann's actions.
    ben.game.said.length = 0;
    ann.use('_note');
    ann.click('_giver');
    expect(ann.heard()).toContain('1050 1003');
    ann.kill();
    meet();
    expect(ben.game.said).toEqual([]);
  });

  it('tells both of them why a quest is over, whatever the number of the message', () => {
    // Message 1003 stays private when it is just the giver's impatience. Here the same number is
    // said by the task that ends the quest, so Ben must hear it too.
    const { ann, ben, meet } = friends('_late_ task:\nkilled _beast_\nsay 1003\nend quest\n');
    kill(ann, ann.quest.uid, 1);
    meet();
    expect([ann.heard(), ben.game.said.join()]).toEqual(['1003', '1003']);
  });

  it('cures both vampires when one of them has slain the elder', () => {
    const { ann, ben, meet } = friends('_dead_ task:\nkilled _beast_\ncure vampirism\nend quest\n');
    // The cure has to run in each game, as it changes the player and not the quest. One kill by
    // Ann therefore leaves one deed with each of them.
    kill(ann, ann.quest.uid, 1);
    meet();
    expect([ann.game.deeds, ben.game.deeds]).toEqual([['cured vampirism'], ['cured vampirism']]);
  });

  it('goes on for both if it leads to another quest', () => {
    // There is no `end quest` here: starting the next quest is enough for the outcome to be won,
    // and Ben's copy must come to the same end.
    const { ann, ben, meet } = friends('_click_ task:\nclicked npc _giver_\nstart quest NEXT\n');
    ann.click('_giver');
    meet();
    expect([ann.game.outcomes, ben.game.outcomes]).toEqual([['won'], ['won']]);
  });

  it('begins no quest a second time for a friend who is doing that one already', () => {
    const { ann, ben, meet } = friends('_click_ task:\nclicked npc _giver_\nstart quest T\n');
    ann.click('_giver');
    meet();
    expect(ben.engine.quests.size).toBe(1);
  });

  it('pays a friend who was away at the end, after both have saved and loaded', () => {
    const { ann, ben, quest, sharing, meet } = friends();
    kill(ann, ann.quest.uid, 3);
    ann.click('_giver');
    // The new engines keep the old games, so pay and outcomes go on being counted in the same
    // place. Ann's finished quest is no longer among her running ones; the save carries its news
    // in `endedTogether`.
    const [hers, his] = [ann, ben].map(({ engine, game }, at) => {
      const next = new QuestEngine(completeHost(game), engine.library);
      questSection(next).load(JSON.parse(JSON.stringify(questSection(engine).write())));
      return sharing(next, at === 0 ? 'ann' : 'ben');
    });
    expect(ben.game.outcomes).toEqual([]);
    // Ben has still heard nothing of the end. His `tellAll` opens the exchange, and the new pair
    // is passed to `meet` because the default one belongs to the old engines.
    his!.tellAll();
    meet(hers, his);
    expect(ben.game.outcomes).toEqual(['won']);
    expect(ben.game.earned).toBe(ann.game.earned);
    expect(quest.together?.id).toBe(ann.quest.together?.id);
  });

  it('puts aside what the friend had of the same script, and comes back after a refusal', () => {
    const { ben, bens, quest, offer } = friends();
    expect(bens.join(offer)).toBe(quest);
    // Only the id differs, so this counts as another shared quest of the same script. Ben's
    // running copy has to be shelved for it, whereas the first offer, with its known id, just gave
    // back the quest he had.
    const other = { ...offer, news: { ...offer.news, id: 'another' } };
    const joined = bens.join(other)!;
    expect([...ben.engine.quests.keys()]).toEqual([joined.uid]);
    expect([...ben.engine.shelved.keys()]).toEqual([quest.uid]);
    // The first one goes on where it was.
    expect(bens.join(offer)?.uid).toBe(quest.uid);
  });

  it('asks the friend once the player who was asked has left', () => {
    const { ann, ben, anns, bens, quest, meet } = friends(`
_click_ task:
	clicked npc _giver_
	prompt 1020 yes _paid_ no _no_

variable _no_

_paid_ task:
	give pc _gold_
	end quest
`);
    ann.click('_giver');
    meet(anns, bens);
    // Only the player who clicked is asked, so her leaving would block the quest if the question
    // did not pass to Ben.
    expect([ann.game.questions.length, ben.game.questions.length]).toEqual([1, 0]);
    bens.friendLeft('ann');
    // Answer 0 takes the first branch of the prompt, here `_paid_`; 1 would take the second.
    ben.game.questions.shift()?.answer(0);
    expect([quest.won, ben.game.earned > 0]).toEqual([true, true]);
    anns.tellAll();
    meet(anns, bens);
    expect(ann.game.earned).toBe(ben.game.earned);
  });

  it('asks a friend who goes on alone from a save what the other was asked', () => {
    const { ann, ben, quest, meet } = friends(
      '_click_ task:\nclicked npc _giver_\nprompt 1020 yes _paid_ no _no_\n_paid_ task:\ngive pc _gold_\n_no_ task:\n',
    );
    ann.click('_giver');
    meet();
    const game = new TestGame();
    const alone = new QuestEngine(completeHost(game), ben.engine.library);
    // This engine has no QuestSharing at all. Loading repeats the open questions and then takes
    // over those that were put to Ann, which is how Ben gets to answer.
    questSection(alone).load(questSection(ben.engine).write());
    alone.handle();
    expect(game.questions).toHaveLength(1);
    game.questions[0]!.answer(0);
    expect(alone.getQuest(quest.uid)!.won).toBe(true);
  });

  it('lets a wounded foe wait in both games while one player decides', () => {
    const { ann, ben, quest, meet } = friends(
      '_ask_ task:\ninjured _beast_\nprompt 1020 yes _yes_ no _no_\n_yes_ task:\n_no_ task:\n',
    );
    const waits = () => quest.orders(quest.getFoe('_beast')!).restrained;
    const orders: boolean[] = [];
    // Keeps what Ben's host was told, since a changed state in the quest would not by itself stop
    // or release the foes in his world.
    ben.engine.host.commandFoes = ({ restrained }) => orders.push(restrained);
    ann.hurt();
    meet();
    expect([waits(), orders.at(-1)]).toEqual([true, true]);
    // He goes on without her, and she cannot answer.
    const alone = new QuestEngine(completeHost(new TestGame()), ben.engine.library);
    questSection(alone).load(questSection(ben.engine).write());
    const his = alone.getQuest(quest.uid)!;
    expect(his.orders(his.getFoe('_beast')!).restrained).toBe(false);
    ann.answer(1);
    meet();
    expect([waits(), orders.at(-1)]).toEqual([false, false]);
  });

  it('takes the first answer if both are asked the same', () => {
    const { ann, ben, anns, quest, meet } = friends(
      '_ask_ task:\ninjured _beast_\nprompt 1020 yes _yes_ no _no_\n_yes_ task:\n_no_ task:\n',
    );
    ann.hurt();
    // Both games see the wound before any news crosses, so both ask. Ann's answer has to settle
    // Ben's question as well, or his foe would stay restrained.
    ben.engine.handle({ kind: 'injured', uid: quest.uid, symbol: '_beast' });
    meet();
    ann.answer(1);
    meet();
    const waits = [ann.quest, quest].map((one) => one.orders(one.getFoe('_beast')!).restrained);
    expect(waits).toEqual([false, false]);
    // Ben never answered his own question. As it is settled already, his leaving must not hand it
    // to Ann.
    anns.friendLeft('ben');
    expect(ann.game.questions).toEqual([]);
  });

  it('sends the foes of a place only to the friend who is there', () => {
    // `_ambush_` can send 3 times at most, so more than 3 spawns show that the endless `_swarm_`
    // is sending too.
    const { ann, ben, quest, meet, pass } = friends(`
	pc at _cave_ set _inside_
	pc at _cave_ do _ambush_

variable _inside_

_swarm_ task:
	when _inside_
	create foe _beast_ every 2 minutes indefinitely with 100% success

_ambush_ task:
	create foe _beast_ every 2 minutes 3 times with 100% success

_hunted_ task:
	killed 99 _beast_
	give pc _gold_
`);
    ann.go('_cave');
    meet();
    pass(10);
    expect([ann.game.spawns.length > 3, ben.game.spawns]).toEqual([true, []]);
    // Ben shares the task but not the place, so his journal still sends him to the cave.
    expect(nextStep(quest)).toMatchObject({ deed: 'go', symbol: '_cave' });
    ben.game.place = ann.game.place;
    pass(10);
    expect([quest.isSet('_ambush'), ben.game.spawns.length > 3]).toEqual([true, true]);
  });

  it('removes the foes that came to a friend, but none that wait at a place again', () => {
    const { ann, ben, quest, meet } = friends(`
	create foe _beast_ every 1 minutes indefinitely with 100% success

_calm_ task:
	clicked npc _giver_
	remove foe _beast_

_back_ task:
	clicked npc _friend_
	remove foe _beast_
	place foe _beast_ at _cave_
`);
    const removed: string[] = [];
    ben.engine.host.removeFoes = ({ symbol }) => removed.push(symbol);
    // Only Ben's time moves on, so these 3 foes exist in his game alone. Ann's click must remove
    // foes that she never had.
    ben.game.minutes++;
    ben.engine.passTime();
    expect(quest.getFoe('_beast')!.spawned).toBe(3);
    ann.click('_giver');
    meet();
    expect([removed, quest.getFoe('_beast')!.spawned]).toEqual([['_beast'], 0]);
    // This task removes the foe and places it again. Ben's copy has to end with the placement, or
    // the cave would be empty for him.
    ann.click('_friend');
    meet();
    expect([ann.quest, quest].map((one) => one.getFoe('_beast')!.at)).toEqual(['_cave', '_cave']);
  });

  it('sends no foes of a place after a friend who was never there', () => {
    // The two sending tasks depend on the visit in different ways: `_guards_` through a condition,
    // `_ambush_` through a task that starts it. Both have to be held back for a friend who was not
    // there.
    const { ann, ben, quest, meet, pass } = friends(`
	pc at _cave_ set _inside_

_inside_ task:
	start task _ambush_

_guards_ task:
	when _inside_
	create foe _beast_ every 5 minutes 3 times with 100% success

_ambush_ task:
	create foe _beast_ every 5 minutes 3 times with 100% success
`);
    ann.go('_cave');
    meet();
    // Ann leaves before the 5 minutes are over, and the foes still come after her. What counts is
    // having been there, not being there now.
    ann.go(null);
    meet();
    pass(5);
    expect([ann.game.spawns.length, ben.game.spawns.length]).toEqual([2, 0]);
    ben.game.place = insideOf(quest.getPlace('_cave')!.siteDetails);
    pass(5);
    pass(5);
    expect(ben.game.spawns).toHaveLength(2);
  });

  it.each(['ann', 'ben'])('sends away the friend who has spoken, if the clock of %s is first', (first) => {
    const { ann, ben, quest, meet } = friends(`Clock _soon_ 00:01

variable _soon_

_word_ task:
	clicked npc _friend_
	start timer _soon_

_away_ task:
	when _soon_
	teleport pc to _cave_
`);
    ann.click('_friend');
    meet();
    // The news crosses after each turn, so the second engine can learn that the time is up before
    // its own clock says so. In either order only Ann, who spoke to the friend, may be moved.
    for (const { game, engine } of first === 'ann' ? [ann, ben] : [ben, ann]) {
      game.minutes++;
      engine.passTime();
      meet();
    }
    const cave = quest.getPlace('_cave')!.siteDetails.mapId;
    expect([ann.game.place.mapId === cave, ben.game.place.mapId === cave]).toEqual([true, false]);
  });

  it('refuses people and places that do not fit the script', () => {
    const { bens, offer } = friends();
    const { setUp, news } = offer;
    // With the old id, `join` would return the quest that Ben already has, and the altered set-up
    // would not be tested.
    const fresh = { ...news, id: 'another' };
    expect(bens.join({ setUp: { ...setUp, script: 1 }, news: fresh })).toBeNull();
    expect(bens.join({ setUp: { ...setUp, things: setUp.things.slice(1) }, news: fresh })).toBeNull();
    // Malformed data is refused by the readers, before `join` sees it: a place without its
    // details, and parts that are a string.
    expect(readSetUp({ ...setUp, things: [{ kind: 'Place', symbol: '_cave' }] })).toBeNull();
    expect(readNews({ ...news, parts: 'all' })).toBeNull();
  });
});
