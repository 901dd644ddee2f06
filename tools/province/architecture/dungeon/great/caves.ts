/** Great caves: each theme of caves has one. */

import { drawBox, drawColumn, drawCone } from '../../kit/shapes';
import { daylightAt, firelightAt, type GreatRoom, ring } from './greatRoom';

const windingShaft: GreatRoom = {
  half: [8, 8],
  height: 7,
  draw: (b) => {
    drawBox(b, 'beam', [-2, 0, -2], [2, 0.4, 2], { hidden: ['bottom'] });
    // A dark sheet one centimetre above the frame stands for the shaft, so the floor needs no
    // hole. It is 0.5 m narrower on every side, which leaves the beams as a rim.
    drawBox(b, 'darkness', [-1.5, 0.4, -1.5], [1.5, 0.41, 1.5], { hidden: ['bottom'] });
    for (const x of [-2, 1.7])
      for (const z of [-2, 1.7]) drawBox(b, 'beam', [x, 0.4, z], [x + 0.3, 4.6, z + 0.3]);
    for (const z of [-2, 1.7]) drawBox(b, 'beam', [-2.2, 4.6, z], [2.2, 4.9, z + 0.3]);
    // The wheel over the shaft, and the bucket that hangs from it.
    for (const x of [-2, 1.7]) drawBox(b, 'beam', [x, 3.64, -1.7], [x + 0.3, 3.94, 1.7]);
    drawBox(b, 'iron', [-2, 3.94, -0.06], [2, 4.06, 0.06]);
    // Twelve blocks around the axle at y 4 make the rim: step 0 is at z 1.2 and step 3 at the top,
    // y 5.2. The blocks do not turn with the angle, but at 0.6 m wide they still touch their
    // neighbours. Fewer steps or a larger radius would open gaps.
    for (let step = 0; step < 12; step++) {
      const angle = (step / 12) * 2 * Math.PI;
      const [y, z] = [4 + Math.sin(angle) * 1.2, Math.cos(angle) * 1.2];
      drawBox(b, 'woodDark', [-0.1, y - 0.3, z - 0.3], [0.1, y + 0.3, z + 0.3]);
    }
    drawBox(b, 'woodDark', [-0.07, 2.8, -0.08], [0.07, 5.2, 0.08]);
    drawBox(b, 'woodDark', [-0.06, 3.92, -1.2], [0.06, 4.08, 1.2]);
    // The rope hangs from the south edge of the wheel and ends at 1.7, the top of the bucket, so
    // the two must move together.
    drawBox(b, 'rope', [-0.04, 1.7, -1.2], [0.04, 4, -1.12]);
    drawBox(b, 'rustyIron', [-0.7, 0.9, -1.5], [0.7, 1.7, -0.6], { top: 'mineWall' });
    for (const side of [-0.45, 0.4])
      drawBox(b, 'rustyIron', [side, 0, -7], [side + 0.06, 0.08, -2], { hidden: ['bottom'] });
  },
  glow: [[0, 4, -4], 14, [1, 0.8, 0.5]],
  lamps: [
    ['lantern', -1.85, 2.6, -2.2],
    ['lantern', 1.85, 2.6, -2.2],
    ['lantern', 0, 4.95, 1.8],
  ],
  things: [
    ['wheelbarrow', 3.6, 0, -3],
    ['woodpile', -4.2, 0, 3.4],
    ['crate', 4.2, 0, 3],
  ],
};

const toadstoolLake: GreatRoom = {
  half: [9, 9],
  floor: -2.6,
  height: 8,
  draw: (b) => {
    for (const [x, z, tall, wide] of [
      [0, 0, 5.4, 2.4],
      [2.8, 2.2, 3.8, 1.5],
      [-2.6, 2.8, 4.4, 1.7],
      [-3, -2, 3.2, 1.1],
      [2.4, -2.8, 3.6, 1.2],
    ] as const) {
      drawColumn(b, 'clothWhite', [x, z], -0.4, tall, wide * 0.24, { sides: 9, topRadius: wide * 0.16 });
      // The cap starts 0.1 below the end of the stem, so that no gap shows, and is closed below
      // because it is seen from there. The largest goes from 5.3 to 5.976 and narrows from 2.4 to
      // 1.68, where the cone takes over with the same radius and sides.
      drawColumn(b, 'clothRed', [x, z], tall - 0.1, tall + wide * 0.24, wide, {
        sides: 12,
        topRadius: wide * 0.7,
        footed: true,
      });
      drawCone(b, 'clothRed', [x, z], tall + wide * 0.24, tall + wide * 0.5, wide * 0.7, 12);
    }
  },
  lamps: [
    ['magicOrb', 1, 2.4, -1],
    ['magicOrb', -2.4, 2.2, 1.6],
    ['magicOrb', 3, 2.2, 3],
  ],
  things: [],
};

