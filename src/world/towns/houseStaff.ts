/** Who of the people under a roof speaks for the house, and who is only a guest there. */

import type { StandingPerson } from '../../scenes/scene';

/** By the books of the town, or as one of those whose house it is: a guild's den has people whom no book names. */
export function speaksForHouse({ who, factionId, scene: { site } }: StandingPerson): boolean {
  if (!site) return false;
  const owner = site.building.data.factionId;
  return !who || who.work === site.key || (owner > 0 && factionId === owner);
}
