/** Reader of WOODS.WLD, the heights of the whole land: one byte a map pixel, and 5 x 5 finer ones within it. */

import { WORLD_HEIGHT, WORLD_WIDTH } from '../../core/units';

const PIXELS = WORLD_WIDTH * WORLD_HEIGHT;
const OFFSETS_AT = 144;
/** The finer heights begin this far into a pixel's record. */
const LARGE_MAP_AT = 22;
const LARGE_MAP_SIDE = 5;

export interface WoodsHeader {
  readonly offsetSize: number;
  readonly width: number;
  readonly height: number;
  readonly nullValue1: number;
  readonly dataSection1Offset: number;
  readonly unknown1: number;
  readonly unknown2: number;
  readonly heightMapOffset: number;
}

/** Whoever answers for the raw heights of map pixels. */
export interface HeightSource {
  getHeightMapValue(x: number, y: number): number;
  /** 5 columns of 5 bytes, both running as the file has them. */
  getLargeMapData(x: number, y: number): readonly ArrayLike<number>[];
}

function clampPixel(x: number, y: number): number {
  const column = Math.min(Math.max(Math.trunc(x), 0), WORLD_WIDTH - 1);
  const row = Math.min(Math.max(Math.trunc(y), 0), WORLD_HEIGHT - 1);
  return row * WORLD_WIDTH + column;
}

export class WoodsWldReader implements HeightSource {
  loaded = false;
  header: WoodsHeader | null = null;
  dataOffsets = new Uint32Array(0);
  heightMapBuffer: Uint8Array = new Uint8Array(0);
  #bytes: Uint8Array = new Uint8Array(0);

  /** False when the bytes are no such file; the reader then stays empty. */
  load(bytes: Uint8Array): boolean {
    this.loaded = false;
    this.header = null;
    try {
      this.#read(bytes);
      this.loaded = true;
    } catch (error) {
      console.warn('[ground] WOODS.WLD:', error instanceof Error ? error.message : error);
    }
    return this.loaded;
  }

  #read(bytes: Uint8Array): void {
    const view = new DataView(bytes.buffer, bytes.byteOffset, bytes.byteLength);
    const word = (index: number) => view.getUint32(index * 4, true);
    const header: WoodsHeader = {
      offsetSize: word(0),
      width: word(1),
      height: word(2),
      nullValue1: word(3),
      dataSection1Offset: word(4),
      unknown1: word(5),
      unknown2: word(6),
      heightMapOffset: word(7),
    };
    if (header.width * header.height !== PIXELS) {
      throw new Error('Invalid WOODS.WLD Width*Height result from Header.');
    }
    if (header.heightMapOffset + PIXELS > bytes.byteLength) throw new Error('the heights end past the file');
    const offsets = new Uint32Array(PIXELS);
    for (let index = 0; index < PIXELS; index++) {
      offsets[index] = view.getUint32(OFFSETS_AT + index * 4, true);
    }
    this.header = header;
    this.dataOffsets = offsets;
    this.heightMapBuffer = bytes.slice(header.heightMapOffset, header.heightMapOffset + PIXELS);
    this.#bytes = bytes;
  }

  /** Writes edited heights back into the file's bytes. */
  syncHeightMapBytes(): boolean {
    if (!this.loaded || !this.header) return false;
    this.#bytes.set(this.heightMapBuffer, this.header.heightMapOffset);
    return true;
  }

  getHeightMapValue(x: number, y: number): number {
    return this.heightMapBuffer[clampPixel(x, y)] ?? 0;
  }

  /** n x n bytes from pixel (x0, y0) on; element (column, row) at column + row * n. */
  getHeightMapValuesRange1Dim(x0: number, y0: number, n: number): Uint8Array {
    return heightRange(this, x0, y0, n);
  }

  getLargeMapData(x: number, y: number): Uint8Array[] {
    const at = (this.dataOffsets[clampPixel(x, y)] ?? 0) + LARGE_MAP_AT;
    return Array.from({ length: LARGE_MAP_SIDE }, (_, column) =>
      // A record outside the file answers zeros.
      Uint8Array.from(
        { length: LARGE_MAP_SIDE },
        (_, row) => this.#bytes[at + row * LARGE_MAP_SIDE + column] ?? 0,
      ),
    );
  }

  getLargeHeightMapValuesRange(x0: number, y0: number, n: number): Uint8Array {
    return largeHeightRange(this, x0, y0, n);
  }
}

export function heightRange(source: HeightSource, x0: number, y0: number, n: number): Uint8Array {
  const range = new Uint8Array(n * n);
  for (let row = 0; row < n; row++) {
    for (let column = 0; column < n; column++) {
      range[column + row * n] = source.getHeightMapValue(x0 + column, y0 + row);
    }
  }
  return range;
}

/**
 * The inner 3 x 3 finer heights of n x n pixels, as one grid of 3n x 3n. Its rows run northwards from pixel row
 * y0, against the rows of the map and of the file.
 */
export function largeHeightRange(source: HeightSource, x0: number, y0: number, n: number): Uint8Array {
  const side = n * 3;
  const range = new Uint8Array(side * side);
  for (let blockRow = 0; blockRow < n; blockRow++) {
    for (let blockColumn = 0; blockColumn < n; blockColumn++) {
      const block = source.getLargeMapData(x0 + blockColumn, y0 - blockRow);
      for (let k = 1; k <= 3; k++) {
        for (let j = 1; j <= 3; j++) {
          range[blockColumn * 3 + j - 1 + (blockRow * 3 + k - 1) * side] = block[j]![4 - k]!;
        }
      }
    }
  }
  return range;
}
