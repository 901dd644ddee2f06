/** Plants and other things on the sea bed. They depend on the position only. */

import source from '../../../data/tables/seaBed.csv?raw';
import { SEA_GROWTHS, type SeaGrowth } from '../../core/codes/seaBed';
import { groundHeightAt } from '../../core/groundGrid';
import { sampleHeightGrid129, XorshiftRandom } from '../../core/maths/puddleMask';
import { pickWeighted } from '../../core/maths/seed';
import type { Steps } from '../../core/steps';
import { oneOf, optional, readTable, whole } from '../../core/table';
import { MAP_PIXEL_METRES, TILE_METRES, type Vec3, WORLD_WIDTH } from '../../core/units';
import { noiseAt } from '../../land/ground/noise';

const ROWS = readTable('seaBed', source, {
  what: oneOf(SEA_GROWTHS),
  least: whole,
  most: whole,
  share: whole,
  stands: oneOf(['garden', 'alone']),
  like: optional(whole),
});

/** Size of the noise for plant groups in metres, and the noise value above which they grow. */
const GARDEN_NOISE_M = 45;
const BARE = 0.52;
/** Sum of all fractions at a position from which something always grows. */
const THICK = 1.3;
const ALONE = 0.07;

export interface SeaGrown {
  readonly growth: SeaGrowth;
  /** Record of the most similar land plant. */
  readonly like: number | null;
  /** In the map pixel's frame, on the bed. */
  readonly position: Vec3;
  readonly scale: number;
}

function shareOf(
  { least, most, share, stands }: (typeof ROWS)[number],
  deep: number,
  rich: () => number,
): number {
  if (deep < least || deep > most) return 0;
  return share * (stands === 'alone' ? ALONE : Math.max(0, rich() - BARE));
}

/** Pieces of a group, and its radius in metres. */
const CLUMP = 5;
const CLUMP_SPREAD = 2.6;
/** Positions processed per step. */
const SPOTS_PER_STEP = 150;

/** `most` is the maximum number of pieces. */
export function* seaGrowths(
  px: number,
  py: number,
  heights: Float32Array,
  most: number,
): Steps<readonly SeaGrown[]> {
  const chances = XorshiftRandom.createFromIndex(py * WORLD_WIDTH + px);
  const random = () => chances.nextFloat();
  const along = () => chances.nextFloatRange(0, MAP_PIXEL_METRES);
  const grown: SeaGrown[] = [];
  const put = ({ what, like }: (typeof ROWS)[number], x: number, z: number) => {
    const y = groundHeightAt(heights, x, z);
    grown.push({ growth: what, like, position: [x, y - 0.05, z], scale: 0.8 + random() ** 2 * 1.4 });
  };
  for (let spot = 0; spot < most / CLUMP; spot++) {
    if (spot % SPOTS_PER_STEP === 0) yield;
    const [x, z] = [along(), along()];
    const [chance, choice] = [random(), random()];
    const deep = -sampleHeightGrid129(heights, Math.round(x / TILE_METRES), Math.round(z / TILE_METRES));
    const east = (px * MAP_PIXEL_METRES + x) / GARDEN_NOISE_M;
    const north = (-py * MAP_PIXEL_METRES + z) / GARDEN_NOISE_M;
    const may = ROWS.map((row, at) => ({
      row,
      share: shareOf(row, deep, () => noiseAt(east, north, 300 + at)),
    }));
    const sum = may.reduce((all, { share }) => all + share, 0);
    if (chance * THICK >= sum) continue;
    const { row } = pickWeighted(
      () => choice,
      may,
      ({ share }) => share,
    );
    for (let piece = row.stands === 'garden' ? CLUMP : 1; piece > 0; piece--) {
      const turn = random() * Math.PI * 2;
      const out = Math.sqrt(random()) * CLUMP_SPREAD;
      put(row, x + Math.sin(turn) * out, z + Math.cos(turn) * out);
    }
  }
  return grown;
}
