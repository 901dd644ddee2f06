/*
 * Checks the rules of fighting, serving a crown and trading at sea with fixed inputs. Hulls,
 * ships, crowns and goods come from the game's own tables by name or position, so a change in a
 * table can fail a test just as a change in the code can. Where damage and broadsides need chance,
 * a generator with a fixed seed repeats its draws, so that two runs differ only in the input under
 * test. Conditions and contracts are changed in place, which makes the order of calls within a
 * test matter.
 */
import { describe, expect, it } from 'vitest';
import { seededRandom } from '../../core/random';
import { advanceCondition, applyHit, asBuilt, damageState, type Shot, strikesColours } from './condition';
import { contractsOf, countVictory, expire, isWaylaid, taken } from './contracts';
import { CROWNS, covers, crownOf, crownOffer, perksOf } from './crowns';
import { GOODS, lotPrices, quoteFor } from './goods';
import { broadside, RANGE, rangeOfLook, sideTowards } from './gunnery';
import { HULLS } from './hulls';
import { fightingHeading, huntsShip, robberFor, SEA_SHIPS, shipHailText } from './ships';

/**
 * The `!` does nothing at run time: a name that is not in the table gives undefined, and the test
 * fails only where the hull is used.
 */
const hullOf = (name: string) => HULLS.find((hull) => hull.name === name)!;
const shipOf = (name: string) => SEA_SHIPS.find((ship) => ship.name === name)!;

describe('a ship under fire', () => {
  // Every call builds a new condition and a new generator with seed 3, so round and chain shot
  // start from the same draws. `applyHit` works on the condition in place, and the damage adds up
  // over the shots.
  const underFire = (name: string, shots: number, shot: Shot) => {
    const condition = asBuilt(hullOf(name));
    const random = seededRandom(3);
    for (let ball = 0; ball < shots; ball++) applyHit(condition, 10, shot, random);
    return condition;
  };

  it('chain shot damages the sails, round shot the hull', () => {
    const [round, chain] = [underFire('Small Ship', 8, 'round'), underFire('Small Ship', 8, 'chain')];
    expect(round.hull).toBeLessThan(chain.hull * 0.7);
    expect(chain.sails).toBeLessThan(round.sails * 0.5);
    expect(damageState(hullOf('Small Ship'), underFire('Small Ship', 40, 'round'))).toBe('wrecked');
  });

  it('a crew puts out a fire; without one the ship burns', () => {
    // Sixty steps of one second from the same fire; only the number of hands differs between the
    // runs.
    const burn = (hands: number) => {
      const condition = { ...asBuilt(hullOf('Small Ship')), fire: 0.3 };
      for (let second = 0; second < 60; second++)
        advanceCondition(condition, hullOf('Small Ship'), hands, true, 1);
      return condition;
    };
    // Exactly 0: a fire that merely fades towards nothing would fail here.
    expect(burn(1).fire).toBe(0);
    expect(burn(0).hull).toBeLessThan(burn(1).hull);
  });

  it('surrenders when badly damaged, bold crews last', () => {
    const hull = hullOf('Small Ship');
    // The hull has 40 percent of its strength left, everything else is as built.
    const half = { ...asBuilt(hull), hull: hull.strength * 0.4 };
    expect(strikesColours(hull, half, 12, 'steady')).toBe(true);
    expect(strikesColours(hull, half, 12, 'bold')).toBe(false);
    // With 1 instead of 12 as the third argument, even a bold crew gives up an undamaged ship.
    expect(strikesColours(hull, asBuilt(hull), 1, 'bold')).toBe(true);
  });
});

describe('guns', () => {
  // A side bears while the aim is less than 0.75 from straight abeam (1.57). For -2 the difference
  // is 0.43, so the left side fires; for 0.2 it is 1.37 and for 3 it is 1.43, so neither does.
  it.each([
    ['straight out to the right', Math.PI / 2, 1],
    ['over the left quarter', -2, -1],
    ['ahead', 0.2, null],
    ['astern', 3, null],
  ])('bear %s', (_, aim, side) => expect(sideTowards(0, aim)).toBe(side));

  it('fire further the higher the player looks, and spread less with practice', () => {
    // Both pitches lie outside the slopes from -0.1 to 0.3, so this also checks that the range is
    // clamped.
    expect([rangeOfLook(-1), rangeOfLook(1)]).toEqual([RANGE.least, RANGE.most]);
    // The largest error in range among nine balls. Seed 8 gives the same draws for both values of
    // practice, so only the factor changes, from 1.6 to 0.6: at 200 m the error stays within 22.4
    // m without practice and 8.4 m with full practice.
    const spread = (practice: number) => {
      const balls = broadside(9, 32, { yaw: 1, range: 200 }, practice, seededRandom(8));
      return Math.max(...balls.map(({ range }) => Math.abs(range - 200)));
    };
    expect(spread(1)).toBeLessThan(spread(0));
  });
});

