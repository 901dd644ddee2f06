/** The daily schedule of residents: at home, at work, in the street or in a tavern. */

import { MINUTES_PER_DAY } from '../../core/clock';
import { chanceOf } from '../../core/random';
import type { Resident } from './residents';

export type Whereabouts = 'home' | 'work' | 'street' | 'tavern';

/** Random from 0 to 1 for each day; `what` is the number of the decision. */
const chance = (seed: number, day: number, what: number): number => chanceOf(seed * 8191 + day * 131 + what);

/** Fraction of the day that people spend outside if they do not work. */
const OUTSIDE_CHANCE: Readonly<Record<Resident['job'], number>> = {
  keeper: 0,
  guildsman: 0,
  courtier: 0,
  priest: 0.5,
  guard: 0,
  hand: 0.7,
  child: 0.5,
  elder: 0.45,
  guest: 0.4,
};

/** Minutes for which a decision to go out holds. */
const OUTING_MINUTES = 150;

/** Hour by which members of the player's family are at home. */
const HOME_FROM_HOUR = 18;

/** Hour until which people stay at their parents' home, and on how many evenings they come. */
const VISIT_UNTIL_HOUR = 21;
const VISIT_CHANCE = 0.45;

type Person = Pick<Resident, 'seed' | 'job'>;

/** Greatest fraction of residents who spend an evening in a tavern, and how many of them each tavern has room for. */
const [MAX_DRINKERS, DRINKERS_PER_TAVERN] = [0.28, 4];

/** Fraction of a town's residents who spend an evening in a tavern. Some seats stay free for the player. */
export const drinkersAmong = (residents: number, taverns: number): number =>
  Math.min(MAX_DRINKERS, (taverns * DRINKERS_PER_TAVERN) / Math.max(1, residents));

const drinks = ({ seed, job }: Person, day: number, drinkers: number): boolean =>
  job !== 'child' && chance(seed, day, 1) < (job === 'guest' ? 0.9 : drinkers);

const isOut = ({ seed, job }: Person, minutes: number): boolean =>
  chanceOf(seed * 31 + Math.floor(minutes / OUTING_MINUTES) * 104_729) < OUTSIDE_CHANCE[job];

/** In rain most people stay inside. */
function outdoors(person: Person, day: number, hour: number, wet: boolean, drinkers: number): Whereabouts {
  if (!wet || chance(person.seed, day, 2) <= 0.3) return 'street';
  return hour > 12 && drinks(person, day, drinkers) ? 'tavern' : 'home';
}

/** Earliest and latest hour at which people get up. */
const [RISE_FROM, RISE_UNTIL] = [5.5, 7.5];
/** The same for going to bed. */
const [BED_FROM, BED_UNTIL] = [21.5, 23.5];
/** Children go to bed earlier by this many hours. */
const CHILD_BED_HOURS = 2;

const risesAt = (seed: number, day: number): number =>
  RISE_FROM + chance(seed, day, 0) * (RISE_UNTIL - RISE_FROM);

/** Whether somebody who is at home is in bed. Guards never are. */
export function isAsleep({ seed, job }: Person, minutes: number): boolean {
  const day = Math.floor(minutes / MINUTES_PER_DAY);
  const hour = (minutes % MINUTES_PER_DAY) / 60;
  if (job === 'guard') return false;
  const bedtime = BED_FROM + chance(seed, day, 8) * (BED_UNTIL - BED_FROM);
  return hour < risesAt(seed, day) || hour >= bedtime - (job === 'child' ? CHILD_BED_HOURS : 0);
}

/** Whether somebody who would be at home is at their parents' instead. */
export function visitsParents({ seed, visits }: Resident, minutes: number): boolean {
  const hour = (minutes % MINUTES_PER_DAY) / 60;
  return (
    visits !== undefined &&
    hour >= HOME_FROM_HOUR &&
    hour < VISIT_UNTIL_HOUR &&
    chance(seed, Math.floor(minutes / MINUTES_PER_DAY), 9) < VISIT_CHANCE
  );
}

/** `drinkers` as from `drinkersAmong`. Called for a whole town at once, so it must not allocate memory. */
export function whereabouts(person: Resident, minutes: number, wet: boolean, drinkers: number): Whereabouts {
  const { seed, job, work, homely } = person;
  const day = Math.floor(minutes / MINUTES_PER_DAY);
  const hour = (minutes % MINUTES_PER_DAY) / 60;
  if (hour < risesAt(seed, day)) return job === 'guest' && hour < 1 ? 'tavern' : 'home';
  if (homely && hour >= HOME_FROM_HOUR) return 'home';
  if (work !== undefined) {
    const keeps = job !== 'hand';
    const begins = keeps ? 6.5 : 7 + chance(seed, day, 3) * 1.5;
    const ends = (keeps ? 20 : 16.5) + chance(seed, day, 4) * 2;
    const noon = 11.5 + chance(seed, day, 5) * 1.5;
    if (hour >= begins && hour < ends) {
      // People who serve customers stay at work; priests and hired hands may go out at noon.
      const errand =
        hour >= noon && hour < noon + 1 && (!keeps || (job === 'priest' && isOut(person, minutes)));
      return errand ? outdoors(person, day, hour, wet, drinkers) : 'work';
    }
  }
  const returns = (job === 'child' ? 18 : 19.5) + chance(seed, day, 6) * 2.5;
  if (hour >= returns) return hour < 23.5 && drinks(person, day, drinkers) ? 'tavern' : 'home';
  if (hour >= 17 && drinks(person, day, drinkers)) return 'tavern';
  const goes = hour >= 17 ? chance(seed, day, 7) < 0.35 : isOut(person, minutes);
  return goes ? outdoors(person, day, hour, wet, drinkers) : 'home';
}
