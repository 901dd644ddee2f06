/*
 * Checks through the hooks of `world.talk` when `QuestTalk` takes over a conversation and what
 * people without work answer. The object is only constructed and not kept, since its constructor
 * registers the answers that the tests then ask for.
 */
import { expect, test } from 'vitest';
import { FACTION } from '../../core/codes/factions';
import { BUILDING } from '../../core/codes/places';
import { type Play, start } from '../../quests/machine/testQuest';
import type { QuestText } from '../../quests/questHost';
import type { StandingPerson } from '../../scenes/scene';
import { t } from '../../text/textManager';
import { testWorld } from '../testWorld';
import type { QuestMessages } from './host/messages';
import { QuestPeople } from './questPeople';
import { QuestTalk } from './questTalk';

/** The returned function talks to a shopkeeper. True if the quest replaces the usual conversation. */
function speakerTo({ engine, quest }: Play, symbol: string): () => boolean {
  // Map 7, building 3 and name seed 42, the same numbers as in the scene and the person below.
  // They have to agree for the speaker to count as this character of the quest.
  const npc = '7:3:42';
  quest.resources.set(symbol, { ...quest.getPerson(symbol)!, npc, isIndividualNPC: true });
  const world = testWorld({ player: { items: [] }, personName: () => 'Ann Fenn' } as never);
  let said: QuestText | null = null;
  engine.host.tell = (text) => {
    said = text;
  };
  // Stands in for the message windows: `listen` returns what the quest said during `act`, or null
  // if it said nothing.
  const messages = {
    spokenBy: (_: unknown, act: () => boolean) => act(),
    listen(act: () => void) {
      said = null;
      act();
      return said;
    },
    tell: () => {},
  } as unknown as QuestMessages;
  const none = null as never;
  new QuestTalk(world, engine, none, new QuestPeople(world), none, none, none, messages);
  const scene = { location: { mapTableData: { mapId: 7 } }, site: { key: 3 } };
  const who = { look: 'alchemistWoman', coat: 0 };
  const person = { nameSeed: 42, flat: { archive: 0, record: 0 }, who, scene } as unknown as StandingPerson;
  return () => world.talk.begins.first(person) === true;
}

// In the first case the click finishes a task, so the quest takes over, but only once. In the
// second the words come without any progress, and the shop stays open both times.
test.each([
  ['has heard their errand', '_met_ task:\nclicked npc _friend_\nsay 1011\n', [true, false]],
  ['always gets the same word from them', 'clicked npc _friend_ say 1011\n', [false, false]],
])('a shopkeeper of a quest still serves a player who %s', (_, logic, replaced) => {
  const speak = speakerTo(start(logic), '_friend');
  expect([speak(), speak()]).toEqual(replaced);
});

test.each([
  ['sends the player to a colleague who has some', FACTION.OrderOfArkay, 'quest.work.here'],
  ['says that there is none if no colleague has any', FACTION.None, 'quest.work.none'],
])('a priest without work %s', (_, faction, answer) => {
  const row = 'T, HolyOrder, N, 0, 0,';
  const { engine } = start('', { row });
  engine.quests.clear();
  const building = { data: { buildingType: BUILDING.Temple, factionId: FACTION.OrderOfArkay } };
  const location = { mapTableData: { mapId: 7 } };
  const site = { key: 3, building };
  const who = { look: 'priestWoman', coat: 0, gender: 'female', work: 3 };
  // The two priests differ in their name seed, so the one who is asked is not the one in the room.
  const priest = (factionId: number, nameSeed: number) =>
    ({ factionId, nameSeed, who, flat: {}, scene: { location, site } }) as unknown as StandingPerson;
  const people = [priest(faction, 1)];
  const world = testWorld({
    player: { items: [], level: 1 },
    personName: () => 'Ann Fenn',
    controller: { inner: { people } },
  } as never);
  const sites = { of: () => null } as never;
  // No other place has work either, so the answer depends only on the people in this building.
  const [none, nearby] = [null as never, { nearest: () => null, isAtInn: false } as never];
  new QuestTalk(world, engine, sites, new QuestPeople(world), none, none, nearby, none);
  expect(world.talk.work.first(priest(FACTION.None, 2))?.answer?.('normal')).toBe(t(answer));
});
