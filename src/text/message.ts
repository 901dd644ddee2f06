/** Parses and fills messages of the string tables: text with named placeholders, plurals and selects. */

/** A list is joined as in the language's sentences: "a, b, and c". */
export type MessageArgs = Readonly<Record<string, string | number | readonly string[]>>;

type Piece =
  | string
  | { readonly kind: 'value'; readonly name: string }
  | { readonly kind: 'number'; readonly name: string }
  | { readonly kind: 'count' }
  | {
      readonly kind: 'plural' | 'select';
      readonly name: string;
      readonly branches: ReadonlyMap<string, Message>;
    };

export type Message = readonly Piece[];

/** A malformed message; the error text gives the position. */
export class MessageError extends Error {}

/** Throws a `MessageError` if the message is malformed. */
export function parseMessage(source: string): Message {
  const reader = { source, at: 0 };
  const message = readPieces(reader, false, false);
  if (reader.at < source.length) throw fault(reader, 'a closing brace without an opening one');
  return message;
}

interface Reader {
  readonly source: string;
  at: number;
}

function fault(reader: Reader, what: string): MessageError {
  return new MessageError(`${what} at ${reader.at} of "${reader.source}"`);
}

function readPieces(reader: Reader, inBranch: boolean, counts: boolean): Message {
  const { source } = reader;
  const pieces: Piece[] = [];
  let text = '';
  const push = (piece: Piece) => {
    if (text) pieces.push(text);
    text = '';
    pieces.push(piece);
  };
  while (reader.at < source.length) {
    const sign = source[reader.at]!;
    if (sign === '}') break;
    if (sign === '{') {
      push(readPlaceholder(reader, inBranch));
      continue;
    }
    reader.at++;
    if (sign === '#' && counts) push({ kind: 'count' });
    else {
      text += sign;
      // Two apostrophes are an escaped one.
      if (sign === "'" && source[reader.at] === "'") reader.at++;
    }
  }
  if (text) pieces.push(text);
  return pieces;
}

