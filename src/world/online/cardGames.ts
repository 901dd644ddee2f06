/** Card games with other players in taverns. The relay runs the game, and the service holds the stakes. */

import { Emitter } from '../../core/emitter';
import { numberOf, recordOf, recordsOf, textOf, type UnknownRecord } from '../../core/loose';
import { flatDistance } from '../../core/maths/points';
import type { MutableVec3, Vec3 } from '../../core/units';
import { type AccountService, refusalText } from '../../net/account/accountService';
import { readSeasonBoard } from '../../net/account/seasonBoard';
import type { RareziSessionClient } from '../../net/relay/sessionClient';
import { approveDeck, TableSeat, toggleSeasonBoard } from '../../net/relay/tableSeat';
import { readBattle } from '../../rules/cards/online/gambit';
import { TABLE_GAMES, type TableGame } from '../../rules/cards/online/game';
import type { Body } from '../../rules/online/messages';
import { crownsOf, gameOfTable, readTableState, type TableState, tableName } from '../../rules/online/tables';
import { type Deal, readDeals } from '../../rules/online/trade';
import { hasText, t } from '../../text/textManager';
import { type SeatSetup, showPlayersTable } from '../../ui/cards/playersTable';
import { hudText } from '../../ui/notify';
import type { CardTables } from '../towns/cardTables';
import type { Uses } from '../uses';
import { roomCorner } from './sharedPlace';
import { TableMotion } from './tableMotion';

/** Milliseconds between checks for card tables nearby, and metres up to which a table's cards are shown. */
const [CHECK_INTERVAL_MS, WATCH_RANGE_M] = [2000, 8];
/** Milliseconds for which the window sends nothing after a request, unless the response arrives earlier. */
const ANSWER_TIMEOUT_MS = 1000;

interface Open {
  readonly table: string;
  readonly seat: TableSeat;
  readonly changed: Emitter;
  /** The service is being asked for a stake. */
  staking: boolean;
  /** Until then further presses are ignored: they belong to a double-click, and would count for the next turn. */
  blockedUntil: number;
  state: TableState | null;
  refusal: string | null;
}

/** Reasons why the service has refused a stake, by its code. */
const STAKE_REFUSALS: Readonly<Partial<Record<string, string>>> = {
  busy: 'busy',
  maintenance: 'closed',
  cardsKeptFull: 'keptFull',
  cardsStakeFailed: 'purse',
  // The stake may have arrived nevertheless: then it is paid back, or used next time.
  offline: 'unknown',
};

/** Why a table has refused something. Only the army game is played on a board. */
const refused = (game: TableGame, code: string): string => {
  const keys = [
    ...(game === 'gambit' ? [] : [`cards.table.refuse.${code}`]),
    `cards.kingsGambit.rarezi.refuse.${code}`,
    `cards.kingsGambit.refuse.${code}`,
  ];
  return t(keys.find(hasText) ?? 'cards.kingsGambit.rarezi.refuse.link');
};

export class CardGames {
  #open: Open | null = null;
  /** Tables nearby, which the client watches for their players and the army game's board. */
  #around: ReadonlyMap<string, Vec3> = new Map();
  /** Names of the other players at each watched table. */
  readonly #seated = new Map<string, readonly string[]>();
  #checkedAt = 0;
  /** The table that the player has left, until the relay knows: it keeps the seats of disconnected players. */
  #left: string | null = null;
  /** The service may hold gold of the player, on a table or from a game that has ended. */
  #mayHaveGold = false;
  readonly #motion = new TableMotion();
  readonly #undo: (() => void)[];

