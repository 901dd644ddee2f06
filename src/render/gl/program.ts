/** A linked vertex and fragment shader, and its uniforms. */

/** Texture units. They are the same in every program, so that a texture stays bound when the program changes. */
export const TEXTURE_UNIT = {
  /** Array textures. Walls and ground keep their own units, because a bind takes as long as a draw. */
  colour: 0,
  walls: 13,
  ground: 14,
  surfaces: 1,
  noise: 2,
  shadow: 3,
  lookup: 4,
  picture: 5,
  glow: 6,
  shaft: 7,
  prints: 8,
  heights: 9,
  bones: 10,
  ramps: 11,
  climateEdges: 12,
} as const;

/** Uniform blocks that programs share, and their binding points. */
export const BLOCK_BINDING = { Frame: 0, Land: 1 } as const;

/** State that all programs of a context share. */
interface ContextPrograms {
  /** Programs that were not used yet. */
  readonly waiting: Set<Program>;
  inUse: Program | null;
}

const contextPrograms = new WeakMap<WebGL2RenderingContext, ContextPrograms>();

/** Call after the context was lost: its programs never become ready. */
export const forgetPrograms = (gl: WebGL2RenderingContext): void => void contextPrograms.delete(gl);

/** Whether all programs of a context are linked. Does not wait for the driver, as their first use would. */
export function programsReady(gl: WebGL2RenderingContext): boolean {
  const extension = gl.getExtension('KHR_parallel_shader_compile');
  for (const program of contextPrograms.get(gl)?.waiting ?? []) {
    if (extension && !gl.getProgramParameter(program.handle, extension.COMPLETION_STATUS_KHR)) return false;
    program.use();
  }
  return true;
}

export class Program {
  readonly handle: WebGLProgram;
  readonly #gl: WebGL2RenderingContext;
  readonly #name: string;
  readonly #shared: ContextPrograms;
  readonly #locations = new Map<string, WebGLUniformLocation | null>();
  readonly #values = new Map<string, Float32Array>();
  /**
   * Null after the first use. Until then the link status is not read, so that the driver can compile many programs in
   * parallel.
   */
  #shaders: readonly WebGLShader[] | null;

  constructor(gl: WebGL2RenderingContext, name: string, vertex: string, fragment: string) {
    this.#gl = gl;
    this.#name = name;
    this.handle = gl.createProgram();
    this.#shaders = [compile(gl, gl.VERTEX_SHADER, vertex), compile(gl, gl.FRAGMENT_SHADER, fragment)];
    for (const shader of this.#shaders) gl.attachShader(this.handle, shader);
    gl.linkProgram(this.handle);
    this.#shared = contextPrograms.get(gl) ?? { waiting: new Set(), inUse: null };
    contextPrograms.set(gl, this.#shared);
    this.#shared.waiting.add(this);
  }

  #finish(shaders: readonly WebGLShader[]): void {
    this.#shaders = null;
    const gl = this.#gl;
    this.#shared.waiting.delete(this);
    if (!gl.getProgramParameter(this.handle, gl.LINK_STATUS) && !gl.isContextLost()) {
      const logs = [
        gl.getProgramInfoLog(this.handle),
        ...shaders.map((shader) => gl.getShaderInfoLog(shader)),
      ];
      throw new Error(`[renderer] program "${this.#name}": ${logs.filter(Boolean).join('\n')}`);
    }
    for (const shader of shaders) gl.deleteShader(shader);

    for (const [name, binding] of Object.entries(BLOCK_BINDING)) {
      const block = gl.getUniformBlockIndex(this.handle, name);
      if (block !== gl.INVALID_INDEX) gl.uniformBlockBinding(this.handle, block, binding);
    }
    gl.useProgram(this.handle);
    for (const [sampler, unit] of Object.entries(TEXTURE_UNIT)) {
      const uniformLocation = this.uniformLocation(`${sampler}Map`);
      if (uniformLocation) gl.uniform1i(uniformLocation, unit);
    }
  }

  use(): void {
    if (this.#shared.inUse === this) return;
    if (this.#shaders) this.#finish(this.#shaders);
    this.#gl.useProgram(this.handle);
    this.#shared.inUse = this;
  }

  /** Null if the program has no such uniform; setting that has no effect. */
  uniformLocation(name: string): WebGLUniformLocation | null {
    let place = this.#locations.get(name);
    if (place === undefined) {
      place = this.#gl.getUniformLocation(this.handle, name);
      this.#locations.set(name, place);
    }
    return place;
  }

  /**
   * Sets a uniform of the program in use: 1 to 4 floats, or 9 for a mat3. Skips the GL call if the value has not
   * changed.
   */
  setUniform(name: string, numbers: ArrayLike<number>): void {
    let told = this.#values.get(name);
    if (!told) {
      told = new Float32Array(numbers.length).fill(Number.NaN);
      this.#values.set(name, told);
    }
    let isNew = false;
    for (let at = 0; at < told.length; at++) {
      const before = told[at]!;
      told[at] = numbers[at]!;
      if (told[at] !== before) isNew = true;
    }
    if (isNew) this.#send(this.uniformLocation(name), told);
  }

  #send(place: WebGLUniformLocation | null, numbers: Float32Array): void {
    const gl = this.#gl;
    if (numbers.length === 1) gl.uniform1fv(place, numbers);
    else if (numbers.length === 2) gl.uniform2fv(place, numbers);
    else if (numbers.length === 3) gl.uniform3fv(place, numbers);
    else if (numbers.length === 4) gl.uniform4fv(place, numbers);
    else gl.uniformMatrix3fv(place, false, numbers);
  }

  release(): void {
    this.#shared.waiting.delete(this);
    if (this.#shared.inUse === this) this.#shared.inUse = null;
    this.#gl.deleteProgram(this.handle);
  }
}

function compile(gl: WebGL2RenderingContext, type: number, source: string): WebGLShader {
  const shader = gl.createShader(type);
  if (!shader) throw new Error('[renderer] the graphics context is lost');
  gl.shaderSource(shader, `#version 300 es\nprecision highp float;\nprecision highp int;\n${source}`);
  gl.compileShader(shader);
  return shader;
}
