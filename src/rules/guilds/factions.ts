/** Factions, their relations, and their opinion of a character from -100 to 100. */

import factionsSource from '../../../data/tables/factions.csv?raw';
import { clamp } from '../../core/maths/scalar';
import { list, oneOf, optional, type Row, readTable, text, whole } from '../../core/table';
import { attributeOf, totalOf } from '../character/attributes';
import { type Entity, SOCIAL_GROUPS, type SocialGroup } from '../entity';

const columns = {
  id: whole,
  name: text,
  kind: oneOf([
    'region',
    'court',
    'people',
    'guild',
    'temple',
    'order',
    'service',
    'god',
    'daedra',
    'coven',
    'clan',
    'group',
    'person',
  ]),
  parent: optional(whole),
  social: optional(oneOf(SOCIAL_GROUPS)),
  enemies: list(whole),
};
export type Faction = Row<typeof columns>;

export const FACTIONS: readonly Faction[] = readTable('factions', factionsSource, columns);
const byId = new Map(FACTIONS.map((faction) => [faction.id, faction]));

/** Adds a faction that the table does not have; false if its id is taken. */
export function registerFaction(faction: Faction): boolean {
  if (byId.has(faction.id)) return false;
  byId.set(faction.id, faction);
  return true;
}

export const factionOf = (id: number): Faction | undefined => byId.get(id);

export const MAX_REPUTATION = 100;
/** Fraction of a change that also applies to the parent faction, and with the opposite sign to enemies. */
const SPREAD_FACTOR = 0.5;

/** Reputation with the faction alone. */
export function reputationWith(character: Pick<Entity, 'factionReputation'>, faction: number): number {
  return character.factionReputation?.[faction] ?? 0;
}

function shift(character: Pick<Entity, 'factionReputation'>, faction: number, by: number): void {
  const moved = reputationWith(character, faction) + by;
  character.factionReputation = {
    ...character.factionReputation,
    [faction]: clamp(moved, -MAX_REPUTATION, MAX_REPUTATION),
  };
}

/** Changes the reputation with a social group. */
export function changeSocialReputation(
  character: Pick<Entity, 'reputation'>,
  group: SocialGroup,
  by: number,
): void {
  const now = character.reputation?.[group] ?? 0;
  character.reputation = {
    ...character.reputation,
    [group]: clamp(now + by, -MAX_REPUTATION, MAX_REPUTATION),
  };
}

/** Changes the reputation with a faction, and in part with its parent and its enemies. */
export function changeReputation(
  character: Pick<Entity, 'factionReputation'>,
  faction: number,
  by: number,
): void {
  const told = new Set<number>();
  const tell = (id: number, share: number) => {
    if (Math.abs(share) < 1 || told.has(id)) return;
    told.add(id);
    shift(character, id, Math.round(share));
    const row = byId.get(id);
    if (row?.parent != null) tell(row.parent, share * SPREAD_FACTOR);
    for (const enemy of row?.enemies ?? []) tell(enemy, -share * SPREAD_FACTOR);
  };
  tell(faction, by);
}

/**
 * Attitude of a faction member towards a character: reputation, social standing, manners and charm effects.
 */
export function attitudeOf(faction: number, character: Entity): number {
  const social = byId.get(faction)?.social;
  const standing = social ? (character.reputation?.[social] ?? 0) / 2 : 0;
  const manners = (attributeOf(character, 'personality') - 50) / 5;
  return Math.round(reputationWith(character, faction) + standing + manners + totalOf(character, 'charm'));
}
