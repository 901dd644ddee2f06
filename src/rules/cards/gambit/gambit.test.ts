/*
 * Checks the army game from single rules up to whole games. Small positions made by hand cover
 * movement, lines of fire, refusals and hazards, and other tests check the balance of the units
 * and the cost of armies filled at random. The last tests let NPCs play against each other and
 * against scripted shooters, and compare the wins. These counts depend on the sequence of random
 * draws, so a change to how often or in which order the rules draw can shift them.
 */
import { expect, test } from 'vitest';
import { seededRandom } from '../../../core/random';
import { armyRefusal, autoFill, costOf, KING, RECRUITS, unitOf } from './army';
import {
  ACTIONS,
  type Battle,
  BLOW,
  dealBattle,
  type Fighter,
  playAction,
  reachOf,
  strikesFrom,
} from './battle';
import { chooseNpcAction } from './regular';

/**
 * The default health ignores the unit's own maximum. A test that needs a unit at full health has
 * to pass it, like the 30 for the orc in the test of refusals.
 */
const fighter = (id: number, side: 0 | 1, unit: string, col: number, row: number, health = 40): Fighter => ({
  id,
  side,
  unit: unitOf(unit),
  health,
  col,
  row,
});

const EMPTY = '...........';
/**
 * The deal only supplies the rest of the state: side 0 to play, three actions and a potion for
 * each side. Warnings are cleared so that none of the random ones can turn into a hazard.
 */
function battle(fighters: Fighter[], ground: readonly string[] = Array(7).fill(EMPTY)): Battle {
  const dealt = dealBattle([['orc'], ['orc']], [1, 1], seededRandom(1));
  return { ...dealt, fighters, ground, warnings: [], hazards: [] };
}

test('walls, pillars and water stop a piece, but water does not stop a shot', () => {
  const archer = fighter(1, 0, 'archer', 0, 0);
  for (const [ground, shoots] of [
    ['#', false],
    ['o', false],
    ['~', true],
    ['.', true],
  ] as const) {
    // The archer in the corner has only two neighbouring cells, and both get the ground under
    // test. The one on the right is also on the line of fire to column 3.
    const rows = [`.${ground}.........`, `${ground}..........`, ...Array(5).fill(EMPTY)];
    const open = battle([archer], rows);
    // The ground is part of the compared value so that a failure shows which one it was.
    expect([ground, strikesFrom(open, archer.unit, archer, { col: 3, row: 0 })]).toEqual([ground, shoots]);
    expect(reachOf(open, archer).length > 0).toBe(ground === '.');
  }
});

test('a shot is possible in the mirrored view of the other player, too', () => {
  const archer = unitOf('archer');
  const rows = ['..o..o..o..', EMPTY, '..o..o..o..', EMPTY, '..o..o..o..', EMPTY, '...#.#.#...'];
  const [seen, mirrored] = [
    battle([], rows),
    battle(
      [],
      rows.map((row) => [...row].reverse().join('')),
    ),
  ];
  // All 77 cells of the board, row by row: number 12 is column 1, row 1.
  const cells = Array.from({ length: 77 }, (_, at) => ({ col: at % 11, row: Math.floor(at / 11) }));
  const turned = ({ col, row }: (typeof cells)[number]) => ({ col: 10 - col, row });
  // Compares every pair of cells, and keeps the starting cells of those that differ so that a
  // failure lists them.
  const differs = cells.flatMap((from) =>
    cells.filter(
      (to) => strikesFrom(seen, archer, from, to) !== strikesFrom(mirrored, archer, turned(from), turned(to)),
    ),
  );
  expect(differs).toEqual([]);
});

test('an action that is not allowed is refused and costs nothing', () => {
  const game = battle([
    fighter(1, 0, 'orc', 0, 0, 30),
    fighter(2, 1, 'orc', 5, 0),
    fighter(3, 0, 'king', 0, 6),
    fighter(4, 1, 'king', 10, 6),
  ]);
  const random = seededRandom(2);
  // Four steps away, one more than a fighter can go.
  expect(playAction(game, { type: 'move', piece: 1, col: 4, row: 0 }, random)).toBe('cell');
  expect(playAction(game, { type: 'move', piece: 2, col: 4, row: 0 }, random)).toBe('piece');
  expect(playAction(game, { type: 'attack', piece: 1, target: 2 }, random)).toBe('range');
  // The target is the side's own king.
  expect(playAction(game, { type: 'attack', piece: 1, target: 3 }, random)).toBe('target');
  expect(playAction(game, { type: 'potion', piece: 1 }, random)).toBe('full');
  expect(game.actions).toBe(3);
});

