/** Names of quest sites as the player reads them. */

import { locationNameText } from '../text/textManager';
import type { QuestSite } from './questHost';

export const townNameOf = ({ mapId, locationName }: Pick<QuestSite, 'mapId' | 'locationName'>): string =>
  locationNameText(mapId, locationName);

/** The building, or the town or dungeon itself. */
export const siteNameOf = (site: QuestSite): string => site.buildingName || townNameOf(site);
