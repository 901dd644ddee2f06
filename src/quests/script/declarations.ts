/** Parses the lines that declare a quest's items, people, places, clocks and foes. */

import { genderOfLook, PERSON_LOOKS } from '../../core/codes/people';
import type {
  ClockDeclaration,
  Declaration,
  FoeDeclaration,
  ItemClass,
  ItemDeclaration,
  PersonDeclaration,
  PlaceDeclaration,
} from './definition';
import { symbolName } from './definition';
import { messageId } from './tables';

/** Reads the words of a line one by one. */
class Words {
  /**
   * Index of the next unread word. It only moves forward, so what a reader has consumed cannot be
   * read again.
   */
  private at = 0;
  constructor(private readonly words: readonly string[]) {}

  get peek(): string | undefined {
    return this.words[this.at];
  }

  /**
   * Consumes a word that must be there. `what` becomes the subject of the error message, so
   * callers pass a phrase such as "its kind". An empty word, as a doubled space produces, counts
   * as present.
   */
  next(what: string): string {
    const word = this.words[this.at++];
    if (word === undefined) throw new Error(`${what} is missing`);
    return word;
  }

  /**
   * Moves on only if the word matches. A failed test leaves the word in place, so callers can
   * probe for optional keywords and then read the same word differently.
   */
  take(word: string): boolean {
    if (this.peek !== word) return false;
    this.at++;
    return true;
  }

  /**
   * Accepts digits only: a sign, a decimal point or an empty word throws.
   */
  number(what: string): number {
    const word = this.next(what);
    if (!/^\d+$/.test(word)) throw new Error(`${what} is "${word}", not a number`);
    return Number(word);
  }

  /** A name, written with underscores for its spaces. */
  name(what: string): string {
    return this.next(what).replaceAll('_', ' ');
  }

  /**
   * An id of 0 means that the name is unknown. That keeps 0 free as the value for "no message" in
   * the declarations.
   */
  message(what: string): number {
    const word = this.next(what);
    const id = messageId(word);
    if (id === 0) throw new Error(`${what} names "${word}", which is no message`);
    return id;
  }
}

/**
 * Days are optional and minutes need exactly two digits, but their value is not limited: `0:90` is
 * 90 minutes.
 */
const DURATION = /^(?:(\d+)\.)?(\d+):(\d\d)$/;

/** Minutes of `HH:MM` or `d.HH:MM`, or null for another text. Hours may exceed 23. */
export function readDuration(text: string): number | null {
  const found = DURATION.exec(text);
  if (!found) return null;
  // The days group is undefined when left out and counts as 0. `1.02:30` gives 1440 + 120 + 30 =
  // 1590.
  return Number(found[1] ?? 0) * 1440 + Number(found[2]) * 60 + Number(found[3]);
}

type Base = Pick<Declaration, 'symbol' | 'line'>;

function readItem(words: Words, base: Base): ItemDeclaration {
  let item: ItemClass;
  const word = words.next('its kind');
  if (word === 'artifact' || word === 'gift')
    item = { by: word, name: words.next(`the name of the ${word}`) };
  else if (word === 'gold') {
    // Stays null when the line gives no range, which differs from a range of 0 to 0.
    let range: [number, number] | null = null;
    if (words.take('range')) {
      const from = words.number('the least gold');
      if (!words.take('to')) throw new Error('"to" is missing from its range');
      range = [from, words.number('the most gold')];
    }
    // The word `item` is a class and subclass pair only if `class` follows. Otherwise it falls
    // through and is itself taken as the item's name.
    item = { by: 'gold', range };
  } else if (word === 'item' && words.take('class')) {
    const group = words.number('its class');
    if (!words.take('subclass')) throw new Error('"subclass" is missing');
    item = { by: 'number', group, place: words.number('its subclass') };
  } else item = { by: 'name', name: word };

  const options = { title: '', used: 0, anyInfo: 0, rumors: 0 };
  // Options may come in any order. If one is repeated, the last one wins.
  readOptions(words, {
    named: () => (options.title = words.name('its name')),
    used: () => (options.used = words.message('used')),
    anyInfo: () => (options.anyInfo = words.message('anyInfo')),
    rumors: () => (options.rumors = words.message('rumors')),
  });
  return { kind: 'Item', ...base, item, ...options };
}

function readPerson(words: Words, base: Base): PersonDeclaration {
  let identity: PersonDeclaration['identity'] | null = null;
  let name = '';
  const person = {
    sex: null as PersonDeclaration['sex'],
    looks: null as PersonDeclaration['looks'],
    scope: 'remote' as PersonDeclaration['scope'],
    lives: '',
    called: '',
    anyInfo: 0,
    rumors: 0,
  };
  // Builds the handler for one kind of identity. All of them share `identity` and `name`, so a
  // second identity throws, even one of the same kind.
  const is = (kind: PersonDeclaration['identity']) => () => {
    if (identity) throw new Error('it has two identities');
    identity = kind;
    name = words.next(`the ${kind}'s name`);
  };
  readOptions(words, {
    group: is('group'),
    faction: is('faction'),
    factiontype: is('factiontype'),
    factionType: is('factiontype'),
    named: is('named'),
    // Their looks decide their portrait.
    face: () => words.number('its face'),
    looks: () => {
      const wanted = words.next('its looks');
      const look = PERSON_LOOKS.find((known) => known === wanted);
      if (!look) throw new Error(`nobody looks like "${wanted}"`);
      person.looks = look;
      // Looks also decide the sex. A `male` or `female` later on the line overrides this, and an
      // earlier one is overridden.
      person.sex = genderOfLook(look);
    },
    male: () => (person.sex = 'male'),
    female: () => (person.sex = 'female'),
    local: () => (person.scope = 'local'),
    remote: () => (person.scope = 'remote'),
    lives: () => (person.lives = symbolName(words.next('their home'))),
    // They always are, unless the quest puts them elsewhere.
    atHome: () => {},
    called: () => (person.called = words.name('their own name')),
    anyInfo: () => (person.anyInfo = words.message('anyInfo')),
    rumors: () => (person.rumors = words.message('rumors')),
  });
  if (!identity) throw new Error('it lacks group, faction, factiontype or named');
  return { kind: 'Person', ...base, identity, name, ...person };
}

