/*
 * Drives a WildLife instance through played ticks against a stubbed world holding one site, and
 * checks who and what is found there on repeated visits. game() wires one clock, one player
 * position and one map of loaded land into the world, and the tests change these between ticks.
 * goTo moves the player, forces a check and returns the count of living foes. Going far away and
 * coming back is what makes a site empty and fill again, so most expectations read as a sequence
 * of visits. State passes from one game to another through the save sections and FoeMemory.
 */
import { expect, it } from 'vitest';
import { MINUTES_PER_DAY } from '../../core/clock';
import { FOE } from '../../core/codes/foes';
import { Emitter } from '../../core/emitter';
import type { Json } from '../../core/saveSection';
import type { MutableVec3, Vec3 } from '../../core/units';
import { createFoe } from '../../rules/foes/createFoe';
import { testCharacter } from '../../rules/testCharacter';
import type { WildStage } from '../../scenes/exterior/wildStage';
import type { FightStage } from '../../scenes/foes/fightStage';
import { testFight } from '../../scenes/foes/testFights';
import type { Fights } from '../fights/fights';
import { FoeMemory } from '../fights/foeMemory';
import { testWorld } from '../testWorld';
import { bandOfCamp } from './hideoutCamps';
import { WildLife } from './wildLife';

/**
 * The single foe post caps a fill at one person, because the band size merely cuts the list of
 * posts. Of the loot posts, record 1 is laid as a chest and record 11 is not, so both ways of
 * handling loot are covered.
 */
const CAMP = {
  key: 'wild:5,5',
  isWhole: true,
  site: { layoutName: 'WOX_BanditCamp_1' },
  posts: [
    { kind: 'foe', who: ['128'], position: [0, 0, 9], record: 0 },
    { kind: 'loot', who: ['chest'], position: [3, 0, 9], record: 1 },
    { kind: 'loot', who: ['armoury'], position: [5, 0, 9], record: 11 },
  ],
  toScene: (point: unknown) => point,
  // A tent takes up the nearest metre.
  roomNear: ([x, y, z]: Vec3) => [x, y, z + 1],
  origin: [0, 0, 0],
  size: [40, 40],
  middle: [20, 0, 20],
} as unknown as WildStage;
const BEGIN = 100;

/** A player near one site, who can move away from it. */
function game(layoutName = CAMP.site.layoutName) {
  // WildLife subscribes to this in its constructor, so ticks emitted before that would be lost.
  const played = new Emitter<[number]>();
  // The two times are separate: ownMinutes seeds the dice of a fill, while worldMinutes decides
  // which band holds the camp and how long ago it was robbed.
  const clock = { ownMinutes: BEGIN, worldMinutes: BEGIN };
  const pos: MutableVec3 = [0, 0, 0];
  const current = { x: 5, y: 5 };
  const { stage } = testFight();
  // The key must equal the camp's key without its "wild:" prefix, since that is how a site is
  // matched to its land.
  const loaded = new Map<string, object>([['5,5', { wild: { ...CAMP, site: { layoutName } } }]]);
  const world = testWorld({
    played,
    clock,
    body: { pos },
    player: testCharacter(),
    controller: { mode: 'exterior', scene: { stage: {} } },
    groundHeight: () => 0,
    streamer: { current, loaded: loaded as never },
    wildsAreHeld: true,
    data: { maps: { getRegionIndex: () => 1, getClimateIndex: () => 230 } },
    sceneAnchor: () => [0, 0, 0],
  });
  world.homes.keepsScene.answer('holdings', () => false);
  // Serves as bandKeys.looted, so adding a band's key here makes that band count as beaten.
  const beaten = new Set<string>();
  const navigation = { waysAround: async () => ({ findWay: () => 1 }) };
  const fights = { stage, isPeopled: true, navigation };
  const life = new WildLife(world, fights as unknown as Fights, {
    bandKeys: { heard: new Set(), looted: beaten },
  });
  /** Moves the player. Returns the number of living foes at the camp afterwards. */
  const goTo = async (z: number) => {
    pos[2] = z;
    played.emit(5);
    await new Promise((done) => setTimeout(done));
    return stage.foes.filter(({ dead }) => !dead).length;
  };
  const spareAll = () => {
    for (const foe of [...stage.foes]) {
      // The event comes before the removal, as it would in play: it sets the site's item count to
      // -1, which later marks the site as robbed. The loop runs over a copy because foes are
      // removed on the way.
      world.events.foeSpared.emit(foe);
      stage.remove(foe);
    }
  };
  return {
    world,
    spareAll,
    fights,
    stage,
    loaded,
    current,
    clock,
    life,
    memory: new FoeMemory(world),
    goTo,
    beaten,
    // Worked out anew at each call, so the answer follows worldMinutes.
    band: () => bandOfCamp(world, CAMP)!,
  };
}

