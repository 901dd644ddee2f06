/** Writes zip archives without compression, as images and saves hardly shrink, and reads compressed ones, too. */

import { inflate } from '../../assets/inflate';

export interface ZipFile {
  /** With folders, separated by slashes. */
  readonly name: string;
  readonly bytes: Uint8Array<ArrayBuffer>;
}

/**
 * Signatures that open the three kinds of record. They are stored little-endian: 0x04034b50
 * appears in the file as the bytes 50 4b 03 04.
 */
const LOCAL = 0x04034b50;
const CENTRAL = 0x02014b50;
const END = 0x06054b50;
const LOCAL_HEAD = 30;
const CENTRAL_HEAD = 46;
const END_HEAD = 22;
const STORED = 0;
const DEFLATED = 8;
const UTF8_NAMES = 0x0800;
/** Maximum size after decompression, against archives that were made to fill the memory. */
const MAX_BYTES = 1 << 30;

/**
 * Each entry is the CRC remainder of one byte value, worked out bit by bit, so that crc32 needs a
 * single lookup per byte.
 */
const CRC_TABLE = Uint32Array.from({ length: 256 }, (_, byte) => {
  let crc = byte;
  for (let bit = 0; bit < 8; bit++) crc = crc & 1 ? (crc >>> 1) ^ 0xedb88320 : crc >>> 1;
  return crc;
});

function crc32(bytes: Uint8Array): number {
  let crc = ~0;
  for (const byte of bytes) crc = CRC_TABLE[(crc ^ byte) & 255]! ^ (crc >>> 8);
  return ~crc >>> 0;
}

/**
 * Allocates the exact size first, then writes local headers with their contents, the central list
 * and the end record through one shared cursor, which put and append move forward.
 */
export function writeZip(files: readonly ZipFile[]): Uint8Array<ArrayBuffer> {
  const entries = files.map(({ name, bytes }) => ({ name: new TextEncoder().encode(name), bytes }));
  // Each name is written twice, in the local header and in the central list: one file with a
  // 5-byte name and 3 bytes of content takes 22 + 30 + 46 + 10 + 3 = 111 bytes.
  const size = entries.reduce(
    (sum, { name, bytes }) => sum + LOCAL_HEAD + CENTRAL_HEAD + name.length * 2 + bytes.length,
    END_HEAD,
  );
  const zip = new Uint8Array(size);
  const view = new DataView(zip.buffer);
  let at = 0;
  const put = (...fields: readonly (readonly [size: 2 | 4, value: number])[]) => {
    for (const [length, value] of fields) {
      if (length === 2) view.setUint16(at, value, true);
      else view.setUint32(at, value, true);
      at += length;
    }
  };
  const append = (bytes: Uint8Array) => {
    zip.set(bytes, at);
    at += bytes.length;
  };
  const heads = entries.map(({ name, bytes }) => {
    const begins = at;
    // Needed version, flags, method, time, date; then the fields that both headers share.
    const shared = [
      [2, 20],
      [2, UTF8_NAMES],
      [2, STORED],
      [2, 0],
      [2, 0x21],
      [4, crc32(bytes)],
      [4, bytes.length],
      [4, bytes.length],
      [2, name.length],
      [2, 0],
    ] as const;
    put([4, LOCAL], ...shared);
    append(name);
    append(bytes);
    return { name, begins, shared };
  });
  const central = at;
  for (const { name, begins, shared } of heads) {
    // The shared fields take 26 bytes, so a local header has 4 + 26 = 30 and a central one 4 + 2 +
    // 26 + 14 = 46, as the constants say. The last field points back to the local header.
    put([4, CENTRAL], [2, 20], ...shared, [2, 0], [2, 0], [2, 0], [4, 0], [4, begins]);
    append(name);
  }
  const length = at - central;
  put([4, END], [2, 0], [2, 0], [2, heads.length], [2, heads.length], [4, length], [4, central], [2, 0]);
  return zip;
}

/** All files of an archive. Throws if it is invalid or incomplete. */
export async function readZip(zip: Uint8Array<ArrayBuffer>): Promise<readonly ZipFile[]> {
  const view = new DataView(zip.buffer, zip.byteOffset, zip.byteLength);
  // An archive comment may follow the end record, so the search runs backwards from the last place
  // where the record fits.
  let end = zip.length - END_HEAD;
  while (end >= 0 && view.getUint32(end, true) !== END) end--;
  if (end < 0) throw new Error('this is no whole zip archive');
  const files: ZipFile[] = [];
  let at = view.getUint32(end + 16, true);
  let total = 0;
  for (let left = view.getUint16(end + 10, true); left > 0; left--) {
    if (view.getUint32(at, true) !== CENTRAL) throw new Error('the list of the zip archive is damaged');
    const method = view.getUint16(at + 10, true);
    const packed = view.getUint32(at + 20, true);
    const size = view.getUint32(at + 24, true);
    const nameLength = view.getUint16(at + 28, true);
    const name = new TextDecoder().decode(zip.subarray(at + CENTRAL_HEAD, at + CENTRAL_HEAD + nameLength));
    const local = view.getUint32(at + 42, true);
    // The extra field of the local header can differ in length from the one in the central list,
    // so the start of the content is computed from the local lengths.
    const from = local + LOCAL_HEAD + view.getUint16(local + 26, true) + view.getUint16(local + 28, true);
    at += CENTRAL_HEAD + nameLength + view.getUint16(at + 30, true) + view.getUint16(at + 32, true);
    // Counts the declared size before unpacking, so an archive over the limit is refused before
    // this entry is inflated.
    total += size;
    if (total > MAX_BYTES) throw new Error('the zip archive is too large');
    // A name that ends in a slash is a folder entry and gives no file.
    if (!name.endsWith('/'))
      files.push({ name, bytes: await unpack(zip.slice(from, from + packed), method, size) });
  }
  return files;
}

async function unpack(
  packed: Uint8Array<ArrayBuffer>,
  method: number,
  size: number,
): Promise<Uint8Array<ArrayBuffer>> {
  if (method === STORED) return packed;
  if (method !== DEFLATED) throw new Error(`the zip archive is packed in an unknown way (${method})`);
  return inflate(packed, size);
}
