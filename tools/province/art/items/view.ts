/** First-person view of the player's hands and weapons: x to the right, y up, z towards the camera. */

import type { TextureRecord } from '../../../../src/assets/records';
import {
  DRAW_FRAMES,
  duringSwing,
  HANDS_VIEW,
  READY_HAND,
  SWING_HANDS,
  SWING_MOMENTS,
  VIEW_BEYOND,
  WEAPON_VIEW_FRAMES,
} from '../../../../src/core/codes/textures';
import { clamp, mix } from '../../../../src/core/maths/scalar';
import type { Vec3 } from '../../../../src/core/units';
import type { ItemTemplate } from '../../../../src/rules/items/item';
import { ITEM_TEMPLATES } from '../../../../src/rules/items/templates';
import { weaponHands } from '../../../../src/rules/items/weapons';
import { BLADE_FLAT } from '../figures/arms';
import { cloth, fur, glowing, LEATHER, LINEN, STEEL, skin as skinOf } from '../figures/materials';
import { RAMP, type Ramp } from '../palette';
import { between, Frame, unit } from '../solids/frame';
import { carried, scaled } from '../solids/placing';
import { type Model, shoot } from '../solids/shoot';
import { ball, blend, KIND, limb, type Material, type Part } from '../solids/solid';
import { flame } from '../things/household';
import { GOODS } from './goods';
import { NOTHING } from './nothing';
import { ARMS } from './weapons';

/** Pixels per image, and per metre at arm's length, which equals the height of the view. */
const WIDTH = 320;
const PER_METRE = 240;
/**
 * VIEW_BEYOND is a share of the view's height, added once above and once below: a value of 0.1
 * would give 288 pixels.
 */
const HEIGHT = Math.round(PER_METRE * (1 + VIEW_BEYOND * 2));
/** Models are enlarged, as for all small objects. */
const LARGER = 3;

/** Position of the fist and direction of the weapon. 0, 0 is the centre of the view. */
interface Grip {
  readonly hand: Vec3;
  readonly tip: Vec3;
}
/**
 * Every hand lies at depth 0, and the direction is brought to length 1, so tips may be written
 * without being normalised.
 */
const grip = ([x, y]: readonly [number, number], tip: Vec3): Grip => ({ hand: [x, y, 0], tip: unit(tip) });

/** Held low and forward, below the crosshair. */
const READY = grip(READY_HAND, [-0.34, 0.66, -0.72]);
type Swing = Exclude<keyof typeof WEAPON_VIEW_FRAMES, 'ready'>;
/** Directions of the weapon during each swing: raised, swinging, hit, finished. */
const TIPS: Record<Swing, readonly Vec3[]> = {
  side: [
    [0.5, 0.8, -0.1],
    [0.1, 0.62, -0.6],
    [-0.82, 0.34, -0.45],
    [-0.95, -0.12, -0.2],
  ],
  down: [
    [0.2, 0.92, 0.2],
    [-0.08, 0.8, -0.55],
    [-0.3, 0.42, -0.85],
    [-0.42, -0.3, -0.8],
  ],
  up: [
    [0.62, -0.3, -0.6],
    [0.1, 0.42, -0.85],
    [-0.42, 0.8, -0.4],
    [-0.5, 0.84, 0.05],
  ],
  thrust: [
    [-0.3, 0.5, -0.6],
    [-0.42, 0.56, -0.7],
    [-0.32, 0.5, -0.8],
    [-0.4, 0.6, -0.6],
  ],
};

interface Skin {
  readonly hand: Material;
  readonly sleeve: Material;
}
const HUMAN: Skin = { hand: skinOf(RAMP.skin, 9.6), sleeve: cloth(RAMP.wood, 6) };

/** Scale of hands and weapons, which are closer to the camera than their target. */
const NEAR = 1.32;

