/** Builds a dungeon block: rooms as in a house, with traps, levers, loot and foes. */

import type { DungeonBlock, ScenePart } from '../../../../src/assets/records';
import { FOE_OF_PLACE, MASTER_OF_PLACE } from '../../../../src/core/codes/foes';
import { SOUND } from '../../../../src/core/codes/sounds';
import { DUNGEON_BLOCK_METRES, type Vec3 } from '../../../../src/core/units';
import type { Surface } from '../../catalogue';
import { INSCRIPTIONS, type Inscription } from '../../inscriptions';
import { hangDoor, InteriorBuilder } from '../interiors/interiorBuilder';
import { Cave } from '../kit/cave';
import { ceilingAt, type Doorway, onWall, type Room, type RoomWay, type WallSide } from '../kit/rooms';
import { drawBox, drawColumn } from '../kit/shapes';
import type { Decor, FlatName, Lamp, ModelStore } from '../stage';
import type { ChamberOptions } from './rooms/chambers';
import { type Theme, WATER_LEVEL } from './themes';

export const SIDE = DUNGEON_BLOCK_METRES;
export const MIDDLE = SIDE / 2;
/** Size of the passages between blocks. They are in the middle of each side, with their floor at height 0. */
export const WAY = { width: 3, height: 3 } as const;

const INTO: Record<WallSide, readonly [number, number]> = {
  north: [0, -1],
  south: [0, 1],
  east: [-1, 0],
  west: [1, 0],
};

const SEAM = 0.01;

/** A level room, or a cave with an uneven floor. */
export type Ground = Room | Cave;

export type Spot = readonly [x: number, z: number];

/** Distance from a door frame to the torch beside it, in metres. */
const TORCH_DISTANCE_M = 0.35;
/** A narrow room of at least this length counts as a passage. */
const MIN_PASSAGE_LENGTH_M = 6.5;
/** Width in metres that a lever or an inscription keeps free along its wall. */
const FIXTURE_WIDTH_M = 0.9;

/** Decorations that hang on the wall instead of standing on the floor. */
const HANGING = ['hangingHerbs', 'hangingMeat', 'chainsHanging'] as const;
/** Decorations that would float in the middle of a room. */
const ON_WALLS = [...HANGING, 'skeletonChained', 'cobweb'] as const;
export type StandingDecor = Exclude<Decor, (typeof ON_WALLS)[number]>;
/** They are only placed where a wall is nearer than this. */
const NEAR_WALL_M = 1;
/** Distance from that wall to the middle of the sprite. */
const AT_WALL_M = 0.25;

export class DungeonBuilder extends InteriorBuilder {
  #clutter = 0;
  readonly #chambers = new Map<Room, ChamberOptions>();
  /** Rooms behind a locked door. Each of them gets treasure. */
  readonly #locked = new Set<Room>();
  /** Levers and inscriptions on walls, which must stay accessible. */
  readonly #fixed = new Map<Room, RoomWay[]>();
  readonly #torches: { readonly room: Room; readonly side: WallSide; readonly at: number }[] = [];

  constructor(
    store: ModelStore,
    name: string,
    readonly theme: Theme,
  ) {
    super(store, name, theme.look);
  }

  floorAt(ground: Ground, x: number, z: number): number {
    return ground instanceof Cave ? ground.floorAt(x, z) : ground.floor;
  }

  /** A passage from the middle of a side into the block. The neighbouring block continues it. */
  addPassage(side: WallSide, length: number, options: Partial<Omit<Room, 'x' | 'z'>> = {}): Room {
    const across = [MIDDLE - WAY.width / 2, MIDDLE + WAY.width / 2] as const;
    // Neighbouring blocks overlap slightly, so that no light leaks through.
    const near = [-SEAM, length] as const;
    const far = [SIDE - length, SIDE + SEAM] as const;
    const along = side === 'south' || side === 'west' ? near : far;
    const upright = side === 'south' || side === 'north';
    const room = this.room(upright ? across : along, upright ? along : across, {
      height: WAY.height,
      ...options,
    });
    this.hollow.opening(room, side, { at: MIDDLE, above: 0, ...WAY });
    return room;
  }

