/** Tells quest news to those who hear the page instead of seeing it. */

const ID = 'quest-herald';
let region: HTMLElement | null = null;
let owner: Document | null = null;

/** The page's one region for quest news; null where there is no page. */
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

export function heraldQuest(news: string): void {
  const place = questHeraldRegion(globalThis.document);
  if (place) place.textContent = news;
}
