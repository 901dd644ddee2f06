import { expect, it } from 'vitest';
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
    return [SOUND.DoorSlam, SOUND.Drink, 999_999].map((id) => runToEnd(clip(id))?.name);
  };
  expect(await heard(file('own', [SOUND.DoorSlam, SOUND.Drink]))).toEqual(['folder', 'own', undefined]);
  expect(await heard(missing)).toEqual(['folder', undefined, undefined]);
});
