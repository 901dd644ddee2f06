/** Hair and beards for any skull. */

import { ball, blend, limb, type Material, type Part, type Solid } from '../solids/solid';
import { type Body, headUnit } from './body';

/**
 * Builds hair and beards from a few solids placed in the head's frame and scaled by `headUnit`, so
 * one style fits heads of any size. Most hairstyles blend the same cap and hairline with pieces of
 * their own, such as locks, a bun or curls. `beard` works on its own and shares only the frame and
 * the unit.
 */
export type Hair = 'bald' | 'short' | 'long' | 'bun' | 'tail' | 'wild' | 'fringe' | 'tonsure';
export type Beard = 'short' | 'full' | 'long' | 'moustache';

/** `soft` hair frames the face: it is parted, and strands fall beside the temples. */
export function hair(body: Body, style: Hair, material: Material, soft = false): Part[] {
  if (style === 'bald') return [];
  const u = headUnit(body);
  const at = body.head;
  // A band from temple to temple instead of a cap, which leaves the crown bare. `flat` stretches
  // its half depth to 0.026 * 2.6 = 0.068 units, so it reaches round the head.
  if (style === 'tonsure') {
    return [
      limb(
        at.point(-0.068 * u, 0.012 * u, -0.02 * u),
        at.point(0.068 * u, 0.012 * u, -0.02 * u),
        0.026 * u,
        0.026 * u,
        material,
        { flat: 2.6, front: at.z },
      ),
    ];
  }
  // Higher and farther back than the skull in `head`: it rises to 0.117 units against the skull's
  // 0.102, but ends at 0.064 in front against 0.08, so the face stays free.
  const cap = ball(at.move(0, 0.034 * u, -0.026 * u), [0.084 * u, 0.083 * u, 0.09 * u], material);
  // Hairline above the forehead.
  const brow = ball(at.move(0, 0.084 * u, 0.01 * u), [0.066 * u, 0.03 * u, 0.062 * u], material);
  const back = (length: number, width: number): Solid =>
    limb(
      at.point(0, 0, -0.05 * u),
      at.point(0, -length * u, -0.075 * u),
      width * u,
      width * 0.72 * u,
      material,
      { flat: 0.55, front: at.z },
    );
  const lock = (side: number, length: number): Solid =>
    limb(
      at.point(side * 0.066 * u, 0.055 * u, 0.004 * u),
      at.point(side * 0.076 * u, -length * u, -0.004 * u),
      0.022 * u,
      0.01 * u,
      material,
      { swell: 0.006 * u },
    );
  /** From the parting to both temples, and a thin strand in front of each ear. */
  const parted = soft
    ? [1, -1].flatMap((side) => {
        // Both strands of a side meet at this point. The upper ones start at the same x of 0.014
        // for both sides, so the parting is slightly off the middle.
        const temple = at.point(side * 0.07 * u, 0.036 * u, 0.03 * u);
        return [
          limb(at.point(0.014 * u, 0.1 * u, 0.05 * u), temple, 0.019 * u, 0.013 * u, material, {
            swell: 0.005 * u,
            at: 0.5,
          }),
          limb(temple, at.point(side * 0.071 * u, -0.045 * u, 0.026 * u), 0.012 * u, 0.003 * u, material),
        ];
      })
    : [];
  switch (style) {
    case 'short':
      return [
        blend(
          0.02 * u,
          cap,
          brow,
          ...parted,
          ball(at.move(0, -0.012 * u, -0.05 * u), [0.07 * u, 0.06 * u, 0.052 * u], material),
        ),
      ];
    // Leaves out `parted`, so `soft` changes nothing here: the fringe covers the place of the
    // parting.
    case 'fringe':
      return [
        blend(
          0.02 * u,
          cap,
          brow,
          back(0.06, 0.075),
          lock(1, 0.02),
          lock(-1, 0.02),
          ball(at.move(0, 0.064 * u, 0.05 * u), [0.062 * u, 0.024 * u, 0.034 * u], material),
        ),
      ];
    case 'long':
      return [blend(0.025 * u, cap, brow, ...parted, back(0.17, 0.082), lock(1, 0.1), lock(-1, 0.1))];
    case 'bun':
      return [
        blend(0.015 * u, cap, brow, ...parted, ball(at.move(0, 0.075 * u, -0.085 * u), 0.042 * u, material)),
      ];
    case 'tail':
      return [
        blend(
          0.02 * u,
          cap,
          brow,
          ...parted,
          limb(
            at.point(0, 0.045 * u, -0.1 * u),
            at.point(0, -0.14 * u, -0.125 * u),
            0.032 * u,
            0.014 * u,
            material,
            { swell: 0.012 * u },
          ),
        ),
      ];
    case 'wild':
      return [
        blend(
          0.018 * u,
          cap,
          brow,
          ...parted,
          back(0.13, 0.095),
          lock(1, 0.07),
          lock(-1, 0.07),
          // Curls all over the crown.
          ...Array.from({ length: 13 }, (_, curl) => {
            // 2.4 radians is close to the golden angle, so successive curls do not line up in
            // rows.
            const turn = curl * 2.4;
            // 5 and 13 share no factor, so each remainder from 0 to 12 occurs once and every curl
            // gets its own distance, from 0.03 to about 0.076. Curl 1 has remainder 5 and lies at
            // about 0.049.
            const out = 0.03 + 0.05 * ((curl * 5) % 13) * 0.077;
            const [x, z] = [Math.sin(turn) * out, Math.cos(turn) * out - 0.03];
            // Lifts the curl onto a sphere of radius 0.085 around the cap's centre. `Math.max`
            // keeps the root from becoming NaN if a curl were placed outside that radius.
            const y = 0.034 + Math.sqrt(Math.max(0, 0.085 ** 2 - x * x - (z + 0.026) ** 2));
            return ball(at.move(x * u, y * u, z * u), 0.019 * u, material);
          }),
        ),
      ];
  }
}

export function beard(body: Body, style: Beard, material: Material): Part[] {
  const u = headUnit(body);
  const at = body.head;
  const lip = limb(
    at.point(-0.026 * u, -0.034 * u, 0.078 * u),
    at.point(0.026 * u, -0.034 * u, 0.078 * u),
    0.011 * u,
    0.011 * u,
    material,
  );
  if (style === 'moustache') return [lip];
  const chin = ball(at.move(0, -0.07 * u, 0.042 * u), [0.05 * u, 0.036 * u, 0.044 * u], material);
  if (style === 'short') return [blend(0.01 * u, chin)];
  // Depth of the tip below the head's centre, not the length of the hair. The strand starts at
  // 0.07, so it hangs 0.13 units when long and 0.04 when full.
  const length = style === 'long' ? 0.2 : 0.11;
  return [
    blend(
      0.015 * u,
      chin,
      lip,
      limb(
        at.point(0, -0.07 * u, 0.05 * u),
        at.point(0, -length * u, 0.07 * u),
        0.046 * u,
        0.014 * u,
        material,
        { flat: 0.6, front: at.z },
      ),
    ),
  ];
}
