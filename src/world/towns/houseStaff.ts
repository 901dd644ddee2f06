/** Decides which people in a building serve there, and which are guests. */

import { individualOf } from '../../quests/individuals';
import { GUILDS } from '../../rules/guilds/guilds';
import type { StandingPerson } from '../../scenes/scene';

/** Looks of people who are usually guests. */
const GUESTS = /drinker|beggar|bard|dancer|boy|girl|old|sailor|farmer|thief/;

type UnderRoof = Pick<StandingPerson, 'who' | 'factionId' | 'isOfStory'> & {
  readonly scene: Pick<StandingPerson['scene'], 'site'>;
};

/**
 * People who work in the building, or belong to the faction that owns it. People of guild dens are not among
 * the town's residents. People of quests only do in a shop of their own.
 */
export function speaksForHouse({ who, factionId, isOfStory, scene: { site } }: UnderRoof): boolean {
  if (!site) return false;
  const owner = site.building.data.factionId;
  if (isOfStory) return factionId === owner && individualOf(owner) !== undefined;
  return !who || who.work === site.key || (owner > 0 && factionId === owner);
}

/**
 * Whether somebody offers the services of the building. Members of a guild do whatever their look: a den is
 * full of thieves.
 */
export function servesHouse(person: UnderRoof, look: string): boolean {
  const owner = person.scene.site?.building.data.factionId;
  const isOfGuild = person.factionId > 0 && GUILDS.some(({ faction }) => faction === owner);
  return speaksForHouse(person) && (isOfGuild || !GUESTS.test(look));
}
