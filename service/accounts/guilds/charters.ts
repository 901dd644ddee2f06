/**
 * Charters of towns and the battles that guilds fight for them. Players report their own arrival and their
 * own fall; the service decides the winner and pays the rewards.
 */

import type { UnknownRecord } from '../../../src/core/loose';
import { pixelOf } from '../../../src/core/units';
import { crownAt } from '../../../src/life/sea/crowns';
import { rollLootItem } from '../../../src/rules/loot/lootRoll';
import {
  FIGHT_MS,
  GATHER_MS,
  type GuildBattleRecord,
  isPlaceName,
} from '../../../src/rules/online/guilds/battle';
import { CHARTER_PAYS } from '../../../src/rules/online/guilds/charters';
import { PRICES } from '../../../src/rules/online/guilds/guild';
import { NO_GOODS } from '../../../src/rules/online/trade';
import { notify, type Query } from '../../database/database';
import { send } from '../counter';
import { type Answers, type Call, Refusal } from '../requests';
import { newId } from '../secrets';
import { findGuild, isAtWar, lockGuildFor, notifyGuildChange, notifyGuilds, spend } from './guild';
import { tourneyAt } from './tourney';

const [HOUR, DAY] = [3_600_000, 24 * 3_600_000];
/** Reward of a fighter. An Honour also brings one item. */
const HONOUR = { silver: 250, xp: 300 } as const;
/** A fighter whose game does not ask for the battle for this long has left it. Games ask every 5 seconds. */
const ABSENT_MS = 60_000;
/** Past battles that a town's board shows. */
const PAST_BATTLES = 5;

interface Battle {
  readonly id: string;
  readonly seat: number;
  readonly town: string;
  readonly attacker: string;
  readonly defender: string;
  readonly begins: number;
  readonly ends: number;
  readonly taken: boolean | null;
}

interface BattleFighter {
  readonly character: string;
  readonly attacks: boolean;
  readonly cameAt: number;
  readonly down: boolean;
  readonly fellAt: number | null;
  readonly felled: number;
}

const fightersOf = (sql: Query, { id }: Battle) => sql<BattleFighter[]>`
  select * from battle_fighters where battle = ${id} order by came_at`;

/** A battle ends early if a side has fallen, or has not come by half-time. */
function isDecided({ begins, ends }: Battle, fighters: readonly BattleFighter[], now: number): boolean {
  if (now < begins) return false;
  const stands = (attacks: boolean) =>
    fighters.some((fighter) => fighter.attacks === attacks && !fighter.down);
  const came = (attacks: boolean) => fighters.some((fighter) => fighter.attacks === attacks);
  const isOver = now >= begins + (ends - begins) / 2 || (came(true) && came(false));
  return now >= ends || (isOver && (!stands(true) || !stands(false)));
}

/** Whether a fighter has stood for at least half of the battle. */
function stoodHalf({ begins, ends }: Battle, { cameAt, fellAt }: BattleFighter): boolean {
  const stood = Math.min(fellAt ?? ends, ends) - Math.max(cameAt, begins);
  return stood * 2 >= ends - begins;
}

/** Two guilds earn Honours against each other only once a month. */
async function isSpent(sql: Query, { id, attacker, defender, ends }: Battle): Promise<boolean> {
  const month = new Date(ends);
  const since = Date.UTC(month.getUTCFullYear(), month.getUTCMonth());
  const earlier = await sql`
    select from battles where paid and id <> ${id} and ends >= ${since}
      and attacker in (${attacker}, ${defender}) and defender in (${attacker}, ${defender}) limit 1`;
  return earlier.length > 0;
}

async function honour(sql: Query, battle: Battle, fighters: readonly BattleFighter[]): Promise<void> {
  const spent = await isSpent(sql, battle);
  const hasEarned = (fighter: BattleFighter) => fighter.felled > 0 || stoodHalf(battle, fighter);
  // A battle without Honours leaves the month's to the next one.
  if (!spent && fighters.some(hasEarned)) await sql`update battles set paid = true where id = ${battle.id}`;
  for (const fighter of fighters) {
    const { character } = fighter;
    const isEarned = hasEarned(fighter);
    const args = isEarned ? (spent ? { spent } : HONOUR) : {};
    if (isEarned && !spent) {
      const [known] = await sql<{ level: number }[]>`
        update characters set renown = renown + ${HONOUR.xp} where id = ${character} returning level`;
      const items = [rollLootItem(known?.level ?? 1)];
      await send({ sql }, character, { ...NO_GOODS, items, silver: HONOUR.silver });
    }
    await notify(sql, character, 'battleHonour', args);
  }
}

