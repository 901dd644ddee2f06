/** What can be set off in a scene (doors, levers, relays), the state it is in, and who is told when that changes. */

import { Emitter } from '../../core/emitter';
import type { Json } from '../../core/saveSection';
import type { Vec3 } from '../../core/units';
import type { DoorLock } from '../../rules/character/locks';

export const ACTION_FLAG = {
  None: 0,
  Translation: 1,
  Rotation: 2,
  OpenDoor: 3,
  Teleport: 4,
  Hurt: 5,
  ShowText: 6,
  PlaySound: 7,
} as const;
export type ActionFlag = (typeof ACTION_FLAG)[keyof typeof ACTION_FLAG];

export const TRIGGER_FLAG = { None: 0, Use: 1, Step: 2, Strike: 3, Chain: 4 } as const;
export type TriggerFlag = (typeof TRIGGER_FLAG)[keyof typeof TRIGGER_FLAG];

/** Whatever moves between two ends is in one of them or on its way. */
export type ActionState = 'start' | 'forwards' | 'end' | 'backwards';

export interface Box {
  readonly min: Vec3;
  readonly max: Vec3;
}

interface Entry {
  readonly key: string;
  readonly ns: string;
  readonly positionKey: string;
  state: ActionState;
}

export interface DoorEntry extends Entry, DoorLock {
  readonly kind: 'door';
}

export interface RelayEntry extends Entry {
  readonly kind: 'relay';
  readonly modelIdNum: number | null;
  readonly actionFlag: ActionFlag;
  readonly index: number | undefined;
  readonly axisRaw: number | undefined;
  readonly isFlat: boolean;
  activationCount: number;
  readonly nextKey: string | null;
  readonly triggerFlag: TriggerFlag;
  readonly aabb: Box | null;
  readonly origin: Vec3 | null;
}

export type ActionEntry = DoorEntry | RelayEntry;

export interface RelayDefinition {
  readonly actionFlag?: ActionFlag;
  readonly triggerFlag?: TriggerFlag;
  readonly index?: number;
  readonly axisRaw?: number;
  readonly isFlat?: boolean;
  readonly nextObject?: string | null;
}

/** An entry as it is saved: on its way counts as arrived. */
export type SavedAction = {
  readonly key: string;
  readonly state: 'start' | 'end';
  readonly activationCount?: number;
  readonly currentLockValue?: number;
  readonly failedSkill?: number;
};

export class ActionRegistry {
  /** Reports the entries that differ after a change, in the order of saving. */
  onChanged: ((changed: readonly SavedAction[]) => void) | null = null;
  /** An entry sets out for its other end: what belongs to it moves. */
  readonly toggled = new Emitter<[ActionEntry]>();
  /** An entry was put into a state at once, from a save. */
  readonly restored = new Emitter<[ActionEntry]>();
  readonly #entries = new Map<string, ActionEntry>();
  #depth = 0;

  get(key: string): ActionEntry | undefined {
    return this.#entries.get(key);
  }

  get entries(): IterableIterator<ActionEntry> {
    return this.#entries.values();
  }

  addRelay(
    ns: string,
    positionKey: string,
    definition: RelayDefinition,
    aabb: Box | null = null,
    origin: Vec3 | null = null,
    modelIdNum: number | null = null,
  ): RelayEntry {
    const entry: RelayEntry = {
      key: `act:${ns}:${positionKey}`,
      ns,
      positionKey,
      kind: 'relay',
      modelIdNum,
      actionFlag: definition.actionFlag ?? ACTION_FLAG.None,
      index: definition.index,
      axisRaw: definition.axisRaw,
      isFlat: definition.isFlat === true,
      activationCount: 0,
      state: 'start',
      nextKey: definition.nextObject ?? null,
      triggerFlag: definition.triggerFlag ?? TRIGGER_FLAG.None,
      aabb,
      origin,
    };
    this.#entries.set(entry.key, entry);
    return entry;
  }

  addDoor(ns: string, positionKey: string, lock: number): DoorEntry {
    const entry: DoorEntry = {
      key: `door:${ns}:${positionKey}`,
      ns,
      positionKey,
      kind: 'door',
      state: 'start',
      currentLockValue: lock,
    };
    this.#entries.set(entry.key, entry);
    return entry;
  }

  /** Forgets what belongs to a part that is taken down. */
  removeAll(ns: string): void {
    for (const [key, entry] of this.#entries) if (entry.ns === ns) this.#entries.delete(key);
  }

  /** Sends a door or a moving thing to its other end. */
  toggle(entry: ActionEntry): void {
    this._changed(() => {
      entry.state = entry.state === 'start' || entry.state === 'backwards' ? 'forwards' : 'backwards';
      if (entry.kind === 'relay') entry.activationCount++;
    });
    this.toggled.emit(entry);
  }

  collectSaveData(): SavedAction[] {
    return [...this.#entries.values()].map(saved);
  }

  /** Runs a change and tells what it changed; changes within changes are told once, by the outermost. */
  _changed<T>(change: () => T): T {
    const before =
      this.onChanged && this.#depth === 0
        ? new Map(this.collectSaveData().map((entry) => [entry.key, JSON.stringify(entry)]))
        : null;
    this.#depth++;
    try {
      return change();
    } finally {
      this.#depth--;
      if (before) {
        const changed = this.collectSaveData().filter(
          (entry) => before.get(entry.key) !== JSON.stringify(entry),
        );
        if (changed.length > 0) this.onChanged?.(changed);
      }
    }
  }

  /** Puts entries into a saved state; keys and values that mean nothing here are passed over. */
  restore(raw: Json | undefined): void {
    if (!Array.isArray(raw)) return;
    for (const item of raw as readonly Json[]) {
      if (typeof item !== 'object' || item === null || Array.isArray(item)) continue;
      const record = item as Readonly<Record<string, Json>>;
      const entry = typeof record['key'] === 'string' ? this.#entries.get(record['key']) : undefined;
      if (!entry) continue;
      if (record['state'] === 'start' || record['state'] === 'end') entry.state = record['state'];
      const lock = record['currentLockValue'];
      const count = record['activationCount'];
      if (entry.kind === 'door' && typeof lock === 'number' && lock >= 0) entry.currentLockValue = lock;
      const failed = record['failedSkill'];
      if (entry.kind === 'door' && typeof failed === 'number') entry.failedSkill = failed;
      if (entry.kind === 'relay' && typeof count === 'number' && count >= 0) entry.activationCount = count;
      this.restored.emit(entry);
    }
  }
}

function saved(entry: ActionEntry): SavedAction {
  const state = entry.state === 'end' || entry.state === 'forwards' ? 'end' : 'start';
  return entry.kind === 'door'
    ? {
        key: entry.key,
        state,
        currentLockValue: entry.currentLockValue,
        ...(entry.failedSkill === undefined ? {} : { failedSkill: entry.failedSkill }),
      }
    : { key: entry.key, state, activationCount: entry.activationCount };
}