/** In close-up a blade has a groove along its middle and bright edges. */
function groundBlade(part: Part): Part {
  // A blended group has a list of solids instead of a kind, and passes through unchanged.
  if (!('kind' in part)) return part;
  // The cheeks of axes are darker than their edges, and dented.
  if (part.kind === KIND.plate)
    return { ...part, material: { ...part.material, tone: part.material.tone - 2, grain: 'stone' } };
  if (part.kind !== KIND.limb) return part;
  const [long = 1, start = 0, end = 0, , , flat = 1] = part.sizes;
  // What remains are limbs; those less flat than a blade keep their material.
  if (flat < BLADE_FLAT) return part;
  const { ramp, tone } = part.material;
  const paint: Material['paint'] = (_x, y, z) => {
    // 0 along the middle and 1 at the edge. With radii 0.02 and 0.01 and flat 2, the half width
    // halfway up is 0.03, so z = 0.006 gives 0.2 and lies in the groove. The clamp stops the width
    // from being extrapolated past the ends.
    const across = Math.abs(z) / (flat * mix(start, end, clamp(y / long, 0, 1)));
    // A section that narrows to half or less is a point, and has no groove.
    if (across < 0.24 && end > start * 0.5) return { ramp, tone: tone - 3.4 };
    return across > 0.7 ? { ramp, tone: tone + 1.8 } : undefined;
  };
  return { ...part, material: { ...part.material, paint } };
}

/**
 * The arms are built at the origin, so enlarging them leaves the grip where it is. Only then are
 * they carried into the hand; the other order would enlarge the hand's position as well.
 */
const held = (arms: (at: Frame) => readonly Part[], at: Frame): Part[] =>
  arms(new Frame([0, 0, 0])).map((part) => carried(scaled(groundBlade(part), NEAR), at));

/** A fist around the frame's y axis. The arm comes from below the image. */
function fist(at: Frame, elbow: Vec3, { hand, sleeve }: Skin): Part[] {
  const n = NEAR;
  // Converts fist coordinates to view coordinates. It enlarges positions only, which is why each
  // radius below is multiplied by n separately.
  const p = (x: number, y: number, z: number): Vec3 => at.point(x * n, y * n, z * n);
  // Each finger is two limbs that share a joint and its radius. The factors 0.96 and 0.9 draw the
  // fingertips together: the outer ones start at 0.036 and end at 0.0324.
  const fingers = [-0.036, -0.012, 0.012, 0.036].flatMap((y) => [
    limb(p(0.03, y, -0.034), p(-0.012, y * 0.96, -0.044), 0.0165 * n, 0.015 * n, hand),
    limb(p(-0.012, y * 0.96, -0.044), p(-0.036, y * 0.9, -0.012), 0.015 * n, 0.0125 * n, hand),
  ]);
  const wrist = p(0.064, -0.028, 0.04);
  // A point on the straight line from the wrist (0) to the elbow (1). The elbow is given in view
  // coordinates and is not enlarged.
  const towards = (share: number): Vec3 => [
    wrist[0] + (elbow[0] - wrist[0]) * share,
    wrist[1] + (elbow[1] - wrist[1]) * share,
    wrist[2] + (elbow[2] - wrist[2]) * share,
  ];
  // The forearm is bare up to 0.24 of its length, then sleeved. The cuff covers 0.24 to 0.33 and
  // is slightly wider than the sleeve there, so it stays visible on top of it.
  return [
    blend(
      0.014 * n,
      ball(at.move(0.034 * n, 0, 0.004), [0.034 * n, 0.05 * n, 0.038 * n], hand),
      limb(p(0.032, -0.008, 0.01), wrist, 0.037 * n, 0.033 * n, hand),
    ),
    ...fingers,
    blend(
      0.008 * n,
      limb(p(0.036, 0.04, 0.022), p(0.002, 0.056, 0.012), 0.018 * n, 0.0155 * n, hand),
      limb(p(0.002, 0.056, 0.012), p(-0.03, 0.05, -0.004), 0.0155 * n, 0.012 * n, hand),
    ),
    limb(wrist, towards(0.24), 0.034 * n, 0.041 * n, hand),
    limb(towards(0.24), elbow, 0.05 * n, 0.085 * n, sleeve),
    limb(towards(0.24), towards(0.33), 0.056 * n, 0.058 * n, LEATHER),
  ];
}

