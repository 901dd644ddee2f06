/** Sprites over the frame that belong to the world, such as the weapon in hand: they take its light. */

import { DRAW_STATES, type Gpu } from '../gl/gpu';
import { LIGHT_GLSL } from '../gl/lightGlsl';
import { Program } from '../gl/program';
import { ATLAS_SIDE, type Atlas } from '../textures/atlas';
import type { OverlayPicture } from '../types';
import type { WorldFrame } from './worldFrame';

/**
 * The four corners come from `gl_VertexID` alone, without a vertex buffer: ids 0 to 3 give (0,0),
 * (1,0), (0,1) and (1,1), the order of a triangle strip. The texture row is turned over, so that
 * the upper corners read `rect.y`. Light is worked out for a fixed spot and direction, the same at
 * all corners, so a picture is lit evenly. With `takesLight` at 0 it gets a flat 0.9 instead,
 * times its tint.
 */
const VERTEX = `${LIGHT_GLSL}
uniform vec4 box; // middle of the lower edge, half the width, height; in clip space
uniform vec4 rect; // in pixels of its layer
uniform float layer;
uniform float takesLight;
uniform vec3 tint;
out vec3 texel;
out vec3 shade;

void main() {
  vec2 corner = vec2(gl_VertexID & 1, (gl_VertexID >> 1) & 1);
  texel = vec3((rect.xy + vec2(corner.x, 1.0 - corner.y) * rect.zw) / ${ATLAS_SIDE}.0, layer);
  vec3 before = vec3(0.0, -0.3, 0.0);
  shade = skylightOn(vec3(0.0, 0.4, 0.0)) + sunlight.rgb * 0.55 + lampsOn(before, vec3(0.0, 1.0, 0.0), 0.8);
  shade = mix(vec3(0.9), shade, takesLight) * tint;
  gl_Position = vec4(box.x + (corner.x * 2.0 - 1.0) * box.z, box.y + corner.y * box.w, 0.0, 1.0);
}`;

const PLAIN = [1, 1, 1] as const;
/** Radius of the glow around metal, in texture pixels. */
const GLEAM_REACH = 4;
/** Texture pixels along a cell that may have one scratch. */
const SCRATCH_FIELD = 22;
/** Aspect ratio of the classic screen. */
const OLD_ASPECT = 4 / 3;

/**
 * Alpha does two jobs: below 0.5 a pixel is empty, and from 0.95 to 0.99 it is metal, so a fully
 * opaque pixel is not. Empty pixels near metal get the glow: ring 1 counts 1.0, ring 4 still 0.25.
 * Lookups for it are clamped half a pixel inside `rect`, or neighbours in the atlas would glow
 * too. `wear` is the share of cells with a scratch: at 0.25, about a quarter have one, which
 * multiplies the light by 0.25 in the groove and 1.35 at the edge.
 */
const FRAGMENT = `${LIGHT_GLSL}
uniform mediump sampler2DArray colourMap;
uniform vec4 rect;
uniform vec4 gleam; // colour and strength
uniform float wear;
in vec3 texel;
in vec3 shade;
out vec4 shownColour;

float metalAt(vec2 at) {
  vec2 kept = clamp(at * ${ATLAS_SIDE}.0, rect.xy + 0.5, rect.xy + rect.zw - 0.5) / ${ATLAS_SIDE}.0;
  float solid = textureLod(colourMap, vec3(kept, texel.z), 0.0).a;
  return step(0.95, solid) * step(solid, 0.99);
}

/** Scratches, at most one per cell of the texture: dark, with a bright edge. */
float scratchAt(vec2 pixel) {
  vec2 field = floor(pixel / ${SCRATCH_FIELD}.0);
  vec3 chance = fract(sin(vec3(dot(field, vec2(127.1, 311.7)), dot(field, vec2(269.5, 183.3)), dot(field, vec2(419.2, 371.9)))) * 43758.5);
  if (chance.x > wear) return 0.0;
  vec2 from = pixel - (field + 0.3 + chance.yz * 0.4) * ${SCRATCH_FIELD}.0;
  vec2 along = vec2(cos(chance.y * 6.3), sin(chance.y * 6.3));
  if (abs(dot(from, along)) > ${SCRATCH_FIELD}.0 * 0.45 * chance.z) return 0.0;
  float aside = dot(from, vec2(-along.y, along.x));
  return abs(aside) < 0.8 ? -0.75 : abs(aside - 1.4) < 0.7 ? 0.35 : 0.0;
}

void main() {
  vec4 colour = texture(colourMap, texel);
  vec2 pixel = floor(texel.xy * ${ATLAS_SIDE}.0);
  float seconds = eye.w;
  // Waves run along the blade in two directions.
  float play = 0.55 + 0.25 * sin(pixel.y * 0.32 - seconds * 5.0 + sin(pixel.x * 0.21 + seconds * 2.0) * 1.6)
    + 0.2 * sin(pixel.x * 0.27 + seconds * 3.1);
  if (colour.a < 0.5) {
    if (gleam.a <= 0.0) discard;
    // Most of the texture is empty: a small mipmap level shows quickly whether anything is near.
    float anything = 0.0;
    for (int corner = 0; corner < 4; corner++) {
      vec2 beside = vec2(corner & 1, corner >> 1) * 2.0 - 1.0;
      vec2 at = clamp(texel.xy * ${ATLAS_SIDE}.0 + beside * ${GLEAM_REACH}.0, rect.xy + 0.5, rect.xy + rect.zw - 0.5);
      anything += textureLod(colourMap, vec3(at / ${ATLAS_SIDE}.0, texel.z), 3.0).a;
    }
    if (anything <= 0.0) discard;
    float near = 0.0;
    for (int ring = 1; ring <= ${GLEAM_REACH}; ring++) {
      for (int side = 0; side < 8; side++) {
        float turn = float(side) * 0.7854;
        float there = metalAt(texel.xy + vec2(cos(turn), sin(turn)) * float(ring) / ${ATLAS_SIDE}.0);
        near = max(near, there * (1.0 - float(ring - 1) / ${GLEAM_REACH}.0));
      }
    }
    if (near <= 0.0) discard;
    shownColour = vec4(shown(gleam.rgb * 1.8), near * min(1.0, gleam.a * play * 1.5));
    return;
  }
  vec3 lit = colour.rgb * colour.rgb * shade;
  if (wear > 0.0) lit *= 1.0 + scratchAt(pixel);
  float metal = step(0.95, colour.a) * step(colour.a, 0.99);
  // Bright waves run over the metal; between them it keeps its own colour.
  lit += gleam.rgb * (gleam.a * metal * pow(max(play, 0.0), 4.0) * 0.9);
  shownColour = vec4(shown(lit), 1.0);
}`;

