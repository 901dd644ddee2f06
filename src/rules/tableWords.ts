/**
 * All texts in the data tables that can be translated. The tables hold the English; a language's string table
 * has the translation under the same key.
 */

import { crownLands } from './cards/gambit/army';
import { cardNames } from './cards/nimbrel/cardSet';
import { pastWords } from './character/biography';
import { CLASSES } from './character/classes';
import { RACES } from './character/races';
import { SKILL_TABLE } from './character/skills';
import { SPECIALISATION_IDS, SPECIALISATIONS } from './character/specialisations';
import { GUILDS, titleKey } from './guilds/guilds';
import { CRIMES } from './law/law';
import { setWords } from './loot/itemSets';
import { powerTexts } from './magic/enchanting';
import { tableNames } from './tableNames';
import { placeWords } from './talk/talkTopics';

/** Many languages have another word for a woman. */
const bySex = (name: string): string => `{sex, select, female {${name}} other {${name}}}`;

/** Every such text by its key, for translators and the check of translations. */
export const tableWords = (): ReadonlyMap<string, string> =>
  new Map([
    ...pastWords,
    ...tableNames,
    ...cardNames,
    ...crownLands,
    ...setWords,
    ...powerTexts,
    ...placeWords,
    ...SKILL_TABLE.flatMap(({ key, name, use, help }) => [
      [`skill.${key}.name`, name] as const,
      [`skill.${key}.use`, use] as const,
      [`skill.${key}.help`, help] as const,
    ]),
    ...RACES.filter(({ key }) => key !== 'giant').flatMap(({ key, name, homeland, about }) => [
      [`race.${key}.name`, bySex(name)] as const,
      [`race.${key}.homeland`, homeland] as const,
      [`race.${key}.about`, about] as const,
    ]),
    ...GUILDS.flatMap((guild) =>
      guild.titles.map((title, rank) => [titleKey(guild, rank), bySex(title)] as const),
    ),
    ...SPECIALISATION_IDS.map((id) => [`specialisation.${id}.name`, SPECIALISATIONS[id].name] as const),
    ['race.giant.name', bySex('Giant')] as const,
    ...CRIMES.map(({ crime, name }) => [`crime.${crime}.name`, name] as const),
    ...CLASSES.flatMap(({ name, about }) => [
      [`class.${name}.name`, bySex(name)] as const,
      [`class.${name}.about`, about] as const,
    ]),
  ]);