const highRoost: GreatRoom = {
  half: [8.4, 8.4],
  height: 10,
  draw: (b) => {
    // Pillars of rock with a nest on each, out of reach.
    for (const [x, z, tall, wide] of [
      [0, 1, 2.6, 2],
      [-3.6, -2, 4, 1.3],
      [3.8, -1.4, 5, 1.4],
      [-3, 4, 6, 1.3],
    ] as const) {
      drawColumn(b, 'strataRock', [x, z], -0.4, tall, wide, {
        sides: 9,
        topRadius: wide * 0.7,
        capped: true,
      });
      b.within([x, tall, z], 0, () => {
        // Heights count from the top of the rock here. The ring's radius is 0.8 of the width and
        // the rock's top only 0.7, so the nest juts out over the edge and hides it from below.
        ring(b, 11, wide * 0.8, (index) =>
          drawBox(
            b,
            index % 2 ? 'woodBark' : 'straw',
            [-0.5, -0.1, -0.16],
            [0.5, 0.4 + (index % 3) * 0.1, 0.2],
          ),
        );
      });
    }
    // A bright disc just under the roof stands for an opening. Its underside is what players see,
    // and the glow is on the same axis, so move both together.
    drawColumn(b, 'daylight', [0, 1], 9, 9.1, 1.8, { sides: 9, footed: true });
  },
  glow: daylightAt([0, 6, 1]),
  lamps: [],
  things: [
    ['bonesHeap', 2, 0, -4],
    ['bonesHeap', -1.4, 0, -3.4],
    ['skull', 1.8, 0, 4.6],
    ['hayBale', -5, 0, 1],
  ],
};

const queensWeb: GreatRoom = {
  half: [8.4, 8.4],
  height: 8,
  draw: (b) => {
    // Webs from wall to wall, visible from both sides.
    for (const [x, z, turn, wide] of [
      [0, 3.4, 0.2, 5],
      [-3.4, 0, 1.2, 4],
      [3.4, 0.6, -1.1, 4],
    ] as const)
      for (const back of [0, Math.PI])
        b.within([x, 2.3, z], turn + back, () =>
          b.picture(
            'web',
            [
              [-wide, 0, -0.01],
              [wide, 0, -0.01],
              [wide, 5, -0.01],
              [-wide, 5, -0.01],
            ],
            3,
            2,
          ),
        );
    for (const [x, z, low, size] of [
      [0, 0, 0, 1.1],
      [-1.8, 1.2, 0, 0.7],
      [1.9, 1, 0, 0.8],
      [0.6, -1.8, 0, 0.6],
      [-1.4, -1.4, 2.6, 0.5],
      [2.4, -1.2, 2.9, 0.45],
    ] as const) {
      // Each bundle is two columns that meet at their widest, with equal radius and sides. With
      // size 1.1 on the floor, it widens up to y 1.1 and then narrows to 0.33 at y 2.42.
      drawColumn(b, 'clothWhite', [x, z], low - 0.1, low + size, size * 0.6, {
        sides: 9,
        topRadius: size,
        footed: true,
      });
      drawColumn(b, 'clothWhite', [x, z], low + size, low + size * 2.2, size, {
        sides: 9,
        topRadius: size * 0.3,
        capped: true,
      });
      // Only the bundles with a raised foot hang. The rope ends at 8, the height of this room, so
      // it must change with that height.
      if (low > 0) drawBox(b, 'rope', [x - 0.02, low + size * 2.2, z - 0.02], [x + 0.02, 8, z + 0.02]);
    }
  },
  lamps: [
    ['magicOrb', 0, 2.4, -0.6],
    ['magicOrb', -4, 0.4, -3],
  ],
  things: [
    ['skeletonChained', 4.4, 0.4, 3],
    ['bonesHeap', -3.8, 0, 2.6],
  ],
};

