import { expect, test, vi } from 'vitest';
import { FOE } from '../../core/codes/foes';
import { BUILDING } from '../../core/codes/places';
import { Emitter } from '../../core/emitter';
import { FloatingOrigin } from '../../core/floatingOrigin';
import type { Vec3 } from '../../core/units';
import type { QuestEngine } from '../../quests/machine/engine';
import type { Quest } from '../../quests/machine/quest';
import { questSection } from '../../quests/machine/questSaves';
import { start } from '../../quests/machine/testQuest';
import type { FoeOrders } from '../../quests/questHost';
import { createFoe } from '../../rules/foes/createFoe';
import { makeByName } from '../../rules/items/makeItem';
import type { FightStage } from '../../scenes/foes/fightStage';
import { testFight } from '../../scenes/foes/testFights';
import type { Fights } from '../fights/fights';
import { testWorld } from '../testWorld';
import { QuestFoes } from './questFoes';

test.each([
  { sent: 'the undead of the capital are', quest: 'S0000977', level: 1, mode: 'exterior', comes: false },
  { sent: 'the undead of the capital are', quest: 'S0000977', level: 12, mode: 'exterior', comes: true },
  { sent: 'the undead of the capital are', quest: 'S0000977', level: 12, mode: 'interior', comes: false },
  { sent: 'the foes of an ordinary quest are', quest: 'M0B00Y00', level: 1, mode: 'interior', comes: true },
] as const)('$sent spawned for a player of level $level, $mode: $comes', ({ quest, level, mode, comes }) => {
  const { foes } = foesOf(quest, level, testFight().stage, new FloatingOrigin(), mode);
  expect(foes.answers.spawnFoes(ORDERS, 1)).toBe(comes);
});

test('no foe is lost if it is sent while the player goes through a door', () => {
  expect(foesOf('', 1, null).foes.answers.spawnFoes(ORDERS, 1)).toBe(false);
});

test.each([
  { whose: 'any errand', quest: 'R0C20Y22', isOfQuest: false, comes: false },
  { whose: 'a quest that leads there', quest: 'Z0C00Y00', isOfQuest: true, comes: true },
  { whose: 'the story', quest: 'S0000007', isOfQuest: false, comes: true },
])('foes of $whose are sent into a palace: $comes', ({ quest: key, isOfQuest, comes }) => {
  const { foes, getQuest, scene } = foesOf('', 1, testFight().stage, new FloatingOrigin(), 'interior');
  const building = { data: { buildingType: BUILDING.Palace } };
  scene.site = { building, key: 3, location: { mapTableData: { mapId: 7 } } };
  const quest = { definition: { key }, usesSite: () => isOfQuest, getFoe: () => null, resources: new Map() };
  getQuest.mockReturnValue(quest);
  expect(foes.answers.spawnFoes(ORDERS, 1)).toBe(comes);
});

test('foes are not sent into the arena', () => {
  const { foes, state } = foesOf('', 1, testFight().stage);
  state.isInArena = true;
  expect(foes.answers.spawnFoes(ORDERS, 1)).toBe(false);
});

test('at sea, of all people only pirates reach the player', () => {
  const come = (quest: string, kind: number) => {
    const { foes, sea } = foesOf(quest, 1, testFight().stage);
    sea.afloat.answer('deck', () => true);
    return foes.answers.spawnFoes({ ...ORDERS, kind }, 1);
  };
  const comers = [
    come('R0C10Y01', FOE.Nightblade),
    come('VUR_SHIP_SMALLRAID', FOE.Rogue),
    come('', FOE.Wraith),
  ];
  expect(comers).toEqual([false, true, true]);
});

test('pirates who raid a voyage come on deck, not on the quay beside her', async () => {
  const quays = [
    [
      [-60, 0, -60],
      [-4, 0.3, 60],
    ],
    [
      [4, 0, -60],
      [60, 0.3, 60],
    ],
  ] as const;
  const { stage } = testFight(1, quays);
  const { foes, sea } = foesOf('VUR_SHIP_SMALLRAID', 1, stage, new FloatingOrigin(), 'exterior', null);
  sea.afloat.answer('voyage', () => true);
  for (let pirate = 0; pirate < 8; pirate++) foes.answers.spawnFoes({ ...ORDERS, kind: FOE.Rogue }, 1);
  await new Promise((done) => setTimeout(done));
  expect(stage.foes.length).toBeGreaterThan(4);
  expect(stage.foes.filter(({ feet: [x] }) => Math.abs(x) > 4)).toEqual([]);
});

