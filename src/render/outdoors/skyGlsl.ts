/*
 * Builds the GLSL for a sky drawn behind finished land: a dome of air, sun, clouds and moons, then
 * points for stars, then one streak. No shader here reads a vertex attribute; positions come from
 * gl_VertexID and uniforms. The dome lies at the farther of the two depths and stars and streak at
 * the nearer, so they pass in front of it and stay behind the land. The dome's main returns early
 * under water, and again if grades.w is below 0.5. Otherwise it finds the cloud cover first, since
 * its remainder `clear` dims the sun's corona and the night, and mixes the cover over them near
 * the end.
 */
import { LIGHT_GLSL } from '../gl/lightGlsl';
import { powChainGlsl } from '../lights/enhancedLighting';

/** Behind the farthest land, and in front of the cleared depth. */
const DEPTHS_GLSL = `
const float BEHIND_ALL = 0.9999996;
const float BEFORE_SKY = 0.9999992;
`;

/** Radius of the larger moon, in radians. */
export const MASSER_SIZE = 0.052;
/**
 * The sky fragment and the star vertices share these sizes, so stars go dark where a moon is
 * drawn. MASSER_SIZE is inserted as JavaScript prints it and must keep a decimal point: a whole
 * number would become an int, which GLSL ES does not convert. Both shaders compare a dot product
 * with 1 - size² * k, as cos(size) is nearly 1 - size² / 2: for 0.052 that is 0.99865. The stars
 * use 0.55 for k, which blanks a circle about 5% wider than the disc.
 */
const HEAVENS_GLSL = `
const float MASSER_SIZE = ${MASSER_SIZE};
const float SECUNDA_SIZE = 0.027;
`;

/**
 * Vertices 0, 1 and 2 land at (-1, -1), (3, -1) and (-1, 3), so one triangle covers the view
 * without a diagonal seam. towardsPoint is linear in the screen position and w is 1, so
 * interpolation gives the exact ray. Its length varies, so the fragment shader has to normalize
 * it.
 */
export const SKY_VERTEX = `${LIGHT_GLSL}${DEPTHS_GLSL}
out vec3 towardsPoint;

void main() {
  vec2 point = vec2(gl_VertexID == 1 ? 3.0 : -1.0, gl_VertexID == 2 ? 3.0 : -1.0);
  towardsPoint = screenRay * vec3(point, 1.0);
  gl_Position = vec4(point, BEHIND_ALL, 1.0);
}`;

/**
 * moonIn measures how far the ray passes from the moon's middle, in moon radii, and returns before
 * the square root if that is above 1. The normal points back at the viewer: with the sun opposite
 * the moon the middle has dot 1 and is full, with the sun behind the moon it is -1 and dark. The
 * second half of that test drops the point opposite a moon, where `beside` is small too. In
 * nightAt `across` is the distance from the band's plane: at 0.2 about 49% of the glow is left.
 */
const NIGHT_GLSL = `
/** A moon is a sphere lit by the sun, which gives its phase. At most one moon is at a point. */
vec4 moonIn(vec3 ray) {
  bool isMasser = dot(ray, masser.xyz) > 1.0 - MASSER_SIZE * MASSER_SIZE * 0.5;
  vec3 direction = isMasser ? masser.xyz : secunda.xyz;
  float size = isMasser ? MASSER_SIZE : SECUNDA_SIZE;
  vec3 colour = isMasser ? vec3(0.86, 0.56, 0.47) : vec3(0.78, 0.83, 0.95);
  vec3 beside = ray - direction * dot(ray, direction);
  float off = length(beside) / size;
  if (off > 1.0 || dot(ray, direction) < 0.0) return vec4(0.0);
  vec3 normal = beside / size - direction * sqrt(1.0 - off * off);
  float seas = texture(noiseMap, normal.xy * 0.12 + direction.xz * 0.01 + size * 9.0).r;
  float lit = smoothstep(-0.05, 0.25, dot(normal, sun.xyz));
  return vec4(colour * (0.45 + 0.75 * smoothstep(0.25, 0.75, seas)) * lit, smoothstep(1.0, 0.93, off));
}

vec3 nightAt(vec3 ray) {
  vec4 moon = moonIn(ray);
  // The band of distant stars.
  float across = dot(ray, vec3(0.36, 0.48, -0.8));
  float band = exp2(-across * across * 26.0) * texture(noiseMap, ray.xz * 0.6 + 0.2).r;
  return moon.rgb * moon.a * (1.0 - 0.72 * sun.w)
    + vec3(0.016, 0.018, 0.03) * band * zenith.w * smoothstep(0.0, 0.35, ray.y);
}
`;

