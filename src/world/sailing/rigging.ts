/** What moves on a boat by itself: tiller or wheel, oars, the sail as the wind has it, and the cabin's door. */

import boatAnimations from '../../../data/animations/boats.json';
import { readAnimationTable } from '../../assets/animationTable';
import { clamp } from '../../core/maths/scalar';
import type { MutableVec3 } from '../../core/units';
import type { Wind } from '../../land/weather/wind';
import { headsailDrive, type Motion, sailDrive } from '../../life/sea/handling';
import type { Hull } from '../../life/sea/hulls';
import { Animator } from '../../render/models/animator';

const TABLE = readAnimationTable(boatAnimations);
/** The parts, as the curves number them. */
export const PART = { rightOar: 1, leftOar: 2, helm: 3, sail: 4, door: 5, headsail: 6 } as const;
type Part = keyof typeof PART;

/** Radians a second at which the helm lies hard over. */
const HARD_OVER = 0.3;
/** Share of the full speed below which a sail only flaps, and what makes it belly wholly. */
const [FLAPS, FULL] = [0.06, 0.55];
/** Radians from the wind's eye within which it blows into the sail from ahead. */
const ABACK = 0.45;
/** How quickly a sail fills. */
const FILLS = 1.4;

export class Rigging {
  readonly #helm: Animator;
  readonly #sail = new Animator(TABLE, 'Large Square');
  readonly #headsail = new Animator(TABLE, 'Large Staysail');
  readonly #door = new Animator(TABLE, 'Door');
  readonly #moving: Readonly<Record<Part, Animator>>;
  #stroke = 0;
  #wind = 0;

  constructor(
    private readonly hull: Hull,
    /** An oar goes into the water. */
    dips: () => void,
  ) {
    this.#helm = new Animator(TABLE, hull.rig, (event) => event === 'OarEvent_In' && dips());
    this.#moving = {
      rightOar: this.#helm,
      leftOar: this.#helm,
      helm: this.#helm,
      sail: this.#sail,
      headsail: this.#headsail,
      door: this.#door,
    };
  }

  update(motion: Motion, wind: Wind, isSteered: boolean, isDoorOpen: boolean, seconds: number): void {
    const { stroke, turning, set, speed } = motion;
    const strokes = (stroke - this.#stroke) / (Math.PI * 2) / Math.max(seconds, 1e-3);
    this.#stroke = stroke;
    const isSailing = set > 0.5;
    const rows = Math.abs(strokes) > 0.01 && Math.abs(strokes) < 5;
    if (!isSteered && !rows && Math.abs(speed) < 0.3) this.#helm.play('Disembarked');
    else if (this.#helm.state === 'Disembarked') this.#helm.play(isSailing ? 'Sailing' : 'Rowing');
    this.#helm.set('Sailing', isSailing);
    this.#helm.set('TurnAngle', clamp(turning / HARD_OVER, -1, 1));
    this.#helm.set('RowZ', rows ? Math.sign(strokes) : 0);
    this.#helm.set('RowX', clamp(turning / HARD_OVER, -1, 1) * (Math.abs(speed) < 1 ? 1 : 0.35));
    this.#helm.set('RowSpeed', rows ? Math.abs(strokes) : 0);
    this.#helm.update(seconds);

    const drive = sailDrive(this.hull, motion.yaw, wind, motion.trim);
    const offEye = Math.abs(Math.cos((motion.yaw - wind.yaw) / 2)) * 2;
    const fills = drive > FLAPS ? clamp(drive / FULL, 0.3, 1) : offEye < ABACK ? -0.7 : 0;
    this.#wind += clamp(fills - this.#wind, -FILLS * seconds, FILLS * seconds);
    this.#sail.play(set > 0.02 ? 'Unstowed' : 'Stowed');
    this.#sail.set('Wind', this.#wind);
    this.#sail.update(seconds);

    const pull = headsailDrive(this.hull, motion.yaw, wind, motion.sheet);
    this.#headsail.play(motion.headsail > 0.02 ? 'Unstowed' : 'Stowed');
    this.#headsail.set('Wind', Math.sign(motion.sheet) * clamp(pull / FULL, 0, 1));
    this.#headsail.update(seconds);

    this.#door.set('Opened', isDoorOpen);
    this.#door.update(seconds);
  }

  /** Degrees about x, y and z, or for the sail shares of its size. */
  pose(part: Part, into: MutableVec3): void {
    const isSail = part === 'sail' || part === 'headsail';
    if (!this.#moving[part].pose(PART[part], isSail ? 'scale' : 'euler', into)) into.fill(isSail ? 1 : 0);
  }
}