/**
 * The elbow goes out to its own side and stays at least 0.46 below the hand. A right hand at 0.2,
 * -0.3 gives 0.56, -0.8; a hand at height -0.5 lowers the elbow to -0.96.
 */
const elbowOf = ([x, y]: Vec3, side: 1 | -1): Vec3 => [x * 0.5 + side * 0.46, Math.min(-0.8, y - 0.46), 0.1];
/**
 * The frame's y axis runs from the hand along the weapon, as both the weapons and the fist expect.
 * The last argument is the same for every pose, so the turn about that axis has one common
 * reference.
 */
const frameOf = ({ hand, tip }: Grip): Frame =>
  Frame.along(hand, [hand[0] + tip[0], hand[1] + tip[1], hand[2] + tip[2]], [-0.8, 0, 0.6]);

function picture(frames: readonly Part[][], perSecond = 0): TextureRecord {
  // The enlargement is cancelled by the smaller perMetre below: 0.1 m becomes 0.3, which at 80
  // pixels per metre is still 24 pixels. Change both together.
  const models = frames.map((parts): Model => ({ parts: parts.map((part) => scaled(part, LARGER)) }));
  return shoot(models, {
    pitch: 0,
    perMetre: PER_METRE / LARGER,
    framesPerSecond: perSecond,
    window: { left: -WIDTH / 2, bottom: -HEIGHT / 2, width: WIDTH, height: HEIGHT },
  });
}

/** The ready pose, then every swing in the order of its frames. */
function swings(pose: (held: Grip) => Part[]): Part[][] {
  // The ready pose takes index 0. Swings are then stored by the frame numbers in the table, so the
  // order of its entries doesn't matter, but a gap between their ranges would leave a hole in the
  // array.
  const frames = [pose(READY)];
  for (const [swing, first] of Object.entries(WEAPON_VIEW_FRAMES)) {
    if (swing === 'ready') continue;
    for (const [step, at] of SWING_MOMENTS.entries()) {
      const hand = (axis: number) => duringSwing(READY_HAND, SWING_HANDS[swing as Swing], at, axis);
      // The tips are normalised before they are mixed, so that none counts for more because of its
      // length. The mixture is shorter than 1 again, which is why it goes through grip.
      const tip = (axis: number) => duringSwing(READY.tip, TIPS[swing as Swing].map(unit), at, axis);
      frames[first + step] = pose(grip([hand(0), hand(1)], [tip(0), tip(1), tip(2)]));
    }
  }
  return frames;
}

/** A long grip is held with both hands, closer to the centre if both strike. */
function weaponFrames(arms: (at: Frame) => Part[], both: boolean): Part[][] {
  return swings((pose) => {
    // Two hands move the grip sideways to three quarters of its distance from the centre: 0.4
    // becomes 0.3. The height and the direction of the swing stay the same.
    const at = frameOf(both ? { ...pose, hand: [pose.hand[0] * 0.75, pose.hand[1], 0] } : pose);
    // The second fist sits further down the weapon's own axis. The distance is enlarged like the
    // weapon, so it stays at the same place on the grip.
    const second = at.move(0, -0.17 * NEAR, 0);
    return [
      ...held(arms, at),
      ...fist(at, elbowOf(at.origin, 1), HUMAN),
      ...(both ? fist(second, elbowOf(second.origin, -1), HUMAN) : []),
    ];
  });
}

