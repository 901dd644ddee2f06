/** Finds texts that call a woman "he" or a man "she". */

import { isWomanFoe } from '../../src/core/codes/foes';
import { individualOf } from '../../src/quests/individuals';
import { namedIn } from '../../src/quests/machine/macros';
import type { Declaration, QuestDefinition } from '../../src/quests/script/definition';
import type { QuestTables } from '../../src/quests/script/tables';
import { factionOf } from '../../src/rules/guilds/factions';

export interface WrongPronoun {
  readonly message: number;
  readonly text: string;
}

/** Other people whom the next pronoun may mean. */
const OTHERS =
  'acolyte|admirer|ancestor|aunt|baker|baron|bishop|boy|bride|bridegroom|brother|captain|cat|child|client|constable|cook|' +
  'count|countess|courier|cousin|creature|daughter|doctor|dog|dragon|duchess|duke|emperor|father|fellow|footman|friend|' +
  'gentleman|ghost|giant|girl|god|goddess|grandfather|grandmother|guard|hangman|horse|hunter|husband|innkeeper|judge|' +
  'juggler|killer|king|knight|lady|landlord|librarian|lord|lover|mage|maid|maker|man|master|mayor|miller|mother|neighbour|' +
  'nephew|niece|nightingale|oracle|orc|people|person|priest|priestess|prince|princess|queen|sailor|scholar|seamstress|' +
  'servant|sister|smith|somebody|son|spellsword|stranger|thief|tree|uncle|undertaker|vampire|warlord|watchman|widow|' +
  'widower|wife|witch|woman|nobody|anybody|everybody|one|majesty|patient|murderer';

const WORDS = new RegExp(
  [
    '%(?<code>[A-Za-z]+\\d?[a-z]*)',
    '(?<prefix>={1,2}|_{1,4})(?<run>[A-Za-z0-9][\\w.-]*_)',
    '\\b(?<he>he|him|his|himself)\\b',
    '\\b(?<she>she|hers?|herself)\\b',
    `\\b(?<other>${OTHERS})s?\\b`,
    // In a longer speech, a paragraph may begin with a quotation mark again.
    '(?<paragraph>\\n\\n"?)',
    '(?<quote>")',
  ].join('|'),
  'gi',
);
const PRONOUN = /^g(1|2|2self|3)?$/i;
/** Codes for the names of other people. */
const NAMES = /^(mn|fn|n|nam|god|rn|nrn)$/;

type Sex = 'male' | 'female' | null;

/** Null if it is drawn at random. */
export function sexOf(declared: Declaration, tables: QuestTables): Sex {
  if (declared.kind === 'Foe') return isWomanFoe(tables.id('foes', declared.name) ?? -1) ? 'female' : 'male';
  if (declared.kind !== 'Person') return null;
  const [, kind, faction = 0] = tables.row('factions', declared.name) ?? [];
  const isIndividual =
    declared.identity === 'named' || (kind === -1 && factionOf(faction)?.kind === 'person');
  return isIndividual ? (individualOf(faction)?.sex ?? null) : declared.sex;
}

/**
 * Compares each pronoun with the last name before it, separately in narration and in speech. `%g` means the last name
 * of both, and the quest's giver if there is none: in '"_lady_ is gone," says _lord_. "Find %g2!"' it means the lord.
 */
export function findWrongPronouns(
  { messages, resources }: QuestDefinition,
  tables: QuestTables,
): readonly WrongPronoun[] {
  const found: WrongPronoun[] = [];
  const find = (symbol: string) => resources.find((resource) => resource.symbol === symbol);
  for (const [message, variants] of messages) {
    for (const variant of variants) {
      const text = variant.map((line) => line.text.trim()).join('\n');
      let isSpeech = false;
      const last = new Map<boolean, Declaration | undefined>();
      const lastName = new Map<boolean, Declaration>();
      let meant: Declaration | undefined;
      const fault = (why: string, at: number) =>
        found.push({
          message,
          text: `${why}: "${text.slice(Math.max(0, at - 40), at + 20).replace(/\s+/g, ' ')}"`,
        });
      for (const { groups = {}, index } of text.matchAll(WORDS)) {
        const { quote, code, prefix = '', run, he, she, other, paragraph } = groups;
        const subject = last.get(isSpeech);
        if (quote) isSpeech = !isSpeech;
        else if (paragraph) isSpeech ||= paragraph.endsWith('"');
        else if (run) {
          const resource = namedIn(run, find)?.resource;
          if (resource?.kind !== 'Person' && (resource?.kind !== 'Foe' || prefix !== '=')) continue;
          meant = resource;
          if (prefix.length > 1) continue;
          last.set(isSpeech, resource);
          lastName.set(isSpeech, resource);
        } else if (code && PRONOUN.test(code)) {
          if (!meant) fault(`%${code} comes before any name`, index);
          else if (meant !== lastName.get(isSpeech)) fault(`%${code} means ${meant.symbol}`, index);
        } else if (other || (code && NAMES.test(code))) {
          // Some people have no other name: the Acolyte.
          const own = `the_${other}`.toLowerCase();
          const titled = resources.find((one) => one.kind === 'Person' && one.name.toLowerCase() === own);
          last.set(isSpeech, titled);
        } else if ((he || she) && subject) {
          const sex = sexOf(subject, tables);
          if (sex !== (he ? 'male' : 'female')) {
            fault(`"${he ?? she}" may mean ${subject.symbol}, ${sex ?? 'a man or a woman'}`, index);
          }
          last.delete(isSpeech);
        }
      }
    }
  }
  return found;
}
