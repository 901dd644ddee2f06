/**
 * Records what our renderer draws during one turn of the camera, by wrapping the WebGL functions: every triangle with
 * its position relative to the camera and its texture. The other engine then draws the same scene.
 */

import { GROUND_SURFACES } from '../../../src/core/codes/ground';
import { HEIGHTS_PER_PIXEL, MAP_PIXEL_METRES, TILE_METRES, TOWN_BLOCK_METRES } from '../../../src/core/units';
import { SURFACE_MASK } from '../../../src/land/ground/ground';

/**
 * Must match the renderer's shaders: layers per texture sheet, number of terrain shapes, floats before the pieces of
 * terrain, and bits of a vertex number below the shape in an index.
 */
const SHEET_LAYERS = 128;
const [SHAPES, FIRSTS, POINT_BITS] = [10, 32, 16];

/** Textures of one size in a texture array. */
export interface TextureArray {
  readonly width: number;
  readonly height: number;
  /** Capacity in layers. */
  readonly room?: number;
  readonly layers: Uint8Array[];
}

export interface DrawnMesh {
  readonly textures: TextureArray;
  /** Has transparent pixels (alpha test). */
  readonly hasAlpha: boolean;
  readonly castsShadow: boolean;
  /** Relative to the camera: east, up, north. */
  readonly positions: number[];
  readonly normals: number[];
  /** u, v and texture layer. */
  readonly texels: number[];
  readonly indices: number[];
}

export interface DrawnScene {
  readonly statics: readonly DrawnMesh[];
  /** Sprites of people, whose vertices change every frame. */
  readonly people: readonly DrawnMesh[];
}

type Gl = WebGL2RenderingContext;
type GlListener = (gl: Gl, ...args: never[]) => void;

/** Mode, counts, type of the indices, offsets, instances, number of draws. */
type InstancedDraws = readonly [number, Int32Array, 0, number, Int32Array, 0, Int32Array, 0, number];

/** Replaces multi-draw calls by single draws. Returns a function that restores them. */
export function splitMultiDraws(gl: Gl): () => void {
  const many = gl.getExtension('WEBGL_multi_draw');
  if (!many) return () => {};
  const calls = Object.getPrototypeOf(many) as WEBGL_multi_draw;
  const { multiDrawElementsWEBGL, multiDrawElementsInstancedWEBGL } = calls;
  calls.multiDrawElementsWEBGL = (mode, counts: Int32Array, _, type, offsets: Int32Array, _1, length) => {
    for (let at = 0; at < length; at++) gl.drawElements(mode, counts[at]!, type, offsets[at]!);
  };
  calls.multiDrawElementsInstancedWEBGL = (...args) => {
    const [mode, counts, , type, offsets, , instances, , length] = args as unknown as InstancedDraws;
    for (let at = 0; at < length; at++)
      gl.drawElementsInstanced(mode, counts[at]!, type, offsets[at]!, instances[at]!);
  };
  return () => Object.assign(calls, { multiDrawElementsWEBGL, multiDrawElementsInstancedWEBGL });
}

/**
 * Calls the listeners after each call of the named WebGL functions, for all contexts. Returns a function that removes
 * them.
 */
export function listenToGl(listeners: Readonly<Record<string, GlListener>>): () => void {
  const calls = WebGL2RenderingContext.prototype as unknown as Record<string, (...args: never[]) => unknown>;
  const own = Object.fromEntries(Object.keys(listeners).map((name) => [name, calls[name]!]));
  for (const [name, call] of Object.entries(own)) {
    calls[name] = function (this: Gl, ...args: never[]) {
      const answer = call.apply(this, args);
      listeners[name]!(this, ...args);
      return answer;
    };
  }
  return () => Object.assign(calls, own);
}

/** Copies of the buffers and textures that were uploaded to the GPU. */
class GpuMemory {
  readonly buffers = new Map<unknown, Uint8Array>();
  readonly textures = new Map<unknown, TextureArray>();
  /** Buffers that were updated after their creation. */
  readonly rewritten = new Set<unknown>();