  constructor(
    private readonly world: Uses<'body' | 'controller' | 'data' | 'placeName' | 'player' | 'streamer'>,
    private readonly client: RareziSessionClient,
    private readonly service: AccountService,
    private readonly character: string,
    private readonly settle: (deal: Deal) => void,
    private readonly tables: Pick<CardTables, 'collection' | 'gambit'>,
  ) {
    this.#undo = [
      client.tabled.on((message) => this.#receive(message)),
      world.controller.left.on(() => {
        this.#motion.forget();
        this.#seated.clear();
      }),
      // After a lost connection the player gets their seat back.
      client.welcomed.on(() => {
        this.#around = new Map();
        this.#leaveSeat();
        if (this.#open) {
          this.#open.refusal = null;
          client.sendTable({ op: 'look', table: this.#open.table });
        }
        // A game may have ended meanwhile, and the relay says so only once.
        if (this.#mayHaveGold) void this.collect();
      }),
    ];
  }

  /** Metres that a player at a table leans forward now. */
  leanOf(peer: string, now: number): number {
    return this.#motion.leanOf(peer, now);
  }

  /** Collects gold from games that ended while the player was away, and says where games still hold some. */
  async begin(): Promise<void> {
    const waiting = (await this.collect()).map(({ place, gold }) =>
      t('cards.waits.at', { gold: numberOf(gold), place: textOf(place) || t('cards.waits.tavern') }),
    );
    if (waiting.length > 0) hudText(t('cards.waits', { places: waiting.join('; ') }));
  }

  /** Collects gold from games that have ended. Returns the places where games still hold some. */
  async collect(): Promise<readonly UnknownRecord[]> {
    const answer = await this.service.ask('cashOut', { character: this.character });
    const waiting = answer.ok ? recordsOf(answer['waiting']) : [];
    this.#mayHaveGold = !answer.ok || waiting.length > 0;
    const [deal] = answer.ok ? readDeals([answer['deal']]) : [];
    if (!deal) return waiting;
    this.settle(deal);
    hudText(t('cards.home', { gold: deal.gets.gold }));
    return waiting;
  }

  #nameOf(game: TableGame, [x, , z]: Vec3): string {
    const corner: MutableVec3 = roomCorner(this.world, [0, 0, 0]);
    return tableName(game, x - corner[0], z - corner[2]);
  }

  /** Call once a frame. */
  update(): void {
    const now = performance.now();
    if (now - this.#checkedAt < CHECK_INTERVAL_MS) return;
    this.#checkedAt = now;
    this.#leaveSeat();
    const { client, world } = this;
    const around = new Map<string, Vec3>();
    const things = client.peers.size > 0 ? (world.controller.inner?.stage.things ?? []) : [];
    for (const { forCards, position } of things)
      if (forCards && flatDistance(position, world.body.pos) < WATCH_RANGE_M)
        for (const game of TABLE_GAMES) around.set(this.#nameOf(game, position), position);
    for (const table of around.keys()) if (!this.#around.has(table)) client.sendTable({ op: 'look', table });
    for (const table of this.#around.keys())
      if (!around.has(table) && table !== this.#open?.table) client.sendTable({ op: 'away', table });
    this.#around = around;
  }

  #leaveSeat(): void {
    if (this.#left !== null && this.client.sendTable({ op: 'away', table: this.#left })) this.#left = null;
  }

  /** Names of the players at a table. */
  playersAt(at: Vec3, game: TableGame): readonly string[] {
    return this.#seated.get(this.#nameOf(game, at)) ?? [];
  }

  sitDown(at: Vec3, game: TableGame): void {
    const table = this.#nameOf(game, at);
    const { client, world } = this;
    const changed = new Emitter();
    const seat = new TableSeat(
      {
        table,
        vouch: (deck) => this.#vouch(deck),
        send: (message) => client.sendTable(message),
        board: async () => {
          const data = await readSeasonBoard(this.service, this.character, game);
          return { ok: data !== null, data };
        },
      },
      () => changed.emit(),
    );
    const open: Open = { table, seat, changed, staking: false, blockedUntil: 0, state: null, refusal: null };
    this.#open = open;
    if (this.#left === table) this.#left = null;
    const send = (message: Body<'table'>): boolean => {
      const isSent = client.sendTable(message);
      open.refusal = isSent ? null : refused(game, 'link');
      if (!isSent) open.blockedUntil = 0;
      open.changed.emit();
      return isSent;
    };
    const ask = (request: () => void) => {
      if (performance.now() < open.blockedUntil) return;
      open.blockedUntil = performance.now() + ANSWER_TIMEOUT_MS;
      request();
    };
    send({ op: 'look', table });
    showPlayersTable(
      {
        game,
        changed: open.changed,
        get state() {
          return open.state;
        },
        get refusal() {
          return open.refusal;
        },
        seat,
        get staking() {
          return open.staking || seat.vouching;
        },
        get gold() {
          return world.player.gold;
        },
        collection: this.tables.collection,
        lookOf: (id) => client.peers.get(id)?.look ?? null,
        sit: () => ask(() => send({ op: 'sit', table })),
        ready: (brought) => ask(() => void this.#ready(open, send, brought)),
        unready: () => ask(() => send({ op: 'unready', table })),
        giveUp: () => ask(() => send({ op: 'giveUp', table })),
        act: (action) => ask(() => send({ op: 'act', table, action })),
        toggleBoard: () => void toggleSeasonBoard(seat),
      },
      () => {
        seat.closed = true;
        this.#left = table;
        this.#leaveSeat();
        this.#open = null;
        // The board stays visible after the player has got up: watch the table again.
        this.#around = new Map();
      },
    );
  }

  /** Gives the stake to the service first. The relay then accepts its id. */
  async #ready(
    open: Open,
    send: (message: Body<'table'>) => boolean,
    { setup, gold, ranked, forCard, crown }: SeatSetup,
  ): Promise<void> {
    if (open.staking || open.seat.vouching) return;
    open.refusal = null;
    const isApproved = await approveDeck(open.seat, setup, ranked);
    if (this.#open !== open) return;
    if (!isApproved) {
      // Still ranked: the service has not answered.
      if (open.seat.rankedSeat) this.#refuse(open, t('cards.kingsGambit.rarezi.stakeRefuse.offline'));
      return;
    }
    if (gold === 0 && !forCard) {
      send({ op: 'ready', table: open.table, setup, crown });
      return;
    }
    open.staking = true;
    this.#mayHaveGold = true;
    open.changed.emit();
    const deck = forCard ? { deck: [...setup] } : {};
    const answer = await this.service.ask('stake', {
      character: this.character,
      gold,
      place: this.world.placeName(),
      ...deck,
    });
    open.staking = false;
    const [deal] = answer.ok ? readDeals([answer['deal']]) : [];
    if (!answer.ok || (gold > 0 && !deal)) {
      const why = answer.ok ? 'other' : STAKE_REFUSALS[answer.code];
      const isDecks = !answer.ok && !why && forCard;
      this.#refuse(
        open,
        isDecks ? refusalText(answer) : t(`cards.kingsGambit.rarezi.stakeRefuse.${why ?? 'other'}`),
      );
      return;
    }
    if (deal) this.settle(deal);
    // The player may have got up meanwhile, or lost the connection: the stake is paid back.
    const stake = textOf(answer['stake']);
    if (this.#open !== open || !send({ op: 'ready', table: open.table, setup, crown, stake }))
      void this.collect();
  }

  #refuse(open: Open, why: string): void {
    open.refusal = why;
    open.blockedUntil = 0;
    open.changed.emit();
  }

  async #vouch(deck: readonly string[]): Promise<{ ok: boolean; order?: string; why?: string }> {
    const answer = await this.service.ask('vouch', { character: this.character, deck: [...deck] });
    if (answer.ok) return { ok: true, order: textOf(answer['order']) };
    if (answer.code === 'offline') throw new Error(answer.code);
    return { ok: false, why: refusalText(answer) };
  }

  #receive({ op, code, state }: UnknownRecord): void {
    const open = this.#open;
    if (op === 'home') void this.collect();
    if (op === 'state') this.#showState(readTableState(recordOf(state)));
    if (!open || op === 'home') return;
    if (op === 'refused') {
      open.refusal = refused(gameOfTable(open.table) ?? 'gambit', textOf(code));
      // A refused stake is paid back.
      void this.collect();
    } else if (op === 'state') {
      const told = readTableState(recordOf(state));
      if (told?.table !== open.table) return;
      open.state = told;
    }
    open.blockedUntil = 0;
    open.changed.emit();
  }

  #showState(told: TableState | null): void {
    if (!told) return;
    this.#motion.hear(told, performance.now());
    this.#seated.set(
      told.table,
      told.seats.flatMap((seat) =>
        seat && seat.id !== this.character && !(seat.away && told.end) ? seat.name : [],
      ),
    );
    const at = gameOfTable(told.table) === 'gambit' && this.#around.get(told.table);
    if (at && told.view) this.tables.gambit.lay(at, readBattle(told.view), crownsOf(told));
  }

  end(): void {
    for (const undo of this.#undo) undo();
  }
}
