/** One-shot sounds of the interface. They never fail: what cannot be heard is left out. */

import type { SOUND } from '../../core/codes/sounds';

type Sounds = { readonly play: (name: keyof typeof SOUND) => void };

let loading: Promise<Sounds | null> | undefined;

/** Both halves come with the first sound; a load that failed stays silent for the page's life. */
const load = (): Promise<Sounds | null> =>
  Promise.all([import('../../audio/audio'), import('../../core/codes/sounds')])
    .then(([{ audio }, { SOUND: ids }]) => ({
      play: (name: keyof typeof SOUND) => audio.playOneShot(ids[name], 1),
    }))
    .catch(() => null);

export function playUiSound(name: keyof typeof SOUND): void {
  loading ??= load();
  void loading.then((sounds) => sounds?.play(name)).catch(() => {});
}
