/** Fills in the codes of a message: `%pcn` is the player's name, `_queen_` the name of a quest's resource. */

import { MINUTES_PER_DAY } from '../../core/clock';
import { BUILDING } from '../../core/codes/places';
import { raceName, raceOf } from '../../rules/character/races';
import { foeRow } from '../../rules/foes/foeTable';
import { factionOf } from '../../rules/guilds/factions';
import { nameOf, thingName } from '../../rules/tableNames';
import { hasText, inEnglish, locationNameText, t } from '../../text/textManager';
import type { HostWord, PlayerFacts, QuestHost, QuestSite, QuestText, Whereabouts } from '../questHost';
import type { QuestDefinition, Variant } from '../script/definition';
import { townNameOf } from '../siteNames';
import type { FoeResource, PersonResource, PlaceResource, QuestResource } from './resources';

const PRONOUNS = {
  male: { g: 'he', g1: 'he', g2: 'him', g2self: 'himself', g3: 'his' },
  female: { g: 'she', g1: 'she', g2: 'her', g2self: 'herself', g3: 'her' },
} as const;
type Pronoun = keyof (typeof PRONOUNS)['male'];

export const firstName = (name: string): string => name.split(' ')[0] ?? name;
const last = (name: string) => name.split(' ').at(-1) ?? name;

/** The parts of a quest that codes need. */
interface Told {
  readonly host: QuestHost;
  readonly commons: { readonly here: Whereabouts };
  readonly definition: Pick<QuestDefinition, 'isTranslated'>;
  readonly resources: ReadonlyMap<string, QuestResource>;
  readonly strangers: Record<string, string>;
  getPlace(symbol: string): PlaceResource | undefined;
  ownNameOf(foe: FoeResource): string | null;
}

/** What the text before a code referred to. */
interface Context {
  sex: 'male' | 'female';
  site: QuestSite | null;
  readonly here: TextPlace;
}

/** What `%cn` and `%reg` stand for in a text. */
export type TextPlace = Pick<Whereabouts, 'mapId' | 'townName' | 'regionName'>;

type Code = (quest: Told, player: PlayerFacts, context: Context) => string;

const stranger =
  (code: string, sex: 'male' | 'female'): Code =>
  (quest) =>
    (quest.strangers[code] ??= quest.host.drawName(sex));

/** Finds a word in the quest's language: in English if it has no translation. */
const inItsLanguage = <T>({ definition }: Pick<Told, 'definition'>, find: () => T): T =>
  definition.isTranslated ? find() : inEnglish(find);

const spoken =
  (word: HostWord): Code =>
  (quest) =>
    inItsLanguage(quest, () => quest.host.word(word));

const date: Code = ({ host }) => host.word('date');

/** A faction's name. It is English in quests without a translation. */
const factionName = ({ definition }: Told, english: string) =>
  definition.isTranslated ? nameOf('faction', english) : english;

/** The group that a person belongs to. Few covens have a faction of their own, but all have the name of their place. */
function groupName(quest: Told, { faction, home }: PersonResource): string {
  const isCoven = factionOf(faction)?.kind === 'coven' && home?.siteType === 'Town';
  return isCoven ? townNameOf(home) : factionName(quest, quest.host.factionName(faction));
}

/** The vampire clan in the quest, even if the text names none of its members. */
const clanOfPeople: Code = (quest) => {
  for (const person of quest.resources.values()) {
    if (person.kind === 'Person' && factionOf(person.faction)?.kind === 'clan')
      return factionName(quest, quest.host.factionName(person.faction));
  }
  return '';
};

/** The person whom the player reports to. */
export const questorIn = (resources: ReadonlyMap<string, QuestResource>): PersonResource | undefined =>
  [...resources.values()].find((one): one is PersonResource => one.kind === 'Person' && one.isQuestor);

/** The god of the giver's temple. In other quests a random one, the same in all texts. */
const godOfQuest = ({ host, resources, strangers }: Told): string => {
  const temple = factionOf(questorIn(resources)?.faction ?? 0);
  const own = temple?.kind === 'temple' ? factionOf(temple.parent ?? 0)?.name : undefined;
  if (own) return own;
  strangers['god'] ??= host.word('god');
  return strangers['god'];
};

