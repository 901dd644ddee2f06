/**
 * Prototype for the look of ground and grass: up to a million blades, with wind, light and weather set by sliders.
 * Drag to look, W and S to move, G toggles the grass, T changes the surface. Walking on snow leaves footprints. Every
 * slider can be set in the address: `?lab=grassProto&blades=60000&wind-dir=90&weather=snow&surface=stone`.
 */

import { clamp, mix } from '../../core/maths/scalar';
import { facing } from '../../core/units';
import { Program, TEXTURE_UNIT } from '../../render/gl/program';
import { paintNoise } from '../../render/textures/noiseTexture';
import { queryParam, reportFrame, reportLoaded } from '../../systems/pageReport';
import { BLADE_VERTEX, GRASS_FRAGMENT, GROUND_FRAGMENT, RAIN_FRAGMENT, WHOLE_PICTURE } from './grassGlsl';
import './grassProto.css';

/**
 * Each entry is minimum, maximum, step and starting value. The key serves three times: as the
 * label beside the slider, as the key in `Meadow.values` and, with its odd characters replaced, as
 * the address parameter.
 */
const SLIDERS = {
  blades: [20_000, 1_200_000, 10_000, 1_200_000],
  height: [10, 120, 1, 54],
  wind: [0, 200, 1, 70],
  'wind dir': [0, 359, 1, 20],
  range: [10, 200, 1, 200],
  'tile m': [1, 8, 1, 2],
  'sun°': [-20, 90, 1, 34],
  warmth: [0, 100, 1, 35],
  'front s': [2, 90, 1, 9],
} as const;
type Slider = keyof typeof SLIDERS;

/** Amounts of cloud, mist, rain and snow, 0 to 1. */
const WEATHERS = {
  sunny: [0.1, 0.05, 0, 0],
  cloudy: [0.5, 0.1, 0, 0],
  overcast: [1, 0.2, 0, 0],
  fog: [0.8, 1, 0, 0],
  rain: [0.9, 0.35, 0.7, 0],
  thunder: [1, 0.4, 1, 0],
  snow: [0.85, 0.3, 0, 1],
} as const;
type Weather = keyof typeof WEATHERS;

/** From dark to light. Noise picks the shade of each pixel. */
const SURFACES = {
  grass: [0x22330f, 0x34491a, 0x4c6224, 0x6c7a34],
  dirt: [0x3a2817, 0x533b23, 0x6b4f31, 0x8a6b47],
  stone: [0x45443f, 0x5c5b55, 0x767469, 0x949184],
  sand: [0xa08550, 0xb99c63, 0xceb47a, 0xe0cb95],
} as const;
type Surface = keyof typeof SURFACES;

const TILE_SIZE = 256;
const HELP = 'drag to look · W/S to move · G grass · T ground · walk on snow to leave prints';
const EYE_HEIGHT = 1.7;
const STRIDE = 0.75;
const SPEED = 3.2;
/** Footprints are drawn into a repeating texture of this size, with 4 pixels per metre. */
const PRINTS_SIZE = 256;
/**
 * With 256 pixels the texture spans 64 m, so two spots 64 m apart share a pixel and a print shows
 * again at that distance.
 */
const PRINTS_PER_METRE = 4;
/**
 * Five vertices in a triangle strip make three triangles for each blade.
 */
const BLADE_VERTICES = 5;
/**
 * Caps the time step after a pause, such as a hidden tab, so that one frame walks at most 3.2 m.
 */
const MAX_FRAME_S = 1;

