/**
 * The card tables of a room. The relay keeps each game: it holds the cards, tells each player only what they may see,
 * and says at the end where the gold goes. Whoever's line breaks finds their seat again as long as the others wait.
 */

import { randomInt } from 'node:crypto';
import type { UnknownRecord } from '../../src/core/loose';
import { type Referee, SEATS, type TableGame } from '../../src/rules/cards/online/game';
import { beginGame, readSetup } from '../../src/rules/cards/online/referee';
import type { Body } from '../../src/rules/online/messages';
import { gameOfTable, IDLE_TURNS, readCrown, TURN_SECONDS } from '../../src/rules/online/tables';
import { crown, payOut, putDown, type Rated, rate, vouchedDeck } from '../accounts/stakes';
import { contain } from '../contain';
import { type Database, publish } from '../database/database';
import type { Member, Room } from './room';

/** Milliseconds for which a seat waits for somebody who is not in the room, while no game is on. */
const WAITS = 30_000;
const MOST_TABLES = 64;

interface Seat {
  readonly id: string;
  readonly name: string;
  setup: readonly string[] | null;
  /** The deck that the realm has vouched for, if they want the game to count. */
  vouched: string | null;
  /** Whose king leads their army. */
  crown: number;
  /** The stake that lies on the table, and its gold. */
  stake: string | null;
  gold: number;
  /** The realm is asked about their stake. */
  staking: boolean;
  idle: number;
  awaySince: number | null;
}

class Table {
  readonly seats: (Seat | null)[];
  readonly watching = new Set<string>();
  referee: Referee | null = null;
  /** Who plays, by the referee's seats. */
  players: readonly Seat[] = [];
  dueAt = 0;
  /** The clock has ended it. */
  idled = false;
  /** It is over, and the gold is being paid out. */
  ending = false;
  end: { readonly by: string; readonly winner: number | null; readonly pot: number } | null = null;
  /** What each of the players has brought, as one text. */
  decks: readonly string[] = [];
  season: ReadonlyMap<string, Rated> = new Map();
  /** How each of the players has last seen a game that is over, and who is done with looking at it. */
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

  /** What somebody takes home if nobody plays on. */
  shareOf(seat: Seat): number {
    return this.referee?.payouts[this.players.indexOf(seat)] ?? seat.gold;
  }

  /** Nobody looks at the last game any more. */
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

/** Where in the room it stands: one plays one game at a time there. */
const standsAt = ({ name, game }: Table): string => name.slice(game.length);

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

  hear(member: Member, message: Body<'table'>): void {
    const { op, table: name } = message;
    const known = this.#tables.get(name);
    const game = gameOfTable(name);
    if (!game || (!known && op !== 'look')) {
      this.#refuse(member, 'noTable');
      return;
    }
    if (!known && this.#tables.size >= MOST_TABLES) {
      this.#refuse(member, 'busy');
      return;
    }
    const table = known ?? new Table(name, game);
    this.#tables.set(table.name, table);
    this.#timer ??= setInterval(() => contain('the card tables', () => this.#tick()), 1000);
    switch (op) {
      case 'look': {
        table.watching.add(member.id);
        const seat = table.seatOf(member.id);
        if (seat) seat.awaySince = null;
        break;
      }
      case 'away':
        table.watching.delete(member.id);
        this.#getUp(table, member.id);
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
      case 'act':
        if (this.#act(table, member, message.action)) break;
        this.#refuse(member, table.referee ? 'stale' : 'noGame');
        return;
    }
    this.#tell(table);
  }

  #refuse(member: Member, code: string): false {
    member.tell({ t: 'table', op: 'refused', code });
    return false;
  }

  // --- Seats