// The hunter comes first, then the prey. Merry Noose and Grey Gull appear both ways round, because
// hunting is not mutual.
it.each([
  ['a pirate hunts merchants', 'Merry Noose', 'Grey Gull', true],
  ['a wary pirate leaves small ships alone', 'Late Regret', 'Honest Hob', false],
  ['the navy hunts pirates', 'Steadfast', 'Merry Noose', true],
  ['the navy does not hunt merchants', 'Steadfast', 'Grey Gull', false],
  ['merchants do not hunt', 'Grey Gull', 'Merry Noose', false],
])('%s', (_, hunter, prey, hunts) => expect(huntsShip(shipOf(hunter), shipOf(prey))).toBe(hunts));

it('a ship in a fight turns its side to the foe, or its bow to board', () => {
  // With 0 digits `toBeCloseTo` accepts a difference below 0.5, and `Math.abs` lets the ship show
  // either side.
  expect(Math.abs(fightingHeading(0, 0.1, 120, false))).toBeCloseTo(Math.PI / 2, 0);
  expect(fightingHeading(0, 0.1, 120, true)).toBe(0.1);
  expect(fightingHeading(0, 0.1, 500, false)).toBe(0.1);
});

// Hostility takes precedence over the destination: a hostile ship bound for home still announces
// its attack. For a peaceful pirate the temper is named and the destination ignored, while the
// navy names its destination if it has one.
it.each([
  ['Merry Noose', true, 'board', 'home', 'She is closing to board you!'],
  ['Merry Noose', true, 'guns', '', 'She bears down on you!'],
  ['Merry Noose', false, 'board', 'home', 'She sails bold - any prize will do'],
  ['Late Regret', false, 'board', '', 'She sails wary - she picks her prey'],
  ['Steadfast', false, 'board', 'homeward bound', 'She is homeward bound'],
  ['Steadfast', false, 'board', '', "On the crown's business"],
  ['Grey Gull', false, 'board', '', 'She keeps her course'],
] as const)('description of %s, hostile: %s', (name, hostile, mode, bound, hail) => {
  expect(shipHailText({ ...shipOf(name), hostile, mode, bound })).toBe(hail);
});

describe('a crown', () => {
  const [corvelline, , sentinel] = CROWNS;

  it('rules the nearest coast', () => {
    // `toBe` compares identity, so `crownOf` has to return the entry of `CROWNS` itself and not a
    // copy.
    expect(crownOf({ x: 430, y: 190 })).toBe(corvelline);
    expect(crownOf({ x: 668, y: 311 })).toBe(sentinel);
  });

  it('trusts players who served it, and none with high notoriety', () => {
    // The limit of notoriety lies between 24 and 25: one point more takes away even what rank 3
    // had earned.
    expect(perksOf(0, 24)).toMatchObject({ served: true, marque: false, carrack: false });
    expect(perksOf(3, 24)).toMatchObject({ served: true, marque: true, carrack: true });
    expect(perksOf(3, 25)).toMatchObject({ served: false, marque: false, carrack: false });
    // One gold piece short is refused for gold; at rank 2 a million does not help.
    expect(crownOffer(perksOf(3, 0), 90_000, 89_999)).toEqual({ can: false, why: 'gold' });
    expect(crownOffer(perksOf(2, 0), 90_000, 1e6)).toEqual({ can: false, why: 'rank' });
  });

  it("allows attacks on its foe's ships by its letter, until the letter expires", () => {
    const marque = { crown: corvelline!.name, until: 1000 };
    // The letter's last valid moment is 999; at `until` itself it has already expired.
    expect(covers(marque, corvelline!.foe, 999)).toBe(true);
    expect(covers(marque, corvelline!.foe, 1000)).toBe(false);
    expect(covers(marque, corvelline!.name, 999)).toBe(false);
  });
});

