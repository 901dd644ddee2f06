/**
 * Blocks of many small rooms: corridors lead from the open sides to a crossing in the centre, with four quarters
 * between them. A quarter is drawn for the south-western corner and rotated into its place.
 */

import type { Doorway, Room, WallSide } from '../../kit/rooms';
import { type DungeonBuilder, MIDDLE, SIDE, type Spot, WAY } from '../dungeonBuilder';
import type { ChamberOptions } from '../rooms/chambers';
import { type Turns, turnedSide, turnedSpot } from '../turning';

type Range = readonly [number, number];

const WALL = 0.6;
/** From the centre to the wall of the crossing. */
const CROSSING = 2.5;
/** Dead ends stop this far from the block's edge. */
const DEAD_END = 4;

const ordered = (a: number, b: number): Range => (a < b ? [a, b] : [b, a]);

export class Lanes {
  readonly crossing: Room;
  readonly #lanes = new Map<WallSide, Room>();

  constructor(
    readonly d: DungeonBuilder,
    private readonly open: readonly WallSide[],
    crossing: Partial<Omit<Room, 'x' | 'z'>> = {},
  ) {
    const across = [MIDDLE - CROSSING, MIDDLE + CROSSING] as const;
    this.crossing = d.room(across, across, { height: 3.4, vault: 1, ...crossing });
    for (const side of open) this.lane(side);
  }

  /** Returns the corridor towards a side. Creates a dead end if that side is closed. */
  lane(side: WallSide): Room {
    const known = this.#lanes.get(side);
    if (known) return known;
    const { d } = this;
    const length = MIDDLE - CROSSING - WALL;
    const low = side === 'south' || side === 'west';
    const along: Range = low ? [DEAD_END, length] : [SIDE - length, SIDE - DEAD_END];
    const across: Range = [MIDDLE - WAY.width / 2, MIDDLE + WAY.width / 2];
    const upright = side === 'south' || side === 'north';
    const lane = this.open.includes(side)
      ? d.addPassage(side, length)
      : d.room(upright ? across : along, upright ? along : across, { height: WAY.height });
    this.#lanes.set(side, lane);
    d.arch(lane, this.crossing, 2.4, MIDDLE);
    d.torch(lane, turnedSide(side, 1), low ? length - 2 : SIDE - length + 2);
    d.torch(lane, turnedSide(side, 3), low ? 8 : SIDE - 8);
    return lane;
  }

  quarter(turns: Turns): Quarter {
    return new Quarter(this, turns);
  }
}

/** The corner between two corridors. Drawn with one corridor along its eastern side and one along its northern side. */
export class Quarter {
  constructor(
    private readonly lanes: Lanes,
    private readonly turns: Turns,
  ) {}

  get d(): DungeonBuilder {
    return this.lanes.d;
  }

  get eastLane(): Room {
    return this.lanes.lane(turnedSide('south', this.turns));
  }

  get northLane(): Room {
    return this.lanes.lane(turnedSide('west', this.turns));
  }

  #turned(x: Range, z: Range): readonly [x: Range, z: Range] {
    const [x0, z0] = turnedSpot([x[0], z[0]], this.turns);
    const [x1, z1] = turnedSpot([x[1], z[1]], this.turns);
    return [ordered(x0, x1), ordered(z0, z1)];
  }

  room(x: Range, z: Range, options: Partial<Omit<Room, 'x' | 'z'>> = {}): Room {
    return this.d.room(...this.#turned(x, z), options);
  }

  chamber(x: Range, z: Range, options: ChamberOptions & Partial<Omit<Room, 'x' | 'z'>> = {}): Room {
    return this.d.chamber(...this.#turned(x, z), options);
  }

  spot(x: number, z: number): Spot {
    return turnedSpot([x, z], this.turns);
  }

  /** Position along the shared wall at which a doorway passes through a given point. */
  #at(a: Room, b: Room, through: Spot | undefined): { at?: number } {
    if (!through) return {};
    const [x, z] = this.spot(...through);
    const besides = a.x[0] < b.x[1] && b.x[0] < a.x[1];
    return { at: besides ? x : z };
  }

  door(a: Room, b: Room, options: { through?: Spot; lock?: number } = {}): Doorway {
    const { through, lock } = options;
    return this.d.hang(a, b, { ...this.#at(a, b, through), ...(lock === undefined ? {} : { lock }) });
  }

  secretDoor(a: Room, b: Room, through: Spot): void {
    this.d.secretDoor(a, b, this.#at(a, b, through).at!);
  }

  arch(a: Room, b: Room, width: number, through?: Spot): Doorway {
    return this.d.arch(a, b, width, this.#at(a, b, through).at);
  }

  lever(room: Room, side: WallSide, at: Spot, next: number): void {
    const wall = turnedSide(side, this.turns);
    const [x, z] = this.spot(...at);
    this.d.lever(room, wall, wall === 'north' || wall === 'south' ? x : z, next);
  }

  trap(x: number, z: number, harm: number): void {
    const [tx, tz] = this.spot(x, z);
    this.d.trap(tx, 0, tz, harm);
  }
}
