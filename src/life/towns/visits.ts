/** People from the towns around who have come for a few days: they lodge at an inn and see the place. */

import { pick, type RandomSource, seededRandom } from '../../core/random';
import type { Steps } from '../../core/steps';
import type { Crew } from './livingTown';
import type { Resident } from './residents';

export interface Neighbour {
  readonly mapId: number;
  readonly name: string;
  /** Who lives there; a whole town takes a while to tell. */
  residents(): Steps<readonly Resident[]>;
}

/** Days until those who came have gone and others are here. */
export const STAY_DAYS = 4;
const MOST_OF_A_TOWN = 3;

/** `inns` are the keys of the buildings that take guests. */
export function* visitorsOf(
  mapId: number,
  inns: readonly number[],
  around: readonly Neighbour[],
  day: number,
): Steps<readonly Crew[]> {
  const crews: Crew[] = [];
  if (inns.length === 0) return crews;
  for (const { mapId: home, name, residents } of around) {
    const random = seededRandom(mapId * 8191 + home * 131 + Math.floor(day / STAY_DAYS));
    const count = Math.floor(random() * (MOST_OF_A_TOWN + 1));
    if (count === 0) continue;
    const travellers = (yield* residents()).filter(({ job }) => job === 'hand' || job === 'guest');
    const lodging = pick(random, inns);
    const members = draw(random, travellers, count).map(
      ({ work: _, place: __, ...who }): Resident => ({
        ...who,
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

/** So many of them, none twice. */
function draw<T>(random: RandomSource, from: readonly T[], count: number): T[] {
  const left = [...from];
  return Array.from({ length: Math.min(count, left.length) }, () =>
    left.splice(Math.floor(random() * left.length), 1),
  ).flat();
}
