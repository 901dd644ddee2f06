/** Pictures over the world that belong to it: the weapon in hand takes the light of the place. */

import type { Gpu } from '../gl/gpu';
import { LIGHT_GLSL } from '../gl/lightGlsl';
import { Program } from '../gl/program';
import type { Atlas } from '../textures/atlas';
import type { OverlayPicture } from '../types';
import type { WorldFrame } from './worldFrame';

const VERTEX = `${LIGHT_GLSL}
uniform vec4 box;  // middle of the lower edge and half the width, height; in the screen's measure
uniform vec4 rect; // on its layer
uniform float layer;
out vec3 texel;
out vec3 shade;

void main() {
  vec2 corner = vec2(gl_VertexID & 1, (gl_VertexID >> 1) & 1);
  texel = vec3((rect.xy + vec2(corner.x, 1.0 - corner.y) * rect.zw) / 1024.0, layer);
  vec3 before = vec3(0.0, -0.3, 0.0);
  shade = skylightOn(vec3(0.0, 0.4, 0.0)) + sunlight.rgb * 0.55 + lampsOn(before, vec3(0.0, 1.0, 0.0), 0.8);
  gl_Position = vec4(box.x + (corner.x * 2.0 - 1.0) * box.z, box.y + corner.y * box.w, 0.0, 1.0);
}`;

const FRAGMENT = `${LIGHT_GLSL}
uniform mediump sampler2DArray colourMap;
in vec3 texel;
in vec3 shade;
out vec4 shownColour;

void main() {
  vec4 colour = texture(colourMap, texel);
  if (colour.a < 0.5) discard;
  shownColour = vec4(shown(colour.rgb * colour.rgb * shade), 1.0);
}`;

export class Overlay {
  readonly #gpu: Gpu;
  readonly #atlas: Atlas;
  readonly #pictures: OverlayPicture[] = [];
  #program!: Program;
  #empty!: WebGLVertexArrayObject;

  constructor(gpu: Gpu, atlas: Atlas) {
    this.#gpu = gpu;
    this.#atlas = atlas;
    this.restore();
  }

  restore(): void {
    this.#program = new Program(this.#gpu.gl, 'overlay', VERTEX, FRAGMENT);
    this.#empty = this.#gpu.gl.createVertexArray();
  }

  add(picture: OverlayPicture): void {
    this.#pictures.push(picture);
  }

  draw(frame: WorldFrame): void {
    if (this.#pictures.length === 0) return;
    const { gl } = this.#gpu;
    const program = this.#program;
    program.use();
    gl.disable(gl.DEPTH_TEST);
    gl.disable(gl.CULL_FACE);
    gl.bindVertexArray(this.#empty);
    for (const picture of this.#pictures) {
      const record = this.#atlas.record(picture.archive, picture.record);
      const rect = record.frames[Math.min(picture.frame, record.frames.length - 1)]!;
      const height = picture.height * 2;
      const half = (picture.height * (rect.width / rect.height) * frame.height) / frame.width;
      this.#atlas.bind(rect.page);
      gl.uniform4f(
        program.place('box'),
        picture.x * 2 - 1,
        picture.y * 2 - 1,
        picture.mirrored ? -half : half,
        height,
      );
      gl.uniform4f(program.place('rect'), rect.x, rect.y, rect.width, rect.height);
      gl.uniform1f(program.place('layer'), rect.layer);
      gl.drawArrays(gl.TRIANGLE_STRIP, 0, 4);
      this.#gpu.drawCalls++;
    }
    this.#pictures.length = 0;
    gl.enable(gl.CULL_FACE);
    gl.enable(gl.DEPTH_TEST);
  }
}
