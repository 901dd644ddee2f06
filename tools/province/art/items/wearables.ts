/** Everything that can be worn: the parts of the body that it covers, and additional shapes. */

import { type Body, headUnit } from '../figures/body';
import { bareBody, type Covering } from '../figures/flesh';
import {
  cloth,
  DARK_LEATHER,
  GOLD,
  hide,
  LEATHER,
  LINEN,
  MAIL,
  PALE_LEATHER,
  STEEL,
  trimmed,
} from '../figures/materials';
import { belt, cape, cops, type Headgear, headgear, mantle, pauldrons, skirt } from '../figures/wear';
import { RAMP } from '../palette';
import { ball, limb, type Material, type Part, ring } from '../solids/solid';

/** Cloth that can be dyed. */
const CLOTH = cloth(RAMP.blue, 6);
/**
 * The same ramp as CLOTH in a darker tone, so both parts of a garment belong to one colour.
 */
const DEEP = cloth(RAMP.blue, 4.4);
/**
 * The `hidden` flag is what counts: withoutBody removes solids by it, not by their colour.
 */
const HIDDEN: Material = { ramp: RAMP.stone, tone: 0, hidden: true };

export interface Wearable {
  /**
   * Areas that are left out stay hidden, because onBody fills them in from NAKED.
   */
  readonly covers?: Partial<Covering>;
  /** Thickness relative to the body. */
  readonly thick?: number;
  /**
   * Receives the body as it is, not the thickened copy, so shapes that should lie over the garment
   * need their own allowance.
   */
  readonly more?: (body: Body) => readonly Part[];
  /** Headgear, which is hollow. */
  readonly hollow?: boolean;
}

type Cut = (look: number, female: boolean) => Wearable;

type Sleeves = 'none' | 'short' | 'long';

/**
 * `arms` allows plain sleeves on a decorated garment; a stripe meant for the chest would otherwise
 * be painted on each sleeve too. Without sleeves the arm areas are left out, which openings uses
 * to decide on armholes.
 */
const shirt = (stuff: Material, sleeves: Sleeves = 'long', thick = 1.05, arms = stuff): Wearable => ({
  covers: {
    chest: stuff,
    belly: stuff,
    ...(sleeves === 'none' ? {} : { upperArms: arms }),
    ...(sleeves === 'long' ? { forearms: arms } : {}),
  },
  thick,
});
/**
 * Without `shins` the trousers end at the knee.
 */
const trousers = (stuff: Material, shins = true, thick = 1.05): Wearable => ({
  covers: { hips: stuff, thighs: stuff, ...(shins ? { shins: stuff } : {}) },
  thick,
});
const footwear = (stuff: Material, tall: boolean, thick = 1.12): Wearable => ({
  covers: { feet: stuff, ...(tall ? { shins: stuff } : {}) },
  thick,
});
const over = (more: (body: Body) => readonly Part[]): Wearable => ({ more });
/**
 * Replaces `more` of the first garment instead of adding to it, so `under` should be one that has
 * only covers.
 */
const both = (under: Wearable, more: (body: Body) => readonly Part[]): Wearable => ({ ...under, more });

/** A stripe down the front and around the hem. */
const edged = (stuff: Material, ramp: Parameters<typeof cloth>[0], tone: number): Material =>
  trimmed(stuff, ramp, tone, (x, y, z) => y < 0.04 || (z > 0 && Math.abs(x) < 0.018));
/**
 * The test on z limits the stripe to the front; without it the back would get one too.
 */
const fronted = (stuff: Material, ramp: Parameters<typeof cloth>[0], tone: number): Material =>
  trimmed(stuff, ramp, tone, (x, _y, z) => z > 0 && Math.abs(x) < 0.016);

/** Folds from the waist to the hem. */
const pleated = (stuff: Material): Material =>
  trimmed(
    stuff,
    stuff.ramp,
    stuff.tone - 1.6,
    (x, _y, z) => Math.abs(((Math.atan2(x, z) / Math.PI + 1) * 9) % 1) < 0.28,
  );
/** A broad border at the hem. */
const hemmed = (stuff: Material, ramp: Parameters<typeof cloth>[0], tone: number): Material =>
  trimmed(stuff, ramp, tone, (_x, y) => y < 0.045 || (y > 0.065 && y < 0.08));

/**
 * Only the covers of the shirt are used. Sleeves and hips are plain CLOTH, while `stuff` decorates
 * chest and belly, and the skirt is pleated unless another material is given.
 */
