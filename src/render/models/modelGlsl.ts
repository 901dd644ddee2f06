/*
 * Assembles the shader sources for triangle models: a vertex and fragment pair for colour, a
 * vertex shader for depth seen from a light, and one for shadows thrown on the ground. Each vertex
 * shader splices in the declarations derived from `MODEL_VERTICES`, so its inputs follow the
 * layout that the vertex buffers are described with. Flag bits, the sheet shift and the layers per
 * sheet are also written in as numbers from shared constants, so packing and unpacking of
 * `picture.w` stay in step.
 */
import { GROUND_SHADOW_GLSL } from '../gl/groundShadowGlsl';
import { PLACE_GLSL } from '../gl/instancePositions';
import { LIGHT_GLSL } from '../gl/lightGlsl';
import { SHEET_LAYERS } from '../textures/sheets';
import { MODEL_FLAGS, MODEL_VERTICES, SHEET_SHIFT } from './staticBatch';

/**
 * Subtracts the eye from `stands` before adding the small turned vertex, so that large coordinates
 * cancel first and precision is kept. With 4 frames in `picture.y` and a rate of 2 in `picture.z`,
 * an `eye.w` of 3.6 gives floor(7.2) = 7, and mod 4 picks frame 3. A lit window replaces that
 * layer, so the sheet's offset has to come last to apply to both cases.
 */
export const MODEL_VERTEX = `${LIGHT_GLSL}${PLACE_GLSL}${MODEL_VERTICES.glsl}
uniform mat3 turn;
uniform mediump sampler2DArray wallsMap;
out vec3 at;
out vec3 facing;
out vec2 texel;
flat out vec2 layerAndGlow;
out float height;
flat out float grounded; // 1 where walls are on open ground
out vec4 air;

void main() {
  at = turn * position + (stands - eye.xyz);
  grounded = besides.x;
  facing = turn * normal.xyz;
  texel = uv;
  float frame = picture.y > 1u ? mod(floor(eye.w * float(picture.z)), float(picture.y)) : 0.0;
  layerAndGlow = vec2(float(picture.x) + frame, float(picture.w & ${MODEL_FLAGS.glows}u));
  // A window that is lit now: normal.w is its random number.
  if ((picture.w & ${MODEL_FLAGS.window}u) != 0u && normal.w < shading.y) layerAndGlow = vec2(float(picture.z), 1.0);
  // The texture for far models holds all sheets, one after the other. Otherwise each sheet is bound alone and begins
  // at layer 0.
  if (textureSize(wallsMap, 0).z > ${SHEET_LAYERS}) layerAndGlow.x += float((picture.w >> ${SHEET_SHIFT}u) * ${SHEET_LAYERS}u);
  height = position.y;
  air = airBefore(at);
  gl_Position = matrix * vec4(at, 1.0);
}`;

/** Only materials with holes use `discard`: without it, the GPU can skip hidden pixels early. */
export const modelFragment = (holes: boolean) => `${LIGHT_GLSL}
uniform mediump sampler2DArray wallsMap;
uniform vec4 tint; // w: opacity; below 0 for things that glow
in vec3 at;
in vec3 facing;
in vec2 texel;
flat in vec2 layerAndGlow;
in float height;
flat in float grounded;
in vec4 air;
out vec4 shownColour;

void main() {
  vec4 colour = texture(wallsMap, vec3(texel, layerAndGlow.x));
  ${holes ? 'if (colour.a < 0.5) discard;' : ''}
  vec3 normal = normalize(facing);
  vec3 albedo = colour.rgb * colour.rgb * tint.rgb;
  float snow = shading.z * grounded * smoothstep(0.4, 0.72, normal.y);
  albedo = mix(albedo, vec3(0.66, 0.72, 0.82) + albedo * 0.25, snow);
  // Rain darkens roofs, quays and slabs, as it does the streets.
  albedo *= 1.0 - 0.45 * weather.z * grounded * smoothstep(0.3, 0.8, normal.y);
  float open = mix(1.0, 0.55 + 0.45 * smoothstep(-0.3, 2.6, height), grounded);
  vec3 light = skylightOn(normal) * open;
  float facingLight = dot(normal, source.xyz);
  if (facingLight > 0.0) light += sunlight.rgb * (facingLight * reached(at, normal));
  light += lampsOn(at, normal, 0.15);
  light = mix(light, vec3(1.0), max(layerAndGlow.y, step(tint.w, 0.0)));
  shownColour = vec4(shown(mix(albedo * light, air.rgb, air.a)), abs(tint.w));
}`;

/** Depth only, seen from the light. */
export const MODEL_SHADOW_VERTEX = `${PLACE_GLSL}${MODEL_VERTICES.glsl}
uniform mat4 lightMatrix;
uniform vec3 middle; // of the shadow map

void main() {
  gl_Position = lightMatrix * vec4(position + (stands - middle), 1.0);
}`;

/**
 * Passes the ground point relative to the eye, and the vertex relative to the ground point.
 */
export const MODEL_GROUND_SHADOW_VERTEX = `${LIGHT_GLSL}${PLACE_GLSL}${MODEL_VERTICES.glsl}${GROUND_SHADOW_GLSL}
uniform mat3 turn;
uniform vec3 ground;
uniform vec2 slope;

void main() {
  throwShadow(ground - eye.xyz, slope, turn * position + (stands - ground), 1.0);
}`;

/**
 * Writes no colour: the rasteriser stores the depth itself. Without a `discard`, triangles count
 * whole.
 */
export const SHADOW_FRAGMENT = `
void main() {}`;
