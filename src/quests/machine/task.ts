/** A task of a running quest: its state and its lines. */

import type { TaskDefinition } from '../script/definition';
import type { Line } from '../statements/line';

export class Task<Q> {
  readonly symbol: string;
  readonly head: TaskDefinition['head'];
  /** The task that ends an `until` block. */
  readonly targetSymbol: string | undefined;
  /** Number of the shared flag that it represents, or -1. */
  readonly flag: number;
  /** Lines that are no known statement. They are ignored. */
  readonly pendingLines: readonly string[];

  triggered = false;
  /** Set at least once, which is what `until` waits for. */
  wasSet = false;
  /** Cleared while a condition still held. The condition must end before it can set the task again. */
  heldOff = false;
  /** Update in which it was cleared: events of that update cannot set it again. */
  clearedIn = -1;
  /** Cleared by one of its own lines. */
  restarts = false;
  /** The lines of an `until` block have run at least once. */
  begun = false;

  conditions: Line<Q>[] = [];
  /** All other lines. */
  work: Line<Q>[] = [];
  /** Conditions that keep the task set while they hold. */
  states: Line<Q>[] = [];
  /** Number of lines in `work` that are not finished. */
  unfinished = 0;

  constructor(
    { symbol, head, target }: TaskDefinition,
    flag: number,
    actions: readonly Line<Q>[],
    pendingLines: readonly string[],
  ) {
    this.symbol = symbol;
    this.head = head;
    this.targetSymbol = target;
    this.flag = flag;
    this.pendingLines = pendingLines;
    this.setActions(actions);
  }

  /** All statements, conditions first, in the order of a save. */
  get actions(): readonly Line<Q>[] {
    return [...this.conditions, ...this.work];
  }

  setActions(actions: readonly Line<Q>[]): void {
    this.conditions = actions.filter((action) => action.isTriggerCondition);
    this.states = this.conditions.filter((action) => action.type.body.role === 'state');
    this.work = actions.filter((action) => !action.isTriggerCondition);
    this.unfinished = this.work.filter((action) => !action.isComplete).length;
  }

  refresh(): void {
    if (this.unfinished === this.work.length && !this.work.some(hasMemory)) return;
    for (const action of this.work) action.refresh();
    this.unfinished = this.work.length;
  }
}

function hasMemory({ memory }: { readonly memory: object }): boolean {
  for (const _ in memory) return true;
  return false;
}
