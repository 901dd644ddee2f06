/**
 * Things that stand for good, each in a box. The boxes lie side by side, so that a frame looks through all of them in one
 * go and touches only the things that it shows.
 */

import type { Vec3 } from '../core/units';
import type { Nearest } from './nearest';
import type { Standing } from './types';
import { BOX_NUMBERS, type View } from './view';

const ORIGIN: Vec3 = [0, 0, 0];

export class Standings<Thing extends Standing> {
  readonly #things: Thing[] = [];
  #boxes = new Float32Array(32 * BOX_NUMBERS);

  [Symbol.iterator](): Iterator<Thing> {
    return this.#things[Symbol.iterator]();
  }

  /** `box` counts from the thing's origin. */
  add(thing: Thing, box: ArrayLike<number>): void {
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

  /** Whether it stood among them. */
  delete(thing: Thing): boolean {
    const at = this.#things.indexOf(thing);
    if (at < 0) return false;
    const last = this.#things.pop()!;
    if (last === thing) return true;
    this.#things[at] = last;
    const end = this.#things.length * BOX_NUMBERS;
    this.#boxes.copyWithin(at * BOX_NUMBERS, end, end + BOX_NUMBERS);
    return true;
  }

  offsetOrigin(dx: number, dy: number, dz: number): void {
    const shift = [dx, dy, dz];
    for (const { origin } of this.#things) {
      origin[0] += dx;
      origin[1] += dy;
      origin[2] += dz;
    }
    for (let number = 0; number < this.#things.length * BOX_NUMBERS; number++) {
      this.#boxes[number]! += shift[number % 3]!;
    }
  }

  /** Those that the view shows, by their distance on the map or through the air. */
  find(view: View, inSight: Nearest<Thing>, isLevel: boolean): void {
    inSight.clear();
    const boxes = this.#boxes;
    const end = this.#things.length;
    for (
      let at = view.nextInSight(boxes, 0, end, ORIGIN);
      at < end;
      at = view.nextInSight(boxes, at + 1, end, ORIGIN)
    ) {
      const thing = this.#things[at]!;
      if (!thing.visible) continue;
      const first = at * BOX_NUMBERS;
      inSight.add(
        thing,
        isLevel ? view.levelDistanceToBox(boxes, ORIGIN, first) : view.distanceToBox(boxes, ORIGIN, first),
      );
    }
  }
}
