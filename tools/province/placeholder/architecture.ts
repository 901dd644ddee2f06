/** Box houses and one dungeon room that stand in until there is something better. */

import type { CpuMesh, DungeonBlock, ScenePart, TownBlock, TownBuilding } from '../../../src/assets/records';
import { GROUND } from '../../../src/core/codes/ground';
import { BUILDING, LOCATION } from '../../../src/core/codes/places';
import type { Vec3 } from '../../../src/core/units';
import { type Surface, surfaceTexture } from '../catalogue';
import type { PlacePlan, PlaceRequest } from '../parts';

const HOUSE = 1;
const ROOM = 2;
const VAULT = 3;
const DOOR = 4;

type Quad = readonly [Vec3, Vec3, Vec3, Vec3];

/** Corners of each quad clockwise from its lower left, as seen from its front. */
function mesh(parts: readonly { readonly surface: Surface; readonly quads: readonly Quad[] }[]): CpuMesh {
  const positions: number[] = [];
  const normals: number[] = [];
  const uvs: number[] = [];
  const indices: number[] = [];
  const subMeshes = parts.map(({ surface, quads }) => {
    const startIndex = indices.length;
    for (const [a, b, c, d] of quads) {
      const first = positions.length / 3;
      const up: Vec3 = [b[0] - a[0], b[1] - a[1], b[2] - a[2]];
      const right: Vec3 = [d[0] - a[0], d[1] - a[1], d[2] - a[2]];
      const normal = cross(up, right);
      const length = Math.hypot(...normal);
      const width = Math.hypot(...right) / 2;
      const height = Math.hypot(...up) / 2;
      for (const corner of [a, b, c, d]) {
        positions.push(...corner);
        normals.push(...normal.map((part) => part / length));
      }
      uvs.push(0, height, 0, 0, width, 0, width, height);
      indices.push(first, first + 2, first + 1, first, first + 3, first + 2);
    }
    return { ...surfaceTexture(surface), startIndex, primitiveCount: quads.length * 2 };
  });
  return {
    positions: Float32Array.from(positions),
    normals: Float32Array.from(normals),
    uvs: Float32Array.from(uvs),
    indices: Uint32Array.from(indices),
    subMeshes,
  };
}

function cross(a: Vec3, b: Vec3): Vec3 {
  return [a[1] * b[2] - a[2] * b[1], a[2] * b[0] - a[0] * b[2], a[0] * b[1] - a[1] * b[0]];
}

/** Walls of a box around the origin, seen from outside or from inside. */
function walls(x: number, y: number, z: number, inside: boolean): Quad[] {
  const corners: readonly (readonly [number, number])[] = [
    [-x, -z],
    [x, -z],
    [x, z],
    [-x, z],
  ];
  return corners.map(([ax, az], index) => {
    const [bx, bz] = corners[(index + 1) % 4] ?? [0, 0];
    const [left, right] = inside
      ? [[bx, bz] as const, [ax, az] as const]
      : [[ax, az] as const, [bx, bz] as const];
    return [
      [left[0], 0, left[1]],
      [left[0], y, left[1]],
      [right[0], y, right[1]],
      [right[0], 0, right[1]],
    ];
  });
}

/** A level square, seen from above or from below. */
function level(x: number, y: number, z: number, fromAbove: boolean): Quad {
  const near = fromAbove ? -z : z;
  return [
    [-x, y, near],
    [-x, y, -near],
    [x, y, -near],
    [x, y, near],
  ];
}

export function buildModels(): ReadonlyMap<number, CpuMesh> {
  return new Map([
    [
      HOUSE,
      mesh([
        { surface: 'timberPlaster', quads: walls(5, 4, 4, false) },
        {
          surface: 'redTiles',
          quads: [
            [
              [-5.5, 3.8, -4.5],
              [-5.5, 7, 0],
              [5.5, 7, 0],
              [5.5, 3.8, -4.5],
            ],
            [
              [5.5, 3.8, 4.5],
              [5.5, 7, 0],
              [-5.5, 7, 0],
              [-5.5, 3.8, 4.5],
            ],
          ],
        },
      ]),
    ],
    [ROOM, room(4.8, 3, 3.8, 'plasterInside', 'floorBoards')],
    [VAULT, room(12, 5, 12, 'dungeonWall', 'dungeonFloor')],
    [
      DOOR,
      mesh([
        {
          surface: 'doorPlank',
          quads: [
            [
              [0, 0, 0],
              [0, 2.1, 0],
              [1, 2.1, 0],
              [1, 0, 0],
            ],
            [
              [1, 0, 0.1],
              [1, 2.1, 0.1],
              [0, 2.1, 0.1],
              [0, 0, 0.1],
            ],
          ],
        },
      ]),
    ],
  ]);
}

