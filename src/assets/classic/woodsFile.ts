/** Reads the heights of the world: one byte for every map pixel, and 5 x 5 finer ones around each. */

import { WORLD_HEIGHT, WORLD_WIDTH } from '../../core/units';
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
  constructor(private readonly plane: Uint8Array) {}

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
  /** Never changed, because the caller shares them with others. */
  #bytes: Uint8Array = new Uint8Array(0);
  #view: DataView = new DataView(new ArrayBuffer(0));

  /** Returns false if the bytes are not such a file. */
  load(file: Uint8Array): boolean {
    const bytes = plainBytes(file);
    this.loaded = false;
    this.header = null;
    if (bytes.length < OFFSETS_START + PIXELS * 4) return false;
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
    if (header.width * header.height !== PIXELS) return false;
    if (header.heightMapOffset + PIXELS > bytes.length) return false;

    this.#bytes = bytes;
    this.#view = view;
    this.heightMapBuffer = bytes.slice(header.heightMapOffset, header.heightMapOffset + PIXELS);
    this.header = header;
    this.loaded = true;
    return true;
  }

  get coarse(): CoarseHeights {
    return new CoarseHeights(this.heightMapBuffer);
  }

  /** The file's bytes, for a worker. */
  get fileBytes(): Uint8Array {
    return this.#bytes;
  }

  syncHeightMapBytes(): boolean {
    if (!this.header) return false;
    this.#bytes = this.#bytes.slice();
    this.#bytes.set(this.heightMapBuffer, this.header.heightMapOffset);
    this.#view = new DataView(this.#bytes.buffer);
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
    return Array.from({ length: LARGE_MAP_SIDE }, (_, column) =>
      Array.from({ length: LARGE_MAP_SIDE }, (_, row) => this.#largeMapByte(x, y, column, row)),
    );
  }

  /**
   * The inner 3 x 3 fine heights of n x n map pixels as one grid with rows northwards: it begins at pixel row y0, and
   * takes each pixel's rows from last to first.
   */
  getLargeHeightMapValuesRange(x0: number, y0: number, n: number): Uint8Array {
    const side = n * 3;
    const grid = new Uint8Array(side * side);
    for (let row = 0; row < side; row++) {
      for (let column = 0; column < side; column++) {
        const x = x0 + Math.floor(column / 3);
        const y = y0 - Math.floor(row / 3);
        grid[column + row * side] = this.#largeMapByte(x, y, (column % 3) + 1, 3 - (row % 3));
      }
    }
    return grid;
  }

  #largeMapByte(x: number, y: number, column: number, row: number): number {
    if (!this.loaded) return 0;
    const record = this.#view.getUint32(OFFSETS_START + pixelIndex(x, y) * 4, true);
    return this.#bytes[record + LARGE_MAP_START + row * LARGE_MAP_SIDE + column] ?? 0;
  }
}

function pixelIndex(x: number, y: number): number {
  const column = Math.min(Math.max(x, 0), WORLD_WIDTH - 1);
  const row = Math.min(Math.max(y, 0), WORLD_HEIGHT - 1);
  return row * WORLD_WIDTH + column;
}