export class Overlay {
  readonly #gpu: Gpu;
  readonly #atlas: Atlas;
  /**
   * Filled by `add`, read by `draw` and emptied by `endFrame`.
   */
  readonly #pictures: OverlayPicture[] = [];
  #program!: Program;
  #empty!: WebGLVertexArrayObject;

  constructor(gpu: Gpu, atlas: Atlas) {
    this.#gpu = gpu;
    this.#atlas = atlas;
    this.restore();
  }

  /**
   * Makes the GL objects anew. The constructor gets its first ones here too, hence the `!` on both
   * fields. Pictures already queued are kept.
   */
  restore(): void {
    this.#program = new Program(this.#gpu.gl, 'overlay', VERTEX, FRAGMENT);
    this.#empty = this.#gpu.gl.createVertexArray();
  }

  add(picture: OverlayPicture): void {
    this.#pictures.push(picture);
  }

  /**
   * Leaves the queue as it is, so `endFrame` has to follow. `frame` gives just its size here,
   * which must already be fitted.
   */
  draw(frame: WorldFrame, takesLight: boolean): void {
    if (this.#pictures.length === 0) return;
    const { gl } = this.#gpu;
    const program = this.#program;
    program.use();
    this.#gpu.setDrawState(DRAW_STATES.held);
    this.#gpu.bindVertexArray(this.#empty);
    for (const picture of this.#pictures) {
      const record = this.#atlas.record(picture.archive, picture.record, picture.dye);
      // A frame number past the end shows the last frame: 7 in a record of 5 gives index 4. The
      // record needs at least one frame.
      const rect = record.frames[Math.min(picture.frame, record.frames.length - 1)]!;
      const height = picture.height * 2;
      const aspect = picture.stretched ? OLD_ASPECT : frame.width / frame.height;
      // Half the width in clip space, from the height and the shape of the picture. At height 0.5,
      // a picture of 100 by 50 pixels in a 16:9 frame gives 0.5 * 2 / 1.78 = 0.56. If stretched,
      // it gives 0.5 * 2 / 1.33 = 0.75 in any window, the share it would have on a 4:3 screen.
      const half = (picture.height * (rect.width / rect.height)) / aspect;
      this.#atlas.bind(rect.page);
      // Positions go from 0..1 to -1..1. A negative half width swaps left and right, which also
      // reverses the winding of the triangles, so the draw state must not cull back faces.
      gl.uniform4f(
        program.uniformLocation('box'),
        picture.x * 2 - 1,
        picture.y * 2 - 1,
        picture.mirrored ? -half : half,
        height,
      );
      gl.uniform4f(program.uniformLocation('rect'), rect.x, rect.y, rect.width, rect.height);
      gl.uniform1f(program.uniformLocation('layer'), rect.layer);
      // Uniforms keep their value between draws, so all are set again for each picture, or one
      // would inherit the gleam or tint of the one before. Without a gleam the strength is 0, and
      // the shader discards empty pixels at once.
      const [red = 0, green = 0, blue = 0] = picture.gleam?.colour ?? [];
      gl.uniform4f(program.uniformLocation('gleam'), red, green, blue, picture.gleam?.strength ?? 0);
      gl.uniform1f(program.uniformLocation('wear'), picture.wear ?? 0);
      const [r, g, b] = picture.tint ?? PLAIN;
      gl.uniform3f(program.uniformLocation('tint'), r, g, b);
      gl.uniform1f(program.uniformLocation('takesLight'), Number(takesLight && !picture.unlit));
      gl.drawArrays(gl.TRIANGLE_STRIP, 0, 4);
      // The draw call above goes straight to `gl`, so it is counted here.
      this.#gpu.drawCalls++;
    }
  }

  /**
   * Call it after the last `draw` of a frame, or the same pictures appear again in the next one.
   */
  endFrame(): void {
    // Setting the length is slow, even if it does not change.
    if (this.#pictures.length > 0) this.#pictures.length = 0;
  }
}
