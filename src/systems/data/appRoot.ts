/** URL of the application's own files. */

/** The part of a module's URL before `assets` or `src`; null if it has neither. */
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
