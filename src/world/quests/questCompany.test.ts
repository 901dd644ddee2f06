import { expect, test, vi } from 'vitest';
import { Emitter } from '../../core/emitter';
import { PEOPLE, start } from '../../quests/machine/testQuest';
import type { Fellow } from '../company/companion';
import type { Company } from '../company/company';
import { testWorld } from '../testWorld';
import { QuestCompany } from './questCompany';

/** As if the person of a quest had died beside the player. */
function loseCompanion(
  { engine, quest }: ReturnType<typeof start>,
  symbol: string,
  world = testWorld({}),
): void {
  const lost = new Emitter<[who: Fellow]>();
  const company = new QuestCompany(world, engine, { lost } as unknown as Company);
  const { onQuestEnded } = engine.host;
  engine.host.onQuestEnded = (uid, outcome) => {
    onQuestEnded(uid, outcome);
    void company.buryGiver(quest);
  };
  lost.emit({ id: `${quest.uid}:${symbol}` } as Fellow);
}

test('a quest giver who dies on the way does not come home', async () => {
  const play = start('add _giver_ face\n');
  const { quest, game } = play;
  const npc = '7:3:42';
  quest.questor = npc;
  quest.resources.set('_giver', { ...quest.getPerson('_giver')!, npc });
  const recordDeath = vi.fn();
  const living = {
    *loadTown() {
      return { withSeed: (seed: number) => (seed === 42 ? { id: '3.1' } : undefined) };
    },
    recordDeath,
  };
  const maps = { atMapId: () => ({ region: 0, location: 0 }), getLocation: () => ({}) };
  loseCompanion(play, '_giver', testWorld({ living, data: { maps } } as never));
  await new Promise((done) => setTimeout(done));
  expect(game.outcomes).toHaveLength(1);
  expect(recordDeath).toHaveBeenCalledWith(7, '3.1');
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
