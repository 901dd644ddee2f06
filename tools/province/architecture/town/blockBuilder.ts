/** Sets out a square of a town: ground, houses, what stands between them, and its part of the town map. */

import type { TownBlock, TownBuilding } from '../../../../src/assets/records';
import { GROUND, type GroundTile } from '../../../../src/core/codes/ground';
import { TILE_METRES, TILES_PER_BLOCK, TOWN_BLOCK_METRES, type Vec3 } from '../../../../src/core/units';
import { type DesignName, raise } from '../houses/designs';
import { placed } from '../kit/mesh';
import { type ModelStore, Stage } from '../stage';

const MAP_CELLS = 64;
const CELL_METRES = TOWN_BLOCK_METRES / MAP_CELLS;
const WAY = 255;
const WAYS: readonly number[] = [GROUND.Cobbles, GROUND.Track, GROUND.Planks];
const MIDDLE = TOWN_BLOCK_METRES / 2;

/** Quarter turns to the right. */
export type Turns = 0 | 1 | 2 | 3;

export class BlockBuilder {
  readonly #ground = new Uint8Array(TILES_PER_BLOCK ** 2);
  readonly #map = new Uint8Array(MAP_CELLS ** 2);
  readonly #buildings: TownBuilding[] = [];
  readonly scenery: Stage;

  /** `turns` turns everything that is drawn, so that one plan serves all four sides of a town. */
  constructor(
    readonly store: ModelStore,
    readonly name: string,
    readonly turns: Turns = 0,
    ground: GroundTile = GROUND.Grass,
  ) {
    this.scenery = new Stage(store);
    this.#ground.fill(ground);
  }

  /** Lays a surface over whole tiles; first and last ones count. */
  pave(tile: GroundTile, x: readonly [number, number], z: readonly [number, number]): void {
    for (let row = z[0]; row <= z[1]; row++) {
      for (let column = x[0]; column <= x[1]; column++) {
        const [tx, tz] = this.#turnedCell(column, row, TILES_PER_BLOCK);
        this.#ground[tz * TILES_PER_BLOCK + tx] = tile;
      }
    }
  }

  /** Stands a house with the middle of its front at a point; the yaw says where the front looks. */
  house(name: DesignName, x: number, z: number, yaw: number): void {
    const { design, exterior, interior } = raise(this.store, name);
    const { position, yaw: facing } = this.#turned([x, 0, z], yaw);
    const running = this.#buildings.length;
    this.#buildings.push({
      data: {
        // Names follow from the block and the house's place in it.
        nameSeed:
          ([...this.name].reduce((sum, letter) => sum * 31 + letter.charCodeAt(0), 7) + running * 977) &
          0xffff,
        serviceTimeLimit: 0,
        unknown: 0,
        unknown2: 0,
        unknown3: 0,
        unknown4: 0,
        factionId: design.faction ?? 0,
        sector: 0,
        locationId: 0,
        buildingType: design.type,
        quality: design.quality,
      },
      position,
      yaw: facing,
      exterior,
      interior,
    });
    const { width, depth } = design.shape;
    this.mark(design.type + 1, position, facing, [-width / 2, width / 2], [-depth, 0]);
  }

  /** Draws scenery around a point; turned with the block. */
  at(position: Vec3, yaw: number, put: (stage: Stage) => void): void {
    const place = this.#turned(position, yaw);
    this.scenery.within(place.position, place.yaw, () => put(this.scenery));
  }

  finish(): TownBlock {
    for (let i = 0; i < this.#map.length; i++) {
      const tile =
        Math.floor(Math.floor(i / MAP_CELLS) / 4) * TILES_PER_BLOCK + Math.floor((i % MAP_CELLS) / 4);
      if (this.#map[i] === 0 && WAYS.includes(this.#ground[tile]!)) this.#map[i] = WAY;
    }
    return {
      name: this.name,
      fldHeader: { groundData: this.#ground, autoMapData: this.#map },
      buildings: this.#buildings,
      scenery: this.scenery.part,
    };
  }

  /** Colours a rectangle on the town map; it is given in the frame of something that stands there. */
  mark(
    code: number,
    position: Vec3,
    yaw: number,
    x: readonly [number, number],
    z: readonly [number, number],
  ): void {
    for (let dx = x[0] + 0.4; dx < x[1]; dx += 0.8) {
      for (let dz = z[0] + 0.4; dz < z[1]; dz += 0.8) {
        const [px, , pz] = placed([dx, 0, dz], position, yaw);
        const cell = [Math.floor(px / CELL_METRES), Math.floor(pz / CELL_METRES)] as const;
        if (cell.every((c) => c >= 0 && c < MAP_CELLS)) this.#map[cell[1] * MAP_CELLS + cell[0]] = code;
      }
    }
  }

  #turned(position: Vec3, yaw: number): { position: Vec3; yaw: number } {
    const turn = (this.turns * Math.PI) / 2;
    const [x, y, z] = placed(
      [position[0] - MIDDLE, position[1], position[2] - MIDDLE],
      [MIDDLE, 0, MIDDLE],
      turn,
    );
    return { position: [x, y, z], yaw: yaw + turn };
  }

  #turnedCell(column: number, row: number, size: number): readonly [number, number] {
    let cell: readonly [number, number] = [column, row];
    for (let i = 0; i < this.turns; i++) cell = [cell[1], size - 1 - cell[0]];
    return cell;
  }
}

export { TILE_METRES };
