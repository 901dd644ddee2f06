/*
 * Two linked games each get a quest that orders two orcs, and the tests compare the living foes on
 * both stages. The quest numbers differ between the games, so only the shared `together` id can
 * tie the two quests. Messages and placing need game time, so a test has to call `pass` before it
 * looks at the other stage.
 */
import { afterEach, expect, test, vi } from 'vitest';
import { FOE } from '../../../core/codes/foes';
import { Emitter } from '../../../core/emitter';
import { FloatingOrigin } from '../../../core/floatingOrigin';
import type { QuestEngine } from '../../../quests/machine/engine';
import type { FightHost } from '../../../scenes/foes/fightStage';
import { QuestFoes } from '../../quests/questFoes';
import { type TestGame, twoGames } from './testGames';

afterEach(() => {
  vi.useRealTimers();
});

const SYMBOL = '_orc_';

/** The quest of a player. Friends have it under different numbers. */
function takeQuest(game: TestGame, uid: number, id: string | null) {
  const quest = {
    uid,
    together: id === null ? null : { id },
    resources: new Map(),
    getFoe: () => ({ wounds: [] }),
    ref: (symbol: string) => ({ uid, symbol }),
  };
  const handle = vi.fn();
  const engine = { quests: new Map([[uid, quest]]), getQuest: () => quest, handle };
  const world = Object.assign(game.world, {
    played: new Emitter(),
    origin: new FloatingOrigin(),
    player: game.player.entity,
  });
  const foes = new QuestFoes(
    world,
    game.fights,
    { raidSpots: () => null },
    () => engine as unknown as QuestEngine,
  );
  // The test's fights have no world of their own.
  const host = game.host as unknown as Pick<FightHost, 'foeDied'>;
  // Passes deaths on the stage to the world's events. The second argument is true only if this
  // game's own player struck the blow.
  host.foeDied = (foe, killer) => game.world.events.foeDied.emit(foe, killer === game.player, null);
  const orders = {
    ...{ ref: { uid, symbol: SYMBOL }, kind: FOE.Orc, restrained: false },
    ...{ team: 0, infighting: false, spells: [] },
  };
  foes.place(orders, 2, { position: [0, 0, 20], yaw: Math.PI });
  return { foes, deaths: () => handle.mock.calls.flat().filter(({ kind }) => kind === 'killed').length };
}

const living = ({ stage }: TestGame) => stage.foes.filter(({ dead }) => !dead);

test('friends fight the foes of their quest together, and each death counts once', async () => {
  const { ann, ben, pass } = twoGames();
  const hers = takeQuest(ann, 3, 'cave');
  await pass(8);
  const his = takeQuest(ben, 7, 'cave');
  await pass(2);
  // Ben gets the same keys in the same order as Ann, but as puppets, and they carry his own quest
  // number 7 instead of her 3.
  expect(living(ben).map(({ key, ai, quest }) => [key, ai.isPuppet, quest?.uid])).toEqual(
    living(ann).map(({ key }) => [key, true, 7]),
  );
  const [first] = living(ben);
  ben.stage.kill(first!, ben.player);
  await pass(1);
  // Ben's kill lowers the count from 2 to 1 on both stages. Only Ann's engine is told of it, so
  // the death is not counted a second time in Ben's.
  expect([living(ann).length, living(ben).length, hers.deaths(), his.deaths()]).toEqual([1, 1, 1, 0]);
  // The quest tells Ben of the death that he has seen: nobody else falls.
  his.foes.answers.killFoes({ uid: 7, symbol: SYMBOL }, 1);
  await pass(1);
  expect([living(ann).length, living(ben).length]).toEqual([1, 1]);
});

test('others do not see the foes of a quest that they do not do', async () => {
  const { ann, ben, pass } = twoGames();
  takeQuest(ann, 3, 'cave');
  await pass(8);
  expect(living(ben)).toEqual([]);
});
