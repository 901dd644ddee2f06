/** Builders of shader text for the enhanced lighting. */

/**
 * A GLSL function that raises a number to an integer power by squaring. `pow` takes ten times as long on slow GPUs
 * and is undefined for values just below 0.
 */
export function powChainGlsl(name: string, exponent: number): string {
  if (!Number.isInteger(exponent) || exponent < 1) {
    throw new RangeError(`powChainGlsl: the exponent must be a positive integer, got ${exponent}`);
  }
  const lines: string[] = [];
  const factors: string[] = exponent & 1 ? ['x'] : [];
  for (let power = 2; power <= exponent; power *= 2) {
    const root = power === 2 ? 'x' : `x${power / 2}`;
    lines.push(`  float x${power} = ${root} * ${root};`);
    if (exponent & power) factors.unshift(`x${power}`);
  }
  return [`float ${name}(float x) {`, ...lines, `  return ${factors.join(' * ')};`, '}', ''].join('\n');
}
