/**
 * The player's guns. At the helm, the player looks over a side, holds the attack key to aim and releases it
 * to fire. The view's pitch sets the range; foam on the water marks where the shot will land.
 */

import { sideOfTurn, yawBetween } from '../../../core/maths/scalar';
import type { MutableVec3 } from '../../../core/units';
import { hullShare, type Shot } from '../../../life/sea/condition';
import { piecesIn, stow } from '../../../life/sea/goods';
import { RANGE, rangeOfLook, type Side, sideTowards } from '../../../life/sea/gunnery';
import { OfferedButtons } from '../../../systems/input/handButtons';
import { input } from '../../../systems/input/input';
import { keyOf } from '../../../systems/input/keyOf';
import { readModSetting } from '../../../systems/settings/modSettings';
import { readSetting } from '../../../systems/settings/settings';
import { sentences } from '../../../text/compose';
import { numberText, t } from '../../../text/textManager';
import { hudText } from '../../../ui/notify';
import { ShipPanel } from '../../../ui/sea/shipPanel';
import type { Uses } from '../../uses';
import type { Boat } from '../boat';
import type { Fleet } from '../fleet';
import { goodName } from '../harbour/privateerDesk';
import type { Helm } from '../helm';
import { doShipsFight, MOD } from '../seaMod';
import type { Boarding } from './boarding';
import type { SeaShip } from './seaShip';
import type { ShipWorld } from './shipWorld';

/**
 * The names of the goods in the hold, used both to count and take shot and to name it on screen. A
 * new kind of `Shot` without an entry here does not compile.
 */
export const SHOT = { round: 'Round shot', chain: 'Chain shot' } as const satisfies Record<Shot, string>;
/** Accuracy of the player's crew. */
const ACCURACY = 0.6;
/** While aiming, the camera rises by this many metres, and magnifies this much more; at a rate per second. */
const [AIM_CAMERA_LIFT, AIM_MAGNIFIES, LIFT_RATE] = [2.4, 1.6, 4];
/**
 * The lift approaches 0 without reaching it, so anything below this many metres is set to 0.
 */
const MIN_LIFT = 0.001;
/** Gamepads have no button for switching hands, and nothing can be taken at the helm. */
const CHANGES_SHOT = { keys: 'switchHand', pad: 'takeAll', touch: 'switchHand' } as const;
/** Foam that marks the aim, drawn as a short wake. */
const MARK = { half: 1.6, speed: 5, ahead: 13 } as const;
/** Greatest distance in metres at which an enemy ship is shown on the panel. */
const PANEL_DISTANCE = 520;

/**
 * Handles the guns in three listeners that share its fields. The played one sets side, aim and
 * range and fires; the other two only read them, to draw the foam and fill the panel.
 */
export class GunDeck {
  #shot: Shot = 'round';
  /**
   * Null unless the player steers an armed boat, ships may fight and the view is towards a side.
   * Positive is right, negative is left.
   */
  #side: Side | null = null;
  /**
   * True from the first update with the attack key held until it is released or the aim is broken
   * off.
   */
  #aims = false;
  #range = 0;
  #lift = 0;
  readonly #panel: ShipPanel;
  readonly #buttons = new OfferedButtons(['swingWeapon', CHANGES_SHOT.touch]);
  readonly #mark: MutableVec3 = [0, 0, 0];
  readonly #undo: (() => void)[];

