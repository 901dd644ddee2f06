/*
 * Drives Revenants through the emitters of a stub world and checks what becomes of a foe that has
 * killed a companion. A foeDied event makes the record, played lets time pass, and left or
 * departing ends the visit. The stubbed fights supply the stage or the foe that a spawn delivers.
 * Revenants subscribes in its constructor, so each test creates it before emitting anything.
 * Spawning and recognising finish in microtasks, which is why some steps await resolved promises
 * before they look at the result.
 */
import { expect, onTestFinished, test, vi } from 'vitest';
import { FOE } from '../../core/codes/foes';
import { Emitter } from '../../core/emitter';
import { createFoe } from '../../rules/foes/createFoe';
import { recordRevenant } from '../../rules/foes/revenants';
import { testCharacter } from '../../rules/testCharacter';
import { testFight } from '../../scenes/foes/testFights';
import type { Scene } from '../../scenes/scene';
import { writeSetting } from '../../systems/settings/settings';
import { setLanguage } from '../../text/textManager';
import type { PartyMember } from '../../ui/hud/partyPanel';
import type { Fellow } from '../company/companion';
import { testWorld } from '../testWorld';
import type { Fights } from './fights';
import { Revenants } from './revenants';

// Vitest hoists this call above the imports, so revenants.ts gets the empty function as well and
// its messages need no HUD.
vi.mock('../../ui/hud/newsCard', () => ({ showNewsCard: () => {} }));

test.each([
  { ending: 'is killed at once', slain: 'now', defeated: true },
  { ending: 'is killed on a later visit', slain: 'later', defeated: true },
  { ending: 'surrenders and is spared', slain: 'spared', defeated: true },
  { ending: 'gets away', slain: '', defeated: false },
])(
  'a foe that kills two companions becomes one revenant, and one that kills a guard none; it $ending',
  async ({ slain, defeated }) => {
    const player = testCharacter();
    const played = new Emitter<[number]>();
    const left = new Emitter<[Scene]>();
    const world = testWorld({
      player,
      controller: { mode: 'exterior', entered: new Emitter(), left },
      played,
      departing: new Emitter(),
      clock: { ownMinutes: 0 },
    });
    const { foeDied } = world.events;
    const { add, stage } = testFight();
    new Revenants(world, { stage, peopled: Promise.resolve() } as unknown as Fights, { lost: new Emitter() });
    // One killer and two victims: the expected array has a single entry, so a second record for
    // the same orc would fail the test.
    const [orc, ...friends] = [add(FOE.Orc, 0, 5), add(FOE.Knight, 1, 5), add(FOE.Knight, 2, 5)];
    const guard = add(FOE.Knight, 3, 5);
    // The guard is on our side but keeps the name of its kind, so #fallen returns before it
    // records the spider.
    guard.ai.ourSide = true;
    foeDied.emit(guard, false, add(FOE.Spider, 4, 5));
    // The first death creates the record. The second finds the orc in #known and hands that record
    // to recordRevenant instead of starting another.
    for (const friend of friends) {
      friend.ai.ourSide = true;
      friend.entity.name = 'Bryn';
      foeDied.emit(friend, false, orc!);
    }
    if (slain === 'now') foeDied.emit(orc!, true, null);
    // The handler of left marks foes that have yielded as defeated before it clears #known, so the
    // stance must be set before the emit below.
    if (slain === 'spared') orc!.stance = 'leaves';
    left.emit({} as Scene);
    if (slain === 'later') {
      const again = add(FOE.Orc, 0, 5);
      // A copy, as after loading a save: #recognise compares felled and felledAt, not object
      // identity.
      again.entity.revenants = structuredClone(orc!.entity.revenants!);
      // Leaving has cleared #known. This first update finds a stage not searched yet and queues
      // #recognise behind peopled.
      played.emit(1);
      // One turn is enough, because peopled is already resolved and its callback was queued before
      // this await. Without it the death below would meet an unknown foe and the record would stay
      // undefeated.
      await Promise.resolve();
      foeDied.emit(again, true, null);
    }
    expect(player.revenants).toMatchObject([{ mobileType: FOE.Orc, defeated }]);
    // It must not wait in its old place as well.
    expect(orc!.saved).toBe(false);
  },
);