  readonly listeners: Readonly<Record<string, GlListener>> = {
    bufferData: (gl, target: number, data: number | ArrayBuffer | ArrayBufferView) => {
      const bytes = typeof data === 'number' ? new Uint8Array(data) : bytesOf(data).slice();
      this.buffers.set(boundBuffer(gl, target), bytes);
    },
    bufferSubData: (
      gl,
      target: number,
      at: number,
      data: Uint8Array | Float32Array,
      from = 0,
      length = 0,
    ) => {
      const buffer = boundBuffer(gl, target);
      const bytes = bytesOf(data);
      const each = data.BYTES_PER_ELEMENT;
      const sent = length > 0 ? bytes.subarray(from * each, (from + length) * each) : bytes;
      this.buffers.get(buffer)?.set(sent, at);
      this.rewritten.add(buffer);
    },
    texStorage3D: (
      gl,
      target: number,
      _levels: number,
      _format: number,
      width: number,
      height: number,
      room: number,
    ) => {
      if (target !== gl.TEXTURE_2D_ARRAY) return;
      this.textures.set(gl.getParameter(gl.TEXTURE_BINDING_2D_ARRAY), { width, height, room, layers: [] });
    },
    texSubImage3D: (
      gl,
      target: number,
      level: number,
      x: number,
      y: number,
      layer: number,
      width: number,
      height: number,
      _depth: number,
      format: number,
      _type: number,
      data: ArrayBufferView,
    ) => {
      const textures = this.textures.get(gl.getParameter(gl.TEXTURE_BINDING_2D_ARRAY));
      if (target !== gl.TEXTURE_2D_ARRAY || level > 0 || !textures) return;
      const pixel = format === gl.RED_INTEGER ? 1 : format === gl.RG_INTEGER ? 8 : 4;
      const whole = textures.layers[layer] ?? new Uint8Array(textures.width * textures.height * pixel);
      textures.layers[layer] = whole;
      const bytes = bytesOf(data);
      for (let row = 0; row < height; row++) {
        const from = row * width * pixel;
        whole.set(bytes.subarray(from, from + width * pixel), ((y + row) * textures.width + x) * pixel);
      }
    },
  };
}

function bytesOf(data: ArrayBuffer | ArrayBufferView): Uint8Array {
  return ArrayBuffer.isView(data)
    ? new Uint8Array(data.buffer, data.byteOffset, data.byteLength)
    : new Uint8Array(data);
}

function boundBuffer(gl: Gl, target: number): unknown {
  if (target === gl.ARRAY_BUFFER) return gl.getParameter(gl.ARRAY_BUFFER_BINDING);
  if (target === gl.UNIFORM_BUFFER) return gl.getParameter(gl.UNIFORM_BUFFER_BINDING);
  return target === gl.ELEMENT_ARRAY_BUFFER ? gl.getParameter(gl.ELEMENT_ARRAY_BUFFER_BINDING) : null;
}

/** Adds a vertex to a mesh, by its index in the buffer. */
type AddVertex = (mesh: DrawnMesh, index: number) => void;
type Attribute = (index: number, part: number) => number;

/** Reads the state of the current program during a draw call. */
class DrawCall {
  constructor(
    readonly gl: Gl,
    readonly program: WebGLProgram,
    readonly memory: GpuMemory,
    private readonly eye: ArrayLike<number>,
  ) {}

  has(name: string): boolean {
    return this.gl.getUniformLocation(this.program, name) !== null;
  }

  uniform(name: string): ArrayLike<number> {
    const value: unknown = this.gl.getUniform(this.program, this.gl.getUniformLocation(this.program, name)!);
    return typeof value === 'number' ? [value] : (value as Float32Array);
  }

  /** The array texture that a sampler reads. */
  texture(sampler: string): unknown {
    const { gl } = this;
    const active = gl.getParameter(gl.ACTIVE_TEXTURE) as number;
    gl.activeTexture(gl.TEXTURE0 + this.uniform(sampler)[0]!);
    const texture: unknown = gl.getParameter(gl.TEXTURE_BINDING_2D_ARRAY);
    gl.activeTexture(active);
    return texture;
  }

  /** A vec3 that is the same for all vertices of a draw call. */
  shared(name: string): readonly number[] {
    const { gl } = this;
    const place = gl.getAttribLocation(this.program, name);
    if (gl.getVertexAttrib(place, gl.VERTEX_ATTRIB_ARRAY_ENABLED)) {
      const attribute = this.attribute(name);
      return [0, 1, 2].map((part) => attribute(0, part));
    }
    return Array.from(gl.getVertexAttrib(place, gl.CURRENT_VERTEX_ATTRIB) as Float32Array).slice(0, 3);
  }

