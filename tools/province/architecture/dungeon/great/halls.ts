/** Great halls: each theme of built dungeons has one. */

import { drawBox, drawColumn, drawCone } from '../../kit/shapes';
import { bothSides, dais, daylightAt, type GreatRoom, ring } from './greatRoom';

const kingsTomb: GreatRoom = {
  half: [7, 7.6],
  height: 4.8,
  draw: (b) => {
    // Three steps of 0.18 end at 0.54, where the tomb begins. Another number of steps would bury
    // the tomb or leave it in the air, with all that lies on it.
    dais(b, 'ashlar', 2.9, 3.3, 3);
    drawBox(b, 'marble', [-1, 0.54, -1.7], [1, 1.5, 1.7], { hidden: ['bottom'] });
    drawBox(b, 'gold', [-1.1, 1.5, -1.8], [1.1, 1.66, 1.8]);
    // The king's effigy with a sword.
    drawBox(b, 'marble', [-0.4, 1.66, -1.1], [0.4, 1.98, 0.9], { hidden: ['bottom'] });
    // The head lies to the north, so the effigy's feet point to the entrance.
    drawColumn(b, 'marble', [0, 1.2], 1.66, 2, 0.24, { sides: 8, capped: true });
    drawBox(b, 'iron', [-0.05, 1.98, -1], [0.05, 2.03, 0.6], { hidden: ['bottom'] });
    for (const x of [-4.4, 4.4])
      for (const z of [-4.6, 0, 4.6]) {
        drawBox(b, 'cryptWall', [x - 0.8, 0, z - 1], [x + 0.8, 0.9, z + 1], { hidden: ['bottom'] });
        drawBox(b, 'clothWhite', [x - 0.3, 0.9, z - 0.85], [x + 0.3, 1.16, z + 0.85], { hidden: ['bottom'] });
      }
  },
  lamps: [
    ['brazier', -2.4, 0, 4.4],
    ['brazier', 2.4, 0, 4.4],
    ['brazier', -2.4, 0, -4.4],
    ['brazier', 2.4, 0, -4.4],
  ],
  things: [
    ['statueKnight', -1.8, 0, 6.8],
    ['statueKnight', 1.8, 0, 6.8],
    ['urn', -6.2, 0, 6.6],
    ['urn', 6.2, 0, 6.6],
  ],
};

const greatForge: GreatRoom = {
  half: [7.4, 7.4],
  height: 5,
  draw: (b) => {
    // A furnace as high as the room, with lava flowing out.
    drawBox(b, 'brick', [-3.4, 0, 4.6], [-1.2, 3.6, 7.4], { hidden: ['bottom'] });
    drawBox(b, 'brick', [1.2, 0, 4.6], [3.4, 3.6, 7.4], { hidden: ['bottom'] });
    // The lintel joins the two piers and rises to 5.4, past the room's height of 5, so that no gap
    // shows under the ceiling. Its underside is drawn because it is in view from the opening.
    drawBox(b, 'brick', [-3.4, 3.6, 4.6], [3.4, 5.4, 7.4]);
    // The lava begins 0.6 m behind the front of the brick, which gives the mouth of the furnace
    // some depth.
    drawBox(b, 'lava', [-1.2, 0, 5.2], [1.2, 1.1, 7.4], { hidden: ['bottom'] });
    drawBox(b, 'iron', [-0.7, 0, -1.8], [-0.45, 0.42, 5.2], { hidden: ['bottom'] });
    drawBox(b, 'iron', [0.45, 0, -1.8], [0.7, 0.42, 5.2], { hidden: ['bottom'] });
    // The stream lies at 0.3 between walls of 0.42, so the iron edges stand above it. It starts
    // where the lava in the furnace does, at z 5.2.
    drawBox(b, 'lava', [-0.45, 0, -1.6], [0.45, 0.3, 5.2], { hidden: ['bottom'] });
    drawBox(b, 'iron', [-0.7, 0, -2.2], [0.7, 0.5, -1.8], { hidden: ['bottom'] });
    for (const x of [-3.6, 3.6]) {
      drawBox(b, 'woodBark', [x - 0.5, 0, -0.5], [x + 0.5, 0.6, 0.5], { hidden: ['bottom'] });
      drawBox(b, 'iron', [x - 0.6, 0.6, -0.25], [x + 0.6, 0.95, 0.25]);
      // The trough is a solid box with water as its top surface, so it needs no hollow and no
      // separate sheet.
      drawBox(b, 'woodDark', [x - 0.6, 0, -4.4], [x + 0.6, 0.7, -3.2], { hidden: ['bottom'], top: 'water' });
    }
  },
  lamps: [
    ['lavaGlow', 0, 1, 4.9],
    ['lavaGlow', 0, 0.3, 0.5],
  ],
  things: [
    ['weaponRack', -6.6, 0, -2],
    ['weaponRack', -6.6, 0, 1],
    ['weaponRack', 6.6, 0, -2],
    ['armourStand', 6.6, 0, 1],
    ['armourStand', 6.6, 0, 3],
    ['chainsHanging', -4.6, 1.5, 7.15],
    ['chainsHanging', 4.6, 1.5, 7.15],
    ['woodpile', -5.6, 0, 5.6],
  ],
};

