/** What a statement of a script is: a type with its forms, and the lines made from it. */

import type { Quest } from '../machine/quest';
import { type Fields, OPERANDS, type OperandName, type OperandValue } from './operands';

export type AnyFields = Readonly<Record<string, OperandValue>>;

/**
 * `event`: holds when something just happened. `when`: holds by the tasks' states.
 * `state`: its task is set exactly while it holds. `watch`: sets another task as long as its own is set.
 */
export type Role = 'event' | 'when' | 'state' | 'watch' | 'action';

interface Body<F> {
  readonly role: Role;
  /** Conditions: whether it holds now. */
  holds?(fields: F, quest: Quest, action: QuestAction): boolean;
  /** All others: its work; answers true while the line is not finished. */
  run?(fields: F, quest: Quest, action: QuestAction): unknown;
  /** Its task is no longer set. */
  rest?(fields: F, quest: Quest, action: QuestAction): void;
}

/** A statement of a running quest. */
export class QuestAction {
  isComplete = false;
  /** What a waiting line keeps: its next try, tries left, whether the player is there. */
  memory: Record<string, number> = {};

  constructor(
    readonly type: StatementType,
    readonly fields: AnyFields,
  ) {}

  get typeName(): string {
    return this.type.typeName;
  }

  get isTriggerCondition(): boolean {
    return this.type.isCondition;
  }

  /** Its work will be done again from the beginning. */
  refresh(): void {
    this.isComplete = false;
    this.memory = {};
  }
}

/** `{name}` stands for an operand, `[ ]` for what may lack, `(a|b)` for either word. */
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
  /** The operands, which are what a save keeps of a line. */
  readonly saveShape: readonly OperandName[];
  readonly isCondition: boolean;
  /** The operands of a line that leaves out all it may. */
  readonly absent: AnyFields;

  constructor(
    readonly typeName: string,
    readonly forms: readonly string[],
    readonly body: Body<AnyFields>,
  ) {
    this.patterns = forms.map(compile);
    const names = forms.flatMap((form) => [...form.matchAll(/\{(\w+)\}/g)].map(([, name]) => name));
    this.saveShape = [...new Set(names)] as OperandName[];
    this.isCondition = ['event', 'when', 'state'].includes(body.role);
    this.absent = Object.fromEntries(this.saveShape.map((name) => [name, OPERANDS[name].absent]));
  }

  /** The operands as written, or null for a line of another form. */
  test(line: string): Readonly<Record<string, string>> | null {
    for (const pattern of this.patterns) {
      const found = pattern.exec(line);
      if (found) return found.groups ?? {};
    }
    return null;
  }

  /** The line as a new statement, or null when it is of another form. */
  createNew(line: string): QuestAction | null {
    const groups = this.test(line);
    if (!groups) return null;
    const fields: Record<string, OperandValue> = { ...this.absent };
    for (const [name, text] of Object.entries(groups)) {
      if (text !== undefined) fields[name] = OPERANDS[name as OperandName].read(text);
    }
    return new QuestAction(this, fields);
  }
}

export function statement<const Form extends string>(
  typeName: string,
  forms: readonly Form[],
  body: Body<Fields<Form>>,
): StatementType {
  return new StatementType(typeName, forms, body as unknown as Body<AnyFields>);
}
