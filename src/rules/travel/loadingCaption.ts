/** Loading messages, by the stage that the loader reports. */

import { t } from '../../text/textManager';

/**
 * The first three must match the whole stage. The last matches only its beginning, so counters may
 * follow.
 */
const CAPTIONS: readonly (readonly [stage: RegExp, text: string])[] = [
  [/^loading data$/, 'travel.loading.data'],
  [/^indexing locations$/, 'travel.loading.locations'],
  [/^reading the towns of the homes$/, 'travel.loading.towns'],
  [/^(building player pixel|streaming world)/, 'travel.raising'],
];

/**
 * A missing or blank stage gets the general caption, and an unknown one is shown itself,
 * capitalised.
 */
export function travelLoadingCaption(stage?: string | null): string {
  const named = stage?.trim() ?? '';
  if (!named) return t('travel.loading');
  const known = CAPTIONS.find(([stages]) => stages.test(named));
  return known ? t(known[1]) : named.charAt(0).toUpperCase() + named.slice(1);
}
