/*
 * Drives a real `ShipWorld` through `update` in small time steps, with the fleet, desk, clock and
 * renderer replaced by stubs. `atSea` builds that world and hands back the objects behind the
 * stubs, so a test can move the player's boat, protect the coast or change the hour between two
 * calls of `pass`. Saving is tested by feeding what one sea wrote to a second one, or back to
 * itself. Results are read from the ships, the collected messages and the desk's spies.
 */
import { expect, it, onTestFinished, vi } from 'vitest';
import { Emitter } from '../../../core/emitter';
import { readStrict } from '../../../core/schema';
import type { MutableVec3 } from '../../../core/units';
import { HULLS } from '../../../life/sea/hulls';
import { SEA_SHIPS } from '../../../life/sea/ships';
import { Things } from '../../../scenes/things';
import { onHudText } from '../../../ui/notify';
import { testWorld } from '../../testWorld';
import { type Boat, launch } from '../boat';
import type { Fleet } from '../fleet';
import type { PrivateerDesk } from '../harbour/privateerDesk';
import type { Helm } from '../helm';
import { ShipWorld } from './shipWorld';
import { SAVED_CRATE } from './wrecks';

/** The player's boat at sea, with a contract's cargo that pirates want. */
function atSea() {
  const own = launch(1, HULLS.find(({ name }) => name === 'Large Boat')!, { x: 0, z: 0, yaw: 0 });
  own.crew = 6;
  const away = ({ x, z }: Boat) => Math.hypot(x - own.x, z - own.z);
  const fleet = {
    boats: [own],
    heldStill: new Set<Boat>(),
    wind: { yaw: 0, speed: 6 },
    bursts: { show: () => {} },
    playersBoat: () => own,
    underfoot: () => null,
    distanceTo: away,
    placeBeside: (east: number, north: number) => [own.x + east, own.z + north],
    bearingToPlayer: ({ x, z }: Boat) => Math.atan2(own.x - x, own.z - z),
    scenePoint: (x: number, y: number, z: number) => [x, y, z],
    // No place is ever blocked, so `spawnShip` cannot return null and the ambush succeeds at its
    // first angle.
    obstacle: () => null,
    freeUid: (from: number) => from,
    isInScene: () => true,
    inSight: () => [own],
    addStranger: () => {},
    removeStranger: () => {},
  };
  const renderer = {
    createBillboardBatch: () => ({ positions: [[0, 0, 0] as MutableVec3], release: () => {} }),
  };
  const clock = { hour: 12, ownMinutes: 600 };
  const world = testWorld({
    played: new Emitter(),
    departing: new Emitter(),
    clock,
    controller: {
      mode: 'exterior',
      scene: { stage: { art: { showArchives: async () => {} }, things: new Things() } },
    },
    streamer: { current: { x: 430, y: 190 } },
    control: { shake: () => {} },
    playAt: () => {},
    renderer,
  });
  // `ShipWorld` sets `tried` once the pirate has appeared. `contractToRaid` then returns null, so
  // no second ambush follows.
  const contract = { tried: false };
  const port = { isProtected: false };
  const desk = {
    escorted: [],
    hunted: [],
    contractToRaid: () => (contract.tried ? null : contract),
    failEscort: () => {},
    recordHarm: () => {},
    recordVictory: vi.fn(),
    recordFriendsVictory: vi.fn(),
    notorietyOf: () => 0,
    ports: { all: new Map(), isProtected: () => port.isProtected },
  };
  const told: string[] = [];
  onTestFinished(onHudText((line) => told.push(line)));
  const ships = new ShipWorld(
    world,
    fleet as unknown as Fleet,
    { resetTimeStep: () => {} } as unknown as Helm,
    desk as unknown as PrivateerDesk,
  );
  // `pass(0.1)` is exactly one update. `pass(5)` is 50, enough for the first spawn after 4
  // seconds, while the next attempt is 25 seconds later.
  const pass = (seconds: number) => {
    for (let moment = 0; moment < seconds * 10; moment++) ships.update(0.1);
  };
  return { own, ships, port, contract, told, pass, desk, clock };
}

it('a boat with a cargo meets a pirate, who boards her if the player does nothing', () => {
  const { ships, contract, told, pass } = atSea();
  const boards = vi.fn();
  ships.boards = boards;
  pass(5);
  const [robber] = ships.ships;
  expect(robber).toMatchObject({ waylays: true, chases: true, mood: 'free' });
  expect(robber!.boat.hull.name).toBe('Large Boat');
  expect(contract.tried).toBe(true);
  // The ambush message is the first one, because `#spawn` runs before the ships are updated and
  // identified.
  expect(told[0]).toContain(`The ${robber!.record.name} heaves in sight`);
  pass(120);
  expect(boards).toHaveBeenCalledWith(robber);
});

type Sea = ReturnType<typeof atSea>;

