/** Shaders of the ground and grass prototype. */

const COMMON = `
uniform mat3 view;    // right, up and ahead
uniform vec3 eye;
uniform vec2 lens;    // half the view's width and height at a metre
uniform vec4 sun;     // where it stands; w: warmth
uniform vec4 air;     // cloud, mist, rain, snow
uniform vec3 wind;    // east, north; z: strength
uniform vec4 besides; // seconds, metres of a tile, snow on the ground, retro sky

float daylight() { return smoothstep(-0.25, 0.14, sun.y); }

vec3 sunColour() {
  vec3 low = mix(vec3(1.0, 0.78, 0.6), vec3(1.0, 0.5, 0.22), sun.w);
  vec3 high = mix(vec3(0.95, 0.98, 1.05), vec3(1.1, 0.98, 0.8), sun.w);
  return mix(low, high, smoothstep(0.0, 0.5, sun.y)) * daylight() * (1.0 - air.x * 0.45);
}

vec3 skyColour(float up) {
  vec3 clear = mix(vec3(0.62, 0.74, 0.86), vec3(0.2, 0.4, 0.74), pow(max(up, 0.0), 0.5));
  vec3 dusk = mix(vec3(0.95, 0.5, 0.28), vec3(0.2, 0.2, 0.4), pow(max(up, 0.0), 0.4));
  vec3 colour = mix(dusk, clear, smoothstep(0.02, 0.4, sun.y));
  colour = mix(colour, vec3(0.6, 0.63, 0.66), air.x * 0.8);
  return colour * mix(0.05, 1.0, daylight());
}

vec3 lost(vec3 colour, float metres) {
  float mist = 1.0 - exp(-metres * (0.003 + air.y * air.y * 0.05));
  return mix(colour, skyColour(0.02), mist);
}
`;

/** One triangle that covers the screen. */
export const WHOLE_PICTURE = `
out vec2 place;
void main() {
  place = vec2(gl_VertexID == 1 ? 3.0 : -1.0, gl_VertexID == 2 ? 3.0 : -1.0);
  gl_Position = vec4(place, 0.0, 1.0);
}`;

/** Draws sky and ground in one pass: view rays that point down hit the ground plane. */
export const GROUND_FRAGMENT = `${COMMON}
uniform sampler2D colourMap;
uniform sampler2D surfacesMap;
uniform sampler2D printsMap;
in vec2 place;
out vec4 shown;

const float BAYER[16] = float[](0., 8., 2., 10., 12., 4., 14., 6., 3., 11., 1., 9., 15., 7., 13., 5.);

vec3 retro(vec3 colour) {
  ivec2 at = ivec2(gl_FragCoord.xy / 3.0) % 4;
  float threshold = (BAYER[at.y * 4 + at.x] + 0.5) / 16.0;
  return floor(colour * 9.0 + threshold) / 9.0;
}

float cloudAt(vec2 at) {
  vec2 p = at * 0.7 + wind.xy * besides.x * 0.004 * wind.z;
  return 0.5 + 0.25 * sin(p.x * 3.1 + sin(p.y * 2.3)) + 0.25 * sin(p.y * 4.7 + sin(p.x * 5.3));
}

void main() {
  vec3 look = normalize(view * vec3(place * lens, 1.0));
  // Both are read everywhere, so that neighbours agree on their distance.
  float far = eye.y / max(-look.y, 0.0005);
  vec2 at = eye.xz + look.xz * far;
  vec3 near = texture(colourMap, at / besides.y).rgb;
  vec3 wide = texture(surfacesMap, at / (besides.y * 7.3)).rgb;
  float print = texture(printsMap, at / 64.0).r;
  if (look.y < 0.0) {
    vec3 colour = mix(near, wide, 0.35);
    float snow = besides.z * smoothstep(0.1, 0.5, besides.z + wide.g - 0.4);
    float pressed = print * (1.0 - smoothstep(18.0, 30.0, far));
    colour = mix(colour, vec3(0.86, 0.9, 0.96) * (1.0 - 0.45 * pressed), snow);
    colour *= 1.0 - air.z * 0.3;
    vec3 light = skyColour(0.8) * 0.55 + sunColour() * max(sun.y, 0.0);
    shown = vec4(lost(colour * light * 1.25, far), 1.0);
    return;
  }
  vec3 colour = skyColour(look.y);
  float cloud = smoothstep(1.0 - air.x, 1.35 - air.x * 0.6, cloudAt(look.xz / (look.y + 0.12) * 1.4));
  colour = mix(colour, vec3(0.93, 0.94, 0.96) * mix(0.08, 1.0, daylight()) * (1.0 - air.x * 0.4), cloud * 0.8);
  float disc = dot(look, normalize(sun.xyz));
  colour += sunColour() * (smoothstep(0.9992, 0.9996, disc) + 0.25 * pow(max(disc, 0.0), 60.0)) * (1.0 - air.x);
  // It flashes twice in quick succession, some times a minute.
  float beat = fract(besides.x / 7.0) * 7.0;
  colour += step(0.95, air.z) * (step(beat, 0.08) + step(abs(beat - 0.2), 0.04)) * 0.7;
  colour = mix(colour, skyColour(0.02), air.y * 0.9 * (1.0 - look.y * 0.5));
  shown = vec4(besides.w > 0.5 ? retro(colour) : colour, 1.0);
}`;

