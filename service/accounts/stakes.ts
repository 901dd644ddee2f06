/** Gold staked at card tables, and the season boards of rated games. */

import type { UnknownRecord } from '../../src/core/loose';
import { cardsInSave, copiesIn, isDeck } from '../../src/rules/cards/nimbrel/collection';
import { GRANDMASTER } from '../../src/rules/online/honours';
import type { RatedGame } from '../../src/rules/online/requests';
import { NO_GOODS } from '../../src/rules/online/trade';
import { notify, publish, type Query } from '../database/database';
import { savedSection } from './packing';
import { type Answers, type Call, lock, Refusal } from './requests';
import { newId } from './secrets';
import { carryOut } from './trades';

/** Open stakes of a character, and gold of one stake. */
const [MAX_STAKES, MAX_STAKE_GOLD] = [6, 100_000];
/** Rated games against the same opponent in a day, a week and a season. */
const RATED_PER_PAIR = { day: 3, week: 9, season: 24 } as const;
const DAY = 24 * 3_600_000;
/** The most points that one game can change a rating by. */
const MAX_RATING_CHANGE = 32;
const BOARD_ROWS = 10;
/** Minutes of play after which an account's results count. */
const RATED_AFTER_MINUTES = 120;
/** Id of the advisory lock that `crown` takes. */
const TITLE_LOCK = 4190;

const seasonAt = (now: number): number => {
  const date = new Date(now);
  return (date.getUTCFullYear() - 2000) * 12 + date.getUTCMonth();
};

/** Stakes that are settled, that never reached a table, or whose relay is gone. */
const isFree = (sql: Query) => sql`
  (pays is not null or relay is null or not exists (select from relays where relays.id = relay and until > now()))`;

export interface Stake {
  readonly gold: number;
  /** The deck that the loser pays a card of, as one text; null in a game without. */
  readonly deck: string | null;
}

/** Binds a stake to a table. Returns null if the character has no such stake. */
export async function claimStake(
  sql: Query,
  stake: string,
  character: string,
  relay: string,
): Promise<Stake | null> {
  const [taken] = await sql<Stake[]>`
    update stakes set relay = ${relay}
    where id = ${stake} and character = ${character} and relay is null and pays is null returning gold, deck`;
  return taken ?? null;
}

/** A stake that pays nothing is deleted: nobody will collect it, and it would count as open. */
export const payOut = (sql: Query, stake: string, pays: number) =>
  pays > 0
    ? sql`update stakes set pays = ${pays} where id = ${stake} and pays is null`
    : sql`delete from stakes where id = ${stake} and pays is null`;

/** Gives the winner a card of the loser. Both games are notified. */
export async function payCard(sql: Query, loser: string, winner: string, card: string): Promise<void> {
  const id = newId();
  const paid = { ...NO_GOODS, card };
  const deals = new Map([
    [loser, { id, gives: paid, gets: NO_GOODS }],
    [winner, { id, gives: NO_GOODS, gets: paid }],
  ]);
  if (!(await carryOut({ sql }, deals))) return;
  for (const player of deals.keys()) await notify(sql, player, 'deals');
}

/** Whether a character owns all cards of a deck: by its last save, and by deals that are not in it yet. */
async function ownsDeck(
  call: Pick<Call, 'sql'>,
  character: string,
  deck: readonly string[],
): Promise<boolean> {
  const own = [...cardsInSave(await savedSection(call, character, 'cardTables'))];
  const moved = await call.sql<{ lost: string | null; won: string | null }[]>`
    select gives->>'card' as lost, gets->>'card' as won from deals where character = ${character} order by no`;
  for (const { won } of moved) if (won !== null) own.push(won);
  for (const { lost } of moved) {
    const at = lost === null ? -1 : own.indexOf(lost);
    if (at >= 0) own.splice(at, 1);
  }
  return deck.every((id) => copiesIn(deck, id) <= copiesIn(own, id));
}

export interface Rated {
  /** Whether it counts, or why not. The client makes a text key from it. */
  readonly kept: 'counted' | 'guest' | 'foeGuest' | 'newcomer' | 'kept' | 'keptPair' | 'keptSeason';
  readonly rating: number;
  readonly change: number;
}

/**
 * Whether the accounts of all these characters were played for some hours. Results of others do not count: anybody
 * could register opponents who lose on purpose.
 */