const giantsKitchen: GreatRoom = {
  half: [9, 9],
  height: 8,
  draw: (b) => {
    // A giant's table, high enough to walk under.
    drawBox(b, 'woodDark', [-3.4, 2.7, -1], [1.6, 3, 2.4]);
    for (const x of [-3.2, 1])
      for (const z of [-0.8, 1.8]) drawBox(b, 'woodBark', [x, -0.3, z], [x + 0.4, 2.7, z + 0.4]);
    drawColumn(b, 'bronze', [-2, 0.6], 3, 4.2, 0.5, { sides: 10, capped: true });
    drawColumn(b, 'clothWhite', [0, 0.8], 3, 3.14, 0.9, { sides: 12, capped: true });
    drawBox(b, 'leather', [-0.5, 3.14, 0.4], [0.5, 3.6, 1.2]);
    // A giant's stool and pot.
    drawBox(b, 'woodBark', [-2, 1.5, -4], [0, 1.8, -2.2]);
    for (const x of [-1.9, -0.4])
      for (const z of [-3.9, -2.6]) drawBox(b, 'woodBark', [x, -0.3, z], [x + 0.3, 1.5, z + 0.3]);
    b.within([4.6, 0, 2.4], 0, () =>
      ring(b, 3, 0.95, () => drawBox(b, 'strataRock', [-0.2, -0.3, -0.2], [0.2, 0.6, 0.2])),
    );
    // The pot's bottom at 0.5 is a little below the tops of the three stones at 0.6, so it looks
    // held by them. It is closed below because the campfire leaves its underside in view.
    drawColumn(b, 'iron', [4.6, 2.4], 0.5, 2.3, 1.1, {
      sides: 12,
      topRadius: 1.5,
      capped: true,
      footed: true,
    });
    drawColumn(b, 'slime', [4.6, 2.4], 2.3, 2.32, 1.3, { sides: 12, capped: true });
  },
  glow: firelightAt([3, 5, -1]),
  lamps: [
    ['campfire', 4.6, 0, 2.4],
    ['campfire', 4, 0, 1.7],
    ['candelabra', -0.8, 3, 1.8],
  ],
  things: [
    ['bonesHeap', -4.8, 0, 0],
    ['hangingMeat', -0.8, 2, 0.6],
    ['barrel', 4.6, 0, -3],
    ['barrel', 3.8, 0, -3.4],
  ],
};

const dragonsBed: GreatRoom = {
  half: [9.4, 9.4],
  height: 9,
  draw: (b) => {
    // The base is 0.4 below the floor, so the heap meets the floor about 3.6 m from its middle and
    // not at the full 4.4. The same holds for the smaller heaps.
    drawCone(b, 'gold', [0, 1], -0.4, 1.9, 4.4, 14);
    drawCone(b, 'gold', [-2.8, -1.6], -0.4, 0.9, 2, 10);
    drawCone(b, 'gold', [3, -1], -0.4, 1.1, 2.2, 10);
    // A skull on top.
    b.within([0, 1.5, 0.8], 0.4, () => {
      drawBox(b, 'bones', [-0.8, 0, -0.8], [0.8, 1.2, 0.9]);
      drawBox(b, 'bones', [-0.5, 0, -2.4], [0.5, 0.7, -0.8]);
      for (const side of [-1, 1]) {
        drawBox(b, 'darkness', [side * 0.45 - 0.2, 0.6, -0.81], [side * 0.45 + 0.2, 0.95, -0.8], {
          hidden: ['north'],
        });
        // The horns point backwards, and the sign of the side turns each one outwards.
        b.within([side * 0.7, 1.1, 0.6], side * 0.4, () =>
          drawBox(b, 'bones', [-0.12, 0, 0], [0.12, 0.24, 1.9]),
        );
      }
    });
    // Open chests, overfull.
    for (const [x, z] of [
      [-3, 2.4],
      [2.6, 2.8],
      [-1.6, -2.6],
    ] as const)
      b.within([x, 0.5, z], x, () =>
        drawBox(b, 'woodDark', [-0.5, -0.5, -0.3], [0.5, 0.2, 0.3], { top: 'gold' }),
      );
  },
  glow: [[0, 6, -2.5], 20, [1, 0.72, 0.36]],
  lamps: [
    ['campfire', -5.4, 0, 3],
    ['campfire', 5.2, 0, 3],
    ['brazier', 4.4, 0, -4.4],
  ],
  things: [
    ['armourStand', -4.8, 0, -3.4],
    ['skull', 3.4, 0, -4.6],
    ['bonesHeap', -5.6, 0, 0],
  ],
};

