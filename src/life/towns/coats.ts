/**
 * Recoloured figures: other colours of clothes, and darker skin. This makes many different people from a few figures. A
 * coat's number contains both.
 */

import { withIndices } from '../../assets/bitmaps';
import { type Bitmap, MASK_INDEX, type TextureArchive, type TextureRecord } from '../../assets/records';
import { RAMP, type Ramp, SHADES } from '../../core/codes/ramps';

/** A recoloured figure's archive is the original one plus this number for each coat. */
const ARCHIVES_PER_COAT = 10_000;
const DARK_SKIN = 8;
/** Only the skin is changed: to that of a vampire. */
export const PALE_COAT = 16;

type Trade = readonly [from: Ramp, to: Ramp, lighter?: number];

/** Colours of single characters. */
export const OWN_COATS = { young: 17, dowager: 18, south: DARK_SKIN + 4, southRed: DARK_SKIN + 2 } as const;

/** Replaced colours of clothes and hair for each coat. */
const CLOTHS: readonly (readonly Trade[])[] = [
  [],
  [
    [RAMP.blue, RAMP.olive],
    [RAMP.red, RAMP.teal],
    [RAMP.olive, RAMP.plum],
    [RAMP.teal, RAMP.red],
    [RAMP.plum, RAMP.blue],
    [RAMP.gold, RAMP.wood, -1],
  ],
  [
    [RAMP.blue, RAMP.red],
    [RAMP.red, RAMP.olive],
    [RAMP.olive, RAMP.stone],
    [RAMP.teal, RAMP.wood],
    [RAMP.plum, RAMP.teal],
    [RAMP.brick, RAMP.wood],
  ],
  [
    [RAMP.blue, RAMP.wood],
    [RAMP.red, RAMP.plum],
    [RAMP.olive, RAMP.blue],
    [RAMP.teal, RAMP.olive],
    [RAMP.plum, RAMP.brick],
    [RAMP.gold, RAMP.dark],
  ],
  [
    [RAMP.blue, RAMP.teal],
    [RAMP.red, RAMP.blue],
    [RAMP.olive, RAMP.tan],
    [RAMP.teal, RAMP.plum],
    [RAMP.plum, RAMP.olive],
    [RAMP.brick, RAMP.gold, 1],
  ],
];
export const COAT_COUNT = CLOTHS.length;
/** Replaces light skin by dark skin. */
const SUNBURNT: Trade = [RAMP.skin, RAMP.tan, -4];

const BLOODLESS: readonly Trade[] = [
  [RAMP.skin, RAMP.cream, 1],
  [RAMP.tan, RAMP.stone, 1],
];

export const coatOf = (cloth: number, darkSkin: boolean): number =>
  (cloth % COAT_COUNT) + (darkSkin ? DARK_SKIN : 0);

/** Coats that are not made of clothes and skin. */
const SPECIAL: Readonly<Record<number, readonly Trade[]>> = {
  [PALE_COAT]: BLOODLESS,
  // Grey hair turns brown.
  [OWN_COATS.young]: [[RAMP.steel, RAMP.wood, -4]],
  // Grey hair, a silver crown and dark clothes.
  [OWN_COATS.dowager]: [
    [RAMP.gold, RAMP.steel, 3],
    [RAMP.blue, RAMP.plum, -1],
  ],
};

const palettes = new Map<number, Uint8Array>();

function paletteOf(coat: number): Uint8Array {
  let palette = palettes.get(coat);
  if (!palette) {
    palette = Uint8Array.from({ length: 256 }, (_, index) => index);
    const trades = SPECIAL[coat] ?? [
      ...(CLOTHS[coat % DARK_SKIN] ?? []),
      ...(coat >= DARK_SKIN ? [SUNBURNT] : []),
    ];
    for (const [from, to, lighter = 0] of trades) {
      for (let shade = 0; shade < SHADES; shade++) {
        palette[from * SHADES + shade] = to * SHADES + Math.min(SHADES - 2, Math.max(0, shade + lighter));
      }
    }
    palette[MASK_INDEX] = MASK_INDEX;
    palettes.set(coat, palette);
  }
  return palette;
}

export function inCoat(picture: Bitmap, coat: number): Bitmap {
  if (coat === 0 || !picture.data) return picture;
  const palette = paletteOf(coat);
  return withIndices(
    picture,
    picture.data.map((index) => palette[index]!),
  );
}

/** Archive number of a figure in this coat. */
export const coatedArchive = (archive: number, coat: number): number => archive + coat * ARCHIVES_PER_COAT;

export const uncoated = (archive: number): { readonly archive: number; readonly coat: number } => ({
  archive: archive % ARCHIVES_PER_COAT,
  coat: Math.floor(archive / ARCHIVES_PER_COAT),
});

/** A recoloured archive. Each record is recoloured on first use. */
export class CoatedArchive implements TextureArchive {
  readonly archive: number;

  constructor(
    private readonly plain: TextureArchive,
    private readonly coat: number,
  ) {
    this.archive = coatedArchive(plain.archive, coat);
  }

  get recordCount(): number {
    return this.plain.recordCount;
  }

  getRecord(record: number): TextureRecord {
    const plain = this.plain.getRecord(record);
    return { ...plain, frames: plain.frames.map((frame) => inCoat(frame, this.coat)) };
  }
}
