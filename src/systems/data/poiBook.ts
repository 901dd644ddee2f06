/**
 * Stores the player's places twice: in the page's storage, which is written synchronously and survives when the browser
 * clears its cache, and in the browser's cache, which has more room. The newer copy is used.
 */

import { numberOf, recordOf, recordsOf, type UnknownRecord } from '../../core/loose';
import { type Poi, readPois } from '../../rules/property/poi';
import { type PageStorage, pageStorage } from '../pageStorage';
import { PoiCache, type PoiStore } from './poiCache';

const STORAGE_KEY = 'corvel.places.v1';
const CACHE_KEY = 'own';

interface Edition {
  readonly edition: number;
  readonly places: Poi[];
  /** Places that this version cannot read. They are written again. */
  readonly unread: readonly UnknownRecord[];
}

function parse(text: string | null): Edition {
  try {
    const stored = recordOf(text === null ? null : (JSON.parse(text) as unknown));
    const unread: UnknownRecord[] = [];
    const places = readPois([...recordsOf(stored['places']), ...recordsOf(stored['unread'])], unread);
    return { edition: numberOf(stored['edition']), places, unread };
  } catch (error) {
    console.warn('[places] a copy of the places cannot be read:', error);
    return { edition: 0, places: [], unread: [] };
  }
}

export class PoiBook {
  #edition = 0;
  #unread: readonly UnknownRecord[] = [];

  constructor(
    private readonly storage: PageStorage = pageStorage,
    private readonly cache: PoiStore | undefined = PoiCache(),
  ) {}

  async read(): Promise<Poi[]> {
    const copies = [parse(this.storage.getItem(STORAGE_KEY)), parse(await this.#cached())];
    const latest = copies.reduce((best, copy) => (copy.edition > best.edition ? copy : best));
    this.#edition = latest.edition;
    this.#unread = latest.unread;
    return latest.places;
  }

  async #cached(): Promise<string | null> {
    try {
      const bytes = await this.cache?.get(CACHE_KEY);
      return bytes ? new TextDecoder().decode(bytes) : null;
    } catch (error) {
      console.warn('[places] the cache cannot be read:', error);
      return null;
    }
  }

  /** Writes the first copy before it returns. Resolves to false if neither copy could be written. */
  write(places: readonly Poi[]): Promise<boolean> {
    const text = JSON.stringify({ edition: ++this.#edition, places, unread: this.#unread });
    let isStored = true;
    try {
      this.storage.setItem(STORAGE_KEY, text);
    } catch {
      isStored = false;
    }
    const cached = this.cache?.put(CACHE_KEY, new TextEncoder().encode(text)) ?? Promise.reject();
    return cached.then(
      () => true,
      () => isStored,
    );
  }
}
