/** People whom quests refer to by name: rulers, courtiers, hermits and agents. */

import individualsSource from '../../data/tables/individuals.csv?raw';
import { oneOf, optional, type Row, readTable, text, whole } from '../core/table';
import { numbersOf, QuestTables } from './script/tables';

const columns = {
  id: whole,
  sex: oneOf(['male', 'female']),
  look: text,
  home: optional(text),
  coat: optional(oneOf(['young', 'dowager', 'south', 'southRed'])),
};
export type Individual = Row<typeof columns>;

const INDIVIDUALS: readonly Individual[] = readTable('individuals', individualsSource, columns);
const byFaction = new Map(INDIVIDUALS.map((individual) => [individual.id, individual]));
const places = new QuestTables();

export const individualOf = (faction: number): Individual | undefined => byFaction.get(faction);

/** Their id as an NPC, the same in all quests. */
export const npcOfIndividual = (faction: number): string => `individual:${faction}`;

/** Numbers of the place where a person lives; null for people who only appear through a quest. */
export function homeOf({ id, home }: Individual): readonly number[] | null {
  if (home === null) return null;
  const numbers = places.row('places', home);
  if (!numbers) throw new Error(`[tables] individuals: ${id} lives in ${home}, which no quest knows`);
  return numbers;
}

/** Parts of a place from this number on are underground. So is everything with the place's number + 1. */
export const FIRST_BENEATH = 0xfa00;

export const isBeneath = ([id, within = 0]: readonly number[], locationId: number): boolean =>
  id !== locationId || within >= FIRST_BENEATH;

let known: ReadonlySet<number> | null = null;

/** Whether quests use a place by its own number; its dungeon has the next one. */
export function isStoryPlace(locationId: number): boolean {
  known ??= numbersOf('places');
  return known.has(locationId) || known.has(locationId + 1);
}

/** The people who live in a place, or in its dungeon if `beneath`. */
export function individualsAt(locationId: number, beneath: boolean): readonly Individual[] {
  return INDIVIDUALS.filter((individual) => {
    const home = homeOf(individual);
    const isHere = home && (home[0] === locationId || home[0] === locationId + 1);
    return isHere && isBeneath(home, locationId) === beneath;
  });
}
