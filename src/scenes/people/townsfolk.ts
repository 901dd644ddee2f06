/** People in the streets: they come out of sight of the player, go about their ways, and go home by night. */

import { FACTION } from '../../core/codes/factions';
import { CLIMATE, type Climate } from '../../core/codes/places';
import { GUARD_ARCHIVE, WALKERS_ARCHIVE } from '../../core/codes/textures';
import { type RandomSource, seededRandom } from '../../core/random';
import type { Vec3 } from '../../core/units';
import type { TownStage } from '../exterior/townStage';
import type { Scene, SceneHost } from '../scene';
import type { Stage } from '../stage';
import { type Thing, USE_REACH } from '../things';
import type { Creature } from './creatures';
import type { StandingPerson } from './standingPeople';
import { StreetGrid, type StreetPoint } from './streetGrid';

const PACE = 1.25;
const TURN_RATE = 5;
/** They appear between these distances from the player, and vanish beyond the last. */
const [APPEAR_NEAR, APPEAR_FAR, GONE] = [38, 70, 95];
const MOST_BY_DAY = 22;
const MOST_BY_NIGHT = 5;
/** Whoever has the player this near stops and looks. */
const POLITE = 1.7;
const SOUTHERN: readonly Climate[] = [CLIMATE.Desert, CLIMATE.Badlands, CLIMATE.Jungle, CLIMATE.Steppe];
const WALKERS_PER_PEOPLE = 6;

interface Walker {
  readonly creature: Creature;
  readonly thing: Thing;
  /** Metres from the map pixel's corner. */
  way: StreetPoint[];
  pause: number;
}

export class Townsfolk {
  readonly #walkers: Walker[] = [];
  #grid: StreetGrid | null = null;
  #untilNext = 0;

  constructor(
    private readonly stage: Stage,
    private readonly scene: Scene,
    private readonly host: SceneHost,
    private readonly town: TownStage,
    private readonly climate: Climate,
    private readonly random: RandomSource = seededRandom(town.plan.location.mapTableData.mapId),
  ) {}

