/** The cards of Nimbrel Hand and their effects. */

import cardsCsv from '../../../../data/tables/nimbrelCards.csv?raw';
import decksCsv from '../../../../data/tables/nimbrelDecks.csv?raw';
import { foeArchive, ITEM_ARCHIVE, SPELL_ICONS_ARCHIVE } from '../../../core/codes/textures';
import { type Cell, list, oneOf, optional, readTable, text, whole } from '../../../core/table';
import { translate } from '../../../text/textManager';

/**
 * These lists provide both the types and the words that the parser accepts, so a new word has to
 * be added here first.
 */
const BREEDS = ['undead', 'warrior', 'beast', 'atronach', 'knight', 'orc', 'thief', 'daedra'] as const;
export type Breed = (typeof BREEDS)[number];

const MOMENTS = ['reveal', 'ongoing', 'end', 'after'] as const;
const DEEDS = [
  'power',
  'destroy',
  'become',
  'summon',
  'draw',
  'magicka',
  'move',
  'discount',
  'bar',
  'hide',
  'room',
] as const;
const WHOSE = ['own', 'enemy', 'both', 'this'] as const;
const PICKS = ['weakest', 'strongest'] as const;
const COSTS = ['cheap', 'dear'] as const;

export interface Effect {
  readonly on: (typeof MOMENTS)[number];
  readonly does: (typeof DEEDS)[number];
  /**
   * 0 if the value after the colon is missing or not a number, as when it names a card.
   */
  readonly n: number;
  /** The card that is summoned, or that another turns into. */
  readonly card: string;
  readonly whose: (typeof WHOSE)[number];
  readonly pick: (typeof PICKS)[number] | null;
  readonly everywhere: boolean;
  readonly breed: Breed | null;
  readonly cost: (typeof COSTS)[number] | null;
}

/**
 * Reads a moment, a deed with an optional value, and then words in any order. "reveal power:2
 * enemy beast" becomes `on` reveal, `does` power, `n` 2, `whose` enemy and `breed` beast.
 */
const effect: Cell<Effect> = (source) => {
  const [on = '', deed = '', ...words] = source.trim().split(/\s+/);
  const [does = '', value = ''] = deed.split(':');
  const known: readonly string[] = [...WHOSE, ...PICKS, ...COSTS, ...BREEDS, 'all'];
  // Without this check, a misspelt word would be ignored and the effect would quietly apply to
  // other cards than intended.
  const strange = words.find((word) => !known.includes(word));
  if (strange !== undefined) throw new Error(`"${strange}" is an unknown word in an effect`);
  // If several words of one list are present, the first in the order of the list counts, not the
  // first in the text: "enemy own" gives own.
  const said = <Word extends string>(choices: readonly Word[]) =>
    choices.find((choice) => words.includes(choice)) ?? null;
  return {
    on: oneOf(MOMENTS)(on),
    does: oneOf(DEEDS)(does),
    n: Number(value) || 0,
    card: value,
    whose: said(WHOSE) ?? 'own',
    pick: said(PICKS),
    everywhere: words.includes('all'),
    breed: said(BREEDS),
    cost: said(COSTS),
  };
};

/** An image of the data folder. */
export interface CardPicture {
  readonly archive: number;
  readonly record: number;
}

/**
 * The number after the colon selects an archive for a foe, but a record within a fixed archive for
 * an item or a spell.
 */
const picture: Cell<CardPicture> = (source) => {
  const [kind = '', number = ''] = source.split(':');
  const value = whole(number);
  switch (oneOf(['foe', 'item', 'spell'])(kind)) {
    case 'foe':
      return { archive: foeArchive(value), record: 0 };
    case 'item':
      return { archive: ITEM_ARCHIVE, record: value };
    case 'spell':
      return { archive: SPELL_ICONS_ARCHIVE, record: value };
  }
};

const CARDS = readTable('nimbrelCards', cardsCsv, {
  id: text,
  kind: oneOf(['unit', 'spell', 'holding']),
  breed: optional(oneOf(BREEDS)),
  cost: whole,
  power: whole,
  picture: optional(picture),
  // One card can have several effects, separated by '|'.
  does: (cell) => cell.split('|').map(effect),
});
export type NimbrelCard = (typeof CARDS)[number];

/**
 * If two cards had the same id, the later one would replace the earlier one here, while `CARDS`
 * would keep both.
 */
const byId = new Map(CARDS.map((card) => [card.id, card]));

/**
 * Throws for an unknown id, whereas `isPlayable` answers false.
 */
export function nimbrelCard(id: string): NimbrelCard {
  const card = byId.get(id);
  if (!card) throw new Error(`[cards] there is no card called ${id}`);
  return card;
}

/** Whether it is a card for the hand, and not a holding on the table. */
export const isPlayable = (id: string): boolean => (byId.get(id)?.kind ?? 'holding') !== 'holding';
/** The cards for the hand. */
export const PLAYABLE: readonly NimbrelCard[] = CARDS.filter(({ id }) => isPlayable(id));

export const HOLDINGS: readonly string[] = CARDS.flatMap(({ id, kind }) => (kind === 'holding' ? [id] : []));

/**
 * Looking up each card makes a deck with an unknown id fail. The lookup uses `byId`, so the decks
 * have to be read after it is filled.
 */
export const DECKS = readTable('nimbrelDecks', decksCsv, {
  id: text,
  cards: list((id) => nimbrelCard(id).id),
});

/**
 * Capitalised because they are compared with words cut from the id. A "the" at its start does not
 * match, and so gets its capital.
 */
const SMALL = ['Of', 'The'];

/** Where the words in the id are not the name. */
const OTHER_NAMES: Readonly<Record<string, string>> = {
  azurasStar: "Rezor's Star",
  mehrunesRazor: "Ruvaz's Razor",
  privateersHold: "Privateer's Hold",
};

/**
 * Splits the id before each capital: "ringOfThePack" would become "Ring of the Pack". Ids have to
 * start with a small letter, or the first word would be empty and have no letter to capitalise.
 */
const englishName = (id: string): string =>
  OTHER_NAMES[id] ??
  id
    .replace(/[A-Z]/g, ' $&')
    .split(' ')
    .map((word) => (SMALL.includes(word) ? word.toLowerCase() : word[0]!.toUpperCase() + word.slice(1)))
    .join(' ');

/**
 * Shared by the list of names and the lookup, so that both use the same key.
 */
const nameKey = (id: string): string => `cards.nimbrelSet.${id}.name`;

/** The names of all cards by their text keys. */
export const cardNames = CARDS.map(({ id }) => [nameKey(id), englishName(id)] as const);

export const cardName = (id: string): string => translate(nameKey(id), englishName(id));