const SCOPES = ['local', 'remote', 'permanent', 'randompermanent'] as const;

function readPlace(words: Words, base: Base): PlaceDeclaration {
  const word = words.next('local, remote or permanent');
  const scope = SCOPES.find((candidate) => candidate === word);
  if (!scope) throw new Error(`"${word}" is none of ${SCOPES.join(', ')}`);
  const names = words.next('the kind of place').split(',');
  // A list of names may have spaces around its commas. It goes on while the last piece is empty (a
  // trailing comma) or the next word starts with a comma. `a, b ,c` is collected as a, empty, b,
  // empty, c; the empty pieces are filtered out at the end.
  while (words.peek !== undefined && (names.at(-1) === '' || words.peek.startsWith(','))) {
    names.push(...words.next('a place').split(','));
  }
  const options = { anyInfo: 0, rumors: 0, empty: false };
  readOptions(words, {
    empty: () => (options.empty = true),
    anyInfo: () => (options.anyInfo = words.message('anyInfo')),
    rumors: () => (options.rumors = words.message('rumors')),
  });
  return { kind: 'Place', ...base, scope, names: names.filter((name) => name !== ''), ...options };
}

function readClock(words: Words, base: Base): ClockDeclaration {
  const lengths: number[] = [];
  // Each word before `flag` has to be a length or a bare `0`, so `to` can only follow the flag and
  // its range.
  while (words.peek !== undefined && words.peek !== 'flag') {
    const word = words.next('its length');
    const length = readDuration(word);
    // A bare `0` is accepted but adds no length: `0 1:00` counts as the single length of 60
    // minutes, and `0` alone fails the check below.
    if (length === null && word !== '0') throw new Error(`"${word}" is no length of time`);
    if (length !== null) lengths.push(length);
  }
  // With a single length, both ends are the same and the clock has no spread.
  const [first, second = first] = lengths;
  if (first === undefined || second === undefined || lengths.length > 2) {
    throw new Error('it takes one or two lengths of time');
  }
  let flag: number | null = null;
  let range: [number, number] = [0, 0];
  const to: string[] = [];
  if (words.take('flag')) {
    flag = words.number('its flag');
    if (!words.take('range')) throw new Error('"range" is missing after its flag');
    range = [words.number('the range'), words.number('the range')];
  }
  readOptions(words, { to: () => to.push(symbolName(words.next('a person or place'))) });
  // The lengths may be written in either order: `2:00 1:00` gives least 60 and most 120. The
  // flag's range is kept as written.
  const [least, most] = first < second ? [first, second] : [second, first];
  return { kind: 'Clock', ...base, least, most, flag, range, to, anyInfo: 0, rumors: 0 };
}

function readFoe(words: Words, base: Base): FoeDeclaration {
  if (!words.take('is')) throw new Error('"is" is missing');
  // Looks before reading, because the count is optional and the kind must stay unread when there
  // is none.
  const count = /^\d+$/.test(words.peek ?? '') ? words.number('its count') : 1;
  const name = words.next('its kind');
  const own = { title: '', person: '' };
  readOptions(words, {
    named: () => (own.title = words.name('its name')),
    as: () => (own.person = symbolName(words.next('the person'))),
  });
  if ((own.title || own.person) && count > 1) throw new Error('several foes cannot have one name');
  return { kind: 'Foe', ...base, count, name, ...own, anyInfo: 0, rumors: 0 };
}

/**
 * Reads to the end of the line, so it must be the last step of a reader: any leftover word is an
 * error. Each handler takes its own arguments from the same `Words`.
 */
function readOptions(words: Words, options: Readonly<Record<string, () => unknown>>): void {
  while (words.peek !== undefined) {
    const word = words.next('an option');
    // The own-property test keeps words such as `constructor` from finding something inherited by
    // the object.
    const take = Object.hasOwn(options, word) ? options[word] : undefined;
    if (!take) throw new Error(`"${word}" is no option here`);
    take();
  }
}

const READERS = { Item: readItem, Person: readPerson, Place: readPlace, Clock: readClock, Foe: readFoe };

/** Parses a declaration; undefined for other lines. Throws an error that describes the fault. */
export function readDeclaration(text: string, line: number): Declaration | undefined {
  const space = text.indexOf(' ');
  const kind = text.slice(0, space);
  if (!Object.hasOwn(READERS, kind)) return undefined;
  const words = new Words(text.slice(space + 1).split(' '));
  // Read outside the `try`, because the message built in the `catch` names the symbol.
  const symbol = words.next('its symbol');
  try {
    return READERS[kind as keyof typeof READERS](words, { symbol: symbolName(symbol), line });
  } catch (error) {
    // Puts the declaration in front of the reader's message, as in `Clock x: "soon" is no length
    // of time`.
    throw new Error(`${kind} ${symbol}: ${error instanceof Error ? error.message : error}`);
  }
}
