/*
 * Builds the vertex shaders of two kinds of water, sea and pool, and the fragment shader that
 * colours both. The two vertex shaders must declare the same outputs, with `flat` on `breaks`,
 * since the fragment shader reads them all. The sea moves the ground's vertices to a swelling
 * level and passes on the real depth and slope of the bed; a pool is a level rectangle with fixed
 * values. Numbers from SWELL and SURF are written into the source as literals, so a change to them
 * takes effect when the programs are built again.
 */
import { MAP_PIXEL_METRES } from '../../core/units';
import { SURF } from '../../land/water/surf';
import { SWELL } from '../../land/water/swell';
import { LIGHT_GLSL } from '../gl/lightGlsl';
import { powChainGlsl } from '../lights/enhancedLighting';
import { groundPointGlsl } from './groundGlsl';

/**
 * The shader holds two vec4 for each boat, 8 in all, and loops up to wakeCount, which therefore
 * must not be above 4.
 */
export const MAX_WAKES = 4;

/**
 * One unit of `region` is this many metres. The fixed decimal keeps it a float in GLSL, where a
 * whole number would be an int and could not divide a vec2.
 */
const SIDE = MAP_PIXEL_METRES.toFixed(1);
/**
 * Four decimals: anything below 0.00005 would become 0.0000, which matters in surfAt, where such
 * numbers are divisors.
 */
const float = (value: number) => value.toFixed(4);
/** The same waves that move boats (`SWELL`). */
const wave = (train: 'east' | 'north', place: string) => {
  const { crests, pace, begins } = SWELL[train];
  // `place` is a piece of GLSL, not a number. The factor 2π makes `crests` the number of waves in
  // one unit of region: 3 would give 18.8496, three full waves. SEA_VERTEX adds both trains and
  // halves the sum, so the level stays between -swell and +swell before it is calmed at the
  // borders.
  return `sin(eye.w * ${float(pace)} + ${place} * ${float(crests * Math.PI * 2)} + ${float(begins)})`;
};

/** The sea uses the vertices of the ground below it, and so knows its depth. */
export const SEA_VERTEX = `${LIGHT_GLSL}${groundPointGlsl('sea')}
out vec3 at;
out vec2 region;
out float depth;
out float falls; // slope of the bed
flat out float breaks; // 1 if waves may break here

void main() {
  vec2 place;
  vec2 slope;
  float height;
  at = groundPoint(0.0, place, height, slope);
  breaks = besides().w;
  region = cornerOf(uint(standing().w)) + place / ${SIDE};
  float open = smoothstep(${float(SWELL.shallow)}, ${float(SWELL.deep)}, -height) * ${float(SWELL.openByWind)};
  float swell = ${float(SWELL.still)} + length(weather.xy) * (${float(SWELL.byWind)} + open);
  float level = swell * (${wave('east', 'region.x')} + ${wave('north', 'region.y')}) * 0.5;
  // Neighbours may have fewer vertices: the sea is flat at their border, or waves would tear it apart.
  vec2 inward = min(place, ${SIDE} - place);
  level *= smoothstep(0.0, ${float(SWELL.calmBorder)}, min(inward.x, inward.y));
  if (grades.z < 0.0) level = 0.0;
  at.y = standing().y - eye.y + level;
  depth = level - height;
  falls = length(slope) / sqrt(max(0.01, 1.0 - dot(slope, slope)));
  gl_Position = matrix * vec4(at, 1.0);
}`;

/**
 * The two lowest bits of the index choose the corner: 0 to 3 give (0, 0), (1, 0), (0, 1) and (1,
 * 1), times the size. With `breaks` at 0 surfAt returns at once. A depth of 3 is beyond the reach
 * of the shore's lace, which ends at 0.5 at most, and lets the water cover its whole rectangle.
 * Region starts at 0 in the pool's own corner.
 */
export const POOL_VERTEX = `${LIGHT_GLSL}
uniform vec3 offset;
uniform vec2 size;
out vec3 at;
out vec2 region;
out float depth;
out float falls;
flat out float breaks;

void main() {
  falls = 0.0;
  breaks = 0.0;
  vec2 place = vec2(gl_VertexID & 1, (gl_VertexID >> 1) & 1) * size;
  at = offset + vec3(place.x, 0.0, place.y);
  region = place / ${SIDE};
  depth = 3.0;
  gl_Position = matrix * vec4(at, 1.0);
}`;