const feastHall: GreatRoom = {
  half: [6.6, 8.2],
  height: 4.8,
  draw: (b) => {
    for (const x of [-2.7, 2.7]) {
      // The top of the table is at 0.8, and the food in the list of things uses the same height.
      // Change both together.
      drawBox(b, 'woodDark', [x - 0.6, 0.72, -4.6], [x + 0.6, 0.8, 3.4]);
      for (const z of [-4.2, -0.6, 3])
        drawBox(b, 'woodDark', [x - 0.4, 0, z - 0.1], [x + 0.4, 0.72, z + 0.1], {
          hidden: ['bottom', 'top'],
        });
      // The benches are 1.15 from the middle of the table, which leaves 0.38 m between the edge of
      // the table and the seat.
      for (const side of [-1.15, 1.15])
        drawBox(b, 'woodLight', [x + side - 0.17, 0, -4.4], [x + side + 0.17, 0.45, 3.2], {
          hidden: ['bottom'],
        });
    }
    drawBox(b, 'carpetRed', [-0.8, 0, -6], [0.8, 0.02, 5], { hidden: ['bottom'] });
    // The high table, under banners.
    drawBox(b, 'fieldstone', [-4, 0, 5], [4, 0.18, 8.2], { hidden: ['bottom'] });
    drawBox(b, 'clothRed', [-2.8, 0.18, 5.6], [2.8, 1, 6.5], { hidden: ['bottom'] });
    for (const x of [-3.6, 0, 3.6]) {
      // The banners are just in front of the north wall at 8.2, so their backs are left out.
      drawBox(b, x === 0 ? 'clothBlue' : 'clothRed', [x - 0.7, 2, 8.1], [x + 0.7, 4.4, 8.16], {
        hidden: ['north'],
      });
      drawBox(b, 'gold', [x - 0.85, 4.4, 8.02], [x + 0.85, 4.5, 8.18], { hidden: ['north'] });
    }
  },
  lamps: [
    ['chandelier', 0, 3.94, -2],
    ['chandelier', 0, 3.94, 2.4],
    ['candelabra', -3.4, 0.18, 7.6],
    ['candelabra', 3.4, 0.18, 7.6],
  ],
  things: [
    ['plateOfFood', -2.7, 0.8, -3],
    ['jug', -2.7, 0.8, -1.4],
    ['bread', -2.7, 0.8, 0.6],
    ['goblet', 2.7, 0.8, -3.4],
    ['plateOfFood', 2.7, 0.8, -1],
    ['cheese', 2.7, 0.8, 1.6],
    ['goblet', 0, 1, 6],
    ['armourStand', -6, 0, 6],
    ['armourStand', 6, 0, 6],
  ],
};

