/**
 * What is in sight, nearest first. It is filled anew in each frame and leaves no garbage: lists that are emptied by their
 * length lose their room, and a number that is written into a field of an object is an object itself.
 */
export class Nearest<T> {
  count = 0;
  readonly #things: (T | undefined)[] = [];
  #distances = new Int32Array(32);
  #before = 0;

  /** What the frame before showed and the last one did not is let go of. */
  clear(): void {
    if (this.#before > this.count) this.#things.fill(undefined, this.count, this.#before);
    this.#before = this.count;
    this.count = 0;
  }

  /** Distances are whole metres. */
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
