/**
 * Bodies are lit twice. First a fixed light from the upper left of the screen, as in the sprites of people, chooses
 * the shade on the colour ramp. Then the light of the place falls on that colour. Shades change in steps of the
 * sprites' pixel size, which stay fixed to the body.
 */

import { FADE_GLSL } from '../gl/fadeGlsl';
import { GROUND_SHADOW_GLSL } from '../gl/groundShadowGlsl';
import { LIGHT_GLSL } from '../gl/lightGlsl';
import { BODY_VERTICES } from './bodyMesh';

/** Texels of a row: the header describes the body, then each bone has three. */
export const ROW_TEXELS = 96;
/**
 * `stance` reads these texels with `tells(0)` to `tells(4)`, and `Bodies` writes them as the first
 * 20 floats of a row: place and size, tint and opacity, yaw and slope, kind and manner, gleam. The
 * matrices follow at float 20. A new field here needs the same change in `#write`, in `stance` and
 * in this number, or the shaders would read part of the header as a bone.
 */
export const HEADER_TEXELS = 5;
/**
 * (96 - 5) / 3 gives 30 bones after rounding down: they end at texel 94, and the last texel stays
 * free. `createBody` throws above this limit, because the matrices of a longer skeleton would run
 * on into the next body's row.
 */
export const MAX_BONES = Math.floor((ROW_TEXELS - HEADER_TEXELS) / 3);

/**
 * Which parts of a body are drawn: all, only its shade on the ground, or hands that are drawn over everything else.
 */
export const BODY_KIND = { stands: 0, onlyShade: 1, held: 2 } as const;

/** Metres within which outlines keep their width on the screen. Wider ones would cover half of a face. */
const THINNER_FROM_M = 2.5;

/**
 * Reads a body's row of the bones' texture. `gl_InstanceID` starts at 0 in each draw, so `first`
 * has to be set before it to the row where the range begins: with `first` 12, the third instance
 * reads row 14. `eye` is not declared here, so the lights' code must come before this in a shader.
 * Positions are relative to the eye from `stance` on. `turned` also mirrors: at yaw 0, `way` is
 * (0, 1) and the body's left, +x, becomes the world's -x, which reverses the winding of triangles.
 */
const PLACE_GLSL = `
uniform highp sampler2D bonesMap;
uniform float first; // row of the first body

vec4 tells(int texel) {
  return texelFetch(bonesMap, ivec2(texel, int(first) + gl_InstanceID), 0);
}

struct Stance {
  vec3 foot;    // from the eye
  float size;
  vec3 tint;
  float solid;
  vec2 way; // sine and cosine of its yaw
  vec2 lean; // slope of the ground under it, east and north
  int kind;
  float pixels; // per metre
  float line; // thickness of the outlines in metres
  float lit; // how much light of the place it takes
  vec4 gleam; // colour of the light on the metal of one bone, and which bone
};

Stance stance() {
  vec4 place = tells(0);
  vec4 tint = tells(1);
  vec4 ways = tells(2);
  vec4 manner = tells(3);
  return Stance(place.xyz - eye.xyz, place.w, tint.rgb, tint.a, ways.xy, ways.zw,
    int(manner.x), manner.y, manner.z, manner.w, tells(4));
}

/** From the body's own axes, in which its left is x, to the world's. */
vec3 turned(vec3 own, vec2 way) {
  return vec3(own.z * way.x - own.x * way.y, own.y, own.z * way.y + own.x * way.x);
}
`;

/**
 * Blends the matrices of up to four bones by their shares, then transforms the vertex once with
 * the sum. Each bone's three texels are the rows of a 3 × 4 matrix: bone 2 has texels 11 to 13.
 * Nothing here normalises the shares, so they must add up to 1; a sum of 0.5 would pull the vertex
 * halfway to the body's origin. The normal goes through the same matrix without its translation,
 * which suits rotations and even scaling. Its length may change, so whoever uses it for lighting
 * has to normalise it. Needs `tells` from `PLACE_GLSL` before it.
 */