test.each([
  { kind: 'a thief', id: FOE.Thief, surface: 9, comes: false },
  { kind: 'a dreugh', id: FOE.Dreugh, surface: 9, comes: true },
  { kind: 'a thief', id: FOE.Thief, surface: 0.5, comes: true },
])('$kind is sent to a player below $surface m of water: $comes', ({ id, surface, comes }) => {
  const { stage } = testFight();
  vi.spyOn(stage, 'waterAt').mockReturnValue(surface);
  const { foes } = foesOf('', 1, stage, new FloatingOrigin(), 'exterior', null);
  expect(foes.answers.spawnFoes({ ...ORDERS, kind: id }, 1)).toBe(comes);
});

test('foes that are still loading when the player leaves are sent again', () => {
  const { engine, quest, game } = start('create foe _beast_ every 0 minutes 1 times with 100% success\n');
  const { stage } = testFight();
  const { foes, getQuest } = foesOf('', 1, stage);
  getQuest.mockReturnValue(quest);
  foes.answers.spawnFoes({ ...ORDERS, ref: quest.ref('_beast') }, 1);
  stage.release();
  engine.handle();
  expect([game.spawns.length, quest.getFoe('_beast')?.spawned]).toEqual([2, 1]);
});

test.each([
  { state: 'are still loading', hasAppeared: false, isPeopled: true, sent: 2 },
  { state: 'have appeared', hasAppeared: true, isPeopled: true, sent: 1 },
  { state: 'have appeared before the residents', hasAppeared: true, isPeopled: false, sent: 2 },
])('foes that $state when the game is saved: sent $sent times', async ({ hasAppeared, isPeopled, sent }) => {
  const { engine, quest, game } = start('create foe _beast_ every 0 minutes 1 times with 100% success\n');
  const { foes, quests, fights } = foesOf('', 1, testFight().stage);
  quests.set(quest.uid, quest);
  fights.isPeopled = isPeopled;
  foes.answers.spawnFoes({ ...ORDERS, ref: quest.ref('_beast') }, 1);
  if (hasAppeared) await vi.waitFor(() => expect(foes.living).toHaveLength(1));
  foes.countComing();
  const saves = questSection(engine);
  saves.load(saves.write());
  engine.handle();
  expect([game.spawns.length, engine.getQuest(quest.uid)?.getFoe('_beast')?.spawned]).toEqual([sent, 1]);
});

test('foes that wait at a place are the same at the next visit and after loading', async () => {
  const waiting = async () => {
    const { stage } = testFight();
    foesOf('', 5, stage).foes.place({ ...ORDERS, kind: FOE.Knight }, 3, { position: [0, 0, 9], yaw: 0 });
    await vi.waitFor(() => expect(stage.foes).toHaveLength(3));
    return stage.foes.map(({ entity }) => [entity.maxHealth, entity.items.map(({ name }) => name)]);
  };
  expect(await waiting()).toEqual(await waiting());
});

/** Places on the player's boat. */
const DECK = [0, 2, 4].map((x) => [x, 0, 0] as const);

const ORDERS: FoeOrders = {
  ref: { uid: 1, symbol: '_wraith' },
  kind: 23,
  restrained: false,
  team: 0,
  infighting: false,
  spells: [],
};

