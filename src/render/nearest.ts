/**
 * Objects in view, nearest first. Reused in each frame without garbage: setting an array's `length` to 0 would free
 * its memory, and a float in an object's field would be allocated.
 */
export class Nearest<T> {
  count = 0;
  readonly #things: (T | undefined)[] = [];
  #distances = new Int32Array(32);
  #before = 0;

  /** Starts a new frame. Also drops references that are left from the frame before the last one. */
  clear(): void {
    if (this.#before > this.count) this.#things.fill(undefined, this.count, this.#before);
    this.#before = this.count;
    this.count = 0;
  }

  /** `distance` is in whole metres. */
  add(thing: T, distance: number): void {
    let at = this.count++;
    if (at === this.#distances.length) {
      const more = new Int32Array(at * 2);
      more.set(this.#distances);
      this.#distances = more;
    }
    for (; at > 0 && this.#distances[at - 1]! > distance; at--) {
      this.#things[at] = this.#things[at - 1];
      this.#distances[at] = this.#distances[at - 1]!;
    }
    this.#things[at] = thing;
    this.#distances[at] = distance;
  }

  at(place: number): T {
    return this.#things[place]!;
  }

  distanceAt(place: number): number {
    return this.#distances[place]!;
  }
}
