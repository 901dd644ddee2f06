import { anyWindowOpen } from '../ui/parts/windowStack';
import type { Uses } from './uses';

/** False while another window is open, in a fight, during a change of place and after the player's death. */
export const mayInterrupt = ({ changing, combat }: Uses<'changing' | 'combat'>): boolean =>
  !anyWindowOpen() && !changing && !combat.isPlayerDown() && !combat.inBattle();
