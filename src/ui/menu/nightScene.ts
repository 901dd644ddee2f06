/** The main menu's background: a coast at nightfall, a town with lamps, and a traveller. */

import { seededRandom } from '../../core/random';

type Colour = readonly [red: number, green: number, blue: number];

/**
 * Splits 0xRRGGBB into its bytes: 0xffd070 gives 255, 208, 112. Red is not masked, so the number
 * must not exceed 0xffffff.
 */
const colour = (hex: number): Colour => [hex >> 16, (hex >> 8) & 255, hex & 255];
const ramp = (...shades: readonly number[]): readonly Colour[] => shades.map(colour);

/**
 * Ramps run from dark to light where `shade` treats them as brightness. Stars and reflections also
 * pick entries of this one by index (5, 6 and 9), so it cannot become shorter without changing
 * them.
 */
const SKY = ramp(
  0x0b0a1a,
  0x100f26,
  0x171535,
  0x221c46,
  0x372656,
  0x573260,
  0x84455e,
  0xb5654f,
  0xde9656,
  0xf4c684,
);
const WATER = ramp(0x0a0a19, 0x0e0f25, 0x151634, 0x232044, 0x3c2c52, 0x684158, 0xa2634f, 0xe0a05e);
const FAR_LAND = ramp(0x49325c, 0x3d2a54);
const HILLS = ramp(0x2b2045, 0x231a3b);
const STONE = ramp(0x120e20, 0x1b152c, 0x2b213c, 0x4a3850);
const ROOF = ramp(0x160f20, 0x2a1828, 0x47242e);
const EARTH = ramp(0x07060c, 0x0d0a12, 0x1a1216, 0x33201a, 0x5f3a20, 0x9a6428);
const LAMP = colour(0xffd070);
const EMBER = colour(0xe08838);

/** Dithering thresholds for shades between two colours. */
const BAYER = [0, 8, 2, 10, 12, 4, 14, 6, 3, 11, 1, 9, 15, 7, 13, 5].map((value) => (value + 0.5) / 16);

/** The picture's height in pixels. Each is drawn as a whole number of screen pixels. */
const PICTURE_HEIGHT = 250;
const FRAMES_PER_SECOND = 10;

/**
 * A single pixel that `flicker` redraws. A `phase` of 0 marks the traveller's lantern, which burns
 * brighter; other values shift and speed up the wave, so that neighbouring lights do not pulse
 * together.
 */
interface Glow {
  readonly x: number;
  readonly y: number;
  readonly colour: Colour;
  readonly phase: number;
}

/**
 * The painters share one picture and work from back to front: a later pixel simply replaces an
 * earlier one. `glows` collects the pixels that stay alive after painting.
 */
class Picture {
  readonly image: ImageData;
  readonly glows: Glow[] = [];

  constructor(
    readonly width: number,
    readonly height: number,
  ) {
    this.image = new ImageData(width, height);
  }

  /**
   * Points outside the picture are dropped, so painters may run over its edges without checks.
   * Without this, a point beyond the right edge would land at the start of the next row.
   */
  set(x: number, y: number, [red, green, blue]: Colour): void {
    const [px, py] = [Math.round(x), Math.round(y)];
    if (px < 0 || py < 0 || px >= this.width || py >= this.height) return;
    const at = (py * this.width + px) * 4;
    this.image.data[at] = red;
    this.image.data[at + 1] = green;
    this.image.data[at + 2] = blue;
    this.image.data[at + 3] = 255;
  }

  /** Sets a shade from 0 to 1 of a colour ramp, dithered. */
  shade(x: number, y: number, shades: readonly Colour[], light: number): void {
    // The cap of 0.9999 keeps the index below the last shade, so that the one after it exists.
    // With ten shades, light 1 gives 8.9991: shade 8, or 9 with dithering. Light 0.5 gives 4.5, a
    // share of 0.5, and half the pixels of each 4 by 4 block take shade 5 instead of 4.
    const at = Math.min(0.9999, Math.max(0, light)) * (shades.length - 1);
    // Mostly flat colour; dithered only near the border of two colours.
    const share = ((at % 1) - 0.5) * 2.1 + 0.5;
    // The thresholds repeat every four pixels in both directions. `& 3` also gives 0 to 3 for
    // negative coordinates, so points outside the picture still find a threshold before `set`
    // drops them.
    const more = share > BAYER[(Math.round(y) & 3) * 4 + (Math.round(x) & 3)]!;
    this.set(x, y, shades[Math.floor(at) + (more ? 1 : 0)]!);
  }

