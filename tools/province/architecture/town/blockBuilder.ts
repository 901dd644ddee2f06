/** Builds a town block: ground, houses, scenery, and its part of the town map. */

import type { TownBlock, TownBuilding } from '../../../../src/assets/records';
import { GROUND, type GroundTile } from '../../../../src/core/codes/ground';
import { BLOCK_NATURE_ARCHIVE } from '../../../../src/core/codes/textures';
import { textSeed } from '../../../../src/core/maths/seed';
import { TILES_PER_BLOCK, TOWN_BLOCK_METRES, type Vec3 } from '../../../../src/core/units';
import { AUTOMAP } from '../../../../src/land/places/automap';
import { buildHouse, DESIGNS, type DesignName, footprint, type Land } from '../houses/designs';
import type { HouseShape } from '../houses/facade';
import { placed } from '../kit/mesh';
import { type FlatKind, type FlatName, Stage } from '../stage';
import { ENTRANCES, type EntranceName } from './entrances';
import { BARRIERS, type Barrier, SCENERY, type Scenery } from './scenery';

const MAP_CELLS = 64;
const CELL_METRES = TOWN_BLOCK_METRES / MAP_CELLS;
const WAYS: readonly number[] = [GROUND.Cobbles, GROUND.Track, GROUND.Planks];
const MIDDLE = TOWN_BLOCK_METRES / 2;
/** Metres to each side of a door where no lamp stands. */
const DOORWAY = 1.6;
/** Metres from the middle of a fountain within which nothing grows. */
const FOUNTAIN = 3.6;
/** Metres between a plant and a wall. */
const TRUNK = 0.8;
/** Each size of plant uses its own part of the sequence, so that a bush and a tree do not share a place. */
const FIRST_STEP = { tree: 0, bush: 100, rock: 200, grass: 300 } as const;
/** Area in front of a dungeon's door where nothing grows, in metres. */
const DOORSTEP = { ahead: 14, aside: 2.5 } as const;

export type Facing = 'north' | 'east' | 'south' | 'west';
const YAW: Record<Facing, number> = { north: 0, east: Math.PI / 2, south: Math.PI, west: -Math.PI / 2 };

/** Names of southern blocks have a 5 in place of the first 0. */
export function blockName(manner: Land['manner'], name: string): string {
  return manner === 'southern' ? name.replace('0', '5') : name;
}

/** Quarter turns, clockwise. */
export type Turns = 0 | 1 | 2 | 3;

export class BlockBuilder {
  readonly #ground = new Uint8Array(TILES_PER_BLOCK ** 2);
  readonly #map = new Uint8Array(MAP_CELLS ** 2);
  readonly #buildings: TownBuilding[] = [];
  readonly #posts = new Set<string>();
  /** Thresholds of dungeon entrances, and their directions. */
  readonly #ways: { readonly at: Vec3; readonly yaw: number }[] = [];
  readonly #fountains: Vec3[] = [];
  /** Bushes, stones and trees, before the block is rotated. */
  readonly #grown: (readonly [x: number, z: number])[] = [];
  /** Doors of houses, before the block is rotated. */
  readonly #doors: { readonly at: Vec3; readonly yaw: number }[] = [];
  readonly #lots: { readonly name: DesignName; readonly area: readonly (readonly number[])[] }[] = [];
  readonly #namesake: string;
  readonly name: string;
  readonly scenery: Stage;

  /** `turns` rotates everything that is drawn, so that one plan serves all four sides of a town. */
  constructor(
    readonly land: Land,
    name: string,
    readonly turns: Turns = 0,
    ground: GroundTile = GROUND.Grass,
    /** Block whose houses have the same names. */
    namesake = name,
  ) {
    this.name = blockName(land.manner, name);
    this.#namesake = blockName(land.manner, namesake);
    this.scenery = new Stage(land.store);
    this.#ground.fill(ground);
  }

  /** Sets the ground of whole tiles, including the first and last ones. */
  pave(tile: GroundTile, x: readonly [number, number], z: readonly [number, number]): void {
    for (let row = z[0]; row <= z[1]; row++) {
      for (let column = x[0]; column <= x[1]; column++) {
        const [tx, tz] = this.#turnedCell(column, row, TILES_PER_BLOCK);
        this.#ground[tz * TILES_PER_BLOCK + tx] = tile;
      }
    }
  }