  /** `corner` is the scene position of the map pixel's corner, at the level of the town. */
  update(seconds: number, corner: Vec3, player: Vec3, hour: number): void {
    if (this.town.plan.blocks.length === 0) return;
    this.#grid ??= new StreetGrid(this.town.plan);
    for (const walker of [...this.#walkers]) {
      const { feet } = walker.creature;
      const away = Math.hypot(feet[0] - player[0], feet[2] - player[2]);
      if (away > GONE) this.#remove(walker);
      else this.#walk(walker, seconds, corner, player, away);
    }
    this.#untilNext -= seconds;
    if (this.#untilNext > 0) return;
    this.#untilNext = 0.4;
    const size = Math.min(1, this.town.plan.blocks.length / 16);
    const most = (hour >= 6 && hour < 20 ? MOST_BY_DAY : MOST_BY_NIGHT) * Math.max(0.25, size);
    if (this.#walkers.length < most) this.#appear(corner, player, hour);
  }

  #appear(corner: Vec3, player: Vec3, hour: number): void {
    const at = this.#grid!.wayNear(
      [player[0] - corner[0], player[2] - corner[2]],
      APPEAR_NEAR,
      APPEAR_FAR,
      this.random,
    );
    if (!at) return;
    const feet: Vec3 = [corner[0] + at[0], corner[1], corner[2] + at[1]];
    // Not in the player's sight, and not in a market stall.
    const { collider } = this.stage;
    const toPlayer: Vec3 = [player[0] - feet[0], player[1] - feet[1], player[2] - feet[2]];
    const seen =
      collider.raycast([feet[0], feet[1] + 1.5, feet[2]], toPlayer, Math.hypot(...toPlayer)) === Infinity;
    if (
      (seen && this.random() < 0.8) ||
      collider.sphereOverlaps([feet[0], feet[1] + 0.9, feet[2]], 0.4).length > 0
    )
      return;
    const isGuard = this.random() < (hour >= 6 && hour < 20 ? 0.12 : 0.7);
    const first = WALKERS_ARCHIVE + (SOUTHERN.includes(this.climate) ? WALKERS_PER_PEOPLE : 0);
    const archive = isGuard ? GUARD_ARCHIVE : first + Math.floor(this.random() * WALKERS_PER_PEOPLE);
    void this.stage.art.showArchives([archive]).then(() => this.#add(archive, isGuard, feet, corner));
  }

  #add(archive: number, isGuard: boolean, [x, y, z]: Vec3, corner: Vec3): void {
    const figure = this.stage.art.renderer.createFigure(archive);
    const yaw = this.random() * Math.PI * 2;
    const creature: Creature = {
      kind: isGuard ? 'guard' : 'walker',
      feet: [x, y, z],
      yaw,
      radius: 0.3,
      height: 1.8,
      figure,
      entity: null,
      dead: false,
    };
    const nameSeed = Math.floor(this.random() * 0x7fff);
    const person: StandingPerson = {
      flat: { archive, record: 0, position: [x - corner[0], 0, z - corner[2]] },
      factionId: FACTION.None,
      nameSeed,
      position: creature.feet,
      yaw,
      scene: this.scene,
    };
    const thing: Thing = {
      kind: 'person',
      position: [x, y, z],
      radius: 0.4,
      height: 1.8,
      solid: null,
      reach: USE_REACH,
      name: () => this.host.personName(person),
      use: () => this.host.talkTo(person),
    };
    this.stage.things.add(thing);
    this.stage.creatures.add(creature);
    this.#walkers.push({ creature, thing, way: [], pause: this.random() * 2 });
  }

  #walk(walker: Walker, seconds: number, corner: Vec3, player: Vec3, away: number): void {
    const { creature, thing } = walker;
    const { feet, figure } = creature;
    const here: StreetPoint = [feet[0] - corner[0], feet[2] - corner[2]];
    let wantedYaw = creature.yaw;
    let walks = false;
    if (away < POLITE) wantedYaw = Math.atan2(player[0] - feet[0], player[2] - feet[2]);
    else if (walker.pause > 0) walker.pause -= seconds;
    else if (walker.way.length === 0) this.#chooseWay(walker, here);
    else {
      const next = walker.way[0]!;
      const dx = next[0] - here[0];
      const dz = next[1] - here[1];
      const left = Math.hypot(dx, dz);
      wantedYaw = Math.atan2(dx, dz);
      walks = true;
      const step = Math.min(left, PACE * seconds);
      if (left > 0.01) {
        feet[0] += (dx / left) * step;
        feet[2] += (dz / left) * step;
      }
      if (left <= step + 0.05) {
        walker.way.shift();
        if (walker.way.length === 0) walker.pause = 1 + this.random() * 8;
        else if (this.#isBlocked(feet, walker.way[0]!, corner)) walker.way = [];
      }
    }
    feet[1] = corner[1];
    const turn = Math.atan2(Math.sin(wantedYaw - creature.yaw), Math.cos(wantedYaw - creature.yaw));
    creature.yaw += turn * Math.min(1, TURN_RATE * seconds);
    if (figure) figure.pose = walks ? 'walk' : 'stand';
    thing.position[0] = feet[0];
    thing.position[1] = feet[1];
    thing.position[2] = feet[2];
  }

  #chooseWay(walker: Walker, here: StreetPoint): void {
    const goal = this.#grid!.wayNear(here, 12, 60, this.random);
    walker.way = (goal && this.#grid!.findWay(here, goal)) ?? [];
    if (walker.way.length === 0) walker.pause = 2;
  }

  /** Stalls and wells stand on the way, and are not on the map: it learns of them. */
  #isBlocked(feet: Vec3, next: StreetPoint, corner: Vec3): boolean {
    const dx = corner[0] + next[0] - feet[0];
    const dz = corner[2] + next[1] - feet[2];
    const { collider } = this.stage;
    const hit = collider.raycast([feet[0], feet[1] + 0.6, feet[2]], [dx, 0, dz], Math.hypot(dx, dz));
    if (hit === Infinity) return false;
    const share = (hit + 0.5) / Math.hypot(dx, dz);
    this.#grid!.close([feet[0] - corner[0] + dx * share, feet[2] - corner[2] + dz * share]);
    return true;
  }

  #remove(walker: Walker): void {
    this.#walkers.splice(this.#walkers.indexOf(walker), 1);
    this.stage.things.remove(walker.thing);
    this.stage.creatures.remove(walker.creature);
    if (walker.creature.figure) this.stage.art.renderer.releaseFigure(walker.creature.figure);
  }

  release(): void {
    for (const walker of [...this.#walkers]) this.#remove(walker);
  }
}
