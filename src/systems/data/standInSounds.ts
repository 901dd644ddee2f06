/** Sounds of the game's own where the player's folder has none, as `fallbackArt` has pictures. */

import { SOUNDS_FILE, SoundFile } from '../../assets/classic/soundFile';
import type { SoundClip } from '../../assets/records';
import { SOUND } from '../../core/codes/sounds';
import { ownBytes, type ReadFile } from './fallbackArt';

/** The folder's sounds by their numbers; what it lacks of the game's sounds comes from the game itself. */
export async function readSounds(
  readFile: ReadFile,
  readOwn: ReadFile = ownBytes,
): Promise<(id: number) => SoundClip | null> {
  const folder = new SoundFile(await readFile(SOUNDS_FILE));
  const known = new Set(folder.ids);
  const isWhole = Object.values(SOUND).every((id) => id === SOUND.Silence || known.has(id));
  // Whoever has no others goes on with what there is.
  const own = isWhole ? null : await readOwn(SOUNDS_FILE).catch(() => null);
  const others = own && new SoundFile(own);
  return (id) => (known.has(id) ? folder : others)?.getSound(id) ?? null;
}