/**
 * Builds each blade from its instance and vertex numbers alone, without vertex buffers. Blades
 * repeat in squares of width `side`, and each takes the copy nearest the eye: with side 10, base 3
 * and eye 21, the foot is at 23. A blade shrinks to nothing at half a side, which hides its jump
 * to the opposite edge as the eye moves. Vertices 0 to 4 have shares 0, 0, 0.5, 0.5 and 1, where
 * the width reaches zero at the tip. Bending grows with the square of the share, so the root stays
 * put. The depth terms clip at about 0.05 and 200 metres.
 */
export const BLADE_VERTEX = `${COMMON}
uniform vec2 meadow; // metres in sight, height
out vec3 tint;
out float metres;

vec3 chance(uint seed) {
  uvec3 v = uvec3(seed, seed * 747796405u + 1u, seed ^ 2891336453u) * 1664525u + 1013904223u;
  v ^= v >> 16u;
  v *= 2246822519u;
  v ^= v >> 13u;
  return vec3(v & 0xffffu) / 65536.0;
}

void main() {
  uint blade = uint(gl_InstanceID);
  vec3 dice = chance(blade);
  vec3 more = chance(blade + 7919u);
  // Every fourth blade stands anywhere in sight, the others nearer and nearer: there one looks closely.
  float side = 2.0 * meadow.x * exp2(-float(blade % 4u) * 1.4);
  vec2 base = dice.xy * side;
  vec2 foot = base + side * round((eye.xz - base) / side);
  float away = distance(foot, eye.xz);
  float edge = 1.0 - smoothstep(0.75, 1.0, away / (side * 0.5));
  float high = meadow.y * (0.55 + 0.6 * dice.z) * edge * (1.0 - besides.z * 0.6);
  float share = float(gl_VertexID / 2) * 0.5;
  float width = (1.0 - share) * 0.014 * (1.0 + away * 0.09) * (gl_VertexID % 2 == 0 ? -1.0 : 1.0);
  float turn = more.x * 6.283;
  float gust = sin(dot(foot, wind.xy) * 0.35 - besides.x * (1.0 + wind.z * 2.0) + more.y * 1.5);
  vec2 bend = wind.xy * wind.z * (0.35 + 0.3 * gust) + vec2(cos(turn), sin(turn)) * 0.25;
  vec3 at = vec3(foot.x, 0.0, foot.y);
  at.xz += view[0].xz * width + bend * high * share * share;
  at.y = high * share * (1.0 - 0.25 * dot(bend, bend) * share);
  vec3 seen = (at - eye) * view;
  metres = length(seen);
  vec3 green = mix(vec3(0.16, 0.27, 0.07), vec3(0.45, 0.5, 0.18), more.z * 0.7 + share * 0.3);
  green = mix(green, vec3(0.85, 0.9, 0.95), besides.z * 0.7 * share);
  tint = green * (0.35 + 0.85 * share) * (skyColour(0.8) * 0.6 + sunColour() * (0.25 + 0.75 * max(sun.y, 0.0)));
  gl_Position = vec4(seen.xy / lens, seen.z * 1.0005 - 0.1, seen.z);
}`;

/**
 * Light and colour were already worked out for each vertex, so only the mist is left to do per
 * pixel. `tint` and `metres` must match the outputs of BLADE_VERTEX in name and type, or the
 * program will not link. The ground uses the same `lost`, so grass and ground fade towards the
 * same horizon colour. At 20 metres the share of mist is about 0.06 in clear air and 0.65 when
 * `air.y` is 1.
 */
export const GRASS_FRAGMENT = `${COMMON}
in vec3 tint;
in float metres;
out vec4 shown;
void main() { shown = vec4(lost(tint * 1.5, metres), 1.0); }`;

/** Rain and snow in screen space, in three layers. */
export const RAIN_FRAGMENT = `${COMMON}
in vec2 place;
out vec4 shown;

float fall(vec2 at, float column, float speed, float length, float thick) {
  at.x += at.y * wind.z * 0.15;
  float lane = floor(at.x * column);
  float start = fract(sin(lane * 91.7) * 43758.5);
  float down = fract(at.y * length + besides.x * speed * (0.8 + 0.4 * start) + start * 7.0);
  float beside = abs(fract(at.x * column) - 0.5);
  return smoothstep(thick, 0.0, beside) * smoothstep(0.86, 0.97, down);
}

void main() {
  vec2 at = place * lens / lens.y;
  float rain = fall(at, 38.0, 2.6, 0.6, 0.06) + fall(at * 1.7 + 3.1, 38.0, 2.2, 0.6, 0.05);
  float snow = 0.0;
  for (float layer = 1.0; layer < 4.0; layer++)
    snow += fall(at * layer + layer * 5.3 + 0.03 * sin(besides.x + at.yx * 9.0), 12.0, 0.14 * layer, 3.0, 0.16);
  float solid = clamp(rain * air.z * 0.35 + snow * air.w * 0.85, 0.0, 0.9);
  shown = vec4(vec3(0.8, 0.85, 0.92) * mix(0.15, 1.0, daylight()), solid);
}`;