/** The left hand holds the bow, the right one draws the string. The arrow points at the crosshair. */
function bowFrames(arms: (at: Frame) => Part[]): Part[][] {
  // One more image than DRAW_FRAMES: step 0 is the bow at rest, the last one is fully drawn, and
  // `drawn` runs from 0 to 1 between them.
  return Array.from({ length: DRAW_FRAMES + 1 }, (_, step) => {
    const drawn = step / DRAW_FRAMES;
    // While drawing, the bow hand moves from -0.14, -0.3 to 0.06, -0.18, and the bow's tilt falls
    // from 0.5 to 0.2 radians.
    const at = new Frame([-0.14 + drawn * 0.2, -0.3 + drawn * 0.12, 0]).roll(0.5 - drawn * 0.3).yaw(2.2);
    const hand: Vec3 = [0.2 + drawn * 0.1, -0.38 - drawn * 0.06, 0.12];
    const bow = held(arms, at);
    // At rest the bow keeps its straight string and the right hand is absent. The fist gets a
    // fresh frame at the same origin, so it doesn't turn with the bow.
    if (step === 0) return [...bow, ...fist(new Frame(at.origin), elbowOf(at.origin, -1), HUMAN)];
    // The string is the last part of a bow.
    const string = bow.pop();
    // The ends of the straight string are the bow's tips, already enlarged and carried into the
    // view. Two new strands join them to the nock; if the last part has no reach, no strands are
    // drawn.
    const ends = string && 'reach' in string ? [string.reach.from, string.reach.to] : [];
    const nock: Vec3 = [hand[0] - 0.03, hand[1] + 0.03, hand[2] - 0.02];
    const rest = at.point(0.02, 0.04, 0.05);
    // The point lies beyond the bow and at 0.35 of the rest's offset from the centre: a rest at
    // 0.1, -0.2 gives 0.035, -0.07.
    const tip: Vec3 = [rest[0] * 0.35, rest[1] * 0.35, -0.3];
    // The feathers take up the first 16% of the way from the nock to the bow; the steel head below
    // takes the last 14% from the bow to the tip.
    const flight = between(nock, rest, 0.16);
    return [
      ...bow,
      ...ends.map((end) => limb(end, nock, 0.006, 0.006, LINEN)),
      limb(nock, tip, 0.011, 0.004, { ramp: RAMP.tan, tone: 8 }),
      limb(nock, flight, 0.024, 0.017, cloth(RAMP.red, 7), { flat: 0.4 }),
      limb(between(rest, tip, 0.86), tip, 0.011, 0.002, STEEL),
      ...fist(new Frame(at.origin), elbowOf(at.origin, -1), HUMAN),
      ...fist(new Frame(hand), elbowOf(hand, 1), HUMAN),
    ];
  });
}

const LIGHTS = ['Torch', 'Lantern', 'Candle'];

function lightFrames(name: string): Part[][] {
  // Four moments of the flame. At the 9 frames per second that paintWeaponView passes, one round
  // lasts about 0.44 seconds.
  return [0, 0.25, 0.5, 0.75].map((time) => {
    const at = new Frame([-0.34, -0.3, 0]).roll(-0.12);
    const small = GOODS[name]!(0).map((part) => scaled(part, name === 'Torch' ? 0.78 : 0.5));
    // Height of the flame above the hand. It depends on the scale in the line before: whoever
    // changes one must adjust the other.
    const top = name === 'Torch' ? 0.345 : 0.3;
    const burning = name === 'Lantern' ? [] : flame(at.move(0, top, 0), name === 'Torch' ? 0.2 : 0.08, time);
    // The item was built around the origin: move it into the hand.
    const placed = small.map((part) => carried(part, at));
    return [...placed, ...burning, ...fist(at, elbowOf(at.origin, -1), HUMAN)];
  });
}

/** The back of a shield: boards inside its rim, and the arm it is strapped to. */
function backOf(part: Part): Part {
  // Blended groups are repainted solid by solid, since the paint belongs to each solid's own
  // material.
  if ('parts' in part) return { ...part, parts: part.parts.map((solid) => backOf(solid) as typeof solid) };
  const { kind, material } = part;
  const paint: Material['paint'] = (x, y, z) => {
    // Turned (rotationally symmetric) shapes lie on their back.
    if ((kind === KIND.turned ? y : z) > 0.002) return material.paint?.(x, y, z);
    // Boards are 0.055 wide. Adding 1 keeps the number positive, so the remainder picks one of
    // three tones. At x = 0.05 it is 19.09: board 19, tone 6.7. At x = -0.01 it is 18 exactly,
    // which is a joint with tone 3.
    const board = (x + 1) / 0.055;
    const joint = Math.abs(board - Math.round(board)) < 0.06;
    return { ramp: RAMP.wood, tone: joint ? 3 : 6 + (Math.floor(board) % 3) * 0.7 };
  };
  // Rings keep their material, so a rim made of one isn't covered with boards.
  return kind === KIND.ring ? part : { ...part, material: { ...material, paint } };
}

