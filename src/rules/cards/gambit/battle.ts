/**
 * The army game: two armies with kings on a board. A side wins by killing the other king or all other units.
 */

import boardsCsv from '../../../../data/tables/gambitBoards.csv?raw';
import { pick, type RandomSource } from '../../../core/random';
import { list, readTable, text } from '../../../core/table';
import { KING, type Unit, unitOf } from './army';

/**
 * Side 0 is dealt to the left edge and plays first. The number also indexes `potions`.
 */
export type Side = 0 | 1;

export const COLS = 11;
export const ROWS = 7;
export const ACTIONS = 3;
export const MOVE = 3;
/**
 * Counted as the larger of the column and row distances, so a cell 4 columns and 4 rows away is
 * still in range.
 */
export const RANGE = 4;
export const HEALS = 15;
/** Range of random factors on the attack. */
export const BLOW = [0.8, 1.2] as const;
/** Rounds after which a warning becomes a hazard. */
export const HAZARD_ROUNDS = 3;
export const HAZARDS = { fire: 10, spikes: 8, poison: 6 } as const;
export type HazardKind = keyof typeof HAZARDS;
const KINDS: readonly HazardKind[] = ['fire', 'spikes', 'poison'];
/**
 * The number of cells that `warn` aims for; it may find fewer.
 */
const WARNED = 6;

const BOARDS = readTable('gambitBoards', boardsCsv, { id: text, rows: list(text) });

export interface Cell {
  readonly col: number;
  readonly row: number;
}

/**
 * The log's events hold the same object as `fighters`, so the place and health read from an old
 * event are the current ones, not those at the time.
 */
export interface Fighter {
  readonly id: number;
  readonly side: Side;
  readonly unit: Unit;
  health: number;
  col: number;
  row: number;
}

export interface Hazard extends Cell {
  readonly kind: HazardKind;
}

/** An event for the game's log. */
export type Event =
  /** `late` if the time ran out. */
  | { readonly what: 'end'; readonly side: Side; readonly late?: boolean }
  | { readonly what: 'move'; readonly by: Fighter }
  | {
      readonly what: 'strike';
      readonly by: Fighter;
      readonly target: Fighter;
      readonly damage: number;
      readonly falls: boolean;
    }
  | { readonly what: 'potion'; readonly by: Fighter; readonly healed: number }
  | {
      readonly what: 'hazard';
      readonly by: Fighter;
      readonly kind: HazardKind;
      readonly damage: number;
      readonly falls: boolean;
    };

/**
 * `playAction` changes this object in place, but `fighters` becomes a new array when somebody
 * falls, so don't keep the old one.
 */
export interface Battle {
  readonly layout: string;
  readonly ground: readonly string[];
  fighters: Fighter[];
  turn: Side;
  round: number;
  actions: number;
  readonly potions: [number, number];
  warnings: readonly Hazard[];
  hazards: readonly Hazard[];
  winner: Side | null;
  /** The newest event is last. */
  readonly log: Event[];
}

export type Action =
  | { readonly type: 'move'; readonly piece: number; readonly col: number; readonly row: number }
  | { readonly type: 'attack'; readonly piece: number; readonly target: number }
  | { readonly type: 'potion'; readonly piece: number }
  | { readonly type: 'end'; readonly late?: boolean };

export type Refusal = 'over' | 'piece' | 'target' | 'cell' | 'range' | 'full' | 'potions';

/**
 * An army can have at most seven units besides the king, as there are seven places in front of
 * him.
 */
export function dealBattle(
  armies: readonly [readonly string[], readonly string[]],
  potions: readonly [number, number],
  random: RandomSource,
): Battle {
  const { id, rows } = pick(random, BOARDS);
  // The king is in the middle of the outer column, and the first unit in front of him.
  const places = [3, 2, 4, 1, 5, 0, 6];
  const fighters = armies.flatMap((army, side) =>
    [KING, ...army.map(unitOf)].map((unit, at): Fighter => {
      // Unit 2 of side 1, for example, gets depth 1 and row 2, which is column 11 - 1 - 1 = 9. Its
      // king has depth 0 and stands in column 10.
      const [depth, row] = at === 0 ? [0, 3] : [1, places[at - 1]!];
      return {
        id: side * 100 + at,
        side: side === 0 ? 0 : 1,
        unit,
        health: unit.health,
        col: side === 0 ? depth : COLS - 1 - depth,
        row,
      };
    }),
  );
  const battle: Battle = {
    layout: id,
    ground: rows,
    fighters,
    turn: 0,
    round: 1,
    actions: ACTIONS,
    potions: [...potions],
    warnings: [],
    hazards: [],
    winner: null,
    log: [],
  };
  // Comes after the object is built, because `warn` reads the ground to find free cells.
  battle.warnings = warn(battle, random);
  return battle;
}

