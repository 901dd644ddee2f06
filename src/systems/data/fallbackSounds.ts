/** Sounds that come with the game, as a fallback for those that the data folder lacks. */

import { type ReadSound, SOUNDS_FILE, SoundFile } from '../../assets/classic/soundFile';
import { SOUND } from '../../core/codes/sounds';
import { ownBytes, type ReadFile } from './fallbackArt';

const open = async (read: ReadFile) => new SoundFile(await read(SOUNDS_FILE));

/** Returns a function that gives a sound by its number, from the folder or else from the game. */
export async function readSounds(readFile: ReadFile, readOwn: ReadFile = ownBytes): Promise<ReadSound> {
  const folder = await open(readFile).catch((error: unknown) => {
    console.warn("[audio] the data folder has no readable sounds; the game's own play:", error);
    return null;
  });
  const known = new Set(folder?.ids);
  const isWhole = Object.values(SOUND).every((id) => id === SOUND.Silence || known.has(id));
  // If the game's own sounds cannot be loaded either, the missing ones stay silent.
  const own = isWhole ? null : await open(readOwn).catch(() => null);
  return function* (id) {
    const file = known.has(id) ? folder : own;
    return file ? yield* file.readSound(id) : null;
  };
}
