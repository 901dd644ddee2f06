/*
 * Tests travel on two levels: the journey with its encounters, against a fake world that writes
 * down what it is told, and the geometry of ways, on small maps made of functions. The maps give
 * climate and roads by cell, so each case holds its whole landscape. Expected ways are compared as
 * strings of cells, lengths as numbers of steps.
 */
import { describe, expect, it } from 'vitest';
import { CLIMATE } from '../../core/codes/places';
import { testCharacter } from '../testCharacter';
import { aroundPlace } from './aroundPlace';
import { lengthsBySea, lengthsOverLand, roadAhead, roadWay } from './roadWay';
import { avoidChance, TravelOptions } from './travelOptions';

/**
 * `told` collects the calls in order, so a test can check their sequence too. `seconds` is an
 * object so that a test can move the clock after the journey was made.
 */
function journey(roll: number, seconds = { now: 7.5 }) {
  const told: unknown[] = [];
  const travel = new TravelOptions<{ name: string }>(
    {
      worldTimeNow: () => 900,
      setMouseLookEnabled: (on) => told.push(`look ${on}`),
      setFacing: (yaw) => told.push(`facing ${yaw}`),
      entity: () => testCharacter(),
      roll100: () => roll,
      setDestinationName: (name) => told.push(name),
      showMessage: (message) => told.push(message),
      seconds: () => seconds.now,
      start: () => ({ yaw: 2, pitch: 0 }),
    },
    { maxAvoidChance: 40 },
  );
  return { travel, told, seconds };
}

describe('travel on foot', () => {
  it('begins with a destination, and ends with a level view', () => {
    const { travel, told } = journey(1);
    // The name is checked before the world is told anything, so this attempt leaves no trace in
    // `told`.
    expect(() => travel.beginJourneyTo({ name: '' })).toThrow('TravelOptions: destination not found!');
    travel.beginJourneyTo({ name: 'Oakvale' }, true, 0);
    // An estimate of 0 becomes null, because only finite numbers above zero are kept.
    expect([travel.beginTime, travel.estimateMinutes, travel.destinationCautious]).toEqual([900, null, true]);
    travel.endJourney();
    travel.endJourney();
    // The second end only turns mouse look on again: the autopilot is already null, so the view is
    // not levelled twice.
    expect(told).toEqual(['Oakvale', 'look false', 'look true', 'facing 2', 'look true']);
  });

  it('avoids an encounter if the roll is within the chance, and can meet it again later', () => {
    // A roll equal to the chance still avoids the encounter; one more fails, as the last line of
    // this test checks.
    const chance = avoidChance(50, testCharacter().skills.Stealth, 40);
    const { travel, told, seconds } = journey(chance);
    expect([travel.tryAvoidEncounter(), told.at(-1), travel.stopsForEncounters()]).toEqual([
      true,
      'MsgAvoidSuccess',
      false,
    ]);
    // Avoiding at 7.5 ignores encounters until floor(7.5) + 15 = 22, and 22.5 is past that.
    seconds.now = 22.5;
    expect(travel.stopsForEncounters()).toBe(true);
    expect(journey(chance + 1).travel.tryAvoidEncounter()).toBe(false);
  });
});

describe('a walled town next to the way', () => {
  // The expected corners lie 12 outside the walls. With the goal at x 40, the west side is the
  // shorter way round. An empty list stands both for a free way and for a start inside the walls.
  const town = { west: 0, south: 0, east: 100, north: 100 };
  it.each([
    ['is passed by the nearer corner', [50, -20], [-20, 80], [[-12, -12]]],
    [
      'is passed by two corners',
      [50, -20],
      [40, 200],
      [
        [-12, -12],
        [-12, 112],
      ],
    ],
    ['is not in the way', [50, -20], [300, -20], []],
    ['has no way around for a start inside it', [50, 50], [300, 50], []],
  ] as const)('%s', (_, from, to, corners) => {
    expect(aroundPlace(from, to, town)).toEqual(corners);
  });
});

