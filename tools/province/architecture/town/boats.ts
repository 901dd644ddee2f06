/** Boats that players can sail: hulls, and separate models for sails, oars and other moving parts. */

import type { Vec3 } from '../../../../src/core/units';
import { HULLS } from '../../../../src/life/sea/hulls';
import type { Surface } from '../../catalogue';
import type { MeshBuilder } from '../kit/mesh';
import { drawBox, drawColumn } from '../kit/shapes';
import type { ModelStore } from '../stage';
import {
  COG,
  drawCabinDoor,
  drawCogSail,
  drawCogSpar,
  drawHull,
  drawSail,
  drawShipHull,
  drawThwart,
  drawWheel,
  drawWheelPost,
  type Hull,
} from './ships';

interface Drawn {
  hull(b: MeshBuilder): void;
  /** Origin: the middle of the yard. The same holds for `spar`. */
  sail?(b: MeshBuilder, set: boolean): void;
  spar?(b: MeshBuilder): void;
  /** Origin: its post, or the wheel's hub. */
  rudder?(b: MeshBuilder): void;
  door?(b: MeshBuilder): void;
  /** Origin: the point where it rests on the rail. The blade is in the east. */
  oar?(b: MeshBuilder): void;
}

/** The floors are above the waterline, or the sea would be visible inside. */
const ROWBOAT: Hull = { length: 5.2, beam: 0.95, deck: 0.16, draught: 0.4, rail: 0.42 };
const LARGE_BOAT: Hull = { length: 9.2, beam: 1.5, deck: 0.42, draught: 0.7, rail: 0.5 };
const GALLEY: Hull = { length: 36, beam: 4.2, deck: 2, draught: 2.3, rail: 0.95, gap: 4 };
const CARRACK: Hull = { length: 32, beam: 5, deck: 2.1, draught: 3, rail: 1.1, gap: 4 };

/** Length along the stay in metres, and the position of the loose corner: height, and distance from the stay. */
const HEADSAIL = { long: 8, clew: [3.2, 3.6], belly: 0.75, strips: 4 } as const;

/** Origin: the stay that it rotates around. The loose corner is astern. Visible from both sides. */
function drawHeadsail(b: MeshBuilder): void {
  const { long, clew, belly, strips } = HEADSAIL;
  const point = (up: number, out: number): Vec3 => {
    const high = (up / strips) * long;
    const leech = [clew[0] + (long - clew[0]) * (up / strips), -clew[1] * (1 - up / strips)] as const;
    const share = out / strips;
    const full = Math.sin(share * Math.PI) * Math.sin(((up + 0.6) / (strips + 0.6)) * Math.PI) * belly;
    return [full, high + (leech[0] - high) * share, leech[1] * share];
  };
  for (let up = 0; up < strips; up++) {
    for (let out = 0; out < strips; out++) {
      const face: Vec3[] = [point(up, out), point(up, out + 1), point(up + 1, out + 1), point(up + 1, out)];
      b.face('sailcloth', face);
      b.face('sailcloth', face.reverse());
    }
  }
}

/** The rudder's blade, and the tiller. */
function drawRudder(b: MeshBuilder, { deck, rail, draught }: Hull): void {
  const top = deck + rail + 0.35;
  drawBox(b, 'woodDark', [-0.04, -draught * 0.8, -0.42], [0.04, top, -0.12]);
  drawBox(b, 'woodLight', [-0.035, top - 0.1, -0.2], [0.035, top - 0.03, 0.95]);
}

/** A small gun on each rail. */
function drawSwivels(b: MeshBuilder, { beam, deck, rail, length }: Hull): void {
  const [top, z] = [deck + rail, length * 0.1];
  for (const side of [-1, 1]) {
    const [inner, outer] = [side * (beam - 0.5), side * (beam + 0.3)];
    drawBox(b, 'woodDark', [side * beam - 0.05, top, z - 0.05], [side * beam + 0.05, top + 0.2, z + 0.05]);
    drawBox(
      b,
      'iron',
      [Math.min(inner, outer), top + 0.2, z - 0.07],
      [Math.max(inner, outer), top + 0.34, z + 0.07],
    );
  }
}

