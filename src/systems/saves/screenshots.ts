/** The player's screenshots in the page's database. */

import { pageDatabase } from '../data/pageDatabase';

const STORE = 'screenshots';
/** Above this, the player has to delete one before taking another. */
export const MAX_SCREENSHOTS = 120;
const QUALITY = 0.9;

export interface Screenshot {
  /** Time in milliseconds since 1970. */
  readonly takenAt: number;
  readonly picture: Blob;
}

/** `full`: there are MAX_SCREENSHOTS already. `failed`: there is no image, or no room on the disk. */
type Result = 'taken' | 'full' | 'failed';

let wanted: ((result: Result) => void) | undefined;

/** Takes a screenshot of the next frame. `done` is called when it is stored, or has failed. */
export function takeScreenshot(done: (result: Result) => void): void {
  wanted = done;
}

/** Call once per frame right after drawing, when the canvas still has its content. */
export function captureWantedScreenshot(canvas: HTMLCanvasElement, now = Date.now()): void {
  if (!wanted) return;
  const done = wanted;
  wanted = undefined;
  canvas.toBlob((picture) => void store(picture, now).then(done), 'image/jpeg', QUALITY);
}

async function store(picture: Blob | null, takenAt: number): Promise<Result> {
  if (!picture) return 'failed';
  try {
    const database = await pageDatabase();
    if ((await database.count(STORE)) >= MAX_SCREENSHOTS) return 'full';
    await database.put(STORE, picture, takenAt);
    return 'taken';
  } catch (error) {
    console.warn('[screenshots] the picture could not be stored:', error);
    return 'failed';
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