test('a foe is the slayer of a companion only if nobody has helped them up', async () => {
  const table = new Map([
    [`foe.${FOE.Orc}.name`, 'Ork'],
    ['revenant.name', '{kind}, Bezwinger von {ally}'],
  ]);
  setLanguage('de', { table });
  onTestFinished(() => setLanguage('en'));
  writeSetting('Gameplay', 'Revenants', true);
  // Fixes the random draws, so that the outcome does not change from run to run.
  vi.spyOn(Math, 'random').mockReturnValue(0);
  const player = testCharacter();
  const played = new Emitter<[number]>();
  const clock = { ownMinutes: 0 };
  const world = testWorld({
    player,
    played,
    clock,
    body: { pos: [10, 0, 10] },
    streamer: { pixelAt: () => ({ x: 5, y: 5 }) },
    townOn: () => null,
    controller: { mode: 'exterior', entered: new Emitter(), left: new Emitter() },
    departing: new Emitter(),
    // No daylight: #update passes isDay only for values above 0.5.
    daylight: () => 0,
  });
  const { add } = testFight();
  const [orc, bryn, revenant] = [add(FOE.Orc, 0, 5), add(FOE.Knight, 1, 5), add(FOE.Orc, 9, 9)];
  const lost = new Emitter<[Fellow]>();
  world.combat.isPlayerDown.answer('fights', () => false);
  // There is no stage here, so #update skips the search and #withdrawOutrun leaves the revenant
  // alone. Both returns get the same foe object.
  const fights = { enemiesNearby: false, spawnChallenger: async () => revenant } as unknown as Fights;
  new Revenants(world, fights, { lost });
  // Bryn is still listed in the party when the death is reported, so #fallen sets lives on the new
  // record.
  world.hud.party.answer('company', () => [{ name: 'Bryn' } as PartyMember]);
  bryn.ai.ourSide = true;
  bryn.entity.name = 'Bryn';
  world.events.foeDied.emit(bryn, false, orc);
  const nameOnReturn = async () => {
    clock.ownMinutes += 1e4;
    // 60 seconds use up the 20 of the check interval, so a single emit runs the full check.
    played.emit(60);
    // Two turns: one for the catch attached to the spawn promise, one for the await in #spawn.
    // Only then is the foe named.
    await Promise.resolve();
    await Promise.resolve();
    // Withdraws the revenant, so that the next call can send it out again.
    world.departing.emit();
    return revenant.entity.name;
  };
  // Friends may play in another language.
  expect(await nameOnReturn()).toBe('Orc');
  // Deletes lives from the records whose felled is Bryn. The next spawn therefore replaces the
  // foe's own name, which the first one left untouched.
  lost.emit({ name: 'Bryn' } as Fellow);
  expect(await nameOnReturn()).toBe('Ork, Bezwinger von Bryn');
  vi.restoreAllMocks();
});

/** A player in the open at night, with a revenant that is due. */
function outdoors(town: unknown = null) {
  vi.spyOn(Math, 'random').mockReturnValue(0);
  const player = testCharacter();
  const orc = { entity: createFoe(FOE.Orc, 3), dead: false, yielded: false };
  // Recorded at minute 0, while the clock below reads 10,000, which makes it due.
  const revenant = recordRevenant(player, orc, { name: 'Bryn' }, null, { now: 0 })!;
  const played = new Emitter<[number]>();
  const world = testWorld({
    player,
    played,
    body: { pos: [10, 0, 10] },
    streamer: { pixelAt: () => ({ x: 5, y: 5 }) },
    townOn: () => town as never,
    controller: { mode: 'exterior', entered: new Emitter(), left: new Emitter() },
    departing: new Emitter(),
    clock: { ownMinutes: 1e4 },
    daylight: () => 0,
  });
  world.combat.isPlayerDown.answer('fights', () => false);
  return { world, played, revenant };
}

// The town's corner is at the origin and the player stands at [10, 0, 10], so the second case is
// within its only block. The third differs from the first just in the setting.
test.each([
  { place: 'the open land', town: null, on: true, comes: true },
  {
    place: 'a town',
    town: { corner: [0, 0, 0], plan: { blocks: [{ x: 0, z: 0 }] } },
    on: true,
    comes: false,
  },
  { place: 'the open land', town: null, on: false, comes: false },
])('a revenant that is due comes to the player in $place, if switched on ($on): $comes', (given) => {
  const { town, on, comes } = given;
  writeSetting('Gameplay', 'Revenants', on);
  const { world, played } = outdoors(town);
  // Returning null ends #spawn early with a withdrawal. The test needs only the call itself.
  const challenge = vi.fn(async () => null);
  const fights = { enemiesNearby: false, spawnChallenger: challenge } as unknown as Fights;
  new Revenants(world, fights, { lost: new Emitter() });
  played.emit(60);
  // No await is needed: #spawn runs synchronously up to its first await, and spawnChallenger is
  // called before that.
  expect(challenge.mock.calls.length > 0).toBe(comes);
  vi.restoreAllMocks();
});

test('a revenant that the player has outrun comes back another day', async () => {
  writeSetting('Gameplay', 'Revenants', true);
  const { world, played, revenant } = outdoors();
  const { add, stage } = testFight();
  const orc = add(FOE.Orc, 9, 9);
  const fights = {
    stage,
    peopled: Promise.resolve(),
    enemiesNearby: false,
    spawnChallenger: async () => orc,
  };
  new Revenants(world, fights as unknown as Fights, { lost: new Emitter() });
  played.emit(60);
  await Promise.resolve();
  await Promise.resolve();
  expect(revenant.out).toBe(true);
  // Taken off the stage without a foeDied event, which is how #withdrawOutrun tells an outrun foe
  // from a dead one.
  stage.remove(orc);
  // The clock has not moved since the first check, so the check that withdraws the revenant does
  // not send it straight out again.
  played.emit(60);
  expect(revenant).toMatchObject({ out: false, defeated: false });
  vi.restoreAllMocks();
});
