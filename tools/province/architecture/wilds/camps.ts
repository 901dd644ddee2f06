/**
 * Camps of bandits, hermits and sailors, by the model numbers that layouts use. Layouts position most objects by their
 * centre, so these are drawn around it.
 */

import type { Vec3 } from '../../../../src/core/units';
import type { Surface } from '../../catalogue';
import { FURNITURE, type Furniture } from '../interiors/furniture';
import type { MeshBuilder } from '../kit/mesh';
import { drawGabledRoof } from '../kit/roofs';
import { drawBox, drawColumn } from '../kit/shapes';
import { drawTent, SCENERY, type Scenery } from '../town/scenery';
import { drawBoat, drawCog } from '../town/ships';

export type Draw = (b: MeshBuilder) => void;

/** A box around its centre. */
export function block(surface: Surface, width: number, height: number, depth: number, top?: Surface): Draw {
  const [x, y, z] = [width / 2, height / 2, depth / 2];
  return (b) => drawBox(b, surface, [-x, -y, -z], [x, y, z], top ? { top } : {});
}

/** Moves a model down by `by`, for layouts that position it by a point above its base. */
export function sunk(by: number, draw: Draw): Draw {
  return (b) => b.within([0, -by, 0], 0, () => draw(b));
}
const furniture = (name: Furniture, middle: number) => sunk(middle, FURNITURE[name]);
const scenery = (name: Scenery, middle = 0) => sunk(middle, SCENERY[name]);

function barrel(height: number): Draw {
  return (b) => {
    const half = height / 2;
    drawColumn(b, 'woodDark', [0, 0], -half, 0, height * 0.3, {
      topRadius: height * 0.38,
      sides: 9,
      footed: true,
    });
    drawColumn(b, 'woodDark', [0, 0], 0, half, height * 0.38, {
      topRadius: height * 0.3,
      sides: 9,
      capped: true,
    });
    for (const y of [-0.28, 0.24]) {
      drawColumn(b, 'rustyIron', [0, 0], y * height, (y + 0.05) * height, height * 0.375, {
        sides: 9,
        capped: true,
        footed: true,
      });
    }
  };
}

/** A platform on posts. `floor` is relative to the layout's position. */
function lookout(
  floor: number,
  foot: number,
  x: readonly [number, number],
  z: readonly [number, number],
): Draw {
  return (b) => {
    drawBox(b, 'boards', [x[0], floor - 0.14, z[0]], [x[1], floor, z[1]], { top: 'floorBoards' });
    for (const px of x) {
      for (const pz of z) {
        drawBox(b, 'logs', [px - 0.12, foot, pz - 0.12], [px + 0.12, floor + 0.95, pz + 0.12], {
          hidden: ['bottom'],
        });
      }
    }
    for (const pz of z)
      drawBox(b, 'woodLight', [x[0], floor + 0.8, pz - 0.05], [x[1], floor + 0.9, pz + 0.05]);
  };
}

/**
 * The tower in the middle of a fort: a stone shaft with a wooden platform at 13 m, and a ladder in the west. `front` is
 * the southern wall of the shaft.
 */
function keepTower(west: number, east: number, south: number, north: number, front = -3.4): Draw {
  const floor = 12.95;
  return (b) => {
    drawBox(b, 'castleStone', [-3.4, -0.6, front], [3.4, floor - 0.5, 3.4], { hidden: ['bottom'] });
    drawBox(b, 'logs', [west, floor - 0.5, south], [east, floor - 0.14, north], { hidden: [] });
    drawBox(b, 'boards', [west, floor - 0.14, south], [east, floor, north], { top: 'floorBoards' });
    const rail = (min: Vec3, max: Vec3) => drawBox(b, 'logs', min, max, { hidden: ['bottom'] });
    rail([west, floor, south], [east, floor + 1, south + 0.25]);
    rail([west, floor, north - 0.25], [east, floor + 1, north]);
    rail([east - 0.25, floor, south], [east, floor + 1, north]);
    // The western rail has a gap for the ladder.
    rail([west, floor, south], [west + 0.25, floor + 1, -3.6]);
    rail([west, floor, 2.9], [west + 0.25, floor + 1, north]);
  };
}

function ladder(b: MeshBuilder): void {
  for (const x of [-0.34, 0.34]) drawBox(b, 'woodLight', [x - 0.05, -1.55, -0.05], [x + 0.05, 1.55, 0.05]);
  for (let y = -1.3; y < 1.5; y += 0.37) drawBox(b, 'woodLight', [-0.32, y, -0.035], [0.32, y + 0.06, 0.035]);
}

/** The wall above a gateway, with the opening below it. */
function gate(b: MeshBuilder): void {
  drawBox(b, 'logs', [-2.15, -3.4, -0.16], [-1.15, 3.4, 0.16]);
  drawBox(b, 'logs', [1.15, -3.4, -0.16], [2.15, 3.4, 0.16]);
  drawBox(b, 'logs', [-1.15, -1.5, -0.16], [1.15, 3.4, 0.16]);
}

