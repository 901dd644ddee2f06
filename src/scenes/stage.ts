/** What a scene is built on: the picture, the solid world, and the lists of all that one meets there. */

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

/** What scenes ask of whoever runs the world; each feature answers for its own part. */
export interface SceneServices {
  /** A sound in space, heard as far as `reach` metres. */
  playAt(sound: number, position: Vec3, volume?: number, reach?: number): void;
  /** Takes health from the player, and shows by what. */
  harmPlayer(points: number, by: TrapKind): void;
  /** Shows the numbered text of the data folder. */
  showText(id: number): void;
  /** The player goes at a locked door; answers whether it is open now. */
  tryLock(lock: DoorLock, work: LockWork): boolean;
  /** What the player reads on a locked door. */
  lockName(lock: DoorLock): string;
  climbLadder(end: Vec3): void;
  sitDown(seat: Seat): void;
  /** Shows what hangs on the boards of the place at hand. */
  readNotices(): void;
  /** Where the ways lead that meet on a map pixel. */
  readSignpost(pixel: MapPixel): string;
  /** At a shrine in the open. */
  pray(): void;
  /** Deals at the card table that stands there. */
  playCards(table: Vec3): void;
}

/** A door as those see it who come by themselves. */
export interface StageDoor {
  readonly entry: DoorEntry;
  readonly position: Vec3;
  /** Opens or closes it, for all to hear. */
  toggle(): void;
}

/** Whoever goes along with the lift or deck that they stand on. */
export interface CarriedBody {
  readonly feet: Vec3;
  carry(dx: number, dy: number, dz: number): void;
}

export class Stage implements PositionHolder {
  /** By the key of their leaf in the collider. */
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

  /** Everybody who stands on a solid thing, or on what stands on it. The list is valid until the next call. */
  standingOn(key: string): readonly CarriedBody[] {
    const carried = this.#carried;
    carried.length = 0;
    if (isOn(this.body.groundKey, key)) carried.push(this.body);
    for (const creature of this.creatures.all)
      if (creature.carry && isOn(creature.groundKey, key)) carried.push(creature as CarriedBody);
    return carried;
  }

  /** Ends the stage; whoever put something up takes it down first. */
  close(): void {
    this.#leave();
  }
}

/** Whether a key that feet or a ray have met is that of a thing, or of a part of it (`boat:1/4`). */
export const isOn = (met: string | null | undefined, key: string): boolean =>
  met?.startsWith(key) === true && (met.length === key.length || met[key.length] === '/');
