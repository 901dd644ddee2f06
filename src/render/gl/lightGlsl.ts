/** Lighting and haze, the same for all programs. */

import { FRAME_GLSL } from '../frameBlock';

/**
 * Prepends the frame block, whose uniforms these functions read, so a shader puts this text ahead
 * of its own code. Positions count from the eye: airBefore takes their length as the distance, and
 * haze is complete from haze.z on, however thin its exponential part. The shadow lookup does not
 * divide by w, so the shadow matrix must be affine; it starts 0.16 along the normal, which keeps a
 * surface from shading itself, and fades to unshadowed between 0.82 and 0.98 of the map's half
 * width. In shown, light above 0.65 approaches 1 without reaching it: 1.0 becomes 0.65 + 0.175 =
 * 0.825 before the root.
 */
export const LIGHT_GLSL = `${FRAME_GLSL}
/** The sky without sun, clouds and stars. Far land fades into this colour. */
vec3 skyColour(vec3 ray) {
  float facing = dot(ray, sun.xyz) * 0.5 + 0.5;
  facing *= facing;
  vec3 horizon = mix(away.rgb, towards.rgb, facing * facing);
  float down = 1.0 - clamp(ray.y, 0.0, 1.0);
  down *= down;
  return mix(zenith.rgb, horizon, down * down * down);
}

/** The sky that water reflects: partly hidden by clouds, and none indoors. */
vec3 heavensIn(vec3 ray) {
  if (away.w < 0.5) return fromAbove.rgb * 0.5;
  return grades.z > 0.5 ? mix(skyColour(ray), fromAbove.rgb * 0.9, fromAbove.w * 0.4) : fromAbove.rgb * 0.8;
}

/** The colour of deep water, as seen from below the surface: brighter above, dark below. */
vec3 waterColour(vec3 ray) {
  float up = ray.y * 0.5 + 0.5;
  return away.rgb * (0.3 + 1.9 * up * up);
}

/** Colour of the haze in front of a point, and its opacity. Smooth enough to be calculated per vertex. */
vec4 airBefore(vec3 position) {
  float far = length(position);
  float share = 1.0 - exp2(-far * haze.x);
  share = max(share, smoothstep(haze.y, haze.z, far));
  if (haze.w > 0.5) return vec4(waterColour(position / far), share);
  return vec4(away.w > 0.5 ? skyColour(position / far) : away.rgb, share);
}

vec3 throughAir(vec3 colour, vec3 position) {
  vec4 air = airBefore(position);
  return mix(colour, air.rgb, air.a);
}

uniform mediump sampler2DShadow shadowMap;

/** How much of the sun or moon reaches a point: 1 without a shadow. */
float reached(vec3 position, vec3 normal) {
  if (shading.x < 0.5) return 1.0;
  vec3 place = (shadow * vec4(position + normal * 0.16, 1.0)).xyz;
  vec2 aside = abs(place.xy * 2.0 - 1.0);
  float beyond = smoothstep(0.82, 0.98, max(aside.x, aside.y));
  return beyond >= 1.0 ? 1.0 : mix(textureLod(shadowMap, place, 0.0), 1.0, beyond);
}

vec3 lampsOn(vec3 position, vec3 normal, float wrap) {
  vec3 light = vec3(0.0);
  int count = int(source.w);
  int i = 0;
  // do-while: a software renderer runs a loop that tests first once more than necessary. Without lamps, the first one
  // is dark.
  do {
    vec3 to = lights[i].xyz - position;
    float squared = dot(to, to);
    float near = max(0.0, 1.0 - squared / (lights[i].w * lights[i].w));
    float facing = dot(to, normal) * inversesqrt(squared + 0.01);
    light += lightColours[i].rgb * (near * near * max(facing * (1.0 - wrap) + wrap, 0.0));
  } while (++i < count);
  return light;
}

vec3 skylightOn(vec3 normal) {
  return mix(fromBelow.rgb, fromAbove.rgb, normal.y * 0.5 + 0.5) + vec3(towards.w) * (0.5 + 0.5 * normal.y);
}

/**
 * Light to screen colour: compressed where it would be overexposed, then graded as a film is, with deeper shadows,
 * brighter lights and richer colours.
 */
vec3 shown(vec3 colour) {
  vec3 over = max(colour - 0.65, 0.0);
  vec3 seen = sqrt(min(colour, 0.65) + over / (1.0 + over / 0.35));
  seen += seen * (1.0 - seen) * (seen - 0.36) * 0.9;
  return mix(vec3(dot(seen, vec3(0.3, 0.55, 0.15))), seen, 1.08);
}
`;
