/** The Royal Tourney: duels in a crown's capital count for a weekly ladder, whose leader wins a title. */

import type { UnknownRecord } from '../../../src/core/loose';
import { mapIdOf } from '../../../src/core/units';
import { CROWNS, crownAt } from '../../../src/life/sea/crowns';
import { TOURNEY_MIN_WINS, TOURNEY_PRIZE, weekOf } from '../../../src/rules/online/guilds/charters';
import { notify, type Query } from '../../database/database';
import { paySilver } from '../counter';
import { type Call, Refusal } from '../requests';
import { havePlayed } from '../stakes';

/** Bouts that count between the same two players in a week, and rows of the ladder. */
const [MAX_PER_PAIR, LADDER_ROWS] = [3, 10];

const gameAt = (seat: number): string => `tourney ${seat}`;

interface Place {
  readonly id: string;
  readonly name: string;
  readonly wins: number;
  readonly losses: number;
}

const ladderOf = (sql: Query, seat: number, week: number) => sql<Place[]>`
  select id, name, count(*) filter (where winner = id)::int as wins, count(*) filter (where loser = id)::int as losses
  from matches join characters on id in (winner, loser)
  where season = ${week} and game = ${gameAt(seat)}
  group by id, name order by wins desc, losses, name limit ${LADDER_ROWS}`;

export async function tourneyAt(sql: Query, seat: number, now: number): Promise<UnknownRecord> {
  const ladder = await ladderOf(sql, seat, weekOf(now));
  return { prize: TOURNEY_PRIZE, ladder: ladder.map(({ name, wins, losses }) => ({ name, wins, losses })) };
}

/** Counts a duel at a capital, unless one of the two is a guest or has hardly played. */
export async function countBout(
  { sql, now }: Pick<Call, 'sql' | 'now'>,
  seat: number,
  winner: string,
  loser: string,
): Promise<void> {
  if (!crownAt(seat)) throw new Refusal('badSeat');
  const [known] = await sql<{ registered: number }[]>`
    select count(*)::int as registered from characters join accounts on accounts.id = account
    where characters.id in (${winner}, ${loser}) and not guest`;
  if (known?.registered !== 2 || !(await havePlayed(sql, [winner, loser]))) return;
  const season = weekOf(now);
  const game = gameAt(seat);
  const before = await sql`
    select from matches where season = ${season} and game = ${game}
      and winner in (${winner}, ${loser}) and loser in (${winner}, ${loser})`;
  const counts = before.length < MAX_PER_PAIR;
  for (const to of [winner, loser]) await notify(sql, to, 'tourney', { counts });
  if (counts) await sql`insert into matches ${sql({ season, game, winner, loser, at: now })}`;
}

/** Gives last week's champions their prize and their title, once: the row in `tourneys` is the mark. */
export async function crownChampions(sql: Query, now: number): Promise<void> {
  const week = weekOf(now) - 1;
  for (const crown of CROWNS) {
    const seat = mapIdOf(crown);
    const [best] = await ladderOf(sql, seat, week);
    const champion = best && best.wins >= TOURNEY_MIN_WINS ? best.id : null;
    const fresh = await sql`
      insert into tourneys ${sql({ week, seat, champion })} on conflict do nothing returning week`;
    if (fresh.length === 0 || champion === null) continue;
    await paySilver({ sql }, champion, TOURNEY_PRIZE);
    await sql`
      update accounts set titles = array_append(array_remove(titles, 'champion'), 'champion'),
        title = coalesce(title, 'champion')
      where id = (select account from characters where id = ${champion})`;
    await notify(sql, champion, 'champion', { seat, town: crown.name, silver: TOURNEY_PRIZE });
  }
}
