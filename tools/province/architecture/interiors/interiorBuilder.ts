/** The interior of a building: rooms, doors and furniture. */

import type { ScenePart } from '../../../../src/assets/records';
import type { Vec3 } from '../../../../src/core/units';
import type { Surface } from '../../catalogue';
import { DOOR } from '../houses/facade';
import { MeshBuilder, turned } from '../kit/mesh';
import {
  ceilingAt,
  type Doorway,
  onWall,
  type Room,
  type RoomLook,
  RoomShell,
  type WallSide,
  type WayOptions,
} from '../kit/rooms';
import { drawBox } from '../kit/shapes';
import { type Lamp, type ModelStore, Stage } from '../stage';
import { FURNITURE, type Furniture, SEATS } from './furniture';

const WALL = 0.3;
/** From the foot of a hanging lamp to the end of its painted chain or ring. */
const LAMP_HEIGHT_M: Partial<Record<Lamp, number>> = { chandelier: 0.85, lantern: 0.3 };
/** Lanterns below this height stand on something. */
const HANGS_FROM_M = 1.5;
/** Yaw that faces into the room, for each wall. */
const FACING: Record<WallSide, number> = { north: Math.PI, east: -Math.PI / 2, south: 0, west: Math.PI / 2 };

export const WINDOW_HOLE = { above: 0.95, width: 1, height: 1.3, depth: 0.2 } as const;

/** Half the thickness of a door leaf, in metres. */
const LEAF_HALF_M = 0.035;

/** A door leaf, with the hinge at the origin. It extends to the east. */
export function doorLeaf(store: ModelStore, surface: Surface, width: number, height: number): number {
  return store.named(`leaf ${surface} ${width.toFixed(2)} ${height.toFixed(2)}`, (b) => {
    const half = LEAF_HALF_M;
    drawBox(b, 'woodDark', [0, 0, -half], [width, height, half], { hidden: ['north', 'south', 'bottom'] });
    b.picture(surface, [
      [0, 0, -half],
      [width, 0, -half],
      [width, height, -half],
      [0, height, -half],
    ]);
    b.picture(surface, [
      [width, 0, half],
      [0, 0, half],
      [0, height, half],
      [width, height, half],
    ]);
  });
}

export interface DoorOptions extends WayOptions {
  readonly leaf?: Surface;
  readonly lock?: number;
}

/** Hangs a leaf in a doorway. It opens away from the first room. Before stairs, it opens into that room. */
export function hangDoor(stage: Stage, way: Doorway, surface: Surface, lock = 0, action?: number): void {
  const [x, , z] = turned([-way.width / 2, 0, way.hasStairs ? -LEAF_HALF_M : way.length / 2], way.yaw);
  stage.door({
    modelId: doorLeaf(stage.store, surface, way.width, way.height),
    hinge: [way.position[0] + x, way.position[1], way.position[2] + z],
    yaw: way.yaw,
    swing: way.hasStairs ? Math.PI / 2 : -Math.PI / 2,
    lock,
    ...(action === undefined ? {} : { action }),
  });
}

export class InteriorBuilder {
  readonly stage: Stage;
  readonly hollow = new RoomShell();

  constructor(
    readonly store: ModelStore,
    readonly name: string,
    readonly look: RoomLook,
  ) {
    this.stage = new Stage(store);
  }

  room(
    x: readonly [number, number],
    z: readonly [number, number],
    options: Partial<Omit<Room, 'x' | 'z'>> = {},
  ): Room {
    return this.hollow.room({ x, z, floor: 0, height: 3, look: this.look, ...options });
  }