/** Ends the battle if it is decided. Returns false if it goes on. */
async function endIfDecided(sql: Query, battle: Battle, now: number): Promise<boolean> {
  await sql`
    update battle_fighters set down = true, fell_at = seen_at
    where battle = ${battle.id} and not down and seen_at < ${Math.min(now, battle.ends) - ABSENT_MS}`;
  const fighters = await fightersOf(sql, battle);
  if (!isDecided(battle, fighters, now)) return false;
  const standing = (attacks: boolean) =>
    fighters.filter((fighter) => fighter.attacks === attacks && !fighter.down).length;
  const taken = standing(true) > standing(false);
  const ends = Math.min(now, battle.ends);
  const { id, seat, town, attacker, defender } = battle;
  await sql`update battles set taken = ${taken}, ends = ${ends} where id = ${id}`;
  if (taken)
    await sql`update charters set guild = ${attacker}, paid_at = ${now} where seat = ${seat} and guild = ${defender}`;
  await honour(sql, { ...battle, ends }, fighters);
  const [winner] = await sql`select name from guilds where id = ${taken ? attacker : defender}`;
  await notifyGuilds(sql, [attacker, defender], 'battleOver', { seat, town, winner: winner?.['name'] });
  for (const guild of [attacker, defender]) await notifyGuildChange(sql, guild);
  return true;
}

/** Whether all fighters are absent, for example after an outage. The battle then lasts until its end time. */
async function isSilent(sql: Query, { id, ends }: Battle, now: number): Promise<boolean> {
  const [last] = await sql<{ isLate: boolean | null }[]>`
    select max(seen_at) < ${now - ABSENT_MS} as is_late from battle_fighters where battle = ${id}`;
  return now < ends && last?.isLate === true;
}

/** Ends battles whose time is up, and pays guilds for each day that they hold a Charter. */
export async function runCharters(sql: Query, now: number): Promise<void> {
  const over = await sql<Battle[]>`
    select * from battles where taken is null and ends <= ${now} order by id limit 20 for update skip locked`;
  for (const battle of over) await endIfDecided(sql, battle, now);
  const due = await sql<{ seat: number; guild: string; paidAt: number }[]>`
    select seat, guild, paid_at from charters join guilds on id = guild
    where paid_at <= ${now - DAY} order by seat limit 50 for update skip locked`;
  for (const { seat, guild, paidAt } of due) {
    const days = Math.floor((now - paidAt) / DAY);
    const pay = days * CHARTER_PAYS[crownAt(seat) ? 'crown' : 'palace'];
    await sql`update guilds set gold = gold + ${pay} where id = ${guild}`;
    await sql`update charters set paid_at = ${paidAt + days * DAY} where seat = ${seat}`;
  }
}

async function lockBattle({ sql }: Pick<Call, 'sql'>, id: string): Promise<Battle> {
  const [battle] = await sql<Battle[]>`
    select * from battles where id = ${id} and taken is null for update`;
  if (!battle) throw new Refusal('noEvent');
  return battle;
}

/** Counts a fighter as fallen. Returns null if they were not standing, otherwise whether the battle is over. */
async function fall(
  sql: Query,
  battle: Battle,
  character: string,
  by: string | null,
  now: number,
): Promise<boolean | null> {
  const [fallen] = await sql<BattleFighter[]>`
    update battle_fighters set down = true, fell_at = ${now}
    where battle = ${battle.id} and character = ${character} and not down returning *`;
  if (!fallen) return null;
  await sql`
    update battle_fighters set felled = felled + 1
    where battle = ${battle.id} and character = ${by} and attacks <> ${fallen.attacks}`;
  return endIfDecided(sql, battle, now);
}

