/** The work that goes to worker threads: every picture and sound is made by itself and comes back as file bytes. */

import { encodePicture } from '../../../src/assets/classic/baseImageFile';
import { encodeClip } from '../../../src/assets/classic/soundFile';
import { art, sound } from '../painters';

export type Job =
  | { readonly kind: 'picture'; readonly file: string; readonly record: number }
  | { readonly kind: 'sound'; readonly id: number };

export function runJob(job: Job): Uint8Array<ArrayBuffer> {
  switch (job.kind) {
    case 'picture':
      return encodePicture(art.paint(job.file, job.record));
    case 'sound':
      return encodeClip(sound.makeSound(job.id));
  }
}
