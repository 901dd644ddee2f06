/** Deeds and renown of characters, and the arena's hall of fame. */

import { recordOf, recordsOf, type UnknownRecord } from '../../src/core/loose';
import { readArenaProgress } from '../../src/rules/arena/ladder';
import { aurasAt } from '../../src/rules/online/honours';
import { NO_DEEDS, readDeeds, renownLevel, XP_PER_HOUR, xpOf } from '../../src/rules/online/renown';
import { notify } from '../database/database';
import { countBout } from './guilds/tourney';
import { type Answers, Refusal } from './requests';
import { rate } from './stakes';

const HOUR = 3_600_000;
const IN_HALL = 10;

interface Earned {
  readonly renown: number;
  readonly renownHour: number;
  readonly renownEarned: number;
  readonly account: string;
  readonly deeds: UnknownRecord;
  readonly auras: readonly string[];
}

/** The character's place on the arena's ladder, read from a save. */
export function ladderOf(save: UnknownRecord): { readonly champions: number; readonly boutsWon: number } {
  const { arena } = recordOf(save['sections']);
  const { champs, record } = readArenaProgress(recordOf(arena)['progress']);
  return { champions: champs.filter(Boolean).length, boutsWon: Math.min(1_000_000, record.wins) };
}

export const RENOWN: Answers<'arenaHall' | 'boutLost' | 'deeds'> = {
  /** Registered players, ordered by the number of champions they have beaten. */
  async arenaHall({ sql, character }) {
    const hall = await sql`
      select characters.name, champions, bouts_won, characters.id = ${character.id} as mine
      from characters join accounts on accounts.id = account
      where champions > 0 and not guest order by champions desc, bouts_won desc, characters.key limit ${IN_HALL}`;
    return { hall: recordsOf([...hall]) };
  },

  /** Reported by the loser, who has no reason to lie. A bout at a capital counts for its tourney. */
  async boutLost(call, { to, seat }) {
    const { id } = call.character;
    const [winner] = await call.sql<{ id: string }[]>`
      select id from characters where id = ${to} and id <> ${id}`;
    if (!winner) throw new Refusal('badBout');
    if (seat !== undefined) {
      await countBout(call, seat, winner.id, id);
      return { kept: null };
    }
    const rated = await rate(call.sql, 'arena', [winner.id, id], call.now);
    for (const [who, args] of rated) await notify(call.sql, who, 'bout', { ...args });
    return { kept: rated.get(id)?.kept };
  },

  /** Adds what the character has done since the last report. */
  async deeds({ sql, now, character: { id } }, told) {
    const deeds = readDeeds(told);
    const hour = Math.floor(now / HOUR);
    // Locked: another character of the account may report at the same time.
    const [before] = await sql<Earned[]>`
      select renown, renown_hour, renown_earned, account, deeds, auras
      from characters join accounts on accounts.id = account where characters.id = ${id} for no key update`;
    if (!before) throw new Refusal('noRealmCharacter');
    const earned = before.renownHour === hour ? before.renownEarned : 0;
    const wished = xpOf(deeds);
    const added = Math.min(wished, XP_PER_HOUR - earned);
    const xp = before.renown + added;
    await sql`
      update characters set renown = ${xp}, renown_hour = ${hour}, renown_earned = ${earned + added}
      where id = ${id}`;
    const known = recordOf(before.deeds);
    const sum = Object.fromEntries(
      Object.keys(NO_DEEDS).map((deed) => [
        deed,
        (Number(known[deed]) || 0) + deeds[deed as keyof typeof deeds],
      ]),
    );
    const level = renownLevel(xp);
    const auras = aurasAt(level).filter((aura) => !before.auras.includes(aura));
    await sql`
      update accounts set deeds = ${sql.typed.json(sum)}, auras = auras || ${auras}::text[] where id = ${before.account}`;
    return { xp, level, capped: added < wished, auras };
  },
};
