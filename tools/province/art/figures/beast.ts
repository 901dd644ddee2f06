/** Four-legged animals from common parts: a trunk, a neck, a head, four legs and a tail. */

import type { FigurePose } from '../../../../src/core/codes/textures';
import { FIGURE_POSES } from '../../../../src/core/codes/textures';
import type { Vec3 } from '../../../../src/core/units';
import { Frame } from '../solids/frame';
import type { Mark } from '../solids/render';
import type { Model } from '../solids/shoot';
import { ball, blend, limb, type Material, type Part, type Solid } from '../solids/solid';
import { type BeastHead, beastHead } from './beastHead';
import type { Figure } from './figure';

/**
 * Heights are measured to the top of the back, not to the joints. The trunk's centre line is found
 * by subtracting `chest` or `belly`, so each height must be well above its half depth, or no room
 * is left for the legs.
 */
export interface Beast {
  /** Distance from hips to shoulders, and the height of the back at both, in metres. */
  readonly length: number;
  readonly shoulder: number;
  readonly hip: number;
  /** Half the height of the chest and of the belly. */
  readonly chest: number;
  readonly belly: number;
  /** Width relative to that height. */
  readonly width?: number;
  /**
   * Radius at the knee. The thigh starts at 1.5 times this value and the ankle ends at 0.72 times.
   */
  readonly legs: number;
  /**
   * Without a material the feet take `points`, and without that the coat.
   */
  readonly foot: { readonly size: number; readonly material?: Material };
  /** Length of the neck, its angle above horizontal in radians, and its thickness. */
  readonly neck: readonly [length: number, rise: number, thick: number];
  readonly head: BeastHead;
  readonly tail: {
    readonly length: number;
    readonly thick: number;
    /**
     * Angle in radians at which the tail leaves the body. A negative value lets it hang from the
     * start.
     */
    readonly rise: number;
    /**
     * Thickness at the end; half of `thick` if absent.
     */
    readonly tip?: number;
    readonly material?: Material;
  };
  readonly coat: Material;
  /** Material of legs and muzzle, if it differs. */
  readonly points?: Material;
  /**
   * If present, adds a ridge from the back of the neck to the top of the head.
   */
  readonly mane?: Material;
  /** Rears up to strike, as bears and horses do. Other animals leap forward. */
  readonly rears?: boolean;
  /** Its jaws are always open. */
  readonly snarls?: boolean;
}

/** Phase of each leg's step, and the trunk's movement. */
interface BeastPose {
  /**
   * Swing of each leg in radians, positive forwards. `legJoints` relies on this order: the first
   * two are forelegs, and even places are on the left.
   */
  readonly legs: readonly [frontLeft: number, frontRight: number, hindLeft: number, hindRight: number];
  /**
   * How far each knee or hock is bent, from 0 to 1.
   */
  readonly lift: readonly [number, number, number, number];
  /**
   * Negative raises the front of the trunk.
   */
  readonly pitch: number;
  readonly forward: number;
  readonly rise: number;
  /**
   * Added to the pitch of the neck, so positive lowers the head.
   */
  readonly neck: number;
  readonly jaw: number;
  readonly tail: number;
  readonly lies?: boolean;
}

/**
 * The base that the other poses override in part. The small uneven swings keep left and right legs
 * from covering each other exactly when seen from the side.
 */
const STILL: BeastPose = {
  legs: [0.05, -0.06, 0.04, -0.05],
  lift: [0, 0, 0, 0],
  pitch: 0,
  forward: 0,
  rise: 0,
  neck: 0,
  jaw: 0,
  tail: 0,
};

