/** Heads with a muzzle, for animals and half-animals. */

import { RAMP, type Ramp } from '../palette';
import { Frame } from '../solids/frame';
import type { Mark } from '../solids/render';
import { ball, blend, limb, type Material, type Part } from '../solids/solid';

/**
 * Turns a description of a muzzled head into solid parts and two eye marks. `beastHead` places
 * everything in the frame `at`, with y up and z ahead, and scales the skull by `size`. The lower
 * jaw gets a tilted frame of its own, so the parts built on that frame swing with the mouth. Ears
 * and weapons are built one side at a time, with `side` 1 or -1 as the sign of x.
 */
export interface BeastHead {
  /** Half the height of the skull. */
  readonly size: number;
  /**
   * Length and thickness are in the same unit as `size`, not multiples of it. Without a material
   * the muzzle takes the `points` given to `beastHead`.
   */
  readonly muzzle: readonly [length: number, thick: number, material?: Material];
  readonly ears: 'round' | 'pointed' | 'long' | 'hanging' | 'none';
  readonly horns?: readonly [length: number, material: Material];
  readonly tusks?: Material;
  /** Long teeth that hang from the upper jaw. */
  readonly fangs?: Material;
  readonly eyes?: readonly [Ramp, number];
  readonly nose?: Material;
}

const BLACK: Material = { ramp: RAMP.dark, tone: 4 };
const TONGUE: Material = { ramp: RAMP.red, tone: 5 };
const TOOTH: Material = { ramp: RAMP.cream, tone: 12, shading: 0.4 };

/** `jaw` is how far the mouth is open, 0 to 1. */
export function beastHead(
  at: Frame,
  head: BeastHead,
  coat: Material,
  points: Material,
  jaw: number,
): { parts: Part[]; marks: Mark[] } {
  const { size } = head;
  const [snout, thick, muzzle = points] = head.muzzle;
  // Tip of the muzzle. With size 0.098 and snout 0.17 it lies 0.049 + 0.17 = 0.219 ahead of the
  // skull's centre.
  const front = at.point(0, -size * 0.24, size * 0.5 + snout);
  // Hinge of the lower jaw. A positive pitch tips z downwards: 0.12 radians with the mouth shut,
  // 0.67 with it fully open.
  const chin = at.move(0, -size * 0.3, size * 0.2).pitch(0.12 + jaw * 0.55);
  // Skull and muzzle are blended into one surface. The lower jaw stays a separate part, or the
  // blend would fill the open mouth.
  const parts: Part[] = [
    blend(
      size * 0.35,
      ball(at, [size * 0.82, size * 0.86, size], coat),
      limb(at.point(0, -size * 0.12, size * 0.4), front, thick * 1.25, thick * 0.85, muzzle),
    ),
    limb(
      chin.origin,
      chin.point(0, -size * 0.08, size * 0.2 + snout * 0.92),
      thick * 0.75,
      thick * 0.5,
      muzzle,
    ),
    ball(
      at.move(0, thick * 0.3 - size * 0.24, size * 0.5 + snout + thick * 0.62),
      [thick * 0.5, thick * 0.36, thick * 0.36],
      head.nose ?? BLACK,
    ),
  ];
  // Tongue and lower teeth are added only above 0.3, so a nearly shut mouth has neither. They hang
  // on `chin` and follow the jaw.
  if (jaw > 0.3) {
    parts.push(
      ball(
        chin.move(0, size * 0.08, snout * 0.6 + size * 0.2),
        [thick * 0.5, thick * 0.3, snout * 0.35],
        TONGUE,
      ),
      ...[1, -1].flatMap((side) =>
        [0.55, 0.85].map((share) =>
          ball(
            chin.move(side * thick * 0.42, thick * 0.62, size * 0.2 + snout * share),
            [thick * 0.11, thick * 0.24, thick * 0.11],
            TOOTH,
          ),
        ),
      ),
    );
  }
  for (const side of [1, -1]) parts.push(...ear(at, head, side, coat), ...weapons(at, head, side));
  const [ramp, tone] = head.eyes ?? [RAMP.dark, 1];
  // Each eye faces ahead plus 1.1 times sideways, about 48 degrees outwards, as suits eyes on the
  // sides of a head. A skull of 0.098 gets marks of 1 by 1, one above 0.16 gets 2 by 2.
  const marks = [1, -1].map(
    (side): Mark => ({
      at: at.point(side * size * 0.6, size * 0.2, size * 0.72),
      facing: [
        at.z[0] + at.x[0] * side * 1.1,
        at.z[1] + at.x[1] * side * 1.1,
        at.z[2] + at.x[2] * side * 1.1,
      ],
      ramp,
      tone,
      width: size > 0.11 ? 2 : 1,
      height: size > 0.16 ? 2 : 1,
    }),
  );
  return { parts, marks };
}

