/**
 * Landmarks in the first great room of a dungeon, which help players to recognise the theme and to find the way back.
 */

import type { MeshBuilder } from '../../kit/mesh';
import { drawBox, drawColumn, drawCone } from '../../kit/shapes';
import type { Lamp, Stage } from '../../stage';
import type { DungeonBuilder, Ground, Spot, StandingDecor } from '../dungeonBuilder';
import type { Theme } from '../themes';

/**
 * Stands one landmark, chosen by the theme's code, either in a dungeon's room or outside. Each
 * landmark is drawn around its own origin at floor level, and the two functions at the end turn
 * that drawing into a named model and place it. Inside, the lamp and the small decorations are
 * moved along with the landmark, and a plain light replaces a lamp that is not given. Outside, the
 * landmark stands at the origin of the stage, with its lamp but without the decorations or the
 * replacement light.
 */
interface Landmark {
  readonly draw: (b: MeshBuilder) => void;
  /**
   * Offsets from the landmark's foot, not positions in the room.
   */
  readonly lamp?: readonly [name: Lamp, x: number, y: number, z: number];
  /**
   * Placed inside in this order, at fixed angles around the centre; see `standLandmark`.
   */
  readonly around?: readonly StandingDecor[];
}

const TURN = Math.PI * 2;
/** Distance between the centre and small decorations, in metres. */
const DECORATION_RADIUS = 2;
/**
 * Height in metres above the landmark's floor of the light that is used when there is no lamp.
 */
const LIT_FROM = 2.9;

/** Draws the same thing `count` times in a ring. */
function inRing(b: MeshBuilder, count: number, radius: number, draw: (index: number) => void): void {
  // Index 0 stands on the positive z side. Each copy is turned by its own angle, so its local z
  // points away from the centre and its local x runs along the ring.
  for (let index = 0; index < count; index++) {
    const angle = (index / count) * TURN;
    b.within([Math.sin(angle) * radius, 0, Math.cos(angle) * radius], angle, () => draw(index));
  }
}

const ossuary: Landmark = {
  draw: (b) => {
    drawColumn(b, 'ashlar', [0, 0], 0, 0.4, 1.5, { sides: 12, capped: true });
    drawColumn(b, 'bones', [0, 0], 0.4, 3.2, 1, { sides: 12, topRadius: 0.55 });
    // The slab overhangs the narrowed top of the bones (0.8 against 0.55), so its underside is
    // drawn too.
    drawColumn(b, 'marble', [0, 0], 3.2, 3.45, 0.8, { sides: 12, capped: true, footed: true });
  },
  around: ['altarCandles', 'skull', 'altarCandles', 'urn'],
};

const totem: Landmark = {
  draw: (b) => {
    drawColumn(b, 'woodBark', [0, 0], 0, 3.3, 0.36, { topRadius: 0.26, capped: true });
    // The lower beam is shorter for a reason: the cloth under the upper one hangs from 2.7 down to
    // 1.8 and begins at x = 0.95, so it passes outside the lower beam, which ends at 0.8.
    for (const [y, wide] of [
      [2.7, 1.25],
      [1.7, 0.8],
    ] as const) {
      drawBox(b, 'woodDark', [-wide, y, -0.09], [wide, y + 0.16, 0.09]);
      for (const side of [-1, 1]) {
        const x = side * (wide - 0.16);
        drawBox(b, 'bones', [x - 0.2, y + 0.16, -0.2], [x + 0.2, y + 0.52, 0.2]);
        drawBox(b, 'clothRed', [x - 0.14, y - 0.9, -0.02], [x + 0.14, y, 0.02], { hidden: ['top'] });
      }
    }
  },
  around: ['skull', 'bonesHeap', 'skull'],
};

const warTable: Landmark = {
  draw: (b) => {
    drawColumn(b, 'woodDark', [0, 0], 0, 0.74, 0.34);
    drawColumn(b, 'carpetRed', [0, 0], 0.74, 0.86, 1.5, { sides: 14, capped: true, footed: true });
    // The banner stands behind the table.
    b.within([0, 0, 1.9], 0, () => {
      drawColumn(b, 'woodDark', [0, 0], 0, 3.4, 0.05, { sides: 6 });
      drawBox(b, 'woodDark', [-0.8, 3.2, -0.04], [0.8, 3.28, 0.04]);
      drawBox(b, 'clothBlue', [-0.7, 1.5, -0.08], [0.7, 3.2, -0.04], { hidden: ['top'] });
    });
  },
  around: ['weaponRack', 'armourStand'],
};