const lakeOfFire: GreatRoom = {
  half: [9.4, 9.4],
  height: 8,
  draw: (b) => {
    drawColumn(b, 'basaltWall', [0, 0.6], -0.4, 0.5, 4.4, { sides: 18, topRadius: 4.2, capped: true });
    // The lava is a thin disc on the closed top of the basin. Its radius of 3.9 against 4.2 leaves
    // a rim of basalt. The columns below start at 0.3, under this surface, so that they seem to
    // rise from it.
    drawColumn(b, 'lava', [0, 0.6], 0.5, 0.52, 3.9, { sides: 18, capped: true });
    for (const [x, z, tall] of [
      [0, 0.6, 4.6],
      [-1.6, 2, 2.8],
      [1.5, -0.6, 3.4],
      [1.2, 2.4, 2],
      [-1.4, -1, 1.6],
    ] as const)
      drawColumn(b, 'basaltWall', [x, z], 0.3, tall, 0.62, { sides: 6, capped: true });
    drawColumn(b, 'lava', [0, 0.6], 4.6, 4.62, 0.5, { sides: 6, capped: true });
  },
  glow: [[0, 3.6, -3.4], 20, [1, 0.4, 0.15]],
  lamps: [
    ['lavaGlow', 0, 0.6, -2.6],
    ['lavaGlow', -2.8, 0.6, 1],
    ['lavaGlow', 2.8, 0.6, 2],
    ['lavaGlow', 0, 4.7, 0.6],
  ],
  things: [],
};

const broodHall: GreatRoom = {
  half: [9, 9],
  height: 7,
  draw: (b) => {
    // Hexagonal honeycomb cells of several heights.
    for (let column = -2; column <= 2; column++)
      for (let row = -1; row <= 1; row++) {
        // Odd columns shift by half a row, 0.76, so that the cells interlock. The remainder of -1
        // is -1, which also counts as true, so the columns left of the middle shift as well.
        const [x, z] = [column * 1.32, row * 1.52 + (column % 2 ? 0.76 : 0)];
        // The 20 keeps the sum positive, since a remainder takes the sign of its left side. The
        // lowest sum is -10 - 3 + 20 = 7, which gives 3 and a height of 2.35. The four heights are
        // 0.7, 1.25, 1.8 and 2.35.
        const tall = 0.7 + ((column * 5 + row * 3 + 20) % 4) * 0.55;
        drawColumn(b, 'hive', [x, z], -0.4, tall, 0.86, { sides: 6, capped: true });
        const closed = (column + row) % 2 === 0;
        // A closed cell gets a lid that bulges by 0.34, and an open one a dark sheet of one
        // centimetre that looks like a hole.
        drawColumn(b, closed ? 'clothGreen' : 'darkness', [x, z], tall, tall + (closed ? 0.34 : 0.01), 0.6, {
          sides: 6,
          topRadius: closed ? 0.2 : 0.6,
          capped: true,
        });
      }
    // This mass hangs down to 1.4 and runs a metre past the room's height of 7, so that the roof
    // hides its upper end.
    drawColumn(b, 'hive', [0, 0.3], 1.4, 8, 0.5, { sides: 6, topRadius: 1.4 });
  },
  glow: [[0, 4.6, -4], 16, [0.85, 0.95, 0.4]],
  lamps: [
    ['magicOrb', -1.4, 2.6, -2.4],
    ['magicOrb', 2.6, 2.6, 2],
  ],
  things: [
    ['bonesHeap', 4.4, 0, -2.6],
    ['bonesHeap', -4.8, 0, 2],
    ['skull', -4, 0, -3.4],
  ],
};

/** By the theme's four-letter code. */
export const GREAT_CAVES: Readonly<Record<string, GreatRoom>> = {
  MINE: windingShaft,
  CAVE: toadstoolLake,
  HARP: highRoost,
  SPID: queensWeb,
  GIAN: giantsKitchen,
  DRAG: dragonsBed,
  VOLC: lakeOfFire,
  SCOR: broodHall,
};
