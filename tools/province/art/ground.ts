/** Ground textures of every climate in summer and winter: eight surfaces each, one terrain tile wide. */

import type { TextureRecord } from '../../../src/assets/records';
import { GROUND, type GroundTile } from '../../../src/core/codes/ground';
import { CLIMATE, type Climate } from '../../../src/core/codes/places';
import type { Season } from '../../../src/core/codes/textures';
import { smoothstep } from '../../../src/core/maths/scalar';
import { type RandomSource, seededRandom } from '../../../src/core/random';
import { TILE_METRES } from '../../../src/core/units';
import { cells, fractal, hash, noise } from './noise';
import { RAMP, type Ramp } from './palette';
import { bevel, courses, woodGrain } from './patterns';
import { computeField, type Field, type Grain, lightField, type Recipe } from './relief';
import { scatterBlades, scatterPebbles } from './scatter';

/**
 * Side of the square tile in pixels. The scatter counts and blade lengths below are absolute
 * numbers, so they have to change along with it.
 */
const PIXELS = 256;

/** Vegetation and soil of a climate. */
interface Land {
  readonly earth: Ramp;
  /**
   * A lower tone is darker; the recipes add to it or subtract from it for relief, wear and joints.
   */
  readonly earthTone: number;
  readonly stone: Ramp;
  readonly stoneTone: number;
  readonly grass: Ramp;
  readonly grassTone: number;
  /** A second plant among the grass, such as dry stalks or heather. */
  readonly among: Ramp;
  /** Grass cover: 0 is bare ground, 1 is dense grass. */
  readonly cover: number;
  /** Length of a blade of grass in pixels. */
  readonly blade: number;
  /**
   * The other lands inherit the cream flowers of WOODLANDS through the spread, so a land without
   * flowers has to override this.
   */
  readonly flowers?: Ramp;
  /** Sand dunes instead of soil. */
  readonly sand?: boolean;
  /** Fraction of the ground that is covered by snow in winter. */
  readonly snow: number;
}

/**
 * The base of all other lands. A change here reaches each climate that doesn't override the value:
 * the blade length of 8, for example, also holds for Sea, Desert and Badlands.
 */
const WOODLANDS: Land = {
  earth: RAMP.tan,
  earthTone: 5.4,
  stone: RAMP.stone,
  stoneTone: 7,
  grass: RAMP.grass,
  grassTone: 7,
  among: RAMP.olive,
  cover: 1,
  blade: 8,
  flowers: RAMP.cream,
  snow: 0.9,
};

/**
 * Some numbers also switch features: cover above 0.7 replaces soil with shadow under the grass,
 * cover above 0.5 allows moss between cobbles, and olive grass with blades over 10 turns the water
 * olive. Mountains, at 0.75, are close to the first limit. Where snow is 0, winter looks the same
 * as summer.
 */
const LANDS: Record<Climate, Land> = {
  [CLIMATE.Sea]: { ...WOODLANDS, earth: RAMP.straw, earthTone: 8.6, sand: true, cover: 0.85, snow: 0.5 },
  [CLIMATE.Desert]: {
    ...WOODLANDS,
    earth: RAMP.straw,
    earthTone: 9.6,
    stone: RAMP.tan,
    stoneTone: 8.6,
    grass: RAMP.straw,
    grassTone: 7,
    among: RAMP.olive,
    cover: 0.25,
    sand: true,
    snow: 0,
  },
  [CLIMATE.Badlands]: {
    ...WOODLANDS,
    earth: RAMP.tan,
    earthTone: 7.6,
    stone: RAMP.skin,
    stoneTone: 6,
    grass: RAMP.olive,
    grassTone: 7.6,
    among: RAMP.straw,
    cover: 0.4,
    snow: 0,
  },
  [CLIMATE.Mountains]: {
    ...WOODLANDS,
    earth: RAMP.stone,
    earthTone: 6,
    grass: RAMP.olive,
    grassTone: 6,
    among: RAMP.grass,
    cover: 0.75,
    blade: 6,
    snow: 1,
  },
  [CLIMATE.Jungle]: {
    ...WOODLANDS,
    earth: RAMP.wood,
    earthTone: 4.4,
    stoneTone: 5.8,
    grassTone: 5.6,
    among: RAMP.grass,
    blade: 12,
    flowers: RAMP.plum,
    snow: 0,
  },
  [CLIMATE.Marsh]: {
    ...WOODLANDS,
    earth: RAMP.wood,
    earthTone: 3.8,
    stoneTone: 5.4,
    grass: RAMP.olive,
    grassTone: 5.4,
    among: RAMP.straw,
    cover: 0.85,
    blade: 11,
    snow: 0.35,
  },
  [CLIMATE.Steppe]: {
    ...WOODLANDS,
    earth: RAMP.tan,
    earthTone: 7,
    grass: RAMP.straw,
    grassTone: 7.8,
    among: RAMP.olive,
    cover: 0.95,
    blade: 10,
    snow: 0.6,
  },
  [CLIMATE.Highlands]: {
    ...WOODLANDS,
    grass: RAMP.olive,
    grassTone: 6.8,
    among: RAMP.grass,
    blade: 7,
    snow: 0.95,
  },
  [CLIMATE.Woodlands]: WOODLANDS,
  [CLIMATE.Moor]: {
    ...WOODLANDS,
    earth: RAMP.wood,
    earthTone: 4.6,
    grass: RAMP.olive,
    grassTone: 5.4,
    among: RAMP.plum,
    flowers: RAMP.plum,
    blade: 7,
    snow: 0.8,
  },
};