const gibbet: Landmark = {
  draw: (b) => {
    drawBox(b, 'boards', [-1.5, 0, -1], [1.5, 0.5, 1], { hidden: ['bottom'] });
    for (const x of [-1.3, 1.3]) drawBox(b, 'beam', [x - 0.1, 0.5, -0.1], [x + 0.1, 3.3, 0.1]);
    drawBox(b, 'beam', [-1.6, 3.3, -0.12], [1.6, 3.55, 0.12]);
    // The rope fills the gap between the upper ring of the cage, which ends at 2.8, and the
    // underside of the beam at 3.3.
    drawBox(b, 'rope', [-0.03, 2.8, -0.03], [0.03, 3.3, 0.03]);
    for (const y of [1.2, 2.7])
      drawColumn(b, 'rustyIron', [0, 0], y, y + 0.1, 0.42, { capped: true, footed: true });
    // The bars stand at 0.38, inside the rings' radius of 0.42, and run from the bottom of the
    // lower ring into the upper one.
    inRing(b, 8, 0.38, () => drawBox(b, 'rustyIron', [-0.02, 1.2, -0.02], [0.02, 2.75, 0.02]));
  },
  around: ['skull', 'bucket'],
};

/** The feet of a destroyed statue. */
const fallenGod: Landmark = {
  draw: (b) => {
    drawBox(b, 'marble', [-1.4, 0, -1.1], [1.4, 0.7, 1.1], { hidden: ['bottom'] });
    // One leg is broken off at 2.7 and the other at 1.7. Both start at 0.9, a little inside the
    // foot, so that no gap shows.
    for (const [x, top] of [
      [-0.5, 2.7],
      [0.5, 1.7],
    ] as const) {
      drawBox(b, 'marble', [x - 0.3, 0.7, -0.6], [x + 0.3, 1, 0.5], { hidden: ['bottom'] });
      drawColumn(b, 'marble', [x, 0.2], 0.9, top, 0.3, { topRadius: 0.38, capped: true });
    }
    b.within([2.1, 0, 1], 0.7, () => {
      drawBox(b, 'marble', [-0.45, 0, -0.5], [0.45, 0.95, 0.5], { hidden: ['bottom'] });
      drawBox(b, 'gold', [-0.48, 0.6, -0.53], [0.48, 0.74, 0.53]);
    });
  },
  around: ['altarCandles', 'urn'],
};

const stoneRing: Landmark = {
  draw: (b) => {
    inRing(b, 7, 1.9, (index) => {
      // Leaves out the first of seven stones, which opens the ring on the side where the campfire
      // burns.
      if (index % 7 === 0) return;
      // Varies the heights without chance, so that every drawing is equal: stones 1 to 6 become
      // 1.6, 1.9, 2.2, 1.3, 1.6 and 1.9 m tall.
      const tall = 1.3 + ((index * 5) % 4) * 0.3;
      drawBox(b, 'mossyStone', [-0.26, 0, -0.18], [0.26, tall, 0.18], { hidden: ['bottom'] });
    });
    drawColumn(b, 'iron', [0, 0], 0.45, 1.15, 0.5, {
      topRadius: 0.62,
      sides: 10,
      capped: true,
      footed: true,
    });
    // The slime lies 1 cm above the closed top of the cauldron, so that the two faces do not
    // coincide.
    drawColumn(b, 'slime', [0, 0], 1.15, 1.16, 0.5, { sides: 10, capped: true });
    // The legs reach 5 cm into the cauldron, whose bottom is at 0.45.
    inRing(b, 3, 0.42, () => drawBox(b, 'iron', [-0.04, 0, -0.04], [0.04, 0.5, 0.04]));
  },
  lamp: ['campfire', 0, 0, 0.75],
};

const coffin: Landmark = {
  draw: (b) => {
    drawBox(b, 'marble', [-1.4, 0, -1.1], [1.4, 0.2, 1.1], { hidden: ['bottom'] });
    drawBox(b, 'marble', [-1, 0.2, -0.8], [1, 0.4, 0.8], { hidden: ['bottom'] });
    // An upright coffin, open.
    drawBox(b, 'woodDark', [-0.55, 0.4, 0.1], [0.55, 2.7, 0.2]);
    drawBox(b, 'clothRed', [-0.45, 0.5, 0.06], [0.45, 2.6, 0.1], { hidden: ['north'] });
    for (const side of [-1, 1])
      drawBox(b, 'woodDark', [side * 0.5 - 0.06, 0.4, -0.4], [side * 0.5 + 0.06, 2.7, 0.1]);
    // The lid stands upright beside the coffin at an angle. The candelabra is on the other side,
    // beyond the edge of the plinth at -1.4.
    b.within([1.15, 0.2, -0.3], 0.5, () => drawBox(b, 'woodDark', [-0.5, 0, -0.06], [0.5, 2.2, 0.06]));
  },
  lamp: ['candelabra', -1.9, 0, 0],
};

