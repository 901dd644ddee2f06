/** What the state of their body keeps players from. Each function returns the reason as a text, or null. */

import { isAffected } from '../../rules/character/attributes';
import type { Entity } from '../../rules/entity';
import { racialSuppressInventory, racialSuppressTalk } from '../../rules/magic/lycanthropy';
import { t } from '../../text/textManager';

/** Why the player cannot touch anything. */
export const touchRefusal = (player: Entity): string | null =>
  isAffected(player, 'paralyze') ? t('combat.held') : null;

/** Why the player cannot use their pack, or do work that needs hands. */
export const handsRefusal = (player: Entity): string | null =>
  touchRefusal(player) ?? (racialSuppressInventory(player) ? t('lycanthropy.noHands') : null);

/** Why people do not talk with the player. */
export const talkRefusal = (player: Entity): string | null =>
  racialSuppressTalk(player) ? t('lycanthropy.noResponse') : null;