const oubliette: GreatRoom = {
  half: [7, 7],
  height: 5.4,
  draw: (b) => {
    // A round pit without a ladder, and cages hanging over it.
    drawColumn(b, 'ashlar', [0, 0], 0, 0.5, 3, { sides: 16, capped: true });
    // The pit is a dark disc on a low stone drum, not a hole in the floor. A radius of 2.5 on a
    // drum of 3 leaves a kerb half a metre wide.
    drawColumn(b, 'darkness', [0, 0], 0.5, 0.51, 2.5, { sides: 16, capped: true });
    ring(b, 3, 1.5, (index) => {
      // Each cage hangs half a metre higher than the one before: 1.1, 1.6 and 2.1. At 1.5 m from
      // the middle and 0.5 in radius, they all stay over the dark disc.
      const low = 1.1 + index * 0.5;
      for (const y of [low, low + 1.7])
        drawColumn(b, 'rustyIron', [0, 0], y, y + 0.1, 0.5, { sides: 8, capped: true, footed: true });
      // This ring is nested in the frame of the outer one, so its seven bars stand around the cage
      // and not around the pit. Their radius of 0.46 keeps them within the plates of 0.5.
      ring(b, 7, 0.46, () => drawBox(b, 'rustyIron', [-0.02, low, -0.02], [0.02, low + 1.7, 0.02]));
      // The chain runs up to 6, past the room's height of 5.4, so that its end is out of sight.
      drawBox(b, 'iron', [-0.03, low + 1.8, -0.03], [0.03, 6, 0.03]);
    });
    // These irons project from the side walls. The skeletons and chains in the list of things use
    // the same z values, so that each hangs below one of them.
    for (const x of [-7, 6.3])
      for (const z of [-4.6, -1.6, 1.6, 4.6]) drawBox(b, 'iron', [x, 2.5, z - 0.3], [x + 0.7, 2.6, z + 0.3]);
  },
  lamps: [
    ['standingTorch', -5.4, 0, 5.4],
    ['standingTorch', 5.4, 0, -5.4],
  ],
  things: [
    ['skeletonChained', -6.4, 0.3, -4.6],
    ['skeletonChained', -6.4, 0.3, 1.6],
    ['skeletonChained', 6.4, 0.3, -1.6],
    ['chainsHanging', 6.4, 0.7, 4.6],
    ['chainsHanging', -6.4, 0.7, -1.6],
    ['bucket', 4, 0, 4.6],
    ['skull', -4.4, 0, 3.6],
  ],
};

const drownedNave: GreatRoom = {
  half: [7, 8],
  floor: -2.2,
  height: 7,
  draw: (b) => {
    for (const x of [-4.2, 4.2])
      for (const z of [-5, -1, 3]) {
        drawBox(b, 'marble', [x - 0.6, 0, z - 0.6], [x + 0.6, 0.4, z + 0.6], { hidden: ['bottom'] });
        // One column, in the north-east, is broken off at 3.4. The others reach the room's full
        // height of 7.
        drawColumn(b, 'marble', [x, z], 0.4, z === 3 && x > 0 ? 3.4 : 7, 0.42, { sides: 12, capped: true });
      }
    drawBox(b, 'marble', [3, 0, -3.6], [3.7, 0.6, 0.2], { hidden: ['bottom'] });
    // An idol on a platform above the water.
    dais(b, 'marble', 3, 2.9, 8);
    // Eight steps of 0.18 end at 1.44, where this base stands. The top step measures only 0.55 by
    // 0.45 from its middle, so the base just fits and there is no room for a ninth step. The
    // candelabra at 1.26 is on the step below.
    drawBox(b, 'gold', [-0.5, 1.44, -0.4], [0.5, 2.4, 0.4], { hidden: ['bottom'] });
    drawColumn(b, 'bronze', [0, 0], 2.4, 4.2, 0.34, { sides: 9, topRadius: 0.22, capped: true });
    drawColumn(b, 'bronze', [0, 0], 4.2, 4.7, 0.24, { sides: 9, topRadius: 0.18, capped: true });
    // The corners are written out for each side so that the smaller x comes first. The arms begin
    // 0.2 from the axis, inside the body, so no gap shows at the shoulder.
    for (const side of [-1, 1])
      drawBox(b, 'bronze', [side < 0 ? -1.2 : 0.2, 3.5, -0.1], [side < 0 ? -0.2 : 1.2, 3.7, 0.1]);
  },
  lamps: [
    ['magicOrb', -4.2, 0.4, 6],
    ['magicOrb', 4.2, 0.4, 6],
    ['candelabra', 0, 1.26, -0.65],
  ],
  things: [
    ['statueGoddess', -5.6, 0, 7.2],
    ['statueGoddess', 5.6, 0, 7.2],
  ],
};

