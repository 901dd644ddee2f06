/*
 * Plays one small script, ERRAND, on a real engine over a simulated game and checks what the
 * player gets to see: messages, rumours, answers, the journal and restarts. Before a test, game,
 * library, engine and a running quest are built anew, so nothing carries over. The tests then
 * steer by setting the player's position or sending events, and read the result from the quest or
 * the game.
 */
import { beforeEach, describe, expect, it } from 'vitest';
import { QuestEngine } from '../machine/engine';
import type { Quest } from '../machine/quest';
import { completeHost, insideOf, TestGame, townOf } from '../machine/testGame';
import { QuestLibrary } from '../script/library';
import { answerTopic, questRumour, questTopics } from '../talk/topics';
import { journalModel } from './journalModel';
import { restartQuest } from './restart';

/** A quest with a place, a person and an item. */
const ERRAND = `DisplayName: The Empty Shelf

QRC:

Message:  1011
To ___shop_ in ____shop_.

Message:  1012
It has a green door.
<--->
Go %di.

Message:  1013
They say it is for sale.

Message:  1014
You are in a graveyard.

QBN:
Item _book_ book
Person _giver_ group Questor
Place _shop_ remote house2 anyInfo 1012 rumors 1013
Clock _limit_ 00:00 0 flag 17 range 0 0

	get item _book_

_dead_ task:
	when pc enters graveyard
	say 1014

_left_ task:
	dropped _book_ at _shop_

MetLadyBrisienna _met_
	clicked npc _giver_
`;

/**
 * The giver's town has map 1000, which the last test uses as the town without an extra journey.
 */
const GIVER = {
  npc: 'smith',
  name: 'Orla Fenn',
  sex: 'female',
  faction: 41,
  site: {
    siteType: 'Building',
    mapId: 1000,
    buildingKey: 99,
    buildingName: 'The Long Table',
    locationName: 'Ashford',
    regionName: 'Vidadadi',
    daysAway: 0,
  },
  looks: { look: 'woman1', coat: 3 } as never,
} as const;
const GRAVEYARD = 12;

describe('a quest', () => {
  let game: TestGame;
  let engine: QuestEngine;
  let quest: Quest;
  beforeEach(() => {
    game = new TestGame();
    const library = new QuestLibrary();
    library.loadQuestPack({ scripts: { 'T.txt': ERRAND } });
    engine = new QuestEngine(completeHost(game), library);
    quest = engine.startQuestImmediate(engine.setUp('T', GIVER)!);
  });
  const lines = (text: { readonly lines: readonly { readonly text: string }[] } | null) =>
    text?.lines.map(({ text: line }) => line).join(' ');

  it('reacts to entering a kind of place, but not to leaving it', () => {
    engine.handle({ kind: 'exits', locationType: GRAVEYARD });
    expect(game.said).toEqual([]);
    engine.handle({ kind: 'enters', locationType: GRAVEYARD });
    expect(game.said).toEqual(['You are in a graveyard.']);
  });

  it('needs its item to be dropped at the right place', () => {
    const { siteDetails } = quest.getPlace('_shop')!;
    const putDown = (place: TestGame['place']) => {
      game.place = place;
      engine.putDown(quest.ref('_book'));
      return quest.isSet('_left');
    };
    // The order matters: both attempts use the same quest, so the wrong spot has to come first,
    // while `_left_` is still unset.
    expect([putDown(townOf(siteDetails.mapId)), putDown(insideOf(siteDetails))]).toEqual([false, true]);
  });

  // In message 1011 three underscores before `shop_` give the town and four give the region.
  it('names the town and region of a place, and has texts for rumours about it', () => {
    const { locationName, regionName } = quest.getPlace('_shop')!.siteDetails;
    expect(lines(quest.wording(1011))).toBe(`To ${locationName} in ${regionName}.`);
    expect(lines(questRumour(engine, 'Vidadadi'))).toBe('They say it is for sale.');
  });

  it('answers about the house that the player is in contain no direction', () => {
    const [shop] = questTopics(engine);
    // The variant can differ between calls, so twenty answers go into a set. Inside the house only
    // the text without `%di` may remain.
    const answers = () => new Set(Array.from({ length: 20 }, () => lines(answerTopic(engine, shop!))));
    expect(answers()).toEqual(new Set(['It has a green door.', 'Go north-west.']));
    engine.here = insideOf(quest.getPlace('_shop')!.siteDetails);
    expect(answers()).toEqual(new Set(['It has a green door.']));
  });

  it('is in the journal before its first entry if the player can do something', () => {
    // The script logs nothing, so the next step alone decides whether the quest is listed.
    const shown = (next: string | null) =>
      journalModel({ active: [quest], finished: [], hidden: [] }, { next: () => next }).active.length;
    expect([shown('Go there'), shown(null)]).toEqual([1, 0]);
  });

  it('restarts with the same giver, but not after it moved the main story on', () => {
    const again = restartQuest(engine, quest.uid).quest!;
    expect(again.getPerson('_giver')).toMatchObject({ npc: 'smith', looks: GIVER.looks });
    // This click sets `_met_`, the main story task of the script, and from then on a restart is
    // refused.
    engine.clickPerson('smith');
    expect(restartQuest(engine, again.uid).ok).toBe(false);
  });

  it('leaves time for the way to the giver if it is restarted in another town', () => {
    game.journey = 4;
    const days = (town: number) => {
      game.place = townOf(town);
      // A restart replaces the quest, so the variable has to follow or the second call would use
      // an outdated uid.
      quest = restartQuest(engine, quest.uid).quest!;
      return (quest.getClock('_limit')?.length ?? 0) / 1440;
    };
    // Clock lengths are in minutes, hence the 1440 above. The difference cancels the clock's own
    // length and leaves the journey of 4 days.
    expect(days(2000) - days(1000)).toBe(4);
  });
});