/**
 * surfAt turns depth into metres from the shore by solving a quadratic for a bed that slopes
 * evenly with a bank on it; depth 0 gives 0 metres. wakeAt measures along and across each boat's
 * course: the arms start 0.75 half widths from the middle and end at 3.75. In main each kind of
 * foam is joined with max, so overlaps do not add up. Foam has to be complete before `solid` is
 * raised by it, and the value for a surface seen from below replaces that last.
 */
export const WATER_FRAGMENT = `${LIGHT_GLSL}
uniform mediump sampler2D noiseMap;
// How soon deep water hides its bed, how much the surface hides from below, how bright the water is.
uniform vec3 surface;
uniform int wakeCount;
// Two for each boat: stern relative to the eye, and its direction; half the width, length of the foam, density.
uniform vec4 wakes[${MAX_WAKES * 2}];
flat in float breaks;
in vec3 at;
in vec2 region;
in float depth;
in float falls;
out vec4 shownColour;

${powChainGlsl('glitter', 96)}
${powChainGlsl('grazed', 5)}
float waves(vec2 place) {
  vec2 drift = vec2(eye.w * 0.0016, eye.w * 0.0011);
  return texture(noiseMap, place * 23.0 + drift * 11.0).r * 0.62
    + texture(noiseMap, place.yx * 71.0 - drift * 27.0).r * 0.38;
}

/** Foam behind moving boats: two arms that part, and churned water between them. */
float wakeAt(vec2 place) {
  float foam = 0.0;
  for (int i = 0; i < wakeCount; i++) {
    vec4 boat = wakes[i * 2];
    vec4 size = wakes[i * 2 + 1];
    vec2 from = place - boat.xy;
    float behind = -dot(from, boat.zw);
    if (behind < -size.x || behind > size.y) continue;
    float aside = abs(from.x * boat.w - from.y * boat.z);
    float age = max(behind, 0.0) / size.y;
    float arm = size.x * (0.75 + age * 3.0);
    float width = size.x * (0.22 + age * 0.9);
    float arms = smoothstep(width, 0.0, abs(aside - arm)) * 0.8;
    float churned = smoothstep(size.x * (0.9 + age), 0.0, aside) * (1.0 - age);
    foam = max(foam, max(arms, churned) * (1.0 - age) * size.z * smoothstep(-size.x, 0.0, behind));
  }
  return foam;
}

/** Breakers: x is the foam of their crests, y how much of their steep sides is visible. */
vec2 surfAt(float depth) {
  if (breaks == 0.0 || depth <= 0.0) return vec2(0.0);
  float within = 1.0 + ${float(SURF.bank)} - ${float(SURF.bankEnds)} * depth;
  float metres = (sqrt(within * within + ${float(4 * SURF.bankEnds)} * depth) - within) / ${float(2 * SURF.bankEnds * SURF.slope)};
  float high = 1.0 - smoothstep(min(breakers.y, breakers.z - 1.0), breakers.z, metres);
  high *= 1.0 - smoothstep(${float(SURF.steep)}, ${float(SURF.wall)}, falls);
  if (high <= 0.0) return vec2(0.0);
  // Noise keeps crests from being straight or as long as the coast.
  float wavers = textureLod(noiseMap, region * 3.1, 0.0).r;
  float row = metres / ${float(SURF.apart)} + breakers.x + wavers * 1.6;
  float behind = fract(row);
  float broken = smoothstep(0.3, 0.6, textureLod(noiseMap, region * 5.3 + floor(row) * 0.37, 1.0).g + high * 0.12);
  float crest = (1.0 - smoothstep(0.965, 1.0, behind)) * exp2(-behind * 8.0);
  return vec2(crest * broken, smoothstep(0.7, 1.0, behind)) * high;
}

/** The flat water of the classic look: squares in two shades of blue. */
vec3 flatWater() {
  vec2 square = floor(region * 1600.0) / 1600.0;
  float tone = waves(square * 3.0);
  return mix(vec3(0.012, 0.05, 0.13), vec3(0.03, 0.12, 0.25), step(0.5, tone) * 0.6 + step(0.62, tone) * 0.4);
}

void main() {
  // Transparent where the land is higher. No discard, so that the GPU can skip water behind hills and houses early.
  float covers = depth < (grades.z < 0.0 ? 0.0 : -0.4) ? 0.0 : 1.0;
  float far = length(at);
  if (grades.z < 0.0) {
    vec3 light = fromAbove.rgb + sunlight.rgb * max(source.y, 0.0) + lampsOn(at, vec3(0.0, 1.0, 0.0), 0.3);
    shownColour = vec4(shown(throughAir(flatWater() * light * 1.6, at)), (at.y > 0.0 ? 0.75 : 0.94) * covers);
    return;
  }
  vec3 ray = at / far;
  float step = 0.00022;
  float here = waves(region);
  float rough = (0.5 + length(weather.xy) * 0.09) * min(1.0, 26.0 / far + 0.12);
  vec2 slope = vec2(waves(region + vec2(step, 0.0)) - here, waves(region + vec2(0.0, step)) - here) * rough * 2.4;
  vec3 normal = normalize(vec3(-slope.x, 1.0, -slope.y));
  float under = at.y > 0.0 ? -1.0 : 1.0;

  float grazing = 1.0 - clamp(-dot(ray, normal) * under, 0.0, 1.0);
  float mirror = 0.03 + 0.97 * grazed(grazing);
  vec3 bounced = reflect(ray, normal);
  bounced.y = abs(bounced.y);
  vec3 above = heavensIn(bounced);
  float glint = grades.z * glitter(max(dot(bounced, source.xyz), 0.0));
  vec3 light = fromAbove.rgb + sunlight.rgb * max(source.y, 0.0) * 0.8 + lampsOn(at, vec3(0.0, 1.0, 0.0), 0.3);
  float murk = 1.0 - exp2(-max(depth, 0.0) * 0.5);
  vec3 body = mix(vec3(0.11, 0.3, 0.29), vec3(0.014, 0.07, 0.11), murk) * light * surface.z;
  vec3 colour = mix(body, above, mirror) + sunlight.rgb * glint * 2.5;
  float solid = max(mirror, 1.0 - exp2(-max(depth, 0.0) * surface.x));

  // Foam is a lace of thin lines. It moves up the shore and back, and is closed only at the water's edge and on crests.
  float churned = waves(region * 4.3);
  float lace = 1.0 - smoothstep(0.02, 0.13, abs(churned - 0.5));
  float reach = 0.3 + 0.2 * sin(eye.w * 0.9 + region.x * 50.265);
  float foam = lace * (0.75 - 0.75 * smoothstep(reach * 0.4, reach, depth));
  foam = max(foam, (0.3 + 0.55 * lace) * smoothstep(0.05, 0.02, abs(depth - 0.05 + 0.12 * (churned - 0.5))));
  foam = max(foam, smoothstep(0.83, 0.95, here) * min(1.0, length(weather.xy) * 0.08));
  vec2 surf = surfAt(depth);
  colour = mix(colour, light * vec3(0.16, 0.36, 0.34), surf.y * 0.45);
  foam = max(foam, smoothstep(1.0 - surf.x, 1.3 - surf.x, lace * 0.7 + churned * 0.3) * min(0.85, surf.x * 4.0));
  float wake = wakeAt(at.xz);
  if (wake > 0.0) foam = max(foam, 0.75 * smoothstep(1.0 - wake, 1.35 - wake * 0.7, waves(region * 3.1) + 0.12));
  colour = mix(colour, light * 0.8, foam);
  solid = max(solid, foam) * smoothstep(0.0, 0.07, depth);
  if (under < 0.0) solid = surface.y;
  // In clear air the open sea ends in a sharp line against the sky.
  float clear = 1.0 - airBefore(ray * 1200.0).a;
  vec3 seen = throughAir(colour, at) * (1.0 - 0.34 * clear * smoothstep(600.0, 4000.0, far));
  shownColour = vec4(shown(seen), solid * covers);
}`;