const rootOfAll: GreatRoom = {
  half: [7, 7],
  height: 5.2,
  draw: (b) => {
    // The trunk is three columns whose radii agree where they meet: 1 at y 1.6 and 1.1 at y 3.8.
    // The last runs to 8, well past the room's height of 5.2, so it seems to grow through the
    // ceiling.
    drawColumn(b, 'woodBark', [0, 0], 0, 1.6, 1.9, { sides: 11, topRadius: 1 });
    drawColumn(b, 'woodBark', [0, 0], 1.6, 3.8, 1, { sides: 11, topRadius: 1.1 });
    drawColumn(b, 'woodBark', [0, 0], 3.8, 8, 1.1, { sides: 11, topRadius: 2.8 });
    drawColumn(b, 'slime', [0, -1.5], 0.9, 1.5, 0.3, { sides: 7, topRadius: 0.12 });
    // The roots start 1.4 m from the middle, inside the trunk's foot of 1.9, so their inner ends
    // are hidden. Each runs outwards along its own z axis.
    ring(b, 7, 1.4, (index) => {
      drawBox(b, 'woodBark', [-0.24, 0, 0], [0.24, 0.5, 1.5], { hidden: ['bottom'] });
      // The thin ends reach 3.7, 4 or 4.3 m from the middle in turn. The candle at height 0.26
      // stands on one of the longest, so a change to these sizes can leave it in the air.
      drawBox(b, 'woodBark', [-0.16, 0, 1.5], [0.16, 0.26, 2.3 + (index % 3) * 0.3], { hidden: ['bottom'] });
    });
    ring(b, 13, 5.2, (index) => {
      // The stone left out is the one to the south: (6 + 0.5) / 13 is half a turn. This opens the
      // circle to the entrance. Another count needs another index here.
      if (index !== 6)
        drawBox(b, 'mossyStone', [-0.2, 0, -0.14], [0.2, 0.7 + (index % 4) * 0.2, 0.14], {
          hidden: ['bottom'],
        });
    });
  },
  lamps: [
    ['magicOrb', -1.9, 1.4, -0.6],
    ['magicOrb', 1.7, 2, 0.9],
    ['campfire', -4.8, 0, -5.8],
    ['candle', 2.8, 0.26, -2.4],
    ['candle', -2.8, 0, 2.6],
  ],
  things: [
    ['hangingHerbs', -1, 2.4, -0.8],
    ['hangingHerbs', 0.9, 2.6, -0.9],
    ['mushroomsCave', 3.2, 0, 3.2],
    ['mushroomsCave', -3.4, 0, -2.4],
    ['mushroomsCave', -6, 0, 5.6],
    ['cauldron', 5.8, 0, -5.6],
    ['skull', 0.4, 0, -3.4],
  ],
};

