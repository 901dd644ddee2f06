/*
 * Drives Law through the emitters and answers of a test world, with stubs for the fights, and
 * reads the outcome from the player's charges, the HUD lines and the calls of the stubs. Law
 * subscribes in its constructor, so a test builds the world first, then Law, and only then emits;
 * law.end() undoes the event subscriptions. Time passes only when a test emits played or moves the
 * clock, and one emit of a second or more is enough for Law to make its check.
 */
import { expect, it, onTestFinished, vi } from 'vitest';
import { MINUTES_PER_DAY, WorldClock } from '../../core/clock';
import { GUARD_ARCHIVE } from '../../core/codes/textures';
import { Emitter } from '../../core/emitter';
import { ISLANDS } from '../../land/places/placeNames';
import type { Entity } from '../../rules/entity';
import { banishedFor, charge, settle, standingIn } from '../../rules/law/law';
import { testCharacter } from '../../rules/testCharacter';
import type { Foe } from '../../scenes/foes/foe';
import { t } from '../../text/textManager';
import { onHudText, registerPresenter } from '../../ui/notify';
import type { PlayerLife } from '../character/playerLife';
import type { Arena } from '../fights/arena/arena';
import type { Fights } from '../fights/fights';
import { testWorld } from '../testWorld';
import { Law } from './law';

// Vitest hoists this above the imports, so Law gets the stub. A scene in court or cell then closes
// at once with its first choice.
vi.mock('../../ui/journal/cutscene', () => ({ showCutscene: async () => 0 }));

it('guards do not wait before the house in which the player has escaped them', async () => {
  const player = testCharacter();
  charge(player, 1, 'Theft');
  const played = new Emitter<[seconds: number]>();
  const controller = { mode: 'exterior' };
  const world = testWorld({
    played,
    player,
    departing: new Emitter(),
    clock: { ownMinutes: 0 },
    controller: controller as never,
    streamer: { current: { x: 0, y: 0 } },
    data: { maps: { getRegionIndex: () => 1, getRegion: () => null } },
    // The guard stops only a player who is outdoors in a town, so the stub needs a location type
    // that counts as one.
    townHere: () => ({ plan: { location: { mapTableData: { locationType: 0 } } } }) as never,
    playAt: () => {},
  });
  const removeAbsentFoes = vi.fn<Fights['removeAbsentFoes']>();
  const fights = { hunt: async () => {}, enemiesNearby: true, removeAbsentFoes };
  const law = new Law(world, fights as unknown as Fights, {} as PlayerLife, {} as Arena, { helpAllUp() {} });
  // The second answer is to run.
  const stop = registerPresenter(({ answer }) => {
    // Answering in a microtask lets the presenter return before the question is closed.
    queueMicrotask(() => answer(1));
    return true;
  });
  const guard = { flat: { archive: GUARD_ARCHIVE, record: 0, position: [0, 0, 0] }, position: [0, 0, 0] };
  expect(world.talk.begins.first(guard as never)).toBe(true);
  // The answer, the arrest and the promise of the hunt settle in microtasks, and this timer runs
  // after them. Until then no hunt is recorded, and the time emitted below would not count.
  await new Promise((done) => setTimeout(done));
  // Ten seconds are more than the six it takes to escape, but enemies nearby set the count back to
  // 0.
  played.emit(10);
  expect(removeAbsentFoes).not.toHaveBeenCalled();
  Object.assign(fights, { enemiesNearby: false });
  controller.mode = 'interior';
  // Now nobody is near, so this single step brings the count from 0 to 10 and ends the hunt.
  played.emit(10);
  // Law passes a filter rather than a list. Trying it on two owners shows that the watch leaves
  // while foes who belong to the place stay.
  const isGone = removeAbsentFoes.mock.lastCall?.[0];
  expect([isGone?.({ owner: 'watch' } as never), isGone?.({ owner: 'place' } as never)]).toEqual([
    true,
    false,
  ]);
  stop();
  law.end();
});

