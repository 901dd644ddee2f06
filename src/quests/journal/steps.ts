/** A step that the player can take in a quest, and what is needed to get somewhere: steps in their order, and how far it is. */

import { t } from '../../text/textManager';
import type { QuestSite, Whereabouts } from '../questHost';

/** In the order in which one does them where several are open: whoever waits for a deed is told of it afterwards. */
const DEEDS = [
  'rise',
  'learn',
  'wait',
  'fetch',
  'search',
  'slay',
  'fight',
  'guard',
  'go',
  'leave',
  'use',
  'open',
  'cross',
  'cast',
  'bring',
  'speak',
  'ask',
  'await',
  'return',
  'depart',
] as const;
export type Deed = (typeof DEEDS)[number];

export interface Step {
  readonly deed: Deed;
  /** What it is about: a person, a place, a thing or a foe of the quest. */
  readonly symbol: string;
  /** A person or a foe. */
  readonly name: string;
  /** For a wait the hour at which it is over, where there is one; for whoever is too green the level that is asked for. */
  readonly thing: string;
  readonly site: QuestSite | null;
}

/** What is missing, in its order, and how much of it. */
export interface Need {
  readonly steps: readonly Step[];
  readonly cost: number;
}

export const step = (deed: Deed, symbol: string, site: QuestSite | null, name = '', thing = ''): Need => ({
  steps: [{ deed, symbol, site, name, thing }],
  cost: 1,
});

export const NOTHING: Need = { steps: [], cost: 0 };
/** One task sets another in the same moment. */
export const LINK: Need = { steps: [], cost: 1 };
/** What comes by itself, but not at once. */
export const PATIENCE: Need = step('wait', '', null);

/** One and then the other; null where either cannot be done. */
export const both = (a: Need | null, b: Need | null): Need | null =>
  a && b && { steps: [...a.steps, ...b.steps], cost: a.cost + b.cost };
const rankOf = (need: Need | null): number => (need?.steps[0] ? DEEDS.indexOf(need.steps[0].deed) : 0);
/** For sorting: what takes longest comes first. */
export const longestFirst = (a: Need | null, b: Need | null): number =>
  (b?.cost ?? 0) - (a?.cost ?? 0) || rankOf(a) - rankOf(b);
/** One or the other. */
export const easier = (a: Need | null, b: Need | null): Need | null => (!a || (b && b.cost < a.cost) ? b : a);

/** "Take the parcel to Orla Fenn, Ravenworth House, Little Grenelmoor"; the town is left out where the player is in it. */
export function stepText({ deed, name, thing, site }: Step, { mapId }: Pick<Whereabouts, 'mapId'>): string {
  const who = deed === 'slay' || deed === 'fetch' ? '' : name;
  const where = [
    who,
    site?.buildingName,
    site?.mapId === mapId && site.buildingName ? '' : site?.locationName,
  ];
  return t(`quest.step.${deed}`, { name, thing, where: where.filter(Boolean).join(', ') });
}
