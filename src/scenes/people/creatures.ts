/** Everyone who lives and moves in a scene besides the player: townsfolk, guards, foes, companions. */

import { Emitter } from '../../core/emitter';
import type { PositionHolder } from '../../core/floatingOrigin';
import type { MutableVec3, Vec3 } from '../../core/units';
import type { Living } from '../../life/towns/livingTown';
import type { Figure } from '../../render/types';
import type { Entity, SpellRecord } from '../../rules/entity';
import type { ItemRecord } from '../../rules/items/item';

/** Something of the player's has reached another player: a bow's arrow, drawn so far, or a spell. */
export type Rival = (by: ItemRecord | SpellRecord | null, draw: number) => void;

export interface Creature {
  readonly kind: 'walker' | 'guard' | 'foe' | 'companion';
  /** Between the feet. Whoever moves the creature moves this; its figure follows by itself. */
  readonly feet: MutableVec3;
  yaw: number;
  readonly radius: number;
  readonly height: number;
  /** Null until its picture has come. */
  figure: Figure | null;
  readonly entity: Entity | null;
  dead: boolean;
  /** Somebody of a town. */
  readonly living?: Living;
  /** A blow has landed on somebody who does not fight. */
  readonly struck?: (fatal: boolean) => void;
  /** Whoever is armed does not run: takes this body away, for the fighter who stands in its place from then on. */
  readonly takesArms?: () => void;
  /** Another player, while the two fight each other. */
  readonly rival?: Rival | undefined;
  /** Goes with the player from now on: takes this body away, for the one that walks beside them. */
  readonly comesAlong?: () => void;
  /** Has been pushed, and lets one by. */
  letsBy?: boolean;
  /** Where the picture stands, for those who move in steps of their own; else at the feet. */
  readonly shown?: Vec3;
  /** The solid thing underfoot, for those whom it takes along when it moves. */
  readonly groundKey?: string | null;
  carry?(dx: number, dy: number, dz: number): void;
  /** For whoever keeps more places than its feet: moves them all. */
  offsetOrigin?(dx: number, dz: number): void;
}

/** Frames between two looks at somebody whom the picture does not show. */
const STOOD_AFTER = 4;

export class Creatures implements PositionHolder {
  readonly added = new Emitter<[Creature]>();
  readonly removed = new Emitter<[Creature]>();
  readonly #all: Creature[] = [];
  /** Of them, by their place: whom the last picture did not show. */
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

  /** Stands the pictures where their owners are; once a frame. */
  showFigures(): void {
    this.#frame++;
    for (let place = 0; place < this.#all.length; place++) {
      if (this.#unseen[place] === 1 && (this.#frame + place) % STOOD_AFTER !== 0) continue;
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

  /** Those alive within a distance of a point on the ground. */
  near(point: Vec3, distance: number): Creature[] {
    return this.#all.filter(
      ({ dead, feet }) => !dead && Math.hypot(feet[0] - point[0], feet[2] - point[2]) <= distance,
    );
  }
}
