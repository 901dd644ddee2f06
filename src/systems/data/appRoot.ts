/** Where the application's own files lie. */

/** The part of a module's address before its last `assets` or `src` folder; null when it has neither. */
export function rootOf(moduleAddress: string): string | null {
  let address: URL;
  try {
    address = new URL(moduleAddress);
  } catch {
    return null;
  }
  const path = /^(\/(?:.*\/)?)(?:assets|src)\//.exec(address.pathname)?.[1];
  if (path === undefined) return null;
  address.pathname = path;
  address.search = '';
  address.hash = '';
  return address.href;
}

export const appRoot = rootOf(import.meta.url);