it.each([
  ['hears that they know their face', ['Theft'], [t('law.escaped')]],
  ['hears nothing of it if nobody is looking for them', [], []],
])('guards who hunt the player after loading give up, and the player %s', (_, charges, lines) => {
  const player = testCharacter();
  for (const crime of charges) charge(player, 1, crime);
  const played = new Emitter<[seconds: number]>();
  const world = testWorld({
    played,
    player,
    departing: new Emitter(),
    clock: { ownMinutes: 0 },
    controller: { mode: 'interior' } as never,
    streamer: { current: { x: 0, y: 0 } },
    data: { maps: { getRegionIndex: () => 1 } },
    townHere: () => null,
  });
  const removeAbsentFoes = vi.fn<Fights['removeAbsentFoes']>();
  // This guard stands in for a hunt restored from a save: Law is built without one and must pick
  // it up from the foes on the stage.
  const guard = { owner: 'watch', dead: false, ai: { ourSide: false } };
  const fights = { enemiesNearby: true, removeAbsentFoes, stage: { foes: [guard] } };
  const law = new Law(world, fights as unknown as Fights, {} as PlayerLife, {} as Arena, { helpAllUp() {} });
  const told: string[] = [];
  onTestFinished(onHudText((line) => told.push(line)));
  // Starts the count at 0 while the guard is still near; without this look there would be no hunt
  // to give up.
  played.emit(10);
  Object.assign(fights, { enemiesNearby: false, stage: { foes: [] } });
  // The first look reaches 10 seconds and ends the hunt. The other two find none, so the foes are
  // removed once and the line is not repeated.
  for (let look = 0; look < 3; look++) played.emit(10);
  expect(removeAbsentFoes).toHaveBeenCalledTimes(1);
  expect(told).toEqual(lines);
  law.end();
});

/** The law where the player stands. */
function lawIn(region: number | null, player: Entity, foes: readonly Partial<Foe>[] = []) {
  const world = testWorld({
    player,
    controller: { scene: { stage: { things: [] } } } as never,
    played: new Emitter(),
    departing: new Emitter(),
    clock: { ownMinutes: 0 },
    streamer: { current: { x: 0, y: 0 } },
    data: { maps: { getRegionIndex: () => region, getRegion: () => null } },
  });
  const fights = { stage: { foes } } as unknown as Fights;
  const law = new Law(world, fights, {} as PlayerLife, {} as Arena, { helpAllUp() {} });
  return { law, world };
}

it('at sea, the character sheet names no region without a law', () => {
  const player = testCharacter();
  const { law } = lawIn(null, player);
  // Without a region index Law falls back to the islands, which it leaves out as long as the
  // player has no record there.
  expect(law.lines()).toEqual([]);
  // The charge creates that record, and the islands then appear as the current region, listed
  // once.
  charge(player, ISLANDS, 'Theft');
  expect(law.lines()).toMatchObject([{ region: t('place.islands') }]);
  law.end();
});

it('a beast is charged only with crimes that need no witness', () => {
  const player = testCharacter();
  player.racialOverride = { kind: 'werewolf', fedAt: 0, transformed: true };
  const { law, world } = lawIn(1, player);
  // The transformed player is not recognised for the theft. The other two count as proven crimes,
  // which skip that test.
  for (const crime of ['Theft', 'Escape', 'LoanDefault']) world.events.crime.emit(crime, 1);
  expect(standingIn(player, 1).charges).toEqual(['Escape', 'LoanDefault']);
  law.end();
});

it.each([
  ['nobody', 100, ['Theft']],
  ['another guard', 10, ['Theft', 'Assault', 'Murder']],
])('a guard is killed, and %s has seen it', (_, metres, charges) => {
  const player = testCharacter();
  const dead = { owner: 'watch', dead: true, feet: [0, 0, 0] } as unknown as Foe;
  // The distance of the second guard decides the case: at 100 metres he does not see the death, at
  // 10 he does.
  const { law, world } = lawIn(1, player, [dead, { owner: 'watch', dead: false, feet: [metres, 0, 0] }]);
  // The assault must be on record before the death, because an unseen killing takes it back and
  // leaves the theft, while a seen one adds murder to both.
  for (const crime of ['Theft', 'Assault']) world.events.crime.emit(crime, 1);
  // The second argument says that the player did it; Law ignores other deaths of guards.
  world.events.foeDied.emit(dead, true, null);
  expect(standingIn(player, 1).charges).toEqual(charges);
  law.end();
});

it.each([
  ['the first blow at a guard who helps is an assault', false, ['Assault']],
  ['a giant may fight back when a guard attacks', true, []],
])('%s', (_, saved, charges) => {
  const player = testCharacter();
  // By the time of the event, the guard has already turned on the player.
  const guard = { owner: 'watch', dead: false, saved, ai: { ourSide: false } } as unknown as Foe;
  const { law, world } = lawIn(1, player, [guard]);
  // Law finds the guard by the identity of his ai object and does not read the amount lost. The
  // first blow already puts a charge on record, which keeps the next two from adding another.
  for (const lost of [0, 4, 4]) world.events.foeStruck.emit(guard.ai, lost);
  expect(standingIn(player, 1).charges).toEqual(charges);
  law.end();
});

