/** Every sound and song of the sample province. */

import type { SoundClip } from '../../../src/assets/records';
import { FOE } from '../../../src/core/codes/foes';
import { foeVoice, SOUND, takesOf } from '../../../src/core/codes/sounds';
import { type Clip, record } from './clips/clip';
import { FIGHTS } from './clips/fights';
import { FOE_CLIPS } from './clips/foes';
import { HOUSE } from './clips/house';
import { MAGIC } from './clips/magic';
import { NATURE } from './clips/nature';
import { PEOPLE_CLIPS } from './clips/people';
import { STEP_CLIPS } from './clips/steps';

/**
 * The tables are merged in this order, so if two of them hold the same id, the later one wins.
 */
const CLIPS: Readonly<Record<number, Clip | undefined>> = {
  ...FIGHTS,
  ...HOUSE,
  ...MAGIC,
  ...NATURE,
  ...PEOPLE_CLIPS,
  ...STEP_CLIPS,
  ...FOE_CLIPS,
};

/**
 * Keyed by id, because names may repeat: the first take keeps the plain name, and each further one
 * gets the same suffix.
 */
const names = new Map<number, string>(
  Object.entries(SOUND).flatMap(([name, id]) =>
    takesOf(id).map((take, n): [number, string] => [take, n === 0 ? name : `${name}Again`]),
  ),
);
// The position of each word is the voice number passed to `foeVoice`: Afar is 0, Near 1 and Strike
// 2. Reordering the words would swap the names.
for (const [name, foe] of Object.entries(FOE)) {
  for (const [voice, when] of (['Afar', 'Near', 'Strike'] as const).entries()) {
    names.set(foeVoice(foe, voice as 0 | 1 | 2), `${name}${when}`);
  }
}

export function listSounds(): readonly { readonly id: number; readonly name: string }[] {
  return [...names].map(([id, name]) => {
    // One named id without a clip stops the whole listing. A clip without a name isn't noticed
    // here, but `makeSound` refuses it.
    if (!CLIPS[id]) throw new Error(`[sound] nobody makes ${name}`);
    return { id, name };
  });
}

export function makeSound(id: number): SoundClip {
  const clip = CLIPS[id];
  const name = names.get(id);
  if (!clip || !name) throw new Error(`[sound] there is no sound ${id}`);
  return { id, name, loops: clip.loops ?? false, ...record(clip) };
}

export { listSongs, makeSong } from './songs';