/** High ice clouds, stretched by the wind. They are the last to catch the sun. */
const HIGH_CLOUDS_GLSL = `
vec3 withHighClouds(vec3 sky, vec3 ray, float facing) {
  if (ray.y <= 0.0) return sky;
  vec2 high = mat2(0.8, 0.6, -0.6, 0.8) * ray.xz / (ray.y + 0.45) * vec2(0.05, 0.09) + drift.xy * 0.00015;
  float veil = texture(noiseMap, high).r * 0.6 + texture(noiseMap, high * vec2(3.1, 5.3) + 0.4).r * 0.4;
  veil = smoothstep(0.42, 0.82, veil) * smoothstep(0.02, 0.25, ray.y) * (1.0 - smoothstep(0.6, 1.0, fromAbove.w));
  float low = smoothstep(0.34, 0.02, abs(sun.y));
  vec3 afterglow = mix(vec3(0.9, 0.94, 1.0) * (fromAbove.rgb + sunlight.rgb * 0.5), vec3(1.2, 0.34, 0.22), low * (0.35 + 0.5 * facing));
  vec3 colour = mix(sky, afterglow * max(sun.w, 0.04), veil * 0.55);
  // The horizon stays red long after sunset.
  return colour + vec3(0.5, 0.13, 0.05) * low * sun.w * facing * facing * (1.0 - smoothstep(0.0, 0.5, ray.y)) * (1.0 - fromAbove.w * 0.7);
}
`;

/** One of these noises more for each level of detail: scale, shift, weight, and the value that changes nothing. */
const CLOUD_NOISES = [
  [1, 0, 0.58, 0],
  [3.1, 0.3, 0.28, 0],
  [9.7, 0.6, 0.14, 0],
  [27, 0.1, 0.07, 0.5],
] as const;
/**
 * GLSL ES does not multiply a vec2 by an int, so 27 has to be written as 27.00. Values finer than
 * a hundredth would be rounded away.
 */
const float = (value: number) => value.toFixed(2);

/**
 * Detail 0, 1 and 2 add up two, three and four noises. The average has to stay the same, because
 * main compares the sum with a threshold that does not know the detail. If all noise is 0.5,
 * detail 0 gives 0.07 + 0.29 + 0.14 = 0.50, detail 1 replaces the 0.07 by 0.14 * 0.5, and the
 * fourth noise is centred on 0.5 and adds 0.
 */
const cloudsGlsl = (detail: number) => `
float cloudsAt(vec2 place) {
  return ${detail === 0 ? '0.07' : '0.0'}${CLOUD_NOISES.slice(0, detail + 2)
    .map(
      ([scale, shift, weight, middle]) =>
        ` + (texture(noiseMap, place * ${float(scale)} + ${float(shift)}).r - ${float(middle)}) * ${float(weight)}`,
    )
    .join('')};
}
`;

/** The parts of the sky that a program draws. */
export interface SkyParts {
  /** 0 to 2. */
  readonly clouds: number;
  /**
   * Decides both the function and its call in main, so a program without them spends no texture
   * reads on them.
   */
  readonly highClouds: boolean;
  /** Moons and the band of distant stars. */
  readonly night: boolean;
}

