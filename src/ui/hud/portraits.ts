/** Loads portraits for small boxes on the screen. Each face is loaded once and shared. */

import { faceArchive, PORTRAITS_ARCHIVE } from '../../core/codes/textures';
import { inCoat } from '../../life/towns/coats';
import type { FaceDescriptor } from '../../rules/character/facePose';
import { compositeLayers, pictureArchive } from '../../systems/data/pictures';

export type FaceLoader = (face: FaceDescriptor) => Promise<ImageData | null>;

export interface FaceBox {
  /** The face that the box shows now: a portrait that loads late must not replace a newer one. */
  faceKey: string;
  paint(art: ImageData): void;
}

export const createFaceLoader =
  (readArchive = pictureArchive): FaceLoader =>
  async ({ race, gender, face, common, coat = 0, figure }) => {
    const faces = common === undefined ? faceArchive(race, gender) : PORTRAITS_ARCHIVE;
    const archive = await readArchive(figure ?? faces);
    const record = figure === undefined ? (common ?? face) : 0;
    const [picture] = archive && record < archive.recordCount ? archive.getRecord(record).frames : [];
    return picture ? compositeLayers([inCoat(picture, coat)]) : null;
  };

export class Portraits {
  /** Null if a face has no portrait; it is not requested again. */
  readonly #settled = new Map<string, ImageData | null>();
  readonly #underWay = new Map<string, Promise<ImageData | null>>();
  #warned = false;
  #closed = false;

  constructor(private readonly load: FaceLoader) {}

  request(box: FaceBox, faceKey: string, face: FaceDescriptor): void {
    box.faceKey = faceKey;
    const known = this.#settled.get(faceKey);
    if (known) box.paint(known);
    if (known !== undefined) return;
    void this.#read(faceKey, face).then((art) => {
      if (art && !this.#closed && box.faceKey === faceKey) box.paint(art);
    });
  }

  #read(faceKey: string, face: FaceDescriptor): Promise<ImageData | null> {
    const underWay = this.#underWay.get(faceKey);
    if (underWay) return underWay;
    // Called in a microtask, so that a synchronous error of the loader becomes a rejection.
    const reading = Promise.resolve()
      .then(() => this.load(face))
      .catch((error: unknown) => {
        if (!this.#warned) {
          const reason = error instanceof Error ? error.message : error;
          console.warn('[party] portrait art unavailable:', reason);
        }
        this.#warned = true;
        return null;
      })
      .then((art) => {
        this.#underWay.delete(faceKey);
        this.#settled.set(faceKey, art);
        return art;
      });
    this.#underWay.set(faceKey, reading);
    return reading;
  }

  end(): void {
    this.#closed = true;
  }
}