const engine: Landmark = {
  draw: (b) => {
    drawColumn(b, 'iron', [0, 0], 0, 0.6, 1.3, { sides: 12, topRadius: 1, capped: true });
    drawColumn(b, 'gold', [0, 0], 0.6, 0.75, 0.8, { sides: 12, capped: true });
    for (const y of [1.2, 2, 2.8])
      drawColumn(b, 'gold', [0, 0], y, y + 0.08, 0.72, { sides: 12, capped: true, footed: true });
    // The bars lie within the hoops (0.68 against 0.72) and carry the cap at 3.3. The lamp's z of
    // 0.8 puts it just outside the hoops.
    inRing(b, 4, 0.68, () => drawBox(b, 'iron', [-0.05, 0.7, -0.05], [0.05, 3.3, 0.05]));
    drawColumn(b, 'iron', [0, 0], 3.3, 3.6, 0.9, { sides: 12, topRadius: 0.5, capped: true, footed: true });
  },
  lamp: ['magicOrb', 0, 1.28, 0.8],
  around: ['bottles', 'scrolls'],
};

const deadTree: Landmark = {
  draw: (b) => {
    drawColumn(b, 'mossyStone', [0, 0], 0, 0.3, 1.7, { sides: 10, topRadius: 1.2, capped: true });
    drawColumn(b, 'woodBark', [0, 0], 0.2, 3.6, 0.5, { topRadius: 0.22, capped: true });
    // Branches climb around the trunk and become shorter: the first is at 1.7 and ends at z = 1.3,
    // the last at 3.14 and ends at 0.82. The twig at each end uses the same reduction of 0.12, so
    // it stays on its branch. Change both together.
    inRing(b, 5, 0.1, (index) => {
      const y = 1.7 + index * 0.36;
      drawBox(b, 'woodBark', [-0.07, y, 0.1], [0.07, y + 0.13, 1.3 - index * 0.12]);
      drawBox(b, 'woodBark', [-0.05, y, 1.1 - index * 0.12], [0.05, y + 0.7, 1.22 - index * 0.12]);
    });
  },
  around: ['statueKnight', 'urn'],
};

const hearth: Landmark = {
  draw: (b) => {
    inRing(b, 10, 1.1, () =>
      drawBox(b, 'fieldstone', [-0.3, 0, -0.18], [0.3, 0.34, 0.18], { hidden: ['bottom'] }),
    );
    // The posts stand outside the ring of stones, which reaches about 1.28, and end slightly above
    // the spit that they hold.
    for (const x of [-1.5, 1.5]) drawBox(b, 'beam', [x - 0.08, 0, -0.08], [x + 0.08, 1.5, 0.08]);
    drawBox(b, 'iron', [-1.7, 1.4, -0.03], [1.7, 1.46, 0.03]);
    drawColumn(b, 'brick', [0, 0], 1.2, 1.64, 0.24, { sides: 6, capped: true, footed: true });
  },
  lamp: ['campfire', 0, 0, 0],
};

const obelisk: Landmark = {
  draw: (b) => {
    // Each step is 0.24 high and starts where the one below ends, so three steps reach 0.72, where
    // the shaft begins. Another step means raising the shaft and its tip.
    for (const [step, half] of [1.4, 1.1, 0.8].entries())
      drawBox(b, 'marble', [-half, step * 0.24, -half], [half, step * 0.24 + 0.24, half], {
        hidden: ['bottom'],
      });
    drawColumn(b, 'graveWall', [0, 0], 0.72, 3.1, 0.55, { sides: 4, topRadius: 0.36 });
    // Four sides and a radius of 0.36 match the top of the shaft, so that the edges meet.
    drawCone(b, 'gold', [0, 0], 3.1, 3.5, 0.36, 4);
  },
  around: ['altarCandles', 'urn', 'gravestone'],
};

