/*
 * Plays the gathering mini-games with scripted hands and checks how they end, then checks where
 * nodes are placed and how materials move between bag, pack, Stores, saves and writs. The hands
 * read what a game shows through its view and answer with input for the next step, so they react
 * to the screen as a player would. Placement tests compare two runs that differ in one condition,
 * and first make sure that the area is not empty without it. Material tests follow exact counts
 * through each move, because gathered pieces must stay apart from others on the way to a writ.
 */
import { describe, expect, it } from 'vitest';
import { GROUND } from '../../core/codes/ground';
import { CLIMATE, type Climate } from '../../core/codes/places';
import { HEIGHT_COUNT } from '../../core/groundGrid';
import { seededRandom } from '../../core/random';
import { MAP_PIXEL_METRES } from '../../core/units';
import { SURFACE_SIDE } from '../../land/ground/ground';
import { makeItem } from '../items/makeItem';
import { templateNamed, templateOf } from '../items/templates';
import { testCharacter } from '../testCharacter';
import { readHoldRecord } from './holdRecord';
import { SECONDS_PER_BLOW } from './minigames/blows';
import { Chisel, LINES } from './minigames/chisel';
import { Chop } from './minigames/chop';
import type { Mark, MiniGame, MiniGameInput } from './minigames/minigame';
import { Net } from './minigames/net';
import { Plane } from './minigames/plane';
import { Steady } from './minigames/steady';
import { Strike } from './minigames/strike';
import { Timing } from './minigames/timing';
import { Trace } from './minigames/trace';
import { placeNodes } from './nodePlaces';
import { NODES, nodeRefusal, nodesOn, yieldOf } from './nodes';
import {
  allOf,
  BAG_CAPACITY,
  gatheredInPack,
  heldOn,
  inPack,
  piecesOn,
  put,
  STORES_CAPACITY,
  sendToStores,
  storeAll,
  stow,
  takeFromStores,
  unpack,
} from './stores';
import { newWork, readWork, writeWork } from './workRecord';
import { deliver, type Writ, workPosted } from './writs';

/**
 * Seconds that pass in each step, so 30 steps make one second of play.
 */
const TICK = 1 / 30;
/**
 * With every climate allowed, the region does not narrow down which writs can be posted.
 */
const LAND = Object.values(CLIMATE);
/**
 * Asked before each step with the game as it stands. It returns only the inputs that differ from
 * an idle hand.
 */
type Player = (work: MiniGame) => Partial<MiniGameInput>;

/** Plays a mini-game to its end; null if it does not end within two minutes. */
function play(work: MiniGame, hand: Player): string | null {
  // The limit counts game time, about 3600 steps, so a game that cannot end gives null instead of
  // hanging the test.
  for (let time = 0; time < 120; time += TICK) {
    // The idle values come first so that whatever the hand returns replaces them.
    const end = work.step(TICK, { pressed: false, held: false, right: 0, up: 0, ...hand(work) });
    if (end) return end;
  }
  return null;
}

it('a beginner without tools is told of a missing rank before a missing tool', () => {
  // The character has no tools for either tree. The answer changes from 'tool' at rank 1 to 'rank'
  // at rank 2, which shows that the rank is checked first.
  const refusals = [1, 2].map((rank) => {
    const tree = NODES.find((kind) => kind.profession === 'logging' && kind.rank === rank)!;
    return nodeRefusal(tree, testCharacter({ items: [] }), newWork());
  });
  expect(refusals).toEqual(['tool', 'rank']);
});

/**
 * With the key the plane moves by itself as time passes, so the moment of release decides how far
 * it gets.
 */
function glide(plane: Plane, seconds: number): void {
  plane.take('key');
  for (let time = 0; time < seconds; time += TICK) plane.step(TICK);
  plane.letGo();
}