function beastPose(pose: FigurePose, frame: number, rears: boolean): BeastPose {
  // Share of the cycle that has passed. It stays below 1 for valid frames, so a looping pose does
  // not repeat its first frame at the end.
  const share = frame / FIGURE_POSES[pose].frames;
  const turn = share * Math.PI * 2;
  switch (pose) {
    case 'stand':
    case 'sit':
      return {
        ...STILL,
        neck: Math.sin(turn) * 0.05,
        rise: Math.sin(turn) * 0.006,
        tail: Math.sin(turn) * 0.3,
      };
    case 'walk': {
      // The two legs of each pair are half a cycle apart, and the hind pair follows at an offset
      // of 0.6 of a half cycle.
      const phases = [0, Math.PI, Math.PI * 0.6, Math.PI * 1.6].map((phase) => turn + phase);
      // The lift is the cosine of the phase whose sine is the swing, so a leg is bent while it
      // moves forwards and straight while it moves back. The casts are needed because `map`
      // returns a plain array and not a tuple of four.
      return {
        ...STILL,
        legs: phases.map((phase) => Math.sin(phase) * 0.5) as unknown as BeastPose['legs'],
        lift: phases.map((phase) => Math.max(0, Math.cos(phase))) as unknown as BeastPose['lift'],
        rise: Math.abs(Math.sin(turn)) * 0.03 - 0.02,
        neck: Math.sin(turn * 2) * 0.06,
        tail: Math.sin(turn) * 0.4,
      };
    }
    case 'cast':
    // The table below holds one reach per frame, so this pose must have no more than five frames;
    // a sixth would read undefined and turn the angles into NaN.
    case 'strike': {
      // Crouch, spring, bite, land.
      const reach = [-0.25, 0.35, 1, 0.8, 0.25][frame]!;
      // The crouch has a negative reach, which must not tip the trunk, so it counts as 0 here.
      const up = Math.max(0, reach) * (rears ? 0.75 : 0.3);
      // At the peak, a reach of 1 brings both forelegs to a swing of 1, the hind legs to -0.3 and
      // -0.4, and the jaw fully open. At the start, -0.25 lowers the trunk by 0.06 with the jaw
      // shut.
      return {
        ...STILL,
        legs: [0.3 + reach * 0.7, 0.1 + reach * 0.9, -reach * 0.3, -reach * 0.4],
        lift: [Math.max(0, reach), Math.max(0, reach) * 0.6, 0, 0],
        pitch: -up,
        forward: reach * 0.16,
        rise: reach < 0 ? -0.06 : 0,
        neck: -reach * 0.15,
        jaw: Math.max(0, reach),
        tail: 0.5,
      };
    }
    // The head drops furthest in the first frame and then recovers by half, while the rest of the
    // pose holds.
    case 'hurt':
      return {
        ...STILL,
        legs: [0.4, 0.3, 0.3, 0.2],
        pitch: 0.1,
        forward: -0.07,
        rise: -0.07,
        neck: frame === 0 ? 0.7 : 0.35,
        jaw: 0.7,
        tail: -0.4,
      };
    case 'dead':
      return { ...STILL, legs: [0.5, 0.15, -0.25, 0.2], neck: -0.35, jaw: 0.3, lies: true, tail: -0.2 };
  }
}

export function beastModel(beast: Beast, pose: FigurePose, frame: number): Model {
  return build(beast, beastPose(pose, frame, beast.rears ?? false));
}

export function beastFigure(beast: Beast): Figure {
  return { model: (pose, frame) => beastModel(beast, pose, frame) };
}

/**
 * Gives the frames from which all other parts are placed. `ground` carries the orientation of the
 * legs and feet: level for a living animal, rolled by a quarter turn for a dead one.
 */
function trunkOf(beast: Beast, pose: BeastPose): { hips: Frame; shoulders: Frame; ground: Frame } {
  const wide = beast.width ?? 0.8;
  const level = new Frame([0, 0, 0]);
  // A dead animal lies on its left side. When it rears, the trunk rotates around the hips.
  const ground = pose.lies
    ? level
        .move(0, beast.chest * wide * 0.9, 0)
        .roll(Math.PI / 2)
        .move(0, -beast.hip * 0.75, 0)
    : level;
  // The move comes before the pitch, so the hips stay in place while the trunk turns around them.
  const hips = ground
    .move(0, beast.hip - beast.belly + pose.rise, -beast.length / 2 + pose.forward)
    .pitch(pose.pitch);
  // Difference in height between the two ends of the centre line: (1.52 - 0.3) - (1.5 - 0.3) =
  // 0.02 for the horse.
  const slope = beast.shoulder - beast.chest - (beast.hip - beast.belly);
  // Placed within the frame of the hips, so a pitch carries the shoulders along. At -0.75 the
  // horse's length of 0.95 raises them by about 0.65 metres.
  return { hips, shoulders: hips.move(0, slope, beast.length), ground };
}

