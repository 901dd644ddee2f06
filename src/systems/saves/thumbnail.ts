/** Takes the small screenshot of a save from a frame that was just drawn. */

import { SAVE_SHOT_PREFIX } from '../../core/shell';
import type { PageStorage } from '../pageStorage';
import { WorkerPool } from '../workers/calls';
import type { ThumbnailCalls } from '../workers/thumbnailWorker';

const WIDTH = 320;
const HEIGHT = 200;
const QUALITY = 0.7;
const JPEG = 'data:image/jpeg;base64,';

interface Pending {
  readonly slot: number;
  readonly stamp: string;
  frames: number;
  /** Write it asynchronously, so that no frame has to wait. */
  readonly later: boolean;
}

let pending: Pending | undefined;

/** Takes the screenshot after some frames, when the window that saved has closed. */
export function requestScreenshot(slot: number, stamp: string, { frames = 3, later = false } = {}): void {
  // A save by the player has priority over an autosave.
  if (later && pending) return;
  pending = { slot, stamp, frames, later };
}

/** Removes the picture of an ended game, or the next game's save would get it. */
export function forgetScreenshot(): void {
  pending = undefined;
}

/** Frames after which the requested screenshot evidently cannot be taken. */
const MAX_FRAMES = 30;

/** Resolves once the requested screenshot is taken. Call it before leaving the game that it shows. */
export async function screenshotTaken(): Promise<void> {
  for (let frames = 0; pending && frames < MAX_FRAMES; frames++) await new Promise(requestAnimationFrame);
}

/** One after the other, so that of two screenshots of a slot the newer one stays. */
const workers = new WorkerPool<ThumbnailCalls>(
  1,
  () => new Worker(new URL('../workers/thumbnailWorker.ts', import.meta.url), { type: 'module' }),
  0,
);

/** Takes the requested screenshot. Call once per frame right after drawing: later a WebGL canvas is empty. */
export function capturePendingScreenshot(
  canvas: HTMLCanvasElement | null,
  storage: PageStorage | null,
): void {
  if (!pending || !canvas || !storage || --pending.frames > 0) return;
  const due = pending;
  pending = undefined;
  takeThumbnail(canvas, storage, due).catch((error: unknown) =>
    console.warn('[save] the picture of the save could not be stored:', error),
  );
}

async function takeThumbnail(
  canvas: HTMLCanvasElement,
  storage: PageStorage,
  { slot, stamp, later }: Pending,
): Promise<void> {
  const frame = await createImageBitmap(canvas);
  const picture = await dataUrlOf(
    await workers.ask('jpeg', { frame, width: WIDTH, height: HEIGHT, quality: QUALITY }, [frame]),
  );
  const [key, text] = [SAVE_SHOT_PREFIX + slot, stampShot(picture, stamp)];
  if (later && storage.setItemLater) await storage.setItemLater(key, text);
  else storage.setItem(key, text);
}

function dataUrlOf(picture: Blob): Promise<string> {
  return new Promise((resolve, reject) => {
    const reader = new FileReader();
    reader.onload = () => resolve(String(reader.result));
    reader.onerror = () => reject(reader.error);
    reader.readAsDataURL(picture);
  });
}

/** Writes the save's stamp into the image as a JPEG comment, after its first two bytes. */
export function stampShot(picture: string, stamp: string): string {
  if (!picture.startsWith(JPEG)) return picture;
  const bytes = atob(picture.slice(JPEG.length));
  const length = stamp.length + 2;
  const comment = `\xff\xfe${String.fromCharCode(length >> 8, length & 255)}${stamp}`;
  return JPEG + btoa(bytes.slice(0, 2) + comment + bytes.slice(2));
}

export function readShotStamp(picture: string): string | undefined {
  if (!picture.startsWith(JPEG)) return undefined;
  const head = atob(picture.slice(JPEG.length, JPEG.length + 160));
  if (head.slice(2, 4) !== '\xff\xfe') return undefined;
  return head.slice(6, 4 + head.charCodeAt(4) * 256 + head.charCodeAt(5));
}