  /** Places a house by the middle of its front; `yaw` is the direction of the front. */
  house(name: DesignName, x: number, z: number, yaw: number): void {
    const { design, exterior, interiors } = buildHouse(this.land, name);
    const { position, yaw: facing } = this.#turned([x, 0, z], yaw);
    for (const { position: at, yaw: turn } of exterior.portals)
      this.#doors.push({ at: placed(at, [x, 0, z], yaw), yaw: yaw + turn });
    const running = this.#buildings.length;
    this.#buildings.push({
      data: {
        // Derived from the block and the house's index, so that names stay the same.
        nameSeed:
          ([...this.#namesake].reduce((sum, letter) => sum * 31 + letter.charCodeAt(0), 7) + running * 977) &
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
      interior: interiors[running % interiors.length]![running % 2]!,
    });
    const { width, depth } = design.shape;
    this.#claim(name, position, facing, width, depth);
    this.mark(design.type + 1, position, facing, [-width / 2, width / 2], [-depth, 0]);
  }

  /** Throws if two houses overlap. Uses slightly less than the walls' outline. */
  #claim(name: DesignName, position: Vec3, yaw: number, width: number, depth: number): void {
    const corners = [
      placed([0.3 - width / 2, 0, -0.3], position, yaw),
      placed([width / 2 - 0.3, 0, 0.3 - depth], position, yaw),
    ];
    const lot = [0, 2].map((axis) => corners.map((corner) => corner[axis]!).sort((a, b) => a - b));
    const other = this.#lots.find((known) =>
      known.area.every(([from, to], axis) => from! < lot[axis]![1]! && to! > lot[axis]![0]!),
    );
    if (other) throw new Error(`[province] ${this.name}: ${name} at ${position} stands in ${other.name}`);
    this.#lots.push({ name, area: lot });
  }

  /** Moves a point in a doorway along the wall. */
  #besideDoors([x, y, z]: Vec3): Vec3 {
    const door = this.#doors.find(({ at }) => Math.hypot(at[0] - x, at[2] - z) < DOORWAY);
    if (!door) return [x, y, z];
    const { at, yaw } = door;
    const [east, north] = [Math.cos(yaw), -Math.sin(yaw)];
    const aside = (x - at[0]) * east + (z - at[2]) * north;
    const on = (aside < 0 ? -DOORWAY : DOORWAY) - aside;
    return [x + east * on, y, z + north * on];
  }

  /** Whether a point is in a house or closer to its walls than `margin` metres. */
  #isInHouse([x, , z]: Vec3, margin = 0): boolean {
    const isNear = ([from, to]: readonly number[], at: number) => from! - margin < at && at < to! + margin;
    return this.#lots.some(({ area: [across, along] }) => isNear(across!, x) && isNear(along!, z));
  }

  /**
   * Places houses side by side along a street, from west to east or from south to north. `front` is the line of their
   * doors, which face `facing`. The remaining space is divided into gaps between them.
   */
  row(facing: Facing, front: number, from: number, to: number, names: readonly DesignName[]): void {
    const widths = names.map((name) => footprint(name));
    const gap = (to - from - widths.reduce((sum, width) => sum + width, 0)) / names.length;
    if (gap < 0)
      throw new Error(`[province] ${this.name}: ${names.join(', ')} need ${-gap * names.length} m more`);
    let at = from;
    names.forEach((name, index) => {
      const middle = at + gap / 2 + widths[index]! / 2;
      at += widths[index]! + gap;
      const back = ((index * 7 + Math.round(front)) % 3) * 0.2;
      const yaw = YAW[facing];
      const { annexe } = DESIGNS[name].shape as HouseShape;
      // Centre the house together with its annexe.
      const aside = annexe
        ? (annexe === 'left' ? -1.5 : 1.5) * (facing === 'north' || facing === 'west' ? 1 : -1)
        : 0;
      const line = facing === 'north' || facing === 'east' ? front - back : front + back;
      if (facing === 'north' || facing === 'south') this.house(name, middle + aside, line, yaw);
      else this.house(name, line, middle + aside, yaw);
    });
  }

  /** Places a piece of scenery on the ground. */
  piece(name: Scenery, x: number, z: number, yaw = 0): void {
    if (name === 'fountain') this.#fountains.push(this.#turned([x, 0, z], yaw).position);
    this.at([x, 0, z], yaw, (stage) => {
      stage.model(stage.store.named(`scenery ${name}`, SCENERY[name]), [0, 0, 0]);
      if (name === 'bench') for (const place of [-0.45, 0.45]) stage.marker('seat', [place, 0, 0], 0, 50);
      if (name === 'noticeBoard') stage.marker('notice', [0, 0, 0.05], 0);
    });
  }

  /** An entrance to the dungeon below. */
  way(name: EntranceName, x: number, z: number, yaw: number): void {
    const { draw, at, width, height } = ENTRANCES[name];
    this.#ways.push({ at: placed(at, [x, 0, z], yaw), yaw });
    this.at([x, 0, z], yaw, (stage) => {
      stage.model(stage.store.named(`entrance ${name}`, draw), [0, 0, 0]);
      stage.portal({ to: 'dungeon', position: at, yaw: 0, width, height });
    });
  }

  flat<K extends FlatKind>(kind: K, name: FlatName<K>, x: number, z: number, y = 0): void {
    this.at([x, y, z], 0, (stage) => stage.flat(kind, name, [0, 0, 0]));
  }

  /** Adds none inside a house: some streets end at one. */
  lamp(x: number, z: number): void {
    const at = this.#besideDoors([x, 0, z]);
    if (this.#isInHouse(this.#turned(at, 0).position)) return;
    this.at(at, 0, (stage) => stage.lamp('streetLamp', [0, 0, 0]));
  }

  /** A plant or stone. There are eight kinds of each size. */
  plant(size: 'grass' | 'bush' | 'rock' | 'tree', kind: number, x: number, z: number): void {
    const record = { grass: 0, bush: 8, rock: 16, tree: 24 }[size] + (kind % 8);
    this.at([x, 0, z], 0, (stage) => stage.plant(BLOCK_NATURE_ARCHIVE, record, [0, 0, 0]));
  }

  /** Spreads plants over a rectangle, evenly but irregularly. */
  grow(
    size: 'grass' | 'bush' | 'rock' | 'tree',
    count: number,
    x: readonly [number, number],
    z: readonly [number, number],
  ): void {
    // Each kind of block has its own arrangement, whatever its turns.
    const shift = (textSeed(this.name.slice(0, 5)) % 1009) / 1009;
    for (let i = 1; i <= count; i++) {
      // Multiples of these two numbers fill a square without clusters (a low-discrepancy sequence).
      const step = FIRST_STEP[size] + i;
      const u = (step * 0.7549 + x[0] * 0.013 + shift) % 1;
      const v = (step * 0.5698 + z[0] * 0.017 + shift * 7) % 1;
      const at = [x[0] + u * (x[1] - x[0]), z[0] + v * (z[1] - z[0])] as const;
      const isTaken = this.#grown.some((other) => Math.hypot(other[0] - at[0], other[1] - at[1]) < 0.5);
      const isFree = !isTaken && !this.#isDoorstep(...at) && !this.#isStreet(...at);
      if (size !== 'grass' && !isFree) continue;
      if (size !== 'grass') this.#grown.push(at);
      this.plant(size, i * 5 + Math.round(x[0]), ...at);
    }
  }

  #isStreet(x: number, z: number): boolean {
    const tile = TOWN_BLOCK_METRES / TILES_PER_BLOCK;
    const [tx, tz] = this.#turnedCell(Math.floor(x / tile), Math.floor(z / tile), TILES_PER_BLOCK);
    return WAYS.includes(this.#ground[tz * TILES_PER_BLOCK + tx]!);
  }

  #isDoorstep(x: number, z: number): boolean {
    return this.#ways.some(({ at, yaw }) => {
      const [east, north] = [x - at[0], z - at[2]];
      const ahead = east * Math.sin(yaw) + north * Math.cos(yaw);
      const aside = east * Math.cos(yaw) - north * Math.sin(yaw);
      return ahead > 0 && ahead < DOORSTEP.ahead && Math.abs(aside) < DOORSTEP.aside;
    });
  }

  /** A fence or low wall between two points, with a post at each end. Connected runs share their posts. */
  fence(name: Barrier, from: readonly [number, number], to: readonly [number, number]): void {
    const { run, end, thick } = BARRIERS[name];
    const length = Math.hypot(to[0] - from[0], to[1] - from[1]) - 2 * thick;
    const yaw = Math.atan2(to[0] - from[0], to[1] - from[1]) - Math.PI / 2;
    this.at([(from[0] + to[0]) / 2, 0, (from[1] + to[1]) / 2], yaw, (stage) => {
      stage.model(stage.store.named(`${name} ${length.toFixed(2)}`, run(length)), [0, 0, 0]);
    });
    for (const [x, z] of [from, to]) {
      const place = `${x.toFixed(1)},${z.toFixed(1)}`;
      if (this.#posts.has(place)) continue;
      this.#posts.add(place);
      this.at([x, 0, z], 0, (stage) => stage.model(stage.store.named(`${name} post`, end), [0, 0, 0]));
    }
  }

  /** Places scenery around a point, rotated with the block. */
  at(position: Vec3, yaw: number, put: (stage: Stage) => void): void {
    const place = this.#turned(position, yaw);
    this.scenery.within(place.position, place.yaw, () => put(this.scenery));
  }

  finish(): TownBlock {
    for (let i = 0; i < this.#map.length; i++) {
      const tile =
        Math.floor(Math.floor(i / MAP_CELLS) / 4) * TILES_PER_BLOCK + Math.floor((i % MAP_CELLS) / 4);
      if (this.#map[i] === 0 && WAYS.includes(this.#ground[tile]!)) this.#map[i] = AUTOMAP.way;
    }
    const { part } = this.scenery;
    // Plants are generated before the other objects of the block.
    const isTaken = ([x, , z]: Vec3) =>
      this.#isInHouse([x, 0, z], TRUNK) ||
      this.#fountains.some((at) => Math.hypot(at[0] - x, at[2] - z) < FOUNTAIN);
    const flats = part.flats.filter(
      ({ archive, position }) => archive !== BLOCK_NATURE_ARCHIVE || !isTaken(position),
    );
    return {
      name: this.name,
      fldHeader: { groundData: this.#ground, autoMapData: this.#map },
      buildings: this.#buildings,
      scenery: { ...part, flats },
    };
  }

  /** Colours a rectangle on the town map, in the coordinates of an object. */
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
