/** Reads the heights of the world: one byte for every map pixel, and 5 x 5 finer ones around each. */

import { WORLD_HEIGHT, WORLD_WIDTH } from '../../core/units';
import { type ByteSource, byteSourceOf } from '../bundles/sources';
import { plainBytes } from './bytes';

export const WOODS_FILE = 'WOODS.WLD';

const PIXELS = WORLD_WIDTH * WORLD_HEIGHT;
const OFFSETS_START = 144;
const LARGE_MAP_START = 22;
/** Fine heights along one side of a map pixel. */
export const LARGE_MAP_SIDE = 5;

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

/** Heights of whole map pixels, without the fine ones, which are most of the file. */
export class CoarseHeights {
  /** One byte for every map pixel. */
  constructor(readonly plane: Uint8Array) {}

  /** Outside the map: the height at its nearest edge. */
  getHeightMapValue(x: number, y: number): number {
    return this.plane[pixelIndex(x, y)] ?? 0;
  }
}

export class WoodsWldReader {
  loaded = false;
  header: WoodsHeader | null = null;
  /** A copy: edited heights get into the file's bytes only through `syncHeightMapBytes`. */
  heightMapBuffer = new Uint8Array(0);
  /** Its bytes are never changed, because the caller shares them with others. */
  #file: ByteSource = byteSourceOf(new Uint8Array(0));

  /** Returns false if it is not such a file. Fine heights are read from it when they are needed. */
  load(from: Uint8Array | ByteSource): boolean {
    const file = byteSourceOf(from instanceof Uint8Array ? plainBytes(from) : from);
    this.loaded = false;
    this.header = null;
    if (file.size < OFFSETS_START + PIXELS * 4) return false;
    const head = file.slice(0, OFFSETS_START);
    const word = (index: number) => wordAt(head, index * 4);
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
    if (header.width * header.height !== PIXELS) return false;
    if (header.heightMapOffset + PIXELS > file.size) return false;

    this.#file = file;
    this.heightMapBuffer = file.slice(header.heightMapOffset, header.heightMapOffset + PIXELS).slice();
    this.header = header;
    this.loaded = true;
    return true;
  }

  /** False if the file was cut. Its header has no length, so this looks for the fine heights of every map pixel. */
  get isWhole(): boolean {
    if (!this.loaded) return false;
    const { buffer, byteOffset } = this.#file.slice(OFFSETS_START, OFFSETS_START + PIXELS * 4);
    const starts = new DataView(buffer, byteOffset);
    const last = this.#file.size - LARGE_MAP_START - LARGE_MAP_SIDE * LARGE_MAP_SIDE;
    for (let pixel = 0; pixel < PIXELS; pixel++) if (starts.getUint32(pixel * 4, true) > last) return false;
    return true;
  }

  get coarse(): CoarseHeights {
    return new CoarseHeights(this.heightMapBuffer);
  }

  /** The file's bytes, for a worker. */
  get fileBytes(): Uint8Array {
    return this.#file.slice(0, this.#file.size);
  }

  syncHeightMapBytes(): boolean {
    if (!this.header) return false;
    const bytes = this.fileBytes.slice();
    bytes.set(this.heightMapBuffer, this.header.heightMapOffset);
    this.#file = byteSourceOf(bytes);
    return true;
  }

  /** Outside the map: the height at its nearest edge. */
  getHeightMapValue(x: number, y: number): number {
    return this.heightMapBuffer[pixelIndex(x, y)] ?? 0;
  }

  /** An n x n grid; element (column, row) is at column + row * n. */
  getHeightMapValuesRange1Dim(x0: number, y0: number, n: number): Uint8Array {
    const grid = new Uint8Array(n * n);
    for (let row = 0; row < n; row++) {
      for (let column = 0; column < n; column++) {
        grid[column + row * n] = this.getHeightMapValue(x0 + column, y0 + row);
      }
    }
    return grid;
  }

  /** Fine heights of a map pixel as columns of rows. */
  getLargeMapData(x: number, y: number): number[][] {
    const fine = this.#fineHeights(x, y);
    return Array.from({ length: LARGE_MAP_SIDE }, (_, column) =>
      Array.from({ length: LARGE_MAP_SIDE }, (_, row) => fine[row * LARGE_MAP_SIDE + column] ?? 0),
    );
  }

  /**
   * The inner 3 x 3 fine heights of n x n map pixels as one grid with rows northwards: it begins at pixel row y0, and
   * takes each pixel's rows from last to first.
   */
  getLargeHeightMapValuesRange(x0: number, y0: number, n: number): Uint8Array {
    const side = n * 3;
    const grid = new Uint8Array(side * side);
    for (let pixel = 0; pixel < n * n; pixel++) {
      const column = pixel % n;
      const row = Math.floor(pixel / n);
      const fine = this.#fineHeights(x0 + column, y0 - row);
      for (let k = 0; k < 3; k++) {
        for (let j = 0; j < 3; j++)
          grid[column * 3 + j + (row * 3 + k) * side] = fine[(3 - k) * LARGE_MAP_SIDE + j + 1] ?? 0;
      }
    }
    return grid;
  }

  /** Rows of a map pixel's fine heights. Shorter if the file ends before. */
  #fineHeights(x: number, y: number): Uint8Array {
    if (!this.loaded) return new Uint8Array(0);
    const entry = OFFSETS_START + pixelIndex(x, y) * 4;
    const start = wordAt(this.#file.slice(entry, entry + 4), 0) + LARGE_MAP_START;
    return this.#file.slice(start, start + LARGE_MAP_SIDE * LARGE_MAP_SIDE);
  }
}

function wordAt({ buffer, byteOffset }: Uint8Array, offset: number): number {
  return new DataView(buffer, byteOffset).getUint32(offset, true);
}

function pixelIndex(x: number, y: number): number {
  const column = Math.min(Math.max(x, 0), WORLD_WIDTH - 1);
  const row = Math.min(Math.max(y, 0), WORLD_HEIGHT - 1);
  return row * WORLD_WIDTH + column;
}