describe('the way', () => {
  // `sea` lists whole columns: an x in it is water at every y, so nothing leads around it.
  const land = (roads: Readonly<Record<string, number>>, sea: readonly number[] = []) => ({
    climateAt: (x: number) => (sea.includes(x) ? CLIMATE.Sea : CLIMATE.Woodlands),
    roadsAt: (x: number, y: number) => roads[`${x},${y}`] ?? 0,
  });
  // Gives undefined for a missing way, so those cases check for null without it.
  const spots = (way: ReturnType<typeof roadWay>) => way?.map(({ x, y }) => `${x},${y}`).join(' ');
  it('follows the road or a straight line, and leads around water, away from its shore', () => {
    // East, then south-east, then east again.
    const road = land({ '1,1': 32, '2,1': 66, '3,2': 36, '4,2': 2 });
    expect(spots(roadWay({ x: 1, y: 1 }, { x: 4, y: 2 }, road))).toBe('1,1 2,1 3,2 4,2');
    // From beside the road, the way leads to it first.
    expect(spots(roadWay({ x: 0, y: 0 }, { x: 4, y: 2 }, road))).toBe('0,0 1,1 2,1 3,2 4,2');
    expect(spots(roadWay({ x: 1, y: 1 }, { x: 3, y: 1 }, land({})))).toBe('1,1 2,1 3,1');
    expect(roadWay({ x: 1, y: 1 }, { x: 3, y: 1 }, land({}, [2]))).toBeNull();
    const bay = {
      ...land({}),
      climateAt: (x: number, y: number) => (x === 2 && y < 3 ? CLIMATE.Sea : CLIMATE.Woodlands),
    };
    // The way turns at 2,4 although 2,3 is already land, since it keeps a cell away from the
    // shore. That takes 6 steps; the length of 4 in the next test is the shortest way, by 1,2 2,3
    // 3,2.
    expect(spots(roadWay({ x: 1, y: 1 }, { x: 3, y: 1 }, bay))).toBe('1,1 0,2 1,3 2,4 3,3 4,2 3,1');
  });

  it.each([
    ['around a bay', land({}), (y: number) => y < 3, 4],
    ['across a strait', land({}), () => true, null],
    ['across a strait with a bridge', land({ '1,1': 32, '2,1': 34 }), () => true, 2],
  ])('%s has a length, if there is one', (_, { roadsAt }, isSea, length) => {
    // Column 2 separates start and goal. With a bridge, the road at 2,1 makes that cell passable
    // although its climate is sea: 2 steps.
    const climateAt = (x: number, y: number) => (x === 2 && isSea(y) ? CLIMATE.Sea : CLIMATE.Woodlands);
    expect(lengthsOverLand({ x: 1, y: 1 }, { roadsAt, climateAt })({ x: 3, y: 1 })).toBe(length);
  });

  it.each([
    ['around a cape', 1, (y: number) => y < 3, 4],
    ['across an isthmus', 1, () => true, null],
    ["from an island beyond the map's edge", -3, () => false, 6],
  ])('%s by sea has a length, if there is one', (_, x, isLand, length) => {
    // The reverse of the map above: column 2 is land in a sea. The start at x -3 lies 6 columns
    // from the goal, and all 6 count.
    const climateAt = (at: number, y: number) => (at === 2 && isLand(y) ? CLIMATE.Woodlands : CLIMATE.Sea);
    expect(lengthsBySea({ x, y: 1 }, { climateAt })({ x: 3, y: 1 })).toBe(length);
  });

  it('ahead follows the road in the view direction, up to a crossing, its end or a place', () => {
    // From the centre: east to a crossing, and west to a place with a road beyond it.
    const crossing: Record<string, number> = { '5,5': 34, '6,5': 34, '7,5': 42, '4,5': 34, '3,5': 34 };
    const ahead = (yaw: number) =>
      spots(
        roadAhead({ x: 5, y: 5 }, yaw, {
          roadsAt: (x, y) => crossing[`${x},${y}`] ?? 0,
          // The road goes on to 3,5, but the place at 4,5 ends the way west.
          isPlace: (x) => x === 4,
        }),
      );
    expect(ahead(Math.PI / 2)).toBe('5,5 6,5 7,5');
    expect(ahead(-Math.PI / 2)).toBe('5,5 4,5');
    // Without a road at the start there is no way ahead, whatever the view direction.
    expect(roadAhead({ x: 0, y: 0 }, 0, { roadsAt: () => 0, isPlace: () => false })).toBeNull();
  });
});