function foesOf(
  quest: string,
  level: number,
  stage: FightStage | null,
  origin = new FloatingOrigin(),
  mode: 'exterior' | 'interior' = 'exterior',
  deck: readonly Vec3[] | null = DECK,
) {
  const scene = { stage: stage ? { collider: stage.stage.collider } : {}, site: null as object | null };
  const world = testWorld({
    played: new Emitter(),
    player: { level },
    controller: { mode, scene: scene as never },
    body: { pos: [0, 0, 0] },
    origin,
    streamer: { current: { x: 0, y: 0 } },
    // A harbour with one ship.
    townOn: () =>
      ({ groups: [{ each: () => [{ what: { kind: 'start' }, position: [0, 0, 0], yaw: 0 }] }] }) as never,
  });
  const state = { isInArena: false };
  world.combat.alone.answer('arena', () => state.isInArena);
  world.combat.isPlayerDown.answer('fights', () => false);
  const found = { definition: { key: quest }, getFoe: () => null, resources: new Map() };
  const [handle, strangerKilled] = [vi.fn(), vi.fn()];
  const getQuest = vi.fn((): unknown => found);
  const quests = new Map<number, Quest>();
  const engine = { getQuest, quests, handle, strangerKilled } as unknown as QuestEngine;
  const fights = {
    stage,
    peopled: Promise.resolve(),
    isPeopled: true,
    removeAbsentFoes: () => {},
    takeFromAbsentFoes: () => {},
  };
  const raidSpots = () => deck;
  const foes = new QuestFoes(world, fights as unknown as Fights, { raidSpots }, () => engine);
  const { foeDied } = world.events;
  return { foes, fights, quests, handle, strangerKilled, getQuest, foeDied, sea: world.sea, scene, state };
}

test.each<[string, (foes: QuestFoes, takeDown: () => void) => void, readonly string[]]>([
  ['does nothing', () => {}, ['free', 'free']],
  ['removes them', ({ answers }) => answers.removeFoes(ORDERS.ref), []],
  ['removes the place where they wait', (_, takeDown) => takeDown(), []],
  [
    'orders them to wait',
    ({ answers }) => answers.commandFoes({ ...ORDERS, restrained: true }),
    ['waits', 'waits'],
  ],
  ['kills them', ({ answers }) => answers.killFoes(ORDERS.ref), ['killed', 'killed']],
])('while foes are loading, their quest %s', async (_, meanwhile, expected) => {
  const { stage } = testFight();
  const { foes } = foesOf('', 1, stage);
  const { takeDown } = foes.place(ORDERS, 2, { position: [0, 0, 0], yaw: 0 });
  meanwhile(foes, takeDown);
  await new Promise((done) => setTimeout(done));
  expect(stage.foes.map(({ stance, entity }) => (entity.health > 0 ? stance : 'killed'))).toEqual(expected);
});

test('a quest that ends in the moment in which it sends a foe leaves that foe behind', async () => {
  const { stage } = testFight();
  const { foes, getQuest } = foesOf('', 1, stage);
  foes.answers.spawnFoes(ORDERS, 1);
  getQuest.mockReturnValue(undefined);
  foes.answers.freeFoes(ORDERS.ref.uid);
  await new Promise((done) => setTimeout(done));
  expect(stage.foes.map(({ owner }) => owner)).toEqual(['wanderer']);
});

test('pursuers whose lord has surrendered meanwhile do not attack when the player comes back', async () => {
  const { quest } = start('create foe _beast_ every 0 minutes 1 times with 100% success\n');
  const { stage } = testFight();
  const { foes, getQuest } = foesOf('', 1, stage);
  getQuest.mockReturnValue(quest);
  foes.answers.spawnFoes(quest.orders(quest.getFoe('_beast')!), 1);
  await new Promise((done) => setTimeout(done));
  const [pursuer] = stage.foes;
  quest.getFoe('_beast')!.restrained = true;
  await foes.restrainReturned();
  expect(pursuer?.stance).toBe('waits');
});

test('foes that are still loading when the origin moves appear in the right place', async () => {
  const { stage } = testFight();
  const origin = new FloatingOrigin();
  foesOf('', 1, stage, origin).foes.place(ORDERS, 1, { position: [3, 0, 4], yaw: 0 });
  origin.shift(-800, 1600);
  await new Promise((done) => setTimeout(done));
  expect(stage.foes[0]?.feet).toEqual([-797, 0, 1604]);
});

test('a quest is notified of foes that die, but not of those that it killed itself', async () => {
  const { stage } = testFight();
  const { foes, handle, foeDied } = foesOf('', 1, stage);
  foes.place(ORDERS, 2, { position: [0, 0, 0], yaw: 0 });
  await new Promise((done) => setTimeout(done));
  const [fallen, slain] = stage.foes;
  foeDied.emit(fallen!, false, null);
  expect(handle.mock.calls).toEqual([
    [
      { kind: 'injured', ...ORDERS.ref },
      { kind: 'killed', ...ORDERS.ref },
    ],
  ]);
  foes.answers.killFoes(ORDERS.ref);
  foeDied.emit(slain!, false, null);
  expect(handle).toHaveBeenCalledTimes(1);
});

