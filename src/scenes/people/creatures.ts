/** All living beings of a scene except the player: townspeople, guards, foes, companions. */

import { Emitter } from '../../core/emitter';
import type { PositionHolder } from '../../core/floatingOrigin';
import type { MutableVec3, Vec3 } from '../../core/units';
import type { Living } from '../../life/towns/livingTown';
import type { Figure } from '../../render/types';
import type { Entity, SpellRecord } from '../../rules/entity';
import type { ItemRecord } from '../../rules/items/item';

/** The player has hit another player with an arrow (`draw` is how far the bow was drawn) or a spell. */
export type Rival = (by: ItemRecord | SpellRecord | null, draw: number) => void;

export interface Creature {
  readonly kind: 'walker' | 'guard' | 'foe' | 'companion';
  /** Position on the ground. The owner changes it, and the figure follows automatically. */
  readonly feet: MutableVec3;
  yaw: number;
  readonly radius: number;
  readonly height: number;
  /** Null until its textures are loaded. */
  figure: Figure | null;
  readonly entity: Entity | null;
  dead: boolean;
  /** Set for residents of a town. */
  readonly living?: Living;
  /** Called when somebody who does not fight is hit. */
  readonly struck?: (fatal: boolean) => void;
  readonly isAsleep?: boolean;
  /** For armed people: removes this body, which the caller replaces by a fighter. */
  readonly takesArms?: () => void;
  /** Set for another player while the two are fighting. */
  readonly rival?: Rival | undefined;
  /** Removes this body, which the caller replaces by a companion. */
  readonly comesAlong?: () => void;
  /** Does not block the way, because it was pushed aside. */
  letsBy?: boolean;
  /** Position for rendering, for creatures that move in fixed steps; otherwise `feet`. */
  readonly shown?: Vec3;
  /** Key of the object underfoot, for creatures that it carries when it moves. */
  readonly groundKey?: string | null;
  carry?(dx: number, dy: number, dz: number): void;
  /** For creatures with more positions than `feet`: shifts all of them. */
  offsetOrigin?(dx: number, dz: number): void;
}

/** Frames between two updates of a figure that is not visible. */
const HIDDEN_UPDATE_FRAMES = 4;
/** Metres between a person's place and the feet of their figure. */
const SAME_PLACE_M = 0.1;

export class Creatures implements PositionHolder {
  readonly added = new Emitter<[Creature]>();
  readonly removed = new Emitter<[Creature]>();
  readonly #all: Creature[] = [];
  /** For each index in `#all`: 1 if the figure was not visible in the last frame. */
  #unseen = new Uint8Array(256);
  #frame = 0;

  get all(): readonly Creature[] {
    return this.#all;
  }

  add(creature: Creature): void {
    if (this.#all.push(creature) > this.#unseen.length)
      this.#unseen = new Uint8Array(this.#unseen.length * 2);
    this.added.emit(creature);
  }

  remove(creature: Creature): void {
    const at = this.#all.indexOf(creature);
    if (at < 0) return;
    this.#all.splice(at, 1);
    this.#unseen.fill(0);
    this.removed.emit(creature);
  }

  offsetOrigin(dx: number, dz: number): void {
    for (const creature of this.#all) {
      if (creature.offsetOrigin) {
        creature.offsetOrigin(dx, dz);
        continue;
      }
      const { feet } = creature;
      feet[0] += dx;
      feet[2] += dz;
    }
  }

  /** Moves the figures to their owners. Called once per frame. */
  showFigures(): void {
    this.#frame++;
    for (let place = 0; place < this.#all.length; place++) {
      if (this.#unseen[place] === 1 && (this.#frame + place) % HIDDEN_UPDATE_FRAMES !== 0) continue;
      const { feet, shown, yaw, figure } = this.#all[place]!;
      if (!figure) continue;
      this.#unseen[place] = Number(!figure.inSight);
      const at = shown ?? feet;
      figure.position[0] = at[0];
      figure.position[1] = at[1];
      figure.position[2] = at[2];
      if (figure.yaw !== yaw) figure.yaw = yaw;
    }
  }

  /**
   * Stops the person at `place` and turns them to a point at once: a window that pauses the game may open before they
   * could do so. People on seats stay as they are.
   */
  turnTo([x, , z]: Vec3, place: Vec3): void {
    for (const creature of this.near(place, SAME_PLACE_M)) {
      const { feet, figure } = creature;
      if (!figure || figure.pose === 'sit') continue;
      figure.pose = 'stand';
      creature.yaw = Math.atan2(x - feet[0], z - feet[2]);
    }
  }

  /** Living creatures within a distance of a point. */
  near(point: Vec3, distance: number): Creature[] {
    return this.#all.filter(
      ({ dead, feet }) => !dead && Math.hypot(feet[0] - point[0], feet[2] - point[2]) <= distance,
    );
  }
}
