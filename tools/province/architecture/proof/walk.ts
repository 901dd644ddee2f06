/**
 * Moves a body through buildings, to prove that everything is reachable and that there are no holes to fall through.
 */

import type { CpuMesh, ScenePart } from '../../../../src/assets/records';
import type { Vec3 } from '../../../../src/core/units';
import { BodySpace } from '../../../../src/physics/bodySpace';
import { SolidWorld } from '../../../../src/physics/solidWorld';
import { placed } from '../kit/mesh';

const HEIGHT = 1.8;
const RADIUS = 0.3;
/**
 * Greatest rise or drop, in metres, between two neighbouring places.
 */
const STEP = 0.36;
const WALKABLE = 0.62;

export interface PlacedPart {
  readonly part: ScenePart;
  readonly position: Vec3;
  readonly yaw: number;
}

/** Collision shapes of everything except doors and what levers move away. */
export function solidsOf(parts: readonly PlacedPart[], models: ReadonlyMap<number, CpuMesh>): SolidWorld {
  const world = new SolidWorld();
  for (const { part, position, yaw } of parts) {
    for (const model of part.models) {
      const moved = model.action === undefined ? undefined : part.actions[model.action];
      // Models with an action of another kind stay solid.
      if (moved && (moved.kind === 'move' || moved.kind === 'turn' || moved.kind === 'door')) continue;
      const mesh = models.get(model.modelId);
      if (!mesh) throw new Error(`[province] no model ${model.modelId}`);
      const sin = Math.sin(model.yaw + yaw);
      const cos = Math.cos(model.yaw + yaw);
      // The matrix only turns, by both yaws together. Its translation stays zero because the
      // position is passed separately, already moved with the part.
      world.addMesh(
        'solid',
        mesh.positions,
        mesh.indices,
        [cos, 0, -sin, 0, 0, 1, 0, 0, sin, 0, cos, 0, 0, 0, 0, 1],
        placed(model.position, position, yaw),
      );
    }
  }
  return world;
}

/**
 * Floods outwards from a start in steps of `stride` and keeps each place where the body can stand.
 * The constructor runs the first flood, so the queries work at once; later floods add to the same
 * places.
 */
export class Walk {
  /**
   * Places by grid column. One column can hold several, such as the floors of a house above each
   * other.
   */
  readonly #reached = new Map<string, Vec3[]>();
  readonly #space = new BodySpace();

  /** A larger `stride` misses small gaps but is faster outdoors. */
  constructor(
    readonly world: SolidWorld,
    start: Vec3,
    readonly stride = 0.25,
    readonly bounds: readonly [x0: number, z0: number, x1: number, z1: number] = [-1e4, -1e4, 1e4, 1e4],
  ) {
    this.continueFrom(start);
  }

