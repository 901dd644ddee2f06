import type { Marker } from '../../assets/records';
import { isInDeepWater } from '../../combat/foes/enemySteering';
import type { Scene } from '../../scenes/scene';
import type { Found } from '../../scenes/stagedGroup';

/**
 * Where a quest can place people and foes, nearest to the entrance first: out of deep water, or in it for those who swim.
 * Any place will do if there is no such place.
 */
export function questSpots(
  scene: Pick<Scene, 'markers' | 'waterAt'>,
  swims = false,
): readonly Found<Marker>[] {
  const spots = [...scene.markers()].filter(({ what }) => what.kind === 'quest');
  const fitting = spots.filter(({ position }) => isInDeepWater(scene, position) === swims);
  return fitting.length > 0 ? fitting : spots;
}
