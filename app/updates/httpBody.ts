/** Reads a response up to a limit, and does not download the rest. */
export async function readBody(
  response: Response,
  limit: number,
  onChunk: (length: number) => void = () => {},
): Promise<Uint8Array> {
  const chunks: Uint8Array[] = [];
  let length = 0;
  for await (const chunk of response.body ?? []) {
    onChunk(chunk.length);
    chunks.push(chunk);
    length += chunk.length;
    // The caller notices the wrong length. Leaving the loop aborts the request.
    if (length > limit) break;
  }
  return Buffer.concat(chunks);
}
