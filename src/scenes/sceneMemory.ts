/** Saved states of inner scenes, in order of the last visit. */

import { isRecord } from '../core/loose';
import type { Json } from '../core/saveSection';

const MAX_SCENES = 64;

export class SceneMemory {
  readonly #scenes = new Map<string, Json>();

  keep(key: string, state: Json): void {
    // Setting an existing key would keep its old place in the map, so it is removed first to make
    // it the newest.
    this.#scenes.delete(key);
    this.#scenes.set(key, state);
    // Keys come oldest first: a 65th scene drops the first key, then the loop stops.
    for (const oldest of this.#scenes.keys()) {
      if (this.#scenes.size <= MAX_SCENES) break;
      this.#scenes.delete(oldest);
    }
  }

  recall(key: string): Json | undefined {
    return this.#scenes.get(key);
  }

  write(): Json {
    return Object.fromEntries(this.#scenes);
  }

  /**
   * A missing section counts as empty and clears everything; a malformed one throws before
   * anything is lost.
   */
  load(raw: Json = {}): void {
    if (!isRecord(raw)) throw new Error('[scene] the section has another form');
    this.#scenes.clear();
    for (const [key, state] of Object.entries(raw)) this.keep(key, state as Json);
  }
}
