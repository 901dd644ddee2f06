/** The player's screenshots in the page's database; only the newest MAX_SCREENSHOTS are kept. */

import { pageDatabase } from '../data/pageDatabase';

const STORE = 'screenshots';
export const MAX_SCREENSHOTS = 120;
const QUALITY = 0.9;

export interface Screenshot {
  /** Time in milliseconds since 1970. */
  readonly takenAt: number;
  readonly picture: Blob;
}

let wanted: ((isStored: boolean) => void) | undefined;

/** Takes a screenshot of the next frame. `done` is called when it is stored, or has failed. */
export function takeScreenshot(done: (isStored: boolean) => void): void {
  wanted = done;
}

/** Call once per frame right after drawing, when the canvas still has its content. */
export function captureWantedScreenshot(canvas: HTMLCanvasElement, now = Date.now()): void {
  if (!wanted) return;
  const done = wanted;
  wanted = undefined;
  canvas.toBlob((picture) => void store(picture, now).then(done), 'image/jpeg', QUALITY);
}

/** False if there is no image, or no room for it. */
async function store(picture: Blob | null, takenAt: number): Promise<boolean> {
  if (!picture) return false;
  try {
    const database = await pageDatabase();
    await database.put(STORE, picture, takenAt);
    const keys = await database.getAllKeys(STORE);
    for (const old of keys.slice(0, -MAX_SCREENSHOTS)) await database.delete(STORE, old);
    return true;
  } catch (error) {
    console.warn('[screenshots] the picture could not be stored:', error);
    return false;
  }
}

/** Newest first. */
export async function listScreenshots(): Promise<readonly Screenshot[]> {
  const database = await pageDatabase();
  const [keys, pictures] = await Promise.all([database.getAllKeys(STORE), database.getAll(STORE)]);
  return keys
    .map((key, index) => ({ takenAt: Number(key), picture: pictures[index] as Blob }))
    .sort((a, b) => b.takenAt - a.takenAt);
}

export async function removeScreenshot({ takenAt }: Screenshot): Promise<void> {
  await (await pageDatabase()).delete(STORE, takenAt);
}
