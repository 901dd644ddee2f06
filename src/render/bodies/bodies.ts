/**
 * People drawn as skinned meshes. The caller sets the bones' matrices; the GPU bends the meshes. Programs and
 * textures are created with the first mesh.
 */

import type { Palette } from '../../assets/records';
import type { SkinMesh } from '../../assets/tarnwick/body';
import { lengthOf } from '../../core/maths/scalar';
import type { MutableVec3 } from '../../core/units';
import { CONTACT_FRAGMENT } from '../figures/spriteGlsl';
import { DRAW_STATES, type Gpu } from '../gl/gpu';
import { GROUND_SHADOW_FRAGMENT } from '../gl/groundShadowGlsl';
import { Program, programsReady, TEXTURE_UNIT } from '../gl/program';
import { type GroundPass, newGroundPoint } from '../outdoors/groundPass';
import type { Body, BodyMesh } from '../types';
import type { View } from '../view';
import {
  BODY_CONTACT_VERTEX,
  BODY_FRAGMENT,
  BODY_KIND,
  BODY_SHADOW_VERTEX,
  BODY_VERTEX,
  HEADER_TEXELS,
  MAX_BONES,
  ROW_TEXELS,
} from './bodyGlsl';
import { UploadedBody } from './bodyMesh';

const ROW_FLOATS = ROW_TEXELS * 4;
/**
 * Bounding box of a body of size 1, limbs and weapons included: metres around its feet, below its soles and above them.
 */
const [REACH, BELOW, ABOVE] = [1.6, 0.8, 3];
/** Metres of a standing body of size 1. */
const [WIDTH, HEIGHT] = [0.8, 1.8];
/** Metres between soles and ground up to which a body stands on the ground, and not on a floor or a deck. */
const ON_GROUND_M = 0.7;
/** Thickness of the dark outlines, in metres. */
const OUTLINE_M = 0.011;
/** Distance from which the coarse mesh is drawn without outlines: metres, for a view as high as it is far. */
const FAR_M = 9;
const NO_BONE = -1;
/** Pixels per metre of the body's surface, as in the sprites of people. */
const PIXELS_PER_METRE = 50;
/** The player's own hands have this many times as many pixels. */
const HAND_PIXEL_FACTOR = 6;
const [LINES, NO_LINES] = [[1], [0]] as const;

class StandingBody implements Body {
  mesh: BodyMesh;
  readonly position: MutableVec3 = [0, 0, 0];
  yaw = 0;
  scale = 1;
  opacity = 1;
  readonly tint: MutableVec3 = [1, 1, 1];
  visible = true;
  onlyShade = false;
  held = false;
  gleam: Body['gleam'] = null;
  readonly matrices: Float32Array;
  inSight = true;
  /** Its outlines would be thinner than a pixel. */
  isFar = false;
  /** Factor on its opacity: lower while it hides the player. */
  clearance = 1;
  readonly #bodies: Bodies;

  get kind(): number {
    return this.held ? BODY_KIND.held : this.onlyShade ? BODY_KIND.onlyShade : BODY_KIND.stands;
  }

  constructor(bodies: Bodies, mesh: BodyMesh, bones: number) {
    this.#bodies = bodies;
    this.mesh = mesh;
    this.matrices = new Float32Array(bones * 12);
    for (let bone = 0; bone < bones; bone++)
      for (let axis = 0; axis < 3; axis++) this.matrices[bone * 12 + axis * 5] = 1;
  }

  release(): void {
    this.#bodies.remove(this);
  }
}

function setRows(rows: { first: number; count: number }, from: number, end: number): void {
  rows.first = from;
  rows.count = end - from;
}

interface Programs {
  readonly body: Program;
  readonly contact: Program;
  readonly shadow: Program;
}

export class Bodies {
  readonly #gpu: Gpu;
  readonly #meshes = new Set<UploadedBody>();
  readonly #bodies: StandingBody[] = [];
  #rows = 0;
  #data = new Float32Array(8 * ROW_FLOATS);
  #palette: Palette | null = null;
  #programs: Programs | null = null;
  #isReady = false;
  #ramps: WebGLTexture | null = null;
  #bones: WebGLTexture | null = null;
  /** Rows of the bones' texture. */
  #textureRows = 0;
  #empty: WebGLVertexArrayObject | null = null;
  readonly #first = new Float32Array(1);
  readonly #ground: Pick<GroundPass, 'pointAt'>;
  readonly #point = newGroundPoint();

  constructor(gpu: Gpu, ground: Pick<GroundPass, 'pointAt'>) {
    this.#gpu = gpu;
    this.#ground = ground;
  }

