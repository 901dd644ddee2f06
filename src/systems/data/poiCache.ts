/** The page's own store for places that players have made: bytes by their key. */

const CACHE_NAME = 'corvel-poi';
/** No such host ever answers: the address is only a key. */
const addressOf = (key: string): string => `https://poi.invalid/${encodeURIComponent(key)}`;

export interface PoiStore {
  get(key: string): Promise<Uint8Array | null>;
  put(key: string, bytes: Uint8Array): Promise<void>;
}

/** Nothing where the page offers no such store. */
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
