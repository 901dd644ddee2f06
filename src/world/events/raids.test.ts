/** Each friend has an own game in the same shared world. */

import { expect, test, vi } from 'vitest';
import { FOE } from '../../core/codes/foes';
import { Emitter } from '../../core/emitter';
import type { Vec3 } from '../../core/units';
import { type RaidEntry, raidOn } from '../../life/events/raidingParties';
import { createFoe } from '../../rules/foes/createFoe';
import { testCharacter } from '../../rules/testCharacter';
import type { TownStage } from '../../scenes/exterior/townStage';
import type { Foe } from '../../scenes/foes/foe';
import { testFight } from '../../scenes/foes/testFights';
import type { SceneMode } from '../../scenes/scene';
import { writeModSetting } from '../../systems/settings/modSettings';
import type { Fights } from '../fights/fights';
import { FoeMemory } from '../fights/foeMemory';
import { testWorld } from '../testWorld';
import type { OpenFires } from './openFires';
import { Raids } from './raids';

const TOWN = 4711;
const PACE = 24;

/**
 * Takes the first day from minute 0 on which the town has a raid. Tests call this repeatedly and
 * rely on getting the same raid. The loop has no limit, so it would hang if no day ever had one.
 */
function raidToday() {
  for (let day = 0; ; day++) {
    const raid = raidOn(TOWN, day * 1440, PACE);
    if (raid) return raid;
  }
}

/**
 * Builds one player's game around a real Raids and a stub world. The callback runs before the
 * first tick, so counts applied in it are known when the raid begins. Level 5 is above the least
 * level for a raid.
 */
function friendIn(
  minute: number,
  before: (raids: Raids) => void = () => {},
  level = 5,
  { sharesLand = true, fights: others = {}, mode = 'interior' as SceneMode, at = 0 } = {},
) {
  // With the corner and block below, the roofs lie at x 113, 150 and 190 (100 + 10 + 3 and so on),
  // all at z 225.
  const houses = [3, 40, 80].map((x) => ({ position: [x, 0, 5] as const }));
  const town = { corner: [100, 7, 200], plan: { blocks: [{ x: 10, z: 20, block: { buildings: houses } }] } };
  const smoke: Vec3[] = [];
  const light = (_: unknown, places: readonly Vec3[]) => {
    smoke.push(...places);
    return () => {};
  };
  const played = new Emitter<[seconds: number]>();
  // The world keeps this very object, so a test moves time by changing worldMinutes and then
  // emitting a tick.
  const clock = { worldMinutes: minute, ownMinutes: 0, worldPace: PACE };
  const world = testWorld({
    played,
    sharesLand,
    player: testCharacter({ level }),
    clock,
    location: () => ({ name: 'Ironfield', mapTableData: { mapId: TOWN, locationType: 0 } }),
    controller: { mode, scene: { stage: { creatures: { all: [] } } } },
    streamer: { current: { x: 0, y: 0 } },
    data: { maps: { getRegionIndex: () => 0 } },
    sceneAnchor: () => [0, 0, 0],
    body: { pos: [at, 0, 0] },
    townHere: () => town as unknown as TownStage,
    playAt() {},
  });
  const { townFreed, foeDied } = world.events;
  world.homes.keepsScene.answer('holdings', () => false);
  const memory = new FoeMemory(world);
  // Raids calls removeAbsentFoes on this object, so it must be bound to the memory. The others
  // come last to let a test replace the null stage.
  const fights = { stage: null, removeAbsentFoes: memory.removeFoes.bind(memory), ...others };
  const raids = new Raids(world, fights as unknown as Fights, { light } as unknown as OpenFires, {
    moreGuards: () => 0,
  });
  let isFree = false;
  townFreed.on(() => {
    isFree = true;
  });
  before(raids);
  // Two seconds exceed the 1.2 s between checks, so this one tick already begins a raid that is
  // due.
  played.emit(2);
  return { raids, foeDied, played, clock, memory, fights, smoke, isFree: () => isFree, world };
}