  constructor(
    private readonly world: Uses<'control' | 'drawing' | 'drawn' | 'played' | 'renderer' | 'sea'>,
    private readonly fleet: Fleet,
    private readonly helm: Helm,
    private readonly ships: ShipWorld,
    private readonly boarding: Boarding,
    stage: HTMLElement,
  ) {
    this.#panel = new ShipPanel(stage);
    world.sea.atGuns.answer('gunDeck', () => this.#side !== null);
    this.#undo = [
      world.played.on((seconds) => this.#update(seconds)),
      // A window ends all held keys, which must not fire.
      input.windowsChanged.on(() => {
        // With the aim cleared, the next update that finds the key up does not take it for a
        // release.
        this.#aims = false;
      }),
      world.drawing.on(() => this.#drawMark()),
      world.drawn.on(() => this.#show()),
    ];
  }

  #update(seconds: number): void {
    const { boat } = this.helm;
    const { camera } = this.world.control;
    const isArmed = boat !== null && boat.hull.guns > 0 && doShipsFight();
    this.#side = isArmed ? sideTowards(boat.motion.yaw, camera.yaw) : null;
    this.#buttons.show(this.#side !== null);
    // Looking away from the side drops the aim without firing, even if the key is still held.
    if (boat && this.#side !== null) this.#aim(boat, this.#side);
    else this.#aims = false;
    // With the setting off, the lift stays 0 and so does the extra magnification, which is derived
    // from it. Aiming itself still works.
    const lift = this.#aims && readSetting('Naval', 'AimCamera') ? AIM_CAMERA_LIFT : 0;
    // Closes a share of the gap that depends on the time passed, not on the number of frames. From
    // 0 towards 2.4, one step of 0.25 s gives 2.4 * (1 - 1 / e), about 1.52, and two steps of
    // 0.125 s give the same.
    this.#lift += (lift - this.#lift) * (1 - Math.exp(-LIFT_RATE * seconds));
    // The whole lift is added at each update, not just its change, so the camera's height must
    // have been set anew before this or the lifts would add up.
    camera.position[1] += this.#lift;
    if (this.#lift < MIN_LIFT) this.#lift = 0;
    // Ranges from 1 without lift to 2.6 at the full lift; half the lift gives 1.8.
    this.world.control.magnify(1 + (AIM_MAGNIFIES * this.#lift) / AIM_CAMERA_LIFT);
  }

  #aim(boat: Boat, side: Side): void {
    const { camera } = this.world.control;
    if (input.pressed(CHANGES_SHOT[input.device])) {
      this.#shot = this.#shot === 'round' ? 'chain' : 'round';
      hudText(t('sea.guns.load', { shot: goodName(SHOT[this.#shot]) }));
    }
    // Read before the key is checked, so a shot fired in this update uses the current pitch.
    this.#range = rangeOfLook(camera.pitch);
    if (input.held('swingWeapon')) this.#aims = true;
    else if (this.#aims) {
      // Cleared before firing, so each release gives one attempt. If the guns are not ready, the
      // key must be held and released again.
      this.#aims = false;
      this.#fire(boat, side);
    }
  }

  #fire(boat: Boat, side: Side): void {
    const good = SHOT[this.#shot];
    // Guns that never fired count as loaded. There are no partial broadsides: a ship with 8 guns
    // needs 8 pieces, and with 7 none of them fires.
    if (this.ships.guns.loaded(boat, side) < 1) hudText(t('sea.guns.loading'));
    else if (piecesIn(boat.hold, good) < boat.hull.guns)
      hudText(t('sea.guns.empty', { shot: goodName(good) }));
    else {
      // A negative number takes the pieces out. `Gunfire` does not touch the hold, so without this
      // the shot would be free.
      stow(boat.hold, good, -boat.hull.guns);
      const aim = { yaw: this.world.control.camera.yaw, range: this.#range };
      this.ships.guns.fire(boat, side, aim, this.#shot, ACCURACY);
    }
  }

  #drawMark(): void {
    const { boat } = this.helm;
    if (!this.#aims || !boat) return;
    const { yaw } = this.world.control.camera;
    // A quarter turn to the right of the view. With the boat at 0, 0, a yaw of 0 and a range of
    // 100, the wake is placed at x 13, z 100 and runs across the line of fire.
    const across = yaw + Math.PI / 2;
    const x = boat.x + Math.sin(yaw) * this.#range + Math.sin(across) * MARK.ahead;
    const z = boat.z + Math.cos(yaw) * this.#range + Math.cos(across) * MARK.ahead;
    this.world.renderer.drawWake(this.fleet.scenePoint(x, 0, z, this.#mark), across, MARK.half, MARK.speed);
  }

  #show(): void {
    const { boat } = this.helm;
    if (!boat) {
      // Away from the helm the panel shows only the boarding fight; the text is empty if there is
      // none.
      this.#panel.tell(this.#fight());
      return;
    }
    const { hull, condition, hold, crew } = boat;
    const good = SHOT[this.#shot];
    const side = this.#side;
    // Rounds to steps of 0.02, so 0.537 becomes 0.54.
    const tenths = (share: number) => Math.round(share * 50) / 50;
    const foe = this.#foe();
    // Distances are rounded to the nearest 10 m, but loading is rounded down: 0.97 shows as 0.9,
    // and 1 appears only when the guns can fire. Null stands for what the boat does not have, such
    // as sails or guns.
    this.#panel.show({
      hull: tenths(hullShare(hull, condition)),
      sails: hull.sailing > 0 ? tenths(condition.sails) : null,
      crew: hull.crew > 0 ? crew : null,
      burns: condition.fire > 0,
      shot: hull.guns > 0 ? { name: goodName(good), left: Math.floor(piecesIn(hold, good)) } : null,
      aim:
        side === null
          ? null
          : {
              side: side > 0 ? 'right' : 'left',
              range: Math.round(this.#range / 10) * 10,
              loaded: Math.floor(this.ships.guns.loaded(boat, side) * 10) / 10,
            },
      foe: foe && {
        name: foe.record.name,
        hull: tenths(hullShare(foe.boat.hull, foe.boat.condition)),
        away: Math.round(this.fleet.distanceTo(foe.boat) / 10) * 10,
        side: sideOfTurn(yawBetween(boat.motion.yaw, Math.atan2(foe.boat.x - boat.x, foe.boat.z - boat.z))),
      },
      advice: foe ? this.#advice(hull.guns > 0, foe) : '',
      values: readModSetting(MOD, 'Debug.ShowValues', false) ? this.#values(boat) : '',
    });
  }

  /** Text about the current boarding fight, or an empty string. */
  #fight(): string {
    // Also null while the fighters are still being loaded, so no numbers appear before they stand
    // on deck.
    const fight = this.boarding.boardingFightStatus();
    if (!fight) return '';
    const { kind, name, down, total, yieldAt, captain } = fight;
    const numbers = { name, down, all: total, yieldAt };
    const status = t(kind === 'board' ? 'sea.fight.status' : 'sea.fight.defend', numbers);
    const about = captain?.isDown ? 'sea.fight.captainDown' : 'sea.fight.captain';
    // Without a captain, null is passed instead of a second sentence, and the key chosen above is
    // not used.
    return sentences(status, captain && t(about, { captain: captain.name }));
  }

  /** Debug values for the panel. */
  #values({ motion }: Boat): string {
    const figure = (value: number) => numberText(value, 1);
    const wind = figure(this.fleet.wind.speed);
    return t('sea.panel.values', { speed: figure(motion.speed), goal: figure(motion.goal), wind });
  }

  /** The nearest ship that is hostile, was provoked, or has surrendered. */
  #foe(): SeaShip | null {
    // Starting at the limit leaves out ships at 520 m or more without a separate check.
    let nearest = PANEL_DISTANCE;
    let found: SeaShip | null = null;
    for (const ship of this.ships.ships) {
      const { mood, provokedAt } = ship;
      // A ship in another mood, such as `done` after the player fled from a boarding, is not shown
      // even if it was provoked.
      const isFoe =
        mood === 'struck' || (mood === 'free' && (provokedAt !== null || this.ships.hostile(ship)));
      // Infinity makes every other ship fail the comparison below.
      const away = isFoe ? this.fleet.distanceTo(ship.boat) : Infinity;
      if (away >= nearest) continue;
      nearest = away;
      found = ship;
    }
    return found;
  }

  /** A hint for the next step of the fight. */
  #advice(isArmed: boolean, { boat, mood, chases }: SeaShip): string {
    // The order matters. A surrendered ship comes first because even an unarmed boat can go
    // alongside, and the hints about sides and aiming make sense only with guns.
    if (mood === 'struck') return t('sea.advice.alongside', { key: keyOf('activate') });
    if (!isArmed) return t('sea.advice.run');
    if (chases && this.fleet.distanceTo(boat) > RANGE.most)
      return t('sea.advice.choose', { range: RANGE.most });
    if (this.#side === null) return t('sea.advice.side');
    if (this.#aims) return t('sea.advice.fire');
    return t('sea.advice.aim', { key: keyOf('swingWeapon'), shot: keyOf(CHANGES_SHOT[input.device]) });
  }

  end(): void {
    this.#panel.end();
    // Once the listeners are gone, no update would hide the buttons.
    this.#buttons.show(false);
    for (const undo of this.#undo) undo();
  }
}
