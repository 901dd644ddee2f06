/*
 * Holds the GLSL sources of three vertex and fragment pairs: the lit picture of a sprite, the dark
 * patch at its foot, and its depth in the shadow map. The four vertices of a sprite are equal, so
 * each vertex shader takes the corner from the low two bits of gl_VertexID, which works only while
 * sprites begin at multiples of four in the buffer. Sprites that a pass leaves out get the
 * position (0, 0, 2, 1), beyond the far plane, so that they are clipped before any fragment runs.
 * Flag bits and atlas sizes are inserted from the constants that the vertex writer uses too, which
 * keeps both sides in step.
 */
import { FADE_GLSL } from '../gl/fadeGlsl';
import { PLACE_GLSL } from '../gl/instancePositions';
import { LIGHT_GLSL } from '../gl/lightGlsl';
import { ATLAS_GRID, ATLAS_SIDE } from '../textures/atlas';
import { SPRITE, SPRITE_FLAGS } from './sprites';

/**
 * Metres that a sprite is moved towards the light in the shadow map, where this changes only its depth. The offsets
 * that keep surfaces out of their own shadow would otherwise leave a lit gap between a thing's foot and its shadow.
 */
const SHADOW_LEAD_M = 0.5;

/**
 * Shared start of all three vertex shaders. The names foot, size, rect, playing, kind and tint are
 * the fields of the vertex layout, so renaming one there means renaming it in the shader bodies.
 * The shaders subtract the eye, or the middle of the shadow map, from stands before they add foot:
 * the large numbers cancel first, and the small offset keeps its precision.
 */
const SPRITE_GLSL = `${PLACE_GLSL}${SPRITE.glsl}`;

/** An upright quad that turns about its foot towards the eye. The vertex number gives its corner. */
export const SPRITE_VERTEX = `${LIGHT_GLSL}${SPRITE_GLSL}
out vec4 air;
out vec3 texel;
out vec4 shade;
flat out float snow; // on plants, outdoors and above water

void main() {
  float right = float(gl_VertexID & 1);
  float up = float((gl_VertexID >> 1) & 1);
  vec3 base = foot + (stands - eye.xyz);
  vec2 way = normalize(base.xz + vec2(0.0001));
  vec3 across = vec3(way.y, 0.0, -way.x);
  vec3 at = base + across * ((right - 0.5) * size.x) + vec3(0.0, up * size.y, 0.0);
  if ((kind.y & ${SPRITE_FLAGS.sways}u) != 0u) {
    float gust = sin(eye.w * 1.7 + foot.x * 0.35 + foot.z * 0.21) + 0.5 * sin(eye.w * 4.1 + foot.z);
    at.xz += grades.x * weather.xy * (gust + 1.0) * up * size.y * 0.0045;
  }
  float frame = playing.x > 1u ? mod(floor(eye.w * float(playing.y) + foot.x), float(playing.x)) : 0.0;
  bool mirrored = (kind.y & ${SPRITE_FLAGS.mirrored}u) != 0u;
  float column = mirrored ? 1.0 - right : right;
  texel = vec3(
    (float(rect.x) + frame * float(playing.z) * ${ATLAS_GRID}.0 + column * float(rect.z)) / ${ATLAS_SIDE}.0,
    (float(rect.y) + (1.0 - up) * float(rect.w)) / ${ATLAS_SIDE}.0,
    float(kind.x));
  // Sprites have no normals: they take the light that falls on a body there, most on the upper part.
  vec3 towardsEye = -vec3(way.x, 0.0, way.y);
  vec3 body = base + vec3(0.0, size.y * (0.15 + 0.75 * up), 0.0);
  // Head and feet may be in different light. Moved towards the light, out of the sprite's own shadow.
  vec3 shaded = base + vec3(0.0, size.y * (0.08 + 0.8 * up), 0.0) + source.xyz * (size.x * 0.55 + ${SHADOW_LEAD_M});
  // Moonlight is weak: without this, leaves would be lit more than walls and ground.
  float facing = (dot(towardsEye, source.xyz) * 0.35 + 0.62) * mix(0.32, 1.0, sun.w);
  // A low sun leaves the ground dark: low plants on it must not shine. Crowns of trees do.
  if ((kind.y & ${SPRITE_FLAGS.sways}u) != 0u) {
    facing *= mix(0.34, 1.0, max(smoothstep(0.0, 0.35, source.y), smoothstep(1.0, 4.0, size.y * up)));
  }
  vec3 light = mix(fromBelow.rgb, fromAbove.rgb, 0.62 + 0.2 * up) * (0.72 + 0.28 * up) * mix(0.68, 1.0, away.w > 0.5 ? sun.w : 1.0)
    + vec3(towards.w) * 0.7 + sunlight.rgb * facing * reached(shaded, towardsEye) + lampsOn(body, towardsEye, 0.5) * 0.8;
  float glow = float((kind.y & ${SPRITE_FLAGS.glows}u) != 0u);
  snow = (kind.y & ${SPRITE_FLAGS.sways}u) != 0u ? weather.w * away.w * (1.0 - haze.w) : 0.0;
  float solid = tint.w;
  if ((kind.y & ${SPRITE_FLAGS.fades}u) != 0u) solid *= smoothstep(33.0, 22.0, length(base));
  if ((kind.y & ${SPRITE_FLAGS.onlyShade}u) != 0u) solid = 0.0;
  if ((kind.y & ${SPRITE_FLAGS.thins}u) != 0u) solid *= mix(0.95, 0.35, up);
  shade = vec4(mix(light, vec3(1.0), glow) * tint.rgb, solid);
  air = airBefore(at);
  gl_Position = solid > 0.0 ? matrix * vec4(at, 1.0) : vec4(0.0, 0.0, 2.0, 1.0);
}`;