const HEAD = /\{(\w+)(?:\}|, (number)\}|, (plural|select), )/y;
const SELECTOR = / ?(=[01]|[A-Za-z]+) \{/y;

function readPlaceholder(reader: Reader, inBranch: boolean): Piece {
  const { source } = reader;
  HEAD.lastIndex = reader.at;
  const head = HEAD.exec(source);
  if (!head) throw fault(reader, 'an unknown placeholder');
  reader.at = HEAD.lastIndex;
  const name = head[1]!;
  if (head[2]) return { kind: 'number', name };
  if (!head[3]) return { kind: 'value', name };
  if (inBranch) throw fault(reader, 'a choice inside a choice');
  const kind = head[3] as 'plural' | 'select';
  const branches = new Map<string, Message>();
  while (source[reader.at] !== '}') {
    SELECTOR.lastIndex = reader.at;
    const selector = SELECTOR.exec(source);
    if (!selector) throw fault(reader, 'a broken choice');
    reader.at = SELECTOR.lastIndex;
    branches.set(selector[1]!, readPieces(reader, true, kind === 'plural'));
    if (source[reader.at] !== '}') throw fault(reader, 'a choice without its end');
    reader.at++;
  }
  reader.at++;
  if (!branches.has('other')) throw fault(reader, 'a choice without "other"');
  return { kind, name, branches };
}

/** How one language writes numbers and lists, and its plural rules. */
export interface Grammar {
  /** With thousands signs. `digits` is the number of decimal places; without it, four at most. */
  readonly number: (value: number, digits?: 0 | 1 | 2) => string;
  /** Without thousands signs: for years, and counts in short notes. */
  readonly plainNumber: (value: number) => string;
  /** A fraction as "50%". */
  readonly percent: (fraction: number) => string;
  readonly category: (value: number) => string;
  readonly list: (words: readonly string[]) => string;
  /** A name as it is written in the middle of a sentence: "You come to the White Stag." */
  readonly within: (name: string) => string;
  /** Without "and", for labels: "a, b, c". */
  readonly shortList: (words: readonly string[]) => string;
  readonly compare: (a: string, b: string) => number;
}

export function grammarOf(language: string): Grammar {
  const rules = new Intl.PluralRules(language);
  const lists = new Intl.ListFormat(language);
  // Many languages put an "and" before the last word of their shortest lists too. What is between the first two is a comma.
  const [, comma] = new Intl.ListFormat(language, { style: 'narrow' }).formatToParts(['a', 'b', 'c']);
  const numbers = (options: Intl.NumberFormatOptions) => {
    const format = new Intl.NumberFormat(language, {
      maximumFractionDigits: 4,
      // Writes -0 as "0". The cache has one entry for both.
      signDisplay: 'negative',
      ...options,
    });
    return cached((value) => format.format(value));
  };
  const number = numbers({});
  const withDigits = [0, 1, 2].map((digits) =>
    numbers({ minimumFractionDigits: digits, maximumFractionDigits: digits }),
  );
  return {
    number: (value, digits) => (digits === undefined ? number : withDigits[digits]!)(value),
    plainNumber: numbers({ useGrouping: false }),
    percent: numbers({ style: 'percent', maximumFractionDigits: 0 }),
    category: cached((value) => rules.select(value)),
    list: (words) => lists.format(words),
    within: (name) => (language === 'en' ? name.replace(/^The /, 'the ') : name),
    shortList: (words) => words.join(comma?.value),
    compare: new Intl.Collator(language).compare,
  };
}

/** Caches results: the same few numbers repeat, and Intl is slow. */
function cached(answer: (value: number) => string): (value: number) => string {
  const known = new Map<number, string>();
  return (value) => {
    let text = known.get(value);
    if (text === undefined) {
      if (known.size >= 2000) known.clear();
      text = answer(value);
      known.set(value, text);
    }
    return text;
  };
}

/** Fills a message. A missing argument becomes empty text and is reported through `missing`. */
export function formatMessage(
  message: Message,
  args: MessageArgs,
  grammar: Grammar,
  missing: (name: string) => void,
): string {
  return write(message, 0);

  function write(pieces: Message, count: number): string {
    let text = '';
    for (const piece of pieces) {
      const next = typeof piece === 'string' ? piece : fill(piece, count);
      const isName = typeof piece === 'object' && piece.kind === 'value';
      text += isName && /\p{L} $/u.test(text) ? grammar.within(next) : next;
    }
    return text;
  }

  function fill(piece: Exclude<Piece, string>, count: number): string {
    if (piece.kind === 'count') return grammar.number(count);
    const value = args[piece.name];
    if (value === undefined) {
      missing(piece.name);
      return '';
    }
    if (typeof value === 'object') return grammar.list(value);
    if (piece.kind === 'value') return typeof value === 'number' ? grammar.plainNumber(value) : value;
    // An amount with its unit is a text already.
    if (piece.kind === 'number') return typeof value === 'number' ? grammar.number(value) : value;
    if (piece.kind === 'select') {
      return write(piece.branches.get(String(value)) ?? piece.branches.get('other')!, 0);
    }
    const number = Number(value);
    const branch =
      piece.branches.get(`=${number}`) ??
      piece.branches.get(grammar.category(number)) ??
      piece.branches.get('other')!;
    return write(branch, number);
  }
}

/** The arguments of a message and the branches of its selects, to compare a translation with the English text. */
export function argumentsOf(message: Message): Map<string, readonly string[]> {
  const found = new Map<string, readonly string[]>();
  for (const piece of message) {
    if (typeof piece === 'string' || piece.kind === 'count') continue;
    if (piece.kind === 'select') found.set(piece.name, [...piece.branches.keys()].sort());
    else if (!found.has(piece.name)) found.set(piece.name, []);
    if (piece.kind !== 'plural' && piece.kind !== 'select') continue;
    for (const branch of piece.branches.values()) {
      for (const [name, words] of argumentsOf(branch)) if (!found.has(name)) found.set(name, words);
    }
  }
  return found;
}