test("hazards damage a piece at the end of its side's turn, and a king killed by one loses the game", () => {
  // The king has 5 health and fire does 10. The orc of his side survives, so the game is lost
  // through the king and not for lack of units.
  const game = battle([
    fighter(1, 0, 'king', 0, 0, 5),
    fighter(2, 0, 'orc', 3, 3),
    fighter(3, 1, 'orc', 5, 5),
    fighter(4, 1, 'king', 9, 5),
  ]);
  // The second fire is under an orc of side 1, whose turn is not the one that ends, so it must
  // keep its 40 health.
  game.hazards = [
    { col: 0, row: 0, kind: 'fire' },
    { col: 5, row: 5, kind: 'fire' },
  ];
  playAction(game, { type: 'end' }, seededRandom(1));
  expect(game.winner).toBe(1);
  expect(game.fighters.find(({ id }) => id === 3)?.health).toBe(40);
});

test('no unit can shoot the king dead in its first two turns', () => {
  const shooters = RECRUITS.filter(({ reach }) => reach === 'ranged');
  // Takes the upper end of the random factor, so this is the most damage that a shot can do.
  const hardest = Math.max(...shooters.map(({ attack }) => Math.round(attack * BLOW[1])));
  // The first turn is spent on two moves and a shot.
  expect(KING.health).toBeGreaterThan((1 + ACTIONS) * hardest);
});

test.each([24, 30, 35, 40])('an army of %i points is worth almost as much', (points) => {
  const random = seededRandom(points);
  // Many random armies for each budget, as the cheapest and the dearest of them must both be
  // within the limits: for 30 points, from 27 to 30.
  const costs = Array.from({ length: 300 }, () => costOf(autoFill([], points, random)));
  expect([Math.min(...costs) >= points - 3, Math.max(...costs) <= points]).toEqual([true, true]);
});

test('games between NPCs end, and those with fewer blunders win more often', () => {
  const random = seededRandom(5);
  const wins = [0, 0];
  // The side that blunders alternates with the game's number, so going first helps both kinds of
  // player equally often.
  for (let game = 0; game < 40; game++) {
    const armies = [autoFill([], 30, random), autoFill([], 30, random)] as const;
    for (const army of armies) expect([armyRefusal(army, 30), costOf(army) <= 30]).toEqual([null, true]);
    const fought = dealBattle(armies, [2, 2], random);
    // The limit keeps a game without progress from running forever; it then fails below for want
    // of a winner. Each action of the NPC must also be accepted.
    for (let acts = 0; acts < 900 && fought.winner === null; acts++)
      expect(
        playAction(fought, chooseNpcAction(fought, fought.turn === game % 2 ? 0.5 : 0, random), random),
      ).toBeNull();
    expect(fought.winner).not.toBeNull();
    // The second count is for those who blunder. In game 3 that is side 1, so its victory adds to
    // `wins[1]`.
    wins[fought.winner === game % 2 ? 1 : 0]! += 1;
  }
  expect(wins[0]).toBeGreaterThan(wins[1]!);
});

test.each([
  { shooters: 'only stand and shoot', steps: false, mostWins: 3 },
  { shooters: 'step in, shoot and step back', steps: true, mostWins: 9 },
])('careful NPCs do not lose to shooters who $shooters', ({ steps, mostWins }) => {
  const random = seededRandom(8);
  const shooters = Array<string>(4).fill('magesGuildBattlemage');
  let wins = 0;
  for (let game = 0; game < 20; game++) {
    // The shooters get no potions and their opponents three.
    const fought = dealBattle([shooters, autoFill([], 40, random)], [0, 3], random);
    for (let acts = 0; acts < 200 && fought.winner === null; acts++) {
      const { turn, fighters, actions } = fought;
      const by = fighters.filter(({ side, unit }) => side === 0 && unit !== KING);
      const foes = fighters.filter(({ side }) => side === 1);
      const shots = by.flatMap((one) =>
        foes
          .filter((foe) => strikesFrom(fought, one.unit, one, foe))
          .map((foe) => ({ type: 'attack', piece: one.id, target: foe.id }) as const),
      );
      const ways = by.flatMap((one) =>
        reachOf(fought, one).map((cell) => ({ type: 'move', piece: one.id, ...cell }) as const),
      );
      // The first move after which some enemy is in range. One shooter's unit can stand for all,
      // as the four are the same.
      const into = ways.find((cell) => foes.some((foe) => strikesFrom(fought, by[0]!.unit, cell, foe)));
      // The shooters start on the left, so the lowest column is the furthest retreat.
      const back = ways.reduce((best, way) => (way.col < best.col ? way : best), ways[0]!);
      // Those who step keep their last action for the retreat. Before that they shoot if they can,
      // and otherwise move into range.
      const step = steps ? (actions === 1 ? back : (shots[0] ?? into)) : shots[0];
      playAction(fought, turn === 1 ? chooseNpcAction(fought, 0, random) : (step ?? { type: 'end' }), random);
    }
    // A game that is still open after 200 actions does not count as a win for the shooters.
    if (fought.winner === 0) wins++;
  }
  expect(wins).toBeLessThanOrEqual(mostWins);
});