/** `grain` scales the pattern. Two scales drawn over each other hide the repetition. */
function paintSurface(surface: Surface, noise: Uint8Array, grain: number): Uint8Array {
  const colours = SURFACES[surface];
  const pixels = new Uint8Array(TILE_SIZE * TILE_SIZE * 4);
  for (let y = 0; y < TILE_SIZE; y++) {
    for (let x = 0; x < TILE_SIZE; x++) {
      // Reads one noise channel at `times` the frequency. The modulo wraps the position inside the
      // tile: x = 100 at 5 times reads column 500 % 256 = 244. `times` must be whole, both for a
      // valid index and so that the pattern meets itself at the tile's edge.
      const at = (channel: number, times: number) =>
        noise[(((y * times) % TILE_SIZE) * TILE_SIZE + ((x * times) % TILE_SIZE)) * 4 + channel]! / 255;
      // The weights add up to 1, so the shade stays within 0 to 1.
      const shade = at(0, 1) * 0.45 + at(1, grain) * 0.35 + at(2, grain * 3) * 0.2;
      // The stretch to -0.3 to 4.3 goes past both ends, and the clamp brings it back to the four
      // colours. A shade of 0.6 gives 2.46, so colour 2; a shade of 0 gives -1 after rounding
      // down, so colour 0.
      const colour = colours[clamp(Math.floor(shade * 4.6 - 0.3), 0, 3)]!;
      pixels.set([colour >> 16, (colour >> 8) & 255, colour & 255, 255], (y * TILE_SIZE + x) * 4);
    }
  }
  return pixels;
}

/**
 * Holds the settings, the walker and the weather, and draws them. `show` writes `values`,
 * `hasGrass` and `retro` directly, and the next `draw` picks them up. The surface has to go
 * through `setSurface`, because its textures must be repainted.
 */
class Meadow {
  readonly values = Object.fromEntries(
    Object.entries(SLIDERS).map(([name, [, , , initial]]) => {
      // Turns a slider's name into its address parameter: `wind dir` becomes `wind-dir`, and
      // `sun°` becomes `sun-` and then `sun`. An absent or unreadable number becomes NaN and falls
      // back to the starting value. A finite number is taken as given, since minimum and maximum
      // bind only the slider itself.
      const wish = Number(queryParam(name.replace(/\W+/g, '-').replace(/-$/, '')) ?? Number.NaN);
      return [name, Number.isFinite(wish) ? wish : initial];
    }),
  ) as Record<Slider, number>;
  surface: Surface = 'grass';
  hasGrass = true;
  retro = false;
  readonly #gl: WebGL2RenderingContext;
  /**
   * Painted once and kept, since each change of surface reads it again. Field initialisers run
   * before the constructor's body, so it is ready for the first `setSurface`.
   */
  readonly #noise = paintNoise();
  readonly #ground: Program;
  readonly #grass: Program;
  readonly #rain: Program;
  readonly #surfaces: readonly WebGLTexture[];
  readonly #prints: WebGLTexture;
  readonly #eye: [x: number, y: number, z: number] = [0, EYE_HEIGHT, 0];
  #yaw = 0.6;
  #pitch = -0.08;
  /**
   * Cloud, mist, rain and snow as drawn now, in the order used in `WEATHERS`. `#advance` replaces
   * the array and does not write into it, so a fade can keep the old one as its start.
   */
  #air: number[] = [...WEATHERS.sunny];
  /**
   * `from` stays fixed during a fade while `share` runs from 0 to 1. Null means that the weather
   * is settled.
   */
  #fade: { from: number[]; to: readonly number[]; share: number } | null = null;
  /**
   * Snow on the ground, 0 to 1. It lags behind the falling snow in `#air`.
   */
  #snowCover = 0;
  /**
   * Metres since the last stride was completed.
   */
  #walked = 0;
  #steps = 0;
  #seconds = 0;