/**
 * Recipes return nothing; they write their result into the grain they are handed, and a second
 * call replaces the first.
 */
function set(grain: Grain, ramp: Ramp, shade: number, height: number): void {
  grain.ramp = ramp;
  grain.shade = shade;
  grain.height = height;
}

/**
 * The seed separates the users of this recipe: bare earth takes 11 and the ground under grass 21,
 * so the two tiles don't show the same lumps.
 */
function soil(land: Land, seed: number): Recipe {
  return (u, v, grain) => {
    const lumps = fractal(u, v, 9, 4, seed);
    if (!land.sand) {
      set(grain, land.earth, land.earthTone + lumps * 1.3, lumps * 3.4);
      return;
    }
    // Sand ripples that fork and fade.
    const bend = noise(u, v, 4, 4, seed + 5) * 0.9 + noise(u, v, 9, 9, seed + 6) * 0.35;
    // 15 waves along v and 2 along u are whole numbers, so the ripples meet themselves at the
    // tile's edges. A fraction here would leave a visible seam.
    const ripple = Math.sin((v * 15 + u * 2 + bend) * Math.PI * 2);
    const strength = 0.5 + noise(u, v, 5, 5, seed + 7) * 0.5;
    // Flooring to whole pixels gives each pixel one value of its own. It changes the shade and not
    // the height, so sand looks grainy but stays smooth under the light.
    const grit = hash(Math.floor(u * PIXELS), Math.floor(v * PIXELS), seed) - 0.5;
    set(grain, land.earth, land.earthTone + grit * 0.8 + lumps * 0.4, ripple * 0.9 * strength + lumps);
  };
}

/**
 * Blades are strewn after the pebbles and may cover them. Both draw from the same random source,
 * so a change to the first scattering can also move what the second one places.
 */
function earth(land: Land, random: RandomSource): Field {
  const field = computeField(PIXELS, PIXELS, true, soil(land, 11));
  scatterPebbles(
    field,
    { ramp: land.stone, tone: land.stoneTone, count: land.sand ? 40 : 260, radius: 2.2 },
    random,
  );
  scatterBlades(
    field,
    { ramp: land.grass, tone: land.grassTone, count: 900 * land.cover, length: land.blade * 0.7 },
    random,
  );
  return field;
}

function grass(land: Land, random: RandomSource): Field {
  const field = computeField(PIXELS, PIXELS, true, (u, v, grain) => {
    // The soil must come first even where it gets painted over, because the next line reads the
    // height it left in `grain`.
    soil(land, 21)(u, v, grain);
    // Between dense grass there is shadow, not soil.
    if (land.cover > 0.7) set(grain, land.grass, land.grassTone - 1.7, grain.height * 0.3);
  });
  const { grass: ramp, grassTone: tone, blade: length } = land;
  // The three layers below share this number as 50%, 12% and 38%. A cover of 1 gives 7500, 1800
  // and 5700 blades, while the desert's 0.25 has 3750 in total.
  const count = 15000 * land.cover;
  // A meadow is calm: single blades must not flicker in front of the player's feet.
  const blades = { length: length * 0.9, contrast: 0.5 };
  // `length` stands after the spread and overrides the shortened one, so this lowest layer has
  // full blades and the two above it 90%. The layers go from dark to light, which leaves the
  // brightest blades on top.
  scatterBlades(field, { ...blades, ramp, tone: tone - 0.5, count: count * 0.5, length }, random);
  scatterBlades(field, { ...blades, ramp: land.among, tone: tone - 0.2, count: count * 0.12 }, random);
  scatterBlades(field, { ...blades, ramp, tone: tone + 0.4, count: count * 0.38 }, random);
  if (land.flowers !== undefined) {
    scatterPebbles(field, { ramp: land.flowers, tone: 10, count: 26, radius: 1.3, bulge: 3 }, random);
  }
  return field;
}

