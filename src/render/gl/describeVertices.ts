import type { VertexLayout } from '../../core/vertexLayout';

/** Sets up the attributes of the bound vertex array to read from the bound buffer. */
export function describeVertices(gl: WebGL2RenderingContext, { attributes, bytes }: VertexLayout): void {
  for (const [location, { of, count, at, isInteger }] of attributes.entries()) {
    if (isInteger) gl.vertexAttribIPointer(location, count, gl[of], bytes, at);
    else gl.vertexAttribPointer(location, count, gl[of], of !== 'FLOAT', bytes, at);
    gl.enableVertexAttribArray(location);
  }
}
