import { audio } from '../../audio/audio';
import { SOUND, type SoundName } from '../../core/codes/sounds';

/** Plays a sound of the interface. Errors are ignored. */
export function playUiSound(name: SoundName): void {
  try {
    audio.playOneShot(SOUND[name], 1);
  } catch {
    // The interface also works without sound.
  }
}
