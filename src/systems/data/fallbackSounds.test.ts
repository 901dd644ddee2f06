/*
 * Tests how `readSounds` combines two sound files. The clips are named after their source, so the
 * name that comes back tells which file was read.
 */
import { expect, it, vi } from 'vitest';
import { encodeClip, SoundFile } from '../../assets/classic/soundFile';
import { SOUND } from '../../core/codes/sounds';
import { runToEnd } from '../../core/steps';
import { readSounds } from './fallbackSounds';

const file = (name: string, ids: readonly number[]) => async () =>
  SoundFile.write(
    new Map(
      ids.map((id) => [
        id,
        encodeClip({ id, name, samplesPerSecond: 8000, loops: false, samples: Int16Array.of(1) }),
      ]),
    ),
  );
const missing = async (): Promise<Uint8Array> => {
  throw new Error('404');
};

it("uses sounds of the folder, and the game's own for those that it lacks", async () => {
  const heard = async (own: () => Promise<Uint8Array>) => {
    const clip = await readSounds(file('folder', [SOUND.DoorSlam]), own);
    // A sound is read in steps, and `runToEnd` gives the final clip; null for an unknown number
    // becomes undefined here.
    return [SOUND.DoorSlam, SOUND.Drink, 999_999].map((id) => runToEnd(clip(id))?.name);
  };
  // Both files have the first sound and the folder wins; the second exists only in the game's
  // file.
  expect(await heard(file('own', [SOUND.DoorSlam, SOUND.Drink]))).toEqual(['folder', 'own', undefined]);
  expect(await heard(missing)).toEqual(['folder', undefined, undefined]);
});

it("uses the game's own sounds if the folder's file is missing or cut", async () => {
  const warn = vi.spyOn(console, 'warn').mockReturnValue();
  const cut = async () => (await file('folder', [SOUND.Drink])()).slice(0, -4);
  for (const folder of [missing, cut]) {
    const clip = await readSounds(folder, file('own', [SOUND.Drink]));
    expect(runToEnd(clip(SOUND.Drink))?.name).toBe('own');
  }
  // One warning for the absent file and one for the cut one.
  expect(warn).toHaveBeenCalledTimes(2);
  warn.mockRestore();
});