export async function havePlayed(sql: Query, characters: readonly string[]): Promise<boolean> {
  const newcomers = await sql`
    select from characters where id = any(${[...characters]}) and (
      select sum(minutes_played) from characters own where own.account = characters.account) < ${RATED_AFTER_MINUTES}`;
  return newcomers.length === 0;
}

/** Takes the deck that was approved under this id. Returns null if there is none. */
export async function takeApprovedDeck(sql: Query, order: string, character: string): Promise<string | null> {
  const [voucher] = await sql<{ deck: string }[]>`
    delete from vouchers where id = ${order} and character = ${character} returning deck`;
  return voucher?.deck ?? null;
}

/** Rates a finished game. Returns the result for each of the two characters. */
export async function rate(
  sql: Query,
  game: RatedGame,
  [winner, loser]: readonly [string, string],
  now: number,
): Promise<ReadonlyMap<string, Rated>> {
  const season = seasonAt(now);
  // Rows are always locked in the same order, so that two games cannot deadlock.
  const both = [winner, loser].sort();
  const players = await sql<{ id: string; guest: boolean }[]>`
    select characters.id, guest from characters join accounts on accounts.id = account
    where characters.id in ${sql(both)}`;
  const guests = players.filter(({ guest }) => guest);
  const isGuest = (id: string) => guests.some((guest) => guest.id === id);
  const not = (kept: (id: string) => Rated['kept']) =>
    new Map(both.map((id) => [id, { kept: kept(id), rating: 0, change: 0 }]));
  if (guests.length > 0) return not((id) => (isGuest(id) ? 'guest' : 'foeGuest'));
  if (!(await havePlayed(sql, both))) return not(() => 'newcomer');
  for (const character of both)
    await sql`insert into ratings ${sql({ season, game, character })} on conflict do nothing`;
  const rows = await sql<{ character: string; rating: number }[]>`
    select character, rating from ratings where season = ${season} and game = ${game} and character in ${sql(both)}
    order by character for update`;
  const [before] = await sql<Record<keyof typeof RATED_PER_PAIR, number>[]>`
    select count(*) filter (where at > ${now - DAY})::int as day,
      count(*) filter (where at > ${now - 7 * DAY})::int as week, count(*)::int as season
    from matches where season = ${season} and game = ${game} and winner in ${sql(both)} and loser in ${sql(both)}`;
  await sql`insert into matches ${sql({ season, game, winner, loser, at: now })}`;
  if (before && before.season >= RATED_PER_PAIR.season) return not(() => 'keptSeason');
  if (before && before.week >= RATED_PER_PAIR.week) return not(() => 'keptPair');
  if (before && before.day >= RATED_PER_PAIR.day) return not(() => 'kept');
  const ratingOf = (id: string) => rows.find(({ character }) => character === id)?.rating ?? 1500;
  const expected = 1 / (1 + 10 ** ((ratingOf(loser) - ratingOf(winner)) / 400));
  const by = Math.max(1, Math.round(MAX_RATING_CHANGE * (1 - expected)));
  await sql`
    update ratings set rating = rating + ${by}, wins = wins + 1
    where season = ${season} and game = ${game} and character = ${winner}`;
  await sql`
    update ratings set rating = rating - ${by}, losses = losses + 1
    where season = ${season} and game = ${game} and character = ${loser}`;
  return new Map([
    [winner, { kept: 'counted', rating: ratingOf(winner) + by, change: by }],
    [loser, { kept: 'counted', rating: ratingOf(loser) - by, change: -by }],
  ]);
}

/** The leader of the season's gambit board; null until they have played enough games and opponents. */
async function grandmaster(
  sql: Query,
  season: number,
): Promise<{ readonly id: string; readonly name: string; readonly account: string } | null> {
  const [best] = await sql<{ id: string; name: string; account: string; games: number }[]>`
    select id, name, account, wins + losses as games from ratings join characters on id = character
    where season = ${season} and game = 'gambit' order by rating desc, wins desc, id limit 1`;
  if (!best || best.games < GRANDMASTER.games) return null;
  const [met] = await sql<{ foes: number }[]>`
    select count(distinct case when winner = ${best.id} then loser else winner end)::int as foes
    from matches where season = ${season} and game = 'gambit' and ${best.id} in (winner, loser)`;
  return met && met.foes >= GRANDMASTER.foes ? best : null;
}

