/**
 * The arena's guards: they stand at the exit, lead the player to the cell at dusk, and open it in the
 * morning.
 */

import { FOE } from '../../../core/codes/foes';
import { GUARD_ARCHIVE } from '../../../core/codes/textures';
import { flatDistance } from '../../../core/maths/points';
import { clamp } from '../../../core/maths/scalar';
import type { Vec3 } from '../../../core/units';
import { createFoe } from '../../../rules/foes/createFoe';
import { PitEscort } from '../../../scenes/arena/pitEscort';
import type { Foe } from '../../../scenes/foes/foe';
import type { InnerScene } from '../../../scenes/innerScene';
import type { StageDoor } from '../../../scenes/stage';
import { t } from '../../../text/textManager';
import { hudText } from '../../../ui/notify';
import { LedWalk } from '../../travel/ledWalk';
import type { Uses } from '../../uses';
import type { Fights } from '../fights';
import type { ArenaHouse } from './arenaHouse';

const KEEPER_LEVEL = 12;
/** Metres to each side of the exit. */
const POST_OFFSETS_M = [-1.6, 1.6];
const WALK_MS = 9000;
/** Metres from a door to the point in front of it, and the distance within which a door belongs to a path. */
const BEFORE_DOOR_M = 1.4;
const PATH_WIDTH_M = 1.5;
/** Metres from the middle of the cell that count as inside. */
const CELL_RADIUS_M = 3;
/** Lock level of the cell. A skilled thief can open it at night. */
const CELL_LOCK = 12;
/** Most corners on the way around the hall's furniture. */
const MAX_CORNERS = 16;

interface Cell {
  readonly key: string;
  readonly door: StageDoor;
  readonly centre: Vec3;
  /** In front of the doorway, clear of the open door. */
  readonly before: Vec3;
}

export class Keepers {
  readonly #led: LedWalk;
  readonly #posts = new Map<Foe, Vec3>();
  #cell: Cell | null = null;
  #escort: PitEscort | null = null;
  /** Lock the cell once the player is inside. */
  #locks = false;

  constructor(
    private readonly world: Uses<'body' | 'control' | 'played'>,
    private readonly fights: Fights,
    private readonly house: ArenaHouse,
  ) {
    this.#led = new LedWalk(world);
  }

  /** Whether a guard is alive to bar the way. Also true before they have come. */
  get areThere(): boolean {
    const guards = [...this.#posts.keys()];
    return guards.length === 0 || guards.some(({ dead }) => !dead);
  }

  /** The player is being led by the guards. */
  get leading(): boolean {
    return this.#led.under;
  }

  async stand(scene: InnerScene): Promise<void> {
    const { stage } = this.fights;
    this.#cell = this.#findCell(scene);
    this.#escort = this.#cell && this.#makeEscort(this.#cell);
    if (!stage) return;
    await stage.stage.art.showArchives([GUARD_ARCHIVE]);
    if (stage.life.over) return;
    const { position } = scene.arrival(0);
    for (const side of POST_OFFSETS_M) {
      const post: Vec3 = [position[0] + side, position[1], position[2]];
      const entry = { feet: post, yaw: 0, owner: 'keeper', archive: GUARD_ARCHIVE } as const;
      const keeper = stage.add(createFoe(FOE.Knight, KEEPER_LEVEL, stage.random), entry);
      keeper.ai.ourSide = true;
      this.#posts.set(keeper, post);
    }
  }

  #findCell(scene: InnerScene): Cell | null {
    const centre = scene.marked('start')?.position;
    if (!centre) return null;
    const doors = [...scene.stage.doors].sort(
      ([, a], [, b]) => flatDistance(a.position, centre) - flatDistance(b.position, centre),
    );
    const [nearest] = doors;
    if (!nearest) return null;
    const [key, door] = nearest;
    // A door's position is its hinge. The doorway is opposite the middle of the cell.
    const [x, y] = door.position;
    const outwards = Math.sign(x - centre[0]) || 1;
    return { key, door, centre, before: [x + outwards * BEFORE_DOOR_M, y, centre[2]] };
  }