/** A program for each set of parts, because a software renderer calculates both sides of every `if`. */
export const skyFragment = ({ clouds, highClouds, night }: SkyParts) => `${LIGHT_GLSL}${HEAVENS_GLSL}
uniform mediump sampler2D noiseMap;
${powChainGlsl('nearSun', 12)}
${powChainGlsl('corona', 400)}
in vec3 towardsPoint;
out vec4 shownColour;
${cloudsGlsl(clouds)}${highClouds ? HIGH_CLOUDS_GLSL : ''}${night ? NIGHT_GLSL : ''}
void main() {
  vec3 ray = normalize(towardsPoint);
  if (haze.w > 0.5) {
    shownColour = vec4(shown(waterColour(ray)), 1.0);
    return;
  }
  vec3 colour = skyColour(ray);
  if (grades.w < 0.5) {
    shownColour = vec4(shown(colour), 1.0);
    return;
  }
  float clear = 1.0;

  vec4 cover = vec4(0.0);
  if (ray.y > 0.0) {
    vec2 place = ray.xz / (ray.y + 0.16) * 0.055 + drift.xy * 0.0004;
    float from = 0.86 - fromAbove.w * 0.78;
    float thick = 0.0;
    float body = 0.0;
    float behind = 0.0;
    // Where there is a cloud, its thickness towards the sun as well.
    int i = 0;
    do {
      behind = cloudsAt(place + sun.xz * (0.012 * float(i)));
      if (i == 0) {
        thick = behind;
        body = smoothstep(from, from + cloudLit.w, thick);
      }
    } while (++i < 2 && body > 0.0);
    float bright = clamp(0.55 + (thick - behind) * 3.2 - (thick - from) * 0.5, 0.0, 1.0);
    float glow = max(dot(ray, sun.xyz), 0.0);
    glow *= glow;
    vec3 lit = cloudLit.rgb + sunlight.rgb * (0.5 * glow * glow);
    cover = vec4(mix(cloudShade.rgb, lit, bright), body * smoothstep(0.01, 0.17, ray.y) * 0.94);
    clear = 1.0 - cover.a;
  }

  float facing = max(dot(ray, sun.xyz), 0.0);
  ${highClouds ? 'colour = withHighClouds(colour, ray, facing);' : ''}
  float halo = nearSun(facing);
  vec3 sunshine = (sunlight.rgb + towards.rgb * 0.3) * sun.w;
  float up = smoothstep(-0.06, 0.02, sun.y);
  colour += sunshine * halo * 0.14 * up * (1.0 - fromAbove.w * 0.6);
  colour += sunshine * corona(facing) * 0.75 * up * clear;
  float disc = smoothstep(0.99975, 0.99985, facing) * up;
  colour += (sunshine * 3.0 + vec3(0.6, 0.5, 0.3)) * disc;

  ${night ? 'colour += nightAt(ray) * clear;' : ''}
  colour = mix(colour, cover.rgb, cover.a);
  colour += vec3(towards.w) * (0.4 + cover.a);
  shownColour = vec4(shown(colour), 1.0);
}`;

/**
 * Each star follows from its index alone, so another count adds or removes stars at the end and
 * moves none of the others.
 */
export const STAR_COUNT = 1100;

/**
 * chance hashes the index to four numbers from 0 to 1, the same in each frame. An even height and
 * an even angle spread the stars evenly over the sphere. Brightness is the sixth power of dice.z,
 * so few stars are bright: 0.8 gives 0.26, 0.9 gives 0.53, and about one in eight passes 0.45 and
 * gets the larger point. The moons are compared after the turn, when the star is in its final
 * direction. A star with light of 0.01 or less gets z = 2 with w = 1, which is outside the clip
 * volume.
 */
