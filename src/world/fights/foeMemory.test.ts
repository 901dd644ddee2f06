/*
 * Checks what a scene still holds when the player comes back to it, after the memory has saved a
 * stage and restored it into a fresh one. Piles return at once, while foes arrive through the
 * promise that restore gives, or not at all if it gives null and the scene has to be populated
 * anew. Two things are varied: the clock, which decides what has been forgotten, and the quests,
 * which can keep a foe or a body beyond that time. The worlds share one set of homes and quests,
 * in which only the quest with uid 3 is running and needs its items on bodies.
 */
import { expect, it } from 'vitest';
import { FOE } from '../../core/codes/foes';
import { createFoe } from '../../rules/foes/createFoe';
import { makeByName } from '../../rules/items/makeItem';
import { DROPPED, STORED } from '../../rules/items/pack';
import type { FightStage } from '../../scenes/foes/fightStage';
import { HEAP_RECORD, IN_CHESTS } from '../../scenes/foes/itemPiles';
import { loadPiles, writeFoes } from '../../scenes/foes/savedFoes';
import { testFight } from '../../scenes/foes/testFights';
import { Homes } from '../subjects/homes';
import { Quests } from '../subjects/quests';
import { testWorld } from '../testWorld';
import { FoeMemory, inheritedScenes } from './foeMemory';

const homes = new Homes();
homes.keepsScene.answer('holdings', () => false);
const quests = new Quests();
quests.isRunning.answer('quest', (uid) => uid === 3);
quests.isOnBody.answer('quest', ({ uid }) => uid === 3);
/**
 * Two memories with different clocks stand for a save and a much later return: from minute 100 to
 * minute 1e6 is about 694 days.
 */
const worldAt = (ownMinutes: number) =>
  testWorld({
    streamer: { current: { x: 1, y: 1 } },
    clock: { ownMinutes },
    homes,
    quests,
    sceneAnchor: () => [0, 0, 0],
  });
const world = worldAt(100);
/**
 * As a footing, this keeps the foes from ever arriving, like a player who leaves before the ground
 * for them exists.
 */
const NEVER = new Promise<void>(() => {});

it('heaps in ruins are visible after loading an older save, and chests belong to the ruin', () => {
  const { stage } = testFight();
  const heap = { owner: 'wild:5,5', record: null };
  stage.piles.seedPile([makeByName('Torch')], [0, 0, 0], heap);
  // Both piles start with a null record. Only the one without a label gets the heap's record on
  // loading; the labelled chest keeps null.
  stage.piles.seedPile([makeByName('Candle')], [0, 0, 2], { ...heap, label: 'Chest' });
  const later = testFight().stage;
  loadPiles(later, writeFoes(stage, [0, 0, 0], 0), [0, 0, 0]);
  expect([...later.piles.all].map(({ record }) => record)).toEqual([HEAP_RECORD, null]);
});

it.each([
  ['a known rat has come back', true],
  ['unknown inhabitants have appeared', false],
])('leaving a scene before %s keeps its piles, without duplicates', async (_, isKnown) => {
  // The flag decides two things together: whether a rat is saved, and whether the first visit
  // counts as populated. Only then does the memory know the inhabitants.
  const memory = new FoeMemory(world);
  const visit = (footing: Promise<void> | null) => {
    const { stage, add } = testFight();
    const coming = memory.restore('cave', stage, footing);
    const lay = (name: string) => stage.piles.seedPile([makeByName(name)], [0, 0, 0], { owner: DROPPED });
    const lying = () => [...stage.piles.all].flatMap(({ items }) => items.map(({ name }) => name));
    return { stage, add, coming, lay, lying };
  };
  const first = visit(null);
  first.lay('Torch');
  if (isKnown) first.add(FOE.GiantRat, 0, 5).saved = true;
  memory.save('cave', first.stage, isKnown);

  const second = visit(NEVER);
  // Nothing has been awaited, so piles must be back before the foes are.
  expect(second.lying()).toEqual(['Torch']);
  // Iterates over a copy, because the loop removes piles from the collection.
  for (const pile of [...second.stage.piles.all]) second.stage.piles.removePile(pile);
  second.lay('Candle');
  // Saved as not yet populated: the new piles replace the old ones, so no torch returns, but the
  // remembered rat must survive although it is not on this stage.
  memory.save('cave', second.stage, false);

  const third = visit(null);
  await third.coming;
  expect(third.lying()).toEqual(['Candle']);
  expect(third.stage.foes.length).toBe(Number(isKnown));
  // An unknown scene has to be populated as on a first visit.
  expect(third.coming === null).toBe(!isKnown);
});