const organLoft: GreatRoom = {
  half: [7.4, 7.8],
  height: 5,
  draw: (b) => {
    // An organ from wall to wall.
    drawBox(b, 'woodDark', [-4.4, 0, 6.4], [4.4, 1.3, 7.8], { hidden: ['bottom'] });
    for (let pipe = -9; pipe <= 9; pipe++) {
      // The absolute cosine gives two dips: the pipes are 4.6 high in the middle and at both ends,
      // and about 2.95 at the fourth and fifth on each side.
      const top = 2.6 + 2 * Math.abs(Math.cos(pipe * 0.35));
      drawColumn(b, 'gold', [pipe * 0.45, 7.2], 1.3, top, 0.18, { sides: 7, capped: true });
    }
    drawBox(b, 'woodDark', [-1.2, 0, 5.6], [1.2, 0.86, 6.4], { hidden: ['bottom'] });
    drawBox(b, 'clothWhite', [-1, 0.86, 5.66], [1, 0.9, 6], { hidden: ['bottom'] });
    drawBox(b, 'clothRed', [-0.6, 0, 4.7], [0.6, 0.5, 5.1], { hidden: ['bottom'] });
    // A table laid for thirteen.
    drawBox(b, 'woodDark', [-0.75, 0.7, -4.4], [0.75, 0.78, 2.6]);
    // The cloth is narrower than the table but hangs over its ends. Its top at 0.8 is the height
    // of the goblets and the vase.
    drawBox(b, 'clothRed', [-0.5, 0.78, -4.5], [0.5, 0.8, 2.7], { hidden: ['bottom'] });
    for (const z of [-4, 2.2])
      drawBox(b, 'woodDark', [-0.5, 0, z - 0.1], [0.5, 0.7, z + 0.1], { hidden: ['bottom', 'top'] });
    bothSides(b, () => {
      for (let z = -3.7; z < 4; z += 1.3) {
        // The first two values, -3.7 and -2.4, are skipped. The other four, -1.1 to 2.8, put
        // chairs at z -2.1, -0.8, 0.5 and 1.8. The half turn is around the middle of the room, not
        // of the table, so the chairs opposite are at -1.8 to 2.1.
        if (z < -1.8) continue;
        b.within([1.25, 0, z - 1], 0, () => {
          drawBox(b, 'clothRed', [-0.24, 0, -0.24], [0.24, 0.46, 0.24], { hidden: ['bottom'] });
          drawBox(b, 'woodDark', [0.24, 0, -0.26], [0.32, 1.5, 0.26], { hidden: ['bottom'] });
        });
      }
    });
    for (const x of [-7.3, 6.7])
      for (const z of [-4, -1, 2])
        drawBox(b, 'woodDark', [x, 0, z - 0.45], [x + 0.6, 2.2, z + 0.45], { hidden: ['bottom'] });
  },
  lamps: [
    ['chandelier', 0, 4.14, -1],
    ['candelabra', -4.8, 0, 5.6],
    ['candelabra', 4.8, 0, 5.6],
  ],
  things: [
    ['goblet', 0, 0.8, -3.4],
    ['goblet', 0, 0.8, -1.6],
    ['goblet', 0, 0.8, 0.4],
    ['flowersVase', 0, 0.8, -0.6],
    ['cobweb', -6.6, 2.4, 7.2],
    ['cobweb', 6.6, 2.4, 7.2],
  ],
};

