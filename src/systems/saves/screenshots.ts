/** Pictures that the player takes in the world: kept in the page's database, the newest 120 of them. */

import { pageDatabase } from '../data/pageDatabase';

const STORE = 'screenshots';
export const MOST_SCREENSHOTS = 120;
const QUALITY = 0.9;

export interface Screenshot {
  /** When it was taken, in milliseconds of the computer's clock. */
  readonly takenAt: number;
  readonly picture: Blob;
}

let wanted: (() => void) | undefined;

/** Takes a picture of the next frame; `taken` is called when it is kept. */
export function takeScreenshot(taken: () => void): void {
  wanted = taken;
}

/** Called once a frame, right after drawing, as the save's picture is. */
export function captureWantedScreenshot(canvas: HTMLCanvasElement, now = Date.now()): void {
  if (!wanted) return;
  const taken = wanted;
  wanted = undefined;
  canvas.toBlob((picture) => picture && void keep(picture, now).then(taken), 'image/jpeg', QUALITY);
}

async function keep(picture: Blob, takenAt: number): Promise<void> {
  try {
    const database = await pageDatabase();
    await database.put(STORE, picture, takenAt);
    const keys = await database.getAllKeys(STORE);
    for (const old of keys.slice(0, -MOST_SCREENSHOTS)) await database.delete(STORE, old);
  } catch (error) {
    console.warn('[screenshots] the picture could not be kept:', error);
  }
}

/** The newest first. */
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