it('a foe that was spared does not come back', async () => {
  const memory = new FoeMemory(world);
  const { stage, add } = testFight();
  const [spared, other] = [add(FOE.Orc, 0, 5), add(FOE.Orc, 0, 9)];
  // Both orcs carry the flag, so only the judgement can explain why one of them is missing later.
  for (const orc of [spared, other]) orc.saved = true;
  stage.mercy.yield(spared);
  stage.mercy.judge(spared, 'spare');
  memory.save('cave', stage, true);
  const later = testFight().stage;
  await memory.restore('cave', later, null);
  expect(later.foes.map(({ key }) => key)).toEqual([other.key]);
});

it.each([
  ['a robber lies where he fell', 'traveller', 1],
  ['the arena has cleared its sand', 'arena', 0],
] as const)('when the player returns, %s', async (_, owner, bodies) => {
  const memory = new FoeMemory(world);
  const { stage, player } = testFight();
  const foe = stage.add(createFoe(FOE.Orc, 3, stage.random), { feet: [0, 0, 5], yaw: 0, owner });
  // Both foes die in the same way, and only the owner decides whether the body is found again.
  stage.kill(foe, player);
  memory.save('cave', stage, true);
  const later = testFight().stage;
  await memory.restore('cave', later, null);
  expect(later.foes).toHaveLength(bodies);
});

it('keeps what the player has dropped or stored, however long ago, and nothing else', () => {
  const memory = new FoeMemory(world);
  const { stage, add } = testFight();
  for (const owner of [DROPPED, STORED, IN_CHESTS])
    stage.piles.seedPile([makeByName('Torch')], [0, 0, 0], { owner });
  add(FOE.GiantRat, 0, 5).saved = true;
  memory.save('cave', stage, true);
  // The clock of this memory stands still, so it is the number of scenes visited since, not time,
  // that makes it forget the cave's rat.
  for (let other = 0; other < 40; other++) memory.save(`house${other}`, testFight().stage, true);

  const later = new FoeMemory(worldAt(1e6));
  for (const visited of [memory, later]) {
    later.load(memory.write());
    const { stage: cave } = testFight();
    // Null means that the inhabitants are forgotten, yet the piles are placed all the same. The
    // contents of the place's own chests are forgotten with the inhabitants.
    expect(visited.restore('cave', cave, null)).toBeNull();
    expect([...cave.piles.all].map(({ owner }) => owner)).toEqual([DROPPED, STORED]);
  }
});

it('what a deal takes from the ground of another scene is gone there', () => {
  const memory = new FoeMemory(world);
  const { stage } = testFight();
  for (const name of ['Torch', 'Candle'])
    stage.piles.seedPile([makeByName(name)], [0, 0, 0], { owner: DROPPED, record: 0 });
  memory.save('cave', stage, true);
  // The lists are the remembered ones and not copies, so taking the torch here changes what
  // restore lays down. The emptied pile does not come back either.
  memory.dropped[0]!.pop();
  const later = testFight().stage;
  void memory.restore('cave', later, null);
  expect([...later.piles.all].map(({ items }) => items.map(({ name }) => name))).toEqual([['Candle']]);
});

it('an heir finds what the player has left, but meets its foes only in the homes', () => {
  const memory = new FoeMemory(world);
  for (const scene of ['home', 'cave', 'empty']) {
    const { stage, add } = testFight();
    add(FOE.GiantRat, 0, 5).saved = true;
    // The scene without a pile has nothing to inherit, so it is expected to vanish from the result
    // altogether.
    if (scene !== 'empty') stage.piles.seedPile([makeByName('Torch')], [0, 0, 0], { owner: DROPPED });
    memory.save(scene, stage, true);
  }
  // The round trip through JSON gives plain data, detached from the memory.
  const saved = JSON.parse(JSON.stringify(memory.write()));
  const scenes = inheritedScenes(saved, (scene) => scene === 'home') as ReturnType<FoeMemory['write']>;
  // In the cave the foes are missing rather than an empty list, while the home keeps its rat.
  expect(Object.entries(scenes).map(([name, { foes, piles }]) => [name, foes?.length, piles.length])).toEqual(
    [
      ['home', 1, 1],
      ['cave', undefined, 1],
    ],
  );
});

