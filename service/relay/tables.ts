/**
 * The card tables of a room. The relay runs each game: it holds the cards, shows each player only what they
 * may see, and pays out the gold at the end. A player whose connection breaks gets the seat back as long as
 * the others wait.
 */

import { randomInt } from 'node:crypto';
import type { UnknownRecord } from '../../src/core/loose';
import { chooseLostCard } from '../../src/rules/cards/nimbrel/collection';
import { type Referee, SEATS, type TableGame } from '../../src/rules/cards/online/game';
import { beginGame, readSetup } from '../../src/rules/cards/online/referee';
import type { Body } from '../../src/rules/online/messages';
import {
  gameOfTable,
  IDLE_TURNS,
  readCrown,
  type TableEnd,
  TURN_SECONDS,
} from '../../src/rules/online/tables';
import {
  claimStake,
  payCard,
  payOut,
  type Rated,
  rate,
  takeApprovedDeck,
  updateGrandmaster,
} from '../accounts/stakes';
import { catchErrors } from '../catchErrors';
import { type Database, publish } from '../database/database';
import type { Member, Room } from './room';

/** Milliseconds that a seat is held for a player who is not in the room, while no game runs. */
const EMPTY_SEAT_TIMEOUT_MS = 30_000;
const MAX_TABLES = 64;

interface Seat {
  readonly id: string;
  readonly name: string;
  setup: readonly string[] | null;
  /** The deck that the service has approved, if the player wants the game to count. */
  approvedDeck: string | null;
  /** The king that leads their army. */
  crown: number;
  /** The stake on the table, and its gold. */
  stake: string | null;
  gold: number;
  /** The loser pays one of their cards. */
  forCard: boolean;
  /** The database is being asked for the stake: no second one may be put down meanwhile. */
  staking: boolean;
  idle: number;
  awaySince: number | null;
}

class Table {
  readonly seats: (Seat | null)[];
  readonly watching = new Set<string>();
  referee: Referee | null = null;
  /** The players of the game, in the referee's order. */
  players: readonly Seat[] = [];
  /** When the turn began, and its number. */
  dueAt = 0;
  turns = 0;
  /** Why the loser's part ended early; null if they have left the table. */
  lostBy: 'idle' | 'forfeit' | null = null;
  /** The game is over, and the gold is being paid out. */
  ending = false;
  end: Pick<TableEnd, 'by' | 'winner' | 'pot' | 'card'> | null = null;
  /** What each player has brought, as one text. */
  decks: readonly string[] = [];
  season: ReadonlyMap<string, Rated> = new Map();
  /** Each player's last view of a finished game, and who no longer looks at it. */
  last: readonly UnknownRecord[] = [];
  readonly done = new Set<string>();

  constructor(
    readonly name: string,
    readonly game: TableGame,
  ) {
    this.seats = Array.from({ length: SEATS[game] }, () => null);
  }

  seatOf(id: string): Seat | null {
    return this.seats.find((seat) => seat?.id === id) ?? null;
  }

  /** What the player gets back if the game stops now. */
  shareOf(seat: Seat): number {
    return this.referee?.payouts[this.players.indexOf(seat)] ?? seat.gold;
  }

  /** Removes the last game. */
  clear(): void {
    this.end = null;
    this.players = [];
    this.last = [];
    this.done.clear();
  }

  get isEmpty(): boolean {
    return this.watching.size === 0 && this.seats.every((seat) => seat === null);
  }
}

/** The table's place in the room: only one game at a time is played there. */
const spotOf = ({ name, game }: Table): string => name.slice(game.length);

const random = (): number => randomInt(2 ** 32) / 2 ** 32;

export class Tables {
  readonly #tables = new Map<string, Table>();
  #timer: ReturnType<typeof setInterval> | undefined;

  constructor(
    private readonly room: Room,
    private readonly database: Database,
    private readonly relay: string,
    private readonly now: () => number,
  ) {}