/** Half the width of a hut's doorway, its height, and the thickness of the walls, in metres. */
const [DOORWAY, LINTEL, WALL] = [0.65, 2.05, 0.2] as const;

/** A hut with an open door in the north. `foot` is the height of its floor. */
function hut(width: number, depth: number, foot: number): Draw {
  return (b) => {
    const [x, z] = [width / 2, depth / 2];
    const [low, high] = [foot - 0.4, foot + 2.5];
    const wall = (min: Vec3, max: Vec3) => drawBox(b, 'logs', min, max, { hidden: ['top'] });
    wall([-x, low, -z], [x, high, -z + WALL]);
    for (const side of [-1, 1]) {
      const [west, east] = side < 0 ? [-x, -x + WALL] : [x - WALL, x];
      wall([west, low, -z + WALL], [east, high, z - WALL]);
      wall([side < 0 ? -x : DOORWAY, low, z - WALL], [side < 0 ? -DOORWAY : x, high, z]);
    }
    wall([-DOORWAY, foot + LINTEL, z - WALL], [DOORWAY, high, z]);
    drawBox(b, 'boards', [-x + WALL, low, -z + WALL], [x - WALL, foot + 0.04, z - WALL], {
      top: 'floorBoards',
      hidden: ['bottom'],
    });
    drawBox(b, 'boards', [-x + WALL, high - 0.06, -z + WALL], [x - WALL, high, z - WALL]);
    drawBox(b, 'boards', [DOORWAY, foot + 0.05, z], [DOORWAY + 0.06, foot + LINTEL, z + 2 * DOORWAY]);
    drawGabledRoof(
      b,
      {
        surface: 'thatch',
        x: [-x, x],
        z: [-z, z],
        eaves: foot + 2.5,
        rise: width * 0.36,
        ridge: 'z',
        overhang: 0.45,
      },
      'boards',
    );
  };
}

/** Along the z axis, with the x axis upright. Layouts turn it upside down on one side of a jetty. */
function railing(b: MeshBuilder): void {
  const [height, length, beam] = [3.06, 6.3, 0.22];
  // The deck crosses it a third of its height from either end.
  const [low, high] = [0.95, height - 0.95];
  for (const x of [low, (low + high - beam) / 2, high - beam])
    drawBox(b, 'boards', [x, -0.01, -length], [x + beam, 0.01, length]);
  for (const z of [-length, -length / 3, length / 3, length - beam])
    drawBox(b, 'boards', [0, -0.012, z], [height, 0.012, z + beam]);
}

/** Along the z axis. Layouts let two of them overlap at their ends, which would flicker if both were equally thick. */
function palisade(b: MeshBuilder): void {
  drawBox(b, 'logs', [-3.05, -0.11, -3.05], [3.05, 0.11, 0]);
  drawBox(b, 'logs', [-3.05, -0.09, 0], [3.05, 0.09, 3.05]);
}

/**
 * Part of a quay. Layouts let these parts, and those of a jetty, overlap at their edges. Their upper sides slope by some
 * centimetres: at equal heights they would flicker.
 */
function quayDeck(b: MeshBuilder): void {
  const [x, top, z] = [6.4, 0.22, 1.57];
  drawBox(b, 'boards', [-x, -0.3, -z], [x, top, z], { hidden: ['top'] });
  b.face('floorBoards', [
    [-x, top, -z],
    [x, top - 0.01, -z],
    [x, top - 0.03, z],
    [-x, top - 0.02, z],
  ]);
}

/** Layouts rotate it so that its z axis points down. Each piece of a jetty begins where the last one ends. */
function jettyDeck(b: MeshBuilder): void {
  const [x, y, top, bottom] = [0.86, 1.51, 0.02, 0.055];
  const side = (z: number): Vec3[] => [
    [-x, 0, z],
    [x, 0, z + 0.0015],
    [x, y, z + 0.0045],
    [-x, y, z + 0.003],
  ];
  drawBox(b, 'boards', [-x, 0, top], [x, y, bottom], { hidden: ['north', 'south'] });
  b.face('boards', side(top));
  b.face('boards', side(bottom).reverse());
}

/** A log with pointed stakes, against horses. It lies along the z axis; the layout tilts it by 30 degrees around it. */
function barricade(b: MeshBuilder): void {
  const [sin, cos] = [0.5, Math.sqrt(0.75)];
  const at = (aside: number, up: number, z: number): Vec3 => [
    up * sin - aside * cos,
    up * cos + aside * sin,
    z,
  ];
  const [x, y] = at(0, 0.45, 0);
  drawBox(b, 'logs', [x - 0.14, y - 0.14, -1.6], [x + 0.14, y + 0.14, 1.6]);
  for (let z = -1.4; z < 1.5; z += 0.35) {
    const lean = Math.round(z / 0.35) % 2 === 0 ? 1 : -1;
    const foot = at(lean * 0.75, -0.3, z);
    const tip = at(-lean * 0.8, 1.2, z);
    const side = at(lean * 0.75, -0.3, z + 0.06);
    b.face('woodLight', [foot, side, tip]);
    b.face('woodLight', [side, foot, tip]);
  }
}