  /** An arch up to `width` wide, if the narrower of the two rooms allows it. */
  arch(a: Room, b: Room, width = 2.4, at?: number): Doorway {
    const height = Math.min(a.height, b.height, 3);
    return this.hollow.join(a, b, {
      width,
      height,
      arched: width <= height,
      ...(at === undefined ? {} : { at }),
    });
  }

  hang(
    a: Room,
    b: Room,
    options: { at?: number; lock?: number; leaf?: Surface; action?: number } = {},
  ): Doorway {
    const way = this.hollow.join(a, b, {
      width: 1.2,
      height: 2.2,
      ...(options.at === undefined ? {} : { at: options.at }),
    });
    if (options.lock) this.#locked.add(b);
    hangDoor(
      this.stage,
      { ...way, length: Math.min(way.length, 0.3) },
      options.leaf ?? this.theme.door,
      options.lock,
      options.action,
    );
    return way;
  }

  /** A door that looks like the wall. Its stones are slightly misaligned, so that players can find it. */
  secretDoor(a: Room, b: Room, at: number, action?: number): void {
    this.hang(a, b, { at, leaf: a.look.wall, ...(action === undefined ? {} : { action }) });
  }

  /** A portcullis in a doorway, raised by an action. */
  portcullis(way: Doorway, action: number): void {
    const { width, height } = way;
    const model = this.store.named(`portcullis ${width.toFixed(1)} ${height.toFixed(1)}`, (b) => {
      const w = width / 2 + 0.05;
      for (const yaw of [0, Math.PI]) {
        b.within([0, 0, 0], yaw, () => {
          b.picture(
            'portcullis',
            [
              [-w, 0, -0.002],
              [w, 0, -0.002],
              [w, height, -0.002],
              [-w, height, -0.002],
            ],
            Math.max(1, Math.round(width / 2.2)),
            1,
          );
        });
      }
      drawBox(b, 'iron', [-w, 0.9, -0.05], [w, 1, 0.05]);
    });
    const length = Math.min(way.length, 0.3) / 2;
    const position: Vec3 = [
      way.position[0] + Math.sin(way.yaw) * length,
      way.position[1],
      way.position[2] + Math.cos(way.yaw) * length,
    ];
    this.stage.model(model, position, way.yaw, action);
  }

  /** Creates the action that raises a portcullis. Returns its number, for the lever. */
  addRaiseAction(height: number): number {
    return this.stage.action({
      kind: 'move',
      trigger: 'chain',
      by: [0, height - 0.3, 0],
      seconds: 3,
      sound: SOUND.RattleMetallic,
    });
  }

  /** A lever on a wall that triggers another action. */
  lever(room: Room, side: WallSide, at: number, next: number): void {
    const plate = this.store.named('lever plate', (b) => {
      drawBox(b, 'iron', [-0.11, -0.26, 0], [0.11, 0.26, 0.06], { hidden: ['south'] });
    });
    const handle = this.store.named('lever handle', (b) => {
      drawBox(b, 'rustyIron', [-0.025, -0.03, 0], [0.025, 0.03, 0.42], { hidden: ['south'] });
      drawBox(b, 'woodDark', [-0.045, -0.05, 0.36], [0.045, 0.05, 0.56]);
    });
    const yaw = { north: Math.PI, east: -Math.PI / 2, south: 0, west: Math.PI / 2 }[side];
    const position = onWall(room, side, at, room.floor + 1.25);
    this.#fixed.set(room, [...(this.#fixed.get(room) ?? []), { side, at, width: FIXTURE_WIDTH_M }]);
    const [dx, dz] = INTO[side];
    this.stage.model(plate, position, yaw);
    const pulled = this.stage.action({
      kind: 'turn',
      trigger: 'use',
      by: [0.9, 0, 0],
      seconds: 0.5,
      sound: SOUND.ClickMedium,
      next,
    });
    this.stage.model(handle, [position[0] + dx * 0.06, position[1], position[2] + dz * 0.06], yaw, pulled);
  }

  /** A readable inscription on a wall. */
  inscription(room: Room, side: WallSide, at: number, words: Inscription): void {
    const slab = this.store.named('inscription', (b) => {
      drawBox(b, 'runes', [-0.45, -0.3, 0], [0.45, 0.3, 0.05], { hidden: ['south'] });
    });
    const yaw = { north: Math.PI, east: -Math.PI / 2, south: 0, west: Math.PI / 2 }[side];
    const read = this.stage.action({ kind: 'text', trigger: 'use', value: INSCRIPTIONS[words] });
    this.stage.model(slab, onWall(room, side, at, room.floor + 1.5), yaw, read);
  }