function room(x: number, y: number, z: number, wall: Surface, floor: Surface): CpuMesh {
  return mesh([
    { surface: wall, quads: [...walls(x, y, z, true), level(x, y, z, false)] },
    { surface: floor, quads: [level(x, 0, z, true)] },
  ]);
}

const empty: ScenePart = {
  models: [],
  flats: [],
  doors: [],
  portals: [],
  lights: [],
  markers: [],
  actions: [],
};

function house(x: number, z: number, buildingType: number): TownBuilding {
  return {
    data: {
      nameSeed: x * 7 + z,
      serviceTimeLimit: 0,
      unknown: 0,
      unknown2: 0,
      unknown3: 0,
      unknown4: 0,
      factionId: 0,
      sector: 0,
      locationId: 0,
      buildingType,
      quality: 8,
    },
    position: [x, 0, z],
    yaw: 0,
    exterior: {
      ...empty,
      models: [{ modelId: HOUSE, position: [0, 0, 0], yaw: 0 }],
      portals: [{ to: 'interior', position: [0, 0, -4], yaw: Math.PI, width: 1.2, height: 2.1 }],
    },
    interior: {
      ...empty,
      models: [{ modelId: ROOM, position: [0, 0, 0], yaw: 0 }],
      doors: [{ modelId: DOOR, hinge: [2, 0, 0], yaw: 0, swing: 1.5, lock: 0 }],
      portals: [{ to: 'outside', position: [0, 0, -3.7], yaw: 0, width: 1.2, height: 2.1 }],
      lights: [{ position: [0, 2.5, 0], radius: 9, colour: [1, 0.8, 0.55], flickers: false }],
      markers: [
        { kind: 'enter', position: [0, 0, -3], yaw: 0, value: 0 },
        { kind: 'quest', position: [3, 0, 2], yaw: Math.PI, value: 0 },
      ],
    },
  };
}

export function buildTownBlocks(): readonly TownBlock[] {
  const groundData = new Uint8Array(256).fill(GROUND.Grass);
  for (let i = 0; i < 16; i++) groundData[8 * 16 + i] = groundData[i * 16 + 8] = GROUND.Cobbles;
  const fldHeader = { groundData, autoMapData: new Uint8Array(64 * 64) };
  return [
    {
      name: 'PLAIN.RMB',
      fldHeader,
      buildings: [
        house(24, 28, BUILDING.Tavern),
        house(75, 28, BUILDING.GeneralStore),
        house(24, 80, BUILDING.Temple),
        house(75, 80, BUILDING.House1),
      ],
      scenery: empty,
    },
    {
      name: 'EMPTY.RMB',
      fldHeader: { ...fldHeader, groundData: new Uint8Array(256).fill(GROUND.Grass) },
      buildings: [],
      scenery: empty,
    },
  ];
}

export function buildDungeonBlocks(): readonly DungeonBlock[] {
  return [
    {
      name: 'PLAIN.RDB',
      scene: {
        ...empty,
        models: [{ modelId: VAULT, position: [25.6, 0, 25.6], yaw: 0 }],
        portals: [{ to: 'outside', position: [25.6, 0, 13.7], yaw: 0, width: 1.4, height: 2.2 }],
        lights: [{ position: [25.6, 4, 25.6], radius: 14, colour: [1, 0.7, 0.4], flickers: true }],
        markers: [
          { kind: 'start', position: [25.6, 0, 16], yaw: 0, value: 0 },
          { kind: 'enter', position: [25.6, 0, 16], yaw: 0, value: 0 },
          { kind: 'foe', position: [30, 0, 33], yaw: Math.PI, value: -1 },
          { kind: 'quest', position: [20, 0, 33], yaw: Math.PI, value: 0 },
          { kind: 'treasure', position: [34, 0, 30], yaw: Math.PI, value: 0 },
        ],
      },
    },
  ];
}

export function planPlace(request: PlaceRequest): PlacePlan {
  const houses = [LOCATION.City, LOCATION.Hamlet, LOCATION.Village] as readonly number[];
  const side = request.size;
  const name = houses.includes(request.locationType) ? 'PLAIN.RMB' : 'EMPTY.RMB';
  return {
    exterior: {
      exteriorData: {
        width: side,
        height: side,
        blockNames: Array.from({ length: side * side }, () => name),
        port: request.port,
        walled: request.walled,
      },
    },
    dungeon:
      request.dungeonType === null
        ? null
        : { blocks: [{ name: 'PLAIN.RDB', x: 0, z: 0, start: true }], waterLevel: null },
  };
}