const dress = (stuff: Material, long: number, sleeves: Sleeves, fall = pleated(stuff)): Wearable => {
  const { covers = {} } = shirt(stuff, sleeves, 1.05, CLOTH);
  return { covers: { ...covers, hips: CLOTH }, thick: 1.05, more: (body) => [skirt(body, long, fall)] };
};

/** Bare shoulders, a dark bodice with a border of lace, and a wide skirt below a girdle. */
const eveningGown = (ramp: Parameters<typeof cloth>[0]): Wearable => {
  // The border follows a curve, low in the middle and higher at the sides: it starts at 0.062 for
  // x = 0 and at 0.102 for x = 0.1.
  const bodice = trimmed(
    DEEP,
    ramp,
    10,
    (x, y, z) => z > 0 && (Math.abs(x) < 0.012 || y > 0.062 + x * x * 4),
  );
  const girdle = cloth(ramp, 9);
  // Upper arms are left out of the covers, which keeps the shoulders bare.
  return {
    covers: { chest: bodice, belly: DEEP, hips: CLOTH },
    thick: 1.05,
    more: (body) => [skirt(body, 1, hemmed(pleated(CLOTH), ramp, 9), 1.5), ...belt(body, girdle, GOLD)],
  };
};

/** Straps across the chest from both shoulders. */
const straps = (crossed: boolean) =>
  over((body) => {
    const s = body.scale;
    // A point on the front of the chest. Depth decreases towards the sides to follow its curve:
    // 0.118 in the middle, 0.102 at x = 0.1.
    const front = (x: number, y: number) => body.chest.point(x * s, y * s, (0.118 - Math.abs(x) * 0.16) * s);
    // Crossed straps run from 0.1 on one side to 0.1 on the other; otherwise they drop to 0.08 on
    // their own side.
    return [1, -1].flatMap((side) => [
      limb(
        front(side * 0.1, 0.14),
        front(crossed ? side * -0.1 : side * 0.08, -0.16),
        0.016,
        0.016,
        LEATHER,
        { flat: 0.5, front: body.chest.z },
      ),
    ]);
  });

const sash = over((body) => {
  const s = body.scale;
  // Gold above and below the middle of the band, which leaves a plain strip 0.032 high.
  const stripe = trimmed(CLOTH, RAMP.gold, 8, (_x, y) => Math.abs(y) > 0.016);
  return [
    ...belt(body, stripe, GOLD),
    limb(
      body.pelvis.point(0.1 * s, 0.1 * s, 0.1 * s),
      body.pelvis.point(0.13 * s, -0.22 * s, 0.13 * s),
      0.03,
      0.038,
      CLOTH,
      { flat: 0.4, front: body.pelvis.z },
    ),
  ];
});

/**
 * `hollow` makes openings draw the dark inside of the hat instead of holes for neck and arms.
 */
const hat = (kind: Headgear, material: Material, second?: Material): Wearable => ({
  ...over((body) => headgear(body, kind, material, second)),
  hollow: true,
});

/**
 * In the order of the looks. The gold lines on the second form a V that widens upwards: at y = 0.1
 * they lie at x = 0.08 on both sides, each 0.018 wide.
 */
const CUIRASSES: readonly Material[] = [
  STEEL,
  trimmed(STEEL, RAMP.gold, 8.5, (x, y, z) => z > 0 && Math.abs(Math.abs(x) - y * 0.5 - 0.03) < 0.009),
  MAIL,
];
/**
 * The position is the look, so reordering this list changes the helms; Helm also relies on look 3
 * being the horned one, whose second material is cream.
 */
const HELMS = ['barbute', 'kettle', 'greatHelm', 'horned', 'coif'] as const satisfies readonly Headgear[];

/**
 * Keys are item names, and each function turns the item's look into a garment. The two pauldrons
 * share one call of the same shape: the left one takes its first two parts and the right one the
 * rest, so they depend on the order in which pauldrons returns them.
 */