function build(beast: Beast, pose: BeastPose): Model {
  const wide = beast.width ?? 0.8;
  const { hips, shoulders, ground } = trunkOf(beast, pose);
  const { coat } = beast;
  // The limb's radii are scaled by `wide`, and `flat` undoes that along the vertical, so the trunk
  // is narrow from side to side but keeps its full depth.
  const trunk: Solid[] = [
    ball(
      shoulders.move(0, 0, -beast.chest * 0.1),
      [beast.chest * wide, beast.chest, beast.chest * 1.12],
      coat,
    ),
    ball(
      hips.move(0, beast.belly * 0.1, 0),
      [beast.belly * wide * 1.05, beast.belly * 1.05, beast.belly * 1.1],
      coat,
    ),
    limb(hips.origin, shoulders.origin, beast.belly * 0.92 * wide, beast.chest * 0.9 * wide, coat, {
      flat: 1 / wide,
      front: hips.y,
    }),
  ];
  // The neck comes back apart from the other head parts, because it has to go into the same blend
  // as the trunk to avoid a seam at the shoulders.
  const { parts: headParts, marks, neck } = head(beast, shoulders, pose);
  return {
    parts: [
      blend(beast.chest * 0.35, ...trunk, neck),
      ...headParts,
      ...legs(beast, shoulders, hips, ground, pose),
      ...tail(beast, hips, pose),
    ],
    marks,
  };
}

function neckOf(beast: Beast, shoulders: Frame, pose: BeastPose): { root: Frame; at: Frame } {
  const [long, rise] = beast.neck;
  // A pitch of a quarter turn would lay the neck level, so subtracting the rise lifts it. The
  // shoulders already carry the trunk's pitch, and the last term takes back 60% of it, so a
  // rearing animal does not throw its head over its back.
  const root = shoulders
    .move(0, beast.chest * 0.35, beast.chest * 0.45)
    .pitch(Math.PI / 2 - rise + pose.neck - pose.pitch * 0.6);
  // Starts from the axes of the shoulders and not of the neck. The head therefore keeps its slight
  // downward tilt of 0.22 when the neck's own rise changes, as in grazing.
  const at = new Frame(root.point(0, long, 0), shoulders.x, shoulders.y, shoulders.z).pitch(
    -pose.pitch * 0.6 + pose.neck * 0.6 + 0.22,
  );
  return { root, at };
}

function head(
  beast: Beast,
  shoulders: Frame,
  pose: BeastPose,
): { parts: Part[]; marks: Mark[]; neck: Solid } {
  const thick = beast.neck[2];
  const { size } = beast.head;
  const { root, at } = neckOf(beast, shoulders, pose);
  // A snarling beast keeps its jaw at 0.6 at least, and a pose can still open it further.
  const { parts, marks } = beastHead(
    at,
    beast.head,
    beast.coat,
    beast.points ?? beast.coat,
    Math.max(pose.jaw, beast.snarls ? 0.6 : 0),
  );
  const mane = beast.mane
    ? [
        limb(
          root.point(0, -thick * 0.4, -thick * 0.95),
          at.point(0, size * 0.85, -size * 0.2),
          thick * 0.55,
          thick * 0.4,
          beast.mane,
          {
            flat: 0.5,
            front: at.x,
          },
        ),
      ]
    : [];
  return {
    parts: [...parts, ...mane],
    marks,
    neck: limb(root.origin, at.origin, thick * 1.25, thick * 0.85, beast.coat),
  };
}

function legJoints(
  beast: Beast,
  shoulders: Frame,
  hips: Frame,
  ground: Frame,
  pose: BeastPose,
  index: number,
): { root: Frame; middle: Frame; foot: Vec3; depth: number } {
  const front = index < 2;
  const side = index % 2 === 0 ? 1 : -1;
  const trunk = front ? shoulders : hips;
  const depth = front ? beast.chest : beast.belly;
  const wide = depth * (beast.width ?? 0.8) * 0.62;
  const root = trunk.move(side * wide, -depth * 0.25, front ? 0 : -depth * 0.15);
  // Distance from the top of the leg down to the ground, with a minimum that keeps the leg from
  // vanishing or turning over. For a lying animal the height says nothing about the leg, so the
  // length comes from its proportions.
  const long = pose.lies ? beast.shoulder - depth * 1.3 : Math.max(0.05, root.origin[1] - ground.origin[1]);
  // The cap lets the forelegs leave the ground when the trunk rears. A horse at rest needs 1.145
  // and may use up to 1.205; with its shoulders 0.65 higher the legs stop at 1.205 instead of
  // stretching down.
  const reach = Math.min(long, (front ? beast.shoulder : beast.hip) - depth * 1.05);
  const swing = pose.legs[index]!;
  const lift = pose.lift[index]!;
  // A foreleg bends backwards at the knee, a hind leg forwards at the hock.
  const upper = new Frame(root.origin, ground.x, ground.y, ground.z).pitch(-swing + (front ? 0.1 : -0.28));
  // Both halves of the leg are equally long. At rest a hind leg goes forwards by 0.28 and then
  // back by 0.55 - 0.28 = 0.27, so the foot ends almost straight below the hip.
  const middle = upper
    .move(0, -reach * 0.5, 0)
    .pitch((front ? -0.12 : 0.55) + lift * (front ? 1.1 : 0.6) + swing * 0.35);
  return { root, middle, foot: middle.point(0, -reach * 0.5, 0), depth };
}

