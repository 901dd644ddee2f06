/**
 * Optional realistic riding: the horse accelerates slowly, the view follows the slope, and people in the way
 * are hit.
 */

import { setPlayerAttackHook } from '../../rules/combat/registry';
import type { Creature } from '../../scenes/people/creatures';
import { isModSwitchOn, readModSetting } from '../../systems/settings/modSettings';
import { isInTown } from '../fights/fights';
import type { Uses } from '../uses';

const REALISM = 'roleplayRealism';
const isOn = (setting: string) =>
  isModSwitchOn(REALISM, 'EnhancedRiding.enhancedRiding') && isModSwitchOn(REALISM, setting);

/** How much slower a horse accelerates, turns and stops than a person on foot. */
const INERTIA = 5;
/** Minimum speed in m/s for hitting people, range in metres, and seconds until the next hit. */
const TRAMPLES = { from: 6, within: 1.3, every: 1.5 } as const;
/** Damage factor of attacks at full gallop, and the speed in m/s that counts as full. */
const CHARGE = { times: 1.5, speed: 10 } as const;
/** Metres ahead and behind between which the slope is measured, and how fast the view follows it. */
const SLOPE = { reach: 1.5, rate: 3 } as const;

export class Saddle {
  #lean = 0;
  #untilTrample = 0;
  /** Metres per second while riding. */
  #speed = 0;

  constructor(
    private readonly world: Uses<
      'body' | 'combat' | 'control' | 'controller' | 'location' | 'streamer' | 'townOn'
    >,
  ) {
    setPlayerAttackHook(({ damage }) => damage * this.#charge);
  }

  get #charge(): number {
    return 1 + (CHARGE.times - 1) * Math.min(1, this.#speed / CHARGE.speed);
  }

  /** In towns galloping needs a setting. */
  get forbidsGallop(): boolean {
    const minds = isOn('EnhancedRiding.enhancedRiding') && !isOn('EnhancedRiding.GallopingInTowns');
    return minds && isInTown(this.world);
  }

  update(seconds: number, rides: boolean): void {
    const { body } = this.world;
    const moves = rides && isOn('EnhancedRiding.enhancedRiding');
    this.#speed = moves ? Math.hypot(body.velocity[0], body.velocity[2]) : 0;
    body.heft = rides && isOn('EnhancedRiding.RealisticMovement') ? INERTIA : 1;
    this.#follow(seconds, rides && isOn('EnhancedRiding.followTerrainEnabled') ? this.#slope() : 0);
    this.#untilTrample -= seconds;
    if (this.#speed >= TRAMPLES.from && this.#untilTrample <= 0 && isOn('EnhancedRiding.TrampleCivilians'))
      this.#trample();
  }

  /** Slope in radians, softened by a setting. */
  #slope(): number {
    const { body, control, controller } = this.world;
    const { collider } = controller.scene.stage;
    const { yaw } = control.camera;
    const [x, , z] = body.pos;
    const [sin, cos] = [Math.sin(yaw) * SLOPE.reach, Math.cos(yaw) * SLOPE.reach];
    const rise = collider.groundHeight(x + sin, z + cos) - collider.groundHeight(x - sin, z - cos);
    const soften = readModSetting(REALISM, 'EnhancedRiding.followTerrainSoftenFactor', 8);
    return Number.isFinite(rise) ? Math.atan2(rise, SLOPE.reach * 2) / (1 + soften / 8) : 0;
  }

  /** Adds the slope to the pitch that the player has chosen. */
  #follow(seconds: number, slope: number): void {
    const by = (slope - this.#lean) * (1 - Math.exp(-seconds * SLOPE.rate));
    this.#lean += by;
    this.world.control.camera.pitch += by;
  }

  #trample(): void {
    const { body, controller, combat } = this.world;
    const [x, , z] = body.pos;
    const isHit = ({ feet, dead, struck, takesArms }: Creature) =>
      !dead && (struck ?? takesArms) !== undefined && Math.hypot(feet[0] - x, feet[2] - z) < TRAMPLES.within;
    const victim = controller.scene.stage.creatures.all.find(isHit);
    if (!victim) return;
    this.#untilTrample = TRAMPLES.every;
    combat.strikePerson(victim, null);
  }
}
