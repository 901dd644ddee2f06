import { expect, test, vi } from 'vitest';
import type { Leader } from '../../combat/battlefield';
import { WorldClock } from '../../core/clock';
import { Emitter } from '../../core/emitter';
import type { MutableVec3 } from '../../core/units';
import { testRoad } from '../../life/roads/testRoad';
import { type Road, tripsOn, WAYFARER_SPEED, walkedBy } from '../../life/roads/wayfarers';
import { testCharacter } from '../../rules/testCharacter';
import type { FoeEntry } from '../../scenes/foes/foe';
import type { StandingPerson } from '../../scenes/scene';
import type { Thing } from '../../scenes/things';
import { t } from '../../text/textManager';
import type { Fights } from '../fights/fights';
import { testWorld } from '../testWorld';
import { Wayfarers } from './wayfarers';

const TOWN = 9000;
/**
 * Hoisted because the mock factories below run before the rest of the module. The array is filled
 * afterwards, since `testRoad` is an import, and `near` reads it only when called.
 */
const road = vi.hoisted(() => ({ near: [] as Road[] }));
road.near.push({ ...testRoad(TOWN), yard: TOWN - 100 });
vi.mock('./roadsAround', () => ({
  RoadsAround: class {
    near = () => road.near;
  },
}));
vi.mock('./roadRemains', () => ({
  RoadRemains: class {
    update() {}
    remove() {}
    reportTaken() {}
  },
}));
vi.mock('./merchantCart', () => ({ MerchantCart: { load: async () => null } }));
vi.mock('./hirers', () => ({ askForPeople: () => [], askWhoPays: () => [] }));
vi.mock('../openGround', () => ({ roadHeight: () => 0 }));
// Ends each encounter early, so no greeting or robbery disturbs the walk.
vi.mock('../inReach', () => ({ canBeMet: () => false }));

/** A game whose player follows the travellers along the road. */
function start(clock: WorldClock, x: number) {
  const walkers: { readonly feet: MutableVec3; readonly leader: Leader | null }[] = [];
  const things: Thing[] = [];
  const stage = {
    prepare: async () => {},
    life: { over: false },
    stage: { art: { showArchives: async () => {} }, things: { add: (thing: Thing) => things.push(thing) } },
    waterAt: () => null,
    add: (_: unknown, { feet, yaw }: FoeEntry) => {
      const at: MutableVec3 = [...feet];
      const foe = { feet: at, shown: at, yaw, dead: false, ai: { target: null }, leader: null };
      walkers.push(foe);
      return foe;
    },
  };
  // One array serves as the body's position and as `outsidePosition`, so moving the player changes
  // both.
  const pos: MutableVec3 = [x, 0, 0];
  const played = new Emitter<[number]>();
  let met: StandingPerson | null = null;
  const pixel = { x: 1, y: 0 };
  const world = testWorld({
    player: testCharacter({ gold: 0 }),
    clock,
    played,
    departing: new Emitter(),
    body: { pos },
    controller: { mode: 'exterior', left: new Emitter(), outsidePosition: pos, scene: {} },
    streamer: {
      current: pixel,
      pixelAt: () => pixel,
      // Puts the world's corner at the scene's origin, so that places on the road are scene
      // positions too.
      pixelTranslation: () => [0, 0, 0],
      isReadyAt: () => true,
    },
    townOn: () => null,
    location: () => null,
    climateHere: () => 231,
    minutes: () => clock.worldMinutes,
    talkTo: (person: StandingPerson) => {
      met = person;
    },
  } as never);
  const fights = { stage } as unknown as Fights;
  const { section } = new Wayfarers(
    world,
    fights,
    {} as never,
    {} as never,
    { light: () => () => {} } as never,
  );
  return {
    section,
    pos,
    player: world.player,
    guarded: () => world.journeys.guarded.first(),
    // Stops early once the player has been paid. The await lets parties that are being added get
    // further between two seconds. Walkers without a leader stay put; the others approach theirs
    // by at most `WAYFARER_SPEED`. The player then stands 12 metres behind the last walker, the
    // distance that `Wayfarers` expects of a guard.
    async walk(seconds: number) {
      for (let second = 0; second < seconds && world.player.gold === 0; second++) {
        clock.tick(1);
        played.emit(1);
        await Promise.resolve();
        for (const { feet, leader } of walkers)
          feet[0] += Math.min(WAYFARER_SPEED, (leader?.feet[0] ?? feet[0]) - feet[0]);
        if (walkers.length > 0) pos[0] = Math.min(...walkers.map(({ feet }) => feet[0])) - 12;
      }
    },
    offerToGuard() {
      things[0]?.use();
      const topics = world.talk.topics.all(met!).flat();
      topics.find(({ label }) => label === t('road.guard'))?.answer?.('normal');
    },
  };
}

test('merchants whose guard has slept by their fire are still there after loading, and pay at the town', async () => {
  const clock = new WorldClock(100 * 1440 + 17 * 60);
  const walked = () => {
    const trip = tripsOn(road.near[0]!, clock.worldMinutes).find(({ row }) => row.key === 'merchants');
    return trip ? walkedBy(trip, clock.worldMinutes) : TOWN;
  };
  // Whole days keep the hour at 17:00. A day without merchants counts as `TOWN`, so the search
  // goes on until some have walked 2000 metres or less.
  while (walked() > 2000) clock.advance(1440);
  const before = start(clock, walked());
  await before.walk(5);
  before.offerToGuard();
  await before.walk(4 * 300);
  // From nine in the evening to seven in the morning.
  clock.advance(600);
  await before.walk(300);
  const after = start(clock, before.pos[0]);
  // Passes through JSON as a save would, so the new game must find the trip again by its key and
  // take over the delay from the saved `setsOut`.
  after.section.load(JSON.parse(JSON.stringify(before.section.write())));
  // An upper limit, as the walk ends with the pay.
  await after.walk(20_000);
  expect(after.player.gold).toBeGreaterThan(0);
  expect(after.pos[0]).toBeGreaterThan(TOWN - 150);
});

test.each([
  { metres: 8, rests: true },
  { metres: 60, rests: false },
])('a guard $metres metres behind merchants who camp rests with them: $rests', async ({ metres, rests }) => {
  const clock = new WorldClock(100 * 1440 + 22 * 60);
  const merchants = () =>
    tripsOn(road.near[0]!, clock.worldMinutes).find(({ row }) => row.key === 'merchants');
  while (!merchants()) clock.advance(1440);
  const game = start(clock, walkedBy(merchants()!, clock.worldMinutes));
  await game.walk(5);
  game.offerToGuard();
  // The walk left the player 12 metres behind, so this makes it `metres`: 8 moves them 4 forward,
  // 60 moves them 48 back. At 8 their share of speed falls below that of a guard in place, so they
  // rest; at 60 it is clamped to 1, so they catch up first.
  game.pos[0] += 12 - metres;
  expect(game.guarded()?.rests).toBe(rests);
});
