/** A town in the open world: houses, gates, lamps and entrances, added block by block. */

import type { LocationRecord, Portal } from '../../assets/records';
import { INN_BOARDS_ARCHIVE, PLAIN_INN_BOARD } from '../../core/codes/textures';
import type { Steps } from '../../core/steps';
import { type MapPixel, type MutableVec3, TOWN_BLOCK_METRES, type Vec3 } from '../../core/units';
import { buildingKey } from '../../land/places/buildingKey';
import type { NamedHouse } from '../../life/towns/signs';
import type { PathPoint } from '../../life/towns/walkingPath';
import type { LockWork } from '../../rules/character/locks';
import { addFurniture } from '../furniture';
import type { StreetGrid } from '../people/streetGrid';
import { AT_ORIGIN } from '../placing';
import type { BuildingSite } from '../scene';
import type { Stage } from '../stage';
import { type Found, type PlacedPart, StagedGroup } from '../stagedGroup';
import { USE_REACH } from '../things';
import { withGarden } from './frontGardens';
import type { PlannedBlock, TownPlan } from './townPlan';
import { type TownStyle, townStyleOf, withMonument } from './townStyle';

/** What a town needs from the world. */
export interface TownHost {
  /** Text on the door of a house. */
  doorName(site: BuildingSite): string;
  /** Name shown at the entrance of a dungeon. */
  dungeonName(location: LocationRecord): string;
  /** Texture archive of the plants on a map pixel in the current season. */
  plantsAt(pixel: MapPixel): number;
  /** Whether houses have front gardens. */
  townsBloom(): boolean;
  enterBuilding(site: BuildingSite, way: Found<Portal>): void;
  /** A blow or spell hits a house's door. */
  forceBuilding(site: BuildingSite, way: Found<Portal>, work: LockWork): void;
  enterDungeon(plan: TownPlan, way: Found<Portal>): void;
}

/** Doors in this part are gates of the town, not doors of houses. */
const SCENERY = 'scenery';

/**
 * Metres within which blocks must be complete before the player can go there; and within which walls are
 * prepared for collisions.
 */
const COMPLETE_WITHIN_M = 45;

const PREPARED_WITHIN_M = 90;

/** Distance in metres from a point to a block. */
function awayFrom({ x, z }: { readonly x: number; readonly z: number }, px: number, pz: number): number {
  const dx = Math.max(x - px, px - x - TOWN_BLOCK_METRES, 0);
  const dz = Math.max(z - pz, pz - z - TOWN_BLOCK_METRES, 0);
  return Math.hypot(dx, dz);
}

/** Whether a block is close enough to `pos` to prepare its collisions. */
function isNear(corner: Vec3, pos: Vec3): boolean {
  const east = pos[0] - corner[0];
  const north = pos[2] - corner[2];
  const end = TOWN_BLOCK_METRES + PREPARED_WITHIN_M;
  return east > -PREPARED_WITHIN_M && east < end && north > -PREPARED_WITHIN_M && north < end;
}

export class TownStage {
  readonly groups: StagedGroup[] = [];
  /** Index of a group's block among the town's blocks with the same data. */
  readonly repeats = new Map<StagedGroup, number>();
  /** Groups with gates or other moving parts. */
  readonly #lively: StagedGroup[] = [];
  /** Index of the group whose collisions are being prepared, or checked next. */
  #filing = 0;
  /** All buildings, including those that are not added yet. */
  readonly sites: readonly BuildingSite[];
  readonly #undo: (() => void)[] = [];
  /** The exit of the town's dungeon. */
  dungeonWay: Found<Portal> | null = null;
  readonly #standing = new Set<PlannedBlock>();
  /** Scene position of the map pixel's corner, at the town's height; null before the first block is added. */
  corner: MutableVec3 | null = null;
  /** Null until the player has come to the town. */
  streets: StreetGrid | null = null;
  #plants: number;
  /** Obstacles in the yards of players by house, in metres from the corner. */
  readonly #inYards = new Map<number, readonly PathPoint[]>();
  /** All obstacles in yards. People walk around them. */
  obstacles: readonly PathPoint[] = [];
  readonly #blooms: boolean;
  readonly #manner: TownStyle;
  #lit = false;
  #gatesOpen = true;

  constructor(
    private readonly stage: Stage,
    private readonly host: TownHost,
    readonly plan: TownPlan,
  ) {
    this.#plants = host.plantsAt(plan.location.mapPixel);
    this.#blooms = host.townsBloom();
    const { x, y } = plan.location.mapPixel;
    this.#manner = townStyleOf(stage.art.data.maps.getClimateIndex(x, y));
    this.sites = plan.blocks.flatMap(({ block, column, row }) =>
      block.buildings.map((building, index) => ({
        key: buildingKey(column, row, index),
        building,
        location: plan.location,
      })),
    );
  }

