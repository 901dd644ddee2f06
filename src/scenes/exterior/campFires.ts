/** Campfires: the texture is loaded once, and every camp gets its own animated sprite. */

import { LIGHTS_ARCHIVE } from '../../core/codes/textures';
import type { Vec3 } from '../../core/units';

/** The fire's sprite in the data folder. */
export const CAMP_FIRE_FLAT = Object.freeze({ archive: LIGHTS_ARCHIVE, record: 7 });

/** Width of a pixel of the fire. */
const METRES_PER_PIXEL = 1 / 50;

export interface FireArt {
  getFrameCount?(record: number): number;
  getSize(record: number): { readonly width: number; readonly height: number };
}

export interface FireSize {
  readonly w: number;
  readonly h: number;
}

/** Draws the sprites: the renderer's billboards. */
export interface FireStage<Batch> {
  createBillboards(archive: number, record: number, size: FireSize, positions: readonly Vec3[]): Batch;
  destroyBillboards?(batch: Batch): void;
}

interface Camp<Batch> {
  readonly position: Vec3;
  batch: Batch | null;
}

export class CampFires<Batch> {
  readonly #camps: Camp<Batch>[] = [];
  #art: { readonly count: number; readonly size: FireSize } | null = null;
  #asked = false;

  constructor(
    readonly stage: FireStage<Batch>,
    readonly loadArchive: (archive: number) => FireArt | null | Promise<FireArt | null>,
  ) {}

  get frames(): number {
    return this.#art?.count ?? 0;
  }

  /** Lights a fire, which is visible once the texture is loaded. Returns a function that puts it out. */
  add(position: Vec3): () => void {
    const camp: Camp<Batch> = { position, batch: null };
    this.#camps.push(camp);
    this.#light(camp);
    void this.load();
    return () => {
      this.#camps.splice(this.#camps.indexOf(camp), 1);
      if (camp.batch) this.stage.destroyBillboards?.(camp.batch);
      camp.batch = null;
    };
  }

  /** Loads the texture once. After an error it does not try again. */
  async load(): Promise<void> {
    if (this.#asked) return;
    this.#asked = true;
    const { archive, record } = CAMP_FIRE_FLAT;
    try {
      const art = await this.loadArchive(archive);
      if (!art) return;
      const count = art.getFrameCount?.(record) ?? 1;
      const { width, height } = art.getSize(record);
      this.#art = { count, size: { w: width * METRES_PER_PIXEL, h: height * METRES_PER_PIXEL } };
      for (const camp of this.#camps) this.#light(camp);
    } catch (error) {
      console.warn('[camps] the fire would not load', error);
    }
  }

  #light(camp: Camp<Batch>): void {
    if (camp.batch || !this.#art) return;
    const { archive, record } = CAMP_FIRE_FLAT;
    camp.batch = this.stage.createBillboards(archive, record, this.#art.size, [camp.position]);
  }
}