/**
 * By hand the plane goes where it is drawn: `time / seconds` takes it from 0 to about 1 over the
 * given time, with `aside` as a constant offset from the line. A shorter time therefore means a
 * faster stroke.
 */
function drawAcross(plane: Plane, seconds: number, aside: number): void {
  plane.take('hand');
  for (let time = 0; time <= seconds; time += TICK) {
    plane.step(TICK);
    plane.draw(time / seconds, aside);
  }
  plane.letGo();
}

/**
 * Gives the first mark of a shape, typed as that shape, or undefined while none is shown. Hands
 * that use `!` rely on their mark being there at every step.
 */
const markOf = <Shape extends Mark['shape']>(work: MiniGame, shape: Shape) =>
  work.view().marks.find((mark) => mark.shape === shape) as Extract<Mark, { shape: Shape }> | undefined;

describe('gathering mini-games', () => {
  // Presses only while the ring's size is between 3.5 and 4.5.
  const atNotch: Player = (work) => ({ pressed: Math.abs(markOf(work, 'ring')!.size - 4) < 0.5 });
  // Follows the glint at every step but strikes only while it is lit.
  const onGlint: Player = (work) => {
    const { right, up, lit } = markOf(work, 'glint')!;
    return { right, up, pressed: lit };
  };
  // A function that makes a hand, because `share` has to last from step to step and start at 0 for
  // each game.
  const alongCut = (): Player => {
    let share = 0;
    return (work) => {
      const { from, to } = markOf(work, 'cut')!;
      // The hand waits at the start of the cut until the game asks it to draw. Then it moves 2%
      // per step, so the whole cut takes 50 steps, or about 1.7 seconds, and it rests at the end.
      if (work.view().say === 'trace.draw') share = Math.min(1, share + 0.02);
      return {
        held: true,
        right: from[0] + (to[0] - from[0]) * share,
        up: from[1] + (to[1] - from[1]) * share,
      };
    };
  };
  // `cast` counts the steps spent winding, so each game needs a fisher of its own.
  const fisher = (): Player => {
    let cast = 0;
    return (work) => {
      const { say } = work.view();
      const band = markOf(work, 'band');
      // Holds for the first 20 steps of winding, two thirds of a second, and then lets go to cast.
      if (say === 'fish.wind') return { held: cast++ < 20 };
      // Once there is a band, the hand holds while the weight is above its middle and releases
      // below it, which keeps the weight near the centre.
      if (band) return { held: band.weight > (band.from + band.to) / 2 };
      return { pressed: say === 'fish.tug' };
    };
  };
  // Games are built inside the test, but the hands with a memory are built with the table. That
  // works because each of them serves a single row.
  it.each<[string, () => MiniGame, Player, string | null]>([
    ['axe at the notch', () => new Chop(3), atNotch, 'clean'],
    ['axe in haste', () => new Chop(3), () => ({ pressed: true }), 'plain'],
    ['pick at the glint', () => new Strike(3, seededRandom(1)), onGlint, 'clean'],
    ['pick at random', () => new Strike(3, seededRandom(1)), () => ({ pressed: true, right: 12 }), 'plain'],
    ['still hand', () => new Steady(), () => ({ held: true }), 'clean'],
    ['hand that releases the button', () => new Steady(), () => ({}), null],
    ['knife on the line', () => new Trace(seededRandom(1)), alongCut(), 'clean'],
    ['net held well', () => new Net(seededRandom(3), false), fisher(), 'clean'],
    [
      'net that is left alone',
      () => new Net(seededRandom(3), false),
      (() => {
        // Winds and casts for the same 20 steps as the fisher, and then never touches the net
        // again.
        let cast = 0;
        return () => ({ held: cast++ < 20 });
      })(),
      'spoilt',
    ],
  ])('%s', (_, work, hand, end) => {
    // The row that expects null is the one whose game has not ended after two minutes.
    expect(play(work(), hand)).toBe(end);
  });

  it('a partly felled tree keeps its progress, but coming back does not fell it', () => {
    const axe = new Chop(3);
    // Waits with idle steps until the ring is at the notch, then strikes, so that both blows are
    // good and count in full.
    for (let blow = 0; blow < 2; blow++) {
      while (!atNotch(axe).pressed) axe.step(TICK, { pressed: false, held: false, right: 0, up: 0 });
      axe.step(TICK, { pressed: true, held: true, right: 0, up: 0 });
    }
    // The label and the list are longer than a record may hold. Reading cuts them to 60 characters
    // and 16 entries and leaves the seconds alone.
    const hold = readHoldRecord({ seconds: axe.worked, label: 'x'.repeat(100), held: Array(20).fill({}) });
    expect([hold?.seconds, hold?.label?.length, hold?.held.length]).toEqual([2 * SECONDS_PER_BLOW, 60, 16]);
    // Negative seconds, or something that is not a record, make the whole reading fail instead of
    // being corrected.
    expect([readHoldRecord({ seconds: -1, held: [[]] }), readHoldRecord('2')]).toEqual([null, null]);
    // The second axe starts with the saved seconds. One idle step must not end it: the tree falls
    // only after another blow.
    const half = new Chop(3, () => {}, hold!.seconds);
    expect(half.step(TICK, { pressed: false, held: false, right: 0, up: 0 })).toBeNull();
    expect(play(half, atNotch)).toBe('clean');
  });

  // The two glides differ only in when the key is released: 1.55 seconds ends well and 3 seconds
  // runs past the board. By hand, 0.8 seconds is a good pace, while 0.2 is too quick and 6 too
  // slow. The last row keeps the good pace, so only its offset of 0.45 can be at fault.
  it.each<[string, (plane: Plane) => void, string]>([
    ['let go at the far end', (plane) => glide(plane, 1.55), 'clean'],
    ['off the end of the board', (plane) => glide(plane, 3), 'strayed'],
    ['drawn across by hand', (plane) => drawAcross(plane, 0.8, 0), 'clean'],
    ['slashed', (plane) => drawAcross(plane, 0.2, 0), 'quick'],
    ['dawdled', (plane) => drawAcross(plane, 6, 0), 'slow'],
    ['across the grain', (plane) => drawAcross(plane, 0.8, 0.45), 'strayed'],
  ])('a plane that is %s', (_, stroke, word) => {
    const plane = new Plane(1);
    stroke(plane);
    // The single stroke is judged once and also ends the work. Any word other than 'clean' makes
    // the end 'plain'.
    expect([plane.judged, plane.end]).toEqual([[word], word === 'clean' ? 'clean' : 'plain']);
  });

  it('a stroke starts again if the plane was released on the way', () => {
    const plane = new Plane(1);
    // Half a second stops short of the far end. That counts as a slip and puts the plane back at
    // 0, but the work goes on.
    glide(plane, 0.5);
    expect([plane.slips, plane.hasSlipped, plane.at, plane.end]).toEqual([1, true, 0, null]);
    // The same stroke that is clean in the table above now ends as 'plain'. The new stroke clears
    // `hasSlipped`, but the earlier slip still counts against the result.
    glide(plane, 1.55);
    expect([plane.hasSlipped, plane.end]).toEqual([false, 'plain']);
  });

  it('carving is only clean on the marked line', () => {
    const chisel = new Chisel(2, seededRandom(1));
    expect(chisel.strike(chisel.marked)).toBe(true);
    // The remainder wraps the neighbouring line round to 0 when the marked one is the last, so the
    // strike stays on the board.
    expect(chisel.strike((chisel.marked + 1) % LINES)).toBe(false);
    expect(chisel.end).toBe('plain');
  });

  it('food that stays over the fire burns', () => {
    const pans = new Timing('pans', 2, seededRandom(1));
    // Nothing is ever turned here. The loop has no limit of its own, so it ends only because the
    // pans do.
    while (pans.end === null) pans.step(TICK);
    expect(pans.end).toBe('plain');
  });
});

