/** Sounds of climbing and of tools. */

import { SOUND } from '../core/codes/sounds';
import type { Vec3 } from '../core/units';
import { readSetting } from '../systems/settings/settings';
import type { Uses } from './uses';

/** Seconds between two sounds while climbing. */
const HOLD_INTERVAL_S = 0.5;
/**
 * Keyed by the exact tool name; a tool without an entry stays silent.
 */
const TOOLS: Readonly<Record<string, number>> = {
  'Wood-Axe': SOUND.Pounding,
  'Pick-Axe': SOUND.ClangMedium,
  Sickle: SOUND.StepGrass,
  Spade: SOUND.StepGravel,
  'Fishing-Net': SOUND.SplashSmall,
  Basket: SOUND.RustlingRattle,
};

/** Plays nothing for players who want only the classic sounds. */
export function playHands(world: Uses<'playAt'>, sound: number, at: Vec3, volume = 1): void {
  if (readSetting('Audio', 'EnhancedSounds')) world.playAt(sound, at, volume);
}

export function playTool(world: Uses<'body' | 'playAt'>, tool: string): void {
  const sound = TOOLS[tool];
  if (sound !== undefined) playHands(world, sound, world.body.eye);
}

export function playClimbing(world: Uses<'body' | 'control' | 'playAt' | 'played'>): () => void {
  // Starts full, so that the first frame of movement is heard at once.
  let since = HOLD_INTERVAL_S;
  return world.played.on((seconds) => {
    if (!world.control.climber.move) {
      // A pause fills the count again, so climbing on is heard without delay.
      since = HOLD_INTERVAL_S;
      return;
    }
    since += seconds;
    if (since < HOLD_INTERVAL_S) return;
    // The excess is dropped: with frames of 0.2 seconds the count goes 0.2, 0.4, 0.6, so the
    // sounds come every 0.6 seconds, not every 0.5.
    since = 0;
    playHands(world, SOUND.SwayLeather, world.body.eye, 0.5);
    playHands(world, SOUND.LandSoft, world.body.pos, 0.25);
  });
}
