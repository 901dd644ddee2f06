/** Makes small JPEG pictures in a worker: reading a frame back from the GPU can take longer than drawing it. */

import { serveCalls } from './calls';

export interface ThumbnailRequest {
  readonly frame: ImageBitmap;
  readonly width: number;
  readonly height: number;
  /** 0 to 1. */
  readonly quality: number;
}

const calls = {
  /** Shows the middle of the frame, as large as fits, so that nothing is distorted. */
  jpeg({ frame, width, height, quality }: ThumbnailRequest): Promise<Blob> {
    const small = new OffscreenCanvas(width, height);
    const scale = Math.max(width / frame.width, height / frame.height);
    const [w, h] = [frame.width * scale, frame.height * scale];
    small.getContext('2d')?.drawImage(frame, (width - w) / 2, (height - h) / 2, w, h);
    frame.close();
    return small.convertToBlob({ type: 'image/jpeg', quality });
  },
};
export type ThumbnailCalls = typeof calls;

serveCalls(calls);