const BEND_GLSL = `
${BODY_VERTICES.glsl}
void bend(out vec3 at, out vec3 facing) {
  vec4 rows[3] = vec4[3](vec4(0.0), vec4(0.0), vec4(0.0));
  for (int carrier = 0; carrier < 4; carrier++) {
    float share = shares[carrier];
    if (share == 0.0) continue;
    int bone = ${HEADER_TEXELS} + int(carriers[carrier]) * 3;
    for (int row = 0; row < 3; row++) rows[row] += tells(bone + row) * share;
  }
  at = vec3(dot(rows[0], vec4(rest, 1.0)), dot(rows[1], vec4(rest, 1.0)), dot(rows[2], vec4(rest, 1.0)));
  facing = vec3(dot(rows[0].xyz, normal.xyz), dot(rows[1].xyz, normal.xyz), dot(rows[2].xyz, normal.xyz));
}
`;

/**
 * Serves both passes of `draw`: with `lines` at 1 it pushes vertices out along their normals. A
 * standing body's outline is 0.011 m thick from 2.5 m on, and 0.0044 m at 1 m. `facing` uses one
 * direction for the whole standing body, from the eye to its feet, so its shading does not shift
 * from limb to limb; the tiny offset avoids normalising a zero vector. Held hands use the axes of
 * the screen instead. Their depth is squeezed from -1..1 into -1..-0.92, which keeps the order of
 * their own parts.
 */
export const BODY_VERTEX = `${LIGHT_GLSL}${PLACE_GLSL}${BEND_GLSL}
uniform float lines; // 1 draws the outlines, 0 the body itself
out vec3 spot;      // on the body at rest
out vec3 facing; // in view space: right, up, towards the eye
out vec3 surface; // shade, how much light counts, how much it shines
out vec3 light;
out vec4 air;
flat out uint paint;
flat out float solid;
flat out float pixels;
flat out vec3 gleam;

void main() {
  Stance body = stance();
  vec3 own;
  vec3 normalThere;
  bend(own, normalThere);
  vec3 normalHere = normalize(turned(normalThere, body.way));
  bool isHeld = body.kind == ${BODY_KIND.held};
  float line = isHeld ? body.line : body.line * min(1.0, length(body.foot.xz) / ${THINNER_FROM_M.toFixed(1)});
  // flames have no outlines
  vec3 at = body.foot + turned(own, body.way) * body.size + normalHere * (look.z > 64u ? line * lines : 0.0);
  if (isHeld) facing = vec3(dot(normalHere, normalize(screenRay[0])), dot(normalHere, normalize(screenRay[1])), -dot(normalHere, screenRay[2]));
  else {
    vec2 ahead = normalize(body.foot.xz + vec2(0.0001));
    facing = vec3(dot(normalHere, vec3(ahead.y, 0.0, -ahead.x)), normalHere.y, -dot(normalHere, vec3(ahead.x, 0.0, ahead.y)));
  }
  spot = rest;
  surface = vec3(float(look.y) / 16.0, float(look.z) / 255.0, float(look.w) / 255.0);
  paint = look.x;
  solid = body.solid;
  pixels = body.pixels;
  gleam = int(carriers.x) == int(body.gleam.w) ? body.gleam.rgb : vec3(0.0);
  light = skylightOn(vec3(0.0, normalHere.y * 0.5 + 0.2, 0.0)) * mix(0.68, 1.0, away.w > 0.5 ? sun.w : 1.0);
  // Outlines are dark in any light.
  if (lines < 0.5) {
    // The shape is in the shade already. The sun only adds a soft difference between its two sides.
    float sunny = (dot(normalHere, source.xyz) * 0.42 + 0.58) * mix(0.32, 1.0, sun.w);
    light += sunlight.rgb * sunny * reached(at + source.xyz * 0.3, normalHere)
      // Lamps are dimmed: one in the other hand is so near that it would overexpose the hands.
      + (isHeld ? lampsOn(vec3(0.0, -0.3, 0.0), normalHere, 0.7) * 0.8 : lampsOn(at, normalHere, 0.45) * 0.85);
  }
  // Polished metal mirrors all around it, so the colour of one lamp changes it less.
  light = mix(light, vec3(dot(light, vec3(0.3, 0.55, 0.15))), 0.8 * min(surface.z, 0.7));
  // Glowing parts are as bright in the dark.
  light = mix(vec3(1.5), mix(vec3(0.9), light, body.lit), smoothstep(0.15, 0.3, surface.y)) * body.tint;
  air = airBefore(at);
  gl_Position = matrix * vec4(at, 1.0);
  // Moves hands to the front of the depth range, so that nothing hides them.
  if (isHeld) gl_Position.z = gl_Position.z * 0.04 - gl_Position.w * 0.96;
}`;

