/** A building's rooms as a scene. */

import { t } from '../../text/textManager';
import type { InnerPlan } from '../innerScene';
import { AT_ORIGIN } from '../placing';
import type { BuildingSite } from '../scene';

export function interiorPlan(site: BuildingSite): InnerPlan {
  const { building, location, key } = site;
  return {
    mode: 'interior',
    key: `in:${location.mapTableData.mapId}:${key}`,
    location,
    site,
    savedAs: key,
    parts: [{ name: 'rooms', part: building.interior, place: AT_ORIGIN }],
    // Windows let the hour in.
    surroundings: { kind: 'indoors', ambient: null, visibility: 120 },
    waterLevel: null,
    exitName: t('world.look.wayOut'),
  };
}
