/** What whoever steers orders of the sails: the square ones and the headsail, together or apart, braced by hand or by the crew. */

import { audio } from '../../audio/audio';
import { SOUND } from '../../core/codes/sounds';
import { clamp } from '../../core/maths/scalar';
import type { Wind } from '../../land/weather/wind';
import {
  bestSheet,
  bestTrim,
  type HelmWish,
  headsailDrive,
  MOST_TRIM,
  sailDrive,
} from '../../life/sea/handling';
import { readModSetting } from '../../systems/settings/modSettings';
import { t } from '../../text/textManager';
import { hudText } from '../../ui/notify';
import type { Boat } from './boat';
import { boatVolume, MOD } from './seaMod';

/** Share of her speed below which sails only flap, and the seconds until that is told. */
const [LEAST_DRIVE, IDLE_TOLD] = [0.06, 2.5];
/** Radians a second. */
const TRIM_SPEED = 0.6;

export class Canvas {
  /** The square sails were ordered; the crew may have stowed them for a while. */
  #square = false;
  /** Seconds for which her sails have hung in the wind's eye. */
  #idle = 0;
  #autoTrim = true;
  #autoStow = true;

  constructor(
    private readonly wish: HelmWish,
    private readonly wind: Wind,
  ) {}

  /** Another boat, or the same one anew. */
  begin(): void {
    this.#autoTrim = readModSetting(MOD, 'SailingAssist.AutoTrimming', true);
    this.#autoStow = readModSetting(MOD, 'SailingAssist.AutoStowSquareSails', true);
    this.#square = false;
    Object.assign(this.wish, { headsail: false, trim: null, sheet: null });
  }

  /** Whether any sails were ordered. */
  get set(): boolean {
    return this.#square || this.wish.headsail;
  }

  toggle(): void {
    const set = !this.set;
    this.#square = set;
    this.wish.headsail = set;
    this.#tell(set ? 'sea.sailSet' : 'sea.sailStowed');
  }

  /** The square sails alone: close to the wind the headsail does better without them. */
  toggleSquare(): void {
    this.#square = !this.#square;
    this.#tell(this.#square ? 'sea.squareSet' : 'sea.squareStowed');
  }

  #tell(order: string): void {
    hudText(t(order));
    audio.playOneShot(SOUND.RustlingRattle, 0.5 * boatVolume());
  }

  /** Lets the headsail out to one side or the other, or braces the square sails, as long as the crew does not see to it. */
  trim({ motion: { yaw } }: Boat, by: number, square: boolean): void {
    const { wish, wind } = this;
    if (this.#autoTrim) {
      wish.trim = null;
      wish.sheet = null;
      return;
    }
    const [braced, sheeted] = square ? [by, 0] : [0, by];
    const turned = (from: number, to: number) => clamp(from + to * TRIM_SPEED, -MOST_TRIM, MOST_TRIM);
    wish.trim = turned(wish.trim ?? bestTrim(yaw, wind), braced);
    wish.sheet = turned(wish.sheet ?? bestSheet(yaw, wind), sheeted);
  }

  /** Whoever sets sails against the wind is told why nothing happens. */
  feelWind({ hull, motion: { yaw } }: Boat, seconds: number): void {
    const { wish, wind } = this;
    const draws = sailDrive(hull, yaw, wind, bestTrim(yaw, wind)) > LEAST_DRIVE;
    // A careful crew lets no canvas flap itself to rags.
    wish.sails = this.#square && (draws || !this.#autoStow);
    const pulls = wish.headsail && headsailDrive(hull, yaw, wind, bestSheet(yaw, wind)) > LEAST_DRIVE;
    this.#idle = !this.set || (this.#square && draws) || pulls ? 0 : this.#idle + seconds;
    if (this.#idle >= IDLE_TOLD && this.#idle - seconds < IDLE_TOLD) hudText(t('sea.inIrons'));
  }
}
