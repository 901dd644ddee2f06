/**
 * Ranges of one index buffer that are drawn together, in the order in which they were added. Reused, so that it
 * leaves no garbage.
 */
export class DrawList {
  length = 0;
  /** Indices of all ranges. */
  indexCount = 0;
  counts = new Int32Array(16);
  /** Start of each range in bytes. Indices have 32 bits. */
  offsets = new Int32Array(16);

  clear(): void {
    this.length = 0;
    this.indexCount = 0;
  }

  /** Merges the range with the last one if it begins where that ends. */
  add(first: number, count: number): void {
    if (count === 0) return;
    this.indexCount += count;
    const last = this.length - 1;
    if (last >= 0 && this.offsets[last]! + this.counts[last]! * 4 === first * 4) {
      this.counts[last]! += count;
      return;
    }
    if (this.length === this.counts.length) this.#grow();
    this.offsets[this.length] = first * 4;
    this.counts[this.length] = count;
    this.length++;
  }

  #grow(): void {
    const { offsets, counts } = this;
    this.offsets = new Int32Array(this.length * 2);
    this.counts = new Int32Array(this.length * 2);
    this.offsets.set(offsets);
    this.counts.set(counts);
  }
}

/** Ranges of one index buffer, each drawn for its own number of instances. */
export class InstancedDrawList {
  length = 0;
  /** Indices of all instances of all ranges. */
  indexCount = 0;
  readonly counts: Int32Array;
  /** Start of each range in bytes. Indices have 32 bits. */
  readonly offsets: Int32Array;
  readonly instances: Int32Array;

  constructor(most: number) {
    this.counts = new Int32Array(most);
    this.offsets = new Int32Array(most);
    this.instances = new Int32Array(most);
  }

  clear(): void {
    this.length = 0;
    this.indexCount = 0;
  }

  add(first: number, count: number, instances: number): void {
    this.counts[this.length] = count;
    this.offsets[this.length] = first * 4;
    this.instances[this.length] = instances;
    this.length++;
    this.indexCount += count * instances;
  }
}
