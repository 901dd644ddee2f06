/** Reads the body of an answer up to a limit: what comes after it is not taken from the line. */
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
    // Whoever asked sees by the length that it is not what was announced. Leaving ends the request.
    if (length > limit) break;
  }
  return Buffer.concat(chunks);
}
