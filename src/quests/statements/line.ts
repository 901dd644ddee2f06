/** A line of a task with its behaviour. `Q` is the type of the quest. */

import type { OperandValue } from './operands';

export type AnyFields = Readonly<Record<string, OperandValue>>;

/**
 * `event`: a condition that holds when something has just happened. `when`: a condition on other tasks. `state`: sets
 * its task exactly while it holds. `watch`: can set another task while its own is set.
 */
type Role = 'event' | 'when' | 'state' | 'watch' | 'action';

export interface Body<F, Q> {
  readonly role: Role;
  /** For conditions: whether it holds now. */
  holds?(fields: F, quest: Q, action: Line<Q>): boolean;
  /** For others: does the work. Returns true if the line is not finished. */
  run?(fields: F, quest: Q, action: Line<Q>): unknown;
  /**
   * If friends do the quest together, it runs for each of them. Other lines run for the one who set their task: the
   * others get the changed state of the quest.
   */
  readonly forEach?: true;
  /** Called when its task is no longer set. */
  rest?(fields: F, quest: Q, action: Line<Q>): void;
}

interface LineType<Q> {
  readonly typeName: string;
  readonly isCondition: boolean;
  readonly body: Body<AnyFields, Q>;
}

export class Line<Q> {
  isComplete = false;
  /** State of an unfinished line: its next try, remaining tries, whether the player is there. */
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

  /** Resets the line, so that it runs again. */
  refresh(): void {
    this.isComplete = false;
    this.memory = {};
  }
}