/**
 * Opacity thins a sprite by dropping pixels, not by blending, so the alpha written is always 1.
 * Rows of the atlas run downwards, so the snow test subtracts to look higher up: with snow 1 and
 * green 0.6 it looks 1 + 5 * 0.6 = 4 texels up, and the pixel turns white if that place is
 * transparent. That lookup names its mip level because implicit derivatives are undefined inside a
 * branch. Colours are squared to be roughly linear before light multiplies them, snow included:
 * 0.9 becomes 0.81.
 */
export const SPRITE_FRAGMENT = `${LIGHT_GLSL}${FADE_GLSL}
uniform mediump sampler2DArray colourMap;
in vec4 air;
in vec3 texel;
in vec4 shade;
flat in float snow;
out vec4 shownColour;

void main() {
  vec4 colour = texture(colourMap, texel);
  if (colour.a < 0.5) discard;
  // Fresh snow lies on everything that has nothing close above it.
  if (snow > 0.05) {
    float above = textureLod(colourMap, texel - vec3(0.0, (1.0 + 5.0 * snow * colour.g) / ${ATLAS_SIDE}.0, 0.0), 0.0).a;
    if (above < 0.5) colour.rgb = vec3(0.86, 0.9, 0.95);
  }
  if (isFaded(shade.a)) discard;
  shownColour = vec4(shown(mix(colour.rgb * colour.rgb * shade.rgb, air.rgb, air.a)), 1.0);
}`;

/** The soft dark patch on the ground under a sprite. */
export const CONTACT_VERTEX = `${LIGHT_GLSL}${SPRITE_GLSL}
out vec2 within;
out float dark;

void main() {
  vec2 corner = vec2(gl_VertexID & 1, (gl_VertexID >> 1) & 1) * 2.0 - 1.0;
  vec3 base = foot + (stands - eye.xyz);
  float far = length(base);
  float reach = min(size.x * 0.52, 1.6);
  // Low sprites lie on the ground: with a round patch in front of them they would seem to float.
  float depth = min(reach, size.y * 0.5);
  vec2 lean = (vec2(kind.zw) - 128.0) / 64.0;
  vec2 way = normalize(base.xz + vec2(0.0001));
  vec2 aside = vec2(way.y, -way.x) * corner.x * reach + way * corner.y * depth;
  // Lifted above ground, quays and piers, and moved towards the eye, so that they never hide it.
  vec3 point = base + vec3(aside.x, dot(aside, lean) + min(0.07, size.y * 0.14), aside.y);
  point *= 1.0 - min(0.02, 0.05 / far);
  within = corner;
  // Wide crowns stand on a thin trunk.
  dark = (kind.y & ${SPRITE_FLAGS.stands}u) != 0u ? mix(0.55, 0.35, smoothstep(0.7, 1.6, reach)) * tint.w * smoothstep(75.0, 45.0, far) * (1.0 - airBefore(base).a) : 0.0;
  gl_Position = dark > 0.0 ? matrix * vec4(point, 1.0) : vec4(0.0, 0.0, 2.0, 1.0);
}`;

/**
 * The corners of within are at -1 and 1, so the dot product is the squared distance from the
 * middle. The patch has full strength up to 0.375 (a radius of about 0.61), 0.8 of it at 0.5, and
 * none from 1 on. At the corners the sum is 1.6 - 3.2 = -1.6, which the clamp turns into 0, so the
 * quad's outline stays hidden.
 */
export const CONTACT_FRAGMENT = `
in vec2 within;
in float dark;
out vec4 shownColour;

void main() {
  float near = min(1.0, max(0.0, 1.6 - 1.6 * dot(within, within)));
  shownColour = vec4(0.0, 0.0, 0.0, dark * near);
}`;

/** Turned towards the light, so that its shadow is as wide as it is. */
export const SPRITE_SHADOW_VERTEX = `${SPRITE_GLSL}
uniform mat4 lightMatrix;
uniform vec3 lightSource;
uniform vec3 middle;
out vec3 texel;

void main() {
  float right = float(gl_VertexID & 1);
  float up = float((gl_VertexID >> 1) & 1);
  vec2 way = normalize(lightSource.xz + vec2(0.0001));
  vec3 at = foot + (stands - middle) + vec3(way.y, 0.0, -way.x) * ((right - 0.5) * size.x) + vec3(0.0, up * size.y, 0.0);
  at += lightSource * ${SHADOW_LEAD_M};
  texel = vec3((vec2(rect.xy) + vec2(right, 1.0 - up) * vec2(rect.zw)) / ${ATLAS_SIDE}.0, float(kind.x));
  bool throws = (kind.y & ${SPRITE_FLAGS.glows}u) == 0u && tint.w > 0.5;
  gl_Position = throws ? lightMatrix * vec4(at, 1.0) : vec4(0.0, 0.0, 2.0, 1.0);
}`;

/**
 * Has no colour output, as only depth matters here. Discarding clear texels gives the shadow the
 * sprite's outline instead of a rectangle.
 */
export const SPRITE_SHADOW_FRAGMENT = `
uniform mediump sampler2DArray colourMap;
in vec3 texel;

void main() {
  if (textureLod(colourMap, texel, 1.0).a < 0.4) discard;
}`;