const CUTS: Readonly<Record<string, Cut>> = {
  // Armour
  Cuirass: (look) => ({
    ...shirt(CUIRASSES[look] ?? STEEL, 'none', 1.12),
    more: (body) => [skirt(body, 0.2, CUIRASSES[look] ?? STEEL, 0.5)],
  }),
  Gauntlets: (look) => ({ covers: { hands: STEEL, forearms: look === 1 ? MAIL : STEEL }, thick: 1.2 }),
  Greaves: (look) =>
    both({ covers: { thighs: look === 1 ? MAIL : STEEL, shins: STEEL }, thick: 1.12 }, (body) =>
      cops([body.leftLeg, body.rightLeg], STEEL, 0.068 * body.scale),
    ),
  'Left Pauldron': () => over((body) => pauldrons(body, STEEL, 1.05).slice(0, 2)),
  'Right Pauldron': () => over((body) => pauldrons(body, STEEL, 1.05).slice(2)),
  Helm: (look) => hat(HELMS[look] ?? 'barbute', STEEL, look === 3 ? { ramp: RAMP.cream, tone: 10 } : STEEL),
  "Lord's Mail": () => ({
    ...shirt(
      trimmed(MAIL, RAMP.gold, 9, (x, y, z) => z > 0 && Math.hypot(x, y) < 0.05),
      'long',
      1.1,
    ),
    more: (body) => [skirt(body, 0.36, MAIL)],
  }),
  'Ebony Mail': () => ({
    ...shirt({ ...MAIL, ramp: RAMP.dark, tone: 8 }, 'long', 1.12),
    more: (body) => [
      ...pauldrons(body, { ramp: RAMP.dark, tone: 9, shine: 0.8 }),
      skirt(body, 0.34, { ...MAIL, ramp: RAMP.dark, tone: 8 }),
    ],
  }),
  'Masque of Clavicus Vile': () => hat('greatHelm', GOLD, { ramp: RAMP.red, tone: 7 }),
  "Shifter's Shirt": () =>
    shirt(trimmed(cloth(RAMP.plum, 6), RAMP.teal, 9, (x, y) => Math.sin(x * 60) * Math.sin(y * 60) > 0.3)),

  // Tops
  Straps: (look) => straps(look === 0),
  // A ring around each arm, halfway down the upper arm.
  Armbands: () =>
    over((body) =>
      [body.leftArm, body.rightArm].map(({ root, upper }) =>
        ring(root.move(0, -upper * 0.5, 0), 0.052 * body.scale, 0.014, GOLD),
      ),
    ),
  Vest: (look) =>
    shirt(look === 1 ? fronted(hide(RAMP.blue, 5), RAMP.gold, 8) : hide(RAMP.blue, 5), 'none', 1.08),
  'Linen Shirt': (look) => shirt(CLOTH, look === 1 ? 'short' : 'long'),
  'Fine Shirt': (look) => shirt(fronted(CLOTH, look === 1 ? RAMP.cream : RAMP.gold, 9), 'long', 1.05, CLOTH),
  'Peasant Blouse': (look) => shirt(CLOTH, look === 2 ? 'long' : 'short'),
  'Fine Blouse': (look) =>
    shirt(fronted(CLOTH, look === 1 ? RAMP.gold : RAMP.cream, 10), 'long', 1.05, CLOTH),
  Tunic: (look) =>
    both(shirt(CLOTH, look === 1 ? 'none' : 'short', 1.07), (body) => [
      skirt(body, 0.32, look === 2 ? edged(CLOTH, RAMP.gold, 8) : CLOTH),
      ...belt(body),
    ]),
  Surcoat: (look) =>
    both(shirt(fronted(CLOTH, look === 1 ? RAMP.cream : RAMP.gold, 9), 'none', 1.09), (body) => [
      skirt(body, 0.5, edged(CLOTH, look === 1 ? RAMP.cream : RAMP.gold, 9)),
    ]),
  // Fifteen stripes per metre, so one every 0.067, each covering a fifth of that distance. Adding
  // 1 keeps x positive, because the remainder of a negative number would be negative and shift the
  // pattern. Breeches and Kilt use the same method.
  Doublet: (look) =>
    both(
      shirt(
        trimmed(
          CLOTH,
          look === 1 ? RAMP.cream : RAMP.gold,
          8,
          (x) => Math.abs((((x + 1) * 15) % 1) - 0.5) > 0.4,
        ),
        'long',
        1.08,
      ),
      (body) => [skirt(body, 0.18, CLOTH)],
    ),
  Kimono: (look) =>
    both(shirt(CLOTH, 'long', 1.1), (body) => [
      skirt(
        body,
        0.8,
        look === 1 ? edged(CLOTH, RAMP.gold, 8) : look === 2 ? edged(CLOTH, RAMP.red, 6) : CLOTH,
        0.7,
      ),
      ...belt(body, cloth(RAMP.red, 5), cloth(RAMP.red, 6)),
    ]),
  Robe: (look) =>
    both(
      shirt(look === 0 ? CLOTH : fronted(CLOTH, look === 1 ? RAMP.gold : RAMP.cream, 9), 'long', 1.1, CLOTH),
      (body) => [
        skirt(body, 1, look === 0 ? CLOTH : edged(CLOTH, look === 1 ? RAMP.gold : RAMP.cream, 9)),
        ...belt(body, LINEN),
      ],
    ),
  Bodice: (look) => ({ covers: { chest: look === 1 ? fronted(CLOTH, RAMP.cream, 10) : CLOTH }, thick: 1.05 }),
  // The chest is listed although it is hidden, so openings still finds a chest and adds the
  // linings for neck and arms. The lacing is a column 0.06 wide at the front, with a lace every
  // 0.033 in height.
  Corset: (look) => ({
    covers: {
      chest: HIDDEN,
      belly: trimmed(
        look === 1 ? DEEP : CLOTH,
        RAMP.cream,
        10,
        (x, y, z) => z > 0 && Math.abs(x) < 0.03 && Math.abs((((y + 2) * 30) % 1) - 0.5) > 0.26,
      ),
    },
    thick: 1.08,
  }),
  'Casual Dress': (look) =>
    dress(
      look === 1 ? fronted(CLOTH, RAMP.cream, 10) : CLOTH,
      look === 2 ? 0.6 : 0.85,
      'short',
      look === 1 ? hemmed(pleated(CLOTH), RAMP.cream, 10) : pleated(CLOTH),
    ),
  'Evening Gown': (look) => eveningGown(look === 1 ? RAMP.cream : RAMP.gold),
  'Day Gown': (look) => dress(fronted(CLOTH, look === 1 ? RAMP.cream : RAMP.gold, 9), 0.97, 'long'),
  Sash: () => sash,

  // Cloaks
  'Plain Cloak': (look) =>
    over((body) => [
      cape(body, CLOTH),
      ...(look === 1 ? headgear(body, 'hood', CLOTH) : [mantle(body, CLOTH)]),
    ]),
  'Formal Cloak': (look) =>
    over((body) => [
      cape(body, CLOTH),
      mantle(body, look === 1 ? { ramp: RAMP.cream, tone: 11, grain: 'fur' } : fronted(CLOTH, RAMP.gold, 8)),
      ball(body.chest.move(0, 0.12, 0.13), 0.022, GOLD),
    ]),
  'Half-Cape': () => over((body) => [mantle(body, CLOTH), cape(body, CLOTH, 0.5)]),

  // Below the belt
  Breeches: (look) =>
    trousers(
      look === 1 ? trimmed(CLOTH, RAMP.cream, 9, (x) => Math.abs((((x + 1) * 22) % 1) - 0.5) > 0.36) : CLOTH,
      false,
      1.1,
    ),
  'Fine Breeches': () => trousers(trimmed(CLOTH, RAMP.gold, 8, (x, _y, z) => Math.abs(z) < 0.008 && x !== 0)),
  'Work Trousers': (look) =>
    look === 1 ? both(trousers(CLOTH, true, 1.1), (body) => belt(body)) : trousers(CLOTH, true, 1.1),
  // Lines every 0.083 in both directions give a check.
  Kilt: (look) =>
    over((body) => [
      skirt(
        body,
        0.42,
        trimmed(
          CLOTH,
          look === 1 ? RAMP.gold : RAMP.grass,
          6,
          (x, y) => Math.abs((((x + 1) * 12) % 1) - 0.5) > 0.4 || Math.abs((((y + 1) * 12) % 1) - 0.5) > 0.4,
        ),
      ),
      ...belt(body),
    ]),
  // The flat limb is the flap, which hangs from the front of the hips and moves with the pelvis.
  Loincloth: () =>
    both({ covers: { hips: CLOTH }, thick: 1.03 }, (body) => [
      limb(
        body.pelvis.point(0, 0.06, 0.11 * body.scale),
        body.pelvis.point(0, -0.26 * body.scale, 0.14 * body.scale),
        0.07,
        0.075,
        CLOTH,
        { flat: 0.2, front: body.pelvis.z },
      ),
    ]),
  'Long Skirt': (look) =>
    over((body) => [skirt(body, 0.95, look === 1 ? hemmed(pleated(CLOTH), RAMP.cream, 10) : pleated(CLOTH))]),
  'Tight Skirt': (look) => over((body) => [skirt(body, look === 1 ? 0.75 : 0.45, CLOTH, 0.2)]),

  // Feet
  Sandals: () =>
    both(
      {
        covers: { feet: trimmed(PALE_LEATHER, RAMP.skin, 9, (_x, y) => y > -0.004 && y < 0.016) },
        thick: 1.05,
      },
      (body) =>
        [body.leftLeg, body.rightLeg].flatMap(({ end }) =>
          [0.03, 0.09].map((y) => ring(end.move(0, y, 0), 0.042 * body.scale, 0.008, PALE_LEATHER)),
        ),
    ),
  Shoes: () => footwear(LEATHER, false),
  'Tall Boots': () =>
    both(footwear(DARK_LEATHER, true, 1.2), (body) =>
      [body.leftLeg, body.rightLeg].map(({ middle }) =>
        ring(middle.move(0, -0.03, 0), 0.066 * body.scale, 0.014, LEATHER),
      ),
    ),
  Boots: () => footwear(LEATHER, true, 1.14),
};