/** Gives the title to the season's leader. Returns their character if the title is new to them. */
export async function updateGrandmaster(sql: Query, now: number): Promise<string | null> {
  // One at a time: two transactions could deadlock on each other's accounts.
  await sql`select pg_advisory_xact_lock(${TITLE_LOCK})`;
  const best = await grandmaster(sql, seasonAt(now));
  const before = await sql`
    update accounts set titles = array_remove(titles, 'grandmaster'), title = nullif(title, 'grandmaster')
    where titles <> '{}' and 'grandmaster' = any(titles) and id <> ${best?.account ?? ''} returning id`;
  const fresh = await sql`
    update accounts set titles = array_append(titles, 'grandmaster'), title = 'grandmaster'
    where id = ${best?.account ?? ''} and not 'grandmaster' = any(titles) returning id`;
  if (before.length + fresh.length > 0)
    await publish(sql, { k: 'grandmaster', account: best?.account ?? null });
  return best && fresh.length > 0 ? best.id : null;
}

export const STAKES: Answers<'board' | 'vouch' | 'stake' | 'cashOut'> = {
  async board({ sql, now, character }, { game }) {
    const season = seasonAt(now);
    const rows = await sql<UnknownRecord[]>`
      select * from (
        select rank() over (order by rating desc, wins desc)::int as rank, name, rating, wins, losses,
          character = ${character.id} as mine
        from ratings join characters on characters.id = character where season = ${season} and game = ${game}
      ) places where rank <= ${BOARD_ROWS} or mine order by rank`;
    const champion = game === 'gambit' ? await grandmaster(sql, season) : null;
    // Players count the seasons of their world.
    const [own] = await sql<{ number: number }[]>`
      select coalesce(${season} - min(season), 0)::int + 1 as number from ratings`;
    return { data: { season: own?.number ?? 1, rows, champion: champion?.name ?? null } };
  },

  /** Approves a deck for a ranked game. The character's last save must hold all its cards. */
  async vouch(call, { deck }) {
    const { sql, now } = call;
    const { id: character, account } = call.character;
    const [owner] = await sql<{ guest: boolean }[]>`select guest from accounts where id = ${account}`;
    if (!owner || owner.guest) throw new Refusal('rankedNeedsAccount');
    if (!isDeck(deck)) throw new Refusal('badDeck');
    if (!(await ownsDeck(call, character, deck))) throw new Refusal('cardsNotYours');
    const order = newId();
    await sql`delete from vouchers where character = ${character}`;
    await sql`insert into vouchers ${sql({ id: order, character, deck: deck.join(' '), at: now })}`;
    return { order };
  },

  async stake(call, { gold, deck, place }) {
    const { sql, now } = call;
    const character = call.character.id;
    if (gold > MAX_STAKE_GOLD || (gold < 1 && !deck)) throw new Refusal('badStakes');
    if (deck && !isDeck(deck)) throw new Refusal('badDeck');
    await lock(call, character);
    if (deck && !(await ownsDeck(call, character, deck))) throw new Refusal('cardsNotYours');
    const [waiting] = await sql<{ count: number }[]>`
      select count(*)::int as count from stakes where character = ${character}`;
    if ((waiting?.count ?? 0) >= MAX_STAKES) throw new Refusal('cardsKeptFull');
    const deal = gold > 0 ? { id: newId(), gives: { ...NO_GOODS, gold }, gets: NO_GOODS } : null;
    if (deal && !(await carryOut(call, new Map([[character, deal]])))) throw new Refusal('cardsStakeFailed');
    const id = newId();
    await sql`insert into stakes ${sql({ id, character, gold, deck: deck?.join(' ') ?? null, place, at: now })}`;
    return { deal, stake: id };
  },

  /** Pays out all stakes that are free, and lists those in games that still run. */
  async cashOut(call) {
    const { sql } = call;
    const character = call.character.id;
    const home = await sql<{ gold: number; pays: number | null }[]>`
      delete from stakes where character = ${character} and ${isFree(sql)} returning gold, pays`;
    const waiting = await sql<UnknownRecord[]>`
      select place, sum(gold)::float8 as gold from stakes where character = ${character} and gold > 0
      group by place order by min(at)`;
    const gold = home.reduce((sum, one) => sum + (one.pays ?? one.gold), 0);
    if (gold === 0) return { gold, deal: null, waiting };
    const deal = { id: newId(), gives: NO_GOODS, gets: { ...NO_GOODS, gold } };
    if (!(await carryOut(call, new Map([[character, deal]])))) throw new Refusal('cardsCashoutFailed');
    return { gold, deal, waiting };
  },
};
