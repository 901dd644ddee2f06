/** All plans of dungeon blocks. */

import type { DungeonBlock, ScenePart } from '../../../../src/assets/records';
import type { DungeonType } from '../../../../src/core/codes/places';
import type { Vec3 } from '../../../../src/core/units';
import { placed } from '../kit/mesh';
import type { ModelStore } from '../stage';
import { buildArena } from './arena';
import { builtAbode } from './built/abode';
import { builtChasm } from './built/chasm';
import { builtGreat } from './built/great';
import { builtBend, builtDeeps, builtEnd, builtHalls, builtStart } from './built/halls';
import {
  builtBow,
  builtElbow,
  builtGate,
  builtNook,
  builtPair,
  builtRows,
  builtShaft,
  builtSide,
  builtWard,
} from './built/wards';
import { DungeonBuilder, MIDDLE } from './dungeonBuilder';
import { buildFirstSteps } from './firstSteps';
import {
  hollowedBow,
  hollowedElbow,
  hollowedMaze,
  hollowedMouth,
  hollowedNook,
  hollowedPair,
  hollowedPit,
  hollowedSide,
  hollowedWarren,
} from './hollowed/burrows';
import { hollowedBend, hollowedDeeps, hollowedEnd, hollowedHalls, hollowedStart } from './hollowed/caves';
import { hollowedChasm } from './hollowed/chasm';
import { hollowedGreat } from './hollowed/great';
import { furnished } from './rooms/furnish';
import { THEMES, type Theme } from './themes';

/**
 * A plan draws into the builder that it is given and returns nothing; the furnishing and the
 * rotations come afterwards, in `buildDungeonBlocks`.
 */
type Plan = (d: DungeonBuilder) => void;

/**
 * The role of a block in a dungeon: entrance, between, far end, or closing one side (`ends`) or joining two (`bends`).
 */
export type Part = 'starts' | 'middles' | 'deeps' | 'ends' | 'bends';

/** Plans by the part of the block's name that follows the theme's four-letter code. */
export const PLANS: Readonly<Record<Theme['made'], Readonly<Record<Part, Readonly<Record<string, Plan>>>>>> =
  {
    built: {
      starts: { START: builtStart, GATE: builtGate },
      middles: { HALLS: builtHalls, CHASM: builtChasm, WARD: builtWard, ROWS: builtRows },
      deeps: { DEEPS: builtDeeps, SHAFT: builtShaft },
      ends: {
        ENDS: builtEnd,
        NOOK: builtNook,
        SIDE: builtSide,
        PAIR: builtPair,
        GREAT: builtGreat,
        ABODE: builtAbode,
      },
      bends: { BEND: builtBend, ELBOW: builtElbow, BOW: builtBow },
    },
    hollowed: {
      starts: { START: hollowedStart, GATE: hollowedMouth },
      middles: { HALLS: hollowedHalls, CHASM: hollowedChasm, WARD: hollowedWarren, ROWS: hollowedMaze },
      deeps: { DEEPS: hollowedDeeps, SHAFT: hollowedPit },
      ends: {
        ENDS: hollowedEnd,
        NOOK: hollowedNook,
        SIDE: hollowedSide,
        PAIR: hollowedPair,
        GREAT: hollowedGreat,
      },
      bends: { BEND: hollowedBend, ELBOW: hollowedElbow, BOW: hollowedBow },
    },
  };

/** Blocks with fewer than four open sides are stored in all four rotations. */
const TURNED: readonly Part[] = ['ends', 'bends'];

/**
 * For a part in `TURNED` the piece has to end with its quarter turns, as in `ENDS2`, because those
 * blocks are stored under such names only.
 */
export function blockName(type: DungeonType, piece: string): string {
  return `${THEMES[type].code}${piece}.RDB`;
}

/** Rotates a part clockwise around the block's centre, by quarter turns. */
function turnedPart(part: ScenePart, turns: number): ScenePart {
  const yaw = (turns * Math.PI) / 2;
  // The centre is moved to the origin for the rotation and back again; heights stay. After two
  // turns, x and z have become 2 * MIDDLE - x and 2 * MIDDLE - z, so an entrance in the south is
  // in the north.
  const move = ([x, y, z]: Vec3): Vec3 => placed([x - MIDDLE, y, z - MIDDLE], [MIDDLE, 0, MIDDLE], yaw);
  // Makes copies, so that one scene can serve for all four rotations. Things without a yaw are
  // only moved; the others add the turn to the yaw they have.
  const turn = <T extends { readonly position: Vec3 }>(things: readonly T[]): T[] =>
    things.map((thing) => ({
      ...thing,
      position: move(thing.position),
      ...('yaw' in thing ? { yaw: (thing.yaw as number) + yaw } : {}),
    }));
  // Doors have a hinge in place of a position and are turned by hand. Actions are passed on as
  // they are: one that holds a place in the block, like the teleport of a portal stone, would keep
  // the unturned place. The plan with those stones is a middle, which is not rotated.
  return {
    models: turn(part.models),
    flats: turn(part.flats),
    doors: part.doors.map((door) => ({ ...door, hinge: move(door.hinge), yaw: door.yaw + yaw })),
    portals: turn(part.portals),
    lights: turn(part.lights),
    markers: turn(part.markers),
    actions: part.actions,
  };
}

export function buildDungeonBlocks(store: ModelStore): DungeonBlock[] {
  // These two have plans and names of their own and are stored in one rotation.
  const blocks: DungeonBlock[] = [buildFirstSteps(store), buildArena(store)];
  for (const theme of Object.values(THEMES)) {
    // Themes with the same `made` share their plans and differ by what the builder takes from the
    // theme. A built theme yields 8 blocks as they are and 9 in four rotations, 44 in all; a
    // hollowed one 8 and 8, which makes 40.
    for (const [part, plans] of Object.entries(PLANS[theme.made]) as [Part, Record<string, Plan>][]) {
      for (const [piece, plan] of Object.entries(plans)) {
        // A new builder for each block, but one store for all of them.
        const d = new DungeonBuilder(store, `${theme.code}${piece}`, theme);
        plan(d);
        // Furnished before it is turned, so that the furniture turns with its room and is the same
        // in all four rotations.
        const scene = furnished(d);
        if (!TURNED.includes(part)) blocks.push({ name: `${d.name}.RDB`, scene });
        else
          for (const turns of [0, 1, 2, 3])
            blocks.push({ name: `${d.name}${turns}.RDB`, scene: turnedPart(scene, turns) });
      }
    }
  }
  return blocks;
}