  receive(member: Member, message: Body<'table'>): void {
    const { op, table: name } = message;
    const known = this.#tables.get(name);
    const game = gameOfTable(name);
    if (!game || (!known && op !== 'look')) {
      this.#refuse(member, 'noTable');
      return;
    }
    if (!known && this.#tables.size >= MAX_TABLES && !this.#dropUnused()) {
      this.#refuse(member, 'busy');
      return;
    }
    const table = known ?? new Table(name, game);
    this.#tables.set(table.name, table);
    this.#timer ??= setInterval(() => catchErrors('the card tables', () => this.#tick()), 1000);
    switch (op) {
      case 'look': {
        table.watching.add(member.id);
        const seat = table.seatOf(member.id);
        if (seat) seat.awaySince = null;
        break;
      }
      case 'away':
        table.watching.delete(member.id);
        this.#freeSeat(table, member.id);
        break;
      case 'sit':
        if (!this.#sit(table, member)) return;
        break;
      case 'ready':
        void this.#ready(table, member, message).catch(() => this.#refuse(member, 'stake'));
        return;
      case 'vouch':
        void this.#vouch(table, member, message.order).catch(() => {});
        return;
      case 'unready':
        this.#unready(table, member);
        break;
      case 'giveUp':
        this.#giveUp(table, member);
        break;
      case 'act':
        if (this.#act(table, member, message.action)) break;
        this.#refuse(member, table.referee ? 'stale' : 'noGame');
        return;
    }
    this.#sendState(table);
  }

  /** Removes a table that is only looked at: looking costs nothing, and must not keep others from playing. */
  #dropUnused(): boolean {
    for (const { name, seats } of this.#tables.values())
      if (seats.every((seat) => seat === null)) return this.#tables.delete(name);
    return false;
  }

  #refuse(member: Member, code: string): false {
    member.send({ t: 'table', op: 'refused', code });
    return false;
  }

  // --- Seats

  #sit(table: Table, member: Member): boolean {
    if (table.seatOf(member.id)) return this.#refuse(member, 'seated');
    if (table.referee) return this.#refuse(member, 'inGame');
    for (const other of this.#tables.values()) {
      if (other === table) continue;
      if (other.seatOf(member.id)) return this.#refuse(member, 'accountSeated');
      if (other.referee && spotOf(other) === spotOf(table)) return this.#refuse(member, 'otherGame');
    }
    const free = table.seats.indexOf(null);
    if (free < 0) return this.#refuse(member, 'full');
    table.clear();
    const { id, name } = member.player;
    const fresh = {
      setup: null,
      approvedDeck: null,
      crown: 0,
      stake: null,
      gold: 0,
      forCard: false,
      staking: false,
      idle: 0,
      awaySince: null,
    };
    table.seats[free] = { id, name, ...fresh };
    return true;
  }

