/** A place in the open: its houses, gates, lamps and ways in, put up block by block. */

import type { Portal } from '../../assets/records';
import type { Vec3 } from '../../core/units';
import { buildingKey } from '../../land/places/buildingKey';
import { AT_ORIGIN } from '../placing';
import type { BuildingSite } from '../scene';
import type { Stage } from '../stage';
import { type Found, type PlacedPart, StagedGroup } from '../stagedGroup';
import { USE_REACH } from '../things';
import type { TownPlan } from './townPlan';

/** Who answers for what a place leads to. */
export interface TownHost {
  buildingName(site: BuildingSite): string;
  enterBuilding(site: BuildingSite, way: Found<Portal>): void;
  enterDungeon(plan: TownPlan, way: Found<Portal>): void;
}

/** Doors of this part belong to no house: they are the gates of the place. */
const SCENERY = 'scenery';

export class TownStage {
  readonly groups: StagedGroup[] = [];
  readonly sites: BuildingSite[] = [];
  readonly #undo: (() => void)[] = [];
  #lit = false;
  #gatesOpen = true;

  constructor(
    private readonly stage: Stage,
    private readonly host: TownHost,
    readonly plan: TownPlan,
  ) {}

  /** Textures first; then each step puts up a block. `corner` is asked anew: the origin may move in between. */
  async prepare(): Promise<void> {
    await this.stage.art.prepare(
      this.plan.blocks.flatMap(({ block }) => [
        block.scenery,
        ...block.buildings.map(({ exterior }) => exterior),
      ]),
    );
  }

  *putUp(corner: () => Vec3): Generator<void> {
    const { location } = this.plan;
    for (const { block, column, row, x, z } of this.plan.blocks) {
      const parts: PlacedPart[] = [{ name: SCENERY, part: block.scenery, place: AT_ORIGIN }];
      const sites = new Map<PlacedPart, BuildingSite>();
      for (const [index, building] of block.buildings.entries()) {
        const part = { name: `house${index}`, part: building.exterior, place: building };
        parts.push(part);
        sites.set(part, { key: buildingKey(column, row, index), building, location });
      }
      const [x0, y0, z0] = corner();
      const key = `town:${location.mapTableData.mapId}:${column},${row}`;
      const group = new StagedGroup(this.stage, key, [x0 + x, y0, z0 + z], parts, { grounded: true });
      group.light(this.#lit);
      group.setDoors(SCENERY, this.#gatesOpen, true);
      this.groups.push(group);
      this.sites.push(...sites.values());
      for (const way of group.each('portals')) this.#open(way, sites.get(way.from));
      yield;
    }
  }

  #open(way: Found<Portal>, site: BuildingSite | undefined): void {
    const { host, plan, stage } = this;
    const { width, height } = way.what;
    const leadsDown = way.what.to === 'dungeon';
    if (!leadsDown && !site) return;
    this.#undo.push(
      stage.things.add({
        kind: 'portal',
        position: [...way.position],
        radius: width / 2,
        height,
        solid: null,
        reach: USE_REACH,
        name: () => (site && !leadsDown ? host.buildingName(site) : plan.location.name),
        use: () => (site && !leadsDown ? host.enterBuilding(site, way) : host.enterDungeon(plan, way)),
      }),
    );
  }

  /** Scene position of the map pixel's corner, at the level of the place; null before anything stands. */
  get corner(): Vec3 | null {
    const [group] = this.groups;
    const [block] = this.plan.blocks;
    if (!group || !block) return null;
    return [group.origin[0] - block.x, group.origin[1], group.origin[2] - block.z];
  }

  /** Street lamps burn by night. */
  light(lit: boolean): void {
    if (lit === this.#lit) return;
    this.#lit = lit;
    for (const group of this.groups) group.light(lit);
  }

  /** City gates stand open by day. By night they are shut, but not barred: who comes late pushes them open. */
  openGates(open: boolean): void {
    if (open === this.#gatesOpen) return;
    this.#gatesOpen = open;
    for (const group of this.groups) group.setDoors(SCENERY, open, false);
  }

  offsetOrigin(dx: number, dy: number, dz: number): void {
    for (const group of this.groups) group.offsetOrigin(dx, dy, dz);
  }

  update(seconds: number): void {
    for (const group of this.groups) group.update(seconds);
  }

  draw(eye: Vec3): void {
    for (const group of this.groups) group.draw(eye);
  }

  set visible(visible: boolean) {
    for (const group of this.groups) group.visible = visible;
  }

  release(): void {
    for (const undo of this.#undo) undo();
    for (const group of this.groups) group.release();
    this.groups.length = 0;
  }
}