it('the player is told once when a banishment is over', () => {
  const player = testCharacter();
  const played = new Emitter<[seconds: number]>();
  const clock = { ownMinutes: 1000 };
  const world = testWorld({
    player,
    played,
    clock,
    departing: new Emitter(),
    controller: { mode: 'interior' },
    streamer: { current: { x: 0, y: 0 } },
    data: { maps: { getRegionIndex: () => 1, getRegion: () => null } },
    townHere: () => null,
  });
  const law = new Law(world, {} as Fights, {} as PlayerLife, {} as Arena, { helpAllUp() {} });
  // The banishment is from the islands while the player stands in region 1, so the message must
  // name the region that readmits them, not the current one.
  settle(player, ISLANDS, { kind: 'guilty', gold: 0, days: 0, banished: true }, clock.ownMinutes);
  const told: string[] = [];
  onTestFinished(onHudText((line) => told.push(line)));
  played.emit(1);
  expect(told).toEqual([]);
  // Moves the clock by the whole days left, turned into minutes, to the point where the banishment
  // ends.
  clock.ownMinutes += banishedFor(player, ISLANDS, clock.ownMinutes) * MINUTES_PER_DAY;
  played.emit(1);
  // A second check at the same minute must stay silent, since the banishment has already been
  // ended.
  played.emit(1);
  expect(told).toEqual([t('law.readmitted', { region: t('place.islands') })]);
  law.end();
});

it('a player whom the watch has beaten comes out of the cell well', async () => {
  const player = testCharacter();
  charge(player, 1, 'Assault');
  player.health = 0;
  const clock = new WorldClock(0);
  const moveTo = vi.fn(async () => {});
  const world = testWorld({
    player,
    clock,
    moveTo,
    life: { over: false },
    sharesLand: false,
    played: new Emitter(),
    departing: new Emitter(),
    streamer: { current: { x: 0, y: 0 } },
    data: { maps: { getRegionIndex: () => 1, getRegion: () => null, placeOn: () => null } },
  });
  // If the player counted as down, Law would stop after the scene in the cell and never move them
  // out.
  world.combat.isPlayerDown.answer('fights', () => false);
  // Law steps in only when the last blow came from the watch; the other stubs are what it calls to
  // disarm the player.
  const fights = { lastStruckBy: { owner: 'watch' }, dismissWatch() {}, weapon: { arm: { sheathe() {} } } };
  const life = { catchUp() {} } as unknown as PlayerLife;
  // Without an arena here the sentence is served in the cell, which is where the player is healed.
  const arena = { daysOwed: 0, isHere: false } as Arena;
  const law = new Law(world, fights as unknown as Fights, life, arena, { helpAllUp() {} });
  // The answer comes at once, while the sentence runs on in the background. The move out of the
  // cell is its last step, so the test waits for that.
  expect(world.combat.savedFromDeath.first()).toBe(true);
  await vi.waitFor(() => expect(moveTo).toHaveBeenCalled());
  expect(player.health).toBe(player.maxHealth);
  law.end();
});

it('a banished player whom a guard sells a pardon is told that they may stay', async () => {
  const player = testCharacter();
  player.gold = 5000;
  settle(player, 1, { kind: 'guilty', gold: 0, days: 0, banished: true }, 0);
  const world = testWorld({
    player,
    played: new Emitter(),
    departing: new Emitter(),
    clock: { ownMinutes: MINUTES_PER_DAY },
    controller: { mode: 'exterior' },
    streamer: { current: { x: 0, y: 0 } },
    data: { maps: { getRegionIndex: () => 1, getRegion: () => null } },
    townHere: () => ({ plan: { location: { mapTableData: { locationType: 0 } } } }) as never,
    playAt: () => {},
  });
  const law = new Law(world, {} as Fights, {} as PlayerLife, {} as Arena, { helpAllUp() {} });
  const told: string[] = [];
  onTestFinished(onHudText((line) => told.push(line)));
  onTestFinished(
    registerPresenter(({ answer }) => {
      // The pardon is the first button only if the player can afford it, which is why they start
      // with 5000 gold.
      queueMicrotask(() => answer(0));
      return true;
    }),
  );
  world.talk.begins.first({ flat: { archive: GUARD_ARCHIVE, record: 0 }, position: [0, 0, 0] } as never);
  // The message follows the payment without a pause in between, so it has been shown once the gold
  // has dropped.
  await vi.waitFor(() => expect(player.gold).toBeLessThan(5000));
  expect(told).toEqual([t('law.readmitted', { region: t('pause.law.region', { i: 1 }) })]);
  law.end();
});
