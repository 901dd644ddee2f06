import { expect, it, vi } from 'vitest';
import { Emitter } from '../../core/emitter';
import { makeByName } from '../../rules/items/makeItem';
import { createLycanthropyCurse, morphSelf } from '../../rules/magic/lycanthropy';
import { command, deploy, stable } from '../../rules/property/transport';
import { testCharacter } from '../../rules/testCharacter';
import type { Scene } from '../../scenes/scene';
import { writeSetting } from '../../systems/settings/settings';
import type { Fights } from '../fights/fights';
import { testWorld } from '../testWorld';
import { Riding } from './riding';

/** Metres that a horse without a driver pulls the wagon in each frame. */
const pulled = vi.hoisted(() => ({ metres: 0 }));
/** Metres from the player to wherever horse and wagon are. */
const team = vi.hoisted(() => ({
  away: 5,
  room: null as { x: number; z: number; yaw: number } | null,
  /** Null while the wagon is not shown. */
  wagonPlace: null as { x: number; z: number; yaw: number } | null,
}));
// vitest moves this call above the imports, which is why the values that it reads come from
// `vi.hoisted`.
vi.mock('./team', () => ({
  Team: class {
    /**
     * `Riding` takes the result as the metres that the wagon has rolled, unless the player drives
     * it.
     */
    update = () => pulled.metres;
    distanceTo = () => team.away;
    horseDistance = null;
    get wagonPlace() {
      return team.wagonPlace;
    }
    /**
     * With null, `Riding` looks for a place beside the player itself.
     */
    findRoom = () => team.room;
    hide() {}
    /**
     * World and scene coordinates are the same here, so a test can compare the record with the
     * numbers of `room` directly.
     */
    toWorld = (x: number, z: number) => [x, z];
    isDeep = () => false;
  },
}));
vi.mock('../../ui/home/breathBar', () => ({
  BreathBar: class {
    show() {}
  },
}));

/**
 * Gives a player on foot outdoors who owns a horse and a cart. `state` replaces or adds fields of
 * the body, such as its velocity.
 */
function setUp(state = {}) {
  const player = testCharacter({ items: [makeByName('Horse'), makeByName('Cart')] });
  const played = new Emitter<[number]>();
  const world = testWorld({
    player,
    played,
    body: {
      pos: [0, 0, 0],
      velocity: [0, 0, 0],
      grounded: true,
      // Together with a ray that hits nothing, this makes every place beside the player free.
      hasRoom: () => true,
      collider: { raycast: () => Infinity },
      groundKey: 'road',
      ...state,
    },
    clock: { ownMinutes: 0 },
    control: { camera: { yaw: 0 }, canRun: true, sitter: { standUp() {} }, climber: { hanging: false } },
    controller: { mode: 'exterior', entered: new Emitter(), outsidePosition: [0, 0, 0], inner: null },
    departing: new Emitter(),
    arrived: new Emitter(),
    drawing: new Emitter(),
    playAt: () => {},
    freeGround: (x, z) => [x, 0, z],
  });
  world.mount.stepsHeard.answer('journey', () => false);
  const riding = new Riding(world, {} as Fights, {} as HTMLElement);
  // The horse and the wagon are new.
  played.emit(1);
  return { player, played, world, riding };
}

it.each([
  { state: 'that walks', stays: true },
  { state: 'that swims', isPlayerSwimming: true, stays: false },
  { state: 'whom a potion lifts', levitating: true, stays: false },
  { state: 'whom the moon turns into a beast', isBeast: true, stays: false },
])('a rider $state stays in the saddle: $stays', ({ isBeast = false, stays, ...state }) => {
  const { player, played, riding } = setUp(state);
  if (isBeast) {
    createLycanthropyCurse(player, 'werewolf', 0);
    morphSelf(player, 0, true);
  }
  // Set directly, because `take` would refuse to mount for a beast or a floating player, and the
  // test is about those who are already riding.
  riding.transport = 'Horse';
  // A tenth of a second is enough: the reasons for getting off are looked at in each frame, not
  // only in the check every half second.
  played.emit(0.1);
  expect(riding.transport === 'Horse').toBe(stays);
});

it.each([
  { wagon: 'that the player drives', transport: 'Cart', metres: 0, wears: true },
  { wagon: 'that follows with its horse', transport: 'Foot', metres: 5, wears: true },
  { wagon: 'that stands', transport: 'Foot', metres: 0, wears: false },
] as const)('a wagon $wagon wears: $wears', ({ transport, metres, wears }) => {
  // Set before `setUp`, which already lets one second pass.
  pulled.metres = metres;
  const { player, played, riding } = setUp({ velocity: [0, 0, 5] });
  riding.transport = transport;
  // At 5 m/s the driver covers 5 m in this second. The wagon that follows gets its 5 m from
  // `pulled`, and the one that stands gets none, although the player moves just as fast.
  played.emit(1);
  expect(player.upkeep!.wear > 0).toBe(wears);
  pulled.metres = 0;
});