/** Noise of each material's grain, in the order of \`GRAINS\`: waves per metre, and the shades that it adds. */
const GRAIN_GLSL = `
const vec4 COARSE[10] = vec4[10](
  vec4(0.0), vec4(26.0, 6.0, 26.0, 1.15), vec4(70.0, 26.0, 70.0, 1.5), vec4(38.0, 38.0, 38.0, 0.7),
  vec4(16.0, 16.0, 16.0, 0.8), vec4(90.0, 7.0, 90.0, 1.5), vec4(17.0, 17.0, 17.0, 1.1), vec4(0.0),
  vec4(60.0, 9.0, 60.0, 1.7), vec4(34.0, 14.0, 34.0, 1.0));
const vec4 FINE[10] = vec4[10](
  vec4(0.0), vec4(0.0), vec4(12.0, 9.0, 12.0, 0.9), vec4(0.0), vec4(60.0, 60.0, 60.0, 0.5), vec4(0.0),
  vec4(55.0, 55.0, 55.0, 0.9), vec4(0.0), vec4(0.0), vec4(0.0));

float chanceAt(ivec3 at) {
  uint h = uint(at.x) * 0x27d4eb2du ^ uint(at.y) * 0x165667b1u ^ uint(at.z) * 0x9e3779b1u;
  h = (h ^ (h >> 15)) * 0x85ebca6bu;
  return float((h ^ (h >> 13)) >> 8) / 16777216.0;
}

float noiseAt(vec3 place) {
  ivec3 at = ivec3(floor(place));
  vec3 within = fract(place);
  within *= within * (3.0 - 2.0 * within);
  vec4 low = vec4(chanceAt(at), chanceAt(at + ivec3(1, 0, 0)), chanceAt(at + ivec3(0, 1, 0)), chanceAt(at + ivec3(1, 1, 0)));
  vec4 high = vec4(chanceAt(at + ivec3(0, 0, 1)), chanceAt(at + ivec3(1, 0, 1)), chanceAt(at + ivec3(0, 1, 1)), chanceAt(at + ivec3(1, 1, 1)));
  vec4 here = mix(low, high, within.z);
  vec2 level = mix(here.xz, here.yw, within.x);
  return mix(level.x, level.y, within.y) * 2.0 - 1.0;
}

float grainShade(uint grain, vec3 at) {
  if (grain == 0u || grain > 9u) return 0.0;
  if (grain == 7u) return sin(at.x * 110.0) * sin(at.y * 110.0 + at.z * 40.0) * 1.1;
  vec4 coarse = COARSE[grain];
  float shade = noiseAt(at * coarse.xyz) * coarse.w;
  if (grain == 9u) return abs(shade) * 3.0 - 1.0;
  vec4 fine = FINE[grain];
  return fine.w > 0.0 ? shade + noiseAt(at * fine.xyz) * fine.w : shade;
}
`;

/**
 * Shades the middle of a surface pixel, so that all fragments in it agree. At 50 pixels per metre,
 * 0.133 m falls into cell 6 with its middle at 0.13 m. `toMiddle` solves for the screen offset to
 * that point from the derivatives of `spot`, and the normal is extrapolated by it; the clamp
 * limits this on surfaces seen edge-on. The low four bits of `paint` choose the ramp, the others
 * the grain: ramp 3 with shade 7.2 gives index 55. Colours are squared before they are lit, to
 * make them roughly linear. Opacity works by discarding fragments, as the output's alpha is 1.
 */
