/** The islands west of the map, at most one in each cell of 10 x 10 map pixels. */

import { CLIMATE, type Climate } from '../../core/codes/places';
import { mix } from '../../core/maths/scalar';
import { seededRandom } from '../../core/random';
import { MAP_PIXEL_METRES, WORLD_HEIGHT } from '../../core/units';
import { hashPoint } from '../ground/noise';

const CELL = 10;
/** First map pixel and number of the cells. */
export const DEEP_WATERS = { x0: -320, y0: 0, columns: 30, rows: WORLD_HEIGHT / CELL } as const;

export type IslandKind = 'port' | 'wild' | 'reef' | 'crag';

export interface IslandRecord {
  readonly key: string;
  readonly cx: number;
  readonly cy: number;
  readonly px: number;
  readonly py: number;
  /** Metres from the pixel's south-west corner. */
  readonly lx: number;
  readonly ly: number;
  readonly kind: IslandKind;
  /** Radius in map pixels. */
  readonly r: number;
  /** Height above the shore, in units of the height file. */
  readonly peak: number;
  readonly fall: number;
  readonly climate: Climate;
  readonly seed: number;
  readonly band: string;
  readonly good: string | null;
  readonly name: string;
  readonly haven: boolean;
}

type Range = readonly [low: number, high: number];

const KINDS: Readonly<
  Record<
    IslandKind,
    {
      readonly radius: Range;
      readonly peak: Range;
      readonly fall: number;
      readonly climates: readonly Climate[];
    }
  >
> = {
  port: { radius: [1, 1.6], peak: [8, 16], fall: 0.7, climates: [CLIMATE.Steppe, CLIMATE.Woodlands] },
  wild: {
    radius: [1.2, 3],
    peak: [16, 52],
    fall: 1,
    climates: [CLIMATE.Jungle, CLIMATE.Woodlands, CLIMATE.Moor, CLIMATE.Desert],
  },
  reef: { radius: [0.6, 1.2], peak: [2, 5], fall: 0.5, climates: [CLIMATE.Steppe] },
  crag: {
    radius: [0.8, 1.8],
    peak: [40, 90],
    fall: 1.6,
    climates: [CLIMATE.Mountains, CLIMATE.Highlands, CLIMATE.Badlands],
  },
};

/** From the far west to the coast of the map. */
const BANDS: readonly {
  readonly id: string;
  readonly from: number;
  readonly chance: number;
  readonly lift: number;
  readonly kinds: readonly IslandKind[];
}[] = [
  { id: 'far', from: -320, chance: 0.16, lift: 0.6, kinds: ['crag', 'wild', 'wild', 'reef'] },
  { id: 'middle', from: -210, chance: 0.24, lift: 0.25, kinds: ['wild', 'wild', 'crag', 'reef', 'port'] },
  { id: 'near', from: -100, chance: 0.3, lift: 0, kinds: ['wild', 'reef', 'reef', 'port'] },
];

const GOODS = ['pearls', 'amber', 'spices', 'whale oil', 'rare woods', 'dyes', 'salt'] as const;
/** Warm, dry, and green after rain. */
const SUBTROPICAL: Climate = CLIMATE.Steppe;

const HAVEN = { cx: 27, cy: 24, dx: 5, dy: 4 } as const;
const HAVEN_NAME = 'Vuredodid';

/** Enough pairs for every cell, so that no two islands have the same name. */
const FIRST = [
  'Ar',
  'Bel',
  'Cor',
  'Dun',
  'Esk',
  'Fal',
  'Gor',
  'Hal',
  'Ist',
  'Kel',
  'Mor',
  'Nar',
  'Or',
  'Sul',
  'Tir',
  'Vel',
  'Al',
  'Bran',
  'Cal',
  'Dor',
  'El',
  'Fen',
  'Gal',
  'Hest',
  'Il',
  'Jor',
  'Ket',
  'Lor',
  'Mel',
  'Nev',
  'Ol',
  'Per',
  'Quen',
  'Ras',
  'Sel',
  'Tor',
  'Ul',
  'Var',
  'Wen',
  'Yst',
];
const LAST = [
  'adan',
  'amar',
  'eth',
  'ilas',
  'ost',
  'una',
  'ybel',
  'oran',
  'essa',
  'ith',
  'undra',
  'awin',
  'aleth',
  'ambar',
  'andry',
  'arrin',
  'edon',
  'eliss',
  'emmer',
  'erith',
  'estra',
  'evane',
  'idra',
  'imbel',
  'inard',
  'irroe',
  'obren',
  'odra',
  'olune',
  'onmere',
  'opan',
  'orrim',
  'osmer',
  'udane',
  'ulmar',
  'unnoch',
  'urrin',
  'yssa',
];
/** Shares no factor with the number of pairs. Neighbouring islands differ in both parts. */
const NAME_STEP = 613;

function nameIsland(cell: number): string {
  const pair = (cell * NAME_STEP) % (FIRST.length * LAST.length);
  return FIRST[Math.floor(pair / LAST.length)]! + LAST[pair % LAST.length]!;
}

/** Waters next to the map have no islands, so that ships can sail along the coast. */
function isExcluded(cx: number): boolean {
  return cx >= DEEP_WATERS.columns - 1;
}

export function islandForCell(cx: number, cy: number, key: string): IslandRecord | null {
  if (cx < 0 || cy < 0 || cx >= DEEP_WATERS.columns || cy >= DEEP_WATERS.rows) return null;
  const haven = cx === HAVEN.cx && cy === HAVEN.cy;
  if (!haven && isExcluded(cx)) return null;
  const seed = Math.floor(hashPoint(cx, cy, 1) * 4294967296);
  const random = seededRandom(seed);
  const x = DEEP_WATERS.x0 + CELL * cx;
  const y = DEEP_WATERS.y0 + CELL * cy;
  const band = BANDS.findLast(({ from }) => x + CELL / 2 >= from) ?? BANDS[0]!;
  let kind: IslandKind = 'port';
  if (!haven) {
    if (random() >= band.chance) return null;
    kind = band.kinds[Math.floor(random() * band.kinds.length)]!;
  }
  const { radius, peak, fall, climates } = KINDS[kind];
  const r = haven ? 1 : mix(...radius, random());
  const height = haven ? 12 : Math.round(mix(...peak, random()) * (kind === 'port' ? 1 : 1 + band.lift));
  const margin = Math.ceil(r) + 1;
  const free = Math.max(1, CELL - 2 * margin);
  const px = haven ? x + HAVEN.dx : x + margin + Math.floor(random() * free);
  const py = haven ? y + HAVEN.dy : y + margin + Math.floor(random() * free);
  const climate = haven ? SUBTROPICAL : climates[Math.floor(random() * climates.length) % climates.length]!;
  const good = kind === 'wild' ? GOODS[Math.floor(random() * GOODS.length)]! : null;
  const name = haven ? HAVEN_NAME : nameIsland(cy * DEEP_WATERS.columns + cx);
  // Ports are in the middle of their map pixel, like all places; other islands a little beside it.
  const aside = kind === 'port' ? 0 : (hashPoint(px, py, 2) - 0.5) * 0.4;
  const lx = MAP_PIXEL_METRES * (0.5 + aside);
  const ly = MAP_PIXEL_METRES * (0.5 - aside);
  return Object.freeze({
    key,
    cx,
    cy,
    px,
    py,
    lx,
    ly,
    kind,
    r,
    peak: height,
    fall,
    climate,
    seed,
    band: band.id,
    good,
    name,
    haven,
  });
}