test('deaths of foes without a quest are reported by kind, those of companions are not', () => {
  const { stage } = testFight();
  const { strangerKilled, foeDied } = foesOf('', 1, stage);
  const [harpy, friend] = [FOE.Harpy, FOE.Knight].map((kind) =>
    stage.add(createFoe(kind, 3), { feet: [0, 0, 5], yaw: 0, owner: 'place' }),
  );
  friend!.ai.ourSide = true;
  foeDied.emit(harpy!, true, null);
  foeDied.emit(friend!, false, null);
  expect(strangerKilled.mock.calls).toEqual([[FOE.Harpy]]);
});

test('boarders stand beside each other, and more come once there is room again', async () => {
  const { stage } = testFight();
  const { answers } = foesOf('', 1, stage).foes;
  const come = (count: number) => answers.spawnFoes(ORDERS, count);
  expect([come(2), come(1), come(1)]).toEqual([true, true, false]);
  await new Promise((done) => setTimeout(done));
  expect(stage.foes.map(({ feet }) => feet[0])).toEqual([0, 2, 4]);
  expect(come(1)).toBe(false);
  stage.setDead(stage.foes[1]!, true);
  expect(come(1)).toBe(true);
});

test('a crew that was told to spare the player fights the boarders, and leaves at the end', async () => {
  const { stage, pass } = testFight();
  const { answers } = foesOf('', 1, stage).foes;
  const send = (symbol: string, kind: number, team: number) =>
    answers.spawnFoes(
      { ...ORDERS, ref: { uid: 1, symbol }, kind, team, infighting: true, restrained: team === 1 },
      1,
    );
  send('_ally', FOE.Warrior, 1);
  send('_pirate', FOE.Rogue, 21);
  await new Promise((done) => setTimeout(done));
  const [ally, pirate] = stage.foes;
  expect(pass(5, () => ally!.ai.target === pirate!.ai)).toBeLessThan(5);
  answers.freeFoes(ORDERS.ref.uid);
  expect([ally!.stance, pirate!.stance]).toEqual(['leaves', 'free']);
});

test('what a foe has handed over is not found on its body again', async () => {
  const { stage } = testFight();
  const { answers } = foesOf('', 1, stage).foes;
  answers.spawnFoes(ORDERS, 1);
  await new Promise((done) => setTimeout(done));
  const notes = { uid: ORDERS.ref.uid, symbol: '_notes' };
  answers.foeCarries(ORDERS.ref, makeByName('Torch'), notes);
  const carried = () => stage.foes[0]!.loot.filter(({ quest }) => quest?.symbol === '_notes').length;
  expect(carried()).toBe(1);
  answers.takeFromFoes(notes);
  expect(carried()).toBe(0);
});

test('foes that have taken a bribe go away at the end of their quest, and the others fight on', async () => {
  const { stage } = testFight();
  const { answers } = foesOf('', 1, stage).foes;
  answers.spawnFoes(ORDERS, 2);
  await new Promise((done) => setTimeout(done));
  stage.mercy.hold(stage.foes[0]!);
  answers.freeFoes(ORDERS.ref.uid);
  expect(stage.foes.map(({ stance }) => stance)).toEqual(['leaves', 'free']);
});

test('a foe that was knocked out and then accompanies the player leaves no body', async () => {
  const { quest } = start('add foe _beast_ face\n');
  const { stage } = testFight();
  const { foes, getQuest } = foesOf('', 1, stage);
  getQuest.mockReturnValue(quest);
  const ref = quest.ref('_beast');
  foes.answers.spawnFoes({ ...ORDERS, ref }, 1);
  await new Promise((done) => setTimeout(done));
  stage.setDead(stage.foes[0]!, true);
  foes.answers.removeFoes(ref);
  expect([stage.foes.length, [...stage.piles.all].length]).toEqual([0, 0]);
});