it('a foe that its quest has removed while the player was away is gone', async () => {
  const memory = new FoeMemory(world);
  const { stage } = testFight();
  const ghosts = ['_ghost', '_wraith'].map((symbol) =>
    stage.add(createFoe(FOE.Ghost, 1, stage.random), {
      feet: [0, 0, 5],
      yaw: 0,
      owner: 'quest',
      quest: { uid: 3, symbol },
      saved: true,
    }),
  );
  memory.save('exterior', stage, true);
  const { stage: later } = testFight();
  const coming = memory.restore('exterior', later, null);
  // The removal comes after restore has started but before its foes are awaited, so it must also
  // reach foes that are on their way. The quest is still running, so its end cannot be the reason
  // for the missing ghost.
  memory.removeFoes(({ quest }) => quest?.symbol === '_ghost');
  await coming;
  expect(later.foes.map(({ key }) => key)).toEqual([ghosts[1]!.key]);
});

it('an item that its quest has moved elsewhere is not on the body that the player has left', async () => {
  const memory = new FoeMemory(world);
  const { stage, add } = testFight();
  const thief = add(FOE.Thief, 0, 5);
  for (const symbol of ['_ring', '_note'])
    thief.loot.push({ ...makeByName('Torch'), quest: { uid: 3, symbol } });
  thief.entity.health = 0;
  // The update lets the stage notice that health is zero, which turns the thief into a body before
  // it is saved.
  stage.update(0.1);
  memory.save('cave', stage, true);
  // Both items belong to the same quest and are torches, so the symbol has to tell them apart.
  memory.removeItem({ uid: 3, symbol: '_ring' });
  const { stage: later } = testFight();
  await memory.restore('cave', later, null);
  const found = later.foes.flatMap(({ loot }) => loot.flatMap(({ quest }) => quest?.symbol ?? []));
  expect(found).toEqual(['_note']);
});

/** The scene as the player finds it after many months. */
async function afterMonths(scene: string, stage: FightStage): Promise<FightStage> {
  // The scene goes through write and load into a second memory, whose clock is far ahead of the
  // first.
  const before = new FoeMemory(world);
  before.save(scene, stage, true);
  const memory = new FoeMemory(worldAt(1e6));
  memory.load(before.write());
  const { stage: later } = testFight();
  await memory.restore(scene, later, null);
  return later;
}

it('a foe that a quest has sent is still there after months, but only while the quest runs', async () => {
  const left = async (uid: number) => {
    const { stage } = testFight();
    const quest = { uid, symbol: '_knight' };
    stage.add(createFoe(FOE.Knight, 1), { feet: [0, 0, 5], yaw: 0, owner: 'quest', quest });
    return (await afterMonths('bank', stage)).foes.length;
  };
  // Quest 3 is running, so its knight outlasts the months. Quest 4 is not, so its knight is
  // forgotten like other foes.
  expect([await left(3), await left(4)]).toEqual([1, 0]);
});

it('a body stays while a quest needs what it carries, however long ago it fell', async () => {
  const left = async (uid: number) => {
    const { stage, add } = testFight();
    const mummy = add(FOE.Mummy, 0, 5);
    mummy.loot.push({ ...makeByName('Torch'), quest: { uid, symbol: '_dust' } });
    mummy.entity.health = 0;
    stage.update(0.1);
    const crypt = await afterMonths('crypt', stage);
    return crypt.foes.flatMap(({ loot }) => loot.flatMap(({ quest }) => quest?.symbol ?? []));
  };
  // The body lasts only for quest 3, which still needs its item there. With quest 4 the mummy and
  // its dust are both gone.
  expect([await left(3), await left(4)]).toEqual([['_dust'], []]);
});