function shieldFrames(arms: (at: Frame) => Part[]): Part[][] {
  // Even when raised, it must not hide the foe's raised arm.
  return [-0.3, -0.2].map((x, raised) => {
    // `raised` is the index, 0 or 1: the first image holds the shield low, the second higher and
    // nearer to the centre. Almost half a turn shows its back to the viewer.
    const at = new Frame([x, raised ? -0.27 : -0.46, 0]).yaw(Math.PI - 0.35);
    const hand = at.point(-0.05, 0.03, -0.09);
    const arm = fist(new Frame(hand).roll(-0.5), [x - 0.1, Math.min(-0.8, hand[1] - 0.5), 0.2], HUMAN);
    const strap = (y: number) =>
      limb(at.point(-0.12, y, -0.03), at.point(0.12, y + 0.03, -0.03), 0.022, 0.022, LEATHER, { flat: 0.4 });
    return [...held((frame) => arms(frame).map(backOf), at), strap(0.1), strap(-0.08), ...arm];
  });
}

/**
 * The order of the tests matters. Lights come first because they are built from GOODS; items
 * without a shape in ARMS, or that can't be worn, give the empty picture; shields and bows are
 * sorted out before the swung weapons.
 */
export function paintWeaponView(record: number): TextureRecord {
  const template: ItemTemplate = ITEM_TEMPLATES[record]!;
  const { name, worn } = template;
  if (LIGHTS.includes(name)) return picture(lightFrames(name), 9);
  const arms = ARMS[name];
  if (!arms || !worn) return NOTHING;
  if (worn === 'LeftHand') return picture(shieldFrames(arms));
  if (name.includes('Bow')) return picture(bowFrames(arms));
  // `record` indexes both the templates and weaponHands, so the two must be numbered alike.
  // TWO_HANDED is declared further down, which works because it is read when the function is
  // called.
  return picture(weaponFrames(arms, weaponHands[record] === 'Both' || TWO_HANDED.includes(name)));
}

/** Artifacts that count as two-handed. */
const TWO_HANDED = ['Wabbajack', 'Volendrung', 'Chrysamere', 'Staff of Magnus'];

const CLAWED: Record<'werewolf' | 'wereboar', Skin> = {
  werewolf: { hand: fur(RAMP.stone, 5), sleeve: fur(RAMP.stone, 4.4) },
  wereboar: { hand: fur(RAMP.wood, 4.4), sleeve: fur(RAMP.wood, 3.6) },
};
/**
 * The outer and inner colour of each spell, in the order of the casting records: the first pair
 * belongs to HANDS_VIEW.casting itself.
 */
const ELEMENTS: readonly (readonly [Ramp, Ramp])[] = [
  [RAMP.red, RAMP.gold],
  [RAMP.blue, RAMP.steel],
  [RAMP.grass, RAMP.olive],
  [RAMP.gold, RAMP.straw],
  [RAMP.plum, RAMP.teal],
];
/**
 * A count, not an index: this holds as long as the saddle is the highest record.
 */
export const HANDS_RECORDS = HANDS_VIEW.saddle + 1;

/** A hand that holds on to a ledge: its back, and the fingers over the edge. */
function ledgeHand(): Part[] {
  const { hand, sleeve } = HUMAN;
  const at = new Frame([0.26, 0.2, 0]).roll(-0.08);
  // The four fingers differ in length by this table. The first limb runs up to the edge, the
  // second bends away from the viewer over it.
  const fingers = [-0.054, -0.018, 0.018, 0.054].flatMap((x, finger) => {
    const top = [0.068, 0.08, 0.076, 0.058][finger]!;
    return [
      limb(at.point(x, 0, 0.01), at.point(x * 1.06, top, 0.006), 0.0215, 0.0195, hand),
      limb(at.point(x * 1.06, top, 0.006), at.point(x * 1.06, top + 0.004, -0.06), 0.0195, 0.016, hand),
    ];
  });
  const wrist = at.point(0.01, -0.11, 0.01);
  const elbow: Vec3 = [0.33, -0.8, 0.16];
  const cuff: Vec3 = [wrist[0] + 0.012, wrist[1] - 0.1, wrist[2] + 0.02];
  return [
    blend(
      0.02,
      ball(at.move(0, -0.03, 0.008), [0.068, 0.062, 0.034], hand),
      limb(at.point(0.004, -0.06, 0.01), wrist, 0.046, 0.04, hand),
      limb(at.point(-0.05, -0.05, 0.014), at.point(-0.098, 0.012, 0.008), 0.024, 0.019, hand),
    ),
    ...fingers,
    limb(wrist, cuff, 0.042, 0.05, hand),
    limb(cuff, elbow, 0.064, 0.1, sleeve),
    limb(cuff, [cuff[0] + 0.006, cuff[1] - 0.06, cuff[2]], 0.071, 0.074, LEATHER),
  ];
}

