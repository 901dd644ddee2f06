/**
 * Names from the tables in the player's language. Items, foes and spells carry their English names, which
 * saves and tables refer to; translate them with these functions for display. Proper names (an artifact's, a
 * mixed spell's) stay as they are.
 */

import { withNote } from '../text/compose';
import { capitalised, currentLanguage, t, translate, uncapitalised } from '../text/textManager';
import { skillName } from './character/skills';
import { RECIPES } from './crafts/recipes';
import { WOODS } from './crafts/stuffs';
import { type ActiveEffect, ATTRIBUTES, SKILLS } from './entity';
import { FOES } from './foes/foeTable';
import { FACTIONS } from './guilds/factions';
import { GUILDS, guildNameKey } from './guilds/guilds';
import { MATERIALS } from './items/materials';
import { MOD_ITEMS, PURIFICATION } from './items/modItems';
import { ITEM_TEMPLATES } from './items/templates';
import { AFFIXES } from './loot/affixes';
import { ITEM_SETS, setName } from './loot/itemSets';
import { MARVEL_WORDS } from './loot/rarity';
import { DISEASES } from './magic/diseases';
import { EFFECTS, ELEMENTS, effectName, SUBJECTS } from './magic/effects';
import { POTIONS } from './magic/potions';
import { SPELLS } from './magic/spells';
import { NEED_NAMES } from './survival/needs';

/** Names of effects that come from no spell. */
const CONDITIONS = [
  ...NEED_NAMES,
  { key: 'drunk', name: 'Drunk' },
  { key: 'paralysed', name: 'Paralysed' },
  { key: 'vampirism', name: 'Vampirism' },
];

type Entries = readonly (readonly [key: string, english: string])[];

const keyed = <Row>(
  family: string,
  rows: readonly Row[],
  of: (row: Row) => string | number,
  name: (row: Row) => string,
) => rows.map((row) => [`${family}.${of(row)}.name`, name(row)] as const);

/** A name for each subject of an effect, and for each element where it makes a difference. */
const effectNames: Entries = EFFECTS.flatMap(({ key, on }, type) => {
  const subjects: readonly string[] = on === '-' ? ['name'] : SUBJECTS[on];
  return subjects.flatMap((subject, subType) => {
    const usual = effectName({ type, subType });
    const others = ELEMENTS.map(
      (element, at) => [`effect.${key}.${subject}.${element}`, effectName({ type, subType }, at)] as const,
    );
    return [[`effect.${key}.${subject}`, usual] as const, ...others.filter(([, name]) => name !== usual)];
  });
});

/** Materials that an item's name may begin with. */
const STUFFS: readonly string[] = [...new Set([...MATERIALS.map(({ name }) => name), ...WOODS])];

/** Names that recipes give to what they make: "Hardened Leather Cuirass". Some are those of the kind. */
const CRAFTED_NAMES = new Set(
  RECIPES.flatMap(({ makes: { name, called } }) => (called && called !== name ? called : [])),
);

