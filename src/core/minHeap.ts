/** A binary heap of numbers, smallest key first. For searches that run often: it allocates nothing once grown. */
export class MinHeap {
  /**
   * Entry i of both arrays belongs together. Only the first `#size` entries count; what lies
   * behind them is left over and gets overwritten.
   */
  readonly #items: number[] = [];
  readonly #keys: number[] = [];
  #size = 0;

  clear(): void {
    this.#size = 0;
  }

  push(item: number, key: number): void {
    let at = this.#size++;
    // Moves larger parents down into the gap and writes the new entry once, at the end. Equal keys
    // stop the climb.
    while (at > 0) {
      const parent = (at - 1) >> 1;
      if (this.#keys[parent]! <= key) break;
      this.#items[at] = this.#items[parent]!;
      this.#keys[at] = this.#keys[parent]!;
      at = parent;
    }
    this.#items[at] = item;
    this.#keys[at] = key;
  }

  /** -1 if it is empty. */
  pop(): number {
    if (this.#size === 0) return -1;
    const top = this.#items[0]!;
    const size = --this.#size;
    // The last entry fills the gap at the root, sinking below children with smaller keys.
    const item = this.#items[size]!;
    const key = this.#keys[size]!;
    let at = 0;
    for (;;) {
      let child = at * 2 + 1;
      if (child >= size) break;
      if (child + 1 < size && this.#keys[child + 1]! < this.#keys[child]!) child++;
      if (this.#keys[child]! >= key) break;
      this.#items[at] = this.#items[child]!;
      this.#keys[at] = this.#keys[child]!;
      at = child;
    }
    this.#items[at] = item;
    this.#keys[at] = key;
    return top;
  }
}