const oreCart: Landmark = {
  draw: (b) => {
    drawBox(b, 'rustyIron', [-0.7, 0.4, -1.1], [0.7, 1.25, 1.1], { top: 'mineWall' });
    // The wheels stick out 2 cm from the sides of the cart, so their outer faces are not in the
    // same plane as its walls.
    for (const x of [-0.72, 0.62])
      for (const z of [-0.7, 0.7]) drawBox(b, 'iron', [x, 0, z - 0.26], [x + 0.1, 0.52, z + 0.26]);
    drawCone(b, 'mineWall', [0, 0], 1.2, 1.75, 0.85, 7);
    drawCone(b, 'gold', [0.2, 0.3], 1.3, 1.62, 0.3, 5);
    drawBox(b, 'beam', [1.3, 0, -0.12], [1.54, 3.3, 0.12]);
    drawBox(b, 'beam', [-0.3, 3, -0.1], [1.54, 3.2, 0.1]);
    // The rope ends at 1.7, just inside the heap of ore, whose tip is at 1.75.
    drawBox(b, 'rope', [-0.03, 1.7, -0.03], [0.03, 3, 0.03]);
  },
};

/**
 * A function, because two themes use the same shape with different surfaces. The three sections
 * share their radii where they meet (0.42 at 1.7 and 0.5 at 3.2). The shape starts 0.3 below the
 * origin, so that its foot stays buried where the floor is uneven.
 */
const spire = (surface: 'caveRock' | 'hive'): Landmark => ({
  draw: (b) => {
    drawColumn(b, surface, [0, 0], -0.3, 1.7, 1.15, { sides: 9, topRadius: 0.42 });
    drawColumn(b, surface, [0, 0], 1.7, 3.2, 0.42, { sides: 9, topRadius: 0.5 });
    drawColumn(b, surface, [0, 0], 3.2, 5.4, 0.5, { sides: 9, topRadius: 1.4, capped: true });
    inRing(b, 5, 1.3, (index) => drawCone(b, surface, [0, 0], -0.3, 0.7 + (index % 3) * 0.4, 0.34, 6));
  },
  around: ['mushroomsCave', 'mushroomsCave'],
});

const nest: Landmark = {
  draw: (b) => {
    inRing(b, 12, 1.5, (index) => {
      // Three heights in turn (0, 0.13 and 0.26) and two alternating surfaces make the rim look
      // woven.
      const y = (index % 3) * 0.13;
      drawBox(b, index % 2 ? 'woodBark' : 'straw', [-0.6, y, -0.2], [0.6, y + 0.5, 0.22], {
        hidden: ['bottom'],
      });
    });
    drawColumn(b, 'straw', [0, 0], 0, 0.28, 1.5, { sides: 12, capped: true });
    for (const [x, z] of [
      [-0.4, 0.1],
      [0.3, 0.4],
      [0.2, -0.4],
    ] as const)
      drawColumn(b, 'marble', [x, z], 0.2, 0.72, 0.24, { sides: 7, topRadius: 0.12, capped: true });
  },
  around: ['bonesHeap', 'skull'],
};

const cocoons: Landmark = {
  draw: (b) => {
    // `low` is the bottom of a cocoon and `size` its greatest radius. The first one widens from
    // 0.5 to 1.02, narrows until about 2.27 and hangs on a thread from there. All threads end at
    // 5.2, whatever the cocoon's size.
    for (const [x, z, low, size] of [
      [0, 0, 0.5, 0.52],
      [1.1, 0.5, 1.3, 0.34],
      [-0.8, 0.8, 1, 0.4],
      [-0.4, -1, 1.7, 0.3],
    ] as const) {
      drawColumn(b, 'clothWhite', [x, z], low, low + size, size * 0.3, { topRadius: size, footed: true });
      drawColumn(b, 'clothWhite', [x, z], low + size, low + size * 3.4, size, {
        topRadius: size * 0.2,
        capped: true,
      });
      drawColumn(b, 'clothWhite', [x, z], low + size * 3.4, 5.2, 0.03, { sides: 4 });
    }
  },
  around: ['skull', 'bonesHeap', 'skull'],
};

const giantsTable: Landmark = {
  draw: (b) => {
    drawColumn(b, 'woodDark', [0, 0], 0, 2.1, 1, { sides: 14, topRadius: 0.94, capped: true });
    for (const y of [0.3, 1.7])
      drawColumn(b, 'iron', [0, 0], y, y + 0.16, 1.04, { sides: 14, capped: true, footed: true });
    drawColumn(b, 'bronze', [0.2, 0.1], 2.1, 2.9, 0.32, { sides: 10, capped: true });
    b.within([1.9, 0, 0.6], 0.6, () => {
      drawColumn(b, 'marble', [0, 0], 0, 0.3, 0.26, { sides: 7, capped: true });
      drawBox(b, 'marble', [-0.12, 0.04, -0.1], [0.12, 0.28, 2]);
    });
  },
};