/** The board before a game, with the kings only. */
export const emptyBoard = (): Battle => ({ ...dealBattle([[], []], [0, 0], () => 0), warnings: [] });

const isAt = ({ col, row }: Cell, other: Cell): boolean => col === other.col && row === other.row;

/**
 * Cells off the board count as walls, so the searches for moves and shots need no checks of the
 * bounds.
 */
export const groundAt = ({ ground }: Battle, { col, row }: Cell): string => ground[row]?.[col] ?? '#';

export const fighterAt = ({ fighters }: Battle, cell: Cell): Fighter | undefined =>
  fighters.find((fighter) => isAt(fighter, cell));

const STEPS = [
  [1, 0],
  [-1, 0],
  [0, 1],
  [0, -1],
] as const;

/** The cells that a fighter can move to. */
export function reachOf(battle: Battle, fighter: Fighter): Cell[] {
  // The fighter's own cell is only the start of the search. The slice at the end removes it, so
  // staying in place is not a move.
  const reached: Cell[] = [fighter];
  let edge: readonly Cell[] = [fighter];
  // Each pass goes one step further from the cells found in the last one, so a detour around an
  // obstacle uses up steps.
  for (let steps = 0; steps < MOVE; steps++) {
    const next: Cell[] = [];
    for (const { col, row } of edge) {
      for (const [dx, dy] of STEPS) {
        const cell = { col: col + dx, row: row + dy };
        // Fighters of both sides block the way, and so does any ground other than '.'.
        if (groundAt(battle, cell) !== '.' || fighterAt(battle, cell)) continue;
        if (reached.some((other) => isAt(other, cell))) continue;
        reached.push(cell);
        next.push(cell);
      }
    }
    edge = next;
  }
  return reached.slice(1);
}

/** Whether a unit on one cell could hit another cell. */
export function strikesFrom(battle: Battle, { reach }: Unit, from: Cell, to: Cell): boolean {
  const [dx, dy] = [to.col - from.col, to.row - from.row];
  if (reach === 'melee') return Math.abs(dx) + Math.abs(dy) === 1;
  // The line is sampled once for each step along its longer axis. From (0, 0) to (2, 1) that is
  // one point, (1, 0.5), which lies between the cells (1, 0) and (1, 1).
  const steps = Math.max(Math.abs(dx), Math.abs(dy));
  if (steps > RANGE) return false;
  // Leaves out both ends, so nothing can block a shot at a neighbouring cell.
  for (let step = 1; step < steps; step++) {
    const [col, row] = [from.col + (dx * step) / steps, from.row + (dy * step) / steps];
    // A line along the edge between two cells needs one of them free. Rounding would choose one, and another one in the
    // mirrored view of the other player.
    const cells = [
      { col: Math.ceil(col - 0.5), row: Math.ceil(row - 0.5) },
      { col: Math.floor(col + 0.5), row: Math.floor(row + 0.5) },
    ];
    // Only '#' and 'o' stop a shot, and only if they fill both cells. Fighters in between do not.
    if (cells.every((cell) => '#o'.includes(groundAt(battle, cell)))) return false;
  }
  return true;
}

/**
 * Plays an action. Returns the reason if it is refused, otherwise null. After the last action of a turn it is
 * the other side's.
 */