it('an untouched camp has its people again at the next visit, also after a save beside it', async () => {
  const first = game();
  const people = await first.goTo(0);
  first.memory.save('exterior', first.stage, true);
  const second = game();
  for (const [at, section] of first.life.sections.entries())
    second.life.sections[at]!.load(JSON.parse(JSON.stringify(section.write())) as Json);
  second.memory.load(first.memory.write());
  await second.memory.restore('exterior', second.stage, null);
  expect([people > 0, await second.goTo(0), await second.goTo(1000), await second.goTo(0)]).toEqual([
    true,
    people,
    0,
    people,
  ]);
});

it('people of a camp know the ways around its walls', async () => {
  const { stage, goTo } = game();
  await goTo(0);
  await goTo(0);
  // The stub's findWay returns 1, so this value shows that the stage was given the ways from
  // navigation.
  expect(stage.ways?.findWay([0, 0, 9], [0, 0, 0], new Float32Array(6))).toBe(1);
});

it('a cleared camp stays empty until the next band moves in', async () => {
  const { stage, clock, goTo, beaten, band } = game();
  await goTo(0);
  beaten.add(band().key);
  for (const foe of stage.foes) stage.setDead(foe, true);
  const visits: string[] = [];
  for (let days = 0; days < 100; days += 10) {
    // On the first pass this must come before the clock moves, so that the robbery is recorded at
    // BEGIN. Later passes leave that record alone until a new band has moved in.
    await goTo(1000);
    clock.worldMinutes = BEGIN + days * MINUTES_PER_DAY;
    // In the shared world, sleep and journeys take the player's own time only.
    clock.ownMinutes += 200 * MINUTES_PER_DAY;
    const people = await goTo(0);
    visits.push(`${beaten.has(band().key) ? 'same band' : 'next band'}: ${people > 0 ? 'held' : 'empty'}`);
  }
  // The set keeps the order of first appearance, so this also proves that the empty visits came
  // first. Being in the beaten set keeps the camp empty beyond 30 days while the band is the same.
  expect([...new Set(visits)]).toEqual(['same band: empty', 'next band: held']);
});

it('people who survived an attack are still in their camp when the player comes back', async () => {
  const { stage, goTo, clock, life } = game();
  const people = await goTo(0);
  const [first] = stage.foes;
  stage.setDead(first!, true);
  expect([await goTo(1000), await goTo(0)]).toEqual([0, people - 1]);
  // Neither the dead nor the loot are there twice, also after a second retreat and a load.
  await goTo(1000);
  for (const section of life.sections) section.load(JSON.parse(JSON.stringify(section.write())) as Json);
  // One day is well below the 30 days of emptiness, so the remaining loot is not replaced by a
  // fresh fill.
  clock.worldMinutes += MINUTES_PER_DAY;
  expect([await goTo(0), stage.piles.ofOwner(CAMP.key).length]).toEqual([people - 1, 2]);
  for (const foe of stage.foes) stage.setDead(foe, true);
  expect([await goTo(1000), await goTo(0)]).toEqual([0, 0]);
});

it('people whom the player has spared are not in their camp again', async () => {
  const { goTo, spareAll } = game();
  await goTo(0);
  spareAll();
  expect([await goTo(1000), await goTo(0)]).toEqual([0, 0]);
});