const hoard: Landmark = {
  draw: (b) => {
    drawCone(b, 'gold', [0, 0], -0.1, 1, 2, 11);
    drawCone(b, 'gold', [0.9, -0.8], -0.1, 0.6, 1.1, 9);
    // The ribs of a large skeleton on the gold.
    for (const z of [-0.9, -0.3, 0.3, 0.9]) {
      for (const side of [-1, 1]) {
        drawBox(b, 'marble', [side * 1.2 - 0.07, 0, z - 0.07], [side * 1.2 + 0.07, 1.9, z + 0.07]);
        // A box takes its lower corner first. For the left rib x runs from -1.27 to 0 and for the
        // right one from 0 to 1.27, so the order depends on the side.
        drawBox(
          b,
          'marble',
          [Math.min(0, side * 1.27), 1.9, z - 0.07],
          [Math.max(0, side * 1.27), 2.05, z + 0.07],
        );
      }
    }
    drawBox(b, 'marble', [-0.1, 2, -1.4], [0.1, 2.22, 1.4]);
  },
};

const fireSpire: Landmark = {
  draw: (b) => {
    // The outer columns are 1, 1.68, 2.36, 1.34, 2.02 and 1 m high, so all stay below the middle
    // one with the lava at 2.5.
    inRing(b, 6, 0.8, (index) =>
      drawColumn(b, 'basaltWall', [0, 0], -0.3, 1 + ((index * 7) % 5) * 0.34, 0.46, {
        sides: 6,
        capped: true,
      }),
    );
    drawColumn(b, 'basaltWall', [0, 0], -0.3, 2.5, 0.6, { sides: 6, capped: true });
    drawColumn(b, 'lava', [0, 0], 2.5, 2.52, 0.5, { sides: 6, capped: true });
  },
  lamp: ['lavaGlow', 0, 2.5, 0],
};

/**
 * The keys are theme codes. The type promises a landmark for every string, but a code without an
 * entry gives undefined, so both functions below test for it.
 */
const LANDMARKS: Readonly<Record<string, Landmark>> = {
  CRYP: ossuary,
  ORCS: totem,
  HOLD: warTable,
  PRIS: gibbet,
  FANE: fallenGod,
  MINE: oreCart,
  CAVE: spire('caveRock'),
  COVN: stoneRing,
  HAUN: coffin,
  LABO: engine,
  HARP: nest,
  CAST: deadTree,
  SPID: cocoons,
  GIAN: giantsTable,
  DRAG: hoard,
  BARB: hearth,
  VOLC: fireSpire,
  SCOR: spire('hive'),
  CEME: obelisk,
};

/** The same landmark outside, beside the entrance of such a dungeon. */
export function standOutside(stage: Stage, { code }: Theme): void {
  const landmark = LANDMARKS[code];
  if (!landmark) return;
  // The origin is that of the stage, so the caller decides the place. The lamp's offsets can
  // therefore be used unchanged below.
  stage.model(stage.store.named(`landmark ${code}`, landmark.draw), [0, 0, 0]);
  if (landmark.lamp) {
    const [name, ...at] = landmark.lamp;
    stage.lamp(name, at);
  }
}

export function standLandmark(d: DungeonBuilder, ground: Ground, [x, z]: Spot): void {
  const landmark = LANDMARKS[d.theme.code];
  if (!landmark) return;
  // The floor may differ from spot to spot, so it is asked for here and again for each decoration.
  const y = d.floorAt(ground, x, z);
  d.stage.model(d.store.named(`landmark ${d.theme.code}`, landmark.draw), [x, y, z]);
  if (landmark.lamp) {
    const [name, dx, dy, dz] = landmark.lamp;
    d.stage.lamp(name, [x + dx, y + dy, z + dz]);
  } else {
    // A strong light, so that the landmark is visible from the door.
    d.stage.light([x, y + LIT_FROM, z - 1.2], 8, [1, 0.72, 0.45], true);
  }
  for (const [index, thing] of (landmark.around ?? []).entries()) {
    // Steps of 1.9 radians spread the things unevenly: 0.9, 2.8, 4.7 and 6.6. The fourth has
    // passed a full turn and lies at about 0.32, still more than 1 m from the first.
    const angle = 0.9 + index * 1.9;
    const [px, pz] = [x + Math.sin(angle) * DECORATION_RADIUS, z + Math.cos(angle) * DECORATION_RADIUS];
    d.stage.flat('decor', thing, [px, d.floorAt(ground, px, pz), pz]);
  }
}
