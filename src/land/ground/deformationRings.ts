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
  /** Number of texels that snow still has to fill. */
  refillRemainder = 0;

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
    this.dirty = true;
    if (!this.scrollBy(dx, dz)) {
      this.dynamic.fill(FLAT);
      this.hasDeformation = false;
      this.refillRemainder = 0;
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
    this.refillRemainder = mres * mres;
  }

  /** Falling snow fills the footprints, at most `texels` texels per call. */
  refill(texels: number): void {
    const { dynamic } = this;
    const count = Math.min(texels, this.refillRemainder);
    for (let step = 0; step < count; step++) {
      const at = --this.refillRemainder;
      dynamic[at] = Math.min(FLAT, dynamic[at]! + REFILL_PER_STEP);
    }
    if (count === 0) return;
    this.dirty = true;
    if (this.refillRemainder > 0) return;
    this.findDeformation();
    if (this.hasDeformation) this.refillRemainder = dynamic.length;
  }
}

export class DeformationRings {
  readonly local: DeformationRing;
  /** Covers a larger area at a lower resolution. */
  readonly mid: DeformationRing;
  /** The fallen have left dents. */
  readonly corpses = { hasImpressions: false };

  constructor(localTexels: number, midTexels: number) {
    this.local = new DeformationRing(localTexels);
    this.mid = new DeformationRing(midTexels);
  }

  /** Call after the player moved by this many texels of the local ring. */
  _scrollDynamic(dx: number, dz: number): void {
    const { local, mid } = this;
    const remains = local.follow(dx, dz);
    if (remains && !local.hasDeformation && !mid.hasDeformation && !this.corpses.hasImpressions)
      local.refillRemainder = 0;
  }

  refill(texels: number): void {
    this.local.refill(texels);
    this.mid.refill(texels);
  }
}