it('a worn wagon slows journeys; a broken one stays behind, and its horse follows alone', () => {
  writeSetting('World', 'WagonUpkeep', 'hard');
  const { player, played, world, riding } = setUp();
  // The horse has to be hitched and to follow: otherwise the pace would not count the wagon, and a
  // broken one would not be unhitched in the check.
  deploy(riding.record, 7, 8, 0, 'HitchedToWagon');
  command(riding.record, true);
  const paceWith = (wear: number) => {
    player.upkeep = { fedAt: 0, bond: 0, wear };
    return world.mount.journeyPace();
  };
  expect(paceWith(90)).toBeLessThan(paceWith(30));
  // Under the hard rule, this much wear counts as broken. The next second reaches the half-second
  // check, which lets the horse go on alone and leaves the wagon at 7.
  player.upkeep!.wear = 100;
  played.emit(1);
  expect(riding.record).toMatchObject({ Mode: 'Deployed', WorldX: 7, HorseMode: 'FollowingPlayer' });
  writeSetting('World', 'WagonUpkeep', 'boons');
});

it('a horse stays in its stable when its owner buys a wagon', () => {
  const { player, played, riding } = setUp();
  // Without the cart for one second, so that the check sees a player who owns only a horse before
  // the purchase.
  player.items = [makeByName('Horse')];
  played.emit(1);
  stable(riding.record, 500, 600, false);
  player.items.push(makeByName('Cart'));
  played.emit(1);
  expect(riding.record).toMatchObject({ Mode: 'Deployed', HorseStabled: true, HorseWorldX: 500 });
});

it('a driver who goes on with the horse alone leaves the wagon behind', () => {
  const { riding } = setUp();
  const modes = (['Cart', 'Horse'] as const).map((transport) => {
    riding.take(transport);
    return riding.record.Mode;
  });
  expect(modes).toEqual(['FollowingPlayer', 'Deployed']);
});

it.each([
  { when: 'at once', loads: false },
  { when: 'after saving and loading there', loads: true },
])('a driver who leaves a house $when finds horse and wagon where there is room', ({ loads }) => {
  const games = [setUp(), setUp()] as const;
  const go = ({ world: { controller } }: (typeof games)[0], mode: 'interior' | 'exterior') => {
    // Set before `entered` is emitted, because `Riding` reads the controller while it handles that
    // event.
    Object.assign(controller, { mode, inner: mode === 'interior' ? {} : null });
    controller.entered.emit({ mode } as Scene);
  };
  const [before] = games;
  before.riding.take('Cart');
  // `wagonPlace` must not be used when the player goes in, since it would leave the wagon where
  // they come out. `room` counts only once they are outside again, which gives 5 and 6.
  Object.assign(team, { wagonPlace: { x: 0, z: -3.4, yaw: 0 }, room: { x: 5, z: 6, yaw: 0 } });
  go(before, 'interior');
  const after = loads ? games[1] : before;
  // The second game knows that the wagon still lacks a place only from the saved section.
  if (loads) after.riding.section.load(before.riding.section.write());
  go(after, 'exterior');
  expect(after.riding.record).toMatchObject({
    HorseMode: 'HitchedToWagon',
    Mode: 'Deployed',
    WorldX: 5,
    WorldZ: 6,
  });
  Object.assign(team, { wagonPlace: null, room: null });
});

it('a driver who gives the wagon away gets off, and keeps the horse', () => {
  const { player, played, riding } = setUp();
  riding.take('Cart');
  player.items = [makeByName('Horse')];
  // Getting off first leaves the horse hitched; within the same second it ends up loose, as the
  // wagon is no longer theirs.
  played.emit(1);
  expect([riding.transport, riding.record.HorseMode]).toEqual(['Foot', 'LooseStationary']);
});

it('horse and wagon are with a player who drives them or has told them to follow', () => {
  const { world, riding } = setUp();
  // The deeds build on each other in this order: the horse is still hitched after the player gets
  // off, so telling it to follow brings the wagon too.
  const deeds = [() => riding.take('Cart'), () => riding.take('Foot'), () => command(riding.record, true)];
  const isWith = deeds.map((deed) => {
    deed();
    return world.mount.isWith();
  });
  const [both, neither] = [true, false].map((one) => ({ horse: one, wagon: one }));
  expect(isWith).toEqual([both, neither, both]);
});

it('a wagon comes with its horse when it is called, also if houses are in their way', () => {
  const { played, riding } = setUp();
  deploy(riding.record, 900, 900, 0, 'HitchedToWagon');
  // Stays at 45 m however much time passes, as if the team could get no closer on its own.
  team.away = 45;
  riding.call();
  for (let seconds = 0; seconds < 15; seconds++) played.emit(1);
  team.away = 5;
  expect(riding.record).toMatchObject({ Mode: 'Deployed', HorseMode: 'HitchedToWagon' });
});
