/** Third-person view: the mouse wheel moves the camera back from the player's head. */

import { meetsBody } from '../../combat/missiles';
import { copyPoint, pointAlong } from '../../core/maths/points';
import type { MutableVec3, Vec3 } from '../../core/units';
import type { SoftBody } from '../../player/playerMotor';
import { ShoulderView, type ShoulderWishes } from '../../player/shoulderView';
import { isBow } from '../../rules/items/weapons';
import { isTransformedLycanthrope } from '../../rules/magic/lycanthropy';
import { input } from '../../systems/input/input';
import { isActive, modCatalogue, watchMod } from '../../systems/settings/modSettings';
import { t } from '../../text/textManager';
import { hudText } from '../../ui/notify';
import type { Fights } from '../fights/fights';
import type { WorldRuntime } from '../worldRuntime';
import { IN_FIRST_PERSON, OwnBody } from './ownBody';
import { MOD, OwnFigure, setting } from './ownFigure';

/** Occasions that can switch the view automatically, and their settings. */
const VIEWS = {
  foot: 'AutoTogglePerspective.OnFoot',
  blade: 'AutoTogglePerspective.OnFootMelee',
  bow: 'AutoTogglePerspective.OnFootRanged',
  spell: 'AutoTogglePerspective.OnFootSpell',
  horse: 'AutoTogglePerspective.OnHorse',
  horseReady: 'AutoTogglePerspective.OnHorseReady',
  beast: 'AutoTogglePerspective.OnLycan',
  outside: 'AutoTogglePerspective.OnTransitionExterior',
  inside: 'AutoTogglePerspective.OnTransitionInterior',
} as const;
const distance = modCatalogue[MOD]?.keys['LongitudinalDistance'];
/** Greatest camera distance in metres, from the mod's slider. */
const MAX_DISTANCE_M = distance?.kind === 'slider' ? distance.max : 0;
/** Behind a wagon the camera is at least this far away and up, in metres, to see over its canvas. */
const BEHIND_WAGON = { away: 7, up: 2.5 } as const;
/** Metres above the player's eye from which the line through the crosshair passes over what is near the player. */
const TOO_HIGH_M = 1;
/** Metres by which the camera stays beside an obstacle. The wheels of a wagon stand out. */
const BESIDE_OBSTACLES_M = 0.25;
/** Metres between the camera and the surface of water, for the waves. */
const WATER_GAP_M = 0.25;
/** View of a dying player: pitch in radians, turn rate per second, and additional metres of distance. */
const FALL = { looks: -0.5, turns: 4, away: 1.5 } as const;

/** Camera placement: a factor for the distance, and metres to the side and above the head. */
interface CameraPlacement {
  readonly far: number;
  readonly aside: number;
  readonly above: number;
}
const USUAL: CameraPlacement = { far: 1, aside: 0.55, above: 0.15 };
const ARMED: CameraPlacement = { far: 0.7, aside: 0.75, above: 0.1 };
const MOUNTED: CameraPlacement = { far: 1.5, aside: 0.2, above: 0.5 };
/** Camera placements aboard a boat. */
const ABOARD: Readonly<Record<string, CameraPlacement>> = {
  selfie: { far: 1.3, aside: 0.4, above: 0.3 },
  hull: { far: 3, aside: 0, above: 1.6 },
  masthead: { far: 3, aside: 0, above: 5 },
};

export class PlayerBody {
  /** The camera is outside of the player's head. */
  #isOutside = false;
  readonly #figure: OwnFigure;
  readonly #body: OwnBody;
  readonly #view = new ShoulderView();
  /** What is near and no wall, such as the player's wagon. */
  readonly #obstacles: SoftBody[] = [];
  /** The last occasion, to notice a change. */
  #occasion: keyof typeof VIEWS = 'foot';
  /** The view switches automatically. A key turns this off. */
  #switchesView = true;
  readonly #undo: (() => void)[];

  constructor(
    private readonly world: WorldRuntime,
    private readonly fights: Fights,
  ) {
    this.#figure = new OwnFigure(world, fights);
    this.#body = new OwnBody(world, fights);
    if (isActive(MOD) && setting('Camera.StartInThirdPerson', false)) this.#distance = this.#usual;
    world.hands.eyeLeaves.answer('playerBody', () => isActive(MOD));
    world.hands.lightFrom.answer('playerBody', () => this.#hand);
    const isFirstPerson = () => this.#distance === 0;
    let usual = this.#usual;
    this.#undo = [
      input.onPressed(
        'viewFarther',
        () => this.#moveCamera(true),
        () => isActive(MOD) && isFirstPerson(),
      ),
      input.onPressed(
        'viewNearer',
        () => this.#moveCamera(false),
        () => isActive(MOD) && !isFirstPerson(),
      ),
      watchMod(MOD, () => {
        if (this.#distance > 0 && this.#usual !== usual) this.#distance = this.#usual;
        usual = this.#usual;
      }),
      world.played.on((seconds) => this.#update(seconds)),
      world.controller.entered.on(({ mode }) => {
        this.#switchView(mode === 'exterior' ? 'outside' : 'inside');
      }),
    ];
  }

  get #distance(): number {
    return this.world.control.behind;
  }

  set #distance(metres: number) {
    this.world.control.behind = metres;
  }

