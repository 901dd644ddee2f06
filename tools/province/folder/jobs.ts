/** Jobs for worker threads: each image, sound and piece of a body is one job. */

import { encodePicture } from '../../../src/assets/classic/baseImageFile';
import { encodeClip } from '../../../src/assets/classic/soundFile';
import { type Cut, makeCut } from '../bodies';
import { art, sound } from '../painters';

export type Job =
  | { readonly kind: 'picture'; readonly file: string; readonly record: number }
  | { readonly kind: 'sound'; readonly id: number }
  | { readonly kind: 'cut'; readonly cut: Cut };

export function runJob(job: Job): Uint8Array<ArrayBuffer> {
  switch (job.kind) {
    case 'picture':
      return encodePicture(art.paint(job.file, job.record));
    case 'sound':
      return encodeClip(sound.makeSound(job.id));
    case 'cut':
      return makeCut(job.cut);
  }
}
