/** Fills the chambers of a cave with decorations, loot and foes. */

import type { CpuMesh } from '../../../../../src/assets/records';
import type { Cave } from '../../kit/cave';
import type { DungeonBuilder, Spot } from '../dungeonBuilder';
import { DEN_PIECES, DENS, type Den, type DenPurpose } from './dens';

/** A chamber of a cave, by its centre. */
export interface Hollow {
  readonly at: Spot;
  readonly radius: number;
  readonly foes?: number;
  readonly hoard?: boolean;
}

interface Taken {
  readonly at: Spot;
  readonly radius: number;
}

const LOOKS = 16;
/** Distance between decorations and the wall, in metres. */
const WALL_DISTANCE_M = 0.9;

/** Half the width of a chest, a lamp or a decoration. */
const THING_RADIUS_M = 0.4;
/** Metres around the middle of a lava pool where nothing stands. */
const LAVA_CLEARANCE_M = 2.2;

/** Metres of wall that stay free beside a tunnel. */
const TUNNEL_CLEARANCE_M = 1.5;

/** Positions along a chamber's walls, away from its tunnels. */
function placesAlong(cave: Cave, { at: [x, z], radius }: Hollow, turn: number): { at: Spot; yaw: number }[] {
  const angleOf = (look: number) => (look / LOOKS) * 2 * Math.PI;
  const far = Array.from({ length: LOOKS }, (_, look) => {
    const [dx, dz] = [Math.sin(angleOf(look)), Math.cos(angleOf(look))];
    let reach = radius * 0.4;
    while (reach < radius && cave.roomAt(x + dx * reach, z + dz * reach) > WALL_DISTANCE_M) reach += 0.2;
    return reach;
  });
  const beside = Math.ceil((TUNNEL_CLEARANCE_M / radius / (2 * Math.PI)) * LOOKS);
  return far.flatMap((_, index) => {
    const look = (index * 5 + turn) % LOOKS;
    for (let step = -beside; step <= beside; step++)
      if (far[(look + step + LOOKS) % LOOKS]! >= radius) return [];
    const angle = angleOf(look);
    const away = far[look]!;
    return { at: [x + Math.sin(angle) * away, z + Math.cos(angle) * away] as Spot, yaw: angle + Math.PI };
  });
}

export function fillDen(
  d: DungeonBuilder,
  cave: Cave,
  hollow: Hollow,
  purpose: DenPurpose,
  turn: number,
  lava: readonly Spot[] = [],
): void {
  const { along, things, holds, lamp }: Den = DENS[purpose];
  const isDry = ([x, z]: Spot) =>
    lava.every((pool) => Math.hypot(pool[0] - x, pool[1] - z) > LAVA_CLEARANCE_M);
  const places = placesAlong(cave, hollow, turn).filter(({ at }) => isDry(at));
  const filled: Taken[] = [];
  /** The next position with enough free wall for a thing. */
  const next = (radius = THING_RADIUS_M) => {
    const index = places.findIndex(({ at: [x, z] }) =>
      filled.every(({ at, radius: other }) => Math.hypot(at[0] - x, at[1] - z) >= radius + other),
    );
    const place = index < 0 ? undefined : places.splice(index, 1)[0];
    if (place) filled.push({ at: place.at, radius });
    return place;
  };
  const rock = d.look.wall;
  const taken: Taken[] = [];
  if (hollow.hoard) {
    const place = next();
    if (place) d.treasure(cave, ...place.at);
  }
  const found = next();
  if (found) d.treasure(cave, ...found.at, holds);
  const lit = next();
  if (lit) d.light(cave, ...lit.at, lamp);
  for (const name of along) {
    const model = d.store.named(`den ${name} ${rock}`, (b) => DEN_PIECES[name](b, rock));
    const radius = halfWidthOf(d.store.models.get(model)!);
    const place = next(radius);
    if (!place) continue;
    const [x, z] = place.at;
    d.stage.model(model, [x, d.floorAt(cave, x, z), z], place.yaw);
    // Its middle: it stands with its back to the wall.
    const middle = depthOf(d.store.models.get(model)!) / 2;
    taken.push({ at: [x + Math.sin(place.yaw) * middle, z + Math.cos(place.yaw) * middle], radius });
  }
  for (const thing of things) {
    const place = next();
    if (place) d.scatter(cave, [place.at], thing);
  }
  const spot = (): Spot => {
    const free = freest(spotsAround(hollow).filter(isDry), taken);
    taken.push({ at: free, radius: 0 });
    return free;
  };
  d.quests(cave, [spot()], [spot()]);
  d.foes(
    cave,
    Array.from({ length: hollow.foes ?? 0 }, () => spot()),
  );
}

const depthOf = ({ positions }: CpuMesh): number =>
  positions.reduce((deepest, value, at) => (at % 3 === 2 ? Math.max(deepest, value) : deepest), 0);

const halfWidthOf = ({ positions }: CpuMesh): number =>
  positions.reduce((widest, value, at) => (at % 3 === 0 ? Math.max(widest, Math.abs(value)) : widest), 0);

/** Positions in a chamber for people, foes and quest items. Its centre stays free. */
function spotsAround({ at: [x, z], radius }: Hollow): readonly Spot[] {
  const away = Math.max(radius * 0.35, radius - 3.1);
  return Array.from({ length: LOOKS }, (_, look): Spot => {
    const angle = (look / LOOKS) * 2 * Math.PI;
    return [x + Math.sin(angle) * away, z + Math.cos(angle) * away];
  });
}

/** The position that is farthest from everything else. */
function freest(spots: readonly Spot[], taken: readonly Taken[]): Spot {
  const room = (spot: Spot) =>
    Math.min(9, ...taken.map(({ at, radius }) => Math.hypot(spot[0] - at[0], spot[1] - at[1]) - radius));
  return spots.reduce((best, spot) => (room(spot) > room(best) ? spot : best));
}