export const STAR_VERTEX = `${LIGHT_GLSL}${HEAVENS_GLSL}${DEPTHS_GLSL}
uniform float turned; // angle of the sky since midnight
out vec3 starColour;

vec4 chance(int index) {
  uvec4 h = uvec4(index) * uvec4(747796405u, 2891336453u, 1664525u, 22695477u) + uvec4(1u, 7u, 13u, 29u);
  h = (h ^ (h >> 15)) * 2246822519u;
  h ^= h >> 13;
  return vec4(h & 0xffffu) / 65535.0;
}

void main() {
  vec4 dice = chance(gl_VertexID);
  float high = dice.x * 2.0 - 1.0;
  float angle = dice.y * 6.2831853;
  vec3 star = vec3(sqrt(1.0 - high * high) * vec2(cos(angle), sin(angle)), high);
  // Every third star is moved towards the band.
  if (gl_VertexID % 3 == 0) {
    vec3 axis = vec3(0.36, 0.48, -0.8);
    star = normalize(star - axis * dot(star, axis) * 0.85);
  }
  // Turns about an axis that leans from the north.
  float c = cos(turned);
  float s = sin(turned);
  vec3 pole = vec3(0.0, 0.6, 0.8);
  star = star * c + cross(star, pole) * s + pole * dot(pole, star) * (1.0 - c);

  float size = dice.z * dice.z;
  size *= size * size;
  float twinkle = 0.8 + 0.2 * sin(eye.w * (2.0 + dice.w * 5.0) + dice.x * 40.0);
  float light = grades.w * (0.1 + 0.9 * size) * twinkle * zenith.w * smoothstep(0.02, 0.3, star.y);
  if (dot(star, masser.xyz) > 1.0 - MASSER_SIZE * MASSER_SIZE * 0.55) light = 0.0;
  if (dot(star, secunda.xyz) > 1.0 - SECUNDA_SIZE * SECUNDA_SIZE * 0.55) light = 0.0;
  starColour = mix(vec3(0.72, 0.82, 1.0), vec3(1.0, 0.88, 0.7), dice.w) * light;
  gl_PointSize = size > 0.45 ? max(2.0, screen.y / 360.0) : max(1.0, screen.y / 700.0);
  vec4 place = matrix * vec4(star * 1000.0, 1.0);
  gl_Position = light > 0.01 ? vec4(place.xy, place.w * BEFORE_SKY, place.w) : vec4(0.0, 0.0, 2.0, 1.0);
}`;

/**
 * The root brightens faint stars, 0.25 becoming 0.5, and takes the place of `shown`, which the
 * dome uses.
 */
export const STAR_FRAGMENT = `
in vec3 starColour;
out vec4 shownColour;

void main() {
  shownColour = vec4(sqrt(starColour), 1.0);
}`;

/** A streak in the sky: two triangles between its tail and its head. */
export const METEOR_VERTEX = `${LIGHT_GLSL}${DEPTHS_GLSL}
uniform vec3 head;
uniform vec3 tail;
out float bright;

void main() {
  vec4 from = matrix * vec4(tail * 1000.0, 1.0);
  vec4 to = matrix * vec4(head * 1000.0, 1.0);
  vec2 along = normalize((to.xy / to.w - from.xy / from.w) * screen.xy + 0.0001);
  vec2 wide = vec2(-along.y, along.x) / screen.xy * max(1.2, screen.y / 400.0);
  bool ahead = gl_VertexID == 2 || gl_VertexID > 3;
  float side = gl_VertexID == 1 || gl_VertexID == 3 || gl_VertexID == 4 ? 1.0 : -1.0;
  vec4 end = ahead ? to : from;
  bright = ahead ? 1.0 : 0.0;
  gl_Position = vec4(end.xy + wide * side * end.w, end.w * BEFORE_SKY, end.w);
  if (min(from.w, to.w) <= 0.0) gl_Position = vec4(0.0, 0.0, 2.0, 1.0);
}`;

/**
 * `bright` runs from 0 at the tail to 1 at the head. Squared, it is 0.25 halfway, so the glow
 * gathers at the head.
 */
export const METEOR_FRAGMENT = `
in float bright;
uniform float fade;
out vec4 shownColour;

void main() {
  shownColour = vec4(vec3(0.9, 0.95, 1.0) * bright * bright * fade, 1.0);
}`;