  /** Position of the drawn object relative to the camera. */
  offset(): readonly number[] {
    if (this.has('offset')) return Array.from(this.uniform('offset'));
    return this.shared('stands').map((metres, axis) => metres - this.eye[axis]!);
  }

  attribute(name: string): Attribute {
    const { gl } = this;
    const place = gl.getAttribLocation(this.program, name);
    const ask = (what: number): unknown => gl.getVertexAttrib(place, what);
    const bytes = this.memory.buffers.get(ask(gl.VERTEX_ATTRIB_ARRAY_BUFFER_BINDING))!;
    const view = new DataView(bytes.buffer);
    const stride = ask(gl.VERTEX_ATTRIB_ARRAY_STRIDE) as number;
    const first = gl.getVertexAttribOffset(place, gl.VERTEX_ATTRIB_ARRAY_POINTER);
    switch (ask(gl.VERTEX_ATTRIB_ARRAY_TYPE)) {
      case gl.FLOAT:
        return (index, part) => view.getFloat32(first + index * stride + part * 4, true);
      case gl.UNSIGNED_SHORT:
        return (index, part) => view.getUint16(first + index * stride + part * 2, true);
      case gl.BYTE:
        return (index, part) => view.getInt8(first + index * stride + part) / 127;
      default:
        return (index, part) => view.getUint8(first + index * stride + part);
    }
  }
}

function modelVertex(drawing: DrawCall): AddVertex {
  const [position, normal, uv, picture] = ['position', 'normal', 'uv', 'picture'].map((name) =>
    drawing.attribute(name),
  ) as [Attribute, Attribute, Attribute, Attribute];
  const turn = drawing.uniform('turn');
  const offset = drawing.offset();
  const { room = 0 } = drawing.memory.textures.get(drawing.texture('wallsMap'))!;
  const sheetLayers = room > SHEET_LAYERS ? SHEET_LAYERS : 0;
  const turned = (of: Attribute, index: number, axis: number) =>
    turn[axis]! * of(index, 0) + turn[axis + 3]! * of(index, 1) + turn[axis + 6]! * of(index, 2);
  return ({ positions, normals, texels }, index) => {
    for (let axis = 0; axis < 3; axis++) {
      positions.push(turned(position, index, axis) + offset[axis]!);
      normals.push(turned(normal, index, axis));
    }
    texels.push(uv(index, 0), uv(index, 1), picture(index, 0) + (picture(index, 3) >> 2) * sheetLayers);
  };
}

/** An upright sprite that faces the camera. */
function spriteVertex(drawing: DrawCall): AddVertex {
  const [foot, size, rect, kind] = ['foot', 'size', 'rect', 'kind'].map((name) =>
    drawing.attribute(name),
  ) as [Attribute, Attribute, Attribute, Attribute];
  const offset = drawing.offset();
  return ({ positions, normals, texels }, index) => {
    const [right, up] = [index & 1, (index >> 1) & 1];
    const [x, z] = [foot(index, 0) + offset[0]!, foot(index, 2) + offset[2]!];
    const aside = ((right - 0.5) * size(index, 0)) / (Math.hypot(x, z) || 1);
    positions.push(x + z * aside, foot(index, 1) + offset[1]! + up * size(index, 1), z - x * aside);
    normals.push(0, 1, 0);
    const [east, south] = [
      rect(index, 0) + right * rect(index, 2),
      rect(index, 1) + (1 - up) * rect(index, 3),
    ];
    texels.push(east / 1024, south / 1024, kind(index, 0));
  };
}