  constructor(private readonly canvas: HTMLCanvasElement) {
    const gl = canvas.getContext('webgl2', { antialias: true });
    if (!gl) throw new Error('[lab] this page needs WebGL 2');
    this.#gl = gl;
    this.#ground = new Program(gl, 'ground', WHOLE_PICTURE, GROUND_FRAGMENT);
    this.#grass = new Program(gl, 'grass', BLADE_VERTEX, GRASS_FRAGMENT);
    this.#rain = new Program(gl, 'rain', WHOLE_PICTURE, RAIN_FRAGMENT);
    this.#surfaces = [gl.createTexture(), gl.createTexture()];
    this.#prints = gl.createTexture();
    // The texture stays bound to its own unit, so `#print` only has to activate that unit. New
    // storage is all zero, which means no prints. The wrap mode keeps its default, which repeats.
    gl.activeTexture(gl.TEXTURE0 + TEXTURE_UNIT.prints);
    gl.bindTexture(gl.TEXTURE_2D, this.#prints);
    gl.texStorage2D(gl.TEXTURE_2D, 1, gl.R8, PRINTS_SIZE, PRINTS_SIZE);
    gl.texParameteri(gl.TEXTURE_2D, gl.TEXTURE_MIN_FILTER, gl.LINEAR);
    this.setSurface('grass');
  }

  /**
   * Repaints both textures at their different grains and uploads them. They stay bound to their
   * units afterwards, which is why `draw` binds no textures.
   */
  setSurface(surface: Surface): void {
    const gl = this.#gl;
    this.surface = surface;
    const units = [TEXTURE_UNIT.colour, TEXTURE_UNIT.surfaces];
    for (const [index, texture] of this.#surfaces.entries()) {
      gl.activeTexture(gl.TEXTURE0 + units[index]!);
      gl.bindTexture(gl.TEXTURE_2D, texture);
      // Grain 5 reads the noise at 1, 5 and 15 times its frequency, and grain 2 at 1, 2 and 6
      // times.
      const pixels = paintSurface(surface, this.#noise, index === 0 ? 5 : 2);
      gl.texImage2D(gl.TEXTURE_2D, 0, gl.RGBA, TILE_SIZE, TILE_SIZE, 0, gl.RGBA, gl.UNSIGNED_BYTE, pixels);
      // The upload replaces only the full-size level. The smaller levels must be made again, or
      // distant ground would still show the previous surface.
      gl.generateMipmap(gl.TEXTURE_2D);
    }
  }

  /** Fades to the new weather over `front s` seconds. */
  fadeWeather(weather: Weather): void {
    // Starting from the present air rather than from the last target avoids a jump when the
    // weather changes in the middle of a fade.
    this.#fade = { from: this.#air, to: WEATHERS[weather], share: 0 };
  }

  /**
   * Takes pixels of pointer movement, 300 to a radian. The pitch stops at 1.5, just short of
   * straight up or down (about 1.57), so the view cannot tip over.
   */
  look(right: number, down: number): void {
    this.#yaw += right / 300;
    this.#pitch = clamp(this.#pitch - down / 300, -1.5, 1.5);
  }

  /**
   * Negative metres walk backwards, and both directions count towards the next stride. At 60
   * frames a second a step is about 0.053 m, so a stride is complete on the 15th frame, at 0.8 m.
   */
  walk(metres: number): void {
    const [sin, , cos] = facing(this.#yaw);
    this.#eye[0] += sin * metres;
    this.#eye[2] += cos * metres;
    this.#walked += Math.abs(metres);
    if (this.#walked < STRIDE) return;
    this.#walked = 0;
    // The stride is used up even without enough snow. Under full snowfall the cover reaches 0.3
    // after 2.5 seconds.
    if (this.#snowCover < 0.3) return;
    // Left and right feet alternate, 0.14 m to either side of the path. The vector (cos, -sin)
    // points to the walker's right.
    const side = this.#steps++ % 2 === 0 ? 0.14 : -0.14;
    this.#print(this.#eye[0] + cos * side, this.#eye[2] - sin * side, 255);
  }

  #print(x: number, z: number, depth: number): void {
    const gl = this.#gl;
    // The second modulo handles negative places, where `%` keeps the sign: -0.1 m gives pixel -1,
    // which becomes 255.
    const spot = (at: number) =>
      ((Math.floor(at * PRINTS_PER_METRE) % PRINTS_SIZE) + PRINTS_SIZE) % PRINTS_SIZE;
    gl.activeTexture(gl.TEXTURE0 + TEXTURE_UNIT.prints);
    const pixel = new Uint8Array([depth]);
    gl.texSubImage2D(gl.TEXTURE_2D, 0, spot(x), spot(z), 1, 1, gl.RED, gl.UNSIGNED_BYTE, pixel);
  }

  /**
   * Moves the clock, the fade and the snow cover on. `draw` calls it before any uniforms are set,
   * so all passes of a frame see the same state.
   */
  #advance(seconds: number): void {
    this.#seconds += seconds;
    // Without a fade, the air is mixed with itself at share 1 and stays as it is.
    const { from, to, share } = this.#fade ?? { from: this.#air, to: this.#air, share: 1 };
    // `front s` is read every frame, so moving the slider changes the speed of a fade under way.
    // At 9 seconds, a frame of 0.09 s adds 0.01.
    const come = Math.min(1, share + seconds / this.values['front s']);
    this.#air = to.map((part, index) => mix(from[index]!, part, come));
    this.#fade = come < 1 ? { from, to, share: come } : null;
    // Snow melts more slowly than it falls.
    const falls = this.#air[3]!;
    // Full snowfall covers the ground in about 8 seconds, and bare ground takes about 33 to
    // return. Melting starts only once the falling snow reaches exactly 0, so the cover still
    // grows while snow fades out.
    this.#snowCover = clamp(this.#snowCover + seconds * (falls > 0 ? falls * 0.12 : -0.03), 0, 1);
  }

  /**
   * Gives a program the values shared by all passes. The program must be in use first, since WebGL
   * sets uniforms on the current program.
   */
  #setUniforms(program: Program): void {
    const { values, canvas } = this;
    program.use();
    const height = (values['sun°'] * Math.PI) / 180;
    const wind = (values['wind dir'] * Math.PI) / 180;
    const [sin, , cos] = facing(this.#yaw);
    const [up, level] = [Math.sin(this.#pitch), Math.cos(this.#pitch)];
    // Three axes in turn: right, up and forward. `up` and `level` are the sine and cosine of the
    // pitch.
    program.setUniform('view', [cos, 0, -sin, -sin * up, level, -cos * up, sin * level, up, cos * level]);
    program.setUniform('eye', this.#eye);
    // The first value widens the second by the canvas's proportions: 1600 by 800 gives 1.24 and
    // 0.62.
    program.setUniform('lens', [(0.62 * canvas.width) / canvas.height, 0.62]);
    // The sun's compass direction is fixed and only its height changes. 0.5 and 0.87 keep the
    // vector close to length 1. Warmth travels as the fourth value.
    program.setUniform('sun', [
      Math.cos(height) * 0.5,
      Math.sin(height),
      Math.cos(height) * 0.87,
      values.warmth / 100,
    ]);
    program.setUniform('air', this.#air);
    program.setUniform('wind', [Math.sin(wind), Math.cos(wind), values.wind / 100]);
    program.setUniform('besides', [this.#seconds, values['tile m'], this.#snowCover, Number(this.retro)]);
  }

  draw(seconds: number): void {
    const gl = this.#gl;
    const { canvas, values } = this;
    const begun = performance.now();
    this.#advance(seconds);
    // Setting the size also clears the canvas, so each frame starts empty and follows the window.
    [canvas.width, canvas.height] = [innerWidth, innerHeight];
    gl.viewport(0, 0, canvas.width, canvas.height);
    gl.clear(gl.DEPTH_BUFFER_BIT);
    this.#setUniforms(this.#ground);
    // With the depth test off, the ground writes no depth either. The blades are therefore tested
    // only against each other and always land on top of the ground.
    gl.disable(gl.DEPTH_TEST);
    gl.drawArrays(gl.TRIANGLES, 0, 3);
    const blades = this.hasGrass && this.surface === 'grass' ? values.blades : 0;
    if (blades > 0) {
      this.#setUniforms(this.#grass);
      this.#grass.setUniform('meadow', [values.range, values.height / 100]);
      gl.enable(gl.DEPTH_TEST);
      gl.drawArraysInstanced(gl.TRIANGLE_STRIP, 0, BLADE_VERTICES, blades);
      gl.disable(gl.DEPTH_TEST);
    }
    // Rain and snow share this pass, which is skipped in dry weather. It comes last because it
    // blends over the finished picture.
    if (this.#air[2]! + this.#air[3]! > 0.01) {
      this.#setUniforms(this.#rain);
      gl.enable(gl.BLEND);
      gl.blendFunc(gl.SRC_ALPHA, gl.ONE_MINUS_SRC_ALPHA);
      gl.drawArrays(gl.TRIANGLES, 0, 3);
      gl.disable(gl.BLEND);
    }
    const triangles = blades * (BLADE_VERTICES - 2) + 1;
    // `scriptMs` is the time spent issuing the commands, not the time the graphics card needs to
    // carry them out.
    reportFrame({ scriptMs: performance.now() - begun, draws: 2, triangles });
  }
}

function rowOf(name: string, control: HTMLElement, value?: HTMLElement): HTMLElement {
  const row = document.createElement('label');
  row.append(name, control, ...(value ? [value] : []));
  return row;
}

function choiceOf<Name extends string>(
  names: readonly Name[],
  choose: (name: Name) => void,
): HTMLSelectElement {
  const choice = document.createElement('select');
  choice.append(...names.map((name) => new Option(name, name)));
  // The event fires only when the user chooses. Code that sets `value` must also make the change
  // itself, as `lay` and the address handling below do.
  choice.onchange = () => choose(choice.value as Name);
  return choice;
}

const namesOf = <Key extends string>(table: Readonly<Record<Key, unknown>>) => Object.keys(table) as Key[];

export function show(stage: HTMLElement): void {
  const canvas = stage.appendChild(document.createElement('canvas'));
  const meadow = new Meadow(canvas);
  const panel = stage.appendChild(document.createElement('form'));
  panel.className = 'grass-panel';
  for (const name of namesOf(SLIDERS)) {
    const [min, max, step] = SLIDERS[name];
    const slider = document.createElement('input');
    // The order matters: a range input fits its value to the limits it has at that moment. Set
    // before `max`, 60000 blades would be cut to the default maximum of 100.
    Object.assign(slider, { type: 'range', min, max, step, value: meadow.values[name] });
    const shown = document.createElement('output');
    shown.value = slider.value;
    slider.oninput = () => {
      meadow.values[name] = slider.valueAsNumber;
      shown.value = slider.value;
    };
    panel.append(rowOf(name, slider, shown));
  }
  const weather = choiceOf(namesOf(WEATHERS), (name) => meadow.fadeWeather(name));
  const surface = choiceOf(namesOf(SURFACES), (name) => lay(name));
  // Keeps the list and the meadow in step, whether the change comes from the list, the T key or
  // the address.
  const lay = (name: Surface) => {
    meadow.setSurface(name);
    surface.value = name;
  };
  const retro = document.createElement('input');
  retro.type = 'checkbox';
  retro.onchange = () => {
    meadow.retro = retro.checked;
  };
  const help = document.createElement('p');
  help.textContent = HELP;
  panel.append(rowOf('weather', weather), rowOf('surface', surface), rowOf('retro sky', retro), help);

  const wished = { weather: queryParam('weather'), surface: queryParam('surface') };
  // Unknown names are ignored. A known weather still fades in from the sunny start.
  if (wished.weather !== null && wished.weather in WEATHERS) {
    weather.value = wished.weather;
    meadow.fadeWeather(wished.weather as Weather);
  }
  if (wished.surface !== null && wished.surface in SURFACES) lay(wished.surface as Surface);

  const held = new Set<string>();
  addEventListener('keyup', ({ code }) => held.delete(code));
  addEventListener('keydown', ({ code }) => {
    held.add(code);
    if (code === 'KeyG') meadow.hasGrass = !meadow.hasGrass;
    const surfaces = namesOf(SURFACES);
    // The modulo leads from the last surface back to the first: (3 + 1) % 4 = 0.
    if (code === 'KeyT') lay(surfaces[(surfaces.indexOf(meadow.surface) + 1) % surfaces.length]!);
  });
  canvas.addEventListener('pointermove', ({ buttons, movementX, movementY }) => {
    if (buttons !== 0) meadow.look(movementX, movementY);
  });
  let [last, frames] = [performance.now(), 0];
  requestAnimationFrame(function draw(now) {
    // The first frame's timestamp can lie before the `performance.now()` taken above, so negative
    // steps become 0.
    const seconds = Math.min(MAX_FRAME_S, Math.max(0, (now - last) / 1000));
    last = now;
    // W and S held together cancel out. Walking comes before drawing, so the frame shows the new
    // position.
    meadow.walk((Number(held.has('KeyW')) - Number(held.has('KeyS'))) * SPEED * seconds);
    meadow.draw(seconds);
    if (++frames === 3) reportLoaded();
    requestAnimationFrame(draw);
  });
}
