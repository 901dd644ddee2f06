/** Shadows of what moves, projected onto the ground as a plane. The shadow map is drawn too seldom for them. */

import { LIGHT_GLSL } from './lightGlsl';

export const GROUND_SHADOW_GLSL = `
flat out vec3 foot; // a point of the ground, from the eye
flat out vec3 upwards; // normal of the ground
flat out float dark;
out float reach;

/** "at" is relative to the foot, "lean" the slope of the ground, east and north. */
void throwShadow(vec3 footThere, vec2 lean, vec3 at, float solid) {
  // A low sun would stretch it without end.
  float steep = max(source.y - dot(lean, source.xz), 0.22);
  reach = max(at.y - dot(lean, at.xz), 0.0) / steep;
  at.xz -= source.xz * reach;
  at.y = dot(lean, at.xz);
  foot = footThere;
  upwards = vec3(-lean.x, 1.0, -lean.y);
  vec3 weights = vec3(0.3, 0.55, 0.15);
  float sky = dot(fromAbove.rgb, weights);
  float kept = sky / (sky + dot(sunlight.rgb, weights) * source.y + 0.0001);
  dark = (1.0 - sqrt(kept)) * smoothstep(70.0, 40.0, length(foot)) * solid;
  gl_Position = dark > 0.01 ? matrix * vec4(foot + at, 1.0) : vec4(0.0, 0.0, 2.0, 1.0);
}`;

/** Its triangles overlap, but all write the depth of the ground there, so that each pixel is darkened only once. */
export const GROUND_SHADOW_FRAGMENT = `${LIGHT_GLSL}
flat in vec3 foot;
flat in vec3 upwards;
flat in float dark;
in float reach;
out vec4 shownColour;

void main() {
  vec3 ray = screenRay * vec3(gl_FragCoord.xy * screen.zw * 2.0 - 1.0, 1.0);
  vec3 at = ray * (dot(foot, upwards) / dot(ray, upwards));
  // Slightly towards the eye, so that small bumps of the ground do not hide it.
  vec4 place = matrix * vec4(at * (1.0 - min(0.03, 0.07 / length(at))), 1.0);
  gl_FragDepth = place.z / place.w * 0.5 + 0.5;
  float open = reached(at, vec3(0.0, 1.0, 0.0)) * (1.0 - airBefore(at).a);
  shownColour = vec4(0.0, 0.0, 0.0, dark * open * smoothstep(9.0, 3.0, reach));
}`;