  set palette(palette: Palette) {
    this.#palette = palette;
    if (this.#programs) this.#sendPalette();
  }

  createMesh(mesh: SkinMesh): BodyMesh {
    if (!this.#programs) this.#createResources();
    return new UploadedBody(this.#gpu, this.#meshes, mesh);
  }

  createBody(mesh: BodyMesh, bones: number): Body {
    if (bones > MAX_BONES) throw new Error(`[renderer] a body has ${bones} bones, and ${MAX_BONES} at most`);
    const body = new StandingBody(this, mesh, bones);
    this.#bodies.push(body);
    return body;
  }

  remove(body: StandingBody): void {
    const at = this.#bodies.indexOf(body);
    if (at >= 0) this.#bodies.splice(at, 1);
  }

  offsetOrigin(dx: number, dz: number): void {
    for (const { position } of this.#bodies) {
      position[0] += dx;
      position[2] += dz;
    }
  }

  restore(): void {
    if (!this.#programs) return;
    this.#createResources();
    for (const mesh of this.#meshes) mesh.upload();
  }

  /** The driver compiles programs in the background. Bodies are drawn once all are ready. */
  #createResources(): void {
    const { gl } = this.#gpu;
    this.#programs = {
      body: new Program(gl, 'bodies', BODY_VERTEX, BODY_FRAGMENT),
      contact: new Program(gl, 'body contacts', BODY_CONTACT_VERTEX, CONTACT_FRAGMENT),
      shadow: new Program(gl, 'body shadows', BODY_SHADOW_VERTEX, GROUND_SHADOW_FRAGMENT),
    };
    this.#isReady = false;
    this.#empty = gl.createVertexArray();
    this.#ramps = this.#createTexture(TEXTURE_UNIT.ramps);
    this.#bones = this.#createTexture(TEXTURE_UNIT.bones);
    this.#textureRows = 0;
    this.#sendPalette();
  }

  #createTexture(unit: number): WebGLTexture {
    const { gl } = this.#gpu;
    const texture = gl.createTexture();
    this.#gpu.activate(unit);
    gl.bindTexture(gl.TEXTURE_2D, texture);
    gl.texParameteri(gl.TEXTURE_2D, gl.TEXTURE_MIN_FILTER, gl.NEAREST);
    gl.texParameteri(gl.TEXTURE_2D, gl.TEXTURE_MAG_FILTER, gl.NEAREST);
    return texture;
  }

  #sendPalette(): void {
    const { gl } = this.#gpu;
    const rgb = this.#palette?.rgb ?? new Uint8Array(768).fill(128);
    const colours = Uint8Array.from({ length: 1024 }, (_, at) =>
      (at & 3) < 3 ? rgb[(at >> 2) * 3 + (at & 3)]! : 255,
    );
    this.#gpu.activate(TEXTURE_UNIT.ramps);
    gl.bindTexture(gl.TEXTURE_2D, this.#ramps);
    gl.texImage2D(gl.TEXTURE_2D, 0, gl.RGBA8, 256, 1, 0, gl.RGBA, gl.UNSIGNED_BYTE, colours);
  }

  /** Finds the bodies in view, sorts them by mesh, and uploads their bones. */
  prepare(view: View, litHands: boolean): void {
    this.#rows = 0;
    if (this.#bodies.length === 0) return;
    this.#isReady ||= programsReady(this.#gpu.gl);
    for (let at = 0; at < this.#bodies.length; at++) {
      const body = this.#bodies[at]!;
      const { position, scale, visible } = body;
      body.inSight = visible && view.seesAround(position, REACH * scale, BELOW * scale, ABOVE * scale);
      body.clearance = body.held ? 1 : view.opacityAt(position, WIDTH * scale, HEIGHT * scale);
      const [x, , z] = view.fromEye(position);
      body.isFar = body.kind === BODY_KIND.stands && lengthOf(x!, z!) * view.tanY > FAR_M * scale;
    }
    for (const mesh of this.#meshes) this.#gather(mesh, litHands);
    if (this.#rows > 0) this.#send();
  }

  /**
   * Writes the rows in an order in which each draw needs one range: the player's own hands throw no shadow, and
   * bodies with `onlyShade` have nothing else, so these are at the two ends.
   */
  #gather(mesh: UploadedBody, litHands: boolean): void {
    const first = this.#rows;
    this.#writeAll(mesh, BODY_KIND.held, false, litHands);
    const held = this.#rows;
    this.#writeAll(mesh, BODY_KIND.stands, false, litHands);
    const near = this.#rows;
    this.#writeAll(mesh, BODY_KIND.stands, true, litHands);
    const far = this.#rows;
    this.#writeAll(mesh, BODY_KIND.onlyShade, false, litHands);
    setRows(mesh.near, first, near);
    setRows(mesh.far, near, far);
    setRows(mesh.shaded, held, this.#rows);
  }

  #writeAll(mesh: UploadedBody, kind: number, isFar: boolean, litHands: boolean): void {
    for (let at = 0; at < this.#bodies.length; at++) {
      const body = this.#bodies[at]!;
      if (body.inSight && body.mesh === mesh && body.kind === kind && body.isFar === isFar)
        this.#write(body, litHands);
    }
  }

  #write(body: StandingBody, litHands: boolean): void {
    const { position, yaw, scale, opacity, tint, held, gleam } = body;
    const at = this.#rows++ * ROW_FLOATS;
    if (at === this.#data.length) {
      const more = new Float32Array(at * 2);
      more.set(this.#data);
      this.#data = more;
    }
    const data = this.#data;
    data.set(position, at);
    data[at + 3] = scale;
    data.set(tint, at + 4);
    data[at + 7] = opacity * body.clearance;
    data[at + 8] = Math.sin(yaw);
    data[at + 9] = Math.cos(yaw);
    const ground = this.#ground.pointAt(position[0], position[2], this.#point);
    const isOnIt = ground !== null && Math.abs(ground.height - position[1]) < ON_GROUND_M;
    data[at + 10] = isOnIt ? ground.east : 0;
    data[at + 11] = isOnIt ? ground.north : 0;
    data[at + 12] = body.kind;
    data[at + 13] = held ? PIXELS_PER_METRE * HAND_PIXEL_FACTOR : PIXELS_PER_METRE;
    data[at + 14] = held ? OUTLINE_M / HAND_PIXEL_FACTOR : OUTLINE_M;
    data[at + 15] = Number(litHands || !held);
    for (let part = 0; part < 3; part++)
      data[at + 16 + part] = gleam ? gleam.colour[part]! * gleam.strength : 0;
    data[at + 19] = gleam ? gleam.bone : NO_BONE;
    data.set(body.matrices, at + HEADER_TEXELS * 4);
  }

  #send(): void {
    const { gl } = this.#gpu;
    this.#gpu.activate(TEXTURE_UNIT.bones);
    gl.bindTexture(gl.TEXTURE_2D, this.#bones);
    const room = this.#data.length / ROW_FLOATS;
    if (this.#textureRows < room) {
      this.#textureRows = room;
      gl.texImage2D(gl.TEXTURE_2D, 0, gl.RGBA32F, ROW_TEXELS, room, 0, gl.RGBA, gl.FLOAT, this.#data);
    } else gl.texSubImage2D(gl.TEXTURE_2D, 0, 0, 0, ROW_TEXELS, this.#rows, gl.RGBA, gl.FLOAT, this.#data);
  }

  draw(): void {
    if (this.#rows === 0 || !this.#programs || !this.#isReady) return;
    const { gl } = this.#gpu;
    const { body } = this.#programs;
    this.#gpu.setDrawState(DRAW_STATES.solid);
    body.use();
    body.setUniform('lines', NO_LINES);
    this.#drawMeshes(body, 'near', 'whole');
    this.#drawMeshes(body, 'far', 'coarse');
    // Outlines: the back faces of a slightly larger body, which show only around it.
    gl.cullFace(gl.FRONT);
    body.setUniform('lines', LINES);
    this.#drawMeshes(body, 'near', 'whole');
    gl.cullFace(gl.BACK);
  }

  #drawMeshes(program: Program, whom: 'near' | 'far' | 'shaded', part: 'whole' | 'coarse'): void {
    for (const mesh of this.#meshes) {
      const { first, count } = mesh[whom];
      if (count === 0) continue;
      this.#setFirstRow(program, first);
      this.#gpu.bindVertexArray(mesh.vao);
      this.#gpu.drawInstanced16(mesh[part].count, mesh[part].first, count);
    }
  }

  #setFirstRow(program: Program, row: number): void {
    this.#first[0] = row;
    program.setUniform('first', this.#first);
  }

  /** The dark patch under the feet, and the shadow of the sun. */
  drawShade(isSunny: boolean): void {
    if (this.#rows === 0 || !this.#programs || !this.#isReady) return;
    const { gl } = this.#gpu;
    const { contact, shadow } = this.#programs;
    contact.use();
    this.#setFirstRow(contact, 0);
    this.#gpu.bindVertexArray(this.#empty);
    gl.drawArraysInstanced(gl.TRIANGLE_STRIP, 0, 4, this.#rows);
    this.#gpu.drawCalls++;
    if (!isSunny) return;
    this.#gpu.setDrawState(DRAW_STATES.shadow);
    shadow.use();
    this.#drawMeshes(shadow, 'shaded', 'coarse');
  }
}
