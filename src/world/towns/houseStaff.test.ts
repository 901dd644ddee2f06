/*
 * Runs servesHouse over a table of people, each standing in building 7 with a given owner. The
 * rows cover the ways to belong to a house: working there, sharing its faction, or having no
 * resident's record at all. They also show when a guest's look or a part in a quest overrules
 * that.
 */
import { expect, it } from 'vitest';
import { FACTION } from '../../core/codes/factions';
import { servesHouse } from './houseStaff';

const { None, ThievesGuild, ShadowTrainers, MagesGuild } = FACTION;
/**
 * People of a quest serve only where the owner is a faction that individualOf knows, so the
 * smith's shop needs such an owner.
 */
const ORTHUS_DHARJEN = 1001;

it.each([
  { who: 'the innkeeper', owner: None, faction: None, work: 7, look: 'innkeeperMan', serves: true },
  { who: 'a drinker', owner: None, faction: None, work: null, look: 'drinkerMan', serves: false },
  { who: 'a weaver at an inn', owner: None, faction: None, work: 9, look: 'northWomanA', serves: false },
  {
    who: 'a thief in a den',
    owner: ThievesGuild,
    faction: ShadowTrainers,
    work: null,
    look: 'thiefMan',
    serves: true,
  },
  {
    who: 'the old woman of a den',
    owner: ThievesGuild,
    faction: ThievesGuild,
    work: 9,
    look: 'oldWoman',
    serves: true,
  },
  {
    who: 'a thief among mages',
    owner: MagesGuild,
    faction: None,
    work: null,
    look: 'thiefMan',
    serves: false,
  },
  {
    who: 'an agent who waits at an inn for a quest',
    owner: None,
    faction: None,
    work: null,
    story: true,
    look: 'nobleWoman',
    serves: false,
  },
  {
    who: 'a smith whom a quest has given a shop',
    owner: ORTHUS_DHARJEN,
    faction: ORTHUS_DHARJEN,
    work: null,
    story: true,
    look: 'smithMan',
    serves: true,
  },
  {
    who: 'a contact who waits in the hall of their guild',
    owner: MagesGuild,
    faction: MagesGuild,
    work: null,
    story: true,
    look: 'mageMan',
    serves: false,
  },
])('$who serves the house: $serves', ({ owner, faction, work, look, serves, story }) => {
  const site = { key: 7, building: { data: { factionId: owner } } };
  // Without a work number the person gets no who, as with people who are not residents; unless
  // they belong to a quest, they then speak for the house at once. Work 7 matches the site's key
  // and work 9 does not.
  const person = {
    factionId: faction,
    scene: { site },
    isOfStory: story,
    ...(work === null ? {} : { who: { work } }),
  };
  expect(servesHouse(person as unknown as Parameters<typeof servesHouse>[0], look)).toBe(serves);
});
