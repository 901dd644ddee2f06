/**
 * Objects that never move, each with a bounding box. The boxes are in one array, so that a frame can check all of
 * them quickly and touches only the objects in view.
 */

import type { MutableVec3, Vec3 } from '../core/units';
import { Nearest } from './nearest';
import type { Standing } from './types';
import { BOX_NUMBERS, type View } from './view';

const ORIGIN: Vec3 = [0, 0, 0];

/** Changing `visible` makes the next frame search again. */
export abstract class CullableObject implements Standing {
  readonly origin: MutableVec3;
  /** The set that contains it; null until it is added. */
  cullingSet: { invalidate(): void } | null = null;
  #isVisible = true;

  constructor(origin: Vec3) {
    this.origin = [...origin];
  }

  abstract release(): void;

  get visible(): boolean {
    return this.#isVisible;
  }

  set visible(isVisible: boolean) {
    if (isVisible !== this.#isVisible) this.cullingSet?.invalidate();
    this.#isVisible = isVisible;
  }
}

export class CullingSet<Thing extends CullableObject> {
  /** Objects in view, sorted by distance on the map or in the air. Valid until the next `find`. */
  readonly inSight = new Nearest<Thing>();
  readonly #things: Thing[] = [];
  readonly #isLevel: boolean;
  #boxes = new Float32Array(32 * BOX_NUMBERS);
  /** `version` of the view that `inSight` was found for. */
  #viewVersion = 0;

  constructor(isLevel: boolean) {
    this.#isLevel = isLevel;
  }

  [Symbol.iterator](): Iterator<Thing> {
    return this.#things[Symbol.iterator]();
  }

  /** `box` counts from the object's origin. */
  add(thing: Thing, box: ArrayLike<number>): void {
    thing.cullingSet = this;
    this.invalidate();
    const first = this.#things.push(thing) * BOX_NUMBERS - BOX_NUMBERS;
    if (first === this.#boxes.length) {
      const more = new Float32Array(first * 2);
      more.set(this.#boxes);
      this.#boxes = more;
    }
    for (let number = 0; number < BOX_NUMBERS; number++) {
      this.#boxes[first + number] = box[number]! + thing.origin[number % 3]!;
    }
  }

  /** Returns false, with a warning, if it was released before. */
  delete(thing: Thing): boolean {
    const at = this.#things.indexOf(thing);
    if (at < 0) {
      console.warn('[renderer] something was released twice', thing);
      return false;
    }
    this.invalidate();
    const last = this.#things.pop()!;
    if (last === thing) return true;
    this.#things[at] = last;
    const end = this.#things.length * BOX_NUMBERS;
    this.#boxes.copyWithin(at * BOX_NUMBERS, end, end + BOX_NUMBERS);
    return true;
  }

  offsetOrigin(dx: number, dz: number): void {
    this.invalidate();
    const shift = [dx, 0, dz];
    for (const { origin } of this.#things) {
      origin[0] += dx;
      origin[2] += dz;
    }
    for (let number = 0; number < this.#things.length * BOX_NUMBERS; number++) {
      this.#boxes[number]! += shift[number % 3]!;
    }
  }

  /** Makes the next `find` search again, even if the view rests. */
  invalidate(): void {
    this.#viewVersion = 0;
  }

  /**
   * Updates `inSight`. Returns false if the last result is still valid: it holds until the eye leaves the wide view.
   */
  find({ wide, version }: View): boolean {
    if (version === this.#viewVersion) return false;
    this.#viewVersion = version;
    const { inSight } = this;
    inSight.clear();
    const boxes = this.#boxes;
    const end = this.#things.length;
    for (
      let at = wide.nextInSight(boxes, 0, end, ORIGIN);
      at < end;
      at = wide.nextInSight(boxes, at + 1, end, ORIGIN)
    ) {
      const thing = this.#things[at]!;
      if (!thing.visible) continue;
      const first = at * BOX_NUMBERS;
      const distance = this.#isLevel
        ? wide.levelDistanceToBox(boxes, ORIGIN, first)
        : wide.distanceToBox(boxes, ORIGIN, first);
      inSight.add(thing, distance);
    }
    return true;
  }
}