  /**
   * Keeps rounded coordinates, so that the square `flicker` fills later covers exactly the pixel
   * set here.
   */
  glow(x: number, y: number, light: Colour, phase: number): void {
    this.set(x, y, light);
    this.glows.push({ x: Math.round(x), y: Math.round(y), colour: light, phase });
  }
}

/** The outline of hills: a sum of waves, from 0 to about 1. */
function ridge(random: () => number, waves: readonly number[]): (x: number) => number {
  // The phases are drawn once, so the returned function gives the same height for the same x. Each
  // wave weighs 0.55 of the one before: three waves reach at most 1.85 / 1.8, about 1.03, and four
  // about 1.12. Each wave also takes one number from the shared generator.
  const parts = waves.map((times, index) => ({ times, phase: random() * 9, weight: 0.55 ** index }));
  return (x) =>
    parts.reduce((sum, { times, phase, weight }) => sum + weight * Math.abs(Math.sin(x * times + phase)), 0) /
    1.8;
}

/** Positions as fractions of the picture's width, chosen to stay clear of the menu. */
export interface Composition {
  readonly town: number;
  readonly traveller: number;
}

const OPEN: Composition = { town: 0.66, traveller: 0.86 };

/**
 * All painters draw from one generator with a fixed seed, so the same size and places give the
 * same picture again after a resize. Adding, removing or moving a random draw changes everything
 * painted after it. The order of the calls also decides what covers what.
 */
function paint(width: number, height: number, places: Composition): Picture {
  const picture = new Picture(width, height);
  const random = seededRandom(77);
  // A picture 250 pixels high has its horizon at row 160 and the foot of the town at row 162.
  const horizon = Math.round(height * 0.64);
  const town = { x: Math.round(width * places.town), y: horizon + 2 };
  paintSky(picture, horizon, town.x, random);
  paintLand(picture, horizon, random);
  paintWater(picture, horizon, town.x, random);
  paintTown(picture, town, random);
  paintShore(picture, places.traveller, random);
  return picture;
}

function paintSky(picture: Picture, horizon: number, sunX: number, random: () => number): void {
  const { width } = picture;
  const cloud = ridge(random, [3, 7, 17]);
  for (let y = 0; y <= horizon; y++) {
    for (let x = 0; x < width; x++) {
      // `up` is 1 at the top edge and 0 at the horizon. The light falls off upwards and away from
      // `sunX`, which is the town's middle, so the town stands before the brightest sky.
      const up = 1 - y / horizon;
      const aside = Math.abs(x - sunX) / width;
      let light = (1 - up) ** 2.1 * (1.02 - aside * 1.1) + 0.05;
      // Thin clouds, lit from below.
      const band = Math.sin(up * 23 + cloud(x / width + up) * 2.4);
      // Only the crests of the wave become cloud, and only in the lower 62 percent of the sky.
      // They fade out towards that limit and add at most about 0.16 of light.
      if (band > 0.72 && up < 0.62) light += (band - 0.72) * (0.62 - up) * 0.9;
      picture.shade(x, y, SKY, light);
    }
  }
  for (let count = 0; count < width * 0.5; count++) {
    // The power of 1.6 crowds the stars towards the top. None lies lower than 0.75 of the
    // horizon's height, which keeps them above the far hills: these rise at most about 0.22 of it,
    // to 0.78.
    const [x, y] = [random() * width, random() ** 1.6 * horizon * 0.75];
    const star = SKY[random() > 0.8 ? 9 : 5]!;
    if (random() > 0.75) picture.glow(x, y, star, random() * 7);
    else picture.set(x, y, star);
  }
  moon(picture, width * 0.5, horizon * 0.2, 9, ramp(0x29233f, 0x3d3452, 0x8d7f98, 0xc9bcbc, 0xf0e6d2));
  moon(picture, width * 0.565, horizon * 0.33, 4, ramp(0x271a30, 0x43222f, 0xa0524a, 0xd88a66));
}

function moon(picture: Picture, x: number, y: number, radius: number, shades: readonly Colour[]): void {
  for (let dy = -radius; dy <= radius; dy++) {
    for (let dx = -radius; dx <= radius; dx++) {
      // The extra 0.4 of the radius rounds the disc. With radius 9 the limit is 84.6 instead of
      // 81, so the point 9 across and 1 down (82) belongs to it, and the sides do not end in
      // single pixels.
      if (dx * dx + dy * dy > radius * radius + radius * 0.4) continue;
      // Lit from the side where the sun has set.
      const craters = (Math.sin(dx * 0.9 + 1) * Math.cos(dy * 1.1)) / 9;
      picture.shade(x + dx, y + dy, shades, 0.42 + (dx * 0.6 + dy * 0.5) / radius + craters);
    }
  }
}

