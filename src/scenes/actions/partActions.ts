/** Connects the levers, pressure plates and doors of one part of a scene with the actions in its data. */

import type { SceneAction } from '../../assets/records';
import { SOUND } from '../../core/codes/sounds';
import type { MutableVec3, Vec3 } from '../../core/units';
import type { LockWork } from '../../rules/character/locks';
import { t } from '../../text/textManager';
import type { Stage } from '../stage';
import { USE_REACH } from '../things';
import {
  ACTION_FLAG,
  type ActionEntry,
  type ActionFlag,
  type DoorEntry,
  type RelayEntry,
  TRIGGER_FLAG,
  type TriggerFlag,
} from './actionRegistry';
import type { MovingPart } from './movingPart';

const FLAGS: Readonly<Record<SceneAction['kind'], ActionFlag>> = {
  none: ACTION_FLAG.None,
  move: ACTION_FLAG.Translation,
  turn: ACTION_FLAG.Rotation,
  door: ACTION_FLAG.OpenDoor,
  teleport: ACTION_FLAG.Teleport,
  harm: ACTION_FLAG.Hurt,
  text: ACTION_FLAG.ShowText,
  sound: ACTION_FLAG.PlaySound,
};
const TRIGGERS: Readonly<Record<SceneAction['trigger'], TriggerFlag>> = {
  use: TRIGGER_FLAG.Use,
  step: TRIGGER_FLAG.Step,
  strike: TRIGGER_FLAG.Strike,
  chain: TRIGGER_FLAG.Chain,
};

/**
 * An entry holds the saved state, its part the model that follows it.
 */
interface Worked {
  readonly entry: ActionEntry;
  readonly part: MovingPart;
}

/**
 * The registry holds the state and the parts follow it: toggling an entry sets the target of its
 * part through an event, and `update` moves the part there and settles the state. Actions are
 * known by their index in the data, which the constructor registers first, so that models and
 * doors can refer to them afterwards.
 */
export class PartActions {
  readonly #relays: readonly RelayEntry[];
  /** Doors and moving models by the action that moves them. */
  readonly #obeying = new Map<number, Worked[]>();
  /**
   * Finds the part for an entry in registry events, and lists what `update` moves. Doors are here
   * with or without an action.
   */
  readonly #worked = new Map<ActionEntry, MovingPart>();
  /** `pressed` is undefined until the first update: a player who arrives on a plate does not press it. */
  readonly #plates: { readonly part: MovingPart; readonly action: number; pressed?: boolean }[] = [];
  readonly #undo: (() => void)[] = [];