function drawOar(b: MeshBuilder, inboard: number, length: number): void {
  drawBox(b, 'woodLight', [-inboard, -0.03, -0.03], [length - 0.6, 0.03, 0.03]);
  drawBox(b, 'woodLight', [length - 0.6, -0.09, -0.02], [length, 0.09, 0.02]);
}

const rope = (b: MeshBuilder, from: Vec3, to: Vec3): void => {
  const strand: Vec3[] = [from, [from[0], from[1], from[2] + 0.035], [to[0], to[1], to[2] + 0.035], to];
  b.face('rope', strand);
  b.face('rope', strand.reverse());
};

const ship = (hull: Hull, planks: Surface, masts: readonly number[], guns: number): Drawn => ({
  hull: (b) => drawShipHull(b, hull, planks, masts, guns),
  spar: drawCogSpar,
  sail: drawCogSail,
  rudder: drawWheel,
  door: drawCabinDoor,
});

/** By the names in the table of boats. */
const DRAWN: Readonly<Record<string, Drawn>> = {
  Rowboat: {
    hull: (b) => {
      drawHull(b, ROWBOAT, 'woodLight');
      for (const z of [-1.75, -0.35, 1.05]) drawThwart(b, ROWBOAT, 0.46, z);
    },
    oar: (b) => drawOar(b, 0.75, 1.9),
  },
  'Large Boat': {
    hull: (b) => {
      drawHull(b, LARGE_BOAT, 'boards');
      drawSwivels(b, LARGE_BOAT);
      drawThwart(b, LARGE_BOAT, 0.8, -1.9);
      drawThwart(b, LARGE_BOAT, 0.8, 2.6);
      drawColumn(b, 'woodLight', [0, 0.9], 0.42, 7.6, 0.1, { topRadius: 0.05, sides: 6 });
      for (const side of [-1.42, 1.42]) {
        for (const z of [0.3, 0.9]) rope(b, [side, 0.95, z], [0, 7.1, 0.9]);
      }
      rope(b, [0, 1.3, 4.5], [0, 7.2, 0.95]);
    },
    spar: (b) => drawBox(b, 'woodDark', [-2.35, -0.06, 0.08], [2.35, 0.06, 0.2]),
    sail: (b, set) => {
      if (set) drawSail(b, 2.2, -4.2, -0.04, 0.12);
      else drawBox(b, 'sailcloth', [-2.2, -0.36, 0.02], [2.2, -0.06, 0.28]);
    },
    rudder: (b) => drawRudder(b, LARGE_BOAT),
  },
  'Small Ship': ship(COG, 'logs', [1], 4),
  'Large Galley': ship(GALLEY, 'woodDark', [7.5, -3], 6),
  Carrack: ship(CARRACK, 'boards', [9, -1], 9),
};

export function addBoatModels(store: ModelStore): void {
  for (const { name, model, sail, furled, headsail, spar, oar, rudder, door, steers, helm } of HULLS) {
    const drawn = DRAWN[name];
    if (!drawn) throw new Error(`[province] nobody has drawn a ${name}`);
    // Several ships use the same sails, so each model is only drawn once.
    const part = (id: number | null, draw: (b: MeshBuilder) => void) =>
      id !== null && store.named(`boat ${id}`, draw, id);
    part(model, (b) => {
      drawn.hull(b);
      if (steers && drawn.rudder === drawWheel) drawWheelPost(b, steers, helm[1]);
    });
    part(sail, (b) => drawn.sail?.(b, true));
    part(furled, (b) => drawn.sail?.(b, false));
    part(headsail, drawHeadsail);
    part(spar, (b) => drawn.spar?.(b));
    part(oar, (b) => drawn.oar?.(b));
    part(rudder, (b) => drawn.rudder?.(b));
    part(door, (b) => drawn.door?.(b));
  }
}