it('a camp whose people were spared and whose plunder was taken is not filled while the player is there', async () => {
  const { stage, goTo, spareAll } = game();
  await goTo(0);
  spareAll();
  for (const pile of stage.piles.ofOwner(CAMP.key)) stage.piles.removePile(pile);
  // With no people or piles left, the first visit finds the site no longer held. It compares 0
  // remaining items with the stored -1, records a robbery and stops before filling.
  expect([await goTo(0), await goTo(1000), await goTo(0)]).toEqual([0, 0, 0]);
});

it('the next band moves into a camp that was emptied without a fight and left by fast travel', async () => {
  const { stage, loaded, current, clock, goTo, spareAll } = game();
  await goTo(0);
  spareAll();
  for (const pile of stage.piles.ofOwner(CAMP.key)) stage.piles.removePile(pile);
  const land = loaded.get('5,5')!;
  loaded.clear();
  // Clearing the map is not enough: unloaded land counts as left behind only when it is more than
  // one pixel away. Here the distance is 20 - 5 = 15.
  current.x = 20;
  await goTo(1000);
  clock.worldMinutes += 100 * MINUTES_PER_DAY;
  loaded.set('5,5', land);
  current.x = 5;
  expect(await goTo(0)).toBeGreaterThan(0);
});

it('people of a camp beside the land where a game is loaded are still there once theirs is loaded, too', async () => {
  const { stage, loaded, current, goTo } = game();
  const people = await goTo(0);
  const [pursuer] = stage.foes;
  // The distance is now 6 - 5 = 1, which still counts as neighbouring land that may load later, so
  // the foes must stay.
  current.x = 6;
  loaded.clear();
  expect([await goTo(300), stage.foes[0]]).toEqual([people, pursuer]);
});

it('a cleared camp is not filled before its dead are restored from a save', async () => {
  const first = game();
  await first.goTo(0);
  for (const foe of first.stage.foes) first.stage.setDead(foe, true);
  for (const pile of first.stage.piles.ofOwner(CAMP.key)) first.stage.piles.removePile(pile);
  first.memory.save('exterior', first.stage, true);
  const second = game();
  for (const [at, section] of first.life.sections.entries())
    second.life.sections[at]!.load(JSON.parse(JSON.stringify(section.write())) as Json);
  second.memory.load(first.memory.write());
  // While this is false, a tick returns before its check, so the site is neither filled nor
  // emptied until the dead are back.
  second.fights.isPeopled = false;
  expect(await second.goTo(0)).toBe(0);
  await second.memory.restore('exterior', second.stage, null);
  second.fights.isPeopled = true;
  expect(await second.goTo(0)).toBe(0);
});

it('people and loot disappear with their camp when camps are switched off', async () => {
  const { stage, loaded, goTo } = game();
  await goTo(0);
  // A null ground.wild tells switched-off camps from land that is still loading. The null wild
  // also keeps the same check from filling the site again.
  loaded.set('5,5', { wild: null, ground: { wild: null } });
  expect([await goTo(0), stage.piles.ofOwner(CAMP.key)]).toEqual([0, []]);
});

it('a camp of giants always has a giant, who can be beaten before the orcs flee', async () => {
  const { stage, clock, band, goTo } = game();
  while (!band().giants) clock.worldMinutes += 10 * MINUTES_PER_DAY;
  for (let visit = 0; visit < 20; visit++) {
    // Changes the seed of the next fill by one. World time stands still, so the same band stays
    // through all 20 visits.
    clock.ownMinutes++;
    await goTo(0);
    expect(stage.foes.map(({ entity }) => entity.careerIndex)).toContain(FOE.Giant);
    await goTo(1000);
  }
});

it('the people of a camp carry what is not in its chests, and keep their plunder in one', async () => {
  const { stage, goTo } = game();
  await goTo(0);
  const chests = stage.piles.ofOwner(CAMP.key);
  expect(chests.map(({ label }) => label)).toEqual(['combat.chest', 'combat.spoils']);
  // The first loot post is at [3, 0, 9]. The spoils go 1.2 m aside, to x = 4.2, and roomNear adds
  // 1 to z, giving 10.
  expect(chests[1]!.position).toEqual([4.2, 0, 10]);
  expect(stage.foes.flatMap(({ loot }) => loot).length).toBeGreaterThan(0);
});

