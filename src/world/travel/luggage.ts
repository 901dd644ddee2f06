/** Tells the player before a journey what comes along, and what stays. */

import type { MapPixel } from '../../core/units';
import { sentences } from '../../text/compose';
import { capitalised, t } from '../../text/textManager';
import type { Uses } from '../uses';

/** Empty if the player has nothing with them. */
export function luggageText({ journeys }: Uses<'journeys'>, sailsTo: MapPixel | null): string {
  const all = journeys.luggage.all(sailsTo).flat();
  const said = (key: string, comes: boolean) => {
    const things = all.filter((one) => one.comes === comes).map(({ name }) => name);
    return things.length > 0 ? capitalised(t(key, { things, n: things.length })) : '';
  };
  return sentences(said('travel.along', true), said('travel.stays', false));
}
