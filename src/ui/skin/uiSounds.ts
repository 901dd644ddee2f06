import { audio } from '../../audio/audio';
import { SOUND } from '../../core/codes/sounds';

/** Plays a sound of the interface once. It never fails: what cannot be heard is left out. */
export function playUiSound(name: keyof typeof SOUND): void {
  try {
    audio.playOneShot(SOUND[name], 1);
  } catch {
    // A click without a sound is still a click.
  }
}