/** Joints of a standing animal. */
export interface BeastJoints {
  readonly hips: Vec3;
  readonly shoulders: Vec3;
  readonly neck: Vec3;
  readonly head: Vec3;
  readonly tail: Vec3;
  /** Front left, front right, hind left, hind right. */
  readonly legs: readonly (readonly [root: Vec3, middle: Vec3, foot: Vec3])[];
}

/** A neutral pose, from which a rigged mesh is made. */
const EVEN: BeastPose = { ...STILL, legs: [0, 0, 0, 0] };

/**
 * Joints and model come from the same helpers and the same pose, so the joints lie inside the
 * mesh. Both calls must keep using EVEN, or the two drift apart.
 */
export function restingBeast(beast: Beast): { readonly model: Model; readonly joints: BeastJoints } {
  const { hips, shoulders, ground } = trunkOf(beast, EVEN);
  const { root, at } = neckOf(beast, shoulders, EVEN);
  return {
    model: build(beast, EVEN),
    joints: {
      hips: hips.origin,
      shoulders: shoulders.origin,
      neck: root.origin,
      head: at.origin,
      tail: tailRoot(beast, hips, EVEN).origin,
      legs: [0, 1, 2, 3].map((index) => {
        const leg = legJoints(beast, shoulders, hips, ground, EVEN, index);
        return [leg.root.origin, leg.middle.origin, leg.foot];
      }),
    },
  };
}

function legs(beast: Beast, shoulders: Frame, hips: Frame, ground: Frame, pose: BeastPose): Part[] {
  const points = beast.points ?? beast.coat;
  return [0, 1, 2, 3].flatMap((index) => {
    const { root, middle, foot, depth } = legJoints(beast, shoulders, hips, ground, pose, index);
    const r = beast.legs;
    // The foot takes its axes from the ground and not from the leg, so it stays flat however the
    // leg swings.
    const paw = beast.foot.material ?? points;
    return [
      blend(
        r,
        ball(root, [r * 1.7, depth * 0.62, r * 2.1], beast.coat),
        limb(root.origin, middle.origin, r * 1.5, r, beast.coat),
        limb(middle.origin, foot, r * 0.95, r * 0.72, points),
      ),
      ball(
        new Frame(foot, ground.x, ground.y, ground.z).move(0, beast.foot.size * 0.3, beast.foot.size * 0.35),
        [beast.foot.size * 0.78, beast.foot.size * 0.55, beast.foot.size],
        paw,
      ),
    ];
  });
}

/**
 * Shared with `restingBeast`, so that the joint and the drawn tail start at the same point.
 */
const tailRoot = ({ belly }: Beast, hips: Frame, pose: BeastPose): Frame =>
  hips.move(0, belly * 0.55, -belly * 0.9).yaw(pose.tail * 0.6);

function tail(beast: Beast, hips: Frame, pose: BeastPose): Part[] {
  const { length, thick, rise, tip, material } = beast.tail;
  const root = tailRoot(beast, hips, pose);
  const middle = root.point(0, Math.sin(rise) * length * 0.5, -Math.cos(rise) * length * 0.5);
  // The second half drops whatever the rise is, which gives an arc. For the cat, with a rise of
  // 1.1 and a length of 0.3, the middle is about 0.13 above the root and the end just 0.03.
  const end = root.point(
    pose.tail * length * 0.2,
    Math.sin(rise) * length * 0.5 - length * 0.42 * Math.cos(rise * 0.5),
    -Math.cos(rise) * length * 0.8,
  );
  const coat = material ?? beast.coat;
  return [
    blend(
      thick,
      limb(root.origin, middle, thick, thick, coat),
      limb(middle, end, thick, tip ?? thick * 0.5, coat),
    ),
  ];
}