/** Armour and clothing both have an item named "Boots". */
const PLATE_BOOTS: Cut = (look) => footwear(look === 1 ? MAIL : STEEL, true, 1.2);

/**
 * The group matters for boots alone. An unknown name yields undefined instead of an error, so the
 * caller must be ready for an item without a shape.
 */
export function wearableOf(name: string, group: string, look: number, female: boolean): Wearable | undefined {
  return (group === 'Armor' && name === 'Boots' ? PLATE_BOOTS : CUTS[name])?.(look, female);
}

/**
 * Every area must be present: the covers of a garment are laid over this, and what they don't name
 * stays hidden.
 */
const NAKED: Covering = {
  chest: HIDDEN,
  belly: HIDDEN,
  hips: HIDDEN,
  upperArms: HIDDEN,
  forearms: HIDDEN,
  hands: HIDDEN,
  thighs: HIDDEN,
  shins: HIDDEN,
  feet: HIDDEN,
};

/** The item on an invisible body. On the ground it has a simpler shape. */
export function onBody(
  { covers, thick = 1, more }: Wearable,
  body: Body,
  female: boolean,
  cut: typeof bareBody = bareBody,
): Part[] {
  const { girth, shoulders, hips } = body.build;
  // Shoulders and hips grow half as much as the girth. With thick = 1.2 the girth is multiplied by
  // 1.2, but the shoulders by 1.1, so heavy clothes don't make the figure too broad.
  const wide = 1 + (thick - 1) * 0.5;
  // A copy, because the hidden body and the additional shapes still need the original measures.
  const thicker: Body = {
    ...body,
    build: { ...body.build, girth: girth * thick, shoulders: shoulders * wide, hips: hips * wide },
  };
  const under = [...cut(body, NAKED, { female }), ...skull(body, HIDDEN)];
  // First the hidden body, then the garment as a second, thicker body in which the covered areas
  // are visible, then the additional shapes. Items made of `more` alone skip the second body. The
  // hidden solids stay in the list until withoutBody takes them out.
  return [
    ...under,
    ...(covers ? cut(thicker, { ...NAKED, ...covers }, { female, thick: thick * 1.03 }) : []),
    ...(more?.(body) ?? []),
  ];
}