test('a player who joins later continues from the shared count, and finds peace if the raid is already won', () => {
  const { begins, strength } = raidToday();
  const ann = friendIn(begins + 1);
  const told: RaidEntry[] = [];
  ann.raids.counted.on((entry) => told.push(entry));
  // The resent count arrives synchronously, so the last entry told is current. The newcomer gets
  // it before their first tick.
  const comes = () => {
    ann.raids.resendCount();
    return friendIn(begins + 30, (raids) => raids.applyCount('ann', told.at(-1)!));
  };
  // A null seat means that this game moves the raider and therefore counts it.
  const slay = ({ foeDied }: typeof ann) =>
    foeDied.emit({ owner: 'raid', feet: [0, 0, 0], ai: { seat: null } } as unknown as Foe, true, null);
  for (let fallen = 1; fallen < strength; fallen++) slay(ann);
  const ben = comes();
  expect(ben.isFree()).toBe(false);
  slay(ben);
  expect(ben.isFree()).toBe(true);
  // Ann has not been told of Ben's count, so her own game still lacks one raider.
  slay(ann);
  expect(ann.isFree()).toBe(true);
  // Ann's count is now null, which is resent as the full strength. Cem's raid is thus won on his
  // first tick and does not begin, so his kill is ignored.
  const cem = comes();
  slay(cem);
  // A player who has done nothing gets no thanks.
  expect(cem.isFree()).toBe(false);
});

test('a raid does not start for a beginner, but they may help friends in theirs', () => {
  const { begins } = raidToday();
  const counts = (before?: (raids: Raids) => void) => {
    const { raids, foeDied } = friendIn(begins + 1, before, 1);
    let fallen = 0;
    raids.counted.on(({ n }) => {
      fallen = n;
    });
    foeDied.emit({ owner: 'raid', feet: [0, 0, 0], ai: { seat: null } } as unknown as Foe, true, null);
    return fallen;
  };
  expect(counts()).toBe(0);
  // The count sent is the player's own, not the sum, so it is 1 although Ann has beaten one too.
  expect(counts((raids) => raids.applyCount('ann', { key: raidToday().key, n: 1, age: 0 }))).toBe(1);
});

test('people stay off the streets until the raid ends', () => {
  const { begins, ends } = raidToday();
  const { world, clock, played } = friendIn(begins + 1);
  expect(world.combat.clearsStreets()).toBe(true);
  // The end minute no longer belongs to the raid. The streets are cleared until the next check
  // notices this, hence the tick.
  clock.worldMinutes = ends;
  played.emit(2);
  expect(world.combat.clearsStreets()).toBe(false);
});

test('each fallen raider counts once, whichever friend has struck it and whichever game moves it', () => {
  const { begins, strength } = raidToday();
  const [ann, ben] = [friendIn(begins + 1), friendIn(begins + 1)];
  ann.raids.counted.on((entry) => ben.raids.applyCount('ann', entry));
  ben.raids.counted.on((entry) => ann.raids.applyCount('ben', entry));
  // Both games report each death, but just one of them has a null seat for the raider.
  const raider = (isHere: boolean) =>
    ({ owner: 'raid', feet: [0, 0, 0], ai: { seat: isHere ? null : () => null } }) as unknown as Foe;
  for (let fallen = 1; fallen <= strength; fallen++) {
    // Checked before each death, so the town must not be free until the last one, when the two
    // counts together reach the strength.
    expect([ann.isFree(), ben.isFree()]).toEqual([false, false]);
    const isAnns = fallen % 3 === 0;
    ann.foeDied.emit(raider(isAnns), true, null);
    ben.foeDied.emit(raider(!isAnns), true, null);
  }
  expect([ann.isFree(), ben.isFree()]).toEqual([true, true]);
});

test('a player who walks into the town during a raid sees its end with the others', () => {
  const { begins, strength } = raidToday();
  const raider = { owner: 'raid', feet: [0, 0, 0], ai: { seat: null } } as unknown as Foe;
  const ann = friendIn(begins + 1);
  ann.foeDied.emit(raider, true, null);
  const ben = friendIn(begins + 10);
  // Linked only after Ann's first kill, so Ben does not know of it. Ann reaches the full strength
  // first, and the count she sends on freeing the town closes Ben's gap.
  ann.raids.counted.on((entry) => ben.raids.applyCount('ann', entry));
  ben.raids.counted.on((entry) => ann.raids.applyCount('ben', entry));
  for (let fallen = 1; fallen < strength; fallen++) ben.foeDied.emit(raider, true, null);
  expect([ann.isFree(), ben.isFree()]).toEqual([true, true]);
});

test('players who were there from the start are rewarded, and players who arrive after the end find no raid', () => {
  const { begins, strength } = raidToday();
  const raider = { owner: 'raid', feet: [0, 0, 0], ai: { seat: null } } as unknown as Foe;
  const [ann, cid] = [friendIn(begins + 1), friendIn(begins + 1)];
  // Cid hears every count from the first on, so the last one frees the town in his game as well,
  // though he has beaten nobody.
  ann.raids.counted.on((entry) => cid.raids.applyCount('ann', entry));
  for (let fallen = 0; fallen < strength; fallen++) ann.foeDied.emit(raider, true, null);
  expect(cid.isFree()).toBe(true);
  const ben = friendIn(begins + 30);
  ann.raids.counted.on((entry) => ben.raids.applyCount('ann', entry));
  let counted = 0;
  // Each tick runs one check, which takes 1.2 s off the 10 s wait, so the ninth resends the count.
  // Ben had not heard from Ann before, so his raid closes without a reward.
  for (let seconds = 0; seconds < 20; seconds += 2) ann.played.emit(2);
  ben.raids.counted.on(() => counted++);
  ben.foeDied.emit(raider, true, null);
  expect([ben.isFree(), counted]).toEqual([false, 0]);
});

