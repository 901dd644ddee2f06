/** The basis of a scene: rendering, collisions, and the lists of objects and creatures. */

import type { FloatingOrigin, PositionHolder } from '../core/floatingOrigin';
import type { MapPixel, Vec3 } from '../core/units';
import type { SolidWorld } from '../physics/solidWorld';
import type { PlayerMotor } from '../player/playerMotor';
import type { Seat } from '../player/sitter';
import type { DoorLock, LockWork } from '../rules/character/locks';
import { ActionRegistry, type DoorEntry } from './actions/actionRegistry';
import { Creatures } from './people/creatures';
import type { SceneArt } from './sceneArt';
import { Things } from './things';

export type TrapKind = 'darts' | 'fire';

/** What scenes need from the world. Each feature provides its own part. */
export interface SceneServices {
  /** Plays a sound at a position; it can be heard up to `reach` metres away. */
  playAt(sound: number, position: Vec3, volume?: number, reach?: number): void;
  /** Takes health from the player and shows the trap's effect. */
  harmPlayer(points: number, by: TrapKind): void;
  /** Shows a text of the data folder. */
  showText(id: number): void;
  /** The player tries to open a locked door. Returns whether it is open now. */
  tryLock(lock: DoorLock, work: LockWork): boolean;
  /** Text on a locked door. */
  lockName(lock: DoorLock): string;
  climbLadder(end: Vec3): void;
  sitDown(seat: Seat): void;
  /** Shows the notice board of the current location. */
  readNotices(): void;
  /** Where the roads from a map pixel lead. */
  readSignpost(pixel: MapPixel): string;
  /** Prays at a shrine outdoors. */
  pray(): void;
  /** Starts a game at a card table. */
  playCards(table: Vec3): void;
}

/** A door as foes use it. */
export interface StageDoor {
  readonly entry: DoorEntry;
  readonly position: Vec3;
  /** Opens or closes it with its sound. */
  toggle(): void;
}

/** A body that moves with the lift or deck that it stands on. */
export interface CarriedBody {
  readonly feet: Vec3;
  carry(dx: number, dy: number, dz: number): void;
}

export class Stage implements PositionHolder {
  /** By the collider key of the door. */
  readonly doors = new Map<string, StageDoor>();
  readonly things = new Things();
  readonly creatures = new Creatures();
  readonly registry = new ActionRegistry();
  readonly #carried: CarriedBody[] = [];
  readonly #leave: () => void;

  constructor(
    readonly art: SceneArt,
    readonly collider: SolidWorld,
    readonly body: PlayerMotor,
    readonly services: SceneServices,
    origin: FloatingOrigin,
  ) {
    this.#leave = origin.register(this);
  }

  offsetOrigin(dx: number, dz: number): void {
    this.collider.offsetOrigin(dx, dz);
    this.things.offsetOrigin(dx, dz);
    this.creatures.offsetOrigin(dx, dz);
  }

  /**
   * Bodies that stand on an object or one of its parts, or have just jumped there. The list is reused by the next call.
   */
  standingOn(key: string): readonly CarriedBody[] {
    const carried = this.#carried;
    carried.length = 0;
    const { grounded, levitating, groundKey } = this.body;
    if ((grounded || !levitating) && isOn(groundKey, key)) carried.push(this.body);
    for (const creature of this.creatures.all)
      if (creature.carry && isOn(creature.groundKey, key)) carried.push(creature as CarriedBody);
    return carried;
  }

  /** Ends the stage. Everything that was added to it must be released before. */
  close(): void {
    this.#leave();
  }
}

/** Whether a collider key belongs to an object or one of its parts (`boat:1/4`). */
export const isOn = (met: string | null | undefined, key: string): boolean =>
  met?.startsWith(key) === true && (met.length === key.length || met[key.length] === '/');