/** Bare rock: tilted slabs. */
function stone(land: Land, random: RandomSource): Field {
  const field = computeField(PIXELS, PIXELS, true, (u, v, grain) => {
    // Bending the coordinates before the cell lookup makes the borders between slabs wander
    // instead of running straight.
    const bendU = u + noise(u, v, 6, 6, 31) * 0.035;
    const bendV = v + noise(u, v, 6, 6, 32) * 0.035;
    const slab = cells(bendU, bendV, 9, 11, 0.95, 33);
    const grit = fractal(u, v, 24, 3, 34);
    // Each slab gets one slope along x and one along y, both derived from its id, so the whole
    // slab tilts as a plane. An id of 0.9 slopes by 6 along `dy`, an id of 0.1 by -3.6.
    const lean =
      (hash(Math.floor(slab.id * 9999), 2, 35) - 0.5) * 11 * slab.dx + (slab.id - 0.4) * 12 * slab.dy;
    const edge = bevel(slab.border * 24, 5) * 3;
    const chips = noise(u, v, 30, 34, 36) * 1.4;
    set(grain, land.stone, land.stoneTone + (slab.id - 0.5) * 0.9 + grit * 0.9, lean + edge + chips + grit);
  });
  scatterBlades(
    field,
    { ramp: land.grass, tone: land.grassTone, count: 500 * land.cover, length: 5 },
    random,
  );
  return field;
}

/** Stones of another colour among the cobbles, and how much darker they are. */
const FOREIGN_STONES: readonly (readonly [Ramp, darker: number])[] = [
  [RAMP.cream, 3],
  [RAMP.tan, 1.6],
];

/** Cobbles in uneven rows, with sand and moss in the joints. */
function cobbles(land: Land, random: RandomSource): Field {
  const field = computeField(PIXELS, PIXELS, true, (u, v, grain) => {
    const bendU = u + noise(u, v, 6, 6, 41) * 0.012;
    const bendV = v + noise(u, v, 6, 6, 44) * 0.014;
    const row = Math.floor(bendV * 22);
    // Odd rows shift by half a stone, 0.5 / 19. The number of rows, 22, has to stay even: row 21
    // then meets row 0 of the next tile with the same offset as between any two rows.
    const cobble = cells(bendU + (row & 1) * 0.5 * (1 / 19), bendV, 19, 22, 0.42, 42);
    // Turns the distance to the border into rough pixels: a cell is 256 / 19, about 13.5, wide and
    // 256 / 22, about 11.6, high, and 12.6 lies between them.
    const pixels = cobble.border * 12.6;
    const grit = noise(u, v, 90, 90, 43);
    const wear = fractal(u, v, 7, 3, 45);
    if (pixels < 0.75) {
      // Moss changes the ramp alone; tone and height stay those of the sand, so both fill the
      // joint to the same level of 0.5.
      const mossy = land.cover > 0.5 && fractal(u, v, 5, 2, 46) > 0.12;
      set(grain, mossy ? land.grass : land.earth, land.earthTone - 0.9 + grit * 0.8, 0.5);
      return;
    }
    const tone = land.stoneTone + 0.3 + (cobble.id - 0.5) * 3.4 + grit * 0.6 + wear * 1.1;
    const tilt = (cobble.dx - cobble.dy) * (cobble.id - 0.5) * 2.4;
    // Some stones come from other quarries.
    const [ramp, darker] = FOREIGN_STONES[Math.floor(((cobble.id * 97) % 1) * 14)] ?? [land.stone, 0];
    // The id picks one of 14 slots, of which two are foreign and the rest fall back to the land's
    // stone. An id of 0.32 gives 31.04, the fraction 0.04 times 14 is 0.56, so slot 0: cream, 3
    // darker.
    set(grain, ramp, tone - darker, 0.5 + bevel(pixels - 0.4, 4) * 1.7 + tilt + grit * 0.3);
  });
  scatterBlades(field, { ramp: RAMP.straw, tone: 8.4, count: 90, length: 7 }, random);
  scatterBlades(
    field,
    { ramp: land.grass, tone: land.grassTone, count: 260 * land.cover, length: 3 },
    random,
  );
  return field;
}

