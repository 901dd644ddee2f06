/** One task of a running quest: its state and its lines. */

import type { TaskDefinition } from '../script/definition';
import type { Line } from '../statements/line';

export class Task<Q> {
  readonly symbol: string;
  readonly head: TaskDefinition['head'];
  /** The task that ends an `until` block. */
  readonly targetSymbol: string | undefined;
  /** Number of the flag it is tied to, or -1. */
  readonly flag: number;
  /** Lines that no statement claims: they do nothing and hold up nothing. */
  readonly pendingLines: readonly string[];

  triggered = false;
  /** Set at least once: what `until` waits for. */
  wasSet = false;
  /** Cleared under a condition that still held: it must cease before it can set the task again. */
  heldOff = false;
  /** The update in which it was cleared: what happened then sets it no more. */
  clearedIn = -1;
  /** Cleared in the middle of its own turn. */
  restarts = false;
  /** An `until` block's lines have run at least once. */
  begun = false;

  conditions: Line<Q>[] = [];
  /** All other lines. */
  work: Line<Q>[] = [];
  /** Conditions that the task follows as long as they hold. */
  states: Line<Q>[] = [];
  /** Lines of `work` that are not finished. */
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

  /** Its statements in no particular order between conditions and others, as a save keeps them. */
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