const CODES: Readonly<Record<string, Code>> = {
  pcf: (_, { name }) => firstName(name),
  pcn: (_, { name }) => name,
  pcl: (_, { name }) => last(name),
  pct: (_, { title }) => title,
  ra({ definition }, { race, sex }) {
    const row = definition.isTranslated ? raceOf({ race }) : undefined;
    return row ? raceName(row, sex) : race;
  },
  pg3: (_, { sex }) => PRONOUNS[sex].g3,
  // A friend who takes part may be no vampire.
  vam: (quest, player, context) => factionName(quest, player.clan) || clanOfPeople(quest, player, context),
  vcn: clanOfPeople,
  qdt: date,
  qdat: date,
  reg: ({ host }, _, { here }) => host.regionText(here.regionName) || host.word('region'),
  cn: ({ host }, _, { here }) => locationNameText(here.mapId, here.townName) || host.word('town'),
  di: (quest, _, { site }) =>
    site ? inItsLanguage(quest, () => t(`talk.direction.${quest.host.directionTo(site)}`)) : '',
  god: (quest) => factionName(quest, godOfQuest(quest)),
  oth: spoken('oath'),
  jok: spoken('joke'),
  kno: (quest) => factionName(quest, quest.host.word('order')),
  t: spoken('rulerTitle'),
  rt: spoken('rulerTitle'),
  rn: ({ host }) => host.word('ruler'),
  nrn: ({ host }) => host.word('ruler'),
  mn: stranger('mn', 'male'),
  fn: stranger('fn', 'female'),
  n: stranger('n', 'male'),
  nam: stranger('nam', 'female'),
};

export function isTextCode(code: string): boolean {
  return Object.hasOwn(CODES, code) || code.toLowerCase() in PRONOUNS.male;
}

function codeText(code: string, quest: Told, player: PlayerFacts, context: Context): string | null {
  const pronoun = PRONOUNS[context.sex][code.toLowerCase() as Pronoun];
  if (pronoun) return code.startsWith('G') ? (pronoun[0] ?? '').toUpperCase() + pronoun.slice(1) : pronoun;
  return Object.hasOwn(CODES, code) ? (CODES[code]?.(quest, player, context) ?? null) : null;
}

/** Where a person or place can be found. */
function siteOf(resource: QuestResource, quest: Told): QuestSite | null {
  if (resource.kind === 'Place') return resource.siteDetails;
  if (resource.kind !== 'Person') return null;
  return (resource.at && quest.getPlace(resource.at)?.siteDetails) || resource.home;
}

/** The word for an occupation. Older saves have the word itself. */
export function tradeText(occupation: string, sex: 'male' | 'female'): string {
  const key = `quest.trade.${occupation}`;
  return hasText(key) ? t(key, { sex }) : occupation;
}

/** Text of a prefixed reference to a resource; null if the resource has no such property. */
function resourceText(prefix: string, resource: QuestResource, quest: Told): string | null {
  const site = siteOf(resource, quest);
  const { isTranslated } = quest.definition;
  if (site && prefix === '____') return quest.host.regionText(site.regionName);
  if (site && prefix === '___') return townNameOf(site);
  if (site && prefix === '__') return resource.kind === 'Person' ? siteName(site, quest) : townNameOf(site);
  switch (resource.kind) {
    case 'Place':
      return prefix === '_' ? siteName(resource.siteDetails, quest) : null;
    case 'Person':
      if (prefix === '_') return resource.name;
      if (prefix === '=' && resource.occupation)
        return inItsLanguage(quest, () => tradeText(resource.occupation, resource.sex));
      return prefix.startsWith('=') ? groupName(quest, resource) : null;
    case 'Item':
      if (resource.gold !== null) return String(resource.gold);
      return isTranslated ? thingName(resource.record.name) : resource.record.name;
    case 'Foe':
      if (prefix === '=') return quest.ownNameOf(resource) ?? resource.name;
      return isTranslated ? nameOf('foe', foeRow(resource.type).name) : resource.typeName;
    case 'Clock':
      // Whole days, so that no deadline ends before the time that the player was told.
      return prefix === '=' ? String(Math.max(1, Math.floor(resource.length / MINUTES_PER_DAY))) : null;
  }
}

/** Palaces have no name. For quests without a translation. */
const PALACE = 'The palace';
/** They are called after their guild or god. */
const HALLS: readonly unknown[] = [BUILDING.GuildHall, BUILDING.Temple];

/** Shops and inns have the same name in every language. */
function englishNameOf({ buildingName, buildingType, family, owner }: QuestSite): string {
  if (buildingType === BUILDING.Palace) return PALACE;
  if (family !== undefined) return inEnglish(() => t('quest.house', { family }));
  return (HALLS.includes(buildingType) && factionOf(owner ?? 0)?.name) || buildingName;
}

function siteName(site: QuestSite, { definition }: Told): string {
  if (site.siteType !== 'Building') return townNameOf(site);
  return definition.isTranslated ? site.buildingName : englishNameOf(site);
}

