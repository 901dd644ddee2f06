/** Texts on signposts, and the effect of praying at a shrine by the road. */

import type { LocationRecord } from '../../assets/records';
import { isTown } from '../../core/codes/places';
import { RoadDirectionBits } from '../../core/codes/roads';
import { directionOf, type MapPixel, mapIdOf } from '../../core/units';
import { hashPoint } from '../../land/ground/noise';
import { nameOfPlace } from '../../land/places/placeNames';
import { waysAt } from '../../land/roads/roadMasks';
import type { Entity } from '../../rules/entity';
import { FACTIONS } from '../../rules/guilds/factions';
import { prayAtShrine } from '../../rules/shops/services';
import { nameOf } from '../../rules/tableNames';
import type { WorldData } from '../../scenes/worldData';
import { t } from '../../text/textManager';

/** Map pixels along the road within which a town is named on a signpost. */
const MAX_ROAD_PIXELS = 60;

/** An arm of a signpost. */
interface SignArm {
  readonly town: LocationRecord;
  readonly direction: ReturnType<typeof directionOf>;
}

/**
 * Returns a reader of signposts. It caches where their arms lead, as finding the next town can mean a long search, but
 * not the text: the player may change the language.
 */
export function signReader(data: WorldData): (pixel: MapPixel) => string {
  const known = new Map<number, readonly SignArm[]>();
  return (pixel) => {
    const arms = known.get(mapIdOf(pixel)) ?? armsAt(data, pixel);
    known.set(mapIdOf(pixel), arms);
    const lines = arms.map(({ town, direction }) =>
      t('wayside.way', { town: nameOfPlace(town), direction: t(`talk.direction.${direction}`) }),
    );
    return lines.length > 0 ? [...new Set(lines)].join(' · ') : t('wayside.worn');
  };
}

/** The player prays at a shrine outdoors. Returns the message. */
export function prayOutdoors(player: Entity, { x, y }: MapPixel): string {
  const gods = FACTIONS.filter(({ kind }) => kind === 'god');
  const god = gods[Math.floor(hashPoint(x, y, 743) * gods.length)]?.name ?? '';
  const isBlessed = prayAtShrine(player, god);
  return isBlessed ? t('wayside.prayed', { god: nameOf('faction', god) }) : t('serve.blessedAlready');
}

/** The first town along each road, with its direction. */
function armsAt(data: WorldData, pixel: MapPixel): readonly SignArm[] {
  const ways = RoadDirectionBits.filter(({ bit }) => waysAt(data.maps.planes, pixel.x, pixel.y) & bit);
  return ways.flatMap(({ dx, dy }) => {
    const town = firstTown(data, pixel, { x: pixel.x + dx, y: pixel.y + dy });
    return town ? { town, direction: directionOf(dx, -dy) } : [];
  });
}

function firstTown({ maps }: WorldData, from: MapPixel, first: MapPixel): LocationRecord | null {
  const seen = new Set([mapIdOf(from), mapIdOf(first)]);
  let front = [first];
  for (let far = 0; far < MAX_ROAD_PIXELS && front.length > 0; far++) {
    const next: MapPixel[] = [];
    for (const { x, y } of front) {
      const at = maps.locationAt(x, y);
      const place = at && maps.getLocation(at.region, at.location);
      if (place && isTown(place.mapTableData.locationType)) return place;
      for (const { bit, dx, dy } of RoadDirectionBits) {
        const step = { x: x + dx, y: y + dy };
        if (!(waysAt(maps.planes, x, y) & bit) || seen.has(mapIdOf(step))) continue;
        seen.add(mapIdOf(step));
        next.push(step);
      }
    }
    front = next;
  }
  return null;
}
