/** The yard around the player's house: which ground belongs to it, and where pieces would block others. */

import type { CpuMesh, TownBuilding } from '../../assets/records';
import { EFFECTS_ARCHIVE } from '../../core/codes/textures';
import { type MutableVec3, TOWN_BLOCK_METRES, type Vec3 } from '../../core/units';
import { splitBuildingKey } from '../../land/places/buildingKey';
import type { DecalMark } from '../../render/passes/decals';
import type { Renderer } from '../../render/renderer';
import { isLarge, type PlacedPiece } from '../../rules/property/furnishings';
import { type HouseLot, houseLotRect, isWithin, type Rect } from '../../rules/property/houseLot';
import type { TownStage } from '../../scenes/exterior/townStage';
import { EFFECT } from '../../scenes/foes/bursts';
import { isStreet } from '../../scenes/people/streetGrid';
import { placedIn, placedPoint } from '../../scenes/placing';
import type { BuildingSite } from '../../scenes/scene';

/** Height in metres above which walls do not count: eaves reach over the yard. */
const WALL_HEIGHT = 2.2;
/** Height in metres up to which the player counts as being in the yard. */
const HIGHEST = 8;
/** Metres that steps and plinths reach out from a wall. */
const DOORSTEP = 0.8;
/** Metres in front of a wall where pieces may stand although it is street. */
const BEFORE_WALL = 1.8;
/** Metres between the marks along the edge of the yard. */
const MARK_SPACING = 1.5;
const MARK = { size: 0.5, above: 0.03 } as const;

const ORIGIN: Vec3 = [0, 0, 0];
const BLOCK: Rect = [0, 0, TOWN_BLOCK_METRES, TOWN_BLOCK_METRES];

/** Bounding box of a building in its block, up to a height: lowest corner, then highest. */
function boxOf(building: TownBuilding, mesh: (modelId: number) => CpuMesh, below = Infinity): number[] {
  const box = [Infinity, Infinity, Infinity, -Infinity, -Infinity, -Infinity];
  for (const model of building.exterior.models) {
    const place = placedIn(model, building);
    const { positions } = mesh(model.modelId);
    for (let at = 0; at < positions.length; at += 3) {
      const point = placedPoint([positions[at]!, positions[at + 1]!, positions[at + 2]!], place);
      if (point[1] - building.position[1] > below) continue;
      for (const axis of [0, 1, 2]) {
        box[axis] = Math.min(box[axis]!, point[axis]!);
        box[axis + 3] = Math.max(box[axis + 3]!, point[axis]!);
      }
    }
  }
  return box;
}

export class Yard {
  #marks: readonly DecalMark[] = [];

  private constructor(
    readonly town: TownStage,
    private readonly house: number,
    private readonly block: TownStage['plan']['blocks'][number],
    private readonly lot: HouseLot,
  ) {}

  /** Null for a building without walls. */
  static around(town: TownStage, site: BuildingSite, mesh: (modelId: number) => CpuMesh): Yard | null {
    const { column, row } = splitBuildingKey(site.key);
    const block = town.plan.blocks.find((planned) => planned.column === column && planned.row === row);
    const [x0 = 0, , z0 = 0, x1 = 0, , z1 = 0] = boxOf(site.building, mesh, WALL_HEIGHT);
    const walls: Rect = [x0, z0, x1, z1];
    const lot = houseLotRect(ORIGIN, boxOf(site.building, mesh), undefined, [walls]);
    return block && lot ? new Yard(town, site.key, block, lot) : null;
  }

  /** Scene position of the block's corner. Positions of pieces are relative to it. */
  get corner(): Vec3 {
    const [x, y, z] = this.town.corner ?? ORIGIN;
    return [x + this.block.x, y, z + this.block.z];
  }

  /** Whether a point is in the yard, or at most 1 m beside it. */
  contains([x, y, z]: Vec3): boolean {
    return y - this.lot.y < HIGHEST && isWithin(this.lot.lot, x, z, 1);
  }

  /** Whose ground a point is, if the player may not place anything there. Null for their own. */
  ownerOf([x, , z]: Vec3): 'others' | 'all' | null {
    const { lot, walls } = this.lot;
    if (!isWithin(lot, x, z) || !isWithin(BLOCK, x, z)) return 'others';
    if (walls.some((wall) => isWithin(wall, x, z, -DOORSTEP))) return 'others';
    const isBeforeWall = walls.some((wall) => isWithin(wall, x, z, BEFORE_WALL));
    return isStreet(this.block.block, x, z) && !isBeforeWall ? 'all' : null;
  }

  /** Registers large pieces as obstacles for people in the street. */
  setObstacles(pieces: readonly PlacedPiece[]): void {
    const { x, z } = this.block;
    const large = pieces.filter(({ key }) => isLarge(key));
    this.town.standsInYard(
      this.house,
      large.map(({ position }) => [position[0] + x, position[2] + z]),
    );
  }

  /** Places marks along the edge of the yard. */
  markEdge(groundHeight: (x: number, z: number) => number): void {
    const [x0, z0, x1, z1] = this.lot.lot;
    const [ox, , oz] = this.corner;
    const along = (from: number, to: number) => {
      const steps = Math.ceil((to - from) / MARK_SPACING);
      return Array.from({ length: steps + 1 }, (_, step) => from + ((to - from) * step) / steps);
    };
    const points = [
      ...along(x0, x1).flatMap((x) => [[x, z0] as const, [x, z1] as const]),
      ...along(z0, z1).flatMap((z) => [[x0, z] as const, [x1, z] as const]),
    ];
    this.#marks = points.map(([x, z]) => {
      const at: MutableVec3 = [x + ox, 0, z + oz];
      at[1] = groundHeight(at[0], at[2]) + MARK.above;
      return { position: at, normal: [0, 1, 0], size: MARK.size, turn: x + z, opacity: 0.8 };
    });
  }

  drawMarks(renderer: Renderer): void {
    renderer.decals.add(this.#marks, EFFECTS_ARCHIVE, EFFECT.mark);
  }
}