function paintLand(picture: Picture, horizon: number, random: () => number): void {
  const { width } = picture;
  // Both outlines are drawn from the generator before any painting. The far layer must come first,
  // because the nearer hills are painted over it.
  const layers = [
    { line: ridge(random, [2.2, 5.1, 13, 29]), height: 0.2, shades: FAR_LAND },
    { line: ridge(random, [1.7, 6.3, 15, 41]), height: 0.12, shades: HILLS },
  ];
  for (const { line, height, shades } of layers) {
    for (let x = 0; x < width; x++) {
      const top = horizon - line(x / width) * height * horizon;
      // Each column runs from the ramp's first shade at the crest to its last near the horizon.
      // The added 1 avoids a division by zero where a crest touches the horizon.
      for (let y = Math.round(top); y <= horizon; y++)
        picture.shade(x, y, shades, (y - top) / (horizon - top + 1));
    }
  }
}

function paintWater(picture: Picture, horizon: number, sunX: number, random: () => number): void {
  const { width, height } = picture;
  for (let y = horizon + 1; y < height; y++) {
    const near = (y - horizon) / (height - horizon);
    for (let x = 0; x < width; x++) {
      const aside = Math.abs(x - sunX) / width;
      const wave = Math.sin(x * 0.11 + y * 2.7) * Math.sin(x * 0.043 - y * 1.3) * 0.16;
      // The light fades towards the viewer and away from the town's column, and the ripples fade
      // towards the viewer too.
      picture.shade(x, y, WATER, (0.62 - near * 0.75) * (1 - aside * 1.6) + wave * (1 - near));
    }
  }
  // The larger moon's reflection on the water.
  for (let count = 0; count < 70; count++) {
    const near = random();
    // The centre must match the larger moon's x in `paintSky`. The glints spread over 8 pixels at
    // the horizon and up to 34 nearer the viewer.
    const x = width * 0.5 + (random() - 0.5) * (8 + near * 26);
    picture.glow(x, horizon + 3 + near * (height - horizon) * 0.6, colour(0xa898b4), random() * 7);
  }
}

/**
 * `x` is the left edge, counted from the middle of the town; `base` is the lowest row. A `roof` of
 * 0 means a flat top with battlements.
 */
interface Tower {
  readonly x: number;
  readonly width: number;
  readonly height: number;
  readonly roof: number;
  readonly base: number;
}

function paintTown(picture: Picture, at: { x: number; y: number }, random: () => number): void {
  const rock = ridge(random, [9, 21, 47]);
  // A length in pixels, not a share of the width: the rock and its buildings keep their size in a
  // wider picture.
  const reach = 92;
  const groundAt = (dx: number) => {
    const slope = Math.max(0, 1 - Math.abs(dx) / reach);
    // The rock rises 30 pixels in the middle, plus up to about 5 of rough edge, and both shrink to
    // nothing at `reach`.
    return at.y - slope ** 0.8 * 30 - rock(dx / reach) * 5 * slope;
  };
  for (let dx = -reach; dx <= reach; dx++) {
    const top = groundAt(dx);
    for (let y = Math.round(top); y <= at.y + 2; y++) {
      const ledge = Math.sin(dx * 0.5 + Math.sin(y * 0.8) * 2.2) * Math.sin(y * 0.55 + dx * 0.07);
      picture.shade(at.x + dx, y, STONE, 0.16 + ledge * 0.3 - (y - top) * 0.004);
    }
  }
  const houses: Tower[] = [];
  // Houses start 5 to 9 pixels apart and are 6 to 11 wide, so they may overlap into a closed row.
  // Their base lies 2 pixels under the ground, which leaves no gap on the slope.
  for (let dx = -70; dx < 74; dx += 5 + Math.floor(random() * 5)) {
    const width = 6 + Math.floor(random() * 6);
    houses.push({
      x: dx,
      width,
      height: 4 + random() * 6,
      roof: 3 + random() * 4,
      base: groundAt(dx + width / 2) + 2,
    });
  }
  const keep = groundAt(0) + 3;
  const castle: Tower[] = [
    { x: -26, width: 9, height: 27, roof: 11, base: keep + 3 },
    { x: -16, width: 34, height: 17, roof: 0, base: keep },
    { x: 15, width: 10, height: 33, roof: 13, base: keep + 2 },
    { x: -6, width: 13, height: 47, roof: 17, base: keep },
    { x: 4, width: 6, height: 56, roof: 12, base: keep },
  ];
  // The castle comes before the houses, which therefore stand in front of it. Within the castle,
  // later towers cover earlier ones.
  for (const tower of castle) paintTower(picture, at.x, tower, random, 0.35);
  for (const house of houses) paintTower(picture, at.x, house, random, 0.6);
  // The lamps' reflections on the water.
  for (const { x, colour: light } of picture.glows.filter((glow) => glow.y > at.y - 60 && glow.y < at.y)) {
    // The filter returns a new array, so streaks added here are not reflected again. Its lower
    // bound also leaves out the moon's glints, which start one row below `at.y`.
    for (let streak = 0; streak < 3; streak++) {
      const y = at.y + 5 + random() ** 2 * 34;
      if (random() > 0.5)
        picture.glow(x + (random() - 0.5) * 4, y, light === LAMP ? EMBER : SKY[6]!, random() * 7);
    }
  }
}