/** Within an English sentence, "The Dust Witches" and "The Pale Halls" start in lower case. */
const following = (name: string, before: string, { definition }: Told): string =>
  !definition.isTranslated && /[\p{L}\d,;]\s*$/u.test(before) ? name.replace(/^The /, 'the ') : name;

/** Marks inserted words until the grammar around them is corrected. */
const SEAM = '\u0000';

/**
 * Corrects "a _gem_" to "an emerald", "=limit_ days" to "1 day", and "in Wayrest, in Wayrest" to "in Wayrest", as many
 * capitals have the name of their region. Translations have to do that themselves.
 */
function agree(text: string, { definition }: Told): string {
  if (definition.isTranslated) return text.replaceAll(SEAM, '');
  return text
    .replace(/\b([Aa]) \0(?!uni|eu|one)(?=[aeiou])/gi, '$1n ')
    .replace(/\b1\0 (day|night)s\b/g, '1 $1')
    .replace(/\0([^\0]+)\0,? in \0\1\0/g, '$1')
    .replaceAll(SEAM, '');
}

const CODE = /%([A-Za-z]+\d?[a-z]*)|(={1,2}|_{1,4})([A-Za-z0-9][\w.-]*_)/g;

/** Finds the resource of a reference, and the letters after it: `_monster_s`. */
export function namedIn<T>(
  run: string,
  find: (symbol: string) => T | undefined,
): { resource: T; rest: string } | null {
  for (let end = run.lastIndexOf('_'); end > 0; end = run.lastIndexOf('_', end - 1)) {
    const name = run.slice(0, end).replace(/_+$/, '');
    const resource = find(`_${name}`) ?? find(name);
    if (resource !== undefined) return { resource, rest: run.slice(end + 1) };
  }
  return null;
}

/** The longest code at the start of the letters. */
export function codeIn(letters: string): string | null {
  for (let end = letters.length; end > 0; end--) {
    if (isTextCode(letters.slice(0, end))) return letters.slice(0, end);
  }
  return null;
}

/** The filled text, and the symbols of the resources in it. `about` is the resource that the player asked about. */
export function fillText(
  variant: Variant,
  quest: Told,
  about = '',
  here: TextPlace = quest.commons.here,
): { text: QuestText; named: ReadonlySet<string> } {
  const player = inItsLanguage(quest, () => quest.host.player());
  const topic = quest.resources.get(about);
  const context: Context = { sex: 'male', site: topic ? siteOf(topic, quest) : null, here };
  for (const resource of quest.resources.values()) {
    if (resource.kind === 'Person' && resource.isQuestor) context.sex = resource.sex;
  }
  const named = new Set<string>();
  const lines = variant.map(({ text }, row) => ({
    text: text.replace(CODE, (whole, letters?: string, prefix?: string, run?: string, at = 0) => {
      const before = text.slice(0, at).trim() || (variant[row - 1]?.text ?? '');
      if (letters) {
        const code = codeIn(letters);
        const word = code && codeText(code, quest, player, context);
        if (code === null || word === null) return whole;
        return SEAM + following(word, before, quest) + letters.slice(code.length);
      }
      const found = run ? namedIn(run, (symbol) => quest.resources.get(symbol)) : null;
      if (!found || !prefix) return whole;
      const { resource, rest } = found;
      const word = resourceText(prefix, resource, quest);
      if (word === null) return whole;
      named.add(resource.symbol);
      context.site = siteOf(resource, quest) ?? context.site;
      // Pronouns refer to a foe only after its own name was used.
      if (resource.kind === 'Foe' && prefix === '=') context.sex = resource.sex;
      if (resource.kind === 'Person') context.sex = resource.sex;
      return SEAM + following(word, before, quest) + SEAM + rest;
    }),
  }));
  const agreed = lines.map(({ text }) => ({ text: agree(text, quest) }));
  return { text: { lines: agreed }, named };
}

/** Symbols of the foes whose own names occur in the texts. */
export function foesCalledByName({ messages, resources }: QuestDefinition): ReadonlySet<string> {
  const foes = new Set(resources.flatMap(({ kind, symbol }) => (kind === 'Foe' ? symbol : [])));
  const named = new Set<string>();
  for (const { text } of [...messages.values()].flat(2)) {
    for (const [, , prefix, run] of text.matchAll(CODE)) {
      const found =
        run && prefix === '=' && namedIn(run, (symbol) => (foes.has(symbol) ? symbol : undefined));
      if (found) named.add(found.resource);
    }
  }
  return named;
}