  async #vouch(table: Table, member: Member, order: string): Promise<void> {
    const deck = await takeApprovedDeck(this.database, order, member.id);
    const seat = table.seatOf(member.id);
    if (!seat) return;
    seat.approvedDeck = deck;
    this.#sendState(table);
  }

  /** Puts down an army or a deck, and the gold to play for. */
  async #ready(
    table: Table,
    member: Member,
    { setup: raw, stake, crown: king }: Extract<Body<'table'>, { op: 'ready' }>,
  ): Promise<void> {
    const seat = table.seatOf(member.id);
    const setup = readSetup(table.game, raw);
    if (!seat || table.referee || seat.staking || seat.setup || !setup) {
      const sitsElsewhere = !seat && [...this.#tables.values()].some((other) => other.seatOf(member.id));
      const unseated = sitsElsewhere ? 'tableDiffers' : 'notSeated';
      const unready = setup ? 'ready' : 'shape';
      this.#refuse(member, !seat ? unseated : table.referee ? 'inGame' : unready);
      return;
    }
    let gold = 0;
    let forCard = false;
    if (stake !== undefined) {
      seat.staking = true;
      // Without the database no stake can be paid out either.
      const put = await claimStake(this.database, stake, member.id, this.relay).catch(
        () => 'closed' as const,
      );
      seat.staking = false;
      if (put === null || put === 'closed') {
        this.#refuse(member, put === null ? 'stake' : 'stakesClosed');
        return;
      }
      gold = put.gold;
      forCard = put.deck !== null;
      seat.stake = stake;
      // The player has got up meanwhile, or the table is gone.
      if (table.seatOf(member.id) !== seat || this.#tables.get(table.name) !== table) {
        await this.#payBack(seat, gold);
        return;
      }
      // Only a game with the staked deck can cost one of its cards.
      if (forCard && put.deck !== setup.join(' ')) {
        await this.#payBack(seat, gold);
        this.#refuse(member, 'stake');
        return;
      }
    }
    const other = table.seats.find((one) => one !== seat && one?.setup);
    if (other && (other.gold !== gold || other.forCard !== forCard)) {
      await this.#payBack(seat, gold);
      const isGold = other.gold !== gold;
      this.#refuse(member, !isGold ? 'cardDiffers' : gold === 0 ? 'stakeNeeded' : 'stakeDiffers');
      return;
    }
    table.clear();
    seat.gold = gold;
    seat.forCard = forCard;
    seat.setup = setup;
    seat.crown = readCrown(king) ?? 0;
    this.#deal(table);
    this.#sendState(table);
  }

  #unready(table: Table, member: Member): void {
    const seat = table.seatOf(member.id);
    if (!seat || table.referee) return;
    void this.#payBack(seat);
    seat.setup = null;
    seat.forCard = false;
    seat.approvedDeck = null;
    table.done.add(member.id);
  }

  /** Gives up a game for two, and stays seated. In Hold'em players fold, or leave. */
  #giveUp(table: Table, member: Member): void {
    const { referee, players, game } = table;
    const place = players.findIndex(({ id }) => id === member.id);
    if (!referee || referee.end || place < 0 || game === 'holdem') return;
    table.lostBy = 'forfeit';
    referee.leave(place);
    this.#afterMove(table);
  }

  /** Pays back `gold` of the stake, by default all of it. */
  async #payBack(seat: Seat, gold = seat.gold): Promise<void> {
    const { stake } = seat;
    // `seat.gold` stays: the result of the game says what it was played for.
    seat.stake = null;
    if (stake === null) return;
    try {
      await payOut(this.database, stake, gold);
      if (gold > 0) this.#notifyPaidBack(seat.id);
    } catch (error) {
      // The stake is free again when this relay is gone.
      console.error('[relay] a stake could not be paid out:', error);
    }
  }

  /** The player may be in another room or on another relay by now: the gold waits at the service. */
  #notifyPaidBack(to: string): void {
    void publish(this.database, { k: 'tell', to, frame: { t: 'table', op: 'home' } }).catch(() => {});
  }

  // --- The game

  /**
   * Begins a game if all players are ready and here. A player who has just left would lose the stake without having
   * played. Returns whether the game has begun.
   */
  #deal(table: Table): boolean {
    const seated = table.seats.flatMap((seat) => seat ?? []);
    if (seated.length < 2 || seated.some(({ id, setup }) => !setup || !this.room.inside.has(id)))
      return false;
    const [{ gold }] = seated as [Seat];
    const setups = seated.map(({ setup }) => setup ?? []);
    try {
      table.referee = beginGame(table.game, setups, gold, random);
    } catch (error) {
      console.error('[relay] a game could not be dealt:', error);
      for (const seat of seated) {
        void this.#payBack(seat);
        seat.setup = null;
        this.room.inside.get(seat.id)?.send({ t: 'table', op: 'refused', code: 'rand' });
      }
      return false;
    }
    table.players = seated;
    table.end = null;
    table.season = new Map();
    table.decks = setups.map((setup) => setup.join(' '));
    table.dueAt = this.now();
    table.turns = table.referee.turns;
    table.lostBy = null;
    return true;
  }

  #act(table: Table, member: Member, action: UnknownRecord): boolean {
    const { referee, players } = table;
    const place = players.findIndex(({ id }) => id === member.id);
    if (!referee || place < 0 || !referee.act(place, action)) return false;
    players[place]!.idle = 0;
    this.#afterMove(table);
    return true;
  }

  /** After a move: perhaps the next turn, or the end. */
  #afterMove(table: Table): void {
    const { referee } = table;
    if (!referee) return;
    if (referee.turns !== table.turns) table.dueAt = this.now();
    table.turns = referee.turns;
    if (referee.end) this.#finish(table);
  }

  /** Pays out the gold before the players learn that the game is over. */
  #finish(table: Table): void {
    const { referee, players } = table;
    if (!referee?.end || table.ending) return;
    table.ending = true;
    const { how, winner } = referee.end;
    const { payouts } = referee;
    const pot = payouts.reduce((sum, gold) => sum + gold, 0);
    const paid = Promise.all(players.map((seat, place) => this.#payBack(seat, payouts[place] ?? 0)));
    void Promise.all([this.#payCard(table, winner), paid]).then(([card]) => {
      table.end = { by: how === 'left' ? (table.lostBy ?? how) : how, winner, pot, card };
      // The board stays as it was until a player is ready for another game.
      table.last = players.map((_, place) => referee.view(place));
      table.referee = null;
      table.ending = false;
      for (const seat of players) {
        seat.setup = null;
        seat.idle = 0;
      }
      this.#sendState(table);
      this.#rate(table);
      // Whether the next game counts is a new choice.
      for (const seat of players) seat.approvedDeck = null;
    });
  }

  /** Returns the card that the loser has paid; null if they did not play for one. */
  async #payCard({ players }: Table, winner: number | null): Promise<string | null> {
    const [won, lost] = winner === null ? [] : [players[winner], players[1 - winner]];
    if (!won?.forCard || !lost?.forCard || !won.setup || !lost.setup) return null;
    const card = chooseLostCard(lost.setup, won.setup, random);
    try {
      await this.database.begin((sql) => payCard(sql, lost.id, won.id, card));
      return card;
    } catch (error) {
      console.error('[relay] a card could not be paid:', error);
      return null;
    }
  }

  /** Rates the game for the season's board. */
  #rate(table: Table): void {
    const { players, game, end, decks } = table;
    const [one, other] = players;
    const counts =
      game === 'gambit' ||
      (game === 'nimbrel' &&
        players.every(({ approvedDeck }, at) => approvedDeck !== null && approvedDeck === decks[at]));
    if (!one || !other || !counts || !end || end.winner === null) return;
    const pair = end.winner === 0 ? ([one.id, other.id] as const) : ([other.id, one.id] as const);
    void this.database
      .begin((sql) => rate(sql, game, pair, this.now()))
      .then((season) => {
        table.season = season;
        this.#sendState(table);
        return game === 'gambit' ? this.database.begin((sql) => updateGrandmaster(sql, this.now())) : null;
      })
      .then((crowned) => {
        if (crowned) this.room.inside.get(crowned)?.send({ t: 'notice', kind: 'grandmaster' });
      })
      .catch((error: unknown) => console.error('[relay] a game could not be rated:', error));
  }

  /** Frees the player's seat. In a running game this loses their part. */
  #freeSeat(table: Table, id: string): void {
    const at = table.seats.findIndex((seat) => seat?.id === id);
    const seat = table.seats[at];
    if (!seat) return;
    const place = table.players.indexOf(seat);
    if (table.referee && place >= 0) {
      void this.#payBack(seat, table.referee.leave(place));
      this.#afterMove(table);
    } else void this.#payBack(seat);
    table.seats[at] = null;
  }

  #tick(): void {
    const now = this.now();
    for (const table of this.#tables.values()) {
      for (const seat of table.seats) {
        if (!seat) continue;
        const isHere = this.room.inside.has(seat.id);
        if (isHere) seat.awaySince = null;
        else seat.awaySince ??= now;
        if (table.referee || seat.awaySince === null || now - seat.awaySince <= EMPTY_SEAT_TIMEOUT_MS)
          continue;
        this.#freeSeat(table, seat.id);
        this.#sendState(table);
      }
      for (const id of table.watching) if (!this.room.inside.has(id)) table.watching.delete(id);
      this.#checkTurnTime(table, now);
      // The player that the others waited for may have left, or come back.
      if (!table.referee && this.#deal(table)) this.#sendState(table);
      if (table.isEmpty) this.#tables.delete(table.name);
    }
    if (this.#tables.size > 0) return;
    clearInterval(this.#timer);
    this.#timer = undefined;
  }

  #checkTurnTime(table: Table, now: number): void {
    const { referee, players } = table;
    if (!referee || now - table.dueAt < TURN_SECONDS * 1000) return;
    const late = referee.due.flatMap((place) => players[place] ?? []);
    for (const seat of late) seat.idle++;
    table.dueAt = now;
    const isLetGo = late.length === players.length && late.every(({ idle }) => idle >= IDLE_TURNS);
    if (isLetGo && referee.letGo) referee.letGo();
    else
      for (const seat of late) {
        if (seat.idle < IDLE_TURNS) referee.lapse(players.indexOf(seat));
        else {
          table.lostBy = 'idle';
          this.#freeSeat(table, seat.id);
        }
      }
    this.#afterMove(table);
    this.#sendState(table);
  }

  #sendState(table: Table): void {
    const { referee, players, seats, done } = table;
    const now = this.now();
    for (const id of table.watching) {
      const member = this.room.inside.get(id);
      if (!member) continue;
      const place = players.findIndex((seat) => seat.id === id);
      const seat = seats.findIndex((one) => one?.id === id);
      const end = done.has(id) ? null : table.end;
      const view = referee
        ? referee.view(place < 0 ? null : place)
        : ((end && table.last[Math.max(0, place)]) ?? null);
      member.send({
        t: 'table',
        op: 'state',
        state: {
          table: table.name,
          seats: (referee || end ? players : seats).map(
            (one) =>
              one && {
                id: one.id,
                name: one.name,
                ready: one.setup !== null,
                gold: one.gold,
                forCard: one.forCard,
                ranked: one.approvedDeck !== null,
                crown: one.crown,
                away: one.awaySince !== null || !seats.includes(one),
              },
          ),
          you: seat < 0 ? null : referee || end ? place : seat,
          playing: referee !== null,
          due: referee?.due ?? [],
          left: referee ? Math.max(0, TURN_SECONDS - Math.floor((now - table.dueAt) / 1000)) : 0,
          view,
          end: end && { ...end, season: table.season.get(id) ?? null },
        },
      });
    }
  }

  /** Pays out all stakes when the room is empty or the relay ends. */
  async stop(): Promise<void> {
    clearInterval(this.#timer);
    const tables = [...this.#tables.values()];
    this.#tables.clear();
    await Promise.all(
      tables.flatMap((table) => table.seats.map((seat) => seat && this.#payBack(seat, table.shareOf(seat)))),
    );
  }
}