/** Counts a fighter as fallen who has received `most` blows from opponents. Blows of others do not count. */
export async function fallAfterBlows(
  sql: Query,
  character: string,
  blows: ReadonlyMap<string, number>,
  most: number,
  now: number,
): Promise<void> {
  const [battle] = await sql<Battle[]>`
    select battles.* from battles join battle_fighters on battle = battles.id
    where taken is null and character = ${character} and not down for update of battles`;
  if (!battle) return;
  const fighters = await fightersOf(sql, battle);
  const side = fighters.find((one) => one.character === character)?.attacks;
  const counted = fighters
    .filter(({ attacks }) => attacks !== side)
    .map((one) => ({ id: one.character, count: blows.get(one.character) ?? 0 }))
    .sort((a, b) => b.count - a.count);
  if (counted.reduce((sum, { count }) => sum + count, 0) < most) return;
  await fall(sql, battle, character, counted[0]?.id ?? null, now);
  await notify(sql, character, 'guild', {});
}

/** The battle as the client reads it. */
async function stateOf(sql: Query, battle: Battle): Promise<UnknownRecord> {
  const fighters = await fightersOf(sql, battle);
  const roll = fighters.map(({ character, attacks, down }) => [
    character,
    { side: attacks ? 'attack' : 'defend', down },
  ]);
  const names = await sql<{ id: string; name: string }[]>`
    select id, name from guilds where id in (${battle.attacker}, ${battle.defender})`;
  const nameOf = (guild: string) => names.find(({ id }) => id === guild)?.name ?? '';
  const { id, seat, attacker, defender, begins, ends } = battle;
  const { x, y } = pixelOf(seat);
  return {
    record: { s: id, x, y, c: seat, i: Math.floor(begins / 1000), e: Math.ceil(ends / 1000) },
    attack: { id: attacker, name: nameOf(attacker) },
    defend: { id: defender, name: nameOf(defender) },
    roll: Object.fromEntries(roll),
  };
}

async function pastOf(sql: Query, seat: number): Promise<readonly UnknownRecord[]> {
  const past = await sql<(Battle & { readonly attackers: string; readonly defenders: string })[]>`
    select battles.*, one.name as attackers, other.name as defenders
    from battles join guilds one on one.id = attacker join guilds other on other.id = defender
    where seat = ${seat} and taken is not null order by ends desc limit ${PAST_BATTLES}`;
  return past.map(({ attacker, defender, taken, town, begins, ends, attackers, defenders }) => {
    const i = Math.floor(begins / 1000);
    const record: GuildBattleRecord = {
      f: [attacker, defender],
      w: taken ? 0 : 1,
      n: town,
      i,
      e: Math.max(i + 1, Math.floor(ends / 1000)),
    };
    return { record, names: [attackers, defenders] };
  });
}

/** Everything that a town's board shows of its Charter. */
async function charterOf({ sql, now }: Pick<Call, 'sql' | 'now'>, seat: number) {
  const [holder] = await sql`
    select id, name, tag, arms from charters join guilds on id = guild where seat = ${seat}`;
  const [battle] = await sql<Battle[]>`select * from battles where seat = ${seat} and taken is null`;
  return {
    holder: holder ?? null,
    battle: battle ? await stateOf(sql, battle) : null,
    past: await pastOf(sql, seat),
    tourney: crownAt(seat) ? await tourneyAt(sql, seat, now) : null,
  };
}

export const CHARTERS: Answers<
  'charter' | 'ownBattle' | 'takeCharter' | 'giveUpCharter' | 'callBattle' | 'joinBattle' | 'fellInBattle'
