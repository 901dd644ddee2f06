/** Bounties stand in the journal beside quests, but belong to whoever keeps them. */

export interface HuntJournal {
  abandon(id: string): unknown;
}

const PREFIX = 'hunt:';
let hunts: HuntJournal | null = null;

/** Anything but an object leaves the hunts without an owner. */
export function registerHuntJournal(journal: HuntJournal | null): void {
  hunts = typeof journal === 'object' ? journal : null;
}

export function isHuntId(id: unknown): id is string {
  return typeof id === 'string' && id.startsWith(PREFIX);
}

export function abandonHunt(id: unknown): boolean {
  if (!isHuntId(id) || !hunts) return false;
  try {
    return Boolean(hunts.abandon(id.slice(PREFIX.length)));
  } catch (error) {
    console.warn('[quest] a hunt could not be abandoned', error);
    return false;
  }
}
