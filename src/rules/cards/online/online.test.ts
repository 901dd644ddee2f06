/** Games between players with a referee: allowed actions, hidden information and payouts. */

import { expect, test } from 'vitest';
import { recordOf, recordsOf } from '../../../core/loose';
import { pick, seededRandom } from '../../../core/random';
import { autoFill, OWN_ARMY } from '../gambit/army';
import { type Action, COLS, dealBattle, groundAt, ROWS, reachOf } from '../gambit/battle';
import { chooseNpcAction } from '../gambit/regular';
import { DECKS } from '../nimbrel/cardSet';
import { GambitReferee, readBattle, refusalOn, validateTableGameAction } from './gambit';
import { HoldemReferee } from './holdem';
import { NimbrelReferee } from './nimbrel';
import { readSetup } from './referee';

test('a received action of the army game is accepted without unknown fields, or refused', () => {
  // Pairs of a received value and the expected result. Column 14 and row 12 pass while column 15
  // and row 13 do not, which marks the edges of the board.
  const cases: [unknown, unknown][] = [
    [{ type: 'end', piece: 1 }, { type: 'end' }],
    [
      { type: 'move', piece: 3, col: 14, row: 12, more: 1 },
      { type: 'move', piece: 3, col: 14, row: 12 },
    ],
    [{ type: 'move', piece: 3, col: 15, row: 0 }, null],
    [{ type: 'move', piece: 3, col: 0, row: 13 }, null],
    [{ type: 'potion', piece: 1.5 }, null],
    [{ type: 'attack', piece: 1 }, null],
    [{ type: 'flee', piece: 1 }, null],
    [null, null],
  ];
  for (const [raw, wanted] of cases)
    expect(validateTableGameAction(raw), JSON.stringify(raw)).toEqual(wanted);
});

test('an army with an unknown unit is refused, and every unit starts on a free cell of its own', () => {
  const random = seededRandom(3);
  const army = autoFill([], OWN_ARMY.points, random);
  // One unit is removed and one added, so the changed army keeps its size and is refused for the
  // unknown name.
  expect([readSetup('gambit', army), readSetup('gambit', [...army.slice(1), 'dragonfly'])]).toEqual([
    army,
    null,
  ]);
  // Many deals with the same armies, since the starting cells may differ from one deal to the
  // next.
  for (let game = 0; game < 50; game++) {
    const battle = dealBattle([army, army], [1, 1], random);
    const cells = battle.fighters.map(({ col, row }) => `${col},${row}`);
    // Each side has one fighter more than its army has units: the king. An army of 10 would need
    // 22 different cells. Cells are compared as text, because a set would count equal objects as
    // different.
    expect(new Set(cells).size).toBe(2 * (army.length + 1));
    expect(battle.fighters.map((fighter) => groundAt(battle, fighter)).join('')).toMatch(/^\.+$/);
  }
});

test('both players see their own army on the left, and a complete game pays the pot to one of them', () => {
  const random = seededRandom(7);
  const army = () => autoFill([], OWN_ARMY.points, random);
  const game = new GambitReferee([army(), army()], 50, random);
  // Seat 0 begins, so seat 1 may not even end a turn.
  expect(game.act(1, { type: 'end' })).toBe(false);
  // The limit keeps a stalled game from running forever; the check for a winner below then fails.
  for (let actions = 0; actions < 2000 && !game.end; actions++) {
    const [seat = 0] = game.due;
    // The action is chosen from the seat's own view, so the test also proves that a view holds
    // enough to play on.
    const battle = readBattle(game.view(seat));
    const kings = battle.fighters.filter(({ id }) => id % 100 === 0);
    // In their own view, the player whose turn it is has side 0, whichever seat they have.
    expect(battle.turn).toBe(0);
    // Checked before the first action only, because kings may move later.
    if (actions === 0)
      expect(kings.map(({ side, col }) => [side, col])).toEqual([
        [0, 0],
        [1, COLS - 1],
      ]);
    const action = chooseNpcAction(battle, 0, random);
    // A piece that is told to move must have at least one cell within reach.
    if (action.type === 'move')
      expect(reachOf(battle, battle.fighters.find(({ id }) => id === action.piece)!)).not.toEqual([]);
    expect(game.act(seat, { ...action })).toBe(true);
  }
  expect(game.end?.how).toBe('won');
  // Two stakes of 50 make a pot of 100. Either seat may win, hence the sorting.
  expect([...game.payouts].sort()).toEqual([0, 100]);
});

test("the player's own board gives the reason for every action that the referee refuses", () => {
  const random = seededRandom(9);
  const army = autoFill([], OWN_ARMY.points, random);
  const game = new GambitReferee([army, army], 0, random);
  const refused = new Set<string | null>();
  for (let actions = 0; actions < 600 && !game.end; actions++) {
    const [seat = 0] = game.due;
    const view = game.view(seat);
    const battle = readBattle(view);
    // Drawn from the fighters of both sides, so a piece may belong to the opponent or even be its
    // own target.
    const [{ id: piece }, { id: target }] = [pick(random, battle.fighters), pick(random, battle.fighters)];
    const cell = { col: Math.floor(random() * COLS), row: Math.floor(random() * ROWS) };
    // Random actions bring out the refusals, while the NPC's choices keep the battle moving.
    const action = pick<Action>(random, [
      { type: 'move', piece, ...cell },
      { type: 'attack', piece, target },
      { type: 'potion', piece },
      chooseNpcAction(battle, 0, random),
    ]);
    // Asked before the referee acts, since an accepted action changes the battle.
    const refusal = refusalOn(view, action);
    refused.add(refusal);
    // The referee must accept exactly those actions for which the board has no objection. The
    // reason is shown if the two disagree.
    expect(game.act(seat, { ...action }), String(refusal)).toBe(refusal === null);
  }
  // Shows that the run has met every listed reason at least once. Other seeds or odds may miss a
  // rare one.
  expect(refused).toEqual(new Set([null, 'piece', 'cell', 'range', 'target', 'full', 'potions']));
});

