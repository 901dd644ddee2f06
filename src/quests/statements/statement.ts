/** Types of statements: each has one or more forms and creates lines. */

import type { Quest } from '../machine/quest';
import { type AnyFields, type Body, Line } from './line';
import { type Fields, OPERANDS, type OperandName, type OperandValue } from './operands';

/** A line of a running quest. */
export type QuestAction = Line<Quest>;

/** Syntax: `{name}` is an operand, `[ ]` is optional, `(a|b)` is one of two words. */
function compile(form: string): RegExp {
  const source = form
    .replaceAll('[', '(?:')
    .replaceAll(']', ')?')
    .replace(/\((?!\?)/g, '(?:')
    .replace(/\{(\w+)\}/g, (_, name: string) => `(?<${name}>${OPERANDS[name as OperandName].pattern})`);
  return new RegExp(`^${source}$`);
}

export class StatementType {
  readonly patterns: readonly RegExp[];
  /** Names of the operands, which a save stores for each line. */
  readonly saveShape: readonly OperandName[];
  readonly isCondition: boolean;
  /** Operands of a line without any optional parts. */
  readonly absent: AnyFields;

  constructor(
    readonly typeName: string,
    readonly forms: readonly string[],
    readonly body: Body<AnyFields, Quest>,
  ) {
    this.patterns = forms.map(compile);
    const names = forms.flatMap((form) => [...form.matchAll(/\{(\w+)\}/g)].map(([, name]) => name));
    this.saveShape = [...new Set(names)] as OperandName[];
    this.isCondition = ['event', 'when', 'state'].includes(body.role);
    this.absent = Object.fromEntries(this.saveShape.map((name) => [name, OPERANDS[name].absent]));
  }

  /** The operands as text; null if the line has another form. */
  test(line: string): Readonly<Record<string, string>> | null {
    for (const pattern of this.patterns) {
      const found = pattern.exec(line);
      if (found) return found.groups ?? {};
    }
    return null;
  }

  /** Parses the line; null if it has another form. */
  createNew(line: string): QuestAction | null {
    const groups = this.test(line);
    if (!groups) return null;
    const fields: Record<string, OperandValue> = { ...this.absent };
    for (const [name, text] of Object.entries(groups)) {
      if (text !== undefined) fields[name] = OPERANDS[name as OperandName].read(text);
    }
    return new Line(this, fields);
  }
}

export function statement<const Form extends string>(
  typeName: string,
  forms: readonly Form[],
  body: Body<Fields<Form>, Quest>,
): StatementType {
  return new StatementType(typeName, forms, body as unknown as Body<AnyFields, Quest>);
}
