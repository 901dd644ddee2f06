/** The player's own recordings of footsteps. Those of the same sound take turns. */

import type { StepClip } from '../core/codes/stepClips';

interface Take<Clip> {
  readonly clip: Clip;
  readonly isLowQuality: boolean;
}

export class StepTakes<Clip> {
  readonly #takes = new Map<number, Take<Clip>[]>();

  add({ sounds, isLowQuality }: StepClip, clip: Clip): void {
    // Both feet share their recordings.
    const takes = sounds.map((sound) => this.#takes.get(sound)).find(Boolean) ?? [];
    takes.push({ clip, isLowQuality });
    for (const sound of sounds) this.#takes.set(sound, takes);
  }

  /** The next recording in the preferred quality, otherwise in the other one. Undefined if there is none. */
  next(sound: number, prefersLowQuality: boolean): Take<Clip> | undefined {
    const takes = this.#takes.get(sound);
    const take = takes?.find(({ isLowQuality }) => isLowQuality === prefersLowQuality) ?? takes?.[0];
    if (takes && take) takes.push(...takes.splice(takes.indexOf(take), 1));
    return take;
  }
}
