/** Bounties stand in the journal beside quests, but belong to whoever keeps them. */

export interface Hunt {
  readonly id: string;
  readonly name: string;
  /** Who is wanted, where, and for how much. */
  readonly text: string;
}

export interface HuntJournal {
  hunts(): readonly Hunt[];
  abandon(id: string): unknown;
}

const PREFIX = 'hunt:';
let journal: HuntJournal | null = null;

/** Anything but an object leaves the hunts without an owner. */
export function registerHuntJournal(owner: HuntJournal | null): void {
  journal = typeof owner === 'object' ? owner : null;
}

export function isHuntId(id: unknown): id is string {
  return typeof id === 'string' && id.startsWith(PREFIX);
}

/** Those that the player has taken on, by the ids that the journal knows them by. */
export const huntEntries = (): readonly Hunt[] =>
  journal?.hunts().map((hunt) => ({ ...hunt, id: `${PREFIX}${hunt.id}` })) ?? [];

export function abandonHunt(id: unknown): boolean {
  if (!isHuntId(id) || !journal) return false;
  try {
    return Boolean(journal.abandon(id.slice(PREFIX.length)));
  } catch (error) {
    console.warn('[quest] a hunt could not be abandoned', error);
    return false;
  }
}
