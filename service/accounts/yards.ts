/** Yards of players' houses, copied from their saves. Everybody in the town can see them. */

import type { UnknownRecord } from '../../src/core/loose';
import { yardsIn } from '../../src/rules/online/yards';
import type { Query } from '../database/database';
import type { Answers } from './requests';

/**
 * Makes the character's rows match the save: yards no longer in it are deleted, the rest inserted
 * or updated. An update changes only the pieces, so `since` keeps the time when the yard was first
 * stored.
 */
export async function storeYards(
  sql: Query,
  character: string,
  save: UnknownRecord,
  now: number,
): Promise<void> {
  const yards = yardsIn(save);
  const keys = yards.map(({ town, building }) => `${town}:${building}`);
  // A save without yards gives an empty list, which matches no row, so all of the character's
  // yards go.
  await sql`delete from yards where character = ${character} and not (town || ':' || building = any(${keys}))`;
  for (const { town, building, pieces } of yards)
    await sql`
      insert into yards (character, town, building, since, pieces)
      values (${character}, ${town}, ${building}, ${now}, ${sql.typed.json(pieces)})
      on conflict (character, town, building) do update set pieces = excluded.pieces`;
}

export const YARDS: Answers<'yards'> = {
  async yards({ sql }, { town }) {
    // One yard for each building, the earliest stored: with `since` 1000 and 2000, the row of 1000
    // is shown. The character's id decides ties.
    const yards = await sql`
      select distinct on (building) building, characters.name as owner, pieces
      from yards join characters on characters.id = yards.character
      where town = ${town} order by building, since, characters.id limit 60`;
    return { yards: [...yards] };
  },
};