/**
 * Flat ground, all grass, shared by the placement tests. The den, the breach or the track is then
 * the only thing that can remove a node.
 */
const level = {
  heights: new Float32Array(HEIGHT_COUNT).fill(20),
  surfaces: new Uint8Array(SURFACE_SIDE * SURFACE_SIDE).fill(GROUND.Grass),
};

it('no tree, vein or herb is inside a den', () => {
  // Looks at the same 40 map pixels both times and keeps the nodes in a box of 40 by 80 that
  // starts at the den's position.
  const inDen = (hasDen: boolean) =>
    Array.from({ length: 40 }, (_, x) => {
      const den = { layoutName: 'WOX_Rocks_Cave_00', position: [300, 20, 300], drapes: false } as const;
      return placeNodes({ x, y: 90 }, CLIMATE.Woodlands, {
        ...level,
        wild: hasDen ? den : null,
        rect: null,
        burnt: false,
      });
    })
      .flat()
      .filter(({ position: [x, , z] }) => x > 300 && x < 340 && z > 300 && z < 380);
  // Without this check the next one would also pass if nothing ever grew in that box.
  expect(inDen(false).length).toBeGreaterThan(0);
  expect(inDen(true)).toEqual([]);
});

it('no tree or herb is left at the middle of a breach', () => {
  // Keeps the nodes less than 50 from the centre of the map pixel, with and without the burnt
  // ground of a breach.
  const inMiddle = (burnt: boolean) =>
    Array.from({ length: 40 }, (_, x) =>
      placeNodes({ x, y: 90 }, CLIMATE.Woodlands, { ...level, wild: null, rect: null, burnt }),
    )
      .flat()
      .filter(
        ({ position: [x, , z] }) => Math.hypot(x - MAP_PIXEL_METRES / 2, z - MAP_PIXEL_METRES / 2) < 50,
      );
  expect(inMiddle(false).length).toBeGreaterThan(0);
  expect(inMiddle(true)).toEqual([]);
});

