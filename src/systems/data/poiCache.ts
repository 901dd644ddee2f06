/** Store for the player's places in the browser's cache: bytes by key. */

const CACHE_NAME = 'corvel-poi';
/** The address is only a key; the host does not exist. */
const addressOf = (key: string): string => `https://poi.invalid/${encodeURIComponent(key)}`;

export interface PoiStore {
  get(key: string): Promise<Uint8Array | null>;
  put(key: string, bytes: Uint8Array): Promise<void>;
}

/** Undefined if the page has no such cache. */
export function PoiCache(
  provider: Pick<CacheStorage, 'open'> | undefined = globalThis.caches,
): PoiStore | undefined {
  if (!provider) return undefined;
  let opened: Promise<Pick<Cache, 'match' | 'put'>> | undefined;
  const open = () => (opened ??= provider.open(CACHE_NAME));
  return {
    async get(key) {
      const found = await (await open()).match(addressOf(key));
      return found ? new Uint8Array(await found.arrayBuffer()) : null;
    },
    async put(key, bytes) {
      await (await open()).put(addressOf(key), new Response(bytes as BodyInit));
    },
  };
}