  /** The exit, with the marker where players enter. */
  entrance(
    room: Room,
    side: WallSide,
    at: number,
    surface: Surface = 'doorPlank',
    size: { width: number; height: number } = DOOR,
  ): void {
    this.hollow.opening(room, side, { at, above: 0, ...size, fill: surface, depth: 0.15 });
    const position = onWall(room, side, at);
    const yaw = FACING[side];
    this.stage.portal({ to: 'outside', position, yaw, ...size });
    const [dx, , dz] = turned([0, 0, 1.1], yaw);
    this.stage.marker('enter', [position[0] + dx, position[1], position[2] + dz], yaw);
  }

  windows(room: Room, side: WallSide, places: readonly number[], surface: Surface = 'windowLeaded'): void {
    for (const at of places) this.hollow.opening(room, side, { at, ...WINDOW_HOLE, fill: surface });
  }

  door(a: Room, b: Room, options: DoorOptions = {}): void {
    const way = this.hollow.join(a, b, { width: 1.1, height: 2.1, ...options });
    if (way.length > 0 && way.length <= WALL + 0.01)
      hangDoor(this.stage, way, options.leaf ?? 'doorPlank', options.lock);
  }

  /** An open passage without a leaf. */
  passage(a: Room, b: Room, options: WayOptions = {}): void {
    this.hollow.join(a, b, options);
  }

  piece(name: Furniture, position: Vec3, yaw = 0): void {
    this.stage.model(this.store.named(`furniture ${name}`, FURNITURE[name]), position, yaw);
    for (const [x, z] of SEATS[name]?.places ?? []) {
      const [dx, , dz] = turned([x, 0, z], yaw);
      const at: Vec3 = [position[0] + dx, position[1], position[2] + dz];
      this.stage.marker('seat', at, yaw, SEATS[name]?.top);
    }
  }

  /** Places furniture with its back to a wall. */
  against(room: Room, side: WallSide, at: number, name: Furniture): void {
    this.piece(name, onWall(room, side, at), FACING[side]);
  }

  /** Beams under a flat ceiling, across the shorter side. */
  beams(room: Room): void {
    const sizeX = room.x[1] - room.x[0];
    const sizeZ = room.z[1] - room.z[0];
    const acrossX = sizeX <= sizeZ;
    const [span, length] = acrossX ? [sizeX, sizeZ] : [sizeZ, sizeX];
    const model = this.store.named(`beam ${span.toFixed(1)}`, (b) => {
      drawBox(b, 'beam', [-span / 2, -0.24, -0.1], [span / 2, 0, 0.1], { hidden: ['top', 'east', 'west'] });
    });
    const count = Math.max(1, Math.round(length / 1.8) - 1);
    const middle = [(room.x[0] + room.x[1]) / 2, (room.z[0] + room.z[1]) / 2] as const;
    for (let i = 1; i <= count; i++) {
      const along = (i / (count + 1) - 0.5) * length;
      const position: Vec3 = acrossX
        ? [middle[0], room.floor + room.height, middle[1] + along]
        : [middle[0] + along, room.floor + room.height, middle[1]];
      this.stage.model(model, position, acrossX ? 0 : Math.PI / 2);
    }
  }

  /** Hangs a lamp on a wall or sets it on something, `height` above the floor. */
  lamp(room: Room, name: Lamp, x: number, z: number, height = 0): void {
    const y = room.floor + height;
    this.stage.lamp(name, [x, y, z]);
    const tall = LAMP_HEIGHT_M[name];
    if (tall === undefined || height < HANGS_FROM_M) return;
    const rest = ceilingAt(room, x, z) - y - tall;
    if (rest < 0.05) return;
    const rod = this.store.named(`rod ${rest.toFixed(1)}`, (b) =>
      drawBox(b, 'iron', [-0.015, 0, -0.015], [0.015, rest, 0.015], { hidden: ['top', 'bottom'] }),
    );
    this.stage.model(rod, [x, y + tall, z]);
  }

  finish(): ScenePart {
    const builder = new MeshBuilder();
    this.hollow.draw(builder);
    this.stage.model(this.store.add(`shell ${this.name}`, builder.build()), [0, 0, 0]);
    return this.stage.part;
  }
}