  standsInYard(house: number, things: readonly PathPoint[]): void {
    this.#inYards.set(house, things);
    this.obstacles = [...this.#inYards.values()].flat();
  }

  /**
   * Loads textures first. Then each step of `putUp` adds a block. `corner` is a function, because the origin
   * can move in between.
   */
  async prepare(slice: () => number): Promise<void> {
    const { art } = this.stage;
    await art.showArchives([this.#plants, INN_BOARDS_ARCHIVE]);
    await art.prepareModels([], this.#manner.swaps.values());
    await art.prepareAhead(
      this.plan.blocks.flatMap(({ block }) => [
        withMonument(block.scenery, this.#manner.monument),
        ...block.buildings.map(({ exterior }) => exterior),
      ]),
      slice,
    );
  }

  *putUp(corner: () => Vec3): Generator<void> {
    const { location } = this.plan;
    const { data } = this.stage.art;
    // Blocks near the player come first.
    const [cornerX, , cornerZ] = corner();
    const [playerX, , playerZ] = this.stage.body.pos;
    const away = (planned: PlannedBlock) => awayFrom(planned, playerX - cornerX, playerZ - cornerZ);
    for (const planned of [...this.plan.blocks].sort((a, b) => away(a) - away(b))) {
      const { block, column, row, x, z } = planned;
      const parts: PlacedPart[] = [
        { name: SCENERY, part: withMonument(block.scenery, this.#manner.monument), place: AT_ORIGIN },
      ];
      const sites = new Map<PlacedPart, BuildingSite | undefined>();
      for (const [index, building] of block.buildings.entries()) {
        const key = buildingKey(column, row, index);
        const exterior = this.#blooms
          ? withGarden(building.exterior, `${location.storedName} ${key}`, (id) => data.mesh(id))
          : building.exterior;
        const swaps = this.#boardOf({ key, building });
        const part = { name: `house${index}`, part: exterior, place: building, ...(swaps ? { swaps } : {}) };
        parts.push(part);
        sites.set(
          part,
          this.sites.find((site) => site.key === key),
        );
      }
      const [x0, y0, z0] = corner();
      this.corner ??= [x0, y0, z0];
      const key = `town:${location.mapTableData.mapId}:${column},${row}`;
      const group = new StagedGroup(this.stage, key, [x0 + x, y0, z0 + z], parts, {
        grounded: true,
        plants: this.#plants,
        swaps: this.#manner.swaps,
      });
      this.groups.push(group);
      const alike = this.plan.blocks.filter((other) => other.block.name === block.name);
      this.repeats.set(group, alike.indexOf(planned));
      yield* group.putUp();
      if (group.moves) this.#lively.push(group);
      group.light(this.#lit);
      group.setDoors(SCENERY, this.#gatesOpen, true);
      for (const way of group.each('portals')) this.#open(way, sites.get(way.from));
      this.#undo.push(...addFurniture(this.stage, group.each('markers')));
      this.#standing.add(planned);
      yield;
    }
  }

  /** The texture of an inn's sign, which shows its name. */
  #boardOf(house: NamedHouse): ReadonlyMap<string, string> | null {
    const { data, renderer } = this.stage.art;
    const board = data.signOf(this.plan.location, house)?.board;
    // Older data folders have no signs for inns.
    return board && renderer.hasArchive(INN_BOARDS_ARCHIVE) ? new Map([[PLAIN_INN_BOARD, board]]) : null;
  }

  #open(way: Found<Portal>, site: BuildingSite | undefined): void {
    const { host, plan, stage } = this;
    const { width, height } = way.what;
    const leadsDown = way.what.to === 'dungeon';
    if (!leadsDown && !site) return;
    if (leadsDown) this.dungeonWay ??= way;
    this.#undo.push(
      stage.things.add({
        kind: 'portal',
        position: [...way.position],
        radius: width / 2,
        height,
        solid: null,
        reach: USE_REACH,
        name: () => (site && !leadsDown ? host.doorName(site) : host.dungeonName(plan.location)),
        use: () => (site && !leadsDown ? host.enterBuilding(site, way) : host.enterDungeon(plan, way)),
        ...(site && !leadsDown ? { workLock: (work: LockWork) => host.forceBuilding(site, way, work) } : {}),
      }),
    );
  }

  /** Shows the plants of another season. Their textures must be loaded. */
  *replant(plants: number): Steps<void> {
    if (plants === this.#plants) return;
    this.#plants = plants;
    for (const group of this.groups) yield* group.showFlats(plants);
  }

  get isWhole(): boolean {
    return this.#standing.size === this.plan.blocks.length;
  }

  /** Whether all blocks near a point are added. Metres from the map pixel's corner. */
  standsAround(x: number, z: number): boolean {
    return (
      this.isWhole ||
      this.plan.blocks.every(
        (block) => awayFrom(block, x, z) > COMPLETE_WITHIN_M || this.#standing.has(block),
      )
    );
  }

  /** Turns the street lamps on or off. */
  light(lit: boolean): void {
    if (lit === this.#lit) return;
    this.#lit = lit;
    for (const group of this.groups) group.light(lit);
  }

  /** Opens or closes the town gates. The night watch also locks them. */
  openGates(open: boolean): void {
    if (open === this.#gatesOpen) return;
    this.#gatesOpen = open;
    for (const group of this.groups) group.setDoors(SCENERY, open, false);
  }

  offsetOrigin(dx: number, dz: number): void {
    for (const group of this.groups) group.offsetOrigin(dx, dz);
    if (this.corner) {
      this.corner[0] += dx;
      this.corner[2] += dz;
    }
  }

  update(seconds: number): void {
    for (const group of this.#lively) group.update(seconds);
    this.#prepareNext();
  }

  /**
   * Prepares walls for collisions shortly before the player reaches them: one house or one check per frame.
   */
  #prepareNext(): void {
    const group = this.groups[this.#filing];
    if (group && !group.isFiled && isNear(group.origin, this.stage.body.pos)) group.prepareToTouch();
    else this.#filing = (this.#filing + 1) % Math.max(1, this.groups.length);
  }

  draw(eye: Vec3): void {
    for (const group of this.#lively) group.draw(eye);
  }

  release(): void {
    for (const undo of this.#undo) undo();
    for (const group of this.groups) group.release();
    this.groups.length = 0;
    this.repeats.clear();
    this.#lively.length = 0;
  }
}
