/** Takes the small screenshot of a save from a frame that was just drawn. */

import { SAVE_SHOT_PREFIX } from '../../core/shell';
import type { PageStorage } from '../pageStorage';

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

/**
 * Takes the requested screenshot. Call once per frame right after drawing: later a WebGL canvas is empty. Returns true
 * if one was stored.
 */
export function capturePendingScreenshot(
  canvas: HTMLCanvasElement | null,
  storage: PageStorage | null,
): boolean {
  if (!pending || !canvas || !storage || --pending.frames > 0) return false;
  const { slot, stamp, later } = pending;
  pending = undefined;
  try {
    const small = document.createElement('canvas');
    small.width = WIDTH;
    small.height = HEIGHT;
    small.getContext('2d')?.drawImage(canvas, ...middleOf(canvas), 0, 0, WIDTH, HEIGHT);
    const picture = small.toDataURL('image/jpeg', QUALITY);
    if (!picture.startsWith('data:image/')) return false;
    const [key, text] = [SAVE_SHOT_PREFIX + slot, stampShot(picture, stamp)];
    if (later && storage.setItemLater) void storage.setItemLater(key, text).catch(warn);
    else storage.setItem(key, text);
    return true;
  } catch (error) {
    warn(error);
    return false;
  }
}

const warn = (error: unknown) => console.warn('[save] the picture of the save could not be stored:', error);

/** The largest part of the canvas with the screenshot's proportions, to avoid distortion. */
function middleOf({ width, height }: HTMLCanvasElement): [number, number, number, number] {
  const scale = Math.min(width / WIDTH, height / HEIGHT);
  const [w, h] = [WIDTH * scale, HEIGHT * scale];
  return [(width - w) / 2, (height - h) / 2, w, h];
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
