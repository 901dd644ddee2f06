import { anyWindowOpen } from '../ui/parts/windowStack';
import type { Uses } from './uses';

/**
 * Whether somebody may stop the player with a question now: not over another window, in a fight, between two places or
 * after the player's death.
 */
export const mayInterrupt = ({ changing, combat }: Uses<'changing' | 'combat'>): boolean =>
  !anyWindowOpen() && !changing && !combat.isPlayerDown() && !combat.inBattle();