/** A dirt road without ruts, because roads may cross the tile in any direction. */
function track(land: Land, random: RandomSource): Field {
  const field = computeField(PIXELS, PIXELS, true, (u, v, grain) => {
    const lumps = fractal(u, v, 7, 5, 51);
    // The limits are reversed on purpose of the result: low lumps give 1 and high ones 0, with 0.5
    // at 0.05. Hollows thus become up to 0.4 lighter.
    const trodden = smoothstep(0.5, -0.4, lumps);
    set(grain, land.earth, land.earthTone + 1.3 + lumps * 0.8 + trodden * 0.4, lumps * 2.2);
  });
  scatterPebbles(
    field,
    { ramp: land.stone, tone: land.stoneTone + 0.6, count: 520, radius: 2.1, bulge: 0.6 },
    random,
  );
  scatterBlades(
    field,
    { ramp: land.grass, tone: land.grassTone, count: 160 * land.cover, length: 5 },
    random,
  );
  return field;
}

/**
 * Takes neither land nor random source, so planks are the same in every climate until snow falls
 * on them.
 */
function planks(): Field {
  return computeField(PIXELS, PIXELS, true, (u, v, grain) => {
    const board = courses(u, v, 2, 16, 0.5, 61);
    const edge = board.edge * 2;
    // Adding the board's id moves each board to another part of the grain, so the fibres don't run
    // on across neighbouring boards.
    const fibre = woodGrain(v * 2 + board.id, u, 62);
    if (edge < 0.8) set(grain, RAMP.wood, 3, -1);
    else set(grain, RAMP.wood, 7 + board.id * 2 + fibre * 1.4, bevel(edge - 0.6, 2) * 1.6 + fibre * 0.4);
  });
}

/** A ploughed field: even furrows with young corn on the ridges. */
function field(land: Land, random: RandomSource): Field {
  // Used for the furrows and for the plants, so both keep the same spacing. It must be a whole
  // number for the tile to repeat.
  const rows = 8;
  const result = computeField(PIXELS, PIXELS, true, (u, v, grain) => {
    const bend = noise(u, v, 5, 5, 71) * 0.07;
    const ridge = Math.sin((v * rows + bend) * Math.PI * 2);
    const clods = fractal(u, v, 16, 3, 72);
    set(grain, land.earth, land.earthTone - 0.3 + clods + ridge * 0.5, ridge * 3.4 + clods * 2.4);
  });
  for (let row = 0; row < rows; row++) {
    for (let x = 0; x < PIXELS; x += 7) {
      // The sine of the ridge peaks a quarter into each period, hence 0.25: row 0 has its corn at
      // pixel 8, row 1 at 40. The random shift of up to 2 pixels keeps plants near the crest.
      const y = ((row + 0.25) * PIXELS) / rows;
      strewCorn(
        result,
        x + random() * 4,
        y + (random() - 0.5) * 4,
        random,
        land.sand ? RAMP.olive : land.grass,
      );
    }
  }
  return result;
}

/**
 * Writes straight into the finished field: five leaves of six pixels each, in random directions
 * from the stem. Later leaves overwrite earlier ones where they cross.
 */
function strewCorn(target: Field, x: number, y: number, random: RandomSource, ramp: Ramp): void {
  for (let leaf = 0; leaf < 5; leaf++) {
    const turn = random() * Math.PI * 2;
    for (let step = 0; step < 6; step++) {
      // PIXELS is added before the remainder because `%` keeps a minus sign. A leaf that reaches y
      // = -3 lands in row 253, so plants at the edge go on at the opposite side.
      const at =
        (Math.round(y + Math.sin(turn) * step + PIXELS) % PIXELS) * PIXELS +
        (Math.round(x + Math.cos(turn) * step + PIXELS) % PIXELS);
      target.ramps[at] = ramp;
      target.shades[at] = 6 + step * 0.5;
      // The leaf is an arch: height 6 at the stem, 8 at step 3 and 7 at the last step. The value
      // replaces the soil's height instead of adding to it.
      target.ground[at] = 6 + Math.sin((step / 6) * Math.PI) * 2;
    }
  }
}

