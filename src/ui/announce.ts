/**
 * Tells users of screen readers what has happened. There is one live region for the whole page, outside of all windows:
 * a region that appears together with its text is often not read, and one below another window never is.
 */

/** Time for the empty region to be noticed, so that the same text again counts as a change. */
const EMPTY_MS = 60;
let region: HTMLElement | null = null;

/** Null if there is no page. */
function liveRegion(): HTMLElement | null {
  const page = globalThis.document;
  if (!page?.createElement || !page.body) return null;
  if (region && page.body.contains(region)) return region;
  region = page.createElement('div');
  region.className = 'announcements';
  // Not `display: none`, as screen readers skip that.
  region.style.cssText = 'position:absolute;width:1px;height:1px;overflow:hidden;clip-path:inset(50%)';
  region.setAttribute('aria-live', 'polite');
  region.setAttribute('aria-atomic', 'true');
  page.body.append(region);
  return region;
}

const waiting: string[] = [];

/** Texts that come at the same time are read one after the other. */
export function announce(text: string): void {
  const place = text ? liveRegion() : null;
  if (!place) return;
  waiting.push(text);
  if (waiting.length > 1) return;
  place.textContent = '';
  setTimeout(() => {
    place.textContent = waiting.splice(0).join(' ');
  }, EMPTY_MS);
}
