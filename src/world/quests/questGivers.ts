/** Which faction or group a person represents when asked for work. */

import { FACTION } from '../../core/codes/factions';
import { BUILDING } from '../../core/codes/places';
import type { Applicant, QuestGiver } from '../../quests/talk/offers';
import type { Entity } from '../../rules/entity';
import { FACTIONS, factionOf, reputationWith } from '../../rules/guilds/factions';
import { GUILDS, membershipIn } from '../../rules/guilds/guilds';
import type { StandingPerson } from '../../scenes/scene';
import { readSetting } from '../../systems/settings/settings';
import { speaksForHouse } from '../towns/houseStaff';

/** Letters of the temples in the quest lists. */
const TEMPLES: Readonly<Record<number, string>> = {
  [FACTION.AkatoshChantry]: 'T',
  [FACTION.OrderOfArkay]: 'A',
  [FACTION.HouseOfDibella]: 'D',
  [FACTION.SchoolOfJulianos]: 'J',
  [FACTION.TempleOfVidevuru]: 'K',
  [FACTION.BenevolenceOfMara]: 'R',
  [FACTION.TempleOfStendarr]: 'S',
  [FACTION.ResolutionOfZen]: 'Z',
};
const HALLS: Readonly<Record<number, string>> = {
  [FACTION.FightersGuild]: 'FightersGuild',
  [FACTION.MagesGuild]: 'MagesGuild',
  [FACTION.ThievesGuild]: 'GeneralPopulace',
  [FACTION.DarkBrotherhood]: 'DarkBrotherHood',
  [FACTION.KnightlyOrder]: 'KnightlyOrder',
};
/** In guild halls with services, the members who give out quests. */
const QUESTERS: readonly number[] = [FACTION.FighterQuesters, FACTION.OrderQuesters];
const NOBLES: readonly number[] = [
  FACTION.RandomNoble,
  FACTION.RandomRuler,
  FACTION.RandomKnight,
  FACTION.Seneschal,
];

export const isWitch = ({ factionId }: Pick<StandingPerson, 'factionId'>): boolean =>
  factionOf(factionId)?.kind === 'coven';

/** A town plan knows only one kind of witch. The coven has the name of its place. */
export const covenOf = (person: StandingPerson): number =>
  FACTIONS.find(({ kind, name }) => kind === 'coven' && name === person.scene.location?.storedName)?.id ??
  person.factionId;

/** The person's group in the quest lists. Null if they give no quests. */
function groupOf(person: StandingPerson): { group: string; temple?: string } | null {
  const { factionId, scene, who } = person;
  // Visitors leave before a quest could be finished.
  if (who?.from) return null;
  const building = scene.site?.building.data;
  if (!building) return isWitch({ factionId }) ? { group: 'Witches' } : null;
  const { buildingType, factionId: owner } = building;
  // Guests in a building speak only for themselves.
  if (!speaksForHouse(person)) return { group: 'Commoners' };
  const isOwn = factionId === owner || QUESTERS.includes(factionId);
  if (buildingType === BUILDING.Temple) {
    const temple = TEMPLES[owner];
    return factionId === owner && temple ? { group: 'HolyOrder', temple } : null;
  }
  if (buildingType === BUILDING.GuildHall || HALLS[owner]) {
    const hall = HALLS[owner] ?? (factionOf(owner)?.kind === 'order' ? 'KnightlyOrder' : undefined);
    return isOwn && hall ? { group: hall } : null;
  }
  if (buildingType === BUILDING.Palace) return NOBLES.includes(factionId) ? { group: 'Nobility' } : null;
  if (buildingType >= BUILDING.House1) return { group: 'Commoners' };
  return factionId === FACTION.Merchants || factionId === FACTION.None ? { group: 'Merchants' } : null;
}

export function giverFrom(
  person: StandingPerson,
  facts: Omit<QuestGiver, 'group' | 'temple'>,
): QuestGiver | null {
  const group = groupOf(person);
  return group && { ...facts, ...group };
}

/** What the quest lists need to know about the player. */
export function applicantFor({ faction }: QuestGiver, player: Entity): Applicant {
  const guild = GUILDS.find((row) => row.faction === faction);
  return {
    level: player.level,
    sex: player.gender,
    rank: guild ? (membershipIn(player, guild.key)?.rank ?? null) : null,
    reputation: reputationWith(player, faction),
    wantsAdult: readSetting('World', 'AdultQuests'),
  };
}