/** Terrain, simplified: one texture per triangle, without blending between surfaces or climates. */
function terrainVertex(drawing: DrawCall, land: Land): AddVertex {
  const side = HEIGHTS_PER_PIXEL;
  const pageOf = (sampler: string) =>
    drawing.memory.textures.get(drawing.texture(sampler))!.layers[land.page]!;
  const [surfaces, heights] = [pageOf('surfacesMap'), pageOf('heightsMap')];
  const points = new DataView(heights.buffer);
  const first = land.climate * GROUND_SURFACES.length;
  return ({ positions, normals, texels }, index) => {
    const number = (index & ((1 << POINT_BITS) - 1)) + land.firstPoint;
    const hangs = number >= side * side;
    const point = number - (hangs ? side * side : 0);
    const [column, row] = [Math.floor(point / side), point % side];
    const [x, z] = [column * TILE_METRES, row * TILE_METRES];
    const height = points.getFloat32(point * 8, true) - (hangs ? land.skirt : 0);
    positions.push(land.offset[0]! + x, land.offset[1]! + height, land.offset[2]! + z);
    const slope = (at: number) => points.getInt16(point * 8 + at, true) / 32767;
    normals.push(slope(4), 1, slope(6));
    const surface = surfaces[Math.min(row * 2, 255) * 256 + Math.min(column * 2, 255)]! & SURFACE_MASK;
    texels.push(column * 2, row * 2, first + (surface < 4 ? Math.max(surface, 1) : surface - 36));
  };
}

/** One piece of terrain in an instanced draw call. */
interface Land {
  /** Position of its map pixel relative to the camera. */
  readonly offset: readonly number[];
  readonly page: number;
  readonly climate: number;
  readonly firstPoint: number;
  readonly skirt: number;
}

/** Reads them from the uniform buffer, 8 floats each. */
function landsOf(drawing: DrawCall, shape: number, count: number, eye: ArrayLike<number>): Land[] {
  const { gl, program, memory } = drawing;
  const block = gl.getUniformBlockIndex(program, 'Land');
  const binding = gl.getActiveUniformBlockParameter(program, block, gl.UNIFORM_BLOCK_BINDING) as number;
  const buffer: unknown = gl.getIndexedParameter(gl.UNIFORM_BUFFER_BINDING, binding);
  const start = gl.getIndexedParameter(gl.UNIFORM_BUFFER_START, binding) as number;
  const numbers = new Float32Array(memory.buffers.get(buffer)!.buffer, start);
  // Varied land comes after plain land.
  const first = numbers[drawing.has('climateEdgesMap') ? SHAPES + shape : shape]!;
  return Array.from({ length: count }, (_, index) => {
    const at = FIRSTS + (first + index) * 8;
    const [x = 0, y = 0, z = 0, own = 0, climates = 0, , firstPoint = 0, skirt = 0] = numbers.subarray(
      at,
      at + 8,
    );
    const offset = [x - eye[0]!, y - eye[1]!, z - eye[2]!];
    return { offset, page: own & 255, climate: (climates >> 16) & 15, firstPoint, skirt };
  });
}

function farTerrainVertex(drawing: DrawCall): AddVertex {
  const [point, slope, climate] = ['point', 'slope', 'climate'].map((name) => drawing.attribute(name)) as [
    Attribute,
    Attribute,
    Attribute,
  ];
  const offset = drawing.offset();
  const [, , near = 0] = Array.from(drawing.uniform('place'));
  return ({ positions, normals, texels }, index) => {
    const [height, east, north] = [Math.max(0, point(index, 0)), point(index, 1), point(index, 2)];
    const away = Math.max(Math.abs(east - MAP_PIXEL_METRES / 2), Math.abs(north - MAP_PIXEL_METRES / 2));
    const sunk = away < near ? 40 + 0.12 * height : 0;
    positions.push(offset[0]! + east, offset[1]! + height - sunk, offset[2]! + north);
    normals.push(slope(index, 0), 1, slope(index, 1));
    texels.push(0, 0, climate(index, 0));
  };
}

/** Distant terrain has a plain colour per climate instead of textures. */
const FAR_COLOURS: TextureArray = {
  width: 1,
  height: 1,
  layers: Array.from({ length: 256 }, () => new Uint8Array([90, 105, 60, 255])),
};

function emptyMesh(textures: TextureArray, hasAlpha: boolean, castsShadow: boolean): DrawnMesh {
  return {
    textures,
    hasAlpha,
    castsShadow,
    positions: [],
    normals: [],
    texels: [],
    indices: [],
  };
}

/** The triangles of one draw call. */
interface Triangles {
  readonly gl: Gl;
  readonly count: number;
  readonly type: number;
  readonly offset: number;
}

interface NewPiece {
  readonly mesh: DrawnMesh;
  readonly corner: AddVertex;
  /** Size in metres of the squares that the mesh is split into. Null if it stays whole. */
  readonly side: number | null;
}

/** An index buffer, and which of its triangles were drawn. */
interface Piece extends NewPiece {
  readonly indices: Uint16Array | Uint32Array;
  readonly drawn: Uint8Array;
}

