/**
 * Sail orders of the helmsman: square sails and headsail, together or separately, trimmed by hand or by the
 * crew.
 */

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

/** Minimum fraction of full drive for the square sails, and for the small headsail alone, to move a ship. */
const [MIN_DRIVE, MIN_HEADSAIL_DRIVE] = [0.06, 0.2];
/** Seconds without drive until a message is shown. */
const IDLE_MESSAGE_S = 2.5;
/** Radians per second. */
const TRIM_SPEED = 0.6;

interface OrderedSails {
  readonly square: boolean;
  readonly headsail: boolean;
}

export class SailOrders {
  /** Whether square sails are ordered. The crew may still stow them for a while. */
  #square = false;
  /** Seconds for which the sails have not pulled. */
  #idle = 0;

  constructor(
    private readonly wish: HelmWish,
    private readonly wind: Wind,
  ) {}

  /** Sets the orders when the player takes a helm. */
  begin({ square, headsail }: OrderedSails = { square: false, headsail: false }): void {
    this.#square = square;
    Object.assign(this.wish, { headsail, trim: null, sheet: null });
  }

  /** The ordered sails, for saves. */
  get ordered(): OrderedSails {
    return { square: this.#square, headsail: this.wish.headsail };
  }

  /** Whether any sail is ordered. */
  get isAnySet(): boolean {
    return this.#square || this.wish.headsail;
  }

  toggle(): void {
    const set = !this.isAnySet;
    this.#square = set;
    this.wish.headsail = set;
    this.#announce(set ? 'sea.sailSet' : 'sea.sailStowed');
  }

  /** Toggles only the square sails: close to the wind the headsail does better without them. */
  toggleSquare(): void {
    this.#square = !this.#square;
    this.#announce(this.#square ? 'sea.squareSet' : 'sea.squareStowed');
  }

  #announce(order: string): void {
    hudText(t(order));
    audio.playOneShot(SOUND.RustlingRattle, 0.5 * boatVolume());
  }

  /** Trims the square sails or the headsail by hand. Does nothing while the crew trims automatically. */
  trim({ motion: { yaw } }: Boat, by: number, square: boolean): void {
    const { wish, wind } = this;
    if (readModSetting(MOD, 'SailingAssist.AutoTrimming', true)) {
      wish.trim = null;
      wish.sheet = null;
      return;
    }
    const [braced, sheeted] = square ? [by, 0] : [0, by];
    const turned = (from: number, to: number) => clamp(from + to * TRIM_SPEED, -MOST_TRIM, MOST_TRIM);
    wish.trim = turned(wish.trim ?? bestTrim(yaw, wind), braced);
    wish.sheet = turned(wish.sheet ?? bestSheet(yaw, wind), sheeted);
  }

  /** Tells the player why the boat does not move if the sails are set against the wind. */
  update({ hull, motion: { yaw } }: Boat, seconds: number): void {
    const { wish, wind } = this;
    const draws = sailDrive(hull, yaw, wind, bestTrim(yaw, wind)) > MIN_DRIVE;
    // With automatic stowing, the crew furls square sails that would only flap.
    const stows = readModSetting(MOD, 'SailingAssist.AutoStowSquareSails', true);
    wish.sails = this.#square && (draws || !stows);
    const pulls = wish.headsail && headsailDrive(hull, yaw, wind, bestSheet(yaw, wind)) > MIN_HEADSAIL_DRIVE;
    this.#idle = !this.isAnySet || (this.#square && draws) || pulls ? 0 : this.#idle + seconds;
    if (this.#idle >= IDLE_MESSAGE_S && this.#idle - seconds < IDLE_MESSAGE_S) hudText(t('sea.inIrons'));
  }
}