it('no tree or boulder stands on a track, also on a narrow one', () => {
  // A copy, because the other placement tests need `level` to stay all grass.
  const surfaces = level.surfaces.slice();
  const isOnTrack = (x: number) => x > 400 && x < 403.2;
  // Makes one column of cells a track from edge to edge. A cell is 3.2 wide, so column 125 covers
  // 125 × 3.2 = 400 up to 403.2, the strip that `isOnTrack` tests.
  for (let row = 0; row < SURFACE_SIDE; row++) surfaces[row * SURFACE_SIDE + 125] = GROUND.Track;
  const standing = (ground: typeof level) =>
    Array.from({ length: 40 }, (_, x) =>
      placeNodes({ x, y: 90 }, CLIMATE.Woodlands, { ...ground, wild: null, rect: null, burnt: false }),
    )
      .flat()
      .filter(({ position: [x] }) => isOnTrack(x));
  expect(standing(level).length).toBeGreaterThan(0);
  expect(standing({ ...level, surfaces })).toEqual([]);
});

it('everybody finds the same nodes, each kind in its own climate', () => {
  // A set of node names for one climate, taken at the same place each time so that only the
  // climate differs.
  const kinds = (climate: number) => new Set(nodesOn(300, 200, climate).map(({ kind }) => kind.node));
  // Two separate calls must agree, so the result can depend on nothing but the arguments.
  expect(nodesOn(300, 200, CLIMATE.Woodlands)).toEqual(nodesOn(300, 200, CLIMATE.Woodlands));
  expect([kinds(CLIMATE.Woodlands).has('pine'), kinds(CLIMATE.Desert).has('pine')]).toEqual([true, false]);
  const keys = nodesOn(300, 200, CLIMATE.Mountains).map(({ key }) => key);
  // A set drops duplicates, so equal sizes mean that no two nodes of the place share a key.
  expect(new Set(keys).size).toBe(keys.length);
});

