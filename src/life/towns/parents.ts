/** What people know of the parent from whom the player has inherited. */

import * as v from 'valibot';
import { GENDERS } from '../../core/codes/races';
import { amount, list, moment, text, type Value } from '../../core/schema';
import type { Entity } from '../../rules/entity';
import { isFeared } from '../../rules/law/law';
import { FAMOUS_LEVEL } from '../../rules/talk/remarks';

export const PARENT = v.object({
  name: text(60),
  gender: v.picklist(GENDERS),
  /** Day on which the heir took over, and the town where they live. */
  since: v.optional(moment('worldDays'), 0),
  town: v.optional(v.number(), 0),
  level: v.optional(amount(1000), 1),
  /** Keys of the guilds that the parent belonged to. */
  guilds: v.optional(list(text(60), 50), []),
  /** Regions where the parent was feared. */
  feared: v.optional(list(v.number(), 100), []),
});
export type Parent = Value<typeof PARENT>;

/** Days for which people speak of the change. */
const TALKED_OF_DAYS = 360;

export function parentOf(player: Entity, town: number, since: number): Parent {
  const { name, gender, level, guilds = [], legal = {} } = player;
  const feared = Object.entries(legal).filter(([, { reputation }]) => isFeared(reputation));
  return {
    name,
    gender,
    since,
    town,
    level,
    guilds: guilds.map(({ guild }) => guild),
    feared: feared.map(([region]) => Number(region)),
  };
}

export interface Listener {
  readonly town: number;
  readonly region: number;
  /** Key of the guild in whose hall they are. */
  readonly guild: string | null;
  readonly day: number;
}

/** Text groups `talk.remark.*` that somebody may use for an heir. */
export function remarksOnHeir(parent: Parent, { town, region, guild, day }: Listener): string[] {
  if (day - parent.since > TALKED_OF_DAYS) return [];
  const said = {
    heirOfGuild: guild !== null && parent.guilds.includes(guild),
    heirOfOutlaw: parent.feared.includes(region),
    heirOfHero: parent.level >= FAMOUS_LEVEL,
    heir: parent.town === town,
  };
  return Object.entries(said).flatMap(([what, applies]) => (applies ? what : []));
}