export function playAction(battle: Battle, action: Action, random: RandomSource): Refusal | null {
  if (battle.winner !== null) return 'over';
  if (action.type === 'end') {
    battle.log.push({ what: 'end', side: battle.turn, ...(action.late ? { late: true } : {}) });
    endTurn(battle, random);
    return null;
  }
  // The fallen are no longer in the list, so their ids are refused as well.
  const by = battle.fighters.find(({ id }) => id === action.piece);
  if (!by || by.side !== battle.turn) return 'piece';
  if (action.type === 'move') {
    if (!reachOf(battle, by).some((cell) => isAt(cell, action))) return 'cell';
    by.col = action.col;
    by.row = action.row;
    battle.log.push({ what: 'move', by });
  } else if (action.type === 'potion') {
    // All refusals come before the first change, so a refused action costs neither a potion nor an
    // action.
    if (battle.potions[by.side] === 0) return 'potions';
    // A fighter with 30 of 40 health gets 10, not 15.
    const healed = Math.min(HEALS, by.unit.health - by.health);
    if (healed === 0) return 'full';
    battle.potions[by.side] -= 1;
    by.health += healed;
    battle.log.push({ what: 'potion', by, healed });
  } else {
    const target = battle.fighters.find(({ id }) => id === action.target);
    if (!target || target.side === by.side) return 'target';
    if (!strikesFrom(battle, by.unit, by, target)) return 'range';
    // An attack of 10 does 8 to 12 damage; a random value of 0.5 gives 10 * (0.8 + 0.5 * 0.4) =
    // 10.
    const damage = Math.round(by.unit.attack * (BLOW[0] + random() * (BLOW[1] - BLOW[0])));
    battle.log.push({ what: 'strike', by, target, damage, falls: harm(battle, target, damage) });
  }
  battle.actions -= 1;
  // If the last action wins the game, the turn does not end, so no hazard does damage after the
  // victory.
  if (battle.actions === 0 && battle.winner === null) endTurn(battle, random);
  return null;
}

function harm(battle: Battle, fighter: Fighter, damage: number): boolean {
  fighter.health -= damage;
  if (fighter.health > 0) return false;
  // Has to come before the search for other units, or the fallen one would still count.
  battle.fighters = battle.fighters.filter((other) => other !== fighter);
  const others = battle.fighters.some(({ side, unit }) => side === fighter.side && unit !== KING);
  // The king does not count among the others, so losing the last unit loses the game even if he is
  // unhurt. A winner who is already set stays.
  if (fighter.unit === KING || !others) battle.winner ??= fighter.side === 0 ? 1 : 0;
  return true;
}

/** Hazards damage the fighters of the side whose turn ends. */
function endTurn(battle: Battle, random: RandomSource): void {
  // Goes through a filtered copy, as `harm` replaces the list during the loop.
  for (const by of battle.fighters.filter(({ side }) => side === battle.turn)) {
    const hazard = battle.hazards.find((cell) => isAt(cell, by));
    // Once a hazard has decided the game, the rest of the side takes no damage.
    if (!hazard || battle.winner !== null) continue;
    const { kind } = hazard;
    const damage = HAZARDS[kind];
    battle.log.push({ what: 'hazard', by, kind, damage, falls: harm(battle, by, damage) });
  }
  if (battle.winner !== null) return;
  battle.actions = ACTIONS;
  // Side 1 plays second in each round, so only the end of its turn completes one.
  if (battle.turn === 0) {
    battle.turn = 1;
    return;
  }
  battle.turn = 0;
  // The warnings of the deal become hazards at the end of round 3, do damage in rounds 4 to 6, and
  // give way to the next ones at the end of round 6. They must be taken over before new ones are
  // drawn.
  if (battle.round % HAZARD_ROUNDS === 0) {
    battle.hazards = battle.warnings;
    battle.warnings = warn(battle, random);
  }
  battle.round += 1;
}

function warn(battle: Battle, random: RandomSource): Hazard[] {
  const kind = pick(random, KINDS);
  const warned: Hazard[] = [];
  // The limit on tries ends the search on a board with few free cells.
  for (let tries = 0; tries < 40 && warned.length < WARNED; tries++) {
    // Gives columns 2 to 8, which spares the two columns at each edge where the armies start.
    const cell = { col: 2 + Math.floor(random() * (COLS - 4)), row: Math.floor(random() * ROWS) };
    if (groundAt(battle, cell) === '.' && !warned.some((other) => isAt(other, cell)))
      warned.push({ ...cell, kind });
  }
  return warned;
}
