/** Ladders: pairs of markers that the player climbs between. */

import type { Marker } from '../assets/records';
import type { Vec3 } from '../core/units';
import { t } from '../text/textManager';
import type { Stage } from './stage';
import type { Found } from './stagedGroup';
import { type Thing, USE_REACH } from './things';

export const ladderThing = (position: Vec3, height: number, use: () => void): Thing => ({
  kind: 'ladder',
  position: [...position],
  radius: 0.45,
  height,
  solid: null,
  reach: USE_REACH,
  name: () => t('world.look.ladder'),
  use,
});

export function addLadders(stage: Stage, markers: Iterable<Found<Marker>>): (() => void)[] {
  const ends = [...markers].filter(({ what }) => what.kind === 'ladderBottom' || what.kind === 'ladderTop');
  return ends.flatMap((end) => {
    // Markers with the same number in the same part belong together.
    const other = ends.find(
      ({ what, from }) => from === end.from && what.value === end.what.value && what.kind !== end.what.kind,
    );
    if (!other) return [];
    // From below, the whole ladder can be used.
    const height = end.what.kind === 'ladderBottom' ? other.position[1] - end.position[1] : 1;
    return stage.things.add(
      ladderThing(end.position, height, () => stage.services.climbLadder(other.position)),
    );
  });
}
