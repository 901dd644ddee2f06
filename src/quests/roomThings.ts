/** The things around people in quests: a queen's tea table, a witch's cradle. */

import source from '../../data/tables/questRooms.csv?raw';
import { SOUND } from '../core/codes/sounds';
import { number, optional, readTable, text } from '../core/table';
import { furnishingOf } from '../rules/property/furnishings';
import { npcOfIndividual } from './individuals';

const sound = (cell: string): number => {
  if (!Object.hasOwn(SOUND, cell)) throw new Error(`there is no sound "${cell}"`);
  return SOUND[cell as keyof typeof SOUND];
};
const piece = (cell: string): string => {
  if (!furnishingOf(cell)) throw new Error(`there is no furniture "${cell}"`);
  return cell;
};

const THINGS = readTable('questRooms', source, {
  who: text,
  thing: piece,
  right: number,
  ahead: number,
  up: number,
  turn: number,
  size: number,
  sound: optional(sound),
});
export type RoomThing = (typeof THINGS)[number];

/** The things around a person, by their id as an NPC or by quest and symbol. */
export const thingsAround = (names: readonly string[]): readonly RoomThing[] =>
  THINGS.filter(({ who }) => names.includes(who) || names.includes(npcOfIndividual(Number(who))));

/** The things around a known person. */
export const thingsOf = (individual: number): readonly RoomThing[] =>
  THINGS.filter(({ who }) => Number(who) === individual);
