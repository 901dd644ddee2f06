/** Hash of a file, to detect changes. */

/** Of larger files only the first and the last chunk are hashed. */
const CHUNK_BYTES = 65536;

/** FNV-1a hash as eight hexadecimal digits. */
export async function fileFingerprint(file: Blob): Promise<string> {
  const pieces =
    file.size <= 2 * CHUNK_BYTES ? [file] : [file.slice(0, CHUNK_BYTES), file.slice(file.size - CHUNK_BYTES)];
  let hash = 0x811c9dc5;
  for (const piece of pieces) {
    for (const byte of new Uint8Array(await piece.arrayBuffer())) hash = Math.imul(hash ^ byte, 0x01000193);
  }
  return (hash >>> 0).toString(16).padStart(8, '0');
}
