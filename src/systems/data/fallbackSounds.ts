/** Sounds that come with the game, as a fallback for those that the data folder lacks. */

import { type ReadSound, SOUNDS_FILE, SoundFile } from '../../assets/classic/soundFile';
import { SOUND } from '../../core/codes/sounds';
import { ownBytes, type ReadFile } from './fallbackArt';

/** Returns a function that gives a sound by its number, from the folder or else from the game. */
export async function readSounds(readFile: ReadFile, readOwn: ReadFile = ownBytes): Promise<ReadSound> {
  const folder = new SoundFile(await readFile(SOUNDS_FILE));
  const known = new Set(folder.ids);
  const isWhole = Object.values(SOUND).every((id) => id === SOUND.Silence || known.has(id));
  // If the game's own sounds cannot be loaded either, the missing ones stay silent.
  const own = isWhole ? null : await readOwn(SOUNDS_FILE).catch(() => null);
  const others = own && new SoundFile(own);
  return function* (id) {
    const file = known.has(id) ? folder : others;
    return file ? yield* file.readSound(id) : null;
  };
}
