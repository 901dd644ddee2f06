/** People who keep to their place: behind a counter, at a table, on a throne. */

import type { PlacedFlat } from '../../assets/records';
import type { Vec3 } from '../../core/units';
import { factionOf } from '../../rules/guilds/factions';
import type { Scene, SceneHost } from '../scene';
import type { Stage } from '../stage';
import type { StagedGroup } from '../stagedGroup';
import { USE_REACH } from '../things';

/** Someone one can speak to. */
export interface StandingPerson {
  readonly flat: PlacedFlat;
  readonly factionId: number;
  readonly nameSeed: number;
  readonly position: Vec3;
  readonly yaw: number;
  readonly scene: Scene;
}

/** Somebody whom the land knows by name. They come and go with their story, so no scene puts them up by itself. */
export const hasStory = ({ person }: Pick<PlacedFlat, 'person'>): boolean =>
  person !== undefined && factionOf(person.factionId)?.kind === 'person';

/** Houses of one plan stand in many towns: who lives there follows from the place as well. */
function seedHere(planned: number, { location, site }: Scene): number {
  return (planned + (location?.mapTableData.mapId ?? 0) * 7919 + (site?.key ?? 0) * 131) >>> 0;
}

export function addPeople(stage: Stage, scene: Scene, group: StagedGroup, host: SceneHost): (() => void)[] {
  const undo: (() => void)[] = [];
  for (const { what, position, yaw } of group.each('flats')) {
    if (!what.person || hasStory(what)) continue;
    const nameSeed = seedHere(what.person.nameSeed, scene);
    const person: StandingPerson = { flat: what, ...what.person, nameSeed, position, yaw, scene };
    undo.push(
      stage.things.add({
        kind: 'person',
        position: [...position],
        radius: 0.4,
        height: 1.8,
        solid: null,
        reach: USE_REACH,
        name: () => host.personName(person),
        use: () => host.talkTo(person),
      }),
    );
  }
  return undo;
}