function water(land: Land): Field {
  // Marsh is the one land that meets both conditions. Jungle has longer blades, but not olive
  // grass.
  const ramp = land.grass === RAMP.olive && land.blade > 10 ? RAMP.olive : RAMP.teal;
  return computeField(PIXELS, PIXELS, true, (u, v, grain) => {
    const bendU = u + noise(u, v, 6, 6, 81) * 0.03;
    const bendV = v + noise(u, v, 6, 6, 82) * 0.03;
    // The sum comes close to 0 along thin lines where both noises are near zero. The reversed
    // smoothstep below brightens those lines by up to 2.6 and leaves the rest dark; the height
    // stays 0, so the water is flat.
    const net = Math.abs(noise(bendU, bendV, 12, 12, 83)) + Math.abs(noise(bendV, bendU, 20, 20, 84)) * 0.5;
    set(grain, ramp, 4.4 + smoothstep(0.16, 0.02, net) * 2.6 + noise(u, v, 9, 9, 85) * 0.7, 0);
  });
}

/** Snow is thickest in low places and leaves high ones uncovered. */
function snowOver(target: Field, cover: number, seed: number): void {
  for (let y = 0, at = 0; y < target.height; y++) {
    for (let x = 0; x < target.width; x++, at++) {
      const u = x / target.width;
      const v = y / target.height;
      const drift = fractal(u, v, 13, 3, seed);
      // The level up to which snow fills the ground. A cover of 0.9 gives 3.28 before drift,
      // trodden cobbles with 0.378 about 0.57, so more of the stones stick out.
      const depth = cover * 5.2 - 1.4 + drift * 2.6;
      const ground = target.ground[at]!;
      if (ground > depth) continue;
      // Snow counts as full from 1.6 above the ground. Below 0.3, less than 0.48 deep, the surface
      // keeps its colour and is just 2 tones lighter, which softens the edge of the snow.
      const thick = Math.min(1, (depth - ground) / 1.6);
      target.ramps[at] = thick < 0.3 ? target.ramps[at]! : RAMP.steel;
      target.shades[at] =
        thick < 0.3 ? target.shades[at]! + 2 : 12.2 + thick * 0.9 + noise(u, v, 80, 80, seed + 9) * 0.35;
      // The new height no longer depends on what lies beneath, so snow evens out the surface.
      // `ground` was read before this and still holds the old value.
      target.ground[at] = depth * 0.9 + drift * 0.8;
    }
  }
}

const PAINTERS: Record<GroundTile, (land: Land, random: RandomSource) => Field> = {
  [GROUND.Water]: water,
  [GROUND.Earth]: earth,
  [GROUND.Grass]: grass,
  [GROUND.Stone]: stone,
  [GROUND.Cobbles]: cobbles,
  [GROUND.Track]: track,
  [GROUND.Planks]: planks,
  [GROUND.Field]: field,
};

/** Snow on roads is trodden down. Other surfaces have as much as the climate. */
const SNOW_SHARE: Partial<Record<GroundTile, number>> = {
  [GROUND.Water]: 0,
  [GROUND.Cobbles]: 0.42,
  [GROUND.Track]: 0.45,
  [GROUND.Planks]: 0.4,
};

/**
 * The seed holds climate and tile but not the season, so pebbles and blades lie in the same places
 * in summer and winter. The factor 64 keeps the seeds of two climates apart as long as tile codes
 * stay below 64.
 */
export function paintGround(climate: Climate, season: Season, tile: GroundTile): TextureRecord {
  const land = LANDS[climate];
  const target = PAINTERS[tile](land, seededRandom(climate * 64 + tile));
  // `??` matters here: water has a share of 0, which `||` would turn into 1. Cobbles in the
  // woodlands get 0.9 * 0.42 = 0.378.
  const snow = season === 'winter' ? land.snow * (SNOW_SHARE[tile] ?? 1) : 0;
  // Snow comes after all scattering, so it can bury blades and pebbles, and before the lighting,
  // which needs the final heights.
  if (snow > 0) snowOver(target, snow, 91 + tile);
  return {
    frames: [lightField(target, { even: 0.95, relief: 0.8, hollows: 0.8 })],
    framesPerSecond: 0,
    worldWidth: TILE_METRES,
    worldHeight: TILE_METRES,
    glows: false,
  };
}
