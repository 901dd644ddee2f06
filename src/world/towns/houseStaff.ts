/** Who of the people under a roof speaks for the house, and who is only a guest there. */

import { GUILDS } from '../../rules/guilds/guilds';
import type { StandingPerson } from '../../scenes/scene';

/** How people look who come to a house for what others do there. */
const GUESTS = /drinker|beggar|bard|dancer|boy|girl|old|sailor|farmer|thief/;

type UnderRoof = Pick<StandingPerson, 'who' | 'factionId'> & {
  readonly scene: Pick<StandingPerson['scene'], 'site'>;
};

/** By the books of the town, or as one of those whose house it is: a guild's den has people whom no book names. */
export function speaksForHouse({ who, factionId, scene: { site } }: UnderRoof): boolean {
  if (!site) return false;
  const owner = site.building.data.factionId;
  return !who || who.work === site.key || (owner > 0 && factionId === owner);
}

/** Whether somebody does here what the house is for. Those of a guild do, however they look: a den is full of thieves. */
export function servesHouse(person: UnderRoof, look: string): boolean {
  const owner = person.scene.site?.building.data.factionId;
  const isOfGuild = person.factionId > 0 && GUILDS.some(({ faction }) => faction === owner);
  return speaksForHouse(person) && (isOfGuild || !GUESTS.test(look));
}
