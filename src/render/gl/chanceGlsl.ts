/** Hash of a number, from 0 to 1. */
export const CHANCE_GLSL = `
float chance(uint n) {
  n = (n ^ (n >> 16)) * 0x7feb352du;
  n = (n ^ (n >> 15)) * 0x846ca68bu;
  return float((n ^ (n >> 16)) & 0xffffu) / 65535.0;
}
`;
