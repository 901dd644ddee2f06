/** In ports: where the player can get a boat. */

import { directionOf } from '../../core/units';
import { isActive } from '../../systems/settings/modSettings';
import { t } from '../../text/textManager';
import type { TalkTopic } from '../../ui/talk/enhancedTalk';
import { isPort, onQuay } from '../landings';
import { MOD } from '../sailing/seaMod';
import type { Uses } from '../uses';

/**
 * Offers one topic, or none outside ports and while the feature is switched off. The direction is
 * worked out when the player asks, so it starts from where they are then.
 */
export function askForBoats(
  world: Uses<'controller' | 'data' | 'location' | 'streamer'>,
): readonly TalkTopic[] {
  const location = world.location();
  if (!location || !isPort(location) || !isActive(MOD)) return [];
  const answer = () => {
    const { pixel, outside } = onQuay(world.data, location.mapPixel);
    // The quay is given relative to its map pixel, so the pixel's own translation must be added
    // before the player's position is subtracted.
    const corner = world.streamer.pixelTranslation(pixel.x, pixel.y);
    const [x, , z] = world.controller.outsidePosition;
    const direction = directionOf(corner[0] + outside[0] - x, corner[2] + outside[2] - z);
    return t('talk.boats.way', { direction: t(`talk.direction.${direction}`) });
  };
  return [{ label: t('talk.boats'), answer }];
}
