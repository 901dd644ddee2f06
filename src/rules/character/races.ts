/** The playable races. */

import racesSource from '../../../data/tables/races.csv?raw';
import { type Cell, list, number, oneOf, type Row, readTable, text, whole } from '../../core/table';
import { translate } from '../../text/textManager';
import { type Entity, SKILLS, type Skill, TOLERATED, type Tolerated } from '../entity';

/** A skill bonus, as LongBlade+5. */
export const skillBonus: Cell<{ readonly skill: Skill; readonly points: number }> = (cell) => {
  const [skill = '', points = ''] = cell.split('+');
  return { skill: oneOf(SKILLS)(skill), points: whole(points) };
};

const columns = {
  key: text,
  name: text,
  kind: oneOf(['humanoid', 'nonHumanoid']),
  homeland: text,
  strength: whole,
  intelligence: whole,
  willpower: whole,
  agility: whole,
  endurance: whole,
  personality: whole,
  speed: whole,
  luck: whole,
  skills: list(skillBonus),
  hit: list(skillBonus),
  immune: list(oneOf(TOLERATED)),
  size: number,
  about: text,
};

/** The bit of a damage type in a race's `immunityFlags`. */
function immunityFlag(what: Tolerated): number {
  return 1 << TOLERATED.indexOf(what);
}

export type Race = Row<typeof columns> & { readonly immunityFlags: number };

export const RACES: readonly Race[] = readTable('races', racesSource, columns).map((row) => ({
  ...row,
  immunityFlags: row.immune.reduce((flags, what) => flags | immunityFlag(what), 0),
}));

export const raceName = ({ key, name }: Race, sex: Entity['gender'] = 'male'): string =>
  translate(`race.${key}.name`, name, { sex });

/** Body height and reach as a factor of a human's. */
export const statureOf = (entity: Pick<Entity, 'race'>): number => raceOf(entity)?.size ?? 1;

/** The race by key or name; undefined for creatures. */
export function raceOf(entity: Pick<Entity, 'race'>): Race | undefined {
  const wanted = entity.race.toLowerCase();
  return RACES.find((race) => race.key === wanted || race.name.toLowerCase() === wanted);
}

/** Whether its race makes an entity resistant to an element, or immune to diseases or paralysis. */
export const isBornAgainst = (entity: Pick<Entity, 'race'>, what: Tolerated): boolean =>
  ((raceOf(entity)?.immunityFlags ?? 0) & immunityFlag(what)) !== 0;
