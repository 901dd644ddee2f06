/** Where somebody is at an hour: asleep, at work, in the streets, over a mug. Each has days of their own. */

import { MINUTES_PER_DAY } from '../../core/clock';
import { seededRandom } from '../../core/random';
import type { Resident } from './residents';

export type Whereabouts = 'home' | 'work' | 'street' | 'tavern';

/** Hours of the day from 0 to 24 that each thing is done in. */
interface Day {
  readonly rises: number;
  readonly begins: number;
  readonly noon: number;
  readonly ends: number;
  readonly returns: number;
  /** The evening is spent in company. */
  readonly drinks: boolean;
  readonly strolls: boolean;
  /** Rain keeps some at home. */
  readonly hardy: boolean;
}

function dayOf({ seed, job }: Resident, day: number): Day {
  const random = seededRandom(seed * 17 + day * 7919);
  const early = random();
  const keeper = job === 'keeper' || job === 'priest' || job === 'guildsman';
  return {
    rises: 5.5 + early * 2,
    begins: keeper ? 6.5 : 7 + early * 1.5,
    noon: 11.5 + random() * 1.5,
    ends: keeper ? 20 + random() * 2 : 16.5 + random() * 2,
    returns: (job === 'child' ? 18 : 19.5) + random() * 2.5,
    drinks: job !== 'child' && random() < (job === 'guest' ? 0.9 : 0.28),
    strolls: random() < 0.35,
    hardy: random() < 0.3,
  };
}

/** An outing of three hours or so, now and then. */
const isOut = ({ seed }: Resident, minutes: number, often: number): boolean =>
  seededRandom(seed * 31 + Math.floor(minutes / 150) * 104_729)() < often;

/** How often whoever has no work is out and about by day. */
const ABROAD: Readonly<Record<Resident['job'], number>> = {
  keeper: 0,
  guildsman: 0,
  courtier: 0,
  priest: 0.12,
  guard: 0,
  hand: 0.7,
  child: 0.75,
  elder: 0.45,
  guest: 0.4,
};

export function whereabouts(resident: Resident, minutes: number, wet: boolean): Whereabouts {
  const day = dayOf(resident, Math.floor(minutes / MINUTES_PER_DAY));
  const hour = (minutes % MINUTES_PER_DAY) / 60;
  const { work, job } = resident;
  if (hour < day.rises) return job === 'guest' && hour < 1 ? 'tavern' : 'home';
  const outdoors = (place: Whereabouts): Whereabouts =>
    place === 'street' && wet && !day.hardy ? (day.drinks && hour > 12 ? 'tavern' : 'home') : place;
  if (work !== undefined && hour >= day.begins && hour < day.ends) {
    // Those who serve stay where they are looked for; the others see to errands at noon.
    const isFree = job === 'hand' && hour >= day.noon && hour < day.noon + 1;
    const errand = ABROAD[job] > 0 && job !== 'hand' && isOut(resident, minutes, ABROAD[job]);
    return isFree || errand ? outdoors('street') : 'work';
  }
  if (hour >= day.returns) return day.drinks && hour < 23.5 ? 'tavern' : 'home';
  if (hour >= 17) return day.drinks ? 'tavern' : day.strolls ? outdoors('street') : 'home';
  return isOut(resident, minutes, ABROAD[job]) ? outdoors('street') : 'home';
}
