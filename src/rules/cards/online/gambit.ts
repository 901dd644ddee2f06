/** The army game between two players. Each player's own army is on the left. */

import { intUpTo, isRecord, recordOf, recordsOf, textOf, type UnknownRecord } from '../../../core/loose';
import type { RandomSource } from '../../../core/random';
import { armyRefusal, OWN_ARMY, unitOf } from '../gambit/army';
import {
  type Action,
  type Battle,
  type Cell,
  COLS,
  dealBattle,
  type Event,
  type Fighter,
  playAction,
  type Refusal,
  type Side,
} from '../gambit/battle';
import { type GameEnd, potOfTwo, type Referee } from './game';

/** Number of recent events sent with the board. Events with deaths are always sent. */
const SENT_EVENTS = 6;
/**
 * Of 10 events, those at index 4 and later pass; earlier ones need a true falls.
 */
const isSent = (event: Event, at: number, { length }: readonly Event[]): boolean =>
  at >= length - SENT_EVENTS || ('falls' in event && event.falls);
const [MAX_PIECE, MAX_COL, MAX_ROW] = [10_000, 14, 12];

/** Validates a received action and removes unknown fields; null if it is invalid. */
export function validateTableGameAction(raw: unknown): Action | null {
  if (!isRecord(raw)) return null;
  const { type } = raw;
  if (type === 'end') return { type };
  const piece = intUpTo(raw['piece'], MAX_PIECE);
  if (piece === null) return null;
  if (type === 'potion') return { type, piece };
  if (type === 'attack') {
    const target = intUpTo(raw['target'], MAX_PIECE);
    return target === null ? null : { type, piece, target };
  }
  const [col, row] = [intUpTo(raw['col'], MAX_COL), intUpTo(raw['row'], MAX_ROW)];
  // An unknown type ends here as null as well.
  return type !== 'move' || col === null || row === null ? null : { type, piece, col, row };
}

/** Converts a position between the views of the two sides. */
const mirrored = <Place extends Cell>(place: Place): Place => ({ ...place, col: COLS - 1 - place.col });
const otherSide = (side: Side): Side => (side === 0 ? 1 : 0);

/**
 * The battle is kept as seat 0 sees it. Moves of seat 1 are mirrored on the way in by act, and its
 * board on the way out by view, so the other methods need not know about the turned view.
 */
export class GambitReferee implements Referee {
  readonly #battle: Battle;
  #left: Side | null = null;

  constructor(
    armies: readonly [readonly string[], readonly string[]],
    private readonly stake: number,
    private readonly random: RandomSource,
  ) {
    this.#battle = dealBattle(armies, [OWN_ARMY.potions, OWN_ARMY.potions], random);
  }

  /**
   * An army that makes the check throw counts as refused.
   */
  static mayPlay(army: readonly string[]): boolean {
    try {
      return armyRefusal(army, OWN_ARMY.points) === null;
    } catch {
      return false;
    }
  }

  get due(): readonly number[] {
    // Nobody is due once the game has ended, whether by a win or by leaving.
    return this.end ? [] : [this.#battle.turn];
  }

  get turns(): number {
    // Joins round and side into one number: round 3 with side 1 to move gives 7.
    return this.#battle.round * 2 + this.#battle.turn;
  }

  get end(): GameEnd | null {
    const { winner } = this.#battle;
    // A player who left loses, whatever the battle says.
    if (this.#left !== null) return { how: 'left', winner: otherSide(this.#left) };
    return winner === null ? null : { how: 'won', winner };
  }

  get payouts(): readonly number[] {
    return potOfTwo(this.stake, this.end);
  }

  act(seat: number, raw: UnknownRecord): boolean {
    const action = validateTableGameAction(raw);
    // A malformed action, a finished game and a player out of turn get the same false as a refused
    // action.
    if (!action || this.end || seat !== this.#battle.turn) return false;
    // Only a move names a cell; attacks and potions name pieces by number, which is the same in
    // both views.
    const own = seat === 1 && action.type === 'move' ? mirrored(action) : action;
    return playAction(this.#battle, own, this.random) === null;
  }

  lapse(): void {
    playAction(this.#battle, { type: 'end', late: true }, this.random);
  }

  leave(seat: number): number {
    // Only the first end counts: once one player has left or the battle is won, a later leave
    // changes nothing.
    if (!this.end) this.#left = seat === 0 ? 0 : 1;
    return 0;
  }

  view(seat: number | null): UnknownRecord {
    // The fields in rest go out unchanged to every viewer, so a new field of the battle that
    // depends on a side or a column must be named here and converted.
    const { fighters, ground, turn, potions, warnings, hazards, winner, log, ...rest } = this.#battle;
    // Seat 0 and a viewer without a seat get the board as it is kept.
    const turned = seat === 1;
    const side = (one: Side): Side => (turned ? otherSide(one) : one);
    const place = <Place extends Cell>(one: Place): Place => (turned ? mirrored(one) : one);
    const fighter = (one: Fighter): UnknownRecord => ({
      ...place(one),
      side: side(one.side),
      unit: one.unit.id,
    });
    return {
      ...rest,
      ground: turned ? ground.map((row) => [...row].reverse().join('')) : ground,
      fighters: fighters.map(fighter),
      turn: side(turn),
      potions: turned ? [potions[1], potions[0]] : potions,
      warnings: warnings.map(place),
      hazards: hazards.map(place),
      winner: winner === null ? null : side(winner),
      log: log.filter(isSent).map((event): UnknownRecord => {
        // An end event is converted by its side alone, so it must be handled before by is read.
        if (event.what === 'end') return { ...event, side: side(event.side) };
        const target = event.what === 'strike' ? { target: fighter(event.target) } : {};
        return { ...event, by: fighter(event.by), ...target };
      }),
    };
  }
}

/** Reads the board from the host, whose data is trusted. */
export function readBattle(view: UnknownRecord): Battle {
  // Undoes part of the fighter conversion in view: the id that was sent is looked up again as a
  // unit.
  const fighter = (raw: unknown): Fighter => {
    const one = recordOf(raw) as unknown as Omit<Fighter, 'unit'> & { readonly unit: string };
    return { ...one, unit: unitOf(textOf(one.unit)) };
  };
  const event = (raw: UnknownRecord): Event => {
    const { by, target } = raw;
    // Adds by and target only where the event has them, so an end event gets neither.
    const named = { ...(by ? { by: fighter(by) } : {}), ...(target ? { target: fighter(target) } : {}) };
    return { ...raw, ...named } as unknown as Event;
  };
  return {
    ...(view as unknown as Battle),
    fighters: recordsOf(view['fighters']).map(fighter),
    log: recordsOf(view['log']).map(event),
  };
}

/** Why the referee would refuse an action on this board; null if it is allowed. */
export const refusalOn = (view: UnknownRecord, action: Action): Refusal | null =>
  playAction(readBattle(structuredClone(view)), action, () => 0);
