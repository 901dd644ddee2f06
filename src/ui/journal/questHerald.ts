/** Announces quest news to screen readers. */

const ID = 'quest-herald';
let region: HTMLElement | null = null;
let owner: Document | null = null;

/** The live region for quest news; null if there is no page. */
export function questHeraldRegion(page: Document | null | undefined): HTMLElement | null {
  if (!page?.createElement || !page.body) return null;
  if (region && owner === page && page.body.contains(region)) return region;
  region = page.createElement('div');
  owner = page;
  region.id = ID;
  region.className = 'qherald-live';
  region.setAttribute('aria-live', 'polite');
  region.setAttribute('aria-atomic', 'true');
  page.body.append(region);
  return region;
}

export function announceQuest(news: string): void {
  const place = questHeraldRegion(globalThis.document);
  if (place) place.textContent = news;
}