it('a dead bandit has one stack of gold, although it also carried the loot of the camp', async () => {
  for (let visit = 0; visit < 12; visit++) {
    const { stage, clock, goTo } = game();
    clock.ownMinutes += visit;
    await goTo(0);
    const [bandit] = stage.foes;
    stage.kill(bandit!, stage.player);
    // No gold at all also passes; what must not happen is a second stack beside the first.
    const gold = bandit!.pile!.items.filter(({ group }) => group === 'Currency');
    expect(gold.length).toBeLessThan(2);
  }
});

it('in a ruin, heaps are visible until they are empty, and chests belong to the ruin', async () => {
  const { stage, goTo } = game('WOX_Ruins_1');
  await goTo(0);
  const piles = stage.piles.ofOwner(CAMP.key);
  expect(piles.map(({ label, record }) => [label, record])).toEqual([
    ['combat.chest', null],
    ['decor.piece.crate', 11],
  ]);
  for (const pile of piles) {
    pile.items.length = 0;
    stage.piles.refresh(pile);
  }
  // The crate has a record and goes once it is empty; the chest was laid without one and stays.
  expect(stage.piles.ofOwner(CAMP.key)).toEqual([piles[0]]);
});

/** A bandit whom the game of a friend has put into the camp. */
function addFriendsBandit(stage: FightStage) {
  const entry = { feet: [0, 0, 9], yaw: 0, owner: 'camp', site: CAMP.key, key: 'ann/camp1' } as const;
  const bandit = stage.add(createFoe(FOE.Rogue, 3), { ...entry, feet: [...entry.feet] });
  bandit.ai.seat = { feet: [0, 0, 9], yaw: 0, target: null, struck: false, staggered: false, afraid: false };
  return bandit;
}

it('a friend who comes later finds the chests, too, and the camp is not robbed for them', async () => {
  const { stage, world, life, goTo } = game();
  world.combat.isPeopledByOthers.answer('otherPlayers', () => true);
  addFriendsBandit(stage);
  const visits: number[][] = [];
  for (const z of [1000, 0, 1000]) visits.push([await goTo(z), stage.piles.ofOwner(CAMP.key).length]);
  // The first look from afar leaves the friend's foe alone, as nothing was laid here yet. The near
  // visit lays two piles but adds nobody, and leaving with all items in place removes everything
  // without recording a robbery.
  expect(visits).toEqual([
    [1, 0],
    [1, 2],
    [0, 0],
  ]);
  expect(life.sections.map((section) => section.write())).toEqual([{}, {}, {}]);
});

it('a camp that a friend has beaten before the player came has only its chests, and only once', async () => {
  const { stage, beaten, band, goTo } = game();
  const bandit = addFriendsBandit(stage);
  stage.setDead(bandit, true);
  beaten.add(band().key);
  const visits: number[][] = [];
  for (const z of [1000, 0, 0]) {
    visits.push([await goTo(z), stage.piles.ofOwner(CAMP.key).length]);
    // Taking the piles makes the third visit see 0 items against the number laid, so the camp
    // becomes robbed instead of being filled twice.
    for (const pile of stage.piles.ofOwner(CAMP.key)) stage.piles.removePile(pile);
  }
  expect(visits).toEqual([
    [0, 0],
    [0, 2],
    [0, 0],
  ]);
});

it('a camp whose chests friends have emptied is robbed for a player who comes later, too', async () => {
  const { world, goTo } = game();
  let areFriendsHere = true;
  world.combat.isPeopledByOthers.answer('otherPlayers', () => areFriendsHere || null);
  // Items are counted before this event is emitted, so emptying the pile here leaves fewer than
  // were laid, and leaving the site records a robbery.
  world.events.laid.on(({ items }) => items.splice(0));
  await goTo(0);
  areFriendsHere = false;
  await goTo(1000);
  expect(await goTo(0)).toBe(0);
});