describe('work at sea', () => {
  const ports = [
    { key: 1, away: 8 },
    { key: 2, away: 60 },
  ];
  // Only day and rank vary. Notoriety is 0, so it never withholds a perk here.
  const offers = (day: number, rank = 0) => contractsOf(9, day, CROWNS[0]!, ports, perksOf(rank, 0));

  it('is the same for all players on a day, and fits into a boat', () => {
    expect(offers(5)).toEqual(offers(5));
    expect(offers(6)).not.toEqual(offers(5));
    // The first offer of each day must be a cargo, since its good is looked up in `GOODS` for the
    // weight.
    for (let day = 0; day < 50; day++) {
      const [first] = offers(day);
      const weight = GOODS.find(({ name }) => name === first!.good)!.weight * first!.pieces;
      expect(weight).toBeLessThan(hullOf('Large Boat').capacity);
      expect(first!.pay).toBeGreaterThan(150);
    }
  });

  it('attracts robbers once, who are no stronger than the boat', () => {
    const [cargo] = offers(5);
    expect(isWaylaid(cargo!, 2, 8)).toBe(false);
    expect(isWaylaid(cargo!, 3, 7)).toBe(true);
    expect(isWaylaid({ ...cargo!, tried: true }, 3, 7)).toBe(false);
    expect(isWaylaid(offers(5).find(({ kind }) => kind === 'hunt')!, 3, 7)).toBe(false);
    // The callback always answers true, so the result rests on the boat alone.
    const robber = (boat: string) => robberFor(hullOf(boat), () => true)?.hull.name ?? null;
    expect(['Rowboat', 'Large Boat', 'Small Ship', 'Carrack'].map(robber)).toEqual([
      null,
      'Large Boat',
      'Small Ship',
      'Large Galley',
    ]);
  });

  it('offers raids to privateers only', () => {
    const kinds = (rank: number) => offers(5, rank).map(({ kind }) => kind);
    expect(kinds(0)).not.toContain('raid');
    expect(kinds(1)).toContain('raid');
  });

  it('is complete after the last ship, and expires at its deadline', () => {
    // Two victories are needed, so the first returns nothing but is counted in the raid itself.
    // The two wrong prizes after it must not count, or the raid would be complete before the last
    // call.
    const raid = { ...taken(offers(5, 1).find(({ kind }) => kind === 'raid')!, 0), wanted: 2 };
    const prize = { name: 'Grey Gull', faction: 'merchant', flag: raid.who };
    expect(countVictory([raid], prize)).toEqual([]);
    expect(countVictory([raid], { ...prize, flag: raid.crown })).toEqual([]);
    expect(countVictory([raid], { ...prize, faction: 'pirate' })).toEqual([]);
    expect(countVictory([raid], prize)).toEqual([raid]);
    // `expire` removes what has run out from the array it is given and returns it. The deadline
    // itself is already too late.
    const own = [raid];
    expect(expire(own, raid.until - 1)).toEqual([]);
    expect(expire(own, raid.until)).toEqual([raid]);
    expect(own).toEqual([]);
  });
});

it('trade between ports can make a profit, selling where it was bought never does', () => {
  const cargo = GOODS.filter(({ kind }) => kind === 'cargo');
  const portOf = (key: number, isIsland = false) => ({ key, isIsland });
  // First index the port, second the good, in the order of `cargo`; the gains below rely on this.
  const quotes = [1, 2, 3, 4, 5, 6].map((key) => cargo.map((good) => quoteFor(good, portOf(key), 10, 0)));
  for (const quote of quotes.flat()) expect(quote.sells).toBeLessThan(quote.buys);
  // For each good, the highest selling price of the six ports divided by the lowest buying price.
  // One good above 1.4 is enough.
  const gains = cargo.map((_, good) => {
    const buys = Math.min(...quotes.map((port) => port[good]!.buys));
    return Math.max(...quotes.map((port) => port[good]!.sells)) / buys;
  });
  expect(Math.max(...gains)).toBeGreaterThan(1.4);
  const wine = cargo.find(({ name }) => name === 'Wine')!;
  const [glutted, usual] = [quoteFor(wine, portOf(1), 10, 200), quoteFor(wine, portOf(1), 10, 0)];
  expect(glutted.sells).toBeLessThan(usual.sells);
  // After selling a shipload, buying it back must not be cheaper.
  expect(glutted.buys).toBeGreaterThan(usual.sells);
  // The long voyage must pay.
  const amber = GOODS.find(({ name }) => name === 'amber')!;
  const [there, here] = [quoteFor(amber, portOf(9, true), 10, 0), quoteFor(amber, portOf(1), 10, 0)];
  expect(here.sells).toBeGreaterThan(there.buys);
});

it('a shipload moves the price, so that it does not pay for itself at once; shot costs the same always', () => {
  const port = { key: 1, isIsland: false };
  const named = (wanted: string) => GOODS.find(({ name }) => name === wanted)!;
  // The entry at index n is the price of n pieces together, not of the nth piece.
  const lot = (name: string, deal: 'buys' | 'sells') => lotPrices(named(name), port, 10, 0, deal, 100);
  const silk = quoteFor(named('Silk'), port, 10, 0);
  expect(lot('Silk', 'buys')[1]).toBe(silk.buys);
  // A hundred pieces cost more than 130 times the first one when buying, and bring less than 75
  // times the first when selling. Round shot stays at exactly 100 times.
  expect(lot('Silk', 'buys')[100]).toBeGreaterThan(silk.buys * 130);
  expect(lot('Silk', 'sells')[100]).toBeLessThan(silk.sells * 75);
  expect(lot('Round shot', 'buys')[100]).toBe(lot('Round shot', 'buys')[1]! * 100);
});