describe('materials', () => {
  const log = templateNamed('Pine Log').index;

  it('are neither lost nor duplicated between bag, pack, Stores and a save', () => {
    const ada = testCharacter();
    const work = newWork();
    // 15 more than an empty bag can hold: the bag fills up first and the rest becomes a stack in
    // the pack.
    stow(work.goods, ada.items, log, BAG_CAPACITY + 15);
    expect([piecesOn(work.goods.bag), ada.items[0]?.stackCount]).toEqual([BAG_CAPACITY, 15]);
    expect(storeAll(work.goods, ada.items)).toBe(BAG_CAPACITY + 15);
    const read = readWork(writeWork(work));
    expect(heldOn(read.goods.stores, log)).toBe(BAG_CAPACITY + 15);
    // Asks for more than there is. The bag takes its fill again, and the other 15 are counted as
    // `pack + over` because only their sum matters here.
    const { bag, pack, over } = takeFromStores(read.goods, ada, log, 1000);
    expect([bag, pack + over, heldOn(read.goods.stores, log)]).toEqual([BAG_CAPACITY, 15, 0]);
    // The Stores are now full of logs, so `storeAll` moves nothing and the bag must keep what it
    // has.
    put(read.goods.stores, log, { own: STORES_CAPACITY });
    expect([storeAll(read.goods, ada.items), allOf(read.goods.bag.get(log)!)]).toEqual([0, BAG_CAPACITY]);
  });

  it('only gathered ones count for a writ, and never more than it needs', () => {
    const writ = workPosted(3, LAND, 70).find((row): row is Writ => row.kind === 'writ')!;
    const work = newWork();
    // These seven are made directly and never gathered, so the writ must ignore them.
    const pack = [makeItem(writ.index, 7)];
    // One gathered unit too few, beside 50 loose ones that would easily fill the gap if they
    // counted.
    put(work.goods.stores, writ.index, { own: writ.units - 1, loose: 50 });
    expect(deliver(work, pack, writ)).toEqual({ units: writ.units - 1, silver: (writ.units - 1) * writ.pay });
    put(work.goods.bag, writ.index, { own: 5 });
    // Only one unit is still needed, so one of the five in the bag goes and a second delivery
    // gives nothing. That leaves 50 loose ones in the Stores and four in the bag.
    expect([deliver(work, pack, writ).units, deliver(work, pack, writ).units]).toEqual([1, 0]);
    expect([heldOn(work.goods.stores, writ.index), heldOn(work.goods.bag, writ.index)]).toEqual([50, 4]);
  });

  it.each([
    ['bag', stow],
    ['stores', sendToStores],
  ] as const)(
    'go into the %s, but gems into the pack, from which they are set into things',
    (to, putAway) => {
      const ada = testCharacter();
      const { goods } = newWork();
      // Both go through the same call, so the material alone decides where it ends up.
      for (const name of ['Ruby', 'Iron']) putAway(goods, ada.items, templateNamed(name).index, 2);
      expect(ada.items.map(({ name }) => name)).toEqual(['Ruby']);
      expect([...goods[to].keys()]).toEqual([templateNamed('Iron').index]);
    },
  );

  it('still count as gathered after the player has made room in the bag', () => {
    const ada = testCharacter();
    const { goods } = newWork();
    stow(goods, ada.items, log, 20);
    put(goods.bag, log, { bought: 5 });
    // All 25 move to the pack, where gathered and bought logs are the same item. `gatheredInPack`
    // must still know that 20 of them were gathered.
    expect(unpack(goods, ada.items, log)).toBe(25);
    expect(gatheredInPack(goods, ada.items, log)).toBe(20);
    // The 20 come back as `own`. The five bought ones return as `loose`, because the pack only
    // remembers which were gathered.
    storeAll(goods, ada.items);
    expect(goods.stores.get(log)).toMatchObject({ own: 20, loose: 5 });
    // The bag is full of something else.
    put(goods.bag, templateNamed('Iron').index, { own: BAG_CAPACITY });
    // With no room in the bag the logs go straight to the pack, and the count of gathered ones
    // must go with them.
    takeFromStores(goods, ada, log, 25);
    expect(gatheredInPack(goods, ada.items, log)).toBe(20);
  });

  it('are wanted by a writ only as far as a week of gathering gives them', () => {
    const nodesInAWeek = 80;
    const random = seededRandom(5);
    // 400 boards, one week apart, which go through 40 values of the first argument again and
    // again.
    const weeks = Array.from({ length: 400 }, (_, week) => workPosted(week % 40, LAND, week * 7));
    const beyond = weeks.flat().filter((row) => {
      if (row.kind !== 'writ') return false;
      const kind = NODES.find(({ gives, clean }) =>
        [...gives, ...clean].some(({ index }) => index === row.index),
      );
      // Materials that no node gives cannot be measured in nodes and are left out.
      if (!kind) return false;
      // Simulates a week in which every node is worked cleanly, but without any ranks above the
      // node's own.
      const found = Array.from({ length: nodesInAWeek }, () =>
        yieldOf(kind, { isClean: true, ranksAbove: 0 }, random),
      ).flat();
      const wanted = found.filter(({ index }) => index === row.index);
      // Keeps the writs that ask for more than the simulated week gave. The seed makes the result
      // the same on every run.
      return wanted.reduce((sum, { count }) => sum + count, 0) < row.units;
    });
    expect(beyond).toEqual([]);
  });

  it('are wanted by a writ only in regions where they can be gathered or made', () => {
    // Names of everything wanted by writs on 400 boards when only this climate is allowed.
    const wantedIn = (climate: Climate) =>
      new Set(
        Array.from({ length: 400 }, (_, week) => workPosted(week % 40, [climate], week * 7))
          .flat()
          .flatMap((row) => (row.kind === 'writ' ? [templateOf(row.index)!.name] : [])),
      );
    const woods = ['Oak Log', 'Oak Plank', 'Pine Plank', 'Charcoal'];
    const [woodlands, desert] = [wantedIn(CLIMATE.Woodlands), wantedIn(CLIMATE.Desert)];
    // Filtering keeps the order, so equality means that each of the four was wanted at least once.
    expect(woods.filter((name) => woodlands.has(name))).toEqual(woods);
    expect(woods.filter((name) => desert.has(name))).toEqual([]);
  });

  it('gathered ones count for a writ even if the bag was full', () => {
    const posted = workPosted(3, LAND, 70).find((row): row is Writ => row.kind === 'writ')!;
    // The posted writ may want another material, so it is copied with logs in its place.
    const writ = { ...posted, index: log };
    const work = newWork();
    put(work.goods.bag, templateNamed('Iron').index, { own: BAG_CAPACITY });
    const pack = [makeItem(log, 7)];
    // The bag is full of iron, so the three gathered logs join the seven others in the pack, ten
    // in all.
    stow(work.goods, pack, log, 3);
    // The pack is not part of the work record. The number of gathered logs in it has to survive
    // the save on its own.
    const read = readWork(writeWork(work));
    // The last argument limits the delivery to one unit. That takes one gathered log and leaves
    // nine in the pack, two of them gathered.
    expect([deliver(read, pack, writ, 1).units, inPack(pack, log)]).toEqual([1, 9]);
    storeAll(read.goods, pack);
    expect(read.goods.stores.get(log)).toMatchObject({ own: 2, loose: 7 });
    // The two gathered logs still count after the move to the Stores, and the seven others stay
    // behind.
    expect([deliver(read, pack, writ).units, heldOn(read.goods.stores, log)]).toEqual([2, 7]);
  });
});
