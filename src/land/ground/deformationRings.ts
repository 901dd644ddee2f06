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

  findDeformation(): void {
    this.hasDeformation = this.dynamic.some((texel) => texel !== FLAT);
  }
}

export class DeformationRings {
  readonly local: DeformationRing;
  /** Covers a larger area at a lower resolution. */
  readonly mid: DeformationRing;
  readonly corpses = { hasImpressions: false };
  /** Number of texels that snow still has to fill. */
  refillRemainder = 0;

  constructor(localTexels: number, midTexels: number) {
    this.local = new DeformationRing(localTexels);
    this.mid = new DeformationRing(midTexels);
  }

  /** Call after the player moved by this many texels of the local ring. */
  _scrollDynamic(dx: number, dz: number): void {
    const { local, mid } = this;
    local.dirty = true;
    if (!local.scrollBy(dx, dz)) {
      local.dynamic.fill(FLAT);
      local.hasDeformation = false;
      this.refillRemainder = 0;
      return;
    }
    [local.dynamic, local.scroll] = [local.scroll, local.dynamic];
    local.findDeformation();
    if (!local.hasDeformation && !mid.hasDeformation && !this.corpses.hasImpressions)
      this.refillRemainder = 0;
  }

  /** Adds a round footprint to the local ring; `depth` from 0 to 1, position and radius in texels. */
  press(x: number, z: number, radius: number, depth: number): void {
    const { dynamic, mres } = this.local;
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
    this.local.hasDeformation = true;
    this.local.dirty = true;
    this.refillRemainder = mres * mres;
  }

  /** Falling snow fills the footprints, at most `texels` texels per call. */
  refill(texels: number): void {
    const { dynamic } = this.local;
    const count = Math.min(texels, this.refillRemainder);
    for (let step = 0; step < count; step++) {
      const at = --this.refillRemainder;
      dynamic[at] = Math.min(FLAT, dynamic[at]! + REFILL_PER_STEP);
    }
    if (count === 0) return;
    this.local.dirty = true;
    if (this.refillRemainder > 0) return;
    this.local.findDeformation();
    if (this.local.hasDeformation) this.refillRemainder = dynamic.length;
  }
}