  /** `toScene` converts a point of the part to scene coordinates. */
  constructor(
    private readonly stage: Stage,
    private readonly ns: string,
    private readonly actions: readonly SceneAction[],
    private readonly toScene: (point: Vec3) => MutableVec3,
  ) {
    // Relays keep the order of the data, so one index fits `actions`, `#relays` and the key. In
    // part `hall`, a `next` of 2 becomes `act:hall:2`, and a negative one ends the chain.
    this.#relays = actions.map(({ kind, trigger, next }, index) =>
      stage.registry.addRelay(ns, String(index), {
        actionFlag: FLAGS[kind],
        triggerFlag: TRIGGERS[trigger],
        index,
        nextObject: next < 0 ? null : `act:${ns}:${next}`,
      }),
    );
    // The registry also reports entries of other parts; these are not in `#worked` and are passed
    // over.
    this.#undo.push(
      stage.registry.toggled.on((entry) => {
        const part = this.#worked.get(entry);
        // The state has already changed when the event comes, so `forwards` means that the part
        // now has to go to its end.
        if (part) part.target = entry.state === 'forwards' ? 1 : 0;
      }),
      stage.registry.restored.on((entry) => this.#worked.get(entry)?.jumpTo(entry.state === 'end' ? 1 : 0)),
    );
  }

  addModel(part: MovingPart, action: number): void {
    const entry = this.#relays[action]!;
    // The array is shared, not copied: when the part's origin is offset, the registry measures
    // reach from the new position.
    entry.position = part.position;
    this.#obey(action, { entry, part });
    const { kind, trigger } = this.actions[action]!;
    const isText = kind === 'text';
    if (trigger === 'step') this.#plates.push({ part, action });
    // Only `use` needs something to click on. Plates are checked in `update`, blows arrive through
    // `strike`, and chained actions through `run`.
    if (trigger !== 'use') return;
    this.#undo.push(
      this.stage.things.add({
        kind: isText ? 'sign' : 'lever',
        position: [...part.position],
        radius: 0.3,
        height: 0.4,
        solid: part.key,
        reach: USE_REACH,
        name: () => t(isText ? 'world.look.inscription' : 'world.look.lever'),
        use: () => this.run(action),
      }),
    );
  }

  addDoor(part: MovingPart, place: string, lock: number, action: number | undefined): void {
    const entry = this.stage.registry.addDoor(this.ns, place, lock);
    entry.position = part.position;
    if (action === undefined) this.#worked.set(entry, part);
    else {
      // Lets the registry find the door from its action, and the action from a blow against the
      // door.
      entry.movedBy = this.#relays[action]!.key;
      this.#obey(action, { entry, part });
    }
    const { doors } = this.stage;
    // This `toggle` swings the door without asking for its lock; using the door goes through
    // `#useDoor`.
    doors.set(part.key, { entry, position: part.position, toggle: () => this.#swing(entry, part) });
    this.#undo.push(
      () => doors.delete(part.key),
      this.stage.things.add({
        kind: 'door',
        position: [...part.position],
        radius: 0.6,
        height: 2,
        solid: part.key,
        reach: USE_REACH,
        // Evaluated at each call, so the name changes as soon as the lock is open, at value 0.
        name: () => (entry.currentLockValue > 0 ? this.stage.services.lockName(entry) : t('world.look.door')),
        use: () => this.#useDoor(entry, part),
        workLock: (work) => this.#workLock(entry, part, work),
      }),
    );
  }

  #obey(action: number, worked: Worked): void {
    this.#worked.set(worked.entry, worked.part);
    const others = this.#obeying.get(action);
    if (others) others.push(worked);
    else this.#obeying.set(action, [worked]);
  }

  #useDoor(entry: DoorEntry, part: MovingPart): void {
    // The lock matters only while the door is fully shut. A door that stands open or is still
    // moving can be swung even if its lock value is above 0.
    if (entry.currentLockValue > 0 && part.share === 0) this.#workLock(entry, part, { by: 'picks' });
    else this.#swing(entry, part);
  }

  /** A locking spell closes an open door first. A door whose lock is opened swings open. */
  #workLock(entry: DoorEntry, part: MovingPart, work: LockWork): void {
    const { services, registry } = this.stage;
    const locks = work.by === 'locking';
    // Locking needs a door that is shut or closing, so one that is open or opening is swung back
    // first, and then locked. Any other work on a door without a lock ends here.
    if (locks ? part.target > 0 : entry.currentLockValue === 0) {
      if (locks) this.#swing(entry, part);
      else return;
    }
    // Run inside `_changed` so that what the attempt changes in the entry is reported for saving,
    // even if the door stays shut.
    const opens = registry._changed(() => services.tryLock(entry, work));
    if (opens) this.#swing(entry, part);
    else if (!locks) services.playAt(SOUND.DoorLocked, part.position);
  }

  #swing(entry: ActionEntry, part: MovingPart): void {
    // The sound is chosen before toggling, while the target still shows which end the door is
    // leaving.
    this.stage.services.playAt(part.target === 0 ? SOUND.DoorOpen : SOUND.DoorClose, part.position);
    this.stage.registry.toggle(entry);
  }

  /** Runs an action and the chain that follows it. Each action runs at most once, so that a loop ends. */
  run(index: number): void {
    const done = new Set<number>();
    // One `_changed` around the whole chain makes a single report of all entries that differ.
    this.stage.registry._changed(() => {
      // With actions 0 and 1 naming each other as next, a start at 0 runs 0, then 1, and stops as
      // 0 is already done.
      for (let at = index; at >= 0 && !done.has(at); at = this.actions[at]!.next) {
        done.add(at);
        this.#do(at);
      }
    });
  }

  #do(index: number): void {
    const { services, registry, body } = this.stage;
    const action = this.actions[index]!;
    const obeying = this.#obeying.get(index) ?? [];
    // The sound comes from the first thing that the action moves, or from the player if it moves
    // nothing. A sound of 0 is silent.
    if (action.sound > 0) services.playAt(action.sound, obeying[0]?.part.position ?? body.pos);
    switch (action.kind) {
      case 'none':
      case 'sound':
        break;
      case 'move':
      case 'turn':
        for (const { entry } of obeying) registry.toggle(entry);
        // Leaves before the count at the end, because `toggle` has already counted the relay.
        return;
      case 'door':
        for (const { entry, part } of obeying) {
          // The action opens the lock as well, so the door can be used by hand afterwards.
          if (entry.kind === 'door') entry.currentLockValue = 0;
          this.#swing(entry, part);
        }
        break;
      case 'teleport':
        // The target is given in coordinates of the part, not of the scene.
        body.place(this.toScene(action.by));
        break;
      case 'harm':
        // A floor that hurts when stepped on is fire; harm triggered by another action comes from darts.
        services.harmPlayer(action.value, action.trigger === 'step' ? 'fire' : 'darts');
        break;
      case 'text':
        services.showText(action.value);
        break;
    }
    // The count is part of the saved form, so even an action that moves nothing is reported as
    // changed.
    this.#relays[index]!.activationCount++;
  }

  /** Updates moving models, and pressure plates under the player's feet. */
  update(seconds: number): void {
    const { body } = this.stage;
    for (const [entry, part] of this.#worked) {
      // True only in the step of arrival, when `forwards` becomes `end` or `backwards` becomes
      // `start`. This needs no report: the saved form already counts a movement as finished.
      if (part.update(seconds, this.stage)) entry.state = part.share === 1 ? 'end' : 'start';
    }
    for (const plate of this.#plates) {
      const pressed = body.grounded && body.groundKey === plate.part.key;
      // Compares with false because undefined must not count as released. Staying on the plate
      // does not run the action again.
      if (pressed && plate.pressed === false) this.run(plate.action);
      plate.pressed = pressed;
    }
  }

  /** A blow or missile has hit an object with this key. */
  strike(key: string): void {
    for (const [action, worked] of this.#obeying) {
      // `some` runs an action once, even if several of its parts have the key that was hit.
      if (this.actions[action]!.trigger === 'strike' && worked.some(({ part }) => part.key === key)) {
        this.run(action);
      }
    }
  }

  /** Opens or closes all doors that no action controls: at once or with a movement. */
  setDoors(open: boolean, atOnce: boolean): void {
    for (const [entry, part] of this.#worked) {
      // Compares the target, not the position, so a door already on its way to the wanted end is
      // left alone.
      if (entry.kind !== 'door' || (part.target === 1) === open) continue;
      if (atOnce) {
        // `jumpTo` moves only the part, so the state is set here. This way plays no sound and
        // emits no event, unlike a swing.
        entry.state = open ? 'end' : 'start';
        part.jumpTo(open ? 1 : 0);
      } else this.#swing(entry, part);
    }
  }

  release(): void {
    // Removes the listeners, things and doors first, so nothing can call into this part once its
    // entries are gone.
    for (const undo of this.#undo) undo();
    this.stage.registry.removeAll(this.ns);
  }
}