  /** Continues from another place, such as the top of a ladder. */
  continueFrom(start: Vec3): void {
    // Looks for a footing from 0.5 m above the start to 0.5 m below it. If there is none, or the
    // place is already known, nothing is added.
    const first = this.#stand(start[0], start[2], start[1] + 0.5, 1);
    if (!first || this.#knows(first)) return;
    const open = [first];
    // Places are remembered when they are queued, not when they are visited, so that no place is
    // queued again by another neighbour.
    this.#remember(first);
    for (let node = open.pop(); node; node = open.pop()) {
      const [x, y, z] = node;
      for (const [dx, dz] of [
        [this.stride, 0],
        [-this.stride, 0],
        [0, this.stride],
        [0, -this.stride],
      ] as const) {
        // From y = 1 this finds footings between 1.36 and 0.64.
        const next = this.#stand(x + dx, z + dz, y + STEP, 2 * STEP);
        if (!next || this.#knows(next) || !this.#inside(next)) continue;
        // Room to stand at both ends does not rule out a thin wall between them. This asks the
        // space that #stand has just gathered around `next`, so no other gather may come in
        // between.
        if (this.#space.cuts(x, y + 0.9, z, next[0], next[1] + 0.9, next[2])) continue;
        this.#remember(next);
        open.push(next);
      }
    }
  }

  get places(): Vec3[] {
    return [...this.#reached.values()].flat();
  }

  /** Whether the body came within `near` metres of a point on the same floor. */
  reaches(point: Vec3, near = 0.5): boolean {
    // With near = 0.5 and a stride of 0.25 the span is 2, so 5 x 5 columns are searched; the exact
    // distance is checked afterwards.
    const span = Math.ceil(near / this.stride);
    for (let i = -span; i <= span; i++) {
      for (let j = -span; j <= span; j++) {
        const column = this.#reached.get(this.#key(point[0] + i * this.stride, point[2] + j * this.stride));
        const close = column?.some(
          ([x, y, z]) => Math.abs(y - point[1]) < 0.5 && Math.hypot(x - point[0], z - point[2]) <= near,
        );
        if (close) return true;
      }
    }
    return false;
  }

  #key(x: number, z: number): string {
    // With a stride of 0.25, x = 1.3 and z = -0.5 give "5,-2".
    return `${Math.round(x / this.stride)},${Math.round(z / this.stride)}`;
  }

  #inside([x, , z]: Vec3): boolean {
    return x > this.bounds[0] && z > this.bounds[1] && x < this.bounds[2] && z < this.bounds[3];
  }

  /**
   * Returns the place with the height of its footing, or null if there is no footing within `down`
   * below `from` or the body does not fit there. The gathered box reaches from below the lowest
   * footing to above the head at the highest.
   */
  #stand(x: number, z: number, from: number, down: number): Vec3 | null {
    const side = RADIUS + 0.4;
    this.#space.gather(
      this.world,
      x - side,
      from - down - 0.2,
      z - side,
      x + side,
      from + HEIGHT + 0.2,
      z + side,
    );
    if (!this.#space.sink(x, z, from, from - down, RADIUS * 0.85, WALKABLE)) return null;
    const at: [number, number, number] = [x, this.#space.footing.y, z];
    return this.#space.fits(at, STEP + 0.04, HEIGHT, RADIUS) ? at : null;
  }

  /**
   * Heights less than 0.3 m apart in a column are the same place. This ends the flood and still
   * tells floors apart.
   */
  #knows(place: Vec3): boolean {
    return (
      this.#reached
        .get(this.#key(place[0], place[2]))
        ?.some((known) => Math.abs(known[1] - place[1]) < 0.3) ?? false
    );
  }

  #remember(place: Vec3): void {
    const at = this.#key(place[0], place[2]);
    const column = this.#reached.get(at);
    if (column) column.push(place);
    else this.#reached.set(at, [place]);
  }
}

/**
 * Five rings of eight unit vectors. Here y is the slope before scaling, so 1 looks up at 45
 * degrees; adding it to the angle also turns the rings against each other.
 */
const DIRECTIONS: readonly Vec3[] = [-1, -0.4, 0.1, 0.5, 1].flatMap((y) =>
  Array.from({ length: 8 }, (_, i): Vec3 => {
    const angle = (i / 8) * 2 * Math.PI + 0.21 + y;
    const length = Math.hypot(1, y);
    return [Math.cos(angle) / length, y / length, Math.sin(angle) / length];
  }),
);

/** Finds holes: places from which rays leave a closed shell or hit a wall from behind. */
export function findGaps(world: SolidWorld, places: readonly Vec3[], every = 23): string[] {
  const gaps: string[] = [];
  const fault = (eye: Vec3, direction: Vec3): string | null => {
    const hit = world.raycastHit(eye, direction, 400);
    if (!Number.isFinite(hit.dist)) return 'nothing';
    return hit.back ? 'the back of a face' : null;
  };
  for (let i = 0; i < places.length; i += every) {
    const [x, y, z] = places[i]!;
    // Uneven offsets, so that no ray runs along an edge.
    const eye: Vec3 = [x + 0.0137, y + 1.5171, z + 0.0093];
    for (const direction of DIRECTIONS) {
      const seen = fault(eye, direction);
      if (!seen) continue;
      // A single ray may pass between two adjacent faces. Through a real gap the neighbouring rays pass as well.
      const [dx, dy, dz] = direction;
      const beside: Vec3[] = [
        [dx + 0.006, dy + 0.004, dz - 0.005],
        [dx - 0.005, dy - 0.006, dz + 0.004],
      ];
      // Both neighbouring rays must fail too, though not necessarily in the same way.
      if (beside.some((ray) => !fault(eye, ray))) continue;
      gaps.push(
        `${seen} seen from ${eye.map((v) => v.toFixed(1)).join(' ')} along ${direction.map((v) => v.toFixed(2)).join(' ')}`,
      );
    }
  }
  return gaps;
}