  /** A pressure plate that hurts the player. */
  trap(x: number, y: number, z: number, harm: number): void {
    const slab = this.store.named(`trap ${this.theme.look.floor}`, (b) => {
      drawBox(b, this.theme.look.floor, [-0.7, 0, -0.7], [0.7, 0.035, 0.7], { hidden: ['bottom'] });
    });
    const hurt = this.stage.action({ kind: 'harm', trigger: 'chain', value: harm, sound: SOUND.SwordClang });
    const sunk = this.stage.action({
      kind: 'move',
      trigger: 'step',
      by: [0, -0.03, 0],
      seconds: 0.15,
      sound: SOUND.ClickMedium,
      next: hurt,
    });
    this.stage.model(slab, [x, y, z], 0, sunk);
  }

  /** A wall torch. If a door is there, it is moved beside it. */
  torch(room: Room, side: WallSide, at: number): void {
    this.#torches.push({ room, side, at });
  }

  #hangTorches(): void {
    for (const { room, side, at } of this.#torches) {
      const doors = this.hollow.waysOf(room).filter((way) => way.side === side);
      const beside = doors.reduce((place, door) => {
        const apart = door.width / 2 + TORCH_DISTANCE_M;
        if (Math.abs(place - door.at) >= apart) return place;
        return door.at + (place < door.at ? -apart : apart);
      }, at);
      const [x, y, z] = onWall(room, side, beside, Math.min(1.7, room.height - 1));
      const [dx, dz] = INTO[side];
      this.#burn('wallTorch', [x + dx * 0.18, y + room.floor, z + dz * 0.18]);
    }
  }

  /** A lamp on the floor: the theme's own, unless another is given. */
  light(ground: Ground, x: number, z: number, lamp = this.theme.lamp): void {
    this.#burn(lamp, [x, this.floorAt(ground, x, z), z]);
  }

  /** Under water a magic orb replaces flames. */
  #burn(lamp: Lamp, position: Vec3): void {
    const drowned = this.theme.water && position[1] < WATER_LEVEL;
    this.stage.lamp(drowned ? 'magicOrb' : lamp, position);
  }

  /**
   * The nearest place for a thing that hangs on a wall, or null if no wall is near. Walls of caves are uneven, so things
   * there stay where they are.
   */
  #onNearWall(ground: Ground, x: number, z: number): Spot | null {
    if (ground instanceof Cave) return ground.roomAt(x, z) < NEAR_WALL_M ? [x, z] : null;
    const [[west, east], [south, north]] = [ground.x, ground.z];
    const nearest = Math.min(x - west, east - x, z - south, north - z);
    if (nearest >= NEAR_WALL_M) return null;
    if (nearest === x - west) return [west + AT_WALL_M, z];
    if (nearest === east - x) return [east - AT_WALL_M, z];
    return [x, nearest === z - south ? south + AT_WALL_M : north - AT_WALL_M];
  }

  /** Places the theme's decorations in turn, or always the same one. */
  scatter(ground: Ground, places: readonly Spot[], same?: Decor): void {
    const isOnWall = (thing: Decor) => ON_WALLS.some((other) => other === thing);
    for (const place of places) {
      const spotOnWall = this.#onNearWall(ground, ...place);
      const clutter = this.theme.clutter.filter((thing) => spotOnWall || !isOnWall(thing));
      const thing = same ?? clutter[this.#clutter++ % clutter.length]!;
      const height = HANGING.some((other) => other === thing) ? 1.5 : 0;
      const [x, z] = (isOnWall(thing) && spotOnWall) || place;
      this.stage.flat('decor', thing, [x, this.floorAt(ground, x, z) + height, z]);
    }
  }

  /** A small room with a purpose. It is furnished later, when all its doors are known. */
  chamber(
    x: readonly [number, number],
    z: readonly [number, number],
    options: ChamberOptions & Partial<Omit<Room, 'x' | 'z'>> = {},
  ): Room {
    const { purpose, foes, hoard, ...shape } = options;
    const room = this.room(x, z, { height: 2.8, ...shape });
    this.#chambers.set(room, {
      ...(purpose ? { purpose } : {}),
      ...(foes === undefined ? {} : { foes }),
      ...(hoard ? { hoard } : {}),
    });
    return room;
  }

  /** The small rooms, with everything that must stay accessible along their walls. */
  *chambers(): Generator<ChamberOptions & { readonly room: Room; readonly ways: readonly RoomWay[] }> {
    for (const [room, options] of this.#chambers) {
      const ways = [...this.hollow.waysOf(room), ...(this.#fixed.get(room) ?? [])];
      yield { hoard: this.#locked.has(room), ...options, room, ways };
    }
  }

  /** Long, narrow and level rooms: passages. */
  *passages(): Generator<Room> {
    for (const room of this.hollow.rooms()) {
      const [width, depth] = [room.x[1] - room.x[0], room.z[1] - room.z[0]];
      const isNarrow =
        Math.min(width, depth) <= WAY.width + SEAM && Math.max(width, depth) >= MIN_PASSAGE_LENGTH_M;
      if (isNarrow && room.floor === 0 && !this.#chambers.has(room)) yield room;
    }
  }

  /** Whether a stretch of wall has no doorway, torch or other fixture. */
  isFree(room: Room, side: WallSide, at: number, width: number): boolean {
    const ways = [...this.hollow.waysOf(room), ...(this.#fixed.get(room) ?? [])];
    const torches = this.#torches.filter((torch) => torch.room === room);
    return (
      ways.every(
        (way) => way.side !== side || Math.abs(way.at - at) > (way.width + width) / 2 + TORCH_DISTANCE_M * 2,
      ) &&
      torches.every((torch) => torch.side !== side || Math.abs(torch.at - at) > width / 2 + TORCH_DISTANCE_M)
    );
  }

  override finish(): ScenePart {
    this.#hangTorches();
    return super.finish();
  }

  foes(ground: Ground, places: readonly Spot[], foe = FOE_OF_PLACE): void {
    for (const [x, z] of places) {
      const yaw = Math.atan2(MIDDLE - x, MIDDLE - z);
      this.stage.marker('foe', [x, this.floorAt(ground, x, z), z], yaw, foe);
    }
  }

  /** The dungeon's boss, with the best treasure. */
  addBoss(ground: Ground, at: Spot, hoard: Spot): void {
    this.foes(ground, [at], MASTER_OF_PLACE);
    this.treasure(ground, ...hoard);
  }

  treasure(ground: Ground, x: number, z: number, kind: FlatName<'loot'> = 'chest'): void {
    this.stage.flat('loot', kind, [x, this.floorAt(ground, x, z), z]);
  }

  quests(ground: Ground, people: readonly Spot[], things: readonly Spot[] = []): void {
    for (const [x, z] of people)
      this.stage.marker('quest', [x, this.floorAt(ground, x, z), z], Math.atan2(MIDDLE - x, MIDDLE - z));
    for (const [x, z] of things) this.stage.marker('questItem', [x, this.floorAt(ground, x, z), z]);
  }

  /** Round pillars up to the ceiling. */
  pillars(room: Room, places: readonly Spot[], radius = 0.45): void {
    const { trim } = room.look;
    for (const [x, z] of places) {
      const height = ceilingAt(room, x, z) - room.floor;
      const model = this.store.named(`dungeon pillar ${trim} ${height.toFixed(1)} ${radius}`, (b) => {
        const foot = radius * 1.3;
        drawBox(b, trim, [-foot, 0, -foot], [foot, 0.3, foot], { hidden: ['bottom'] });
        drawColumn(b, trim, [0, 0], 0.3, height + 0.1, radius);
      });
      this.stage.model(model, [x, room.floor, z]);
    }
  }

  block(): DungeonBlock {
    return { name: this.name, scene: this.finish() };
  }
}

/** An exit with daylight behind it. */
export function daylightDoor(
  d: DungeonBuilder,
  room: Room,
  side: WallSide,
  at: number,
  size: { readonly width: number; readonly height: number },
): void {
  d.entrance(room, side, at, 'daylight', size);
  const [x, y, z] = onWall(room, side, at);
  const [dx, dz] = INTO[side];
  d.stage.light([x + dx * 0.8, y + 1.6, z + dz * 0.8], 9, [0.85, 0.95, 1]);
}