  get #usual(): number {
    return setting('LongitudinalDistance', 3);
  }

  #setDistance(distance: number): void {
    if (distance > 0 !== this.#distance > 0) this.#showMessage(distance > 0 ? 'view.behind' : 'view.within');
    this.#distance = distance;
  }

  #showMessage(words: string): void {
    if (setting('Debug.ShowMessages', false)) hudText(t(words));
  }

  #switchView(occasion: keyof typeof VIEWS): void {
    if (!isActive(MOD) || !this.#switchesView) return;
    const wish = setting<string>(VIEWS[occasion], '');
    if (wish === 'firstPerson') this.#setDistance(0);
    else if (wish === 'thirdPerson' && this.#distance === 0) this.#setDistance(this.#usual);
  }

  /** Switches the view when the player mounts, transforms, or draws another kind of weapon. */
  #noticeOccasion(): void {
    const { arm } = this.fights.weapon;
    const armed = !arm.drawn ? 'foot' : isBow(arm.weapon) ? 'bow' : 'blade';
    const onFoot = arm.phase === 'casting' ? 'spell' : armed;
    const ridden = arm.drawn ? 'horseReady' : 'horse';
    const upright = this.world.mount.pace() > 1 ? ridden : onFoot;
    const goes = isTransformedLycanthrope(this.world.player) ? 'beast' : upright;
    if (goes === this.#occasion) return;
    this.#occasion = goes;
    this.#switchView(goes);
  }

  #readKeys(): void {
    const isPressed = (key: string) => input.pressedKey(setting(key, '-'));
    if (isPressed('Camera.SwitchShoulder')) {
      this.#view.mirror();
      this.#showMessage(this.#view.side === 1 ? 'view.right' : 'view.left');
    }
    if (isPressed('Camera.TogglePerspective')) this.#setDistance(this.#distance === 0 ? this.#usual : 0);
    if (isPressed('AutoTogglePerspective.ToggleInput')) {
      this.#switchesView = !this.#switchesView;
      hudText(t(this.#switchesView ? 'view.changes' : 'view.stays'));
    }
  }

  /** The first step leads from first person to the usual distance. Gamepads have only this step. */
  #moveCamera(back: boolean): void {
    const { hands } = this.world;
    if (!isActive(MOD) || hands.full || hands.wheelTaken()) return;
    const steps = input.device !== 'pad' && setting('CameraScrolling.ScrollableZOffset', true);
    const step = steps ? setting('CameraScrolling.ScrollIncrement', 0.5) : 0;
    const least = this.#usual / 2;
    if (back) {
      this.#setDistance(this.#distance === 0 ? this.#usual : Math.min(MAX_DISTANCE_M, this.#distance + step));
    } else if (this.#distance > 0) {
      this.#setDistance(!steps || this.#distance - step < least ? 0 : this.#distance - step);
    }
  }

  /** The eye that a carried light is placed from: that of the player, who may not be where the camera is. */
  get #hand(): { readonly position: Vec3; readonly yaw: number } {
    const { body, control, journeys } = this.world;
    // Journeys have their own camera, which faces the way.
    if (journeys.isWalking()) return { position: body.eye, yaw: control.camera.yaw };
    if (!this.#isOutside) return control.camera;
    const follows = setting('Graphics.TorchOffset', true);
    const { yaw } = !follows ? control.camera : this.#body.isSeen ? this.#body : this.#figure;
    return { position: body.eye, yaw };
  }

  #update(seconds: number): void {
    const { world, fights } = this;
    const enabled = isActive(MOD);
    if (enabled) {
      this.#noticeOccasion();
      this.#readKeys();
    }
    const { control } = world;
    // Journeys have their own camera, and a sprite cannot fall.
    const travels = world.journeys.isWalking();
    const isGone = travels || (control.fallen !== null && !this.#body.isSeen);
    const outside = enabled && this.#distance > 0 && !isGone;
    this.#isOutside = outside;
    control.camera.subject = outside ? world.body.eye : null;
    fights.weapon.hidden = travels || (outside && !setting('Compatibility.DontHideWeapon', false));
    fights.weapon.horseHidden = travels || (outside && !setting('Compatibility.DontHideHorse', false));
    fights.weapon.arm.beside = [0, 0];
    // In first person, only waves move the camera away from the eye.
    copyPoint(control.aside, [0, control.lift, 0]);
    if (outside) this.#followPlayer(seconds);
    else this.#view.begin();
    const hasShade = setting<string>(IN_FIRST_PERSON, 'never') !== 'never';
    const isThere = !isGone && setting('Graphics.Enable', true);
    this.#show(isThere && (outside || (enabled && hasShade && !world.mount.rides())), !outside, seconds);
  }

  /** Shows the 3D body if there is one, otherwise the sprite. */
  #show(isShown: boolean, fromWithin: boolean, seconds: number): void {
    // What is shown here may report the footsteps instead.
    this.world.control.bob.paced = false;
    const isRound = isShown && (this.#body.show(seconds, fromWithin) || this.#body.isLoading);
    if (!isRound) this.#body.hide();
    if (isShown && !isRound) this.#figure.show(seconds, fromWithin);
    else this.#figure.release();
  }

  #followPlayer(seconds: number): void {
    const { control, body } = this.world;
    const { camera } = control;
    if (control.fallen !== null) {
      // The camera watches the fall from outside and does not fall with the body.
      copyPoint(camera.position, body.eye);
      camera.roll = 0;
      camera.pitch += (FALL.looks - camera.pitch) * (1 - Math.exp(-seconds * FALL.turns));
    }
    const wishes = this.#wishes();
    if (!setting('Compatibility.DontOffsetAttacks', true))
      this.fights.weapon.arm.beside = [wishes.aside * this.#view.side, wishes.up];
    this.#obstacles.length = 0;
    this.world.events.seeksObstacles.emit(this.#obstacles);
    this.#view.place(camera.position, camera.yaw, camera.pitch, seconds, wishes, this);
    this.#keepSideOfWater(camera.position);
    // As above a wagon or a boat.
    if (wishes.up > TOO_HIGH_M) return;
    const { aside, look } = control;
    const { position } = camera;
    const away = [position[0] - body.eye[0], position[1] - body.eye[1], position[2] - body.eye[2]] as const;
    const along = away[0] * look[0] + away[1] * look[1] + away[2] * look[2];
    copyPoint(aside, pointAlong(away, look, -along));
  }

  /** Keeps the camera on the player's side of the water surface, which is opaque. */
  #keepSideOfWater(at: MutableVec3): void {
    const { body, control, controller } = this.world;
    const water = controller.scene.waterAt(at[0], at[2]);
    if (water === null) return;
    const side = body.eye[1] < water ? -1 : 1;
    const way = (water + control.lift - at[1]) * side + WATER_GAP_M;
    if (way > 0) at[1] += side * Math.min(way, this.raycast(at, [0, side, 0], way));
  }

  /** Metres that the camera can move, up to `reach`. Infinity if nothing is in its way. */
  raycast(from: Vec3, way: Vec3, reach: number): number {
    const wall = this.world.body.collider.raycast(from, way, reach);
    return this.#obstacles.reduce(
      (free, obstacle) => Math.min(free, meetsBody(from, way, reach, obstacle, BESIDE_OBSTACLES_M)),
      wall,
    );
  }

  /** Camera placement for a boat, a mount or a drawn weapon. */
  get #placement(): CameraPlacement {
    const { mount, sea } = this.world;
    if (sea.steers() && setting('CameraOverrideBoat.Enable', true))
      return ABOARD[setting('CameraOverrideBoat.Target', '')] ?? USUAL;
    if (mount.rides() && setting('CameraOverrideMount.Enable', false)) return MOUNTED;
    const isArmed = this.fights.weapon.arm.drawn && setting('CameraOverrideWeapon.Enable', false);
    return isArmed ? ARMED : USUAL;
  }

  #wishes(): ShoulderWishes {
    const { far, aside, above } = this.#placement;
    const { mount, control } = this.world;
    const ridden = mount.rides() ? setting('Camera.RidingOffset', 1) : 0;
    const behind = mount.drives() ? BEHIND_WAGON : { away: 0, up: 0 };
    return {
      distance: Math.max(this.#distance * far + ridden, behind.away) + (control.fallen ?? 0) * FALL.away,
      aside: aside * setting('FrontalPlaneOffset', 1),
      up: Math.max(above * setting('FrontalPlaneOffset', 1) + ridden * 0.3, behind.up),
      speed: setting('Camera.Dampen', true) ? setting('Camera.Speed', 5) * 2 : 0,
      nearest: setting('Camera.MinimumDistance', 0.2),
      switches: setting('Camera.AutoSwitch', true),
      comesBack: setting('Camera.SwitchResetTime', 2),
    };
  }

  end(): void {
    for (const undo of this.#undo) undo();
    this.#figure.release();
    this.#body.end();
  }
}
