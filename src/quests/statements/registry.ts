/** All statements, indexed by their first word. */

import { CONDITIONS } from './conditions';
import { FLOW } from './flow';
import { FOES } from './foes';
import { ITEMS } from './items';
import { MESSAGES } from './messages';
import { PEOPLE } from './people';
import type { QuestAction, StatementType } from './statement';
import { WATCHES } from './watches';
import { WORLD } from './world';

export const STATEMENTS: StatementType[] = [];
const byName = new Map<string, StatementType>();
const byWord = new Map<string, StatementType[]>();
/** Statements that begin with a symbol. */
const others: StatementType[] = [];

/** Adds a statement, which scripts can then use. */
export function registerStatement(type: StatementType): void {
  STATEMENTS.push(type);
  byName.set(type.typeName, type);
  for (const word of new Set(type.forms.map((form) => form.split(' ')[0] ?? ''))) {
    if (word.startsWith('{')) others.push(type);
    else byWord.set(word, [...(byWord.get(word) ?? []), type]);
  }
}

for (const group of [CONDITIONS, WATCHES, MESSAGES, FLOW, PEOPLE, FOES, ITEMS, WORLD]) {
  group.forEach(registerStatement);
}

/** Parses a line; null if no statement matches all of it. */
export function createStatement(line: string): QuestAction | null {
  const space = line.indexOf(' ');
  for (const types of [byWord.get(space < 0 ? line : line.slice(0, space)) ?? [], others]) {
    for (const type of types) {
      const action = type.createNew(line);
      if (action) return action;
    }
  }
  return null;
}

export function statementType(name: string): StatementType | undefined {
  return byName.get(name);
}