function paintTower(
  picture: Picture,
  middle: number,
  tower: Tower,
  random: () => number,
  lamps: number,
): void {
  const [left, top] = [middle + tower.x, tower.base - tower.height];
  for (let dx = 0; dx < tower.width; dx++) {
    // Lit from the left: with a width of 10, column 0 is bright, columns 1 to 3 are half lit and
    // the rest is dark.
    const edge = dx === 0 ? 0.95 : dx / tower.width < 0.35 ? 0.55 : 0.2;
    const teeth = tower.roof === 0 && dx % 4 < 2 ? 2 : 0;
    for (let y = Math.round(top) - teeth; y <= tower.base; y++) picture.shade(left + dx, y, STONE, edge);
  }
  for (let rise = 0; rise < tower.roof; rise++) {
    // The roof juts out one pixel on each side at its foot and narrows to a point.
    const half = (tower.width / 2 + 1) * (1 - rise / tower.roof);
    for (let dx = -half; dx < half; dx++) {
      picture.shade(left + tower.width / 2 + dx, top - rise, ROOF, dx < -half * 0.3 ? 0.8 : 0.2);
    }
  }
  // Windows keep 3 rows from the top and 2 from the base, so a house of height 5 or less has none.
  for (let y = top + 3; y < tower.base - 2; y += 6) {
    for (let dx = 2; dx < tower.width - 1; dx += 4) {
      if (random() > lamps) continue;
      picture.glow(left + dx, y, random() > 0.3 ? LAMP : EMBER, random() * 7);
      if (random() > 0.5) picture.set(left + dx, y + 1, EMBER);
    }
  }
}

/** The near shore, a path along it, and a traveller with a lantern. */
function paintShore(picture: Picture, place: number, random: () => number): void {
  const { width, height } = picture;
  const line = ridge(random, [4, 9, 31]);
  const groundAt = (x: number) => {
    // The shore rises only right of 0.6 and left of 0.42 of the width. In between, the ground lies
    // just below the picture, at about row 252 or lower of 250, and the water reaches the bottom
    // edge.
    const right = Math.max(0, (x / width - 0.6) / 0.4);
    const left = Math.max(0, (0.42 - x / width) / 0.42);
    return height * (1.03 - right ** 0.7 * 0.24 - left ** 1.3 * 0.15) - line(x / width) * 5;
  };
  const traveller = { x: Math.round(width * place), y: 0 };
  traveller.y = Math.round(groundAt(traveller.x));
  const lantern = { x: traveller.x - 10, y: traveller.y - 10 };
  // The lantern's light: 1.1 at its centre and half of that about 20 pixels to the side. Height
  // differences count 1.4 times, which makes the pool of light wider than tall.
  const lit = (x: number, y: number) =>
    1.1 / (1 + ((x - lantern.x) ** 2 + ((y - lantern.y) * 1.4) ** 2) / 420);
  for (let x = 0; x < width; x++) {
    const top = Math.round(groundAt(x));
    const blade = random() > 0.45 ? random() * 4 : 0;
    for (let y = Math.round(top - blade); y < height; y++) {
      const rough = (Math.sin(x * 1.7 + y * 0.9) + Math.sin(x * 0.35 - y * 1.9)) * 0.05;
      picture.shade(x, y, EARTH, 0.06 + rough + lit(x, y) * (y < top ? 0.75 : 0.85 - (y - top) * 0.012));
    }
  }
  paintTraveller(picture, traveller.x, traveller.y, lit);
  // Painted last, so that nothing covers the lantern: a frame above and below three rows of light.
  // Their common phase of 0 makes these nine pixels flicker as one.
  for (let dy = -1; dy < 4; dy++) {
    for (let dx = -1; dx < 2; dx++) {
      if (dy === -1 || dy === 3) picture.set(lantern.x + dx, lantern.y + dy, EARTH[3]!);
      else picture.glow(lantern.x + dx, lantern.y + dy, LAMP, 0);
    }
  }
}

