/** Steps that the player can take in a quest, and sequences of them with their cost. */

import { addressText } from '../../text/compose';
import { t } from '../../text/textManager';
import type { QuestSite, Whereabouts } from '../questHost';
import { townNameOf } from '../siteNames';

/** In order of preference if several are open. Steps that others depend on come first. */
const DEEDS = [
  'rise',
  'learn',
  'wait',
  'fetch',
  'search',
  'slay',
  'fight',
  'wound',
  'guard',
  'go',
  'leave',
  'read',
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
  /** Symbol of the person, place, item or foe. */
  readonly symbol: string;
  /** Name of a person or foe; for `ask` of the topic, if there is one. */
  readonly name: string;
  /** `name` is a foe's own name, not that of its kind. */
  readonly isOwnName?: true;
  /** How many of a foe must still be defeated, if there are several. */
  readonly left?: number;
  /**
   * For `wait` the hour at which it ends, if known; for `rise` the required level; else the name of an item or spell.
   */
  readonly thing: string;
  readonly site: QuestSite | null;
  /** Id of the person to speak to at the site; empty for other steps. */
  readonly npc: string;
}

/** Missing steps in their order, and their total cost. */
export interface Need {
  readonly steps: readonly Step[];
  readonly cost: number;
}

export const step = (
  deed: Deed,
  symbol: string,
  site: QuestSite | null,
  name = '',
  thing = '',
  npc = '',
): Need => ({ steps: [{ deed, symbol, site, name, thing, npc }], cost: 1 });

export const NOTHING: Need = { steps: [], cost: 0 };
/** One task sets another immediately. */
export const LINK: Need = { steps: [], cost: 1 };
/** Happens automatically, but later. */
export const WAITING: Need = step('wait', '', null);

/** Both in this order; null if one of them is impossible. */
export const both = (a: Need | null, b: Need | null): Need | null =>
  a && b && { steps: [...a.steps, ...b.steps], cost: a.cost + b.cost };
/** The same, but without `b` if its steps are part of `a`: they are taken only once. */
export const withNew = (a: Need | null, b: Need | null): Need | null =>
  a && b && b.steps.length > 0 && b.steps.every((one) => a.steps.includes(one)) ? a : both(a, b);
const rankOf = (need: Need | null): number => (need?.steps[0] ? DEEDS.indexOf(need.steps[0].deed) : 0);
/** Sort order: the most expensive first. */
export const longestFirst = (a: Need | null, b: Need | null): number =>
  (b?.cost ?? 0) - (a?.cost ?? 0) || rankOf(a) - rankOf(b);
/** The cheaper one; null counts as impossible. */
export const easier = (a: Need | null, b: Need | null): Need | null => (!a || (b && b.cost < a.cost) ? b : a);

/** Steps that name a foe. */
export const isAgainstFoe = (deed: Deed): deed is 'slay' | 'fight' | 'wound' | 'search' =>
  deed === 'slay' || deed === 'fight' || deed === 'wound' || deed === 'search';

/**
 * For example "Take the parcel to Orla Fenn, Ravenworth House, Little Grenelmoor". The town is left out if the player
 * is in it.
 */
export function stepText(
  { deed, name, isOwnName, left, thing, site }: Step,
  { mapId }: Pick<Whereabouts, 'mapId'>,
): string {
  const who = deed === 'slay' || deed === 'fetch' ? '' : name;
  const building = site?.buildingName ?? '';
  const town = site ? townNameOf(site) : '';
  // "The vaults under Sentinel" says where they are.
  const isTownKnown = building.includes(town) || (site?.mapId === mapId && building !== '');
  const where = addressText(who, building, isTownKnown ? '' : town);
  // The sentences have an article of their own.
  const words = { name, thing: thing.replace(/^The /, ''), where };
  const isNamed = (deed === 'ask' && name !== '') || (isOwnName && isAgainstFoe(deed));
  const text = t(isNamed ? `quest.step.${deed}.named` : `quest.step.${deed}`, words);
  return left ? t('quest.step.several', { text, left }) : text;
}
