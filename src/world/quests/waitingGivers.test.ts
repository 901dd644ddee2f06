/*
 * Checks where `WaitingGivers` appoints a shopkeeper whom quests need. `playForKeeper` turns a
 * person of a running quest into that keeper, and `keeperIsIn` updates and reads the building from
 * the last appointment.
 */
import { expect, test, vi } from 'vitest';
import { start } from '../../quests/machine/testQuest';
import { standsAt } from '../../quests/machine/whereabouts';
import { testWorld } from '../testWorld';
import { WaitingGivers } from './waitingGivers';

/**
 * Town 7, building 3, seed 42, as `readTownId` splits it.
 */
const KEEPER = '7:3:42';

/** A quest that leads to the keeper of a shop. */
function playForKeeper() {
  const play = start('_met_ task:\nclicked npc _friend_\n');
  const { quest, engine } = play;
  quest.resources.set('_friend', { ...quest.getPerson('_friend')!, npc: KEEPER, isIndividualNPC: true });
  const appoint = vi.fn();
  const givers = new WaitingGivers(testWorld({ living: { appoint } }), engine);
  const keeperIsIn = () => {
    givers.update();
    // `update` appoints only after a change, so the last call still holds when nothing is new.
    return appoint.mock.lastCall![0].get(7)?.get(42);
  };
  return { ...play, keeperIsIn };
}

test('a shopkeeper of a quest stays in the shop while alive, without a duplicate', () => {
  const { quest, keeperIsIn } = playForKeeper();
  expect(keeperIsIn()).toBe(3);
  expect(standsAt(quest, quest.getPerson('_friend')!)).toBeNull();
  quest.getPerson('_friend')!.destroyed = true;
  expect(keeperIsIn()).toBeUndefined();
});

test('a shopkeeper stays for one quest even if another quest hides them', () => {
  const { engine, keeperIsIn } = playForKeeper();
  const giver = { npc: KEEPER, name: 'Ann Fenn', sex: 'female', faction: 41, site: null } as const;
  const given = engine.startQuestImmediate(engine.setUp('T', giver)!);
  // The hidden giver is entered first as null, then the other quest's keeper entry overwrites it
  // with 3.
  given.getPerson('_giver')!.hidden = true;
  expect(keeperIsIn()).toBe(3);
});
