/** Bounties in the journal. Another feature owns them; this module only connects it. */

export interface Hunt {
  readonly id: string;
  readonly name: string;
  /** Target, place and reward. */
  readonly text: string;
}

export interface HuntJournal {
  hunts(): readonly Hunt[];
  abandon(id: string): unknown;
}

const PREFIX = 'hunt:';
let journal: HuntJournal | null = null;

/** Connects the owner; null disconnects it. */
export function registerHuntJournal(owner: HuntJournal | null): void {
  journal = typeof owner === 'object' ? owner : null;
}

export function isHuntId(id: unknown): id is string {
  return typeof id === 'string' && id.startsWith(PREFIX);
}

/** The accepted bounties, with the ids that the journal uses. */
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
