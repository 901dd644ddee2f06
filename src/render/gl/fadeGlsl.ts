/**
 * Whether a fragment of something half transparent is dropped. Single pixels of the screen, evenly spread: larger ones
 * would look like stripes. For fragment shaders.
 */
export const FADE_GLSL = `
bool isFaded(float opacity) {
  return opacity < 1.0 && fract(52.983 * fract(dot(gl_FragCoord.xy, vec2(0.06711, 0.005837)))) >= opacity;
}
`;