/** The traveller from the top: hood, cloak and boots. `o` is the face. */
const FIGURE = `
...####...
..######..
..#oo###..
..#oo###..
..######..
.########.
##########
##########
.#########
.#########
.########.
.########.
.########.
.#########
.#########
##########
..##..##..
..##..##..
..##..##..`
  .trim()
  .split('\n');
const CLOAK = ramp(0x0b0810, 0x1c0f18, 0x3c1a20, 0x6e2f24, 0xa8582e, 0xd89a54);
const FACE = ramp(0x3a2018, 0xb87848, 0xf0c088);

function paintTraveller(picture: Picture, x: number, y: number, lit: (x: number, y: number) => number): void {
  FIGURE.forEach((row, line) => {
    for (let column = 0; column < row.length; column++) {
      if (row[column] === '.') continue;
      // The figure's sixth column stands at x and its last row, the boots, at y. With 19 rows the
      // hood starts at y - 18.
      const [px, py] = [x - 5 + column, y - FIGURE.length + 1 + line];
      const facing = 1 - column / row.length;
      if (row[column] === 'o') picture.shade(px, py, FACE, lit(px, py));
      else picture.shade(px, py, CLOAK, lit(px, py) * (0.25 + facing * 0.75));
    }
  });
  // The arm with the lantern, and a staff in the other hand.
  for (let dx = 5; dx < 10; dx++) picture.shade(x - dx, y - 12, CLOAK, 0.8);
  for (let dy = -24; dy < 2; dy++) picture.shade(x + 6, y + dy, CLOAK, 0.42);
}

/** Paints the picture and animates its lights. Returns the function that stops it. */
export function showNightScene(
  canvas: HTMLCanvasElement,
  still: () => boolean,
  places: Composition = OPEN,
): () => void {
  const context = canvas.getContext('2d')!;
  let picture: Picture;
  const paintAnew = () => {
    // A window 1080 pixels high gives a scale of 4 and a picture 270 high. Rounding up the sizes
    // below makes the canvas cover the window, if need be with part of a pixel over the edge.
    const scale = Math.max(1, Math.round(innerHeight / PICTURE_HEIGHT));
    canvas.width = Math.ceil(innerWidth / scale);
    canvas.height = Math.ceil(innerHeight / scale);
    canvas.style.width = `${canvas.width * scale}px`;
    canvas.style.height = `${canvas.height * scale}px`;
    // Setting the canvas size has cleared it, so the new picture must be drawn at once. Its glows
    // replace the old ones, and `flicker` reads them from here on.
    picture = paint(canvas.width, canvas.height, places);
    context.putImageData(picture.image, 0, 0);
  };
  const flicker = (seconds: number) => {
    for (const {
      x,
      y,
      colour: [red, green, blue],
      phase,
    } of picture.glows) {
      // The wave adds or takes at most 0.3, so most lights move between 0.38 and 0.98 of their
      // colour. Each frame starts from the stored colour, so no light drifts darker over time.
      const light = phase === 0 ? 0.9 : 0.68;
      const now =
        light + 0.3 * Math.sin(seconds * (1.3 + (phase % 1)) + phase * 5) * Math.sin(seconds * 2.9 + phase);
      context.fillStyle = `rgb(${red * now} ${green * now} ${blue * now})`;
      context.fillRect(x, y, 1, 1);
    }
  };
  paintAnew();
  window.addEventListener('resize', paintAnew);
  // `still` is asked on each tick, so a change takes effect without a restart. While it returns
  // true, the lights keep their last shade.
  const timer = setInterval(() => !still() && flicker(performance.now() / 1000), 1000 / FRAMES_PER_SECOND);
  // The caller must run this when the canvas goes away; otherwise the timer and the resize
  // listener go on painting it.
  return () => {
    clearInterval(timer);
    window.removeEventListener('resize', paintAnew);
  };
}
