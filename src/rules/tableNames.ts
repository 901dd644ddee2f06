/**
 * Names of the tables in the player's language. Things, foes and spells carry their English names, which saves and tables
 * know them by; whoever shows one asks here. A name of somebody's own (an artifact's, a mixed spell's) stays as it is.
 */

import { currentLanguage, t, translate } from '../text/textManager';
import { FOES } from './foes/foeTable';
import { FACTIONS } from './guilds/factions';
import { GUILDS } from './guilds/guilds';
import { MATERIALS } from './items/materials';
import { ITEM_TEMPLATES } from './items/templates';
import { DISEASES } from './magic/diseases';
import { EFFECTS, effectName, SUBJECTS } from './magic/effects';
import { POTIONS } from './magic/potions';
import { SPELLS } from './magic/spells';

type Entries = readonly (readonly [key: string, english: string])[];

const keyed = <Row>(
  family: string,
  rows: readonly Row[],
  of: (row: Row) => string | number,
  name: (row: Row) => string,
) => rows.map((row) => [`${family}.${of(row)}.name`, name(row)] as const);

/** Titles stand in order of rank. */
const rankTitles: Entries = GUILDS.flatMap(({ key, titles }) =>
  titles.map((title, rank) => [`guild.${key}.title${rank}`, title] as const),
);

const effectNames: Entries = EFFECTS.flatMap(({ key, on }, type) => {
  const subjects: readonly string[] = SUBJECTS[on];
  if (subjects.length === 0) return [[`effect.${key}.name`, effectName({ type })] as const];
  return subjects.map(
    (subject, subType) => [`effect.${key}.${subject}`, effectName({ type, subType })] as const,
  );
});

const FAMILIES = {
  thing: keyed(
    'thing',
    ITEM_TEMPLATES,
    ({ index }) => index,
    ({ name }) => name,
  ),
  material: keyed(
    'material',
    MATERIALS,
    ({ name }) => name.replaceAll(' ', ''),
    ({ name }) => name,
  ),
  potion: keyed(
    'potion',
    POTIONS,
    ({ name }) => name.replace(/\W/g, ''),
    ({ name }) => name,
  ),
  foe: keyed(
    'foe',
    FOES,
    ({ id }) => id,
    ({ name }) => name,
  ),
  spell: keyed(
    'spell',
    SPELLS,
    ({ id }) => id,
    ({ name }) => name,
  ),
  disease: keyed(
    'disease',
    DISEASES,
    ({ name }) => name.replace(/\W/g, ''),
    ({ name }) => name,
  ),
  faction: keyed(
    'faction',
    FACTIONS,
    ({ id }) => id,
    ({ name }) => name,
  ),
  guild: [
    ...keyed(
      'guild',
      GUILDS,
      ({ key }) => key,
      ({ name }) => name,
    ),
    ...rankTitles,
  ],
  effect: effectNames,
} satisfies Record<string, Entries>;
export type NameFamily = keyof typeof FAMILIES;

/** Every such name with its English. */
export const tableNames: Entries = Object.values(FAMILIES).flat();

const keys = new Map<NameFamily, ReadonlyMap<string, string>>();

function keyOf(family: NameFamily, english: string): string | undefined {
  let known = keys.get(family);
  if (!known) {
    // Two rows of one name are one word: the first has the key.
    known = new Map(FAMILIES[family].toReversed().map(([key, name]) => [name, key]));
    keys.set(family, known);
  }
  return known.get(english);
}

/** A table's name in the player's language. */
export function nameOf(family: NameFamily, english: string): string {
  if (currentLanguage() === 'en') return english;
  const key = keyOf(family, english);
  return key ? translate(key, english) : english;
}

/** The name of a thing, which may begin with what it is made of: "Steel Longsword". */
export function thingName(english: string): string {
  if (currentLanguage() === 'en') return english;
  const material = MATERIALS.find(({ name }) => english.startsWith(`${name} `));
  const kind = material ? english.slice(material.name.length + 1) : english;
  if (keyOf('thing', english) || !material || !keyOf('thing', kind))
    return nameOf('thing', nameOf('potion', english));
  return t('gear.ofMaterial', {
    material: nameOf('material', material.name),
    thing: nameOf('thing', kind),
  });
}