test.each([
  ['street', 'end in time'],
  ['inn', 'end in time'],
  ['street', 'are turned off'],
])(
  'raiders who withdraw while the player is in the %s are not there later, if raids %s',
  async (place, how) => {
    const { begins, ends } = raidToday();
    // The setting has no effect in the shared world, so this game must not share its land.
    const { played, clock, memory, fights } = friendIn(begins + 1, undefined, 5, { sharesLand: false });
    const { stage } = testFight();
    stage.add(createFoe(FOE.Orc, 1, stage.random), { feet: [0, 0, 5], yaw: 0, owner: 'raid' });
    // In the inn case the raiders exist only in the memory and must be removed there. In the
    // street case they stand on the current stage, are sent away by the tick, and are saved
    // afterwards.
    if (place === 'inn') memory.save('exterior', stage, true);
    else Object.assign(fights, { stage });
    const isOff = how === 'are turned off';
    if (isOff) writeModSetting('worldEventsRaidingParties', 'Enabled', false);
    else clock.worldMinutes = ends;
    played.emit(2);
    // Turned on again at once, because the setting outlives this test and the following ones need
    // raids.
    writeModSetting('worldEventsRaidingParties', 'Enabled', true);
    if (place === 'street') memory.save('exterior', stage, true);
    const { stage: later } = testFight();
    await memory.restore('exterior', later, null);
    expect(later.foes).toEqual([]);
  },
);

test('smoke rises from the roofs of the same houses, wherever players are when they see it', () => {
  const { begins } = raidToday();
  const [ann, ben] = [0, 90].map((at) => {
    const { played, smoke } = friendIn(begins + 1, undefined, 5, { mode: 'exterior', at });
    // The alarm is updated before the raid check, so the tick in which the raid begins lights
    // nothing. Smoke comes with this second one.
    played.emit(2);
    return smoke;
  });
  expect(ann!.length).toBeGreaterThan(0);
  // The roofs are drawn from a seed made of the raid's key, so even their order agrees. Three
  // houses give two draws, and a roof drawn twice burns once.
  expect(ben).toEqual(ann);
  for (const [x, , z] of ann!) expect([[113, 150, 190].includes(x), z]).toEqual([true, 225]);
});

test('after loading, new raiders come only once those of the save are there', () => {
  const { begins } = raidToday();
  const { stage } = testFight();
  // Without a hidden spot no raider is added, so the call to prepare is the sign that one was
  // wanted.
  const own = { stage, isPeopled: false, findHiddenSpot: () => null, rally: async () => {} };
  const { played, fights } = friendIn(begins + 1, undefined, 5, { fights: own, mode: 'exterior' });
  const prepared = vi.spyOn(stage, 'prepare');
  const comingIf = (isPeopled: boolean) => {
    Object.assign(fights, { isPeopled });
    played.emit(2);
    // Raids calls prepare before its first await, so the call is already recorded when the tick
    // returns.
    return prepared.mock.calls.length;
  };
  expect([comingIf(false), comingIf(true)]).toEqual([0, 1]);
});

test('others come in the place of raiders who have surrendered', () => {
  const { begins } = raidToday();
  const { stage } = testFight();
  const own = { stage, isPeopled: true, findHiddenSpot: () => null, rally: async () => {} };
  // Set before the game is built, so that the first tick is watched too.
  const prepared = vi.spyOn(stage, 'prepare');
  // Three is the most for level 5: 2 + floor(5 / 3). With all three hostile, nobody else is
  // called.
  const raiders = [3, 5, 7].map((z) =>
    stage.add(createFoe(FOE.Knight, 5, stage.random), { feet: [0, 0, z], yaw: 0, owner: 'raid' }),
  );
  const { played } = friendIn(begins + 1, undefined, 5, { fights: own, mode: 'exterior' });
  expect(prepared).not.toHaveBeenCalled();
  // A raider who has yielded no longer counts as hostile, so two fight where three may, and the
  // next check calls another.
  stage.mercy.yield(raiders[0]!);
  played.emit(2);
  expect(prepared).toHaveBeenCalled();
});
