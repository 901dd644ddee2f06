/**
 * The player's wagon: a bed on four wheels under a canvas, with shafts for one horse. The wheels are a separate model.
 */

import { WAGON_MODELS, WHEELS } from '../../../../src/rules/travel/wagonModels';
import type { MeshBuilder } from '../kit/mesh';
import { drawBox } from '../kit/shapes';
import type { ModelStore } from '../stage';

/**
 * Draws the wagon's body, its wheel and a trace, and registers them as three models under the ids
 * in `WAGON_MODELS`. The body and the canvas share the measurements of the bed, so the cover
 * follows when the bed changes. The axles take their height and position from `WHEELS`, because
 * the wheels are not part of the body.
 */
const BED = { half: 0.72, floor: 0.74, rim: 1.1, from: -1.5, to: 1.5 } as const;
/** Hoops of the canvas, from the left rim over the top to the right one. */
const HOOPS = 6;
const COVER = { from: -1.42, to: 0.95, high: 1.15 } as const;

function wagon(b: MeshBuilder): void {
  const { half, floor, rim, from, to } = BED;
  drawBox(b, 'woodLight', [-half, floor - 0.08, from], [half, floor, to]);
  for (const x of [-half, half - 0.05])
    drawBox(b, 'woodLight', [x, floor, from], [x + 0.05, rim, to], { hidden: ['bottom'] });
  // The end boards cross the side boards at the corners. They stop 0.06 lower, so the two tops
  // never share a plane there.
  for (const z of [from, to - 0.05])
    drawBox(b, 'woodLight', [-half, floor, z], [half, rim - 0.06, z + 0.05], { hidden: ['bottom'] });
  // The driver's bench, before the cover.
  drawBox(b, 'woodDark', [-half, rim, 1.05], [half, rim + 0.06, 1.4]);
  // An axle spans both sides, so the wheels with positive x are enough. Its centre is at the
  // height of the radius, where a wheel standing on y = 0 has its middle.
  for (const { z, radius } of WHEELS.filter(({ x }) => x > 0)) {
    drawBox(b, 'woodDark', [-0.8, radius - 0.05, z - 0.05], [0.8, radius + 0.05, z + 0.05]);
    // It carries the bed.
    drawBox(b, 'woodDark', [-0.3, radius, z - 0.04], [0.3, floor - 0.08, z + 0.04]);
  }
  for (const x of [-0.42, 0.42]) drawBox(b, 'woodDark', [x - 0.035, 0.68, 1.4], [x + 0.035, 0.75, 3.25]);
  drawBox(b, 'woodDark', [-0.45, 0.62, 1.5], [0.45, 0.69, 1.58]);
  canvas(b);
}

function canvas(b: MeshBuilder): void {
  const at = (step: number, z: number): [number, number, number] => {
    // Step 0 is the left rim, at an angle of pi, and step 6 the right one, at 0. Step 3 is the
    // top: 1.1 + 1.15 = 2.25 high. The factor 1.04 keeps the cloth just outside the side boards.
    const angle = Math.PI * (1 - step / HOOPS);
    return [Math.cos(angle) * BED.half * 1.04, BED.rim + Math.sin(angle) * COVER.high, z];
  };
  for (let step = 0; step < HOOPS; step++) {
    const strip = [
      at(step, COVER.from),
      at(step, COVER.to),
      at(step + 1, COVER.to),
      at(step + 1, COVER.from),
    ] as const;
    b.face('sailcloth', strip);
    // The same corners in reverse order make the strip visible from inside as well.
    b.face('sailcloth', [...strip].reverse());
  }
  // One flat face through all seven hoop points closes the rear. The front stays open towards the
  // bench.
  const back = Array.from({ length: HOOPS + 1 }, (_, step) => at(step, COVER.from));
  b.face('sailcloth', back);
  b.face('sailcloth', [...back].reverse());
}

const RIM = 12;

/** A wheel of radius 1 around its axle, which is parallel to x. */
function wheel(b: MeshBuilder): void {
  const ring = (x: number, reach: number) =>
    Array.from({ length: RIM }, (_, step): [number, number, number] => {
      const angle = (step / RIM) * Math.PI * 2;
      return [x, Math.cos(angle) * reach, Math.sin(angle) * reach];
    });
  const [inner, outer] = [ring(-0.06, 1), ring(0.06, 1)];
  for (let step = 0; step < RIM; step++) {
    // The ring does not repeat its first point, so the last step, 11, wraps round to 0.
    const next = (step + 1) % RIM;
    b.face('iron', [inner[step]!, inner[next]!, outer[next]!, outer[step]!]);
    b.face('iron', [outer[step]!, outer[next]!, inner[next]!, inner[step]!]);
    for (const x of [-0.06, 0.06]) {
      const [edge, hollow] = [ring(x, 1), ring(x, 0.82)];
      const felloe = [edge[step]!, edge[next]!, hollow[next]!, hollow[step]!] as const;
      b.face('woodDark', felloe);
      b.face('woodDark', [...felloe].reverse());
    }
  }
  for (let spoke = 0; spoke < 6; spoke++) {
    const angle = (spoke / 6) * Math.PI * 2;
    const [up, ahead] = [Math.cos(angle), Math.sin(angle)];
    const side = (reach: number, wide: number): [number, number, number] => [
      0,
      up * reach - ahead * wide,
      ahead * reach + up * wide,
    ];
    // The spoke ends at 0.86, inside the felloe that begins at 0.82, so no gap shows between them.
    const face = [side(0, -0.05), side(0.86, -0.05), side(0.86, 0.05), side(0, 0.05)] as const;
    b.face('woodLight', face);
    b.face('woodLight', [...face].reverse());
  }
  drawBox(b, 'woodDark', [-0.12, -0.14, -0.14], [0.12, 0.14, 0.14]);
}

export function addWagonModels(store: ModelStore): void {
  store.named('wagon', wagon, WAGON_MODELS.wagon);
  store.named('wagon wheel', wheel, WAGON_MODELS.wheel);
  store.named(
    'trace',
    (b) => drawBox(b, 'leather', [-0.015, -0.015, 0], [0.015, 0.015, 1]),
    WAGON_MODELS.trace,
  );
}
