/** Doors, levers and other actions of a scene: their state, saving, and events for changes. */

import { vec3 } from 'gl-matrix';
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

/** `forwards` and `backwards` are the movements between the two ends. */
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
  /** Position in the scene of the door or model that it moves; null for an action without one. */
  position: Vec3 | null;
}

export interface DoorEntry extends Entry, DoorLock {
  readonly kind: 'door';
  /** The lock that it was built with. */
  readonly firstLock: number;
  /** Key of the action that also moves the door. */
  movedBy: string | null;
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

/** An entry as saved. A movement counts as finished. */
export type SavedAction = {
  readonly key: string;
  readonly state: 'start' | 'end';
  readonly activationCount?: number;
  readonly currentLockValue?: number;
  readonly failedSkill?: number;
};

export class ActionRegistry {
  /** Called after a change with the entries that differ, in their saved form. */
  onChanged: ((changed: readonly SavedAction[]) => void) | null = null;
  /** An entry starts moving to its other end. */
  readonly toggled = new Emitter<[ActionEntry]>();
  /** An entry was set to a state from a save, without movement. */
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
      position: null,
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
      position: null,
      movedBy: null,
      firstLock: lock,
      currentLockValue: lock,
    };
    this.#entries.set(entry.key, entry);
    return entry;
  }

  /** Keys of all that a player at this position can change: what is in reach, and what its actions set off. */
  changeableFrom(feet: Vec3, reach: number): ReadonlySet<string> {
    const keys = new Set<string>();
    const addChain = (first: string | null) => {
      for (let key = first; key !== null && !keys.has(key); ) {
        keys.add(key);
        const entry = this.#entries.get(key);
        key = entry?.kind === 'relay' ? entry.nextKey : null;
      }
    };
    for (const { key, position } of this.#entries.values())
      if (position && vec3.distance(position, feet) <= reach) addChain(key);
    for (const entry of this.#entries.values()) {
      if (entry.kind !== 'door' || entry.movedBy === null) continue;
      const action = this.#entries.get(entry.movedBy);
      // A blow against the door runs its action.
      if (keys.has(entry.key) && action?.kind === 'relay' && action.triggerFlag === TRIGGER_FLAG.Strike)
        addChain(action.key);
    }
    for (const entry of this.#entries.values())
      if (entry.kind === 'door' && entry.movedBy !== null && keys.has(entry.movedBy)) keys.add(entry.key);
    return keys;
  }

  /** Removes all entries of a part when it is released. */
  removeAll(ns: string): void {
    for (const [key, entry] of this.#entries) if (entry.ns === ns) this.#entries.delete(key);
  }

  /** Moves a door or another object to its other end. */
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

  /** Entries that are not as they were at first. */
  get moved(): readonly SavedAction[] {
    const isAsBuilt = (entry: ActionEntry) =>
      !isAtEnd(entry) && (entry.kind === 'relay' || entry.currentLockValue === entry.firstLock);
    return [...this.#entries.values()].filter((entry) => !isAsBuilt(entry)).map(saved);
  }

  /** Runs a change and reports what it changed. Nested changes are reported once, by the outermost call. */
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

  /** Restores saved states. Unknown keys and invalid values are ignored. */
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

/** Also while it still moves there. */
export const isAtEnd = ({ state }: Pick<Entry, 'state'>): boolean => state === 'end' || state === 'forwards';

function saved(entry: ActionEntry): SavedAction {
  const state = isAtEnd(entry) ? 'end' : 'start';
  return entry.kind === 'door'
    ? {
        key: entry.key,
        state,
        currentLockValue: entry.currentLockValue,
        ...(entry.failedSkill === undefined ? {} : { failedSkill: entry.failedSkill }),
      }
    : { key: entry.key, state, activationCount: entry.activationCount };
}