const orrery: GreatRoom = {
  half: [7.4, 7.4],
  height: 5.4,
  draw: (b) => {
    drawColumn(b, 'iron', [0, 0], 0, 0.7, 1.2, { sides: 12, topRadius: 0.8, capped: true });
    drawColumn(b, 'gold', [0, 0], 0.7, 2.6, 0.12, { sides: 8 });
    // The two gold columns meet at a radius of 0.6 with ten sides each and form one rounded body,
    // closed at both ends. The orb in the lamps floats just above it.
    drawColumn(b, 'gold', [0, 0], 2.4, 2.8, 0.3, { sides: 10, topRadius: 0.6, footed: true });
    drawColumn(b, 'gold', [0, 0], 2.8, 3.2, 0.6, { sides: 10, topRadius: 0.3, capped: true });
    // An orrery: arms of several lengths, each with a planet.
    for (const [angle, far, y, size] of [
      [0.5, 1.5, 2.2, 0.2],
      [2.2, 2.2, 2.5, 0.28],
      [3.9, 2.9, 2, 0.34],
      [5.4, 3.5, 2.7, 0.42],
    ] as const)
      b.within([0, 0, 0], angle, () => {
        // The arm runs from the axis along its own z axis, and the planet is at its end. The
        // planet's halves are widest at y: with y 2.7 and size 0.42, it goes from 2.28 to 3.12.
        drawBox(b, 'bronze', [-0.03, y, 0], [0.03, y + 0.06, far]);
        drawColumn(b, size > 0.3 ? 'clothBlue' : 'marble', [0, far], y - size, y, size * 0.6, {
          sides: 9,
          topRadius: size,
          footed: true,
        });
        drawColumn(b, size > 0.3 ? 'clothBlue' : 'marble', [0, far], y, y + size, size, {
          sides: 9,
          topRadius: size * 0.6,
          capped: true,
        });
      });
    // Shelves stand on the north, east and west walls, and the south stays free for the entrance.
    // One set of positions fits all three only because the room is square, with 7.4 both ways.
    for (const turn of [0, Math.PI / 2, -Math.PI / 2]) {
      b.within([0, 0, 0], turn, () => {
        for (const x of [-4.9, -3.2, 3.2, 4.9])
          drawBox(b, 'bookshelf', [x - 0.8, 0, 6.9], [x + 0.8, 4, 7.4], { hidden: ['bottom', 'north'] });
      });
    }
  },
  lamps: [
    ['magicOrb', 0, 3.3, 0],
    ['magicOrb', -5.6, 1, -5.6],
    ['magicOrb', 5.6, 1, 5.6],
  ],
  things: [
    ['telescope', 4.4, 0, -4.6],
    ['globe', -4.4, 0, 4.4],
    ['scrolls', -4.6, 0, -3],
    ['books', 4.8, 0, 3.4],
  ],
};

const throneUnderTheSky: GreatRoom = {
  half: [7, 8.2],
  height: 5.2,
  draw: (b) => {
    b.within([0, 0, 5.6], 0, () => {
      // Four steps of 0.18 end at 0.72, where the seat and the back of the throne begin. Heights
      // here still count from the floor, as only z is moved.
      dais(b, 'marble', 3.2, 2.5, 4);
      drawBox(b, 'gold', [-0.7, 0.72, 0.2], [0.7, 1.2, 1.1], { hidden: ['bottom'] });
      drawBox(b, 'clothRed', [-0.55, 1.2, 0.2], [0.55, 1.3, 1], { hidden: ['bottom'] });
      drawBox(b, 'gold', [-0.8, 0.72, 1.1], [0.8, 3.4, 1.3], { hidden: ['bottom'] });
      drawBox(b, 'clothRed', [-0.55, 1.3, 1.04], [0.55, 3, 1.1], { hidden: ['north'] });
      for (const x of [-0.8, 0.8]) drawCone(b, 'gold', [x, 1.2], 3.3, 4, 0.16, 6);
    });
    drawBox(b, 'carpetRed', [-0.9, 0, -7.6], [0.9, 0.02, 3], { hidden: ['bottom'] });
    for (const x of [-4, 4])
      for (const z of [-5.4, -1.8, 1.8])
        drawColumn(b, 'ashlar', [x, z], 0, x > 0 && z < 0 ? 1.6 + z * 0.1 : 5.2, 0.5, {
          sides: 10,
          capped: true,
        });
    // Rubble from the collapsed roof.
    for (const [x, z, turn, long] of [
      [4.8, -3.4, 0.5, 1.6],
      [3, -3, 1.4, 1.1],
      [5.4, -1, 2.4, 1.3],
      [2.9, -4.8, 0.1, 0.8],
    ] as const)
      b.within([x, 0, z], turn, () =>
        drawBox(b, 'mossyStone', [-0.4, -0.1, -long / 2], [0.4, 0.5, long / 2], { hidden: ['bottom'] }),
      );
    // The hole in the roof is a bright panel flat against the ceiling. The glow at x 4, z -3 is
    // below it, and the rubble lies around the same place, so they belong together.
    drawBox(b, 'daylight', [2.6, 5.16, -5.4], [5.6, 5.2, -1], { hidden: ['top'] });
  },
  glow: daylightAt([4, 3.6, -3]),
  lamps: [
    ['standingTorch', -3, 0.18, 4],
    ['standingTorch', 3, 0.18, 4],
  ],
  things: [
    ['banner', -6.6, 0, -1.4],
    ['banner', -6.6, 0, 1.4],
    ['banner', -6.6, 0, 3.6],
    ['statueKnight', -5.6, 0, 6.8],
    ['statueKnight', 5.6, 0, 6.8],
    ['pottedPlant', 4.2, 0, -4.4],
  ],
};