/** A round table top with the rest of its leg. It lies on both, tilted. */
function brokenTable(b: MeshBuilder): void {
  drawColumn(b, 'woodDark', [0, 0], -0.08, 0.08, 0.62, { sides: 12, capped: true, footed: true });
  drawColumn(b, 'woodDark', [0, 0], -0.32, -0.08, 0.12, { sides: 6, footed: true });
}

function blade(length: number, surface: Surface): Draw {
  return (b) => {
    drawBox(b, surface, [-0.04, -0.02, -length / 2], [0.04, 0.02, length / 4]);
    drawBox(b, 'leather', [-0.03, -0.03, length / 4], [0.03, 0.03, length / 2]);
    drawBox(b, 'bronze', [-0.16, -0.03, length / 4 - 0.03], [0.16, 0.03, length / 4 + 0.03]);
  };
}

export const CAMPS: readonly (readonly [id: number, draw: Draw])[] = [
  // Towers, walls and gates
  [852, keepTower(-5.9, 5.9, -5.9, 5.9)],
  // Layouts lean a wall of logs against its front.
  [853, keepTower(-5, 5.9, -5.2, 7.6, -4.8)],
  [41227, (b) => drawColumn(b, 'logs', [0, 0], -1.4, 5.6, 0.9, { sides: 8, capped: true })],
  [41400, (b) => drawBox(b, 'logs', [-1.2, -0.28, -0.28], [9.6, 0.28, 0.28])],
  [41409, ladder],
  [43001, block('logs', 1, 1.84, 0.05)],
  [60706, gate],
  [62112, barricade],
  [62310, sunk(1.89, (b) => b.within([0, 3.4, 0], 0, () => gate(b)))],
  [74019, palisade],
  [6804, railing],
  [58055, block('logs', 4.2, 1.5, 0.3)],
  [448, hut(5.2, 6.4, 0)],
  [450, hut(4.4, 5.2, 0)],
  [43502, lookout(0.36, -2.7, [-1.6, 1.6], [1.4, 4.6])],
  // Lookout platform on a trunk along the x axis. `WOX_BanditCamp_09` tilts it, so the trunk must reach the ground.
  [
    41738,
    (b) => {
      drawBox(b, 'boards', [-0.95, -1.5, -1.5], [-0.81, 1.5, 1.5]);
      drawBox(b, 'logs', [-10, -0.3, -0.3], [-0.95, 0.3, 0.3]);
    },
  ],
  // Tents and beds
  [41734, scenery('tent')],
  [41735, (b) => drawTent(b, 1.1)],
  [41609, scenery('tent', 0.7)],
  [41606, furniture('bedPoor', 0.5)],
  [41608, furniture('bedPoor', 0.5)],
  [41212, furniture('bedPoor', 0.02)],
  [41209, (b) => drawBox(b, 'leather', [-0.5, -0.03, -1], [0.5, 0.05, 1])],
  [60113, (b) => drawBox(b, 'leather', [-0.5, -0.15, -1], [0.5, -0.03, 1])],
  [60201, (b) => drawBox(b, 'clothGreen', [-0.5, -0.15, -1], [0.5, -0.03, 1])],
  // Seats, tables, boxes
  [41106, block('logs', 1.8, 0.56, 0.45)],
  [41100, barrel(0.9)],
  [41130, furniture('tableSmall', 0.42)],
  [41122, furniture('tableSquare', 0.7)],
  [41001, furniture('stool', 0.1)],
  [41002, furniture('chair', 0.32)],
  [41005, furniture('shelfGoods', 0.88)],
  [41607, furniture('bookshelf', 1.05)],
  [41403, furniture('wineRack', 1.6)],
  [41700, barrel(1.1)],
  [41818, block('woodLight', 0.75, 0.64, 0.6, 'boards')],
  [41825, barrel(1)],
  [41832, block('boards', 1.22, 1.22, 1.22)],
  [41833, block('boards', 2.08, 2.08, 2.08)],
  [41313, (b) => b.within([0, 0, 1.3], 0, () => SCENERY.trough(b))],
  [41504, scenery('cart', 0.8)],
  [41325, scenery('cart', 0.8)],
  [41241, brokenTable],
  [99800, blade(0.7, 'iron')],
  [74224, blade(1.2, 'iron')],
  [74225, blade(0.8, 'rustyIron')],
  [74212, block('clothRed', 9, 6, 9)],
  // The waterside
  [58041, quayDeck],
  [61027, jettyDeck],
  [123, hut(9, 8, -0.55)],
  [322, hut(5, 6, -0.56)],
  [909, (b) => b.within([0, 4.8, 0], 0, () => drawCog(b, true))],
  [910, (b) => b.within([0, 1.3, 0], 0, () => drawBoat(b))],
  [
    43307,
    sunk(0.95, (b) => drawColumn(b, 'rustyIron', [0, 0], 0, 1.1, 0.3, { topRadius: 0.42, capped: true })),
  ],
  [74009, (b) => drawBox(b, 'logs', [-0.12, -5, -0.12], [0.12, 0.6, 3.2])],
];
