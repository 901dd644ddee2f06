/** Plants in spring and autumn: the summer textures with other colours. */

import { withIndices } from '../../assets/bitmaps';
import { type Bitmap, MASK_INDEX, type TextureArchive, type TextureRecord } from '../../assets/records';
import { FIRST_CLIMATE } from '../../core/codes/places';
import { RAMP, type Ramp, SHADES } from '../../core/codes/ramps';
import { natureArchive, type Season } from '../../core/codes/textures';
import { EVERGREENS, FIRST_BUSH, FIRST_ROCK, FIRST_TREE, TREES, type TreeKind } from '../../core/codes/trees';
import { clamp } from '../../core/maths/scalar';
import { monthAt, seasonAt } from '../../land/weather/season';
import { coatedArchive } from '../towns/coats';

/** Seasons of plants. The ground has only summer and winter. */
export type Foliage = Season | 'spring' | 'autumn';

const FIRST_AUTUMN_MONTH = 8;
const LAST_SPRING_MONTH = 4;

export function foliageAt(minutes: number): Foliage {
  const season = seasonAt(minutes);
  if (season === 'winter') return season;
  const month = monthAt(minutes);
  if (month <= LAST_SPRING_MONTH) return 'spring';
  return month >= FIRST_AUTUMN_MONTH ? 'autumn' : season;
}

/** Numbers of these colours, which continue those of `coats`. */
const COATS = { spring: 20, autumn: 21 } as const;
type Turned = keyof typeof COATS;

/** Plants of climates without a winter never change. */
const isMild = (climate: number): boolean =>
  natureArchive(climate, 'winter') === natureArchive(climate, 'summer');

/** Archive of a climate's plants in a season. */
export function plantArchive(climate: number, foliage: Foliage): number {
  if (foliage === 'summer' || foliage === 'winter') return natureArchive(climate, foliage);
  const summer = natureArchive(climate, 'summer');
  return isMild(climate) ? summer : coatedArchive(summer, COATS[foliage]);
}

export const turnedBy = (coat: number): Turned | undefined =>
  (Object.keys(COATS) as Turned[]).find((turned) => COATS[turned] === coat);

// --- Colours

const LEAVES: readonly Ramp[] = [RAMP.grass, RAMP.olive];
/** Shades from here on are sunlit leaves. */
const SUNNY = 7;

/** New ramps for shaded and for sunlit leaves, and the number of shades by which they become lighter. */
type Colours = readonly [shade: Ramp, sun: Ramp, lighter: number];

const FRESH: Colours = [RAMP.grass, RAMP.grass, 1];
const RUSTY: Colours = [RAMP.wood, RAMP.brick, 1];
const TREE_COLOURS: Readonly<Record<Turned, Partial<Record<TreeKind, Colours>>>> = {
  spring: { apple: [RAMP.grass, RAMP.cream, 2], thorn: [RAMP.olive, RAMP.cream, 1] },
  autumn: {
    apple: [RAMP.olive, RAMP.gold, 0],
    beech: [RAMP.wood, RAMP.brick, -1],
    birch: [RAMP.gold, RAMP.gold, 1],
    blossom: [RAMP.red, RAMP.red, 0],
    oak: [RAMP.brick, RAMP.gold, 0],
    swampTree: [RAMP.olive, RAMP.straw, 0],
    thorn: [RAMP.red, RAMP.brick, 0],
    willow: [RAMP.olive, RAMP.straw, 1],
  },
};
const BUSH_COLOURS: Readonly<Record<Turned, readonly (Colours | null)[]>> = {
  spring: [FRESH],
  autumn: [null, RUSTY, [RAMP.gold, RAMP.gold, 0]],
};

/** Null for plants that do not change. */
function coloursOf(climate: number, record: number, turned: Turned): Colours | null {
  if (record < FIRST_BUSH) return null;
  if (record < FIRST_ROCK) {
    const bushes = BUSH_COLOURS[turned];
    return bushes[(record - FIRST_BUSH) % bushes.length]!;
  }
  const [kind] = TREES[climate as keyof typeof TREES]?.[record - FIRST_TREE] ?? [];
  if (kind === undefined || EVERGREENS.includes(kind)) return null;
  return TREE_COLOURS[turned][kind] ?? (turned === 'spring' ? FRESH : RUSTY);
}

function coloured(picture: Bitmap, [shady, sunny, lighter]: Colours): Bitmap {
  if (!picture.data) return picture;
  const data = picture.data.map((index) => {
    const shade = index % SHADES;
    if (index === MASK_INDEX || !LEAVES.includes(Math.floor(index / SHADES) as Ramp)) return index;
    return (shade < SUNNY ? shady : sunny) * SHADES + clamp(shade + lighter, 0, SHADES - 2);
  });
  return withIndices(picture, data);
}

/** A climate's summer plants in the colours of spring or autumn. */
export class TurnedPlants implements TextureArchive {
  readonly archive: number;
  readonly #climate: number;

  constructor(
    private readonly summer: TextureArchive,
    private readonly turned: Turned,
  ) {
    this.archive = coatedArchive(summer.archive, COATS[turned]);
    this.#climate = FIRST_CLIMATE + (summer.archive - natureArchive(FIRST_CLIMATE, 'summer')) / 2;
  }

  get recordCount(): number {
    return this.summer.recordCount;
  }

  getRecord(record: number): TextureRecord {
    const plain = this.summer.getRecord(record);
    const colours = coloursOf(this.#climate, record, this.turned);
    return colours ? { ...plain, frames: plain.frames.map((frame) => coloured(frame, colours)) } : plain;
  }
}