const meadHall: GreatRoom = {
  half: [6.6, 8.4],
  height: 4.8,
  draw: (b) => {
    // A fire trench in the middle, and benches of split trunks on both sides.
    for (const x of [-0.9, 0.7])
      drawBox(b, 'fieldstone', [x, 0, -5], [x + 0.2, 0.4, 3], { hidden: ['bottom'] });
    for (const z of [-5, 2.8])
      drawBox(b, 'fieldstone', [-0.7, 0, z], [0.7, 0.4, z + 0.2], { hidden: ['bottom'] });
    // The bed of the fire is at 0.12, below the stone edge of 0.4. The campfires are set at 0.1,
    // so that they sit in it.
    drawBox(b, 'scorchedRock', [-0.7, 0, -4.8], [0.7, 0.12, 2.8], { hidden: ['bottom'] });
    for (const x of [-2.6, 2.6])
      for (const z of [-4.4, -1, 2.4])
        drawBox(b, 'woodBark', [x - 0.3, 0, z - 1.4], [x + 0.3, 0.46, z + 1.4], {
          hidden: ['bottom'],
          top: 'woodLight',
        });
    for (const x of [-4.6, 4.6])
      for (const z of [-6, -2, 2, 6]) drawColumn(b, 'woodBark', [x, z], 0, 4.8, 0.34, { sides: 8 });
    // The chieftain's seat, with a huge skull above it.
    drawBox(b, 'woodDark', [-1.6, 0, 6], [1.6, 0.4, 8.39], { hidden: ['bottom'] });
    drawBox(b, 'leather', [-0.6, 0.4, 7], [0.6, 0.9, 7.8], { hidden: ['bottom'] });
    drawBox(b, 'woodBark', [-0.7, 0.4, 7.8], [0.7, 2.2, 8], { hidden: ['bottom'] });
    drawBox(b, 'bones', [-0.7, 2.5, 7.6], [0.7, 3.5, 8.38]);
    drawBox(b, 'bones', [-0.4, 2, 7.3], [0.4, 2.7, 8]);
    for (const side of [-1, 1]) {
      // The eyes are dark plates one centimetre in front of the skull's south face. Flush with the
      // bone, the two surfaces would flicker.
      drawBox(b, 'darkness', [side * 0.4 - 0.16, 2.95, 7.59], [side * 0.4 + 0.16, 3.25, 7.6], {
        hidden: ['north'],
      });
      // A turn of 1.9 is a little more than a right angle, so the horns point sideways and
      // slightly into the room. A small turn would send them into the wall behind.
      b.within([side * 0.7, 3.1, 7.9], side * 1.9, () =>
        drawBox(b, 'bones', [-0.12, 0, 0], [0.12, 0.24, 1.6]),
      );
    }
  },
  lamps: [
    ['campfire', 0, 0.1, -3.6],
    ['campfire', 0, 0.1, -1],
    ['campfire', 0, 0.1, 1.6],
  ],
  things: [
    ['hangingMeat', -6.3, 1.5, -4],
    ['hangingMeat', 6.3, 1.5, 2.6],
    ['barrel', -5.8, 0, 5],
    ['barrel', -5.8, 0, 4],
    ['barrel', 5.8, 0, 5],
    ['weaponRack', 5.8, 0, -4],
  ],
};