export function ear(at: Frame, { ears, size }: BeastHead, side: number, coat: Material): Part[] {
  const root = at.point(side * size * 0.6, size * 0.62, -size * 0.1);
  switch (ears) {
    case 'round':
      return [ball(new Frame(root), [size * 0.26, size * 0.28, size * 0.13], coat)];
    case 'pointed':
      return [
        limb(root, at.point(side * size * 0.78, size * 1.3, -size * 0.15), size * 0.26, size * 0.05, coat, {
          flat: 0.5,
          front: at.z,
        }),
      ];
    case 'long':
      return [
        limb(root, at.point(side * size * 0.7, size * 1.5, 0), size * 0.17, size * 0.05, coat, {
          flat: 0.5,
          front: at.z,
          swell: size * 0.07,
        }),
      ];
    // This ear runs mostly sideways, so it is flattened along y and not along z like the upright
    // ones.
    case 'hanging':
      return [
        limb(root, at.point(side * size * 1.35, size * 0.35, size * 0.1), size * 0.2, size * 0.14, coat, {
          flat: 0.5,
          front: at.y,
        }),
      ];
    case 'none':
      return [];
  }
}

function weapons(
  at: Frame,
  { size, muzzle: [snout, thick], horns, tusks, fangs }: BeastHead,
  side: number,
): Part[] {
  const parts: Part[] = [];
  if (horns) {
    const [long, horn] = horns;
    // Both pieces of the horn meet here with the same thickness, so no step shows. The lower piece
    // ends at a place set by `size` alone; a longer horn therefore rises higher above the bend, by
    // 0.7 of its length.
    const bend = at.point(side * size * 1.05, size * 1.05, -size * 0.15);
    parts.push(limb(at.point(side * size * 0.45, size * 0.75, 0), bend, long * 0.16, long * 0.12, horn));
    parts.push(
      limb(
        bend,
        at.point(side * size * 1.1, size * 1.05 + long * 0.7, size * 0.1),
        long * 0.12,
        long * 0.02,
        horn,
      ),
    );
  }
  if (tusks) {
    const root = at.point(side * thick * 0.9, -size * 0.34, size * 0.4 + snout * 0.7);
    const tip = at.point(side * thick * 1.25, size * 0.05 + thick * 0.6, size * 0.5 + snout * 0.85);
    parts.push(limb(root, tip, thick * 0.26, thick * 0.08, tusks));
  }
  if (fangs) {
    // Placed from `at` and not from the jaw's frame, so the fangs stay with the upper jaw when the
    // mouth opens.
    const root = at.point(side * thick * 0.6, -size * 0.3, size * 0.42 + snout * 0.85);
    parts.push(
      limb(
        root,
        at.point(side * thick * 0.6, -size * 0.3 - thick * 2.2, size * 0.4 + snout * 0.85),
        thick * 0.2,
        thick * 0.08,
        fangs,
      ),
    );
  }
  return parts;
}