/** Neck, mane and ears of the horse as seen by its rider. `nod` moves the head. */
function horseAhead(nod: number): Part[] {
  const coat: Material = fur(RAMP.wood, 6.2);
  const dark: Material = fur(RAMP.dark, 4);
  // Ears, reins and mane take their height from this point. The lower ends of neck and reins are
  // fixed, so a nod bends the horse instead of shifting it.
  const poll: Vec3 = [0, -0.2 - nod, -0.3];
  const ears = [-1, 1].flatMap((side) => {
    const root: Vec3 = [side * 0.052, poll[1] + 0.05, -0.31];
    const tip: Vec3 = [side * 0.078, poll[1] + 0.165, -0.32];
    return [
      limb(root, tip, 0.032, 0.008, coat),
      limb([root[0], root[1] + 0.02, -0.285], [tip[0], tip[1] - 0.03, -0.3], 0.015, 0.005, dark),
    ];
  });
  // Seven locks from the rider (0) to the head (1). A lock halfway up moves by half the nod, and
  // locks get thinner towards the head.
  const mane = [0, 1, 2, 3, 4, 5, 6].map((lock) => {
    const up = lock / 6;
    const y = -0.8 + (poll[1] + 0.8) * up;
    const z = 0.1 - 0.36 * up;
    return limb(
      [0.006, y + 0.03, z + 0.02],
      [0.075 - up * 0.03, y - 0.07, z + 0.06],
      0.04 - up * 0.012,
      0.014,
      dark,
    );
  });
  const reins = [-1, 1].map((side) =>
    limb([side * 0.24, -0.82, 0.2], [side * 0.085, poll[1] - 0.1, -0.2], 0.009, 0.007, LEATHER),
  );
  return [
    blend(
      0.05,
      limb([0, -0.95, 0.12], [0, poll[1] - 0.07, -0.22], 0.15, 0.08, coat),
      ball(new Frame(poll), [0.066, 0.07, 0.1], coat),
    ),
    ...ears,
    ...mane,
    limb([0, poll[1] + 0.05, -0.27], [0.012, poll[1] + 0.0, -0.2], 0.03, 0.022, dark),
    ...reins,
  ];
}

export function paintHands(record: number): TextureRecord {
  // Saddle and ledge must be tested before the casting range, which has no upper limit and would
  // otherwise look up a spell for the saddle.
  if (record === HANDS_VIEW.saddle) return picture([horseAhead(0), horseAhead(0.014)]);
  if (record === HANDS_VIEW.ledge) return picture([ledgeHand()]);
  if (record >= HANDS_VIEW.casting) return picture(castingFrames(ELEMENTS[record - HANDS_VIEW.casting]!), 10);
  // Whatever is neither fists nor werewolf is drawn as the wereboar.
  const skin =
    record === HANDS_VIEW.fists ? HUMAN : CLAWED[record === HANDS_VIEW.werewolf ? 'werewolf' : 'wereboar'];
  return picture(
    swings((pose) => {
      // Fists use the position of the swing but not its direction: they stay almost upright
      // instead of pointing like a weapon.
      const right = frameOf({ ...pose, tip: [0.1, 1, 0] });
      const guard = new Frame([-0.3, -0.36, 0]).roll(0.1);
      // Human hands are recognised by comparing with the HUMAN object itself, so a copy of it
      // would grow claws. The claws have the same heights as the four fingers.
      const claws = (at: Frame): Part[] =>
        skin === HUMAN
          ? []
          : [-0.036, -0.012, 0.012, 0.036].map((y) =>
              limb(at.point(-0.03, y, -0.02), at.point(-0.085, y * 1.2 + 0.03, 0), 0.011, 0.003, {
                ramp: RAMP.cream,
                tone: 10,
              }),
            );
      // The left fist is turned half round its own axis, so its fingers close from the other side.
      // It stays in place while the right one strikes.
      return [
        ...fist(right, elbowOf(right.origin, 1), skin),
        ...claws(right),
        ...fist(guard.yaw(Math.PI), elbowOf(guard.origin, -1), skin),
        ...claws(guard.yaw(Math.PI)),
      ];
    }),
  );
}