const fieldOfGraves: GreatRoom = {
  half: [7.6, 8],
  height: 4.6,
  draw: (b) => {
    for (const x of [-5.6, -2.9, 2.9, 5.6])
      for (const [row, z] of [-4.6, -0.6, 3.4].entries()) {
        drawBox(b, 'packedEarth', [x - 0.55, 0, z - 1], [x + 0.55, 0.22, z + 1], { hidden: ['bottom'] });
        // A remainder keeps the sign of x, so the graves on the two sides differ. All six to the
        // east get a tall stone: 2.9 gives 0.9. To the west only x -2.9 in the last row does, with
        // 3.1 % 2 = 1.1.
        const stands = (x + row * 3) % 2 > 0.5;
        drawBox(b, 'graveWall', [x - 0.4, 0, z + 1.05], [x + 0.4, stands ? 1.2 : 0.8, z + 1.2], {
          hidden: ['bottom'],
        });
        // The two eastern graves of the middle row look open, by a dark sheet half a centimetre
        // above the mound.
        if (x > 0 && row === 1)
          drawBox(b, 'darkness', [x - 0.35, 0.22, z - 0.8], [x + 0.35, 0.225, z + 0.8], {
            hidden: ['bottom'],
          });
      }
    // A statue of an angel.
    drawBox(b, 'marble', [-1, 0, 5.6], [1, 0.9, 7.2], { hidden: ['bottom'] });
    drawColumn(b, 'marble', [0, 6.4], 0.9, 3, 0.5, { sides: 9, topRadius: 0.26, capped: true });
    drawColumn(b, 'marble', [0, 6.4], 3, 3.5, 0.2, { sides: 8, capped: true });
    // The wings mirror each other. Each box starts at its own hinge behind the body and extends
    // away from it, with the smaller x written first.
    for (const side of [-1, 1])
      b.within([side * 0.2, 1.6, 6.7], side * 0.5, () =>
        drawBox(b, 'marble', [side < 0 ? -1.5 : 0, 0, 0], [side < 0 ? 0 : 1.5, 2.2, 0.1]),
      );
  },
  // Moonlight.
  glow: [[0, 3.8, -1], 17, [0.62, 0.78, 1]],
  lamps: [
    ['candelabra', -1.6, 0, 5.4],
    ['candelabra', 1.6, 0, 5.4],
    ['lantern', -4.2, 0, -2.4],
    ['lantern', 4.2, 0, 1.4],
  ],
  things: [
    ['graveCross', -6.6, 0, 6.8],
    ['graveCross', 6.6, 0, 6.8],
    ['wheelbarrow', 4.2, 0, -3],
    ['flowersVase', -2.9, 0.22, -0.6],
  ],
};

/** By the theme's four-letter code. */
export const GREAT_HALLS: Readonly<Record<string, GreatRoom>> = {
  CRYP: kingsTomb,
  ORCS: greatForge,
  HOLD: feastHall,
  PRIS: oubliette,
  FANE: drownedNave,
  COVN: rootOfAll,
  HAUN: organLoft,
  LABO: orrery,
  CAST: throneUnderTheSky,
  BARB: meadHall,
  CEME: fieldOfGraves,
};
