/** One foe on stage: its rules, its mind, and the picture that shows what it is up to. */

import type { Fighter, Leader } from '../../combat/battlefield';
import type { EnemyAI } from '../../combat/foes/enemyAI';
import type { MutableVec3 } from '../../core/units';
import type { Figure } from '../../render/types';
import type { Entity } from '../../rules/entity';
import type { ItemRecord } from '../../rules/items/item';
import { concealedOpacity, concealmentVisual, PLAIN } from '../../rules/magic/concealment';
import type { Creature } from '../people/creatures';
import type { ItemPile } from './itemPiles';

/** Seconds that a foe reddens under a blow. */
const FLASH = 0.16;

export class Foe implements Creature {
  readonly kind = 'foe';
  dead = false;
  /** It has given up and may be killed or spared. */
  yielded = false;
  pile: ItemPile | null = null;
  hurtBy: Fighter | null = null;
  /** Whom it follows while it has nobody to fight. */
  leader: Leader | null = null;
  /** Game minute of its death. */
  _diedAt: number | null = null;
  /** Names it in saves of its scene. */
  readonly key: string;
  #flash = 0;
  #seconds = 0;
  readonly #phase = Math.random() * Math.PI * 2;
  #hitAt = Number.NEGATIVE_INFINITY;

  constructor(
    readonly ai: EnemyAI,
    readonly figure: Figure | null,
    /** What lies with its remains. */
    readonly loot: ItemRecord[],
  ) {
    this.key = ai.key;
  }

  get entity(): Entity {
    return this.ai.entity;
  }

  get feet(): MutableVec3 {
    return this.ai.feet;
  }

  get shown(): MutableVec3 {
    return this.ai.shown;
  }

  get yaw(): number {
    return this.ai.yaw;
  }

  set yaw(yaw: number) {
    this.ai.yaw = yaw;
  }

  get radius(): number {
    return this.ai.radius;
  }

  get height(): number {
    return this.ai.height;
  }

  offsetOrigin(dx: number, dy: number, dz: number): void {
    this.ai.offsetOrigin(dx, dy, dz);
  }

  /** It lives again, with all its health and nothing on its mind. */
  rise(): void {
    this.dead = false;
    this.yielded = false;
    this.pile = null;
    this.hurtBy = null;
    this._diedAt = null;
    this.loot.length = 0;
    this.entity.health = this.entity.maxHealth;
  }

  flash(): void {
    this.#flash = FLASH;
    this.#hitAt = this.#seconds;
  }

  /** Chooses the picture of this moment. */
  show(seconds: number): void {
    const { figure, ai } = this;
    if (!figure) return;
    this.#flash = Math.max(0, this.#flash - seconds);
    const red = this.#flash > 0 ? 0.45 : 1;
    figure.tint[1] = red;
    figure.tint[2] = red;
    this.#seconds += seconds;
    const look = this.dead
      ? PLAIN
      : concealmentVisual(
          { entity: this.entity, hitAt: this.#hitAt, phase: this.#phase },
          true,
          this.#seconds,
        );
    figure.opacity = concealedOpacity(look);
    if (this.dead) {
      figure.pose = 'dead';
      figure.poseTime = 0;
    } else if (ai.attack.busy) {
      figure.pose = 'strike';
      figure.poseTime = ai.attack.pictureTime;
    } else if (ai.caster.busy) {
      figure.pose = 'strike';
      figure.poseTime = ai.caster.pictureTime;
    } else if (ai.hurtTime > 0 || (this.yielded && !ai.moving)) {
      figure.pose = 'hurt';
      figure.poseTime = 0;
    } else {
      figure.pose = ai.moving || ai.flies ? 'walk' : 'stand';
      figure.poseTime = null;
    }
  }
}
