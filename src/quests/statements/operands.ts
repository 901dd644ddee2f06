/** Operands of statements: their syntax and their values. */

import { readDuration } from '../script/declarations';
import { symbolName } from '../script/definition';
import { messageId } from '../script/tables';

/** One term of a `when` expression. */
export interface Evaluation {
  readonly op: 'when' | 'and' | 'or' | 'when not' | 'and not' | 'or not';
  readonly task: string;
}

export type OperandKind =
  'task' | 'person' | 'place' | 'item' | 'foe' | 'clock' | 'personOrFoe' | 'message' | 'number' | 'name';

interface Operand<T> {
  readonly kind: OperandKind;
  readonly pattern: string;
  read(text: string): T;
  /** Value if the operand is missing. */
  readonly absent: T;
}

/** The terms of a task's `when` lines. */
export const termsOf = (task: {
  readonly conditions: readonly { readonly typeName: string; readonly fields: object }[];
}): readonly Evaluation[] =>
  task.conditions.flatMap(({ typeName, fields }) =>
    typeName === 'When' ? (fields as { readonly expression: readonly Evaluation[] }).expression : [],
  );

/** The tasks that a task's `when` lines name, except behind `not`. */
export const awaitedBy = (task: Parameters<typeof termsOf>[0]): readonly string[] =>
  termsOf(task).flatMap(({ op, task: symbol }) => (op.endsWith('not') ? [] : symbol));

const SYMBOL = '[\\w.-]+';

const symbol = (kind: OperandKind): Operand<string> => ({
  kind,
  pattern: SYMBOL,
  read: symbolName,
  absent: '',
});
const symbols: Operand<readonly string[]> = {
  kind: 'task',
  pattern: `${SYMBOL}(?: ${SYMBOL})*`,
  read: (text) => text.split(' ').map(symbolName),
  absent: [],
};
const whole = (absent = 0): Operand<number> => ({ kind: 'number', pattern: '\\d+', read: Number, absent });
const signed: Operand<number> = { kind: 'number', pattern: '[+-]?\\d+', read: Number, absent: 0 };
const time: Operand<number> = {
  kind: 'number',
  pattern: '\\d+:\\d\\d',
  read: (text) => readDuration(text) ?? 0,
  absent: 0,
};
const name: Operand<string> = { kind: 'name', pattern: "[\\w.'-]+", read: (text) => text, absent: '' };
const message: Operand<number> = { kind: 'message', pattern: '\\w+', read: messageId, absent: 0 };
const expression: Operand<readonly Evaluation[]> = {
  kind: 'task',
  pattern: `(?:not )?${SYMBOL}(?: (?:and|or) (?:not )?${SYMBOL})*`,
  read(text) {
    const terms: Evaluation[] = [];
    let op: 'when' | 'and' | 'or' = 'when';
    let not = false;
    for (const word of text.split(' ')) {
      if (word === 'and' || word === 'or') op = word;
      else if (word === 'not') not = true;
      else {
        terms.push({ op: not ? `${op} not` : op, task: symbolName(word) });
        not = false;
      }
    }
    return terms;
  },
  absent: [],
};

/** The answers of a question: number, label, and the task that each sets. */
const choices: Operand<readonly { readonly label: string; readonly task: string }[]> = {
  kind: 'task',
  pattern: `\\d+:\\w+ ${SYMBOL}(?: \\d+:\\w+ ${SYMBOL})*`,
  read: (text) =>
    [...text.matchAll(/\d+:(\w+) (\S+)/g)].map(([, label = '', task = '']) => ({
      label,
      task: symbolName(task),
    })),
  absent: [],
};

/** One of several words. */
const either = <const W extends string>(...words: readonly W[]): Operand<W> => ({
  kind: 'name',
  pattern: words.join('|'),
  read: (text) => words.find((word) => word === text) ?? (words[0] as W),
  absent: words[0] as W,
});

export const OPERANDS = {
  order: either('start', 'stop'),
  readiness: either('makehostile', 'clear'),
  expression,
  choices,
  tasks: symbols,
  task: symbol('task'),
  yes: symbol('task'),
  no: symbol('task'),
  otherwise: symbol('task'),
  person: symbol('person'),
  place: symbol('place'),
  item: symbol('item'),
  foe: symbol('foe'),
  clock: symbol('clock'),
  target: symbol('personOrFoe'),
  message,
  /** A number of things; default 1. */
  count: whole(1),
  /** Number of repetitions; 0 for no limit. */
  times: whole(),
  minutes: whole(),
  percent: whole(),
  step: whole(),
  level: whole(),
  gold: whole(),
  money: whole(),
  team: whole(),
  group: whole(),
  subgroup: whole(),
  location: whole(),
  region: whole(),
  number: whole(),
  again: whole(),
  /** Number of a marker; default: the first free one. */
  marker: whole(-1),
  /** Index of a building in the block; default: the whole block. */
  record: whole(-1),
  amount: signed,
  from: time,
  to: time,
  time,
  spell: name,
  disease: name,
  sound: name,
  song: name,
  placeType: name,
  attribute: name,
  skill: name,
  faction: name,
  climate: name,
  key: name,
  block: name,
  variant: name,
} as const satisfies Record<string, Operand<unknown>>;

export type OperandName = keyof typeof OPERANDS;
export type OperandValue = ReturnType<(typeof OPERANDS)[OperandName]['read']>;

type NamesIn<Form extends string> = Form extends `${string}{${infer Name}}${infer Rest}`
  ? Name | NamesIn<Rest>
  : never;
/** Values of the operands in a statement's forms, such as `say {message}`. */
export type Fields<Form extends string> = {
  readonly [Name in NamesIn<Form> & OperandName]: ReturnType<(typeof OPERANDS)[Name]['read']>;
};