  #sit(table: Table, member: Member): boolean {
    if (table.seatOf(member.id)) return this.#refuse(member, 'seated');
    if (table.referee) return this.#refuse(member, 'inGame');
    for (const other of this.#tables.values()) {
      if (other === table) continue;
      if (other.seatOf(member.id)) return this.#refuse(member, 'accountSeated');
      if (other.referee && standsAt(other) === standsAt(table)) return this.#refuse(member, 'otherGame');
    }
    const free = table.seats.indexOf(null);
    if (free < 0) return this.#refuse(member, 'full');
    table.clear();
    const { id, name } = member.player;
    const fresh = {
      setup: null,
      vouched: null,
      crown: 0,
      stake: null,
      gold: 0,
      staking: false,
      idle: 0,
      awaySince: null,
    };
    table.seats[free] = { id, name, ...fresh };
    return true;
  }

  async #vouch(table: Table, member: Member, order: string): Promise<void> {
    const deck = await vouchedDeck(this.database, order, member.id);
    const seat = table.seatOf(member.id);
    if (!seat) return;
    seat.vouched = deck;
    this.#tell(table);
  }

  /** Brings an army or a deck to the table, and the gold that one plays for. */
  async #ready(
    table: Table,
    member: Member,
    { setup: raw, stake, crown: king }: Extract<Body<'table'>, { op: 'ready' }>,
  ): Promise<void> {
    const seat = table.seatOf(member.id);
    const setup = readSetup(table.game, raw);
    if (!seat || table.referee || seat.staking || seat.setup || !setup) {
      this.#refuse(member, !seat ? 'notSeated' : table.referee ? 'inGame' : 'ready');
      return;
    }
    let gold = 0;
    if (stake !== undefined) {
      seat.staking = true;
      const put = await putDown(this.database, stake, member.id, this.relay).catch(() => null);
      seat.staking = false;
      if (put === null) {
        this.#refuse(member, 'stake');
        return;
      }
      gold = put;
      seat.stake = stake;
      // They have got up meanwhile, or everybody has gone.
      if (table.seatOf(member.id) !== seat || this.#tables.get(table.name) !== table) {
        await this.#goHome(seat, gold);
        return;
      }
    }
    const other = table.seats.find((one) => one !== seat && one?.setup);
    if (other && other.gold !== gold) {
      await this.#goHome(seat, gold);
      this.#refuse(member, gold === 0 ? 'stakeNeeded' : 'stakeDiffers');
      return;
    }
    table.clear();
    seat.gold = gold;
    seat.setup = setup;
    seat.crown = readCrown(king) ?? 0;
    this.#deal(table);
    this.#tell(table);
  }

  #unready(table: Table, member: Member): void {
    const seat = table.seatOf(member.id);
    if (!seat || table.referee) return;
    void this.#goHome(seat);
    seat.setup = null;
    seat.vouched = null;
    table.done.add(member.id);
  }

  /** So much of the stake comes back, or all of it. */
  async #goHome(seat: Seat, gold = seat.gold): Promise<void> {
    const { stake } = seat;
    seat.stake = null;
    seat.gold = 0;
    if (stake === null) return;
    try {
      await payOut(this.database, stake, gold);
      if (gold > 0) this.#tellOfGold(seat.id);
    } catch (error) {
      // It comes home when this relay is gone.
      console.error('[relay] a stake could not be paid out:', error);
    }
  }

  /** They may have gone to another room, or to another relay: the gold waits for them with the realm. */
  #tellOfGold(to: string): void {
    void publish(this.database, { k: 'tell', to, frame: { t: 'table', op: 'home' } }).catch(() => {});
  }

  // --- The game

  #deal(table: Table): void {
    const seated = table.seats.flatMap((seat) => seat ?? []);
    if (seated.length < 2 || seated.some(({ setup }) => !setup)) return;
    const [{ gold }] = seated as [Seat];
    table.players = seated;
    table.end = null;
    table.season = new Map();
    table.decks = seated.map(({ setup }) => setup?.join(' ') ?? '');
    table.referee = beginGame(
      table.game,
      seated.map(({ setup }) => setup ?? []),
      gold,
      random,
    );
    table.dueAt = this.now();
    table.idled = false;
  }

  #act(table: Table, member: Member, action: UnknownRecord): boolean {
    const { referee, players } = table;
    const place = players.findIndex(({ id }) => id === member.id);
    if (!referee || place < 0 || !referee.act(place, action)) return false;
    players[place]!.idle = 0;
    this.#follow(table);
    return true;
  }

  /** Somebody else's turn, or the end. */
  #follow(table: Table): void {
    table.dueAt = this.now();
    if (table.referee?.end) this.#finish(table);
  }

  /** The gold is on its way home before anybody hears that it is over. */
  #finish(table: Table): void {
    const { referee, players } = table;
    if (!referee?.end || table.ending) return;
    table.ending = true;
    const { how, winner } = referee.end;
    const { payouts } = referee;
    const pot = payouts.reduce((sum, gold) => sum + gold, 0);
    void Promise.all(players.map((seat, place) => this.#goHome(seat, payouts[place] ?? 0))).then(() => {
      table.end = { by: table.idled && how === 'left' ? 'idle' : how, winner, pot };
      // The board stays as it was, until somebody is ready for another game.
      table.last = players.map((_, place) => referee.view(place));
      table.referee = null;
      table.ending = false;
      for (const seat of players) {
        seat.setup = null;
        seat.idle = 0;
      }
      this.#tell(table);
      this.#rate(table);
      // For the next game they choose anew whether it counts.
      for (const seat of players) seat.vouched = null;
    });
  }

  /** What the season's board makes of it. */
  #rate(table: Table): void {
    const { players, game, end, decks } = table;
    const [one, other] = players;
    const counts =
      game === 'gambit' ||
      (game === 'nimbrel' && players.every(({ vouched }, at) => vouched !== null && vouched === decks[at]));
    if (!one || !other || !counts || !end || end.winner === null) return;
    const pair = end.winner === 0 ? ([one.id, other.id] as const) : ([other.id, one.id] as const);
    void this.database
      .begin((sql) => rate(sql, game, pair, this.now()))
      .then((season) => {
        table.season = season;
        this.#tell(table);
        return game === 'gambit' ? this.database.begin((sql) => crown(sql, this.now())) : null;
      })
      .then((crowned) => {
        if (crowned) this.room.inside.get(crowned)?.tell({ t: 'notice', kind: 'grandmaster' });
      })
      .catch((error: unknown) => console.error('[relay] a game could not be rated:', error));
  }

  /** Somebody stands up: of a game that is on, they lose their part. */
  #getUp(table: Table, id: string): void {
    const at = table.seats.findIndex((seat) => seat?.id === id);
    const seat = table.seats[at];
    if (!seat) return;
    const place = table.players.indexOf(seat);
    if (table.referee && place >= 0) {
      void this.#goHome(seat, table.referee.leave(place));
      this.#follow(table);
    } else void this.#goHome(seat);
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
        if (!table.referee && seat.awaySince !== null && now - seat.awaySince > WAITS)
          this.#getUp(table, seat.id);
      }
      for (const id of table.watching) if (!this.room.inside.has(id)) table.watching.delete(id);
      this.#clock(table, now);
      if (table.isEmpty) this.#tables.delete(table.name);
    }
    if (this.#tables.size > 0) return;
    clearInterval(this.#timer);
    this.#timer = undefined;
  }

  #clock(table: Table, now: number): void {
    const { referee, players } = table;
    if (!referee || now - table.dueAt < TURN_SECONDS * 1000) return;
    const late = referee.due.flatMap((place) => players[place] ?? []);
    for (const seat of late) seat.idle++;
    const isLetGo = late.length === players.length && late.every(({ idle }) => idle >= IDLE_TURNS);
    if (isLetGo && referee.letGo) referee.letGo();
    else
      for (const seat of late) {
        if (seat.idle < IDLE_TURNS) referee.lapse(players.indexOf(seat));
        else {
          table.idled = true;
          this.#getUp(table, seat.id);
        }
      }
    this.#follow(table);
    this.#tell(table);
  }

  #tell(table: Table): void {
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
      member.tell({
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
                ranked: one.vouched !== null,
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

  /** Nobody is here any more, or the relay goes: everybody has what is theirs by now. */
  async stop(): Promise<void> {
    clearInterval(this.#timer);
    const tables = [...this.#tables.values()];
    this.#tables.clear();
    await Promise.all(
      tables.flatMap((table) => table.seats.map((seat) => seat && this.#goHome(seat, table.shareOf(seat)))),
    );
  }
}