class DrawRecorder {
  readonly people = new Map<unknown, DrawnMesh>();
  readonly #known = new Set<string>();
  readonly #pieces = new Map<string, Piece>();
  readonly #numbers = new Map<unknown, number>();
  /** Terrain meshes by page; one page is one map pixel. */
  readonly #lands = new Map<number, DrawnMesh>();

  constructor(
    private readonly memory: GpuMemory,
    private readonly eye: ArrayLike<number>,
  ) {}

  #numberOf(thing: unknown): number {
    const number = this.#numbers.get(thing) ?? this.#numbers.size;
    this.#numbers.set(thing, number);
    return number;
  }

  readonly recordDraw = (gl: Gl, _mode: number, count: number, type: number, offset: number): void => {
    const drawing = new DrawCall(
      gl,
      gl.getParameter(gl.CURRENT_PROGRAM) as WebGLProgram,
      this.memory,
      this.eye,
    );
    // Skip shadow passes: the other engine renders its own shadows.
    if (drawing.has('lightMatrix')) return;
    const isModel = drawing.has('turn');
    const isSprite = drawing.has('colourMap') && gl.getAttribLocation(drawing.program, 'foot') >= 0;
    if (!isModel && !isSprite && !drawing.has('tints')) return;
    const corner = (isModel ? modelVertex : isSprite ? spriteVertex : farTerrainVertex)(drawing);
    const texture = isModel ? drawing.texture('wallsMap') : isSprite ? drawing.texture('colourMap') : null;
    const textures = isModel || isSprite ? this.memory.textures.get(texture)! : FAR_COLOURS;
    const shaders = gl.getAttachedShaders(drawing.program) ?? [];
    const hasAlpha = shaders.some((shader) => gl.getShaderSource(shader)?.includes('discard'));
    const empty = () => emptyMesh(textures, hasAlpha, isModel || isSprite);
    const feet = isSprite && gl.getVertexAttrib(0, gl.VERTEX_ATTRIB_ARRAY_BUFFER_BINDING);
    if (feet && this.memory.rewritten.has(feet)) {
      if (!this.people.has(texture)) this.people.set(texture, empty());
      this.#meetPeople(this.people.get(texture)!, corner, count / 6);
      return;
    }
    const key = [gl.getParameter(gl.VERTEX_ARRAY_BINDING), texture, `${drawing.offset()} ${hasAlpha}`].map(
      (part) => this.#numberOf(part),
    );
    this.#meetTriangles(`${key}`, { gl, count, type, offset }, () => ({
      mesh: empty(),
      corner,
      side: isModel ? TOWN_BLOCK_METRES : isSprite ? MAP_PIXEL_METRES : null,
    }));
  };

  /** Records instanced draws of terrain. Water uses such draws too, but is skipped. */
  readonly recordInstanced = (
    gl: Gl,
    _mode: number,
    count: number,
    type: number,
    offset: number,
    things: number,
  ): void => {
    const program = gl.getParameter(gl.CURRENT_PROGRAM) as WebGLProgram;
    const drawing = new DrawCall(gl, program, this.memory, this.eye);
    if (!drawing.has('surfacesMap')) return;
    const textures = this.memory.textures.get(drawing.texture('groundMap'))!;
    const bytes = this.memory.buffers.get(gl.getParameter(gl.ELEMENT_ARRAY_BUFFER_BINDING))!;
    const shape = new Uint32Array(bytes.buffer)[offset / 4]! >> POINT_BITS;
    for (const land of landsOf(drawing, shape, things, this.eye)) {
      const mesh = this.#lands.get(land.page) ?? emptyMesh(textures, false, false);
      this.#lands.set(land.page, mesh);
      this.#meetTriangles(`land ${land.page} ${land.firstPoint}`, { gl, count, type, offset }, () => ({
        mesh,
        corner: terrainVertex(drawing, land),
        side: null,
      }));
    }
  };

  #meetTriangles(key: string, { gl, count, type, offset }: Triangles, begin: () => NewPiece): void {
    let piece = this.#pieces.get(key);
    if (!piece) {
      const bytes = this.memory.buffers.get(gl.getParameter(gl.ELEMENT_ARRAY_BUFFER_BINDING))!;
      const indices =
        type === gl.UNSIGNED_SHORT ? new Uint16Array(bytes.buffer) : new Uint32Array(bytes.buffer);
      piece = { ...begin(), indices, drawn: new Uint8Array(indices.length / 3) };
      this.#pieces.set(key, piece);
    }
    const first = offset / piece.indices.BYTES_PER_ELEMENT / 3;
    piece.drawn.fill(1, first, first + count / 3);
  }

  /** The buffer holds only the people in view, so each frame may add new ones. */
  #meetPeople(mesh: DrawnMesh, corner: AddVertex, count: number): void {
    for (let person = 0; person < count; person++) {
      const one: DrawnMesh = { ...mesh, positions: [], normals: [], texels: [], indices: [] };
      for (let index = 0; index < 4; index++) corner(one, person * 4 + index);
      const key = one.positions.map((metres) => metres.toFixed(1)).join();
      if (this.#known.has(key)) continue;
      this.#known.add(key);
      const first = mesh.positions.length / 3;
      mesh.positions.push(...one.positions);
      mesh.normals.push(...one.normals);
      mesh.texels.push(...one.texels);
      for (const index of [0, 1, 2, 2, 1, 3]) mesh.indices.push(first + index);
    }
  }

  statics(): DrawnMesh[] {
    // All pieces of a map pixel share one mesh.
    return [...new Set([...this.#pieces.values()].flatMap(splitMesh))];
  }
}

/**
 * Our renderer merges houses and plants into large buffers. Split them into squares, as users of the other engine would
 * have them.
 */
function splitMesh({ mesh, corner, indices, drawn, side }: Piece): DrawnMesh[] {
  const parts = new Map<string, { readonly mesh: DrawnMesh; readonly places: Map<number, number> }>();
  const partOf = (index: number) => {
    const positions: number[] = [];
    corner({ ...mesh, positions, normals: [], texels: [] }, index);
    const key =
      side === null ? '' : `${Math.floor(positions[0]! / side)} ${Math.floor(positions[2]! / side)}`;
    const part = parts.get(key) ?? {
      mesh: side === null ? mesh : emptyMesh(mesh.textures, mesh.hasAlpha, mesh.castsShadow),
      places: new Map<number, number>(),
    };
    parts.set(key, part);
    return part;
  };
  for (const [triangle, isDrawn] of drawn.entries()) {
    if (!isDrawn) continue;
    const { mesh: part, places } = partOf(indices[triangle * 3]!);
    for (const index of indices.subarray(triangle * 3, triangle * 3 + 3)) {
      let place = places.get(index);
      if (place === undefined) {
        place = part.positions.length / 3;
        places.set(index, place);
        corner(part, index);
      }
      part.indices.push(place);
    }
  }
  return [...parts.values()].map((part) => part.mesh);
}

/**
 * Records the scene. `turn` must draw one full turn of the camera. The graphics context is lost and restored first, so
 * that the renderer uploads everything again and the uploads can be recorded.
 */
export async function recordScene(
  canvas: HTMLCanvasElement,
  eye: ArrayLike<number>,
  turn: () => void,
): Promise<DrawnScene> {
  const memory = new GpuMemory();
  const stopMemory = listenToGl(memory.listeners);
  const gl = canvas.getContext('webgl2')!;
  const context = gl.getExtension('WEBGL_lose_context');
  const happens = (name: string) =>
    new Promise((resolve) => canvas.addEventListener(name, resolve, { once: true }));
  const lost = happens('webglcontextlost');
  context?.loseContext();
  await lost;
  const restored = happens('webglcontextrestored');
  setTimeout(() => context?.restoreContext());
  await restored;
  gl.enable(gl.RASTERIZER_DISCARD);
  // The first turn uploads what is created on demand, such as grass and people. Only later uploads count as changes.
  turn();
  memory.rewritten.clear();
  const draws = new DrawRecorder(memory, eye);
  const joinMany = splitMultiDraws(gl);
  const stopDraws = listenToGl({
    drawElements: draws.recordDraw,
    drawElementsInstanced: draws.recordInstanced,
  });
  turn();
  stopDraws();
  joinMany();
  stopMemory();
  const isDrawn = ({ indices }: DrawnMesh) => indices.length > 0;
  return { statics: draws.statics().filter(isDrawn), people: [...draws.people.values()].filter(isDrawn) };
}
