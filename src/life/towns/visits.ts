/** Visitors from nearby towns, who stay at an inn for a few days. */

import { pick, type RandomSource, seededRandom } from '../../core/random';
import type { Steps } from '../../core/steps';
import type { Crew } from './livingTown';
import { personKey, type Resident } from './residents';

export interface Neighbour {
  readonly mapId: number;
  readonly name: string;
  /** Its residents. Takes several steps for a large town. */
  residents(): Steps<readonly Resident[]>;
}

/** Days until there are new visitors. */
export const STAY_DAYS = 4;
const MAX_PER_TOWN = 3;

/** `inns` are the keys of buildings with rooms for guests. `isGone` is true for people who died or moved away. */
export function* visitorsOf(
  mapId: number,
  inns: readonly number[],
  around: readonly Neighbour[],
  day: number,
  isGone: (town: number, id: string) => boolean = () => false,
): Steps<readonly Crew[]> {
  const crews: Crew[] = [];
  if (inns.length === 0) return crews;
  for (const { mapId: home, name, residents } of around) {
    const random = seededRandom(mapId * 8191 + home * 131 + Math.floor(day / STAY_DAYS));
    const count = Math.floor(random() * (MAX_PER_TOWN + 1));
    if (count === 0) continue;
    const people = yield* residents();
    const travellers = people.filter(
      ({ job, id }) => (job === 'hand' || job === 'guest') && !isGone(home, id),
    );
    // Others live among guests or colleagues.
    const kinOf = (who: Resident) =>
      who.job === 'hand' ? people.filter((one) => one.home === who.home && one.id !== who.id) : [];
    const lodging = pick(random, inns);
    const members = draw(random, travellers, count).map(
      ({ work: _, place: __, ...who }): Resident => ({
        ...who,
        kin: kinOf(who).map((one) => personKey(home, one)),
        id: `${home}/${who.id}`,
        job: 'guest',
        home: lodging,
        from: name,
      }),
    );
    crews.push({ members, lodging });
    yield;
  }
  return crews;
}

/** Draws `count` different entries. */
function draw<T>(random: RandomSource, from: readonly T[], count: number): T[] {
  const left = [...from];
  return Array.from({ length: Math.min(count, left.length) }, () =>
    left.splice(Math.floor(random() * left.length), 1),
  ).flat();
}