it.each<readonly [string, (sea: Sea) => void]>([
  [
    'outrun',
    ({ own, pass }) => {
      // She appeared 330 m away at 0.7 radians off the bow, about 213 m aside and 252 m ahead. The
      // jump makes that roughly 686 m: beyond the 520 m at which ships attack, but short of the
      // 880 m at which she would be removed.
      own.z -= 400;
      pass(1);
    },
  ],
  [
    'under the guns of a port',
    ({ port, pass }) => {
      port.isProtected = true;
      pass(1);
    },
  ],
  [
    'kept at a distance for long enough',
    ({ own, ships, pass }) => {
      // Putting the boat back to 320 m each second cancels what she has gained, so `nearest` soon
      // stops shrinking and the 75 second timeout falls within these 90. The gap must stay beyond
      // firing distance, which would restart the timer.
      for (let second = 0; second < 90; second++) {
        own.z = ships.ships[0]!.boat.z - 320;
        own.x = ships.ships[0]!.boat.x;
        // Other ships could take over the chase.
        ships.ships.splice(1);
        pass(1);
      }
    },
  ],
])('a pirate gives up the chase for good: %s', (_, flee) => {
  const sea = atSea();
  const { own, ships, port, told, pass } = sea;
  pass(5);
  const [robber] = ships.ships;
  flee(sea);
  expect(robber).toMatchObject({ chases: false, mood: 'done' });
  expect(told.at(-1)).toBe(`The ${robber!.record.name} gives up the chase.`);
  // Back within reach and without the port's protection, she would be hostile again if her mood
  // were not `done`.
  own.z = robber!.boat.z - 100;
  port.isProtected = false;
  pass(2);
  expect(robber!.chases).toBe(false);
});

it('crates of a sunk ship float on after loading, and not for longer', () => {
  const { own, ships, pass } = atSea();
  own.hold['Wool'] = 9;
  ships.wrecks.sink(own);
  pass(200);
  const { crates } = ships.wrecks;
  expect(crates).toMatchObject([{ good: 'Wool', pieces: 4 }]);
  const later = atSea();
  // Each crate passes through its saved form, as in a real load. With the 200 seconds before it,
  // the checks below fall at 230 seconds, still afloat, and 250, gone.
  for (const crate of crates) later.ships.wrecks.float(readStrict(SAVED_CRATE, crate)!);
  later.pass(30);
  expect(later.ships.wrecks.crates).toHaveLength(1);
  later.pass(20);
  expect(later.ships.wrecks.crates).toEqual([]);
});

it('a ship that burns down after loading is still the victory of the player who hit her', () => {
  const { own, ships, pass } = atSea();
  pass(5);
  const [robber] = ships.ships;
  robber!.lastHitBy = own;
  const later = atSea();
  // The save holds the uid of the boat that hit her. The second sea launches its own boat with the
  // same uid 1, so `shipOf` finds that one.
  later.ships.section.load(ships.section.write());
  later.ships.ships[0]!.boat.condition.hull = 0;
  later.pass(0.1);
  expect(later.desk.recordVictory).toHaveBeenCalledOnce();
});

it('the lantern of a ship is lit at night only', () => {
  const { ships, pass, clock } = atSea();
  const ship = ships.spawnShip(SEA_SHIPS[0]!);
  const isLitAt = (hour: number) => {
    clock.hour = hour;
    // Lanterns are set when a ship looks around, every 0.7 seconds, so a shorter pass could miss
    // the change.
    pass(1);
    return ship!.boat.lit;
  };
  expect([12, 22, 9].map(isLitAt)).toEqual([false, true, false]);
});

it('loaded ships replace those at sea', () => {
  const { ships, pass } = atSea();
  pass(5);
  const { section } = ships;
  // Loading empties and refills the same array, so the count is copied first.
  const { length } = ships.ships;
  section.load(section.write());
  expect([length > 0, ships.ships.length]).toEqual([true, length]);
});

it('two friends who escort the same ship both arrive with her, although only one of their games sails her', () => {
  const { ships } = atSea();
  const { name } = SEA_SHIPS[0]!;
  const isThere = () => ships.isNear(name, 600);
  expect(isThere()).toBe(false);
  // Names from other games count without a distance check.
  ships.shipsOfOthers = () => [name];
  expect(isThere()).toBe(true);
});

it('a ship that a friend has sunk counts for the player who hunts her, but does not anger her crown', () => {
  const { desk, ships, pass } = atSea();
  pass(5);
  const [ship] = ships.ships;
  // This boat is not in `fleet.boats`, so `#onSunk` records the friend's victory and returns
  // before the harm to a crown and the player's own victory.
  const friends = launch(9, ship!.boat.hull, { x: 0, z: 0, yaw: 0 });
  ships.isFriends = (boat) => boat === friends;
  ship!.lastHitBy = friends;
  ship!.boat.condition.hull = 0;
  pass(0.1);
  expect(desk.recordFriendsVictory).toHaveBeenCalledWith(ship!.record.name);
  expect(desk.recordVictory).not.toHaveBeenCalled();
});