  #makeEscort({ key, door, centre, before }: Cell): PitEscort {
    const doors = () => [...(this.house.scene?.stage.doors ?? [])];
    return new PitEscort(
      {
        feet: () => this.world.body.pos,
        guards: () => [...this.#posts].map(([{ dead, ai }, _pitPost]) => ({ dead, ai, _pitPost })),
        keeperPath: (from, to) =>
          flatDistance(from, centre) < CELL_RADIUS_M || flatDistance(to, centre) < CELL_RADIUS_M
            ? [from, before, to]
            : [from, to],
        openAlong: (path) =>
          doors()
            .filter(([, { position }]) => isOnWay(position, path))
            .map(([loadID]) => ({ loadID })),
        openDoors: (found) => {
          for (const { loadID } of found) open(this.house.scene?.stage.doors.get(loadID));
        },
        openCell: () => open(door),
        wayToCell: () => this.#wayTo(before),
        led: this.#led,
        entered: () => hudText(t('arena.pit.dragged')),
        now: () => this.#milliseconds,
      },
      { loadID: key, centre },
    );
  }

  /** The player's way around the furniture. A straight line until the scene's ways are known. */
  #wayTo(to: Vec3): readonly Vec3[] {
    const corners = new Float32Array(MAX_CORNERS * 3);
    const count = this.fights.stage?.ways?.findWay(this.world.body.pos, to, corners) ?? 0;
    if (count === 0) return [to];
    return Array.from(
      { length: count },
      (_, at): Vec3 => [corners[at * 3]!, corners[at * 3 + 1]!, corners[at * 3 + 2]!],
    );
  }

  /** Time in this scene, for the time limit of being led. */
  get #milliseconds(): number {
    return (this.fights.stage?.seconds ?? 0) * 1000;
  }

  /** The guards lead the player into the cell; `update` then locks it. */
  shutIn(): void {
    if (!this.areThere) return;
    const { pos } = this.world.body;
    this.#locks = true;
    if (!this.#escort || (this.#cell && flatDistance(pos, this.#cell.centre) < CELL_RADIUS_M)) return;
    this.#follow(true);
    this.#escort.openDoors();
    this.#escort.walkUntil = this.#milliseconds + WALK_MS;
    this.#escort.enterCell();
  }

  letOut(): void {
    this.#locks = false;
    open(this.#cell?.door);
    this.#escort?.openDoors();
  }

  /** During a bout they neither fight nor are attacked. Returns true when the player has just been locked in. */
  update(isBout: boolean): boolean {
    const { stage } = this.fights;
    let isAttacked = false;
    for (const { ai, dead } of this.#posts.keys()) isAttacked ||= !dead && !ai.ourSide && !ai.calmed;
    for (const { ai } of this.#posts.keys()) {
      ai.companion = isBout ? 'unarmed' : null;
      ai.calmed ||= isBout;
      // Otherwise the second guard would fight for the prisoner against the first.
      if (isAttacked && (ai.ourSide || ai.calmed) && stage) ai.struckBy(stage.player, 0, stage);
    }
    if (!this.#locks || this.leading || !this.#cell) return false;
    this.#locks = false;
    const { entry, toggle } = this.#cell.door;
    if (entry.state !== 'start') toggle();
    entry.currentLockValue = CELL_LOCK;
    this.#follow(false);
    return true;
  }

  /** They go with the player, who must not get stuck between them and a table, or return to their posts. */
  #follow(on: boolean): void {
    for (const keeper of this.#posts.keys()) {
      keeper.leader = on ? this.fights.player : null;
      keeper.letsBy = on;
    }
  }

  /** The guards stop fighting and return to their posts. */
  standDown(): void {
    for (const [{ ai, dead }, post] of this.#posts) {
      if (dead) continue;
      ai.calmed = true;
      ai.place(post);
    }
  }

  /** Called when the player has left the arena. */
  leave(): void {
    this.#led.end();
    this.#posts.clear();
    this.#cell = null;
    this.#escort = null;
    this.#locks = false;
  }
}

function open(door: StageDoor | undefined): boolean {
  if (!door) return false;
  door.entry.currentLockValue = 0;
  if (door.entry.state === 'start') door.toggle();
  return true;
}

/** Whether the door is on the path. */
function isOnWay([x, , z]: Vec3, path: readonly Vec3[]): boolean {
  return path.slice(1).some((to, index) => {
    const from = path[index]!;
    const [dx, dz] = [to[0] - from[0], to[2] - from[2]];
    const along = clamp(((x - from[0]) * dx + (z - from[2]) * dz) / (dx * dx + dz * dz || 1), 0, 1);
    return Math.hypot(from[0] + dx * along - x, from[2] + dz * along - z) < PATH_WIDTH_M;
  });
}