const FAMILIES = {
  thing: [
    ...keyed(
      'thing',
      [...ITEM_TEMPLATES, ...MOD_ITEMS],
      ({ index }) => index,
      ({ name }) => name,
    ),
    ...keyed(
      'crafted',
      [...CRAFTED_NAMES],
      (name) => name.replace(/\W/g, ''),
      (name) => name,
    ),
  ],
  material: keyed(
    'material',
    STUFFS,
    (name) => name.replaceAll(' ', ''),
    (name) => name,
  ),
  affix: keyed(
    'affix',
    AFFIXES,
    ({ id }) => id,
    ({ word }) => word,
  ),
  potion: keyed(
    'potion',
    [...POTIONS, { name: PURIFICATION.displayName }],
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
  illness: keyed(
    'illness',
    DISEASES,
    ({ name }) => name.replace(/\W/g, ''),
    ({ words }) => words,
  ),
  faction: keyed(
    'faction',
    FACTIONS,
    ({ id }) => id,
    ({ name }) => name,
  ),
  guild: GUILDS.map((guild) => [guildNameKey(guild), guild.name] as const),
  effect: effectNames,
  condition: keyed(
    'condition',
    CONDITIONS,
    ({ key }) => key,
    ({ name }) => name,
  ),
} satisfies Record<string, Entries>;
export type NameFamily = keyof typeof FAMILIES;

/** Every translatable name from the tables: its key and the English. */
export const tableNames: Entries = Object.values(FAMILIES).flat();

const keys = new Map<NameFamily, ReadonlyMap<string, string>>();

function keyOf(family: NameFamily, english: string): string | undefined {
  let known = keys.get(family);
  if (!known) {
    // If two rows have the same name, the first one's key counts.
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

/** What an enchanted item's name has after "of": its set, spell, attribute or skill. */
function magicWord(english: string): string | null {
  const set = ITEM_SETS.find(({ name }) => name.replace(/^The /, '') === english);
  if (set) return setName(set);
  if (keyOf('spell', english)) return nameOf('spell', english);
  const attribute = ATTRIBUTES.find((key) => key === english.toLowerCase());
  if (attribute) return t(`sheet.attribute.${attribute}`);
  const skill = SKILLS.find((key) => key === english);
  return skill ? skillName(skill) : null;
}

/** "Steel Dagger of Frostbite", "Helm of the Last Watch of the North". */
function magicName(english: string): string | null {
  const [, kind = '', rest = ''] = /^(.+?) of (?:the )?(.+)$/i.exec(english) ?? [];
  const word = magicWord(rest);
  return word && withNote(thingName(kind), word);
}

/** "Gilded Steel Helm". */
function marvelName(english: string): string | null {
  for (const [rarity, word] of Object.entries(MARVEL_WORDS)) {
    const name = english.slice(word.length + 1);
    if (english.startsWith(`${word} `))
      return t(`gear.rarity.${rarity}`, { name: uncapitalised(thingName(name)) });
  }
  return null;
}

/** Translates a rare item's name, which has an affix before or after it: "Sturdy Steel Helm of the Bear". */
function rareName(english: string): string | null {
  for (const { word } of AFFIXES) {
    const isAfter = word.startsWith('of ');
    if (isAfter ? !english.endsWith(` ${word}`) : !english.startsWith(`${word} `)) continue;
    const rest = isAfter ? english.slice(0, -word.length - 1) : english.slice(word.length + 1);
    const thing = uncapitalised(thingName(rest));
    const affix = nameOf('affix', word);
    return isAfter
      ? t('gear.calledAfter', { thing, word: affix })
      : t('gear.calledBefore', { thing, word: uncapitalised(affix) });
  }
  return null;
}

/** Items whose English name has a plural; others, such as sage or iron, are mass nouns. */
const COUNTED =
  /(Log|Plank|Bar|Pelt|Hide|Wing|Sting|Feather|Shell|Scale|Egg|Apple|Orange|Mushroom|Pearl|Branch|Frond|Claw|Heart|Eye|Ruby|Emerald|Sapphire|Diamond)$/;

/** An item's name in the singular or plural for `n`. Only English names change. */
export function nounFor(name: string, n: number): string {
  if (n === 1 || currentLanguage() !== 'en' || !COUNTED.test(name)) return name;
  if (name.endsWith('y')) return `${name.slice(0, -1)}ies`;
  return name.endsWith('ch') ? `${name}es` : `${name}s`;
}

/** What the name of a potion's recipe begins with. */
export const RECIPE_FOR = 'Recipe: ';
/** Prefix of a letter's name, before its writer. */
export const LETTER_FROM = 'Letter from ';

/** Translates an item's name, which may begin with its material: "Steel Longsword". */
export function thingName(english: string): string {
  if (currentLanguage() === 'en') return english;
  if (english.startsWith(RECIPE_FOR))
    return t('brew.recipe', { name: nameOf('potion', english.slice(RECIPE_FOR.length)) });
  if (english.startsWith(LETTER_FROM))
    return t('quest.letterFrom', { name: english.slice(LETTER_FROM.length) });
  for (const family of ['thing', 'potion'] as const)
    if (keyOf(family, english)) return nameOf(family, english);
  const composed = marvelName(english) ?? magicName(english) ?? rareName(english);
  if (composed !== null) return capitalised(composed);
  const material = STUFFS.find((name) => english.startsWith(`${name} `));
  const kind = material ? english.slice(material.length + 1) : english;
  if (!material || !keyOf('thing', kind)) return english;
  return capitalised(
    t('gear.ofMaterial', {
      material: uncapitalised(nameOf('material', material)),
      thing: uncapitalised(nameOf('thing', kind)),
    }),
  );
}

function spellOrEffectName(english: string): string {
  const set = ITEM_SETS.find(({ name }) => name === english);
  if (set) return setName(set);
  for (const family of ['condition', 'spell', 'disease', 'potion', 'effect'] as const) {
    const own = nameOf(family, english);
    if (own !== english) return own;
  }
  return thingName(english);
}

/**
 * An active effect is called by its spell, disease, potion or worn item, otherwise by what it does. Poisons have both:
 * "Nux Vomica: Drain Strength".
 */
export function activeEffectName({ name }: Pick<ActiveEffect, 'name'>): string {
  if (!name) return t('pause.effects.aSpell');
  const god = /^Blessing of (.+)/.exec(name)?.[1];
  if (god) return t('pause.effects.blessing', { god: nameOf('faction', god) });
  return name.split(': ').map(spellOrEffectName).join(': ');
}
