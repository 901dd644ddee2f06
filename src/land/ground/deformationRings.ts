/** Footprints around the player, as a texture that moves with them. 255 is untouched ground. */

const FLAT = 255;
/** Amount by which one refill step of falling snow raises a footprint. */
const REFILL_PER_STEP = 8;

export class DeformationRing {
  dynamic: Uint8Array<ArrayBuffer>;
  scroll: Uint8Array<ArrayBuffer>;
  hasDeformation = false;
  /** Changed since the last upload. */
  dirty = true;

  constructor(
    /** Texels along one side. */
    readonly mres: number,
  ) {
    this.dynamic = new Uint8Array(mres * mres).fill(FLAT);
    this.scroll = new Uint8Array(mres * mres).fill(FLAT);
  }

  /** Copies the texels into `scroll`, moved by whole texels. Returns false if none of them stays in range. */
  scrollBy(dx: number, dz: number): boolean {
    const { mres } = this;
    if (Math.abs(dx) >= mres || Math.abs(dz) >= mres) return false;
    this.scroll.fill(FLAT);
    const first = Math.max(0, -dx);
    const width = mres - Math.abs(dx);
    for (let row = Math.max(0, -dz); row < Math.min(mres, mres - dz); row++) {
      const from = (row + dz) * mres + first + dx;
      this.scroll.set(this.dynamic.subarray(from, from + width), row * mres + first);
    }
    return true;
  }

  /** Moves the texels. Returns false if none of them stays in range. */
  follow(dx: number, dz: number): boolean {
    // Untouched ground is the same everywhere.
    if (!this.hasDeformation) return true;
    this.dirty = true;
    if (!this.scrollBy(dx, dz)) {
      this.dynamic.fill(FLAT);
      this.hasDeformation = false;
      return false;
    }
    [this.dynamic, this.scroll] = [this.scroll, this.dynamic];
    this.findDeformation();
    return true;
  }

  findDeformation(): void {
    this.hasDeformation = this.dynamic.some((texel) => texel !== FLAT);
  }

  /** Adds a round footprint; `depth` from 0 to 1, position and radius in texels. */
  press(x: number, z: number, radius: number, depth: number): void {
    const { dynamic, mres } = this;
    for (let row = Math.max(0, Math.ceil(z - radius)); row <= Math.min(mres - 1, z + radius); row++) {
      for (
        let column = Math.max(0, Math.ceil(x - radius));
        column <= Math.min(mres - 1, x + radius);
        column++
      ) {
        const far = Math.hypot(column - x, row - z) / radius;
        if (far >= 1) continue;
        const level = Math.round(FLAT * (1 - depth * Math.min(1, (1 - far) * 3.5)));
        const at = row * mres + column;
        if (level < dynamic[at]!) dynamic[at] = level;
      }
    }
    this.hasDeformation = true;
    this.dirty = true;
  }

  /** Falling snow raises the texels from `first` up to `end`. */
  fill(first: number, end: number): void {
    if (!this.hasDeformation) return;
    const { dynamic } = this;
    for (let at = first; at < Math.min(end, dynamic.length); at++)
      dynamic[at] = Math.min(FLAT, dynamic[at]! + REFILL_PER_STEP);
    this.dirty = true;
  }
}

export class DeformationRings {
  readonly local: DeformationRing;
  /** Covers a larger area at a lower resolution. */
  readonly mid: DeformationRing;
  /** The fallen have left dents. */
  readonly corpses = { hasImpressions: false };
  /** Number of texels that snow still has to fill before it begins again with the last one. */
  refillRemainder = 0;

  constructor(localTexels: number, midTexels: number) {
    this.local = new DeformationRing(localTexels);
    this.mid = new DeformationRing(midTexels);
  }

  get #isFlat(): boolean {
    return !this.local.hasDeformation && !this.mid.hasDeformation;
  }

  /** Call after the player moved by this many texels of the local ring. */
  _scrollDynamic(dx: number, dz: number): void {
    const remains = this.local.follow(dx, dz);
    if (!remains || (this.#isFlat && !this.corpses.hasImpressions)) this.refillRemainder = 0;
  }

  /** Falling snow fills the footprints, at most `texels` texels of each ring per call. */
  refill(texels: number): void {
    if (this.#isFlat) return;
    const { local, mid } = this;
    const end = this.refillRemainder || Math.max(local.dynamic.length, mid.dynamic.length);
    this.refillRemainder = Math.max(0, end - texels);
    for (const ring of [local, mid]) {
      ring.fill(this.refillRemainder, end);
      if (this.refillRemainder === 0) ring.findDeformation();
    }
    if (this.#isFlat) this.corpses.hasImpressions = false;
  }
}
