/**
 * The one great room of a theme. It is behind the first hall, so that players soon recognise the kind of dungeon. Drawn
 * around the centre of the room, with the entrance in the south.
 */

import type { Vec3 } from '../../../../../src/core/units';
import type { MeshBuilder } from '../../kit/mesh';
import { drawBox } from '../../kit/shapes';
import type { Decor, Lamp } from '../../stage';
import type { DungeonBuilder, Ground, Spot } from '../dungeonBuilder';

export interface GreatRoom {
  /** Metres from the centre to the walls, or the radius of a cave. */
  readonly half: readonly [number, number];
  readonly floor?: number;
  readonly height?: number;
  readonly draw: (b: MeshBuilder) => void;
  readonly lamps: readonly (readonly [name: Lamp, x: number, y: number, z: number])[];
  readonly things: readonly (readonly [name: Decor, x: number, y: number, z: number])[];
  /** A light that fills the whole room, such as a broken roof or a great fire. */
  readonly glow?: Glow;
}

type Glow = readonly [at: Vec3, radius: number, colour: Vec3];

export const daylightAt = (at: Vec3): Glow => [at, 12, [0.85, 0.95, 1]];
export const firelightAt = (at: Vec3): Glow => [at, 20, [1, 0.55, 0.25]];

/** Draws the same thing twice, rotated by half a turn. */
export const bothSides = (b: MeshBuilder, draw: () => void): void => {
  draw();
  b.within([0, 0, 0], Math.PI, draw);
};

export const ring = (b: MeshBuilder, count: number, radius: number, draw: (index: number) => void): void => {
  for (let index = 0; index < count; index++) {
    const angle = ((index + 0.5) / count) * 2 * Math.PI;
    b.within([Math.sin(angle) * radius, 0, Math.cos(angle) * radius], angle, () => draw(index));
  }
};

/** A platform with steps on all sides. */
export const dais = (
  b: MeshBuilder,
  surface: 'ashlar' | 'marble' | 'fieldstone',
  w: number,
  d: number,
  steps: number,
): void => {
  for (let step = 0; step < steps; step++) {
    const in_ = step * 0.35;
    drawBox(b, surface, [-w + in_, step * 0.18, -d + in_], [w - in_, step * 0.18 + 0.18, d - in_], {
      hidden: ['bottom'],
    });
  }
};

/** Places the great room's contents around a point of its floor. */
export function placeGreatRoom(d: DungeonBuilder, ground: Ground, [x, z]: Spot, room: GreatRoom): void {
  const y = d.floorAt(ground, x, z);
  d.stage.within([x, y, z], 0, () => {
    d.stage.model(d.store.named(`great room ${d.theme.code}`, room.draw), [0, 0, 0]);
    for (const [name, ...at] of room.lamps) d.stage.lamp(name, at);
    for (const [name, ...at] of room.things) d.stage.flat('decor', name, at);
    if (room.glow) d.stage.light(...room.glow);
  });
}
