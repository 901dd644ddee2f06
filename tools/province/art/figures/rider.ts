/** A horse with its rider. */

import { FIRST_HUMAN_FOE, FOE } from '../../../../src/core/codes/foes';
import type { FigureSet } from '../../../../src/core/codes/players';
import type { Gender } from '../../../../src/core/codes/races';
import type { FigurePose } from '../../../../src/core/codes/textures';
import { RAMP } from '../palette';
import { Frame } from '../solids/frame';
import { carried } from '../solids/placing';
import { ball } from '../solids/solid';
import { HORSE } from './animals';
import { beastModel } from './beast';
import { CLASS_LOOKS } from './classes';
import type { Figure } from './figure';
import { cloth } from './materials';
import { dress, type Look } from './person';

/** Position of the rider's hips relative to the horse's back, in metres. */
const SEAT = { height: 0.58, forward: 0.02 } as const;

/**
 * The lookup must find a look, since the next line takes it apart when the module loads.
 */
const ARMED = CLASS_LOOKS[FIRST_HUMAN_FOE + 16]!;
/**
 * Removes what the class carries, so that the rider's hands are empty. The underscored names exist
 * just to keep those fields out of `MAN`.
 */
const { weapon: _, shield: __, held: ___, ...MAN } = ARMED;
/** A man and a woman, dressed like the player's own sprite on foot. */
export const RIDER_LOOKS: readonly Look[] = [MAN, { ...MAN, female: true, hair: 'long' }];

/** The class whose clothes each set has. */
const CLASS_OF: Readonly<Record<FigureSet, number>> = {
  lightFighter: FOE.Warrior,
  mediumFighter: FOE.Archer,
  heavyFighter: FOE.Knight,
  mage: FOE.Mage,
  fighterMage: FOE.Spellsword,
  thief: FOE.Thief,
  fighterThief: FOE.Rogue,
  thiefMage: FOE.Nightblade,
};

/**
 * The empty `face` for a woman replaces that of the class, including a beard if it has one. The
 * shared class look isn't changed, as both results are new objects.
 */
export function riderLook(set: FigureSet, gender: Gender): Look {
  const { weapon: _, shield: __, held: ___, ...look } = CLASS_LOOKS[CLASS_OF[set]]!;
  return gender === 'female' ? { ...look, female: true, hair: 'long', face: {} } : look;
}

export function riderFigure(look: Look): Figure {
  return {
    model: (pose: FigurePose, frame) => {
      // The horse stands still when the rider is hurt. Other poses go to it unchanged.
      const horse = beastModel(HORSE, pose === 'hurt' ? 'stand' : pose, frame);
      // One step cycle takes four frames: `sway` is 0, 1, 0, -1. Its absolute value below lifts
      // the rider twice per cycle, by 0, 0.035, 0 and 0.035 metres.
      const sway = Math.sin((frame / 4) * Math.PI * 2);
      const bob = pose === 'walk' ? Math.abs(sway) * 0.035 : 0;
      const rider = dress(look, {
        bob: 0,
        lean: pose === 'walk' ? 0.12 : 0.03,
        leftArm: { swing: 0.55, out: 0.12, bend: 0.75 },
        rightArm: { swing: pose === 'strike' ? 1.9 : 0.55, out: 0.12, bend: pose === 'strike' ? 0.3 : 0.75 },
        leftLeg: { swing: 0.62, out: 0.48, bend: 0.75 },
        rightLeg: { swing: 0.62, out: 0.48, bend: 0.75 },
        sits: false,
        calm: true,
      });
      // The bounce is applied here and to the saddle, so both rise together. `dress` therefore
      // gets a `bob` of 0, or the rider would bounce twice.
      const seat = new Frame([0, SEAT.height + bob, SEAT.forward]);
      const saddle = ball(
        new Frame([0, HORSE.shoulder + 0.02 + bob, 0]),
        [0.2, 0.08, 0.3],
        cloth(RAMP.wood, 4),
      );
      // The rider is modelled on his own and then moved onto the seat. Marks aren't parts, so
      // their positions have to be converted separately, or they would stay where he was before
      // the move.
      return {
        parts: [...horse.parts, saddle, ...rider.parts.map((part) => carried(part, seat))],
        marks: [
          ...(horse.marks ?? []),
          ...(rider.marks ?? []).map((mark) => ({ ...mark, at: seat.point(...mark.at) })),
        ],
      };
    },
  };
}