export const BODY_FRAGMENT = `${LIGHT_GLSL}${GRAIN_GLSL}${FADE_GLSL}
uniform mediump sampler2D rampsMap;
uniform float lines;
in vec3 spot;
in vec3 facing;
in vec3 surface;
in vec3 light;
in vec4 air;
flat in uint paint;
flat in float solid;
flat in float pixels;
flat in vec3 gleam;
out vec4 shownColour;

const vec3 KEY = vec3(-0.522, 0.623, 0.583);
const vec3 RIM = vec3(0.78, 0.22, -0.585);
const vec3 SPARK = vec3(-0.293, 0.35, 0.889);

/** Distance in screen pixels from here to the middle of the surface pixel that this fragment is in. */
vec2 toMiddle(vec3 middle) {
  vec3 right = dFdx(spot);
  vec3 up = dFdy(spot);
  vec3 way = middle - spot;
  float a = dot(right, right);
  float b = dot(right, up);
  float c = dot(up, up);
  vec2 along = vec2(dot(way, right), dot(way, up));
  return clamp(vec2(c * along.x - b * along.y, a * along.y - b * along.x) / max(a * c - b * b, 1e-16), -24.0, 24.0);
}

void main() {
  vec3 cell = floor(spot * pixels);
  vec3 middle = (cell + 0.5) / pixels;
  vec2 to = toMiddle(middle);
  vec3 normal = normalize(facing + dFdx(facing) * to.x + dFdy(facing) * to.y);
  // Not before the derivatives above: a discarded fragment would break those of its neighbours.
  if (isFaded(solid)) discard;
  float shade = surface.x;
  if (lines > 0.0) shade = min(2.0, shade * 0.25);
  else {
    float lit = 0.17 + 0.07 * (normal.y + 1.0) + 0.68 * max(dot(normal, KEY), 0.0) + 0.2 * max(dot(normal, RIM), 0.0);
    shade += (lit - 0.62) * 10.0 * surface.y + grainShade(paint >> 4u, middle);
    if (surface.z > 0.0) {
      float spark = pow(max(dot(normal, SPARK), 0.0), 26.0);
      shade += surface.z * (6.0 * spark + 1.6 * sin((normal.y * 0.9 + normal.x * 0.25) * 4.2) - 0.9);
    }
    shade = max(shade, 1.0);
  }
  // The last shade of the last ramp is not a colour.
  int index = min(int(paint & 15u) * 16 + int(clamp(shade + 0.5, 0.0, 15.0)), 254);
  vec3 colour = texelFetch(rampsMap, ivec2(index, 0), 0).rgb;
  vec3 lit = colour * colour * light;
  // Bright waves run over polished metal in two directions.
  if (gleam != vec3(0.0) && surface.z > 0.3) {
    float play = 0.55 + 0.25 * sin(middle.y * 26.0 - eye.w * 5.0 + sin(middle.x * 17.0 + eye.w * 2.0) * 1.6) + 0.2 * sin(middle.z * 22.0 + eye.w * 3.1);
    lit += gleam * (lines > 0.0 ? play : play * play * play * 0.9);
  }
  shownColour = vec4(shown(mix(lit, air.rgb, air.a)), 1.0);
}`;

/** The soft dark patch on the ground under a body, as under sprites. */
export const BODY_CONTACT_VERTEX = `${LIGHT_GLSL}${PLACE_GLSL}
out vec2 within;
out float dark;

void main() {
  Stance body = stance();
  vec2 corner = vec2(gl_VertexID & 1, (gl_VertexID >> 1) & 1) * 2.0 - 1.0;
  float far = length(body.foot);
  vec2 aside = corner * 0.5 * body.size;
  vec3 point = body.foot + vec3(aside.x, dot(aside, body.lean) + 0.03, aside.y);
  within = corner;
  dark = body.kind == ${BODY_KIND.held} ? 0.0 : 0.55 * body.solid * smoothstep(75.0, 45.0, far) * (1.0 - airBefore(body.foot).a);
  gl_Position = dark > 0.0 ? matrix * vec4(point * (1.0 - min(0.02, 0.05 / far)), 1.0) : vec4(0.0, 0.0, 2.0, 1.0);
}`;

/**
 * Bends the body as `BODY_VERTEX` does, so that the shadow follows its pose, but without the
 * outlines' offset. `bend` has to fill a normal too, which is not needed here. The shadow does not
 * fade gradually: `step` gives 1 from a solidity of 0.5 and 0 below, so opacity 0.8 with clearance
 * 0.5 makes 0.4 and counts as 0. There is no test for held hands, since the `shaded` range leaves
 * out their rows; the contact patch is drawn for all rows and must test.
 */
export const BODY_SHADOW_VERTEX = `${LIGHT_GLSL}${PLACE_GLSL}${BEND_GLSL}${GROUND_SHADOW_GLSL}
void main() {
  Stance body = stance();
  vec3 own;
  vec3 normalThere;
  bend(own, normalThere);
  throwShadow(body.foot, body.lean, turned(own, body.way) * body.size, step(0.5, body.solid));
}`;
