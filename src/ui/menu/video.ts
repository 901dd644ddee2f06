/** Plays videos of the data folder over the game. */

import { CORVPalette, PALETTE_FILE } from '../../assets/classic/corvPalette';
import { VidFile } from '../../assets/classic/vidFile';
import { getBytes } from '../../systems/data/dataSource';
import { compositeLayers } from '../../systems/data/pictures';

/** Milliseconds for which the last frame stays, until a window covers it. */
const LAST_FRAME_MS = 400;
/** Milliseconds at the start in which presses do not end it: the player may still be fighting. */
const IGNORED_MS = 800;

/**
 * Resolves at the end, on any key or click, or once `isWanted` returns false. Rejects if the video cannot be read.
 * `begin` is called with the first frame.
 */
export async function playVideo(
  stage: HTMLElement,
  name: string,
  { begin, isWanted }: { begin(): void; isWanted(): boolean },
): Promise<void> {
  const [bytes, palette] = await Promise.all([getBytes(name), getBytes(PALETTE_FILE)]);
  const { frames, framesPerSecond } = new VidFile(name, bytes, new CORVPalette(palette)).getVideo();
  const canvas = document.createElement('canvas');
  const context = canvas.getContext('2d');
  canvas.width = frames[0]!.width;
  canvas.height = frames[0]!.height;
  canvas.style.cssText =
    'position:absolute;inset:0;width:100%;height:100%;object-fit:contain;background:#000;image-rendering:pixelated';
  stage.append(canvas);
  begin();
  const from = performance.now();
  const skip = new AbortController();
  const { signal } = skip;
  const end = () => performance.now() - from > IGNORED_MS && skip.abort();
  addEventListener('keydown', ({ repeat }) => !repeat && end(), { signal });
  addEventListener('pointerdown', end, { signal });
  for (let shown = -1; isWanted() && !signal.aborted; ) {
    const frame = Math.floor(((performance.now() - from) / 1000) * Math.max(1, framesPerSecond));
    const picture = frames[frame];
    if (!picture) break;
    const image = frame === shown ? null : compositeLayers([picture]);
    if (image) context?.putImageData(image, 0, 0);
    shown = frame;
    await new Promise(requestAnimationFrame);
  }
  skip.abort();
  setTimeout(() => canvas.remove(), LAST_FRAME_MS);
}
