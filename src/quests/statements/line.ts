/** One line of a task and what it does. `Q` is the quest that it works on, which is built of such lines. */

import type { OperandValue } from './operands';

export type AnyFields = Readonly<Record<string, OperandValue>>;

/**
 * `event`: holds when something just happened. `when`: holds by the tasks' states.
 * `state`: its task is set exactly while it holds. `watch`: sets another task as long as its own is set.
 */
type Role = 'event' | 'when' | 'state' | 'watch' | 'action';

export interface Body<F, Q> {
  readonly role: Role;
  /** Conditions: whether it holds now. */
  holds?(fields: F, quest: Q, action: Line<Q>): boolean;
  /** All others: its work; answers true while the line is not finished. */
  run?(fields: F, quest: Q, action: Line<Q>): unknown;
  /** Its task is no longer set. */
  rest?(fields: F, quest: Q, action: Line<Q>): void;
}

interface LineType<Q> {
  readonly typeName: string;
  readonly isCondition: boolean;
  readonly body: Body<AnyFields, Q>;
}

export class Line<Q> {
  isComplete = false;
  /** What a waiting line keeps: its next try, tries left, whether the player is there. */
  memory: Record<string, number> = {};

  constructor(
    readonly type: LineType<Q>,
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
