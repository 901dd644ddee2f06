/**
 * Vertex buffer layout. Shader inputs, vertex attributes and the offsets for writing the buffer all follow from one
 * list of fields.
 */

/** Format in the buffer, and type in the shader. `unorm` and `snorm` are bytes that become 0 to 1 or -1 to 1. */
const FORMATS = {
  float32x2: { glsl: 'vec2', of: 'FLOAT', count: 2, bytes: 8 },
  float32x3: { glsl: 'vec3', of: 'FLOAT', count: 3, bytes: 12 },
  float32x4: { glsl: 'vec4', of: 'FLOAT', count: 4, bytes: 16 },
  snorm8x2: { glsl: 'vec2', of: 'BYTE', count: 2, bytes: 2 },
  snorm8x4: { glsl: 'vec4', of: 'BYTE', count: 4, bytes: 4 },
  unorm8x4: { glsl: 'vec4', of: 'UNSIGNED_BYTE', count: 4, bytes: 4 },
  uint8x1: { glsl: 'uint', of: 'UNSIGNED_BYTE', count: 1, bytes: 1 },
  uint8x4: { glsl: 'uvec4', of: 'UNSIGNED_BYTE', count: 4, bytes: 4 },
  uint16x4: { glsl: 'uvec4', of: 'UNSIGNED_SHORT', count: 4, bytes: 8 },
} as const;
export type VertexFormat = keyof typeof FORMATS;

export interface VertexAttribute {
  /** Name of the WebGL constant of the component type. */
  readonly of: 'FLOAT' | 'BYTE' | 'UNSIGNED_BYTE' | 'UNSIGNED_SHORT';
  readonly count: number;
  /** Offset in bytes. */
  readonly at: number;
  readonly isInteger: boolean;
}

export interface VertexLayout<Name extends string = string> {
  /** Size of a vertex in bytes, a multiple of four. */
  readonly bytes: number;
  /** Offset of each field in bytes. */
  readonly at: Readonly<Record<Name, number>>;
  /** Declarations of the fields for a vertex shader. */
  readonly glsl: string;
  /** Index = location in the shader. */
  readonly attributes: readonly VertexAttribute[];
}

/** The order of the fields is their order in the buffer and their location in the shader. */
export function vertexLayout<Name extends string>(
  fields: Readonly<Record<Name, VertexFormat>>,
): VertexLayout<Name> {
  const at = {} as Record<Name, number>;
  const attributes: VertexAttribute[] = [];
  let end = 0;
  let glsl = '';
  for (const [name, format] of Object.entries(fields) as [Name, VertexFormat][]) {
    const { glsl: type, of, count, bytes } = FORMATS[format];
    glsl += `layout(location = ${attributes.length}) in ${type} ${name};\n`;
    attributes.push({ of, count, at: end, isInteger: type.startsWith('u') });
    at[name] = end;
    end += bytes;
  }
  return { bytes: Math.ceil(end / 4) * 4, at, glsl, attributes };
}