test("players cannot see each other's hands or face-down cards, and a turn needs both", () => {
  // Two different decks, so that a name in a hand tells whose deck it came from.
  const [one, two] = [DECKS[0]!.cards, DECKS[1]!.cards];
  const game = new NimbrelReferee([one, two], 0, seededRandom(3));
  const seen = (seat: number | null) => recordOf(game.view(seat)['game']);
  const hands = (seat: number | null) => recordsOf(seen(seat)['players']).map(({ hand }) => hand as string[]);
  // Each view puts the viewer first, so index 0 is player 1's own hand here.
  expect(hands(1)[0]!.every((id) => two.includes(id))).toBe(true);
  // The opponent's hand and both hands seen by a spectator shrink to a single value: no card has a
  // name.
  expect(new Set([...hands(0)[1]!, ...hands(null).flat()])).toEqual(new Set(['']));
  for (let turn = 1; turn <= 6; turn++) {
    // Lays every affordable card at the first holding that accepts it.
    const lays = hands(0)[0]!.flatMap(() => [0, 1, 2, 3].map((at) => [0, at]));
    // An index that is not a number is refused without using up the turn, as the next action
    // shows.
    expect(game.act(0, { lays: [[{ toString: 1 }, 0]] })).toBe(false);
    expect(game.act(0, { lays: lays.slice(0, 4) })).toBe(true);
    // Seat 0 has already finished this turn and has to wait for the other player.
    expect(game.act(0, { lays: [] })).toBe(false);
    // Seen by seat 1, side 1 is the opponent, so these are the cards that seat 0 has just laid.
    const pieces = JSON.stringify(recordsOf(seen(1)['holdings']).map(({ sides }) => (sides as unknown[])[1]));
    // Only in the first turn are all of them still face down; later, revealed cards may have
    // names.
    if (turn === 1) expect(pieces).not.toMatch(/"id":"\w/);
    // Completes the turn for the second player, which starts the reveal.
    game.lapse(1);
  }
  expect(game.end).not.toBeNull();
  // The deck keeps its size, so it is refused for holding nothing but copies of one card.
  expect(readSetup('nimbrel', [...one].fill('imp'))).toBeNull();
  expect(readSetup('nimbrel', one)).toEqual(one);
});

test('no gold is created or lost when players leave the card table at any time', () => {
  const random = seededRandom(11);
  for (let evening = 0; evening < 40; evening++) {
    const game = new HoldemReferee(4, 200, random);
    let home = 0;
    for (let words = 0; words < 400 && !game.end; words++) {
      const [seat = 0] = game.due;
      const view = game.view(seat);
      const cards = recordsOf(view['seats']).map((one) => one['cards'] as unknown[]);
      // True only if the viewer has to move. Between hands the turn is null, and cards may then be
      // open.
      if (view['turn'] === 0) {
        expect(cards[0]!.every((card) => card !== null)).toBe(true);
        expect(cards[1]!.every((card) => card === null)).toBe(true);
      }
      // May pick a seat that has already left, which must bring no gold a second time.
      if (random() < 0.02) home += game.leave(Math.floor(random() * 4));
      else if (random() < 0.1) game.lapse(seat);
      else
        game.act(seat, {
          move: random() < 0.2 ? 'fold' : random() < 0.4 ? { raiseTo: random() * 300 } : 'call',
        });
    }
    const left = game.payouts.reduce((sum, gold) => sum + gold, 0);
    // Four players with 200 each. The sum is checked only at the end: if someone leaves during a
    // hand with 190 of 200, the other 10 are in the pot, and `payouts` does not show them yet.
    if (game.end) expect(home + left).toBe(800);
  }
});

test('the last player at the table wins the blinds, even without having paid any', () => {
  // A constant 0 makes seat 0 the dealer, so the blinds are seats 1 and 2 and seat 3 acts first.
  const game = new HoldemReferee(4, 200, () => 0);
  const [first = 0] = game.due;
  const blinds = [(first + 2) % 4, (first + 3) % 4];
  const home = blinds.map((seat) => game.leave(seat));
  // With the blinds gone, this fold leaves only the dealer, who must get the blinds without having
  // bet.
  game.act(first, { move: 'fold' });
  expect([...home, ...game.payouts].reduce((sum, gold) => sum + gold, 0)).toBe(800);
});

test("players see the others' last actions until the next cards", () => {
  const game = new HoldemReferee(2, 0, seededRandom(2));
  const says = (move: unknown) => game.act(game.due[0]!, { move });
  const [first = 0] = game.due;
  const heard = () => (game.view(first)['said'] as ({ word: string } | null)[]).map((one) => one?.word);
  says({ raiseTo: 6 });
  expect(heard()).toEqual(['raise', undefined]);
  says('call');
  // The call ends the round and brings three cards. The raise is forgotten, but the call that
  // brought them is still heard.
  expect([heard(), recordOf(game.view(first))['board']]).toEqual([
    [undefined, 'call'],
    expect.objectContaining({ length: 3 }),
  ]);
  // The same move is heard as a check when there is nothing to pay.
  says('call');
  expect(heard()).toContain('check');
});
