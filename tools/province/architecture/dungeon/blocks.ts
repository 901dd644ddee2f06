/** Every square that dungeons are laid out of. */

import type { DungeonBlock, ScenePart } from '../../../../src/assets/records';
import type { DungeonType } from '../../../../src/core/codes/places';
import type { Vec3 } from '../../../../src/core/units';
import { placed } from '../kit/mesh';
import type { ModelStore } from '../stage';
import { buildArena } from './arena';
import { builtBend, builtDeeps, builtEnd, builtHalls, builtStart } from './built';
import { builtChasm, hollowedChasm } from './chasm';
import { Delver, MIDDLE } from './delver';
import { buildFirstSteps } from './firstSteps';
import { hollowedBend, hollowedDeeps, hollowedEnd, hollowedHalls, hollowedStart } from './hollowed';
import { THEMES, type Theme } from './themes';

type Plan = (d: Delver) => void;

const PLANS: Readonly<
  Record<Theme['made'], Readonly<Record<'START' | 'HALLS' | 'CHASM' | 'DEEPS' | 'ENDS' | 'BEND', Plan>>>
> = {
  built: {
    START: builtStart,
    HALLS: builtHalls,
    CHASM: builtChasm,
    DEEPS: builtDeeps,
    ENDS: builtEnd,
    BEND: builtBend,
  },
  hollowed: {
    START: hollowedStart,
    HALLS: hollowedHalls,
    CHASM: hollowedChasm,
    DEEPS: hollowedDeeps,
    ENDS: hollowedEnd,
    BEND: hollowedBend,
  },
};

export type Piece = 'START' | 'HALLS' | 'CHASM' | 'DEEPS' | `ENDS${0 | 1 | 2 | 3}` | `BEND${0 | 1 | 2 | 3}`;

export function blockName(type: DungeonType, piece: Piece): string {
  return `${THEMES[type].code}${piece}.RDB`;
}

/** The same square, turned to the right around its middle. */
function turnedPart(part: ScenePart, turns: number): ScenePart {
  const yaw = (turns * Math.PI) / 2;
  const move = ([x, y, z]: Vec3): Vec3 => placed([x - MIDDLE, y, z - MIDDLE], [MIDDLE, 0, MIDDLE], yaw);
  const turn = <T extends { readonly position: Vec3 }>(things: readonly T[]): T[] =>
    things.map((thing) => ({
      ...thing,
      position: move(thing.position),
      ...('yaw' in thing ? { yaw: (thing.yaw as number) + yaw } : {}),
    }));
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
  const blocks: DungeonBlock[] = [buildFirstSteps(store), buildArena(store)];
  for (const theme of Object.values(THEMES)) {
    const plans = PLANS[theme.made];
    const draw = (piece: keyof typeof plans): ScenePart => {
      const d = new Delver(store, `${theme.code}${piece}`, theme);
      plans[piece](d);
      return d.finish();
    };
    for (const piece of ['START', 'HALLS', 'CHASM', 'DEEPS'] as const) {
      blocks.push({ name: `${theme.code}${piece}.RDB`, scene: draw(piece) });
    }
    for (const piece of ['ENDS', 'BEND'] as const) {
      const part = draw(piece);
      for (const turns of [0, 1, 2, 3]) {
        blocks.push({ name: `${theme.code}${piece}${turns}.RDB`, scene: turnedPart(part, turns) });
      }
    }
  }
  return blocks;
}