> = {
  charter: (call, { seat }) => charterOf(call, seat),

  /** The battle of the character's guild, in any town. Ends it first if its time is up. */
  async ownBattle(call) {
    const { sql, now, character } = call;
    const guild = await findGuild(call, character.id);
    if (!guild) return { battle: null, town: '' };
    const [battle] = await sql<Battle[]>`
      select * from battles where taken is null and ${guild.id} in (attacker, defender) for update`;
    // If this fighter could not ask for so long, the service may have been down for the others, too.
    if (battle)
      await sql`
        update battle_fighters set seen_at = ${now}
        where battle = ${battle.id} and (character = ${character.id} or exists (
          select from battle_fighters
          where battle = ${battle.id} and character = ${character.id} and seen_at < ${now - ABSENT_MS}))`;
    if (!battle || (!(await isSilent(sql, battle, now)) && (await endIfDecided(sql, battle, now))))
      return { battle: null, town: '' };
    return { battle: await stateOf(sql, battle), town: battle.town };
  },

  /** Buys a Charter that no guild holds. */
  async takeCharter(call, { seat }) {
    const { sql, now } = call;
    const guild = await lockGuildFor('callBattles', call);
    const own = await sql`select from charters where guild = ${guild.id}`;
    if (own.length > 0) throw new Refusal('guildSeat');
    // The battle may bring it one, and a guild holds only one.
    if (await isAtWar(sql, guild)) throw new Refusal('guildBattle');
    await spend(call, guild, PRICES.charter);
    const [taken] = await sql`
      insert into charters ${sql({ seat, guild: guild.id, paidAt: now })} on conflict do nothing returning seat`;
    if (!taken) throw new Refusal('seatsSettling');
    await notifyGuildChange(sql, guild.id);
    return charterOf(call, seat);
  },

  async giveUpCharter(call, { seat }) {
    const { sql } = call;
    const guild = await lockGuildFor('callBattles', call);
    if (await isAtWar(sql, guild)) throw new Refusal('guildBattle');
    const [gone] = await sql`
      delete from charters where seat = ${seat} and guild = ${guild.id} returning seat`;
    if (!gone) throw new Refusal('seatNotHeld');
    await notifyGuildChange(sql, guild.id);
    return charterOf(call, seat);
  },

  /** The battle begins some minutes later, so that both guilds can come. */
  async callBattle(call, { seat, town }) {
    const { sql, now } = call;
    const guild = await lockGuildFor('callBattles', call);
    if (!isPlaceName(town)) throw new Refusal('badSeat');
    const [held] = await sql<{ guild: string }[]>`
      select guild from charters where seat = ${seat} for update`;
    if (!held) throw new Refusal('seatNotHeld');
    if (held.guild === guild.id) throw new Refusal('seatHeldHere');
    const own = await sql`select from charters where guild = ${guild.id}`;
    if (own.length > 0) throw new Refusal('guildSeat');
    if ((await isAtWar(sql, guild)) || (await isAtWar(sql, { id: held.guild })))
      throw new Refusal('guildBattle');
    const lately = await sql`select from battles where seat = ${seat} and ends > ${now - HOUR}`;
    if (lately.length > 0) throw new Refusal('seatsSettling');
    await spend(call, guild, PRICES.battle);
    const begins = now + GATHER_MS;
    const battle = { id: newId(), seat, town, attacker: guild.id, defender: held.guild, begins };
    await sql`insert into battles ${sql({ ...battle, ends: begins + FIGHT_MS })}`;
    const args = { seat, town, guild: guild.name, minutes: GATHER_MS / 60_000 };
    await notifyGuilds(sql, [guild.id, held.guild], 'battleCalled', args);
    return charterOf(call, seat);
  },

  /** Sent by a member of either guild on arrival. */
  async joinBattle(call, asked) {
    const { sql, now } = call;
    const character = call.character.id;
    const guild = await findGuild(call, character);
    const battle = await lockBattle(call, asked.battle);
    const isOne = guild?.id === battle.attacker || guild?.id === battle.defender;
    if (!isOne || now < battle.begins) throw new Refusal('seatNotPledged');
    const attacks = guild?.id === battle.attacker;
    await sql`
      insert into battle_fighters ${sql({ battle: battle.id, character, attacks, cameAt: now, seenAt: now })}
      on conflict do nothing`;
    return { battle: await stateOf(sql, battle) };
  },

  /** Reported by the fallen player. The relay counts blows, in case a game never reports it. */
  async fellInBattle(call, asked) {
    const { sql, now, character } = call;
    const battle = await lockBattle(call, asked.battle);
    const isOver = await fall(sql, battle, character.id, asked.by, now);
    if (isOver === null) throw new Refusal('seatNotPledged');
    return { battle: isOver ? null : await stateOf(sql, battle) };
  },
};
