/** The player's 3D arms in first person, if the files are installed and the setting is on. */

import { OWN_BONES } from '../../assets/tarnwick/ownTarnAssets';
import { PlayerArms3d } from '../../combat/weapon/playerArms3d';
import type { WeaponRig } from '../../combat/weapon/weaponRig';
import { copyPoint } from '../../core/maths/points';
import type { Vec3 } from '../../core/units';
import type { Body } from '../../render/types';
import { DYES } from '../../rules/items/dyes';
import { itemDyeColor } from '../../rules/items/equipRules';
import { isBow } from '../../rules/items/weapons';
import { playerBuildOpts } from '../../rules/online/buildOptions';
import { Person3d } from '../../scenes/people/person3d';
import { setTarnwickArms, setTarnwickProblem } from '../../systems/packs/tarnwickData';
import { getPref } from '../../systems/settings/uiPrefs';
import type { Uses } from '../uses';

/** Seconds between checks of the worn items. */
const CHECK_INTERVAL_S = 0.2;

/**
 * Dresses a `Person3d` like the player and gives the weapon rig 3D arms on its skeleton. `update`
 * checks a few times per second what must be worn, and `draw` places the body at the camera in
 * each frame. `rig.arms3d` is set once the body is dressed, and `#putAway` clears it together with
 * everything else that was built here.
 */
export class OwnArms {
  readonly #round: Person3d;
  /** The last build options, as JSON. */
  #options = '';
  /**
   * Starts at 0, so that the first update checks at once.
   */
  #untilCheck = 0;
  /**
   * Set when the arms could not be built. Blocks further attempts until `#putAway` resets it.
   */
  #hasFailed = false;
  /** Model of a held item that is not part of the body. */
  #thing: Body | null = null;

  constructor(
    private readonly world: Uses<'control' | 'player' | 'renderer' | 'wardrobe'>,
    private readonly rig: WeaponRig,
  ) {
    this.#round = new Person3d(world.wardrobe);
  }

  update(seconds: number): void {
    this.#untilCheck -= seconds;
    if (this.#untilCheck > 0) return;
    // Set anew instead of added to, so a long frame leads to one check and not to several in a
    // row.
    this.#untilCheck = CHECK_INTERVAL_S;
    if (!getPref('tarnArms')) {
      this.#putAway();
      return;
    }
    // Must come before the conditions below, as it can put the old arms away. If the body is not
    // dressed yet, a later check tries again.
    this.#dress();
    const { stock, isDressed, isOutdated } = this.#round;
    if (!isDressed || !stock || isOutdated || this.rig.arms3d || this.#hasFailed) return;
    try {
      this.rig.arms3d = new PlayerArms3d(stock.skeleton);
      setTarnwickArms(true);
      setTarnwickProblem('arms', null);
    } catch (error) {
      this.#hasFailed = true;
      setTarnwickProblem('arms', { kind: 'arms', notes: String(error) });
    }
  }

  #dress(): void {
    const look = playerBuildOpts(this.world.player, 'drawn', this.rig.arm.weapon);
    const key = JSON.stringify(look);
    // Compared as text, because equal options may come as a new object each time.
    if (key === this.#options && !this.#round.isOutdated) return;
    // Other files may have a different skeleton.
    if (this.#round.isOutdated) this.#putAway();
    // Only after `#putAway`, which empties this field. In the other order the new look would count
    // as not worn and be put on again at the next check.
    this.#options = key;
    this.#round.wear(look);
  }

  #putAway(): void {
    // An empty text means that nothing is worn, so repeated calls while the setting is off do
    // nothing.
    if (this.#options === '') return;
    this.#round.release();
    this.#options = '';
    this.#hasFailed = false;
    this.rig.arms3d = null;
    this.#thing?.release();
    this.#thing = null;
    setTarnwickArms(false);
  }

  /** Call after the rig has been updated. `tint` is additional light on the hands. */
  draw(areSeen: boolean, tint: Vec3): void {
    const { body } = this.#round;
    if (!body) return;
    const { camera } = this.world.control;
    body.visible = areSeen && this.rig.shows3dArms;
    const { arms3d } = this.rig;
    // Hidden in advance for the returns below. `#stand` shows it again if something is held in
    // this frame.
    if (this.#thing) this.#thing.visible = false;
    if (!body.visible || !arms3d) return;
    copyPoint(body.tint, tint);
    // A copy with the bone added, so the rig's own `gleam` stays unchanged.
    body.gleam = this.rig.gleam && { ...this.rig.gleam, bone: arms3d.weaponBone };
    this.#stand(body);
    arms3d.pack(body.matrices, camera);
    if (arms3d.thing === null) return;
    const thing = this.#take(arms3d.thing);
    this.#stand(thing);
    arms3d.packThing(thing.matrices, camera, this.world.renderer.waveSeconds);
  }

  #stand(body: Body): void {
    const { camera } = this.world.control;
    body.visible = true;
    body.held = true;
    copyPoint(body.position, camera.position);
    body.yaw = camera.yaw;
  }

  #take(name: string): Body {
    const { renderer, wardrobe } = this.world;
    const { weapon } = this.rig.arm;
    const model = wardrobe.thing(name, isBow(weapon) ? itemDyeColor(weapon) : DYES.Unchanged);
    // One body serves for all held things: it is created at first use, and after that only its
    // mesh is exchanged.
    this.#thing ??= renderer.createBody(model, OWN_BONES);
    this.#thing.mesh = model;
    return this.#thing;
  }

  end(): void {
    this.#putAway();
  }
}