/** Both hands rise, and the spell grows between them: a core with flames around it. */
function castingFrames([edge, core]: readonly [Ramp, Ramp]): Part[][] {
  return [0, 1, 2, 3].map((step) => {
    // Hands and spell reach their peak in the third image and fall back in the last.
    const rise = [0.1, 0.2, 0.28, 0.2][step]!;
    const size = [0.035, 0.06, 0.09, 0.05][step]!;
    const hands = [1, -1].flatMap((side) => {
      const at = new Frame([side * (0.2 - step * 0.02), -0.42 + rise, 0])
        .roll(side * -0.35)
        .yaw(side < 0 ? Math.PI : 0);
      return fist(at, elbowOf(at.origin, side as 1 | -1), { ...HUMAN, sleeve: LINEN });
    });
    const middle = new Frame([0, -0.26 + rise, 0.02]);
    /** Flames around the core, longer at the top. */
    const tongues = (count: number, far: number, wide: number, near: number, ramp: Ramp, tone: number) =>
      Array.from({ length: count }, (_, n) => {
        // Spreads the flames evenly over a circle. Each step turns them by 0.5 radians, and `far`
        // shifts the two rings against each other.
        const turn = (n / count) * Math.PI * 2 + step * 0.5 + far;
        const rising = Math.max(0, Math.cos(turn));
        // The remainder varies the length from 1 to 1.48, and the upward share adds up to 0.7. In
        // step 2 the first outer flame points downwards: 0.09 * 1.5 * (1 + 0.32) = 0.178.
        const long = size * far * (1 + ((n * 5 + step * 3) % 4) * 0.16 + rising * 0.7);
        const root = middle.move(0, 0, size * near);
        const bend = root.point(Math.sin(turn) * long * 0.55, Math.cos(turn) * long * 0.55, 0);
        const reach = root.point(Math.sin(turn) * long * 0.7, Math.cos(turn) * long + size * 0.3, 0);
        const fire = glowing(ramp, tone + (n % 3) * 0.6);
        return [
          limb(root.origin, bend, size * wide, size * wide * 0.7, fire),
          limb(bend, reach, size * wide * 0.7, size * 0.05, fire),
        ];
      }).flat();
    // Sine and cosine use different factors, so the sparks scatter instead of forming a circle, at
    // most two to three sizes away per axis before they are raised by one size.
    const sparks = [0, 1, 2, 3, 4].map((n) => {
      const away = size * (2 + ((n + step) % 3) * 0.5);
      return ball(
        middle.move(Math.sin(n * 2.4 + step) * away, Math.cos(n * 1.7 + step) * away + size, 0),
        size * 0.1,
        glowing(core, 12),
      );
    });
    // Each brighter layer lies nearer to the viewer: outer flames at depth 0, inner ones at 0.8
    // sizes and the core at 1.7, so the outer ones don't cover it.
    return [
      ...hands,
      ...tongues(11, 1.5, 0.6, 0, edge, 7),
      ...tongues(8, 0.95, 0.5, 0.8, core, 9.5),
      ball(middle.move(0, 0, size * 1.7), size * 0.5, glowing(RAMP.cream, 13.5)),
      ...sparks,
    ];
  });
}