/**
 * An ellipsoid in head units. It serves as the hidden head in onBody and, in dark lining, as the
 * inside of a helm.
 */
function skull(body: Body, material: Material): Part[] {
  const u = headUnit(body);
  return [ball(body.head.move(0, -0.012 * u, 0), [0.074 * u, 0.094 * u, 0.086 * u], material)];
}

const LINING: Material = { ramp: RAMP.dark, tone: 4, shading: 0.5 };

/** Openings for neck and arms, visible when nobody wears the item. */
export function openings({ covers, hollow, thick = 1 }: Wearable, body: Body): Part[] {
  if (hollow) return skull(body, LINING);
  // Without a covered chest, as with trousers or boots, there is no hole to show.
  if (!covers?.chest) return [];
  // Includes the thickness, so the linings grow with the garment.
  const s = body.scale * thick;
  const neck = ball(body.neck.move(0, -0.035 * s, 0.022 * s), [0.062 * s, 0.03 * s, 0.055 * s], LINING);
  // Short sleeves are enough to close the armholes.
  if (covers.upperArms) return [neck];
  // `side` mirrors the small sideways shift, so both linings move symmetrically.
  return [
    neck,
    ...[body.leftArm, body.rightArm].map(({ root, side }) =>
      ball(root.move(side * -0.012, -0.03 * s, 0.01), [0.03 * s, 0.066 * s, 0.05 * s], LINING),
    ),
  ];
}

/** Removes the invisible body. */
export function withoutBody(parts: readonly Part[]): Part[] {
  return parts.flatMap((part): Part[] => {
    // A single solid is either kept or dropped.
    if (!('parts' in part)) return part.material.hidden ? [] : [part];
    // In a blended group the visible solids are kept, and a group with none left disappears
    // entirely. The filtered group is a new object; the one passed in is not changed.
    const seen = part.parts.filter(({ material }) => !material.hidden);
    return seen.length ? [{ ...part, parts: seen }] : [];
  });
}
